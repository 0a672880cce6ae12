/*
 * Builds a feature table from the OpenType tags of a face, and reads tables of that layout,
 * whether built here or the font's own. The maker collects the known types and selectors of the
 * tags, sorts them, turns each run of one type into a type record with its settings, and writes it
 * all out big-endian. A version number of its own marks the made table, and readers go by it to
 * interpret the default flags.
 */
#include "faces/features/FeatureTable.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "faces/features/FeatureNames.h"
#include "faces/features/FontOTFeatures.h"
#include "faces/features/MasterFeatureMap.h"
#include "faces/tables/LookupTableWriter.h"
#include "platform/facereader/FRNameTable.h"

namespace {

constexpr uint32_t kVersion = 0x00010000, kVersionMadeOfTags = 0x00010001;

struct FeatureTableHeader {  // the records of the types follow
  BE32 version;
  BE16 typeCount;
  BE16 unused[3];
};
static_assert(sizeof(FeatureTableHeader) == 12);

// What a table says of one type.
struct FeatureType {
  uint16_t type;
  uint16_t flags = 0;
  std::vector<FeatureSettingRecord> settings;

  // The name is signed: positive for a name ID of the font, negative for a code of the library's
  // names.
  void Add(uint16_t selector, int name) { settings.push_back({BE16(selector), BEI16(name)}); }
};

// Used once: Make() fills the entries, then the types, then writes them. It keeps a reference to
// the face, which must outlive it.
class FeatureTableMaker {
 public:
  explicit FeatureTableMaker(const TBaseFont& face) : fFace(face) {}

  TPLRef<PLData> Make() {
    const auto tags = GetOTFeatures(fFace);
    // Without any tag there is no table. With tags that are all unknown there still is one,
    // holding just the type added next.
    if (tags.empty()) return nullptr;
    fEntries.push_back(GetMasterFeatureMap().front());  // all typographic features
    for (const uint32_t tag : tags) {
      const auto entries = FeatureMapEntriesOfTag(tag);
      // Entries that exist only as OpenType settings are left out of the table.
      std::ranges::copy_if(entries, std::back_inserter(fEntries),
                           [](const FeatureMapEntry& entry) { return !(entry.flags & kOnlyOpenType); });
    }
    SortEntries();
    for (size_t first = 0; first < fEntries.size();) first = AddType(first);
    return Written();
  }

 private:
  void SortEntries() {
    const auto key = [](const FeatureMapEntry& entry) {
      return std::tuple(entry.type, entry.selector, entry.flags);
    };
    // AddType needs the entries of a type side by side, and the removal below needs equal
    // selectors side by side. Flags come last in the key, so of several tags that mean the same
    // selector the entry with the lowest flags stays.
    std::ranges::sort(fEntries, {}, key);
    const auto isSame = [](const FeatureMapEntry& a, const FeatureMapEntry& b) {
      return a.type == b.type && a.selector == b.selector;
    };
    fEntries.erase(std::unique(fEntries.begin(), fEntries.end(), isSame), fEntries.end());
  }

  // Returns where the next type begins.
  size_t AddType(size_t first) {
    // The reference holds only until the next type is appended, so one call deals with one type.
    FeatureType& type = fTypes.emplace_back(FeatureType{fEntries[first].type, 0, {}});
    size_t i = first;
    for (; i < fEntries.size() && fEntries[i].type == type.type; ++i) {
      const FeatureMapEntry& entry = fEntries[i];
      if (entry.flags & kValueIsSelector) {
        // Here the selector is the number of the alternate and 0 is off. The flags are set anew
        // with a default index of 0, which is that off setting. A font with 3 alternates gets the
        // selectors 0 to 3.
        type.flags = FeatureTypeRecord::kExclusive | FeatureTypeRecord::kHasDefault;
        // Selector 0 adds one to the count, so this limit keeps the number of settings at 0xFFFF,
        // the most that the 16-bit field of the record holds.
        const int variants = std::min<int>(NumberOfGlyphVariants(fFace, entry.tag), 0xFFFE);
        for (int k = 0; k <= variants; ++k) type.Add(uint16_t(k), FeatureNameCode(type.type, k));
      } else if (entry.flags & kExclusiveType) {
        type.flags |= FeatureTypeRecord::kExclusive | FeatureTypeRecord::kHasDefault;
        // The low bits hold the place of the default among the settings, not its selector. If the
        // third entry is on by default, the flags become 0xC002. This relies on one setting being
        // added for each entry of the run.
        if (entry.flags & kOnByDefault) type.flags |= uint16_t(i - first);
        type.Add(entry.selector, FeatureNameCode(type.type, entry.selector));
      } else {
        // The selector tells the default: odd for off. The name is always that of the one for on.
        const bool isOff = !(entry.flags & kOnByDefault);
        // A selector 4 is written as 5 when the feature is off by default, and stays 4 when it is
        // on.
        type.Add(entry.selector ^ isOff, NameOf(entry));
      }
    }
    return i;
  }

  int NameOf(const FeatureMapEntry& entry) {
    if (entry.type == kStylisticSetType) {
      // A stylistic set may bring its own name. The ID is used only if the name table really has a
      // string for it, else the general name of the set serves.
      const auto name = NameIDForStylisticSet(fFace, GetStylisticSet(entry.tag));
      if (name && GetNames().name(*name)) return *name;
    }
    return FeatureNameCode(entry.type, entry.selector & ~1);
  }
  const FRNameTable& GetNames() {
    // The name table is opened at the first stylistic set that has a name ID, as other faces don't
    // need it.
    if (!fNames) fNames.emplace(DRFontGetParserFont(fFace.GetInitializedGraphicsFont()));
    return *fNames;
  }

  TPLRef<PLData> Written() const {
    std::vector<std::byte> table;
    AppendRecord(table,
                 FeatureTableHeader{
                     .version = BE32(kVersionMadeOfTags), .typeCount = BE16(fTypes.size()), .unused = {}});
    // Settings follow all the type records. With two types the first settings are at 12 + 2 * 12 =
    // 36, and if there are 3 of them, at 4 bytes each, those of the second type are at 48.
    size_t offset = sizeof(FeatureTableHeader) + fTypes.size() * sizeof(FeatureTypeRecord);
    for (const FeatureType& type : fTypes) {
      AppendRecord(table, FeatureTypeRecord{.type = BE16(type.type),
                                            .settingCount = BE16(type.settings.size()),
                                            .settingsOffset = BEI32(offset),
                                            .flags = BE16(type.flags),
                                            .name = BEI16(FeatureTypeNameCode(type.type))});
      offset += type.settings.size() * sizeof(FeatureSettingRecord);
    }
    // Must go through the types in the same order as above, or the offsets just written would
    // point to the settings of others.
    for (const FeatureType& type : fTypes) {
      for (const FeatureSettingRecord& setting : type.settings) AppendRecord(table, setting);
    }
    return PLMake<PLData>(std::move(table));
  }

  const TBaseFont& fFace;
  std::vector<FeatureMapEntry> fEntries;
  std::vector<FeatureType> fTypes;
  std::optional<FRNameTable> fNames;
};

}  // namespace

TPLRef<PLData> CreateOTFeatureTable(const TBaseFont& face) { return FeatureTableMaker(face).Make(); }

TFontFeatureTable::TFontFeatureTable(const TBaseFont& face)
    : fData(face.GetCommonTable(Tag("morx")) ? face.CopyTable(Tag("feat")) : face.CopyOTFontFeatureTable()) {
  // The view looks into the bytes that fData holds, which is why the object keeps both.
  const TableView table(fData.get());
  const uint32_t version = table.header<FeatureTableHeader>().version;
  // A table of another version leaves fTable empty, and the object then converts to false.
  if (version == kVersion || version == kVersionMadeOfTags) fTable = table;
}

bool TFontFeatureTable::isMadeOfTags() const {
  return fTable.header<FeatureTableHeader>().version == kVersionMadeOfTags;
}

Array<FeatureTypeRecord> TFontFeatureTable::Types() const {
  return fTable.arrayThatFits<FeatureTypeRecord>(sizeof(FeatureTableHeader),
                                                 fTable.header<FeatureTableHeader>().typeCount);
}

Array<FeatureSettingRecord> TFontFeatureTable::SettingsOf(const FeatureTypeRecord& type) const {
  const int32_t offset = type.settingsOffset;
  // The offset is signed in the file. A negative one would turn into a huge size below, so such a
  // type has no settings.
  if (offset < 0) return {};
  return fTable.arrayThatFits<FeatureSettingRecord>(size_t(offset), type.settingCount);
}
