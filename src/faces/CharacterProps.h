// The character properties that encoding notes before text is shaped.
#pragma once

#include <quillet/QLGlyphStorage.h>

#include <cstdint>

// In the property word of its glyph; further bits belong to shaping.
enum CharacterProps : uint32_t {
  kCharacterIsWhitespace = kQLGlyphIsWhitespace,
  kCharacterBreaksLine = kQLGlyphBreaksLine,
  kCharacterIsTab = kQLGlyphIsTab,
  kCharacterConjoins = 0x10,  // a Hangul vowel or trailing jamo
  kCharacterIsDeleted = kQLGlyphIsDeleted,
  kCharacterIsMark = kQLGlyphIsCombiningMark,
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
  kEncodingHasUnmapped = 0x8,  // a fallback font is needed, or a letter has to be built
  kEncodingHasDeleted = 0x10,
  kEncodingHasJamo = 0x20,  // that join the one before them
};

constexpr uint16_t kNoGlyph = kQLDeletedGlyph;  // of a deleted character
