// The lists of fonts that stand in for those of a generic family: "serif", "monospace" and so on.
#pragma once

#include "fontdiscovery/TDescriptor.h"

// Lists are made for the languages that text is in, and kept until fonts or the locale change.
class TFontFallbacks {
 public:
  // By family: names of fonts, and dictionaries that have a name for each language.
  static const PLDictionary* GetDefaultFontFallbacks();

  // Fonts for the languages come first, and then those for the user's. Which fonts the descriptors mean is
  // found when they are first used. Null for unknown families.
  static TPLRef<PLArray> CopyFontFallbacksForLanguages(const PLString* family, const PLArray* languages);

  static void Clear();
};
