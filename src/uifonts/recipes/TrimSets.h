// Some characters must come from the font of the user's language although the system font has them: Chinese
// and Japanese have their own brackets and circled numbers, Arabic its own quotation marks.
#pragma once

#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLString.h"

enum TrimKind : uint32_t {
  kTrimNone = 0,
  kTrimSimplifiedChinese = 0x1,
  kTrimTraditionalChinese = 0x2,
  kTrimHongKongChinese = 0x4,
  kTrimMacaoChinese = 0x8,
  kTrimJapanese = 0x10,
  kTrimArabic = 0x20,
  kTrimHindi = 0x40,  // with Devanagari digits only
};

// The value for a component's "UnicodeCharSetTrim": "system-ui", or "text" for languages without a trim set.
struct TrimSetKey {
  const PLString* key;
  TrimKind kind = kTrimNone;
};
TrimSetKey GetLocalizedTrimSetKey(const PLString* language);  // null: the user's

// The characters that a font of the language serves in place of the system font.
struct LocalizedTrimSet {
  TPLRef<PLCharacterSet> characters;  // null for languages without one
  TrimKind kind = kTrimNone;
  TPLRef<PLString> language;  // normalized
};
LocalizedTrimSet GetLocalizedTrimCharacterSet(const PLString* language);  // null: the user's

// Without the characters of the key and the letters of an alphabet that the font lacks, and with those that a
// font can synthesize. "zh", "ja" and "ko" take out the emoji that fonts of these languages have as text,
// other keys what is an emoji by default, and "system-ui" the trim set of the user's language too.
TPLRef<PLCharacterSet> CreateTrimmedCharacterSetForKey(const PLCharacterSet* characters, const PLString* key);
