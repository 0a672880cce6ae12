/*
 * Gives a line's glyphs their bidi levels. ReorderGlyphs cuts the line into stretches with one
 * base direction, ReorderGlyphsInDirectionRange asks the provider for levels and cuts each stretch
 * where they change, and NewLevelRun mirrors right-to-left characters before the line takes the
 * level. Setting a level can split runs, so run indices and counts must be read again after it.
 */
#include "layout/typesetting/TBidiEngine.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "faces/VisibleFormatters.h"
#include "fonts/FontCharacters.h"
#include "platform/plinth/PLLineEnds.h"
#include "positioning/GlyphProperties.h"

namespace {

// The rare attribute wins over the paragraph style; a run with neither is Natural.
QLWritingDirection BaseDirectionOf(const TRun& run) {
  if (run.attributes.HasRare(TAttributes::kRightToLeftBase)) return QLWritingDirection::RightToLeft;
  const auto& style = run.attributes.paragraphStyle;
  return style ? style->GetBaseWritingDirection() : QLWritingDirection::Natural;
}

// OpenType fonts mirror all but these characters themselves.
bool IsMirroredForOpenType(char32_t character) {
  static constexpr struct {
    char16_t first, last;
  } kRanges[] = {
#include "layout/typesetting/OpenTypeMirroring.inc"
  };
  // A binary search for the first range that doesn't end below the character, after which only its
  // start needs a check. The included ranges must therefore be ascending and must not overlap.
  const auto range = std::partition_point(std::begin(kRanges), std::end(kRanges),
                                          [=](auto r) { return r.last < character; });
  return range != std::end(kRanges) && range->first <= character;
}

// The advance still belongs to the old glyph, so it has to be reset along with the ID.
void ReplaceGlyph(TRun& run, PLIndex glyph, uint16_t replacement) {
  run.storageRange.SetGlyphID(glyph, replacement);
  run.storageRange.ResetAdvance(glyph, run.Font(), run.attributes.GetRenderingStyle());
}

uint16_t GlyphOf(const TFont& font, char32_t character) {
  uint16_t glyph = 0;
  GetGlyphsForLongCharacters(font, &character, &glyph, 1);
  return glyph;
}

// Whether the text's attributes name another glyph than the character's.
bool IsGlyphImposed(const TRun& run, char32_t character, PLIndex index) {
  // The attribute alone doesn't prove that another glyph is in use, so the stored glyph is also
  // compared with the one that the font maps the character to.
  constexpr auto kNamesGlyphs =
      TAttributes::Presence(TAttributes::kHasImposedGlyph | TAttributes::kHasGlyphInfo);
  return run.attributes.Has(kNamesGlyphs) &&
         run.storageRange.GlyphAt(run.GetGlyphIndexForCharIndex<false>(index)) !=
             GlyphOf(run.Font(), character);
}

// A font without the replacement character leaves the glyph as it was, since a missing glyph would
// be worse than an unmirrored one.
void ReplaceCharAtIndex(TRun& run, char32_t character, PLIndex index) {
  const uint16_t glyph = GlyphOf(run.Font(), character);
  if (glyph != 0) ReplaceGlyph(run, run.GetGlyphIndexForCharIndex<false>(index), glyph);
}

// u_charMirror answers the character itself when it has no mirror; "(" gives ")", but "a" gives
// "a" and nothing is replaced.
void MirrorCharacterAtIndex(TRun& run, char32_t character, PLIndex index) {
  const auto mirror = char32_t(u_charMirror(UChar32(character)));
  if (mirror != character && !IsGlyphImposed(run, character, index)) ReplaceCharAtIndex(run, mirror, index);
}

}  // namespace

void TBidiEngine::ReorderGlyphs(TLine& line) {
  bool hasLevels = false;
  for (PLIndex next = 0; next < line.RunCount();) {
    const QLWritingDirection direction = BaseDirectionOf(line.RunAt(next));
    PLRange range{line.RunAt(next).stringRange.location, 0};
    for (; next < line.RunCount() && BaseDirectionOf(line.RunAt(next)) == direction; ++next)
      range.length += line.RunAt(next).stringRange.length;
    const PLIndex count = line.RunCount();
    hasLevels |= ReorderGlyphsInDirectionRange(line, range, direction);
    // Splits add runs within the stretch just handled, so the index moves on by the growth: at 3,
    // with the count going from 5 to 7, the next run to look at is 5.
    next += line.RunCount() - count;
  }
  if (hasLevels) line.SetFlag(TLine::kLineBidi);
}

bool TBidiEngine::ReorderGlyphsInDirectionRange(TLine& line, PLRange range, QLWritingDirection direction) {
  const uint8_t* const levels = fLevels.GetLevels(range, direction);
  if (!levels) return false;
  TCharStreamIterator text(fText);
  // A joiner is shaped with the letter before it, whatever follows.
  const auto isJoinerInText = [&](PLIndex index) {
    // The scan starts behind the level run's first character, so index - 1 stays inside the range.
    return IsJoinControl(text.GetChar(index)) && !PLEndsLine(text.GetChar(index - 1));
  };
  bool hasLevels = false;
  for (PLIndex start = 0; start < range.length;) {
    const uint8_t level = levels[start];
    PLIndex end = start + 1;
    while (end < range.length && (levels[end] == level || isJoinerInText(range.location + end))) ++end;
    const PLIndex length = end - start;
    hasLevels |= level != 0;
    // Levels 0 0 1 1 1 0 give level runs of 2, 3 and 1 characters. If setting a level also took
    // characters behind its range, they are skipped here, or their old level would be applied over
    // the new one. A negative answer counts as 0, so each pass moves forward.
    start += length + std::max(NewLevelRun(line, {range.location + start, length}, level), 0L);
  }
  return hasLevels;
}

// Answers how many characters behind the range took the bidi level too.
PLIndex TBidiEngine::NewLevelRun(TLine& line, PLRange range, uint8_t level) {
  if (level == 0) return 0;
  // Odd levels run right to left. An even level above 0 needs no mirroring but still has to be set
  // on the line.
  if (level & 1) {
    const PLIndex first = line.FindRunWithCharIndex(range.location);
    for (TRun* run = first < line.RunCount() ? &line.RunAt(first) : nullptr;
         run && run->stringRange.location < range.end(); run = run->next) {
      // Runs can stick out at both ends of the level range: for a run over 0 to 10 and a range
      // from 4 to 6, only the two characters from 4 are mirrored.
      const PLIndex start = std::max(run->stringRange.location, range.location);
      const PLIndex end = std::min(run->stringRange.end(), range.end());
      if (start < end) MirrorGlyphs(*run, {start, end - start});
    }
  }
  // Must come after mirroring, which walks glyphs in logical order.
  return line.SetLevelRange(range, level, TRun::SubrangingStyle::Window);
}

// Bidi mirroring (UAX #9, L4). The glyphs are still in logical order.
void TBidiEngine::MirrorGlyphs(TRun& run, PLRange range) const {
  const ShapingType type =
      run.Font().GetBaseFont() ? run.Font().GetBaseFont()->GetShapingType() : ShapingType::None;
  const bool isOpenType = type == ShapingType::OpenType || type == ShapingType::ConvertedMorph;
  const TVXTPropTable properties = ReadGlyphProperties(run.Font());
  TCharStreamIterator text(fText);
  if (properties.IsPresent()) {
    const TStorageRange& glyphs = run.storageRange;
    for (PLIndex i = run.GetGlyphIndexForCharIndex<false>(range.location);
         i < glyphs.Length() && range.contains(glyphs.StringIndexAt(i)); ++i) {
      uint16_t glyph = glyphs.GlyphAt(i);
      // The font's own mirror glyph is preferred; only a glyph without one is mirrored by way of
      // its character.
      if (properties.MirrorGlyph(glyph)) {
        ReplaceGlyph(run, i, glyph);
      } else {
        PLIndex index = glyphs.StringIndexAt(i);
        const PLIndex first = index;
        MirrorCharacterAtIndex(run, text.GetFullChar(index), first);
      }
    }
    return;
  }
  for (PLIndex index = range.location; index < range.end(); ++index) {
    // Kept apart because GetFullChar may move the index within a surrogate pair, while the glyph
    // is looked up by where the character starts.
    const PLIndex first = index;
    const char32_t character = text.GetFullChar(index);
    if (u_isMirrored(UChar32(character)) && (!isOpenType || IsMirroredForOpenType(character)))
      MirrorCharacterAtIndex(run, character, first);
  }
}
