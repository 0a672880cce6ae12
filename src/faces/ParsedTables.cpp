/*
 * Parses a face's tables on first request and keeps the results together in the face's cache.
 * Every getter has a slot of its own there, so asking for one table never parses another. The
 * first two hand out shared references, the last a plain pointer to what the face goes on owning.
 */
#include "faces/ParsedTables.h"

#include "faces/TBaseFont.h"
#include "faces/tables/TVXTLtagTable.h"

namespace {

struct ParsedTables final : FaceCache {
  TPublished<TPLRef<const MorxTable>> morx;
  TPublished<TPLRef<PLDictionary>> languageTags;
  TPublished<std::unique_ptr<OTL::MergeTable>> merge;
};

const ParsedTables& TablesOf(const TBaseFont& face) {
  return face.Cache<ParsedTables>(FaceCache::kParsedTables);
}

}  // namespace

TPLRef<const MorxTable> CopyMorphTable(const TBaseFont& face) {
  const PLData* const data = face.GetCommonTable(Tag("amor"));
  if (!data) return nullptr;
  return PLShare(
      TablesOf(face).morx.get([&] { return PLMake<MorxTable>(data, size_t(face.GetGlyphCount())); }));
}

TPLRef<PLDictionary> CopyLanguageTags(const TBaseFont& face) {
  const PLData* const data = face.GetCommonTable(Tag("alta"));
  if (!data) return nullptr;
  return PLShare(TablesOf(face).languageTags.get([&] {
    auto tags = TVXTLtagTable(data).CopyLanguageTags();
    // Data that yields no tags counts as damaged, so the face is told to treat 'ltag' as absent
    // from then on.
    if (!tags) face.InvalidateTable(Tag("ltag"));
    return tags;
  }));
}

const OTL::MergeTable* GetMergeTable(const TBaseFont& face) {
  return TablesOf(face).merge.get([&]() -> std::unique_ptr<OTL::MergeTable> {
    const auto data = face.CopyTable(Tag("MERG"));
    if (!data) return nullptr;
    auto table = std::make_unique<OTL::MergeTable>(data);
    // A single class whose entry with itself is empty merges nothing. Such a table is dropped, so
    // that callers need only test for null.
    const bool mergesNothing = table->ClassCount() == 1 && !table->MergeEntry(0, 0);
    return *table && !mergesNothing ? std::move(table) : nullptr;
  });
}
