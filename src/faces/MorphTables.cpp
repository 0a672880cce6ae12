/*
 * Parses a face's morph chains and language tags on first request and keeps the results in a cache
 * attached to that face. Both functions look for the raw table first and return null without it,
 * before the cache is touched.
 */
#include "faces/MorphTables.h"

#include "faces/TBaseFont.h"
#include "faces/tables/TVXTLtagTable.h"

namespace {

struct MorphTablesOfFace final : FaceCache {
  TPublished<TPLRef<const MorxTable>> chains;
  TPublished<TPLRef<PLDictionary>> languageTags;
};

const MorphTablesOfFace& KeptWith(const TBaseFont& face) {
  return face.Cache<MorphTablesOfFace>(FaceCache::kMorphTables);
}

}  // namespace

TPLRef<const MorxTable> CopyMorphTable(const TBaseFont& face) {
  const PLData* const data = face.GetCommonTable(Tag("amor"));
  if (!data) return nullptr;
  return PLShare(
      KeptWith(face).chains.get([&] { return PLMake<MorxTable>(data, size_t(face.GetGlyphCount())); }));
}

TPLRef<PLDictionary> CopyLanguageTags(const TBaseFont& face) {
  const PLData* const data = face.GetCommonTable(Tag("alta"));
  if (!data) return nullptr;
  return PLShare(KeptWith(face).languageTags.get([&] {
    auto tags = TVXTLtagTable(data).CopyLanguageTags();
    // A table that yields no tags is reported to the face as invalid, and the caller gets null.
    if (!tags) face.InvalidateTable(Tag("ltag"));
    return tags;
  }));
}
