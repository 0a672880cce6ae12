// The way of a pass through its plan: lookup by lookup, and glyph by glyph for each.
#include "shaping/otl/SubstitutionPass.h"

namespace OTL {

bool GSUB::ApplyLookups(TRunGlue& glyphs, int direction, GlyphLookups& plan, SyncState& sync,
                        const SubstitutionCallback& callback) const {
  if (plan.empty()) return true;
  SubstitutionPass pass(*this, glyphs, direction, plan, callback);
  const auto lock = LockLookups();
  for (size_t i = 0; i < plan.size(); ++i) {
    const auto [index, alternate] = plan[i].lookup;
    const Lookup* const lookup = NthLookup(index);
    if (!lookup || !lookup->CoversAny(glyphs.Filters(), glyphs.Coverage()) ||
        !lookup->MayFindContext(GlyphDefinitions(), glyphs.Coverage()))
      continue;
    const AllGlyphBits* const ignored = lookup->Ignored(GlyphDefinitions());
    const int lookupDirection = lookup->Type() == kReverseChainedSubstitution ? -direction : direction;
    // Substitutions change the ranges of the plan, also of the lookup that is being applied.
    for (size_t r = 0; r < plan[i].ranges.size(); ++r) {
      PLRange range = plan[i].ranges[r];
      if (range.length < 0) range.length = glyphs.length() - range.location;
      TGlyphIterator at(glyphs, lookupDirection, range, ignored);
      if (plan[i].syllables[r].length > 0) at.LimitContext(plan[i].syllables[r]);
      while (at.NextCoveredBy(*lookup)) {
        sync.changed |= pass.ApplyLookup(*lookup, alternate, at);
        if (pass.IsStopped()) return false;
      }
    }
  }
  return true;
}

}  // namespace OTL
