// No glyph is moved across whitespace, and an OpenType rule that fits a part of a text also fits the whole.
// So text is shaped alike on either side of whitespace that no lookup has matched with what follows it, and
// in scripts with few spaces also on either side of a syllable's end.
#include "layout/typesetting/ReorderedRunCuts.h"

#include <unicode/uchar.h>

#include "core/TCharStreamIterator.h"
#include "core/locale/Scripts.h"
#include "faces/TBaseFont.h"
#include "text/TLine.h"

namespace {

// Other tables and passes don't note which glyphs they have seen together.
bool IsLaidOutByLookupsAlone(const TLine& paragraph, const TRun& run) {
  for (const auto flag : {TLine::kLineSpecialWidths, TLine::kLineRuby, TLine::kLineTracking,
                          TLine::kLineVertical, TLine::kLineIntegerMetrics, TLine::kLineOutOfStringOrder}) {
    if (paragraph.Has(flag)) return false;
  }
  if (run.InitialAdvance() != DRSize() || (run.rareData && !run.rareData->stretchFactors.empty()))
    return false;
  const TBaseFont* const face = run.Font().GetBaseFont();
  return face && run.shapingBits & TRun::kShapedWithOpenType && !face->GetCommonTable(Tag("kern"));
}

// Digits and punctuation alone would not be shaped as part of the script.
bool HasCharacterOfScript(const TCharStream& stream, PLRange range, int32_t script) {
  TCharStreamIterator text(stream);
  for (PLIndex i = range.location; i < range.end(); ++i) {
    if (ScriptCodeForLongCharacter(text.GetFullChar(i)) == script) return true;
  }
  return false;
}

PLIndex GlyphAtPosition(const TRun& run, PLIndex position) {
  return run.IsRightToLeft() ? run.GlyphCount() - 1 - position : position;
}

// How many glyphs of the run stand for the text before a clean cut.
PLIndex GlyphCountBefore(const TRun& run, PLIndex character) {
  if (character == run.stringRange.location) return 0;
  if (character == run.stringRange.end()) return run.GlyphCount();
  PLIndex count = GlyphAtPosition(run, run.GetGlyphIndexForCharIndex<true>(character));
  while (count > 0 && run.storageRange.StringIndexAt(GlyphAtPosition(run, count - 1)) >= character) --count;
  return count;
}

// There all that a substitution has matched together is tied, too.
bool IsBetweenSyllables(const TRun& run, PLIndex character) {
  PLIndex position = GlyphCountBefore(run, character) - 1;
  if (position < 0 || run.storageRange.PropsAt(GlyphAtPosition(run, position)) & kGlyphTiedToNext)
    return false;
  while (position > 0 && run.storageRange.IsDeleted(GlyphAtPosition(run, position))) --position;
  constexpr uint32_t kUnsafe = kGlyphUnsafeToBreakAfter | kGlyphInContextWithNext;
  return !(run.storageRange.PropsAt(GlyphAtPosition(run, position)) & kUnsafe);
}

// Whether the text from the character on was shaped without regard to that before it, and the other way
// round.
bool IsCleanCut(const TLine& paragraph, const TCharStream& text, PLIndex character) {
  if (character == paragraph.StringRange().location || character == paragraph.StringRange().end())
    return true;
  PLIndex index = character;
  if (U_GET_GC_MASK(TCharStreamIterator(text).GetFullChar(index)) & (U_GC_M_MASK | U_GC_CF_MASK))
    return false;
  const TRun& before = paragraph.RunAt(paragraph.FindRunWithCharIndex(character - 1));
  if (const TRun* const next = before.next; next && next->stringRange.location == character) {
    if (next->scriptCode != before.scriptCode || !before.Font().Compare(next->Font(), false)) return true;
  }
  if (before.GlyphCount() == 0) return false;
  if (before.shapingBits & TRun::kHasTiedSyllables) return IsBetweenSyllables(before, character);
  const PLIndex glyph = before.GetGlyphIndexForCharIndex<true>(character - 1);
  constexpr uint32_t kDecisive =
      kGlyphWhitespace | kGlyphInContextWithNext | kGlyphInsertionGroup | kGlyphDeleted;
  return before.storageRange.StringIndexAt(glyph) == character - 1 &&
         before.storageRange.AttachmentCountAt(glyph) == 0 &&
         (before.storageRange.PropsAt(glyph) & kDecisive) == kGlyphWhitespace;
}

// Broken when one of them stands for other text.
TRun::GlyphOrder OrderOfGlyphs(const TRun& run, PLRange glyphs, PLRange characters) {
  auto order = TRun::GlyphOrder::Plain;
  PLIndex previous = -1;
  for (PLIndex i = 0; i < glyphs.length; ++i) {
    const PLIndex character =
        run.storageRange.StringIndexAt(run.IsRightToLeft() ? glyphs.end() - 1 - i : glyphs.location + i);
    if (!characters.contains(character)) return TRun::GlyphOrder::Broken;
    if (character <= previous)
      order =
          std::max(order, character < previous ? TRun::GlyphOrder::NonMonotonic : TRun::GlyphOrder::Repeats);
    previous = character;
  }
  return order;
}

}  // namespace

bool CutReorderedRun(const TLine& paragraph, const TCharStream& text, TRun& part) {
  const PLRange range = part.stringRange;
  const PLIndex index = paragraph.RunCount() ? paragraph.FindRunWithCharIndex(range.location) : 0;
  if (index >= paragraph.RunCount()) return false;
  const TRun& whole = paragraph.RunAt(index);
  if (whole.glyphOrder != TRun::GlyphOrder::NonMonotonic || range.end() > whole.stringRange.end() ||
      whole.storageRange.Storage() != part.storageRange.Storage() || whole.GlyphCount() != part.GlyphCount())
    return false;
  if (!IsLaidOutByLookupsAlone(paragraph, whole) || !HasCharacterOfScript(text, range, whole.scriptCode) ||
      !IsCleanCut(paragraph, text, range.location) || !IsCleanCut(paragraph, text, range.end()))
    return false;

  const PLIndex start = GlyphCountBefore(whole, range.location), end = GlyphCountBefore(whole, range.end());
  const PLRange glyphs{whole.IsRightToLeft() ? whole.GlyphCount() - end : start, end - start};
  const TRun::GlyphOrder order = OrderOfGlyphs(whole, glyphs, range);
  if (glyphs.length <= 0 || order == TRun::GlyphOrder::Broken) return false;
  part.TruncateStorageRange(glyphs);
  part.glyphOrder = order;
  part.UpdateForOwnOrigins();
  return true;
}
