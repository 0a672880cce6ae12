#include "platform/tracery/EmbeddingCheck.h"

#include <algorithm>

#include "platform/facereader/CharacterMap.h"
#include "platform/facereader/FRNameTable.h"
#include "platform/facereader/HeadTable.h"

namespace {

constexpr size_t kTrueTypeMaxpSize = 32;

// FreeType, through which cairo reads, must find the tables that are checked here.
bool HasSoundDirectory(const FaceTables& face) {
  std::vector<uint32_t> tags;
  for (const TableRecord& record : face.directory) {
    if (!face.file.holds(record.offset, record.length)) return false;
    tags.push_back(record.tag);
  }
  std::ranges::sort(tags);
  return !tags.empty() && std::ranges::adjacent_find(tags) == tags.end();
}

bool HasSoundNames(TableView table) {
  using Header = FRNameTable::Header;
  using NameRecord = FRNameTable::Record;
  constexpr uint16_t kFamilyName = 1, kPostScriptName = 6, kOneBytePlatform = 1;
  constexpr size_t kLongestName = 126;
  if (!table) return true;
  const auto* header = table.record<Header>();
  if (!header || !table.holds(sizeof(Header), header->count * sizeof(NameRecord))) return false;
  return std::ranges::all_of(
      table.array<NameRecord>(sizeof(Header), header->count), [&](const NameRecord& name) {
        if (name.nameID != kFamilyName && name.nameID != kPostScriptName) return true;
        const TableView text = table.part(size_t(header->storageOffset) + name.offset, name.length);
        if (!text) return false;
        if (name.platform == kOneBytePlatform) return text.size() <= kLongestName;
        const auto isCharacter = [](uint16_t unit) { return unit != 0 && (unit < 0xD800 || unit > 0xDFFF); };
        return text.size() % 2 == 0 && text.size() <= 2 * kLongestName &&
               std::ranges::all_of(text.array<BE16>(0, text.size() / 2), isCharacter);
      });
}

// Glyphs are mapped back to characters through subtables of format 4.
bool HasSoundCmap(TableView table) {
  if (!table) return true;
  const auto& header = table.header<CmapHeader>();
  const auto records = table.array<EncodingRecord>(sizeof(header), header.subtableCount);
  return !records.empty() && std::ranges::all_of(records, [&](const EncodingRecord& record) {
    if (!table.holds(record.offset, sizeof(BE16))) return false;
    if (table.u16(record.offset) != 4) return true;
    const auto* map = table.record<SegmentCodesHeader>(record.offset);
    return map && table.holds(record.offset, map->length) &&
           map->length >= sizeof(*map) + sizeof(BE16) + 4 * size_t(map->doubledSegmentCount);
  });
}

bool HasSoundMetrics(const FaceTables& face) {
  const auto* head = face.table(Tag("head")).record<HeadTable>();
  const size_t glyphs = face.glyphCount;
  const size_t longMetrics = face.table(Tag("hhea")).header<AdvancesHeader>().advanceCount;
  return head && head->unitsPerEm >= 16 &&
         face.table(Tag("maxp")).header<MaximaHeader>().glyphCount == glyphs && longMetrics >= 1 &&
         longMetrics <= glyphs && face.table(Tag("hmtx")).size() >= 2 * (longMetrics + glyphs);
}

}  // namespace

EmbeddingCheck::EmbeddingCheck(const FRFont& font)
    : fGlyphCount(font.face.glyphCount), fLoca(font.table(Tag("loca"))), fGlyf(font.table(Tag("glyf"))) {
  if (!HasSoundDirectory(font.face) || !HasSoundMetrics(font.face) ||
      !HasSoundNames(font.table(Tag("name"))) || !HasSoundCmap(font.table(Tag("cmap"))))
    return;
  if (const TableView cff = font.table(Tag("CFF "))) {
    fIsSound = !fGlyf && fCFF.emplace(cff, fGlyphCount);
  } else {
    const unsigned format = font.table(Tag("head")).header<HeadTable>().indexToLocFormat;
    fHasLongOffsets = format == 1;
    fIsSound = format <= 1 && fGlyf && font.table(Tag("maxp")).size() >= kTrueTypeMaxpSize &&
               fLoca.size() >= (fGlyphCount + 1) * (fHasLongOffsets ? sizeof(BE32) : sizeof(BE16));
  }
  fIsSound = isSound(0);  // every subset has .notdef
}

bool EmbeddingCheck::isSound(unsigned glyph) const {
  int componentsLeft = 256;
  return fIsSound && (fCFF ? fCFF->isSound(glyph) : isSoundGlyf(glyph, componentsLeft));
}

bool EmbeddingCheck::isSoundGlyf(unsigned glyph, int& componentsLeft) const {
  enum : uint16_t {
    kWordArguments = 0x1,
    kScale = 0x8,
    kMoreComponents = 0x20,
    kXYScale = 0x40,
    kTwoByTwo = 0x80
  };
  struct Component {
    BE16 flags, glyph;
  };
  constexpr size_t kGlyphHeaderSize = 10;
  if (glyph >= fGlyphCount || --componentsLeft < 0) return false;
  const auto offset = [&](size_t i) -> size_t {
    return fHasLongOffsets ? fLoca.u32(4 * i) : 2 * fLoca.u16(2 * i);
  };
  const size_t begin = offset(glyph), end = offset(glyph + 1);
  if (end < begin || end > fGlyf.size()) return false;
  const TableView data = fGlyf.part(begin, end - begin);
  if (data.empty()) return true;
  if (data.size() < kGlyphHeaderSize) return false;
  if (const int numberOfContours = data.i16(0); numberOfContours >= 0) return true;

  for (size_t at = kGlyphHeaderSize;;) {
    const auto* component = data.record<Component>(at);
    if (!component || !isSoundGlyf(component->glyph, componentsLeft)) return false;
    const uint16_t flags = component->flags;
    at += sizeof(Component) + (flags & kWordArguments ? 4 : 2);
    at += flags & kScale ? 2 : flags & kXYScale ? 4 : flags & kTwoByTwo ? 8 : 0;
    if (!(flags & kMoreComponents)) return at <= data.size();
  }
}
