// Glyphs that fill the space beside a letter, drawn as wide as they have to be.
#include <unicode/uscript.h>

#include <algorithm>
#include <cmath>

#include "positioning/justification/TPostcompEngine.h"
#include "shaping/TLayoutTables.h"
#include "shaping/otl/GlyphLookups.h"
#include "text/glue/TRunGlue.h"

// Turns the room that justification gave to base glyphs into kashidas beside them, and returns how
// many were inserted. The entries must come in ascending order of their bases, since the filling
// below runs backwards through them.
PLIndex TVXTPostcompEngine::ApplyKashidas(const KashidaEntries& entries) {
  constexpr double kMostForOneGlyph = 32766;
  struct Filling {
    PLIndex base;
    uint16_t glyph;
    PLIndex count;
    double natural;
  };
  TInlineVector<Filling, 30> fillings;
  PLIndex total = 0;
  for (const auto& [base, glyph, isSingle] : entries) {
    const bool isKnown = !fillings.empty() && fillings.back().glyph == glyph;
    const double natural = isKnown ? fillings.back().natural : NominalAdvanceOf(glyph);
    // Written as a negation so that a NaN is skipped as well.
    if (!(natural > 0)) continue;
    // Rounding up means that kashidas are squeezed rather than stretched: a delta of 25 with a
    // natural width of 10 gives 3 glyphs, each about 8.33 wide.
    const double count = isSingle ? 1 : std::ceil(fDeltas[base] / natural);
    if (!(count >= 1 && count <= kMostForOneGlyph)) continue;
    fillings.push_back({base, glyph, PLIndex(count), natural});
    total += PLIndex(count);
  }
  if (total == 0) return 0;

  // All room is made at once and filled from the right, so that no glyph moves twice.
  TStorageRange& glyphs = fRun.storageRange;
  // The shift is the number of kashidas still to be placed up to the current base. Of 5 glyphs,
  // with 2 kashidas after glyph 1 and 1 after glyph 3, glyph 4 moves to 7, a kashida goes to 6,
  // glyphs 2 and 3 move to 4 and 5, and kashidas go to 2 and 3.
  PLIndex end = glyphs.Length(), shift = total;
  glyphs.InsertGlyphs({end, total});
  fRun.InitStretchFactors();
  const auto factors = fRun.rareData->stretchFactors.begin();
  for (auto filling = fillings.rbegin(); filling != fillings.rend(); ++filling) {
    const auto [base, glyph, count, natural] = *filling;
    const PLIndex start = base + 1;
    if (start < end) glyphs.MoveGlyphs({start, end - start}, start + shift);
    // The factors must move along with their glyphs. Source and target can overlap, so the copy
    // starts from the end.
    std::copy_backward(factors + start, factors + end, factors + end + shift);
    shift -= count;
    end = start;

    // The base still has its old index here; a later round moves it with its changed advance. Its
    // delta goes to the kashidas, so the total width stays the same.
    const DRSize advance = glyphs.AdvanceAt(base);
    glyphs.SetAdvance(base, {advance.width - fDeltas[base], advance.height});
    glyphs.SetProps(base, glyphs.PropsAt(base) | kGlyphBesideInsertion);
    const double width = fDeltas[base] / double(count);
    const GlyphEntry kashida{glyph, {width, 0}, kGlyphInsertedAsKashida, glyphs.StringIndexAt(base), 0, {}};
    for (PLIndex i = start + shift; i < start + shift + count; ++i) {
      glyphs.SetGlyphEntry(i, kashida);
      factors[i] = {width / natural, 1};
    }
  }
  glyphs.SyncWithStorage();
  fRun.glyphOrder = std::max(fRun.glyphOrder, TRun::GlyphOrder::Repeats);
  return total;
}

// The lookups work on a copy, so that the glyphs keep their advances.
void ApplyArabicLowConnections(TLine& line) {
  for (PLIndex index = 0; index < line.RunCount(); ++index) {
    TRun& run = line.RunAt(index);
    if (run.scriptCode != USCRIPT_ARABIC || run.GlyphCount() == 0 || !run.Font().GetBaseFont()) continue;
    const OTL::GSUB& gsub = TLayoutTables::Of(run.Font()).GSUBFor(Tag("arab"), 0);
    if (!gsub) continue;
    // Single substitutions keep the number of glyphs, which lets the results be written back index
    // by index.
    const OTL::PlannedLookups lookups = gsub.GetSingleSubstLookups({{Tag("LOWC"), 1}});
    if (lookups.empty()) continue;

    TStorageRange& glyphs = run.storageRange;
    const PLIndex count = glyphs.Length();
    const uint16_t* const first = glyphs.Storage()->_glyphs + glyphs.Start();
    TInlineVector<uint16_t, 128> ids(first, first + count);
    TInlineVector<DRSize, 128> advances(ids.size());
    TRunGlue view(run.attributes.FontObject(), ids.data(), advances.data(), count, 0, nullptr, nullptr);
    OTL::GlyphLookups plan;
    plan.SetLookupsInRange(lookups, {0, count});
    SyncState sync;
    view.DetermineCoverage({});
    gsub.ApplyLookups(view, run.IsRightToLeft() ? -1 : 1, plan, sync);
    for (PLIndex i = 0; i < count; ++i)
      if (ids[size_t(i)] != glyphs.GlyphAt(i)) glyphs.SetGlyphID(i, ids[size_t(i)]);
  }
}
