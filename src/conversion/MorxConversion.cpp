#include "conversion/MorxConversion.h"

#include <cstdlib>

#include "conversion/MorxTableBuilder.h"
#include "conversion/OTFeaturesMap.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/TBaseFont.h"
#include "faces/tables/LayoutTables.h"
#include "faces/tables/TVXTLtagTable.h"
#include "platform/facereader/OS2.h"
#include "platform/system/SerialQueue.h"

namespace {

// Version 1.1 adds the offset of the FeatureVariations table.
bool IsGSUBWithoutLookups(TableView gsub) {
  const OTL::LookupListTable lookups = OTL::GetLookupListTable(gsub);
  return OTL::HasLayoutHeader(gsub) && lookups && lookups.records.empty();
}

bool DeclaresArabicRange(const OS2& os2) {
  constexpr uint32_t kArabicRange = 1 << 13;
  return os2.isWhole() && os2.unicodeRanges[0] & kArabicRange;
}

bool ConvertArabicPresentationFormsToMorxInternal(const TBaseFont& font) {
  MorxTableBuilder builder;
  if (!DeclaresArabicRange(OS2(font.CopyTable(Tag("OS/2")))) || !builder.FromArabicPresentationForms(font))
    return false;
  font.SetConvertedTables(builder.CreateTableData(size_t(font.GetGlyphCount())), nullptr);
  return true;
}

SerialQueue& GetMorxConversionQueue() {
  static SerialQueue* const queue = [] {
    auto* const made = new SerialQueue("kestrelhq.Quillet.MorxConversion");
    made->setSpecific(&TDescriptorSource::DoNotCacheKey, made);
    return made;
  }();
  return *queue;
}

// Null when a tag is not ASCII or lies beyond an offset of 16 bits.
TPLRef<PLData> CreateLtagTable(std::span<const TPLRef<PLString>> tags) {
  using Header = TVXTLtagTable::Header;
  using TagRange = TVXTLtagTable::TagRange;
  TableBytes table, pool;
  AppendRecord(table, Header{.version = BE32(1), .flags = {}, .numTags = BE32(tags.size())});
  for (const TPLRef<PLString>& tag : tags) {
    const size_t offset = sizeof(Header) + sizeof(TagRange) * tags.size() + pool.size();
    for (const char16_t character : tag->view()) {
      if (character > 0x7F) return nullptr;
      pool.push_back(std::byte(character));
    }
    if (offset > UINT16_MAX || pool.size() > UINT16_MAX) return nullptr;
    AppendRecord(table, TagRange{BE16(offset), BE16(tag->length())});
  }
  AppendData(table, pool);
  return PLMake<PLData>(std::move(table));
}

}  // namespace

bool ConvertToMorxSync(const TBaseFont& font) {
  static const bool isSwitchedOff = std::getenv("QL_SKIP_MORX_CONVERSION");
  if (isSwitchedOff) return false;
  if (font.IsKestrelFont() || font.HasTable(Tag("morx"))) return true;

  bool isDone = false;
  if (const PLData* const gsub = font.GetCommonTable(Tag("GSUB")); !gsub || IsGSUBWithoutLookups(gsub)) {
    GetMorxConversionQueue().sync([&] {
      // Another thread may have done it while this one waited.
      isDone = font.Attributes().Copy(kQLFontMorxConversionResultAttribute) ||
               ConvertArabicPresentationFormsToMorxInternal(font);
    });
  }
  if (!isDone) font.SetConvertedTables(nullptr, nullptr);
  return true;
}

TPLRef<PLData> CopyConvertedMorxFromGSUB(const TBaseFont& font, const PLData* gsub, TPLRef<PLData>* ltag) {
  ConversionLimits limits(size_t(font.GetGlyphCount()));
  OTFeaturesMap map;
  MorxTableBuilder builder;
  if (!OTL::HasLayoutHeader(gsub) || !BuildFeaturesMap(gsub, map, limits) ||
      !builder.From(font, gsub, map, limits))
    return nullptr;
  if (!map.languageTags.empty()) {
    auto languages = CreateLtagTable(map.languageTags);
    if (!languages) return nullptr;
    *ltag = std::move(languages);
  }
  return builder.CreateTableData(limits.GlyphCount());
}
