// The character properties that encoding notes before text is shaped.
#pragma once

#include <cstdint>

// In the property word of its glyph; further bits belong to shaping.
enum CharacterProps : uint32_t {
  kCharacterIsWhitespace = 0x1,
  kCharacterBreaksLine = 0x2,
  kCharacterIsTab = 0x4,
  kCharacterConjoins = 0x10,  // a Hangul vowel or trailing jamo
  kCharacterIsDeleted = 0x20,
  kCharacterIsMark = 0x40,
  kCharacterIsRightToLeft = 0x8000,  // never in the word of a laid-out glyph

  // Latin text has neither of the two above. There the bits tell that the font shapes the glyph: always, or
  // in the languages that it has rules for.
  kLatinIsShaped = 0x10,
  kLatinIsShapedForLanguage = 0x8000,
};

// Of a whole text.
enum EncodingFlags : uint32_t {
  kEncodingNeedsShaping = 0x1,
  kEncodingHasRightToLeft = 0x2,
  kEncodingHasMarks = 0x4,     // and whatever else joins the character before it
  kEncodingHasUnmapped = 0x8,  // a fallback font is needed
  kEncodingHasDeleted = 0x10,
};

constexpr uint16_t kNoGlyph = 0xFFFF;  // of a deleted character
