// What an encapsulation attribute asks for, and the measures that follow from it for a font.
#pragma once

#include <quillet/QLTextEncapsulation.h>

#include "fonts/TFont.h"

// Shared by all runs of one attribute set, whatever fallback fonts they have.
struct TextEncapsulationData {
  // Of a dictionary or a KXTextEncapsulation. The font is that of the text.
  TextEncapsulationData(PLTypeRef value, const QLFont* font);

  static uint16_t GetClassOfWeight(double weight);
  TPLRef<QLFont> CreateEncapsulationFont(const QLFont* font) const;  // the text's own or a fallback font
  double GetPlatterHeight() const;
  double GetOutlineWidth() const;  // 0 for a filled platter
  bool IsFilled() const { return style == kQLTextEncapsulationStyleFilled; }

  QLTextEncapsulationScale scale = kQLTextEncapsulationScaleMedium;
  QLTextEncapsulationPlatterSize platterSize = kQLTextEncapsulationPlatterRegular;
  QLTextEncapsulationShape shape = kQLTextEncapsulationShapeRoundedRectangle;
  QLTextEncapsulationStyle style = kQLTextEncapsulationStyleOutline;
  double lineWidth = 0;
  double minimumWidth = 0;
  TPLRef<const PLObject> enclosureColor;
  double baseFontSize;
  uint16_t weightClass;
  double baseCapHeight;

 private:
  enum Parameter {
    kWeightAxis,
    kOutlinedFontSize,
    kFilledFontSize,
    kRegularHeight,
    kLargeHeight,
    kOutlineWidth,
    kParameterCount
  };
  double GetParameter(Parameter parameter) const;

  void Read(const PLDictionary& traits);
  void Read(const KXTextEncapsulationProperties& properties);
};
