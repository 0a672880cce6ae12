/*
 * Picks a glyph's bitmap from the strikes of an 'sbix' table. The constructor keeps the list of
 * strike offsets, and Find walks it in stored order, remembering the latest strike that has the
 * glyph until one is large enough. A record may name another glyph instead of holding an image,
 * which changes the glyph looked for from then on.
 */
#include "faces/tables/TsbixContext.h"

namespace {

struct SbixHeader {
  BE16 version;
  BE16 flags;
  BE32 strikeCount;
};
static_assert(sizeof(SbixHeader) == 8);

struct SbixStrike {  // the offsets of the glyphs' records follow
  BE16 ppem;
  BE16 ppi;
};
static_assert(sizeof(SbixStrike) == 4);

struct SbixGlyph {  // the image follows, or the glyph that has it
  BEI16 originOffsetX, originOffsetY;
  BE32 graphicType;
};
static_assert(sizeof(SbixGlyph) == 8);

struct SbixRecord {
  size_t offset = 0, length = 0;  // in the table; no length: the strike lacks the glyph
};

// A record has no stored length; it ends where the next glyph's begins. Offsets 100 and 340 make
// 240 bytes at strike + 100, and equal offsets mean no record.
SbixRecord RecordInStrike(TableView table, size_t strike, uint16_t glyph) {
  const auto offsets = table.array<BE32>(strike + sizeof(SbixStrike) + glyph * sizeof(BE32), 2);
  return {strike + offsets[0], uint32_t(offsets[1] - offsets[0])};
}

}  // namespace

TsbixContext::TsbixContext(TableView table) : fTable(table) {
  const auto* header = table.record<SbixHeader>();
  if (!header || header->version == 0) return;
  const auto offsets = table.array<BE32>(sizeof(SbixHeader), header->strikeCount);
  if (offsets.empty()) return;
  fStrikeOffsets = offsets.first(uint16_t(header->strikeCount));
  // The flags are taken only when there are strikes, so a table without them neither allows images
  // nor draws outlines.
  fFlags = header->flags;
}

std::optional<ColorBitmap> TsbixContext::Find(uint16_t glyph, double targetSize) const {
  SbixRecord chosen;
  double strikeSize = 0;
  bool isFlipped = false;
  for (const uint32_t strikeOffset : fStrikeOffsets) {
    const auto* strike = fTable.record<SbixStrike>(strikeOffset);
    SbixRecord record = RecordInStrike(fTable, strikeOffset, glyph);
    const auto* header = fTable.record<SbixGlyph>(record.offset);
    if (!strike || record.length == 0 || !header) continue;
    // The other glyph and the mirroring hold for later strikes too.
    if (header->graphicType == Tag("dupe") || header->graphicType == Tag("flip")) {
      const auto* other = fTable.record<BE16>(record.offset + sizeof(SbixGlyph));
      if (!other) continue;
      // Once set, the mirroring stays, even if a later strike refers to its glyph without it.
      isFlipped |= header->graphicType == Tag("flip");
      glyph = *other;
      // The reference is followed just once in each strike, and the new record is checked only
      // after the loop.
      record = RecordInStrike(fTable, strikeOffset, glyph);
    }
    chosen = record;
    // A strike's ppem holds at its own resolution, so it is brought to 72 ppi: 20 at 144 ppi
    // counts as 40.
    strikeSize = double(strike->ppem) * strike->ppi / 72;
    // With strikes of 32, 96 and 160, a target of 100 stops at 160, and a target of 200 ends up
    // there as well.
    if (strikeSize >= targetSize) break;
  }
  const TableView record = fTable.part(chosen.offset, chosen.length);
  const auto* header = fTable.record<SbixGlyph>(chosen.offset);
  if (!record || !header) return {};
  return ColorBitmap{.image = record.from(sizeof(SbixGlyph)),
                     .graphicType = header->graphicType,
                     .origin = {double(header->originOffsetX), double(header->originOffsetY)},
                     .offset = uint32_t(chosen.offset),
                     .strikeSize = strikeSize,
                     .isFlipped = isFlipped};
}
