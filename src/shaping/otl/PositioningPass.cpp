#include "shaping/otl/PositioningPass.h"

#include "shaping/FontEngineData.h"

namespace OTL {

PositioningPass::PositioningPass(const GPOS& gpos, TRunGlue& glyphs)
    : fGPOS(gpos),
      fGlyphs(glyphs),
      fFont(glyphs.Font()),
      fJoiners(glyphs.BaseFont()),
      fBudget(RuleBudget::ForText(glyphs.length())) {
  size_t count = 0;
  const int16_t* const coordinates = fFont.GetVariationValues(&count);
  fCoordinates = {coordinates, count};
}

bool PositioningPass::ApplyLookup(const Lookup& lookup, TGlyphIterator& glyphs, unsigned nesting) {
  const auto& subtables = lookup.Subtables();
  if (!fBudget.Spend(subtables.size())) return false;
  const uint16_t glyph = glyphs.CurrentGlyphID();
  const bool hasChoice = subtables.size() > 1;
  ContextFilter::Neighbours neighbours;
  for (const Lookup::Subtable& subtable : subtables) {
    if (hasChoice && !subtable.MayApply(glyph, glyphs, neighbours)) continue;
    const uint32_t coverageIndex = subtable.coverage.Search(glyph);
    if (coverageIndex && ApplyLookupSubtable(lookup, subtable.table, {glyphs, coverageIndex, nesting}))
      return true;
  }
  return false;
}

bool PositioningPass::ApplyLookupSubtable(const Lookup& lookup, TableView subtable, const Place& place) {
  const bool isFormat1 = FormatOf(subtable) == 1;
  switch (lookup.Type()) {
    case kSinglePositioning:
      return ApplySinglePos(subtable, place);
    case kPairPositioning:
      return ApplyPairPos(subtable, place);
    case kCursiveAttachment:
      return isFormat1 && ApplyCursivePos(subtable, lookup.Table().Flag() & kRightToLeft, place);
    case kMarkToBaseAttachment:
      return isFormat1 && ApplyMarkBasePos(subtable, place);
    case kMarkToLigatureAttachment:
      return isFormat1 && ApplyMarkLigPos(subtable, place);
    case kMarkToMarkAttachment:
      return isFormat1 && ApplyMarkMarkPos(lookup, subtable, place);
    case kContextualPositioning:
      return ApplyContextPos(subtable, ContextRules::Kind::Contextual, place);
    case kChainedPositioning:
      return ApplyContextPos(subtable, ContextRules::Kind::Chained, place);
    default:
      return false;
  }
}

// --- Contextual positioning (types 7 and 8)

bool PositioningPass::ApplyContextPos(TableView subtable, ContextRules::Kind kind, const Place& place) {
  MatchedContext match;
  if (!match.Find(subtable, kind, place.coverageIndex, place.glyphs, fBudget)) return false;
  if (ApplyPosLookupRecords(match, place)) ClearSafeToBreakAfter(fGlyphs, match.first, match.last);
  place.glyphs.current = match.positions.back();
  return true;
}

bool PositioningPass::ApplyPosLookupRecords(const MatchedContext& match, const Place& place) {
  if (!fBudget.SpendNestedLookups(match.records.size()) || !MayApplyRule(place.nesting)) return false;
  TGlyphIterator& glyphs = place.glyphs;
  const AllGlyphBits* const ignored = glyphs.ignored;
  bool applied = false;
  for (const SequenceLookupRecord& record : match.records) {
    if (record.sequenceIndex >= match.positions.size()) continue;
    const Lookup* const lookup = fGPOS.NthLookup(record.lookupListIndex);
    if (!lookup) continue;
    glyphs.current = match.positions[record.sequenceIndex];
    glyphs.ignored = lookup->Ignored(fGPOS.GlyphDefinitions());
    applied |= ApplyLookup(*lookup, glyphs, place.nesting + 1);
  }
  glyphs.ignored = ignored;
  return applied;
}

// --- Single and pair adjustment (types 1 and 2)

// The advance runs along the line, whichever way that goes on the page.
void PositioningPass::Widen(PLIndex glyph, double change) {
  const DRSize advance = fGlyphs.GetAdvance(glyph);
  fGlyphs.SetAdvance(glyph, {advance.width + change * fGlyphs.GetLineScale().x, advance.height});
  fBetween = {};
}

double PositioningPass::ApplyValue(const ValueRecord& value, PLIndex glyph) {
  const auto valueOf = [&](ValueRecord::Field field) {
    return value.Value(field, fGPOS.GlyphDefinitions(), fCoordinates);
  };
  TRunGlue::TGlyph moved(fGlyphs, glyph);
  if (const double x = valueOf(ValueRecord::kXPlacement)) moved.AdjustXPositionBy(x);
  if (const double y = valueOf(ValueRecord::kYPlacement)) moved.AdjustYPositionBy(y);
  const double change = valueOf(fFont.IsVertical() ? ValueRecord::kYAdvance : ValueRecord::kXAdvance);
  if (change != 0) Widen(glyph, change);
  return change;
}

bool PositioningPass::ApplySinglePos(TableView subtable, const Place& place) {
  const std::optional<ValueRecord> value = FindSinglePosValue(subtable, place.coverageIndex - 1);
  if (!value) return false;
  ApplyValue(*value, place.glyphs.current);
  return true;
}

bool PositioningPass::ApplyPairPos(TableView subtable, const Place& place) {
  TGlyphIterator& glyphs = place.glyphs;
  const PLIndex first = glyphs.current;
  const uint16_t firstGlyph = glyphs.CurrentGlyphID();
  const bool hasSecond = glyphs.Next();
  const PLIndex second = std::exchange(glyphs.current, first);
  if (!hasSecond) return false;
  const auto pair = FindPair(subtable, place.coverageIndex - 1, firstGlyph, fGlyphs.GetGlyphID(second));
  if (!pair || fGlyphs.IsLineEndBetween(first, second)) return false;
  fGlyphs.NoteContext(first, second);
  ApplyValue(pair->first, first);
  if (!pair->second.Format()) return true;
  ApplyValue(pair->second, second);
  glyphs.current = second;  // which begins no pair of its own
  return true;
}

bool PositioningPass::ApplyPairPosFast(const Lookup& lookup, uint16_t index, TGlyphIterator& glyphs) {
  const PairAdjustments& known = fFont.GetEngineData().GetPairAdjustments();
  bool changed = false;
  for (bool isCovered = glyphs.NextCoveredBy(lookup); isCovered;) {
    const PLIndex first = glyphs.current;
    const uint16_t firstGlyph = glyphs.CurrentGlyphID();
    if (!glyphs.Next()) break;
    const uint16_t secondGlyph = glyphs.CurrentGlyphID();
    bool isSecondFree = true;
    if (const auto change = known.Find(index, firstGlyph, secondGlyph)) {
      if (*change != 0 && !fGlyphs.IsLineEndBetween(first, glyphs.current)) {
        Widen(first, double(*change));
        fGlyphs.NoteContext(first, glyphs.current);
        changed = true;
      }
    } else if (!fGlyphs.IsLineEndBetween(first, glyphs.current)) {
      changed |= ApplyNewPair(lookup, index, first, glyphs.current, isSecondFree);
    }
    isCovered = (isSecondFree && lookup.CoversGlyph(secondGlyph)) || glyphs.NextCoveredBy(lookup);
  }
  return changed;
}

// What concerns nothing but the first glyph's advance is remembered. A second glyph that has a value of its
// own begins no further pair.
bool PositioningPass::ApplyNewPair(const Lookup& lookup, uint16_t index, PLIndex first, PLIndex second,
                                   bool& isSecondFree) {
  constexpr uint16_t kOnlyWidens = ValueRecord::kXAdvance | ValueRecord::kXAdvance
                                                                << ValueRecord::kDeviceShift;
  const uint16_t firstGlyph = fGlyphs.GetGlyphID(first), secondGlyph = fGlyphs.GetGlyphID(second);
  if (!fBudget.Spend(lookup.Subtables().size())) return false;
  std::optional<GlyphPair> pair;
  for (const Lookup::Subtable& subtable : lookup.Subtables()) {
    const uint32_t coverageIndex = subtable.coverage.Search(firstGlyph);
    if (coverageIndex) pair = FindPair(subtable.table, coverageIndex - 1, firstGlyph, secondGlyph);
    if (pair) break;
  }
  const double change = pair ? ApplyValue(pair->first, first) : 0;
  isSecondFree = !pair || !pair->second.Format();
  const bool onlyWidens = !pair || !(pair->first.Format() & ~kOnlyWidens);
  if (change != 0 || !onlyWidens || !isSecondFree) fGlyphs.NoteContext(first, second);
  if (!isSecondFree) {
    if (ApplyValue(pair->second, second) != 0) fGlyphs.ClearGlyphSafeToBreakAfter(first);
  } else if (onlyWidens) {
    fFont.GetEngineData().GetPairAdjustments().Set(index, firstGlyph, secondGlyph, float(change));
  }
  return bool(pair);
}

}  // namespace OTL
