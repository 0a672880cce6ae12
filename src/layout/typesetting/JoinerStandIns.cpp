/*
 * Lends joiners that have no glyph a visible slot during shaping, then takes it away. Insert swaps
 * in the space glyph and notes the character's string index. Remove, called on the same object
 * after shaping, deletes what still stands at those indices.
 */
#include "layout/typesetting/JoinerStandIns.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "faces/TBaseFont.h"
#include "faces/VisibleFormatters.h"

namespace {

bool KeepsGlyphsApart(const TCharStream& text, PLIndex index) {
  constexpr uint8_t kViramaClass = 9;
  TCharStreamIterator characters(text);
  const char16_t character = characters.GetChar(index);
  // A ZWJ that starts the text has no virama before it, so the answer is false.
  if (character != kZWJ || index == text.start()) return character == kZWNJ;
  PLIndex before = index - 1;
  return u_getCombiningClass(UChar32(characters.GetFullChar(before))) == kViramaClass;
}

}  // namespace

void JoinerStandIns::Insert(TRunGlue& glyphs, const TCharStream& text) {
  TCharStreamIterator characters(text);
  for (PLIndex i = 0, count = glyphs.length(); i < count; ++i) {
    if (glyphs.GetGlyphID(i) != kNoGlyph || !KeepsGlyphsApart(text, glyphs.GetStringIndex(i))) continue;
    PLIndex inRun = i;
    const TBaseFont* const face = glyphs.EditRun(&inRun)->Font().GetBaseFont();
    const uint16_t space = face ? face->GetCachedSpaceAndJoinerGlyphs().space : uint16_t(0);
    // Without a space glyph the joiner stays deleted and unrecorded, so Remove passes it by.
    if (space == 0) continue;
    glyphs.SetGlyphID(i, space);
    uint32_t props = glyphs.GetGlyphProps(i) & ~uint32_t(kGlyphDeleted);
    if (characters.GetChar(glyphs.GetStringIndex(i)) == kZWNJ) props |= kGlyphNonJoiner;
    glyphs.SetGlyphProps(i, props);
    // Shaping can move glyphs, so the string index is kept, not i.
    fCharacters.push_back(glyphs.GetStringIndex(i));
  }
  // Reordered glyphs may give 7 before 4, but the binary search in Remove needs 4, 7.
  std::sort(fCharacters.begin(), fCharacters.end());
}

// A ligature that began with one stays, and so does a dotted circle that was inserted beside it.
void JoinerStandIns::Remove(TRunGlue& glyphs) const {
  if (fCharacters.empty()) return;
  for (PLIndex i = 0, count = glyphs.length(); i < count; ++i) {
    if (glyphs.GetGlyphProps(i) & (kGlyphInLigature | kGlyphInserted)) continue;
    if (std::binary_search(fCharacters.begin(), fCharacters.end(), glyphs.GetStringIndex(i)))
      glyphs.Delete(i);
  }
}
