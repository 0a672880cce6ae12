/*
 * Gathers the variants of a glyph into a dictionary from variant glyph to a list of feature
 * settings. The 'GSUB' features are visited first and fill the lists; the groups of the 'Zapf'
 * table then contribute variants with empty lists. Reading that table leads from the header to the
 * glyph's info, from there to its group, and on to the group's parts, which are lists of glyphs.
 */
#include "fonts/GlyphVariants.h"

#include <quillet/QLFont.h>

#include <unordered_map>

#include "faces/CharacterProps.h"
#include "fonts/GlyphSubstitutes.h"
#include "fonts/TFont.h"

namespace {

constexpr uint32_t kNoGroup = 0xFFFFFFFF;

// The low 14 bits count what follows: 0x4003 announces three offsets of groups, 0x8002 two named
// parts.
enum GroupFlags : uint16_t {
  kCountMask = 0x3FFF,
  kOffsetsOfGroups = 0x4000,
  kNamedParts = 0x8000,
};

// The glyph infos' offsets follow directly: an array in version 1, a lookup table in version 2.
struct Header {
  BE16 version;
  BE16 minorVersion;
  BE32 groups;
};
static_assert(sizeof(Header) == 8);

struct NamedPart {
  BE16 flags;
  BE16 name;
  BE16 count;
};
static_assert(sizeof(NamedPart) == 6);
constexpr uint16_t kPartIsPadded = 0x8000;

}  // namespace

struct ZapfTable::GlyphInfo {
  BE32 group;
  std::byte others[6];
};

// The initializers build on each other, so fData, fTable and fGroups must stay declared in this
// order. With any other version both sources of offsets remain empty and no glyph has variants.
ZapfTable::ZapfTable(TPLRef<PLData> data, size_t glyphCount)
    : fData(std::move(data)), fTable(fData.get()), fGroups(fTable.header<Header>().groups) {
  const uint16_t version = fTable.header<Header>().version;
  if (version == 1) fOffsets = fTable.array<BE32>(sizeof(Header), glyphCount);
  if (version == 2) fLookup = TVXTLookupTable(fTable.from(sizeof(Header)));
}

const ZapfTable::GlyphInfo* ZapfTable::GlyphInfoForGlyph(uint16_t glyph) const {
  // In version 2 the array is empty, so each glyph goes to the lookup table.
  if (glyph < fOffsets.size()) return fTable.record<GlyphInfo>(fOffsets[glyph]);
  const TableView value = fLookup.ValueForGlyph(glyph);
  if (!value) return nullptr;
  size_t offset = 0;
  // Takes values of different widths, high byte first: the bytes 01 2C give 300.
  for (std::byte byte : value.bytes()) offset = offset << 8 | size_t(byte);
  return fTable.record<GlyphInfo>(offset);
}

std::vector<uint16_t> ZapfTable::VariantsForGlyph(uint16_t glyph) const {
  const GlyphInfo* info = GlyphInfoForGlyph(glyph);
  if (!info || info->group == kNoGroup) return {};
  // The allowance is the number of 16-bit values that the table has room for, 100 in a table of
  // 200 bytes.
  Variants variants{{}, fTable.size() / sizeof(BE16)};
  const size_t group = PlaceOfGroup(info->group);
  const uint16_t flags = fTable.u16(group);
  if (!(flags & kOffsetsOfGroups)) {
    AppendVariants(group, variants);
    return variants.glyphs;
  }
  for (uint32_t offset : fTable.array<BE32>(group + 4, flags & kCountMask)) {
    if (offset == kNoGroup) continue;
    // An offset outside the table discards the variants collected so far too.
    if (!fTable.holds(PlaceOfGroup(offset), sizeof(BE16))) return {};
    AppendVariants(PlaceOfGroup(offset), variants);
  }
  return variants.glyphs;
}

// Reads one group without following further offsets. In an unnamed group at 100, the first count
// is at 104; three glyphs fill 106 to 111, and the next count is at 112. An offset of 0 from
// AppendGlyphs ends the loop.
void ZapfTable::AppendVariants(size_t group, Variants& variants) const {
  const uint16_t flags = fTable.u16(group);
  const bool named = flags & kNamedParts;
  size_t at = group + (named ? 2 : 4);
  for (int part = flags & kCountMask; part > 0 && at; --part) {
    if (!named) {
      at = AppendGlyphs(at + 2, fTable.u16(at), variants);
    } else if (const auto* header = fTable.record<NamedPart>(at)) {
      at = AppendGlyphs(at + sizeof(NamedPart), header->count, variants);
      // Rounds up to a multiple of four from the table's start: 18 becomes 20. The 0 of a failed
      // read stays 0.
      if (header->flags & kPartIsPadded) at = (at + 3) & ~size_t(3);
    } else {
      return;
    }
  }
}

// The offset after the glyphs; 0 when they do not fit.
size_t ZapfTable::AppendGlyphs(size_t offset, size_t count, Variants& variants) const {
  // Each list costs its count plus one, so even empty lists use up the allowance. The comparison
  // comes before the subtraction, which therefore can't wrap.
  if (!fTable.holds(offset, count * sizeof(BE16)) || count >= variants.unread) return 0;
  variants.unread -= count + 1;
  for (uint16_t glyph : fTable.array<BE16>(offset, count)) {
    if (glyph != kNoGlyph) variants.glyphs.push_back(glyph);
  }
  return offset + count * sizeof(BE16);
}

TPLRef<PLDictionary> TFont::CopyVariantsOfGlyph(uint16_t glyph) const {
  auto variants = PLMake<PLMutableDictionary>();
  struct Features {
    TPLRef<PLMutableArray> list;
    PLMutableSet known;  // the same
  };
  std::unordered_map<uint16_t, Features> featuresOf;
  // The result is ignored, so variants found before any damage are kept.
  AddVariantsOfGlyph(*this, glyph, [&](uint16_t variant, const PLObject* feature) {
    Features& features = featuresOf[variant];
    // The list is made even for a null setting, so that the variant still appears as a key. Later
    // visits find it through the map.
    if (!features.list) {
      features.list = PLMake<PLMutableArray>();
      variants->set(PLNumber::Make(int32_t(variant)), features.list);
    }
    if (!feature || features.known.contains(feature)) return;
    features.known.add(feature);
    features.list->append(feature);
  });
  if (!fBaseFont) return variants;
  if (auto table = fBaseFont->CopyTable(Tag("Zapf"))) {
    const ZapfTable zapf(std::move(table), size_t(fBaseFont->GetGlyphCount()));
    for (uint16_t variant : zapf.VariantsForGlyph(glyph)) {
      // A group may name the glyph itself, which is no variant of its own.
      if (variant != glyph) variants->add(PLNumber::Make(int32_t(variant)), PLArray::Make({}));
    }
  }
  return variants;
}

PLDictionaryRef QLFontCopyVariantsOfGlyph(QLFontRef font, uint16_t glyph) {
  // The caller owns the result, which is an empty dictionary for a null font.
  return font ? font->object.CopyVariantsOfGlyph(glyph).detach() : PLDictionary::Make({}).detach();
}
