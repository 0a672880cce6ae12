// What encoding, shaping and positioning note about each glyph, in its property word.
#pragma once

#include "faces/CharacterProps.h"

enum GlyphProps : uint32_t {
  kGlyphWhitespace = kCharacterIsWhitespace,
  kGlyphLineBreak = kCharacterBreaksLine,
  kGlyphTab = kCharacterIsTab,
  kGlyphUnsafeToBreakAfter = 0x8,
  kGlyphConjoining = kCharacterConjoins,
  kGlyphDeleted = kCharacterIsDeleted,
  kGlyphCombiningMark = kCharacterIsMark,
  kGlyphBesideInsertion = 0x80,
  kGlyphInsertedAsKashida = 0x100,
  kGlyphInserted = 0x200,
  kGlyphInsertionGroup = 0x380,
  kGlyphSpacedForCJK = 0x400,
  kGlyphRemeasure = 0x800,            // the glyph changed and its advance is stale
  kGlyphFormerMark = 0x1000,          // a combining mark that was replaced, deleted or attached
  kGlyphNotCombining = 0x2000,        // with kGlyphCombiningMark: no mark when base characters are looked for
  kGlyphInContextWithNext = 0x10000,  // a lookup has matched it with glyphs of later text; see NoteContext
  kGlyphTiedToNext = 0x20000,         // the text on both sides of a cut behind it has to be shaped again
  kGlyphHorizontalAdvance = 0x40000,  // white space among upright glyphs, as long as in a horizontal line
  kGlyphOnMark = 0x80000,             // attached to the mark before it
  kGlyphNonJoiner = 0x100000,         // a space in place of a ZWNJ, which parts ligatures only
  kGlyphComponentMask = 0xF000000,
  kGlyphComponentShift = 24,
  kGlyphInLigature = 0x10000000,
  kGlyphLigatureMask = 0xE0000000,
  kGlyphLigatureShift = 29,
};
