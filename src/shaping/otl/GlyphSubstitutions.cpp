// GSUB lookup types 1 to 4 and 8: single, multiple, alternate, ligature and reverse chaining substitution.
#include "faces/tables/SubstitutionSubtable.h"
#include "shaping/otl/SubstitutionPass.h"

namespace OTL {

// Counts as done also when the glyph stays the same, so that no further subtable is tried. Another form of a
// mark is still one, and may need a place, unless the font tells otherwise.
void SubstitutionPass::SetGlyph(const Place& place, uint16_t glyph) {
  const PLIndex index = place.glyphs.current;
  const auto& classes = fGSUB.GlyphDefinitions().GlyphClasses();
  const bool staysMark = fGlyphs.GetGlyphProps(index) & kGlyphCombiningMark && glyph != kNoGlyph &&
                         (!classes || classes.ClassOf(glyph) == kMarkGlyph);
  fGlyphs.SetGlyphID(index, glyph);
  if (staysMark) fGlyphs.OrGlyphProps(index, kGlyphCombiningMark);
  Substituted({index, 1}, 1);
}

bool SubstitutionPass::ApplySingleSubst(TableView subtable, const Place& place) {
  const uint16_t glyph = place.glyphs.CurrentGlyphID();
  const auto substitute = SubstitutionSubtable(subtable).SubstituteFor(glyph, place.coverageIndex - 1);
  SetGlyph(place, substitute.value_or(glyph));
  return true;
}

bool SubstitutionPass::ApplyMultipleSubst(TableView subtable, const Place& place) {
  const auto sequence = SubstitutionSubtable(subtable).ListAt(place.coverageIndex - 1);
  if (!sequence) return false;
  TGlyphIterator& glyphs = place.glyphs;
  const auto count = PLIndex(sequence.records.size());
  if (count == 0) {
    fGlyphs.Delete(glyphs.current);
    ++fDeletedGlyphs;
    return true;
  }
  PLRange replaced;
  if (!glyphs.ReplaceWithGlyphs(sequence.records, replaced)) {
    fIsStopped = true;
    return true;
  }
  if (replaced.length) Substituted(replaced, count);
  const AllGlyphBits* const ignored = std::exchange(glyphs.ignored, nullptr);
  glyphs.Next(count - 1);
  glyphs.ignored = ignored;
  fIsStopped |= fGlyphs.length() > fMaxLength;
  return true;
}

bool SubstitutionPass::ApplyAlternateSubst(TableView subtable, const Place& place) {
  const auto alternates = SubstitutionSubtable(subtable).ListAt(place.coverageIndex - 1);
  const bool hasAlternate = place.alternate < alternates.records.size();
  SetGlyph(place,
           hasAlternate ? uint16_t(alternates.records[place.alternate]) : place.glyphs.CurrentGlyphID());
  return true;
}

bool SubstitutionPass::ApplyLigatureSubst(TableView subtable, const Place& place) {
  TGlyphIterator& glyphs = place.glyphs;
  const auto ligatures = SubstitutionSubtable(subtable).ListAt(place.coverageIndex - 1);
  fIsStopped |= !fBudget.Spend(ligatures.records.size());
  TGlyphIterator::Positions positions(1, glyphs.current);
  return FindLigature(ligatures, [&](uint16_t ligature, const Array<BE16>& components) {
    for (size_t i = 0; i < components.size(); ++i) {
      if (!glyphs.FindFollowing(positions, i + 1)) return false;
      if (fGlyphs.GetGlyphID(positions[i + 1]) != components[i]) return false;
    }
    fGlyphs.NoteContext(glyphs.current, positions[components.size()]);
    glyphs.DoLigature(glyphs.current, ligature, std::span(positions).subspan(1, components.size()),
                      &fGSUB.GlyphDefinitions());
    fDeletedGlyphs += components.size();
    Substituted({glyphs.current, 1}, 1);
    return true;
  });
}

// These lookups walk from the end of the text to its start, so that each glyph sees what the ones after it
// have become. Only when nested in a contextual lookup they go along with the others.
bool SubstitutionPass::ApplyReverseChainSingleSubst(TableView subtable, const Place& place) {
  ListReader lists(subtable, sizeof(SubtableHeader));
  GlyphPattern backtrack, lookahead;
  backtrack.coverages = lookahead.coverages = subtable;
  backtrack.values = lists.Values(lists.Count());
  lookahead.values = lists.Values(lists.Count());
  const auto substitutes = lists.Values(lists.Count());
  if (lists.IsDamaged() || place.coverageIndex > substitutes.size()) return false;

  auto before = MatchDirection::Backtrack, after = MatchDirection::Lookahead;
  if (place.nesting == 1) std::swap(before, after);
  const PLIndex index = place.glyphs.current;
  PLIndex first, last;
  if (!MatchSequence(before, backtrack, index, first, place.glyphs) ||
      !MatchSequence(after, lookahead, index, last, place.glyphs))
    return false;
  SetGlyph(place, substitutes[place.coverageIndex - 1]);
  fGlyphs.NoteContext(first, last);
  ClearSafeToBreakAfter(fGlyphs, first, last);
  return true;
}

}  // namespace OTL
