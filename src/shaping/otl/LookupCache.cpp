// Parsed lookups, which a face keeps for as long as it lives.
#include "faces/TBaseFont.h"
#include "shaping/otl/Lookup.h"

namespace OTL {
namespace {

struct ParsedLookups final : FaceCache {
  explicit ParsedLookups(size_t count) : byIndex(count) {}

  std::vector<TPublished<std::unique_ptr<Lookup>>> byIndex;
  std::atomic<size_t> recordCount = 0;  // what they take, all together
};

}  // namespace

const Lookup* GCommon::NthLookup(size_t index) const {
  if (!fFont.face || !fTable) return nullptr;
  const auto place = fKind == Kind::GPOS ? FaceCache::kPositioning : FaceCache::kSubstitutions;
  auto& parsed = fFont.face->Cache<ParsedLookups>(place, fLookups.records.size());
  if (index >= parsed.byIndex.size()) return nullptr;
  return parsed.byIndex[index].get([&]() -> std::unique_ptr<Lookup> {
    // Lookups may share their parts, but only damaged tables have them all share everything.
    const LookupTable table = LookupAt(index);
    if (!table || parsed.recordCount > 16 * fTable.size()) return nullptr;
    auto lookup = std::make_unique<Lookup>(*this, table);
    parsed.recordCount += lookup->RecordCount();
    return lookup;
  });
}

}  // namespace OTL
