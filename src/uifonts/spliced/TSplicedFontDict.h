// Reads a splice dictionary. One from a file may hold anything, so a value of the wrong type counts as
// absent.
#pragma once

#include <tracery/DRGeometry.h>

#include <array>
#include <cmath>

#include "faces/FontTraits.h"
#include "faces/NameTranslations.h"
#include "uifonts/spliced/SpliceKeys.h"

// What a component and its splice say, as far as it is asked often.
enum ComponentFlags : uint32_t {
  kSpliceHasMetrics = 0x1,
  kSpliceIsInvisible = 0x2,
  kComponentHasVariations = 0x4,
  kSpliceHasLineHeightRatio = 0x8,
  kComponentIsOptical = 0x10,
  kComponentOverridesAdvances = 0x20,
  kComponentHasMatrix = 0x40,
  kComponentHasRange = 0x80,
  kComponentOverridesCmap = 0x100,
  kComponentHasCharacterSet = 0x200,
  kComponentIsTrimmed = 0x400,
  kSpliceIsTextStyle = 0x800,
  kComponentIsSystemUI = 0x1000,
  kComponentHasCapHeight = 0x2000,
  kComponentHasOpticalSizeAxis = 0x4000,
  kComponentIsNamedBySplice = 0x8000,
  kSpliceHasLanguage = 0x40000,
  kSpliceOverridesLineSpacing = 0x80000,

  kComponentLimitsCharacters = kComponentOverridesCmap | kComponentHasCharacterSet | kComponentIsTrimmed,
};

// A component for a range of sizes. 0 stands for what it doesn't say.
struct TOpticalSizeRecord {
  double opticalSize = 0;  // the smallest, in points
  double leadingOverride = 0;
  double lineSpacingOverrideRatio = 0;
  double trackingAmount = 0;     // thousandths of an em
  std::optional<double> weight;  // this, the width and the traits are the splice's
  double width = 0;
  int32_t capHeight = 0;
  uint32_t symbolicTraits = 0;

  StyleValues style() const;
};

class TSplicedFontDict {
 public:
  explicit TSplicedFontDict(const PLDictionary* splice) : fSplice(PLShare(splice)) {}  // which may be null

  const PLDictionary* Get() const { return fSplice; }
  PLTypeRef Value(const PLString* key) const { return fSplice ? fSplice->value(key) : nullptr; }
  template <class T>
  const T* Value(const PLString* key) const {
    return PLCast<T>(Value(key));
  }
  std::optional<double> Number(const PLString* key) const { return PLDoubleOf(Value(key)); }
  // The key that answers a descriptor attribute of line height or legibility; null for other attributes.
  static const PLString* KeyOfAttribute(unsigned long attribute);
  // The descriptor attributes without which the font would not come back the same; null values for those
  // that were not asked for.
  std::array<std::pair<const PLString*, PLTypeRef>, 5> RequestAttributes() const;

  // --- Names, by their IDs in the 'name' table
  const PLString* FindFontName(int code, const PLString* language = nullptr) const;
  LocalizedName FindLocalizedName(int code) const;  // for the user's languages
  TPLRef<PLString> CopyName(const PLString* nameKey) const;

  // --- What kind of font it is
  const PLString* GetDesign() const { return Value<PLString>(kQLFontUIFontDesignTrait); }
  bool IsInvisibleSplice() const;
  bool IsSystemUISplice() const;
  bool IsTextStyle() const { return PLIsTrue(Value(kFOIsTextStyleKey)); }
  bool ComponentHasVariations() const { return PLIsTrue(Value(kFOHasVariationsKey)); }
  bool ComponentHasOpticalSizeAxis() const { return PLIsTrue(Value(kFOHasOpticalSizeAxisKey)); }

  // --- Metrics: the splice's, else the standard that is given
  const PLDictionary* GetMetrics() const;  // null also when there is nothing in it
  std::optional<double> Metric(const PLString* key) const;
  DRRect ModifyRawBoundingBox(DRRect standard) const;
  double GetUnderlinePosition(double standard, const DRAffineTransform& matrix) const;
  double GetUnderlineThickness(double standard, const DRAffineTransform& matrix) const;
  double GetSlantAngle(double standard) const {
    const auto angle = Metric(kFOItalicAngleKey);
    return angle ? -std::abs(*angle) : standard;  // recipes tell how far the letters lean
  }
  double GetMaxAdvance(double standard, const DRAffineTransform& matrix) const;

  // --- Traits. Values that are known stay.
  void GetTraitsValuesFromMetrics(StyleValues& values, uint32_t& symbolic) const;
  TPLRef<PLDictionary> CreateTraitsValuesPerFontInfo(StyleValues values = {}) const;

 private:
  TPLRef<PLDictionary> fSplice;
};
