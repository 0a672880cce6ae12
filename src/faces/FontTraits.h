// The weight, width and slant of a font: the dictionary under kQLFontTraitsAttribute, and the numbers that it
// is made from.
#pragma once

#include <quillet/QLFontDescriptor.h>

#include <cstdint>
#include <optional>

#include "faces/TTraitsValues.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"

class TBaseFont;

constexpr double kSameTrait = 0.001;  // weights, widths and slants that differ by less are the same

constexpr double kHeaviestMedium = 0.239;  // what is heavier counts as bold

// A style as numbers, as far as it is known.
struct StyleValues {
  std::optional<double> weight, width, slant;

  bool isComplete() const { return weight && width && slant; }
  void fillFrom(const StyleValues& other);  // the unknown ones only
  uint32_t symbolicTraits() const;          // italic, bold, expanded, condensed
  TTraitsValues traits() const;             // 0 for what is not known
};
StyleValues StyleValuesOfTraits(const PLDictionary* traits);
// What the words of a style name say: "Extra Bold Italic".
StyleValues StyleValuesOfName(const PLString* styleName);
bool IsStyleName(const PLString* name);  // whether it has no other words

uint32_t GetSymbolicTraitsFromTraits(const PLDictionary* traits);
TTraitsValues CreateTraitsValuesFromTraitsDictionary(const PLDictionary* traits);  // 0 for what is missing

// The traits with the bits of the mask as in the value. Without traits the value counts as it is.
TPLRef<PLDictionary> CreateTraitsWithSymbolicTraits(const PLDictionary* traits, uint32_t value,
                                                    uint32_t mask);
// For a composite font: no bit that is given gets lost. The design may be null.
TPLRef<PLDictionary> CreateTraitValues(const StyleValues& values, uint32_t symbolic, const PLString* design);

// The traits of a variable font at these axis values. The classes are set when the axes tell them.
TPLRef<PLDictionary> CreateTraitsWithVariation(const PLDictionary* traits, const PLDictionary* variation,
                                               const PLArray* axes, const TBaseFont& font,
                                               TPLRef<PLNumber>* weightClass = nullptr,
                                               TPLRef<PLNumber>* widthClass = nullptr);
void GetTraitsFromSubfamilyName(const TBaseFont& font, StyleValues& values);  // fills the unknown ones

// --- Weights and widths, and the classes by which font files give them

// By width class, 0 to 10.
inline constexpr float kWidthScale[] = {-0.5f, -0.4f, -0.3f, -0.2f, -0.1f, 0, 0.1f, 0.2f, 0.3f, 0.4f, 0.5f};
inline constexpr float kWidthPercentScale[] = {37.5f, 50, 62.5f, 75, 87.5f, 100, 112.5f, 125, 150, 200, 250};

double WeightOfClass(uint16_t weightClass);  // classes above 1000 count as 1000
uint16_t ClassOfWeight(double weight);
uint16_t ClassOfWidth(double width);
// Squared. Weights count by their classes. Regular is nearest to medium, and bold to semibold.
double DistanceBetween(const TTraitsValues& a, const TTraitsValues& b);
double WidthPercentOfClass(uint16_t widthClass);  // 100 for classes that don't exist
