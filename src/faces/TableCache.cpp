#include "faces/TableCache.h"

#include <algorithm>
#include <vector>

#include "conversion/MorxConversion.h"
#include "faces/TBaseFont.h"

namespace {

enum TableFlags : uint32_t {
  kNoKern = 0x1,
  kNoMorx = 0x4,
  kNoGSUB = 0x40,
  kNoGPOS = 0x80,
  kNoGDEF = 0x100,
  kNoKerx = 0x4000,
  kNoLtag = 0x400000,
  kNoTableMask = 0x7FFFFF,

  kAnnexTablesDone = 0x2000000,      // converted tables were looked for
  kMorxConversionTried = 0x4000000,  // or there was no need to
  kLtagIsAnnex = 0x10000000,         // the table kept is not the font's own
  kMorxIsAnnex = 0x20000000,
};

// The flag that tells that a face lacks the table; 0 for tables whose absence is not remembered.
uint32_t FlagOfMissing(uint32_t tag) {
  // In the order of their flags.
  static constexpr uint32_t kTags[] = {
      Tag("kern"), Tag("MERG"), Tag("morx"), Tag("trak"), Tag("feat"), Tag("COLR"), Tag("GSUB"), Tag("GPOS"),
      Tag("GDEF"), Tag("just"), Tag("SVG "), Tag("prop"), Tag("lcar"), Tag("sbix"), Tag("kerx"), Tag("bsln"),
      Tag("BASE"), Tag("ankr"), Tag("opbd"), Tag("head"), Tag("OS/2"), Tag("STAT"), Tag("ltag")};
  static_assert(kNoTableMask == (1u << std::size(kTags)) - 1);
  const auto found = std::find(std::begin(kTags), std::end(kTags), tag);
  return found != std::end(kTags) ? 1u << (found - kTags) : 0;
}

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
  for (uint32_t tag : tags) missing &= ~FlagOfMissing(tag);
  return missing;
}

}  // namespace

bool TableCache::MayHave(uint32_t tag) const { return tag && !(fFlags & FlagOfMissing(tag)); }

bool TableCache::Has(uint32_t tag) const {
  if (!MayHave(tag)) return false;
  const auto tags = DRFontCopyTableTags(fFace.GetInitializedGraphicsFont());
  SetFlags(MissingTables(tags));
  return std::ranges::find(tags, tag) != tags.end();
}

TPLRef<PLData> TableCache::Copy(uint32_t tag) const {
  const uint32_t missing = FlagOfMissing(tag);
  if (!tag || fFlags & missing) return nullptr;
  if (missing & kCommonTableFlags) return PLShare(GetCommon(tag));
  TPLRef<PLData> table = DRFontCopyTableForTag(fFace.GetInitializedGraphicsFont(), tag);
  if (!table) SetFlags(missing);
  return table;
}

TPLRef<PLArray> TableCache::CopyTags() const {
  const auto tags = DRFontCopyTableTags(fFace.GetInitializedGraphicsFont());
  if (tags.empty()) return nullptr;
  auto available = PLMake<PLMutableArray>();
  for (uint32_t tag : tags) {
    if (MayHave(tag)) available->append(PLNumber::Make(tag));
  }
  return available;
}

void TableCache::Invalidate(uint32_t tag) const { SetFlags(FlagOfMissing(tag)); }

// --- Tables that stay with the face

const PLData* TableCache::GetCommon(uint32_t tag, uint32_t* realTag) const {
  static_assert(std::size(kCommonTable) == kCommonTables);
  const size_t index = IndexOfCommonTable(tag);
  if (index == std::size(kCommonTable)) return nullptr;
  const CommonTable& table = kCommonTable[index];

  uint32_t flags = fFlags.load(std::memory_order_acquire);
  const bool annexWillDo = tag != table.tag;
  if (annexWillDo) {
    if (!(flags & kAnnexTablesDone)) [[unlikely]] {
      ConvertOnce();
      flags = fFlags.load(std::memory_order_acquire);
    }
    if (realTag) *realTag = table.tag;
  }
  if (flags & table.isAnnex ? !annexWillDo : flags & table.missing) return nullptr;
  const PLData* data = fCommon[index].get();
  return data ? data : LoadCommon(index);
}

const PLData* TableCache::LoadCommon(size_t index) const {
  TPLRef<PLData> data = DRFontCopyTableForTag(fFace.GetInitializedGraphicsFont(), kCommonTable[index].tag);
  if (data) return fCommon[index].publish(std::move(data));
  SetFlags(kCommonTable[index].missing);
  return nullptr;
}

// --- Converted tables

void TableCache::ConvertOnce() const {
  if (!(fFlags & kMorxConversionTried) && ConvertToMorxSync(fFace)) SetFlags(kMorxConversionTried);
  SetFlags(kAnnexTablesDone);
}

uint32_t TableCache::KeepAnnex(size_t index, const PLData* data) const {
  return fCommon[index].publish(PLShare(data)) == data ? kCommonTable[index].isAnnex : 0;
}

void TableCache::SetConverted(const PLData* morx, const PLData* ltag) const {
  uint32_t flags = kAnnexTablesDone | kMorxConversionTried;
  if (morx) {
    if (ltag) flags |= KeepAnnex(kLtag, ltag);
    flags |= KeepAnnex(kMorx, morx);
  }
  SetFlags(flags);
}
