// Parsed lookups, which a face keeps for as long as it lives.
#include "fonts/face/TBaseFont.h"
#include "shaping/otl/Lookup.h"

namespace OTL {

std::unique_lock<std::mutex> GCommon::LockLookups() const {
  return fFont.face ? std::unique_lock(fFont.face->GetLookupLock()) : std::unique_lock<std::mutex>();
}

const Lookup* GCommon::NthLookup(size_t index) const {
  if (!fFont.face) return nullptr;
  TBaseFont::LookupCache& lookups = fFont.face->GetLookupCache(fKind == Kind::GPOS);
  const auto found = lookups.find(uint32_t(index));
  if (found != lookups.end()) return found->second.get();
  const LookupTable table = LookupAt(index);
  if (!table) return nullptr;
  return lookups.emplace(uint32_t(index), std::make_shared<const Lookup>(*this, table)).first->second.get();
}

}  // namespace OTL
