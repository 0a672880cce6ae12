// The tables of a face: its own, and those that were converted for it.
#include <quillet/QLFont.h>

#include <algorithm>

#include "conversion/MorxConversion.h"
#include "faces/FontAttributes.h"
#include "faces/TBaseFont.h"
#include "faces/TableFlags.h"
#include "faces/features/FontOTFeatures.h"
#include "faces/tables/MergeTable.h"

uint32_t TableFlagForIdentifier(uint32_t tag) {
  // In the order of their flags.
  static constexpr uint32_t kTags[] = {
      Tag("kern"), Tag("MERG"), Tag("morx"), Tag("trak"), Tag("feat"), Tag("COLR"), Tag("GSUB"), Tag("GPOS"),
      Tag("GDEF"), Tag("just"), Tag("SVG "), Tag("prop"), Tag("lcar"), Tag("sbix"), Tag("kerx"), Tag("bsln"),
      Tag("BASE"), Tag("ankr"), Tag("opbd"), Tag("head"), Tag("OS/2"), Tag("STAT"), Tag("ltag")};
  static_assert(kNoTableMask == (1u << std::size(kTags)) - 1);
  const auto found = std::find(std::begin(kTags), std::end(kTags), tag);
  return found != std::end(kTags) ? 1u << (found - kTags) : 0;
}

namespace {

// A table that stays with the face once it is read.
struct CommonTable {
  uint32_t tag;       // asks for the font's own table
  uint32_t annexTag;  // asks for the converted one, and for the font's own when there is none
  uint32_t missing;
  uint32_t isAnnex;  // set when the table kept is not the font's own
};
constexpr CommonTable kCommonTable[] = {
    {Tag("GDEF"), Tag("GDEF"), kNoGDEF, 0},
    {Tag("GPOS"), Tag("GPOS"), kNoGPOS, 0},
    {Tag("GSUB"), Tag("GSUB"), kNoGSUB, 0},
    {Tag("kern"), Tag("kern"), kNoKern, 0},
    {Tag("kerx"), Tag("aker"), kNoKerx, 0},
    {Tag("ltag"), Tag("alta"), kNoLtag, kLtagIsAnnex},
    {Tag("morx"), Tag("amor"), kNoMorx, kMorxIsAnnex},
};
enum : size_t { kLtag = 5, kMorx };
constexpr uint32_t kCommonTableFlags = kNoGDEF | kNoGPOS | kNoGSUB | kNoKern | kNoKerx | kNoLtag | kNoMorx;

// Asked for each run of text, so it is worth comparing with constants instead of reading them.
size_t IndexOfCommonTable(uint32_t tag) {
  size_t index = 0;
#pragma GCC unroll 7
  for (const CommonTable& table : kCommonTable) {
    if (tag == table.tag || tag == table.annexTag) break;
    ++index;
  }
  return index;
}

// The flags of the tables that are not among the tags.
uint32_t MissingTables(const std::vector<uint32_t>& tags) {
  uint32_t missing = kNoTableMask;
  for (uint32_t tag : tags) missing &= ~TableFlagForIdentifier(tag);
  return missing;
}

}  // namespace

bool TBaseFont::HasTable(uint32_t tag) const {
  if (!tag || fTableFlags & TableFlagForIdentifier(tag)) return false;
  const auto tags = DRFontCopyTableTags(GetInitializedGraphicsFont());
  SetTableFlags(MissingTables(tags));
  return std::find(tags.begin(), tags.end(), tag) != tags.end();
}

TPLRef<PLData> TBaseFont::CopyTable(uint32_t tag) const {
  const uint32_t missing = TableFlagForIdentifier(tag);
  if (!tag || fTableFlags & missing) return nullptr;
  if (missing & kCommonTableFlags) return PLShare(GetCommonTable(tag));
  TPLRef<PLData> table = DRFontCopyTableForTag(GetInitializedGraphicsFont(), tag);
  if (!table) SetTableFlags(missing);
  return table;
}

uint32_t TBaseFont::InvalidateTable(uint32_t tag) const {
  const uint32_t missing = TableFlagForIdentifier(tag);
  SetTableFlags(missing);
  return missing;
}

const PLData* TBaseFont::GetCommonTable(uint32_t tag, uint32_t* realTag) const {
  const size_t index = IndexOfCommonTable(tag);
  if (index == std::size(kCommonTable)) return nullptr;
  const CommonTable& table = kCommonTable[index];

  uint32_t flags = fTableFlags.load(std::memory_order_acquire);
  const bool annexWillDo = tag != table.tag;
  if (annexWillDo) {
    if (!(flags & kAnnexTablesDone)) [[unlikely]] {
      InitAnnexTables();
      flags = fTableFlags.load(std::memory_order_acquire);
    }
    if (realTag) *realTag = table.tag;
  }
  if (flags & table.isAnnex ? !annexWillDo : flags & table.missing) return nullptr;
  const PLData* data = fCommonTables[index].get();
  return data ? data : LoadCommonTable(index);
}

const PLData* TBaseFont::LoadCommonTable(size_t index) const {
  TPLRef<PLData> data = DRFontCopyTableForTag(CopyGraphicsFont(), kCommonTable[index].tag);
  if (data) return fCommonTables[index].publish(std::move(data));
  SetTableFlags(kCommonTable[index].missing);
  return nullptr;
}

uint32_t TBaseFont::KeepAnnexTable(size_t index, const PLData* data) const {
  return fCommonTables[index].publish(PLShare(data)) == data ? kCommonTable[index].isAnnex : 0;
}

void TBaseFont::SetConvertedTables(const PLData* morx, const PLData* ltag) const {
  uint32_t flags = kAnnexTablesDone | kMorxConversionTried;
  if (morx) {
    if (ltag) flags |= KeepAnnexTable(kLtag, ltag);
    flags |= KeepAnnexTable(kMorx, morx);
    fFlags.Set(kFontConvertedMask, kFontConvertedMask);
  }
  SetTableFlags(flags);
  fAttributes.Set(kQLFontMorxConversionResultAttribute, PLBooleanOf(morx));
}

void TBaseFont::InitAnnexTables() const {
  if (!(fTableFlags & kMorxConversionTried) && ConvertToMorxSync(*this)) SetTableFlags(kMorxConversionTried);
  SetTableFlags(kAnnexTablesDone);
}

TPLRef<PLArray> TBaseFont::CopyAvailableTables() const {
  const uint32_t flags = fTableFlags.load(std::memory_order_acquire);
  const auto tags = DRFontCopyTableTags(GetInitializedGraphicsFont());
  if (tags.empty()) return nullptr;
  auto available = PLMake<PLMutableArray>();
  for (uint32_t tag : tags) {
    if (!(flags & TableFlagForIdentifier(tag))) available->append(PLNumber::Make(tag));
  }
  return available;
}

namespace {

bool HasAnyFeature(const TBaseFont& face, std::initializer_list<uint32_t> tags) {
  const std::vector<uint32_t> features = GetOTFeatures(face);
  return std::ranges::find_first_of(features, tags) != features.end();
}

}  // namespace

bool TBaseFont::HasOpticalBoundsInGPOS() const {
  return fFlags.Once(kFontHasOpticalBoundsInGPOS, [this] {
    return HasAnyFeature(*this, {Tag("lfbd"), Tag("rtbd")});
  });
}

bool TBaseFont::HasCursiveAttachment() const {
  return fFlags.Once(kFontHasCursiveAttachment, [this] { return HasAnyFeature(*this, {Tag("curs")}); });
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
