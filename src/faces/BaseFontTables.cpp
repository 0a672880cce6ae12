// The tables of a face, as far as more than TableCache is concerned.
#include "faces/FontAttributes.h"
#include "faces/TBaseFont.h"
#include "faces/tables/MergeTable.h"

void TBaseFont::SetConvertedTables(const PLData* morx, const PLData* ltag) const {
  if (morx)
    fFlags.Set(kFontConvertedMask, kFontConvertedMask);  // first: who sees the table asks for its type
  fTables.SetConverted(morx, ltag);
  fAttributes.Set(kQLFontMorxConversionResultAttribute, PLBooleanOf(morx));
}

const OTL::MergeTable* TBaseFont::GetMergeTable() const {
  return fMergeTable.get([&]() -> std::unique_ptr<OTL::MergeTable> {
    const auto data = CopyTable(Tag("MERG"));
    if (!data) return nullptr;
    auto table = std::make_unique<OTL::MergeTable>(data);
    const bool mergesNothing = table->ClassCount() == 1 && !table->MergeEntry(0, 0);
    return *table && !mergesNothing ? std::move(table) : nullptr;
  });
}
