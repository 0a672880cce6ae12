/*
 * Finds the PNG image of a glyph in the strike that suits a size best, with its origin and its
 * size in pixels. Find goes through the strikes and asks BitmapInStrike only about those that
 * would improve on the best so far. That function picks the range of glyphs, lets LocateBitmap
 * work out where the image's record begins and ends, and cuts the record out of the data table.
 * Metrics come from the record itself or from the index, depending on the image format.
 */
#include "faces/tables/CBDTStrikes.h"

#include <algorithm>

namespace {

struct CBLCHeader {
  BE16 majorVersion, minorVersion;
  BE32 sizeCount;
};
static_assert(sizeof(CBLCHeader) == 8);

struct BitmapSize {
  BE32 indexSubtableListOffset, indexSubtableListSize, indexSubtableCount;
  BE32 colorRef;
  std::byte lineMetrics[24];
  BE16 startGlyph, endGlyph;
  uint8_t ppemX, ppemY, bitDepth, flags;
};
static_assert(sizeof(BitmapSize) == 48);

struct IndexSubtableRecord {
  BE16 firstGlyph, lastGlyph;
  BE32 offset;  // from the start of the list
};
static_assert(sizeof(IndexSubtableRecord) == 8);

struct IndexSubtableHeader {
  enum IndexFormat { kOffsets32 = 1, kSameSize, kOffsets16, kSparseOffsets, kSparseSameSize };
  enum ImageFormat { kPNGWithSmallMetrics = 17, kPNGWithBigMetrics, kPNGWithoutMetrics };
  BE16 indexFormat, imageFormat;
  BE32 imageDataOffset;
};
static_assert(sizeof(IndexSubtableHeader) == 8);

struct SmallGlyphMetrics {
  uint8_t height, width;
  int8_t bearingX, bearingY;
  uint8_t advance;
};
// Begins with the same five bytes as the small metrics, so BitmapInStrike reads both through
// SmallGlyphMetrics and differs only in skipping 5 or 8 bytes.
struct BigGlyphMetrics {
  SmallGlyphMetrics horizontal;
  int8_t verticalBearingX, verticalBearingY;
  uint8_t verticalAdvance;
};
static_assert(sizeof(BigGlyphMetrics) == 8);

struct SameSizeImages {  // how index formats 2 and 5 begin
  BE32 imageSize;
  BigGlyphMetrics metrics;
};
struct GlyphOffsetPair {
  BE16 glyph, offset;
};

// A glyph's record among the images of its index subtable.
struct BitmapLocation {
  size_t start = 0, end = 0;
  const SmallGlyphMetrics* metrics = nullptr;  // when all images have the same
};

template <class Offset>
BitmapLocation BetweenOffsets(TableView index, size_t position) {
  // An image ends where the next one starts, so two neighbouring offsets are read: with 0, 120 and
  // 300, position 1 covers 120 to 300.
  const auto offsets = index.array<Offset>(position * sizeof(Offset), 2);
  return {offsets[0], offsets[1]};
}

BitmapLocation AmongSameSize(TableView index, size_t position) {
  const auto* images = index.record<SameSizeImages>();
  if (!images) return {};
  // Images lie one after another without offsets: at 200 bytes each, position 3 covers 600 to 800.
  return {position * images->imageSize, (position + 1) * images->imageSize, &images->metrics.horizontal};
}

BitmapLocation LocateBitmap(uint16_t indexFormat, TableView index, uint16_t glyph, uint16_t firstGlyph) {
  switch (indexFormat) {
    case IndexSubtableHeader::kOffsets32:
      return BetweenOffsets<BE32>(index, glyph - firstGlyph);
    case IndexSubtableHeader::kOffsets16:
      return BetweenOffsets<BE16>(index, glyph - firstGlyph);
    case IndexSubtableHeader::kSameSize:
      return AmongSameSize(index, glyph - firstGlyph);
    case IndexSubtableHeader::kSparseOffsets: {
      // The count leaves out the closing pair. It is widened before the addition, as the largest
      // 32-bit count would otherwise wrap to 0.
      const auto pairs = index.array<GlyphOffsetPair>(sizeof(BE32), size_t(index.u32(0)) + 1);
      if (pairs.empty()) return {};
      const auto* const last = pairs.end() - 1;  // only tells where the images end
      const auto* found =
          std::partition_point(pairs.begin(), last, [=](auto pair) { return pair.glyph < glyph; });
      if (found == last || found->glyph != glyph) return {};
      // The search ended before the closing pair, so there is a pair after the found one.
      return {found[0].offset, found[1].offset};
    }
    case IndexSubtableHeader::kSparseSameSize: {
      const TableView list = index.from(sizeof(SameSizeImages));
      const auto glyphs = list.array<BE16>(sizeof(BE32), list.u32(0));
      const auto* found = std::lower_bound(glyphs.begin(), glyphs.end(), glyph);
      if (found == glyphs.end() || *found != glyph) return {};
      // The position is the glyph's place in the list, not its distance from the first glyph:
      // among 10, 14 and 20, glyph 14 has position 1.
      return AmongSameSize(index, size_t(found - glyphs.begin()));
    }
  }
  return {};
}

std::optional<CBDTStrikes::Bitmap> BitmapInStrike(TableView locations, TableView data,
                                                  const BitmapSize& strike, uint16_t glyph) {
  const TableView list = locations.from(strike.indexSubtableListOffset);
  const auto ranges = list.array<IndexSubtableRecord>(0, strike.indexSubtableCount);
  const auto* range =
      std::partition_point(ranges.begin(), ranges.end(), [=](auto each) { return each.lastGlyph < glyph; });
  // The search finds the first range that does not end before the glyph, which may still begin
  // after it: for glyph 12, the ranges 5 to 9 and 20 to 30 give the second. This test also keeps
  // the distance from the first glyph from being negative.
  if (range == ranges.end() || glyph < range->firstGlyph) return {};
  const TableView subtable = list.from(range->offset);
  const auto* header = subtable.record<IndexSubtableHeader>();
  if (!header) return {};
  // A glyph that is not found comes back without metrics and with a start and end of 0. The empty
  // record can't supply metrics either, so the test for them below ends the search.
  auto [start, end, metrics] =
      LocateBitmap(header->indexFormat, subtable.from(sizeof *header), glyph, range->firstGlyph);
  const size_t offset = header->imageDataOffset + start;
  TableView record = data.part(offset, end - start);

  switch (header->imageFormat) {
    case IndexSubtableHeader::kPNGWithSmallMetrics:
      metrics = record.record<SmallGlyphMetrics>();
      record = record.from(sizeof(SmallGlyphMetrics));
      break;
    case IndexSubtableHeader::kPNGWithBigMetrics:
      metrics = record.record<SmallGlyphMetrics>();
      record = record.from(sizeof(BigGlyphMetrics));
      break;
    // Relies on the metrics of index formats 2 and 5; with another index format there are none,
    // and so no bitmap.
    case IndexSubtableHeader::kPNGWithoutMetrics:
      break;
    default:
      return {};
  }
  const TableView image = record.part(sizeof(BE32), record.u32(0));
  if (!metrics || !image) return {};
  // The vertical bearing is that of the top edge, so the height is taken off to get the bottom:
  // 100 with a height of 128 gives -28.
  const DRPoint origin{double(metrics->bearingX), double(metrics->bearingY - metrics->height)};
  return CBDTStrikes::Bitmap{{image, Tag("png "), origin, uint32_t(offset), double(strike.ppemY)},
                             {double(metrics->width), double(metrics->height)}};
}

}  // namespace

std::optional<CBDTStrikes::Bitmap> CBDTStrikes::Find(uint16_t glyph, double targetSize) const {
  constexpr size_t kMostStrikes = 255;  // one for each size that there can be
  const auto* header = fLocations.record<CBLCHeader>();
  if (!header) return {};
  std::optional<Bitmap> best;
  for (const BitmapSize& strike :
       fLocations.array<BitmapSize>(sizeof *header, header->sizeCount).first(kMostStrikes)) {
    const double size = strike.ppemY;
    // Below the target any larger strike is better; once it is reached, only a smaller one that
    // still reaches it. For a target of 64, strikes of 32, 128 and 96 are taken in turn and 96
    // remains, whatever their order.
    const bool isBetter =
        !best || (best->strikeSize < targetSize ? size > best->strikeSize
                                                : size >= targetSize && size < best->strikeSize);
    if (!isBetter || size == 0) continue;
    // A strike without the glyph leaves the best one in place, even if its size fits better.
    if (const auto bitmap = BitmapInStrike(fLocations, fData, strike, glyph)) best = bitmap;
  }
  return best;
}
