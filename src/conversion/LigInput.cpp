/*
 * Reads the ligatures of a GSUB ligature substitution subtable into a list of inputs and drops
 * those that can't form. Each covered glyph leads to a set, and each record of the set becomes an
 * input whose components start with that glyph. The filter runs last, over the whole list in the
 * order of reading, as an earlier ligature may block a later one.
 */
#include "conversion/LigInput.h"

#include <set>

#include "faces/tables/ContextRules.h"
#include "faces/tables/SubstitutionSubtable.h"

namespace {

bool AddLigature(ConversionLimits& limits, uint16_t first, TableView table, LigInputs& inputs) {
  const auto* const header = table.record<OTL::LigatureHeader>();
  if (!header) return false;
  const size_t count = header->componentCount;
  // Each prefix will be kept, and each suffix of a prefix looked for.
  if (count > OTL::kMaxContextLength || !limits.Spend(limits.kStepsPerRecord * (1 + count * count)))
    return false;
  if (count == 0) return true;
  if (count == 1) return false;
  // The count includes the first glyph, which comes from the Coverage table: a count of 3 reads 2
  // glyphs here.
  const auto others = table.array<BE16>(sizeof(*header), count - 1);
  if (others.size() != count - 1) return false;
  LigComponents& components = inputs.emplace_back(LigInput{{first}, header->ligatureGlyph}).components;
  components.append(others.begin(), others.end());
  return std::ranges::max(components) < limits.GlyphCount();
}

}  // namespace

bool LigInputsForLigatureSubst(ConversionLimits& limits, TableView subtable, const GlyphList& ignored,
                               LigInputs& inputs) {
  const OTL::SubstitutionSubtable sets(subtable);
  const auto addSet = [&](uint16_t first, size_t index) {
    const auto set = sets.ListAt(index);
    return set && std::ranges::all_of(set.records, [&](uint16_t offset) {
             return AddLigature(limits, first, set.table.from(offset), inputs);
           });
  };
  if (!sets.HoldsValues() || !limits.ForEachCoveredGlyph(sets.Coverage(), addSet)) return false;
  std::set<GlyphList> earlier;
  std::erase_if(inputs, [&](const LigInput& input) {
    GlyphList components;
    // Each prefix is tested, up to the whole sequence: once f f is kept, a later f f i goes as
    // soon as components holds f f. Dropped inputs never enter the set, so they block nothing.
    for (const uint16_t glyph : input.components) {
      components.push_back(glyph);
      if (Contains(ignored, glyph) || earlier.contains(components)) return true;
    }
    earlier.insert(std::move(components));
    return false;
  });
  return true;
}
