// The steps in which a font is made. Each constructor of TFont takes those that suit what it is given.
#pragma once

#include "fonts/FontShapingGlyphs.h"
#include "fonts/TASCIIDataCache.h"
#include "fonts/TFont.h"

// What an optical size may be in place of a number.
enum class OpticalSizeWord { Other, Auto, None };
OpticalSizeWord OpticalSizeWordOf(const PLString* text);

class FontMaker {
 public:
  explicit FontMaker(TFont& font) : fFont(font) {}

  // All steps: a font that is used as the request says.
  void Make(TPLRef<QLFontDescriptor> match, double size, const DRAffineTransform* matrix,
            const QLFontDescriptor* requested);

  // Without a match the default font. The size and the matrix fall back to those of the request.
  void SetFace(TPLRef<QLFontDescriptor> match, double size, const DRAffineTransform* matrix,
               const QLFontDescriptor* requested);

  // How the face is used: what the source asks for beside the face. Feature settings take the place of the
  // source's own.
  void SetExtras(const QLFontDescriptor* source, const PLArray* featureSettings = nullptr);
  void SetFlags(uint32_t options, const QLFontDescriptor* requested);
  // May replace the face by the one for the optical size.
  void Finish(const QLFontDescriptor* requested);

  // All steps for a fallback font, which inherits from the font that it serves (fonts/fallback/
  // FontForString.cpp). Without a match the last-resort font.
  void MakeStandIn(const TFont& font, TPLRef<QLFontDescriptor> match, uint32_t options, bool takesFeatures);

 private:
  void SetSize(double size, const QLFontDescriptor* requested);
  void SetMatrix(const DRAffineTransform* matrix, const QLFontDescriptor* requested);
  void SetBaseFont();
  void CopyFeatureSettings(const PLDictionary* source, const PLArray* given, PLMutableDictionary& extras);
  void PropagateTextSpacing();

  // OpticalSizes.cpp
  void SuitOpticalSize(const QLFontDescriptor* requested);
  void VaryWithOpticalSize(const PLDictionary& axis, bool isAutomatic, bool isRefused,
                           const QLFontDescriptor* requested);
  void ChooseFamilyMemberForOpticalSize();
  void ReplaceFace(const TBaseFont* face, bool isAutomatic);

  TFont& fFont;
};

// What options of creation functions say to the search for a font.
uint32_t MatchingOptionsOf(uint64_t fontOptions);
uint32_t DescriptorOptionsOf(uint64_t fontOptions);
