// What the recipes write into splice dictionaries and their components.
#pragma once

#include <quillet/QLUIFontType.h>

#include "core/Containers.h"
#include "uifonts/recipes/FontTables.h"
#include "uifonts/spliced/SpliceKeys.h"

// The IDs of the 'name' table.
enum class SpliceNameID {
  Family = 1,
  Style = 2,
  Unique = 3,
  Full = 4,
  Trademark = 7,
  TypographicFamily = 16,
  CompatibleFull = 18
};

// A splice, its metrics or one of its components. Null values are left out.
class SpliceWriter {
 public:
  SpliceWriter& set(const PLString* key, PLTypeRef value) {
    if (value) fEntries->set(key, value);
    return *this;
  }
  SpliceWriter& setNumber(const PLString* key, double value) { return set(key, PLNumber::Make(value)); }
  SpliceWriter& setInteger(const PLString* key, int64_t value) { return set(key, PLNumber::Make(value)); }
  SpliceWriter& mark(const PLString* key) { return set(key, kPLBooleanTrue); }

  // --- Of a splice
  SpliceWriter& addNames(const PLString* family, const PLString* style, const PLString* name);
  SpliceWriter& addNames(const PLString* name, const PLString* family,
                         std::initializer_list<std::pair<SpliceNameID, const PLString*>> others);
  SpliceWriter& setMetrics(const SpliceWriter& metrics) {
    return set(kFOFontMetricsKey, metrics.dictionary());
  }
  SpliceWriter& addComponent(const SpliceWriter& component);  // after the others
  // The axes, variation and file of the font, when it is an installed variable one.
  SpliceWriter& addVariationInfo(const PLString* postScriptName);

  const PLDictionary* dictionary() const { return fEntries; }

 private:
  TPLMutableDictionary fEntries;
  TPLRef<PLMutableArray> fComponents;
};

TPLRef<PLString> makeStyleName(TLocalTrait index, const char* prefix = nullptr);  // "Condensed Bold Italic"
TPLRef<PLString> NameWithGrade(const PLString* name, uint32_t grade);

SpliceWriter MetricsOf(TLocalTrait index, TLeading leading = TLeading::Standard);
SpliceWriter ComponentNamed(const PLString* name);

// A component that serves from a point size on.
struct OpticalComponent {
  TFontInfo font;
  double opticalSize = 0;
  QLFontUIFontType type = kQLUIFontNone;   // whose text style it has
  const PLString* variableSize = nullptr;  // follows the name of that style
  double lineHeight = 0;                   // in points at the optical size; 0 for the font's own
  TLeading leading = TLeading::Standard;

  SpliceWriter write() const;
};
