// Parsed lookups, which a face keeps for as long as it lives.
#include "fonts/face/TBaseFont.h"
#include "shaping/otl/Lookup.h"

namespace OTL {

std::unique_lock<std::mutex> GCommon::LockLookups() const {
  return fFont.face ? std::unique_lock(fFont.face->GetLookupLock()) : std::unique_lock<std::mutex>();
}

const Lookup* GCommon::NthLookup(size_t index) const {
  if (!fFont.face) return nullptr;
  auto& [lookups, recordCount] = fFont.face->GetLookupCache(fKind == Kind::GPOS);
  if (index < lookups.size() && lookups[index]) return lookups[index].get();
  // Lookups may share their parts, but only damaged tables have them all share everything.
  const LookupTable table = LookupAt(index);
  if (!table || recordCount > 16 * fTable.size()) return nullptr;
  if (index >= lookups.size()) lookups.resize(index + 1);
  lookups[index] = std::make_shared<const Lookup>(*this, table);
  recordCount += lookups[index]->RecordCount();
  return lookups[index].get();
}

}  // namespace OTL
