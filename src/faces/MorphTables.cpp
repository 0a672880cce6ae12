#include "faces/MorphTables.h"

#include "faces/TBaseFont.h"
#include "faces/tables/TVXTLtagTable.h"

namespace {

enum MorphTableKey : uintptr_t { kLanguageTagsKey = 0, kChainsKey = 1 };

}  // namespace

TPLRef<const MorxTable> CopyMorphTable(const TBaseFont& face) {
  const PLData* const data = face.GetCommonTable(Tag("amor"));
  if (!data) return nullptr;
  if (const auto kept = face.RetainedObject(TableAssociation::MorphTables, kChainsKey))
    return PLShare(PLCast<MorxTable>(kept));
  const auto table = PLMake<MorxTable>(data, size_t(face.GetGlyphCount()));
  face.SetObject(TableAssociation::MorphTables, kChainsKey, table);
  return table;
}

TPLRef<PLDictionary> CopyLanguageTags(const TBaseFont& face) {
  const PLData* const data = face.GetCommonTable(Tag("alta"));
  if (!data) return nullptr;
  if (const auto kept = face.RetainedObject(TableAssociation::MorphTables, kLanguageTagsKey))
    return PLShare(PLCast<PLDictionary>(kept));
  const auto tags = TVXTLtagTable(data).CopyLanguageTags();
  if (!tags) face.InvalidateTable(Tag("ltag"));
  face.SetObject(TableAssociation::MorphTables, kLanguageTagsKey, tags ? tags.get() : PLObjectOf(kPLNull));
  return tags;
}
