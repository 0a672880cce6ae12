// Drives a 'GSUB' pass through its plan: lookup by lookup, and glyph by glyph for each.
#include "shaping/otl/SubstitutionPass.h"

namespace OTL {

bool GSUB::ApplyLookups(TRunGlue& glyphs, int direction, const GlyphLookups& plan, SyncState& sync,
                        const SubstitutionCallback& callback) const {
  if (plan.empty()) return true;
  const TRunGlue::ManyInsertions insertions(glyphs);
  SubstitutionPass pass(*this, glyphs, direction, callback);
  for (size_t i = 0; i < plan.size() && !pass.IsStopped(); ++i) {
    const Lookup* const lookup = NthLookup(plan[i].lookup.lookup);
    if (lookup && lookup->CoversAny(glyphs.Filters(), glyphs.Coverage()) &&
        lookup->MayFindContext(GlyphDefinitions(), glyphs.Coverage()))
      sync.changed |= pass.ApplyStep(*lookup, plan[i], plan.SpansOf(plan[i]));
  }
  return !pass.IsStopped();
}

GlyphSet GSUB::TriggersOf(const GlyphLookups& plan) const {
  AllGlyphBits triggers{};
  for (size_t i = 0; i < plan.size(); ++i) {
    if (const Lookup* const lookup = NthLookup(plan[i].lookup.lookup))
      lookup->AddTriggers(GlyphDefinitions(), triggers);
  }
  return GlyphSet(triggers);
}

// Where the glyphs of a planned range are now.
inline PLRange SubstitutionPass::Locate(PLRange planned) {
  if (planned.length >= 0 && fGrowth.empty()) return planned;
  return LocateAfterGrowth(planned);
}

PLRange SubstitutionPass::LocateAfterGrowth(PLRange planned) {
  if (planned.length >= 0 && planned.end() < fPlannedLength) return fGrowth.Moved(planned);
  const PLIndex start = fGrowth.Moved(planned.location);
  return {start, fGlyphs.length() - start};
}

// The first glyph from an index on that the lookup covers, or the length of the view.
static PLIndex FindCovered(TRunGlue& glyphs, const Lookup& lookup, PLIndex index) {
  const GlyphSet::View covered = lookup.Covered();
  for (const PLIndex length = glyphs.length(); index < length;) {
    const TRunGlue::Window window = glyphs.WindowAt(index);
    index = std::find_if(window.glyphs + index, window.glyphs + window.end,
                         [=](uint16_t glyph) { return covered.Has(glyph); }) -
            window.glyphs;
    if (index < window.end) break;
  }
  return index;
}

// Most syllables have no glyph that the lookup covers. Those are passed over in one search.
bool SubstitutionPass::ApplyStep(const Lookup& lookup, const GlyphLookups::Step& step,
                                 std::span<const GlyphLookups::Span> spans) {
  const AllGlyphBits* const ignored = lookup.Ignored(fGSUB.GlyphDefinitions());
  const int direction = lookup.Type() == kReverseChainedSubstitution ? -fDirection : fDirection;
  bool changed = false;
  for (auto span = spans.begin(); span != spans.end() && !fIsStopped; ++span) {
    if (step.spans.isAscending && span + 1 != spans.end()) {
      const PLIndex found = FindCovered(fGlyphs, lookup, fGrowth.Moved(span->glyphs.location));
      if (found == fGlyphs.length()) break;
      const PLIndex covered = fGrowth.Original(found);
      while (span + 1 != spans.end() && span->glyphs.end() <= covered) ++span;
    }
    TGlyphIterator at(fGlyphs, direction, Locate(span->glyphs), ignored);
    if (span->syllable.length > 0) at.LimitContext(Locate(span->syllable));
    while (!fIsStopped && at.NextCoveredBy(lookup)) changed |= ApplyLookup(lookup, step.lookup.alternate, at);
  }
  return changed;
}

}  // namespace OTL
