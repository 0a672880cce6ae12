// Whether a 'GSUB' or 'GPOS' table treats all its scripts alike, so that text needs no script itemization.
#include <algorithm>

#include "faces/tables/GCommon.h"

namespace OTL {
namespace {

// Scripts that need no shaping engine.
constexpr uint32_t kSimpleScripts[] = {Tag("DFLT"), Tag("cyrl"), Tag("grek"), Tag("hani"),
                                       Tag("kana"), Tag("latn"), Tag("armn"), Tag("cher"),
                                       Tag("geor"), Tag("runr"), Tag("ogam")};

// Compares language systems by what their features do: two are alike when the features at the same
// positions have equal tags and equal lookup lists. One object serves all comparisons for a table,
// because they draw on one budget, fLookupsLeft.
class FeatureComparison {
 public:
  explicit FeatureComparison(TableView layout)
      : fFeatures(GetFeatureListTable(layout)), fLookupsLeft(layout.size()) {}

  bool AreAlike(const LangSysTable& a, const LangSysTable& b) {
    const Array<BE16>&left = a.FeatureIndices(), &right = b.FeatureIndices();
    // The features must agree in number and order. Equal indices name the same feature, which
    // needs no reading and costs no budget.
    return fFeatures && a && b &&
           std::equal(left.begin(), left.end(), right.begin(), right.end(),
                      [&](uint16_t i, uint16_t j) { return i == j || AreAlike(i, j); });
  }

 private:
  bool AreAlike(uint16_t a, uint16_t b) {
    const auto& records = fFeatures.records;
    if (a >= records.size() || b >= records.size() || records[a].tag != records[b].tag) return false;
    const FeatureTable left(fFeatures.table.from(records[a].offset)),
        right(fFeatures.table.from(records[b].offset));
    // Running out counts as a difference, which only means that text gets itemized. A table of
    // 1000 bytes allows three comparisons of 300 lookups, and the fourth fails.
    if (!left || !right || left.LookupIndices().size() > fLookupsLeft) return false;
    fLookupsLeft -= left.LookupIndices().size();
    return std::equal(left.LookupIndices().begin(), left.LookupIndices().end(), right.LookupIndices().begin(),
                      right.LookupIndices().end(), [](uint16_t i, uint16_t j) { return i == j; });
  }

  TagList fFeatures;
  // Sound tables have fewer lookup indices than bytes; a damaged one could keep this busy for long.
  size_t fLookupsLeft;
};

}  // namespace

// True when each script is a simple one and its first language system is like that of the first
// script. Being like the first makes them all alike, so one pass is enough.
bool IgnoreScriptAnalysis(TableView layout) {
  const TagList scripts = GetScriptListTable(layout);
  if (scripts.records.empty()) return true;
  const auto firstLangSys = [&](const TagRecord& script) {
    return FirstLangSysTable(ScriptTable(scripts.table.from(script.offset)));
  };
  const LangSysTable first = firstLangSys(scripts.records[0]);
  FeatureComparison comparison(layout);
  // The first script is compared with itself too, which still fails when its language system can't
  // be read.
  return std::all_of(scripts.records.begin(), scripts.records.end(), [&](const TagRecord& script) {
    const bool isSimple = std::ranges::find(kSimpleScripts, uint32_t(script.tag)) != std::end(kSimpleScripts);
    return isSimple && comparison.AreAlike(first, firstLangSys(script));
  });
}

}  // namespace OTL
