/*
 * Reads advances, side bearings and vertical origins from a font's tables and adds the variation
 * deltas that hold at its coordinates. The constructors set up arrays, index maps and region
 * scalars once, and the const lookups then only index and add. Origins have no delta store of
 * their own: they use the one that the vertical AdvanceTable has loaded from 'VVAR', so that table
 * must be ready first.
 */
#include "platform/facereader/GlyphMetrics.h"

#include <algorithm>
#include <cmath>

#include "platform/facereader/FRFont.h"
#include "platform/facereader/HeadTable.h"

namespace {

struct AdvanceVariations {  // 'HVAR'
  BE32 version;
  BE32 storeOffset;
  BE32 advancesOffset;
  BE32 firstBearingsOffset;
  BE32 secondBearingsOffset;
};
static_assert(sizeof(AdvanceVariations) == 20);
// Begins with the same five fields as 'HVAR', so AdvanceTable can read either table as
// AdvanceVariations.
struct VerticalVariations : AdvanceVariations {  // 'VVAR'
  BE32 originsOffset;
};
static_assert(sizeof(VerticalVariations) == 24);

struct MetricVariations {
  BE32 version;
  BE16 reserved;
  BE16 recordSize;
  BE16 recordCount;
  BE16 storeOffset;
};
static_assert(sizeof(MetricVariations) == 12);

// Offset 0 means that the part is absent. Followed literally, it would lead back to the table's
// own header.
TableView At(TableView table, uint32_t offset) { return offset ? table.from(offset) : TableView(); }

// Where no glyph has a height, or ideographs have none, all of a column would lie on one spot: the font does
// better without the table.
AdvanceTable VerticalAdvances(const FRFont& font) {
  const AdvanceTable heights(font.table(Tag("vhea")), font.table(Tag("vmtx")), font.table(Tag("VVAR")),
                             font.normalized);
  if (!heights.hasAdvances()) return {};
  // One ideograph speaks for all. A font without it gets glyph 0 here and keeps its table.
  const uint16_t ideograph = font.face.characters().glyph(0x4E00);
  return ideograph && heights.advance(ideograph) == 0 ? AdvanceTable() : heights;
}

}  // namespace

AdvanceTable::AdvanceTable(TableView lines, TableView metrics, TableView variations,
                           std::span<const int32_t> normalized)
    : fAdvances(metrics.arrayThatFits<Metric>(0, lines.header<AdvancesHeader>().advanceCount)),
      fGreatest(lines.header<LineHeader>().maximumAdvance) {
  // Bare bearings follow the full records: after 3 records of 4 bytes they begin at byte 12. No
  // count is stored for them, so as many are taken as fit.
  const size_t bearingsAt = fAdvances.size() * sizeof(Metric);
  fMoreBearings = metrics.arrayThatFits<BEI16>(bearingsAt, 0xFFFF);
  const auto* changes = variations.record<AdvanceVariations>();
  // With all coordinates at 0 the stored advances hold as they are, and advance() then skips
  // varied().
  const bool moved =
      std::any_of(normalized.begin(), normalized.end(), [](int32_t value) { return value != 0; });
  if (!changes || !moved) return;
  fVaries = true;
  fVariations = InstanceDeltas(At(variations, changes->storeOffset), normalized);
  fAdvanceIndices = DeltaSetIndexMap(At(variations, changes->advancesOffset));
}

bool AdvanceTable::hasAdvances() const {
  return std::any_of(fAdvances.begin(), fAdvances.end(),
                     [](const Metric& metric) { return metric.advance != 0; });
}

// Takes the glyph's own number even where its advance is the shared last one, since its delta may
// differ. The delta is rounded before it is added: 500 with -20.6 gives 479.
double AdvanceTable::varied(double advance, unsigned glyph) const {
  const auto [outer, inner] = fAdvanceIndices[glyph];
  return std::max(advance + std::round(fVariations.delta(outer, inner)), 0.0);
}

// With 3 full records, glyph 5 finds its bearing at index 2 of the others.
int AdvanceTable::bearing(unsigned glyph) const {
  return glyph < fAdvances.size() ? int(fAdvances[glyph].bearing)
                                  : int(fMoreBearings[glyph - fAdvances.size()]);
}

// Members are initialized in the order of their declaration, so fOriginTable must stay ahead of
// fOrigins, which takes its count from it.
GlyphMetrics::GlyphMetrics(const FRFont& font)
    : horizontal(font.table(Tag("hhea")), font.table(Tag("hmtx")), font.table(Tag("HVAR")), font.normalized),
      vertical(VerticalAdvances(font)),
      fOriginTable(font.table(Tag("VORG"))),
      fOrigins(fOriginTable.arrayThatFits<Origin>(sizeof(OriginsHeader),
                                                  fOriginTable.header<OriginsHeader>().count)) {
  if (vertical.varies()) {
    const TableView variations = font.table(Tag("VVAR"));
    const TableView map = At(variations, variations.header<VerticalVariations>().originsOffset);
    // An absent map has to be remembered: an empty DeltaSetIndexMap still answers with entry (0,
    // glyph), which would add unrelated deltas to the origins.
    fOriginsVary = !map.empty();
    fOriginIndices = DeltaSetIndexMap(map);
  }
  const TableView variations = font.table(Tag("MVAR"));
  const auto* header = variations.record<MetricVariations>();
  // The array steps by the size of MetricVariation, so records of another size can't be read.
  // Returning here leaves no records, and delta() gives 0.
  if (!header || header->recordSize != sizeof(MetricVariation) || font.isAtStandard()) return;
  fMetricVariations =
      variations.arrayThatFits<MetricVariation>(sizeof(MetricVariations), header->recordCount);
  fMetricDeltas = InstanceDeltas(At(variations, header->storeOffset), font.normalized);
}

std::optional<double> GlyphMetrics::verticalOrigin(unsigned glyph) const {
  const auto* const header = fOriginTable.record<OriginsHeader>();
  if (!header) return {};
  // The search needs records in ascending order of glyphs. With records for 5 and 9, glyph 7 lands
  // on that of 9, which isn't its own, and gets the default height.
  const Origin* origin = std::partition_point(fOrigins.begin(), fOrigins.end(),
                                              [&](const Origin& record) { return record.glyph < glyph; });
  const bool isOwn = origin != fOrigins.end() && origin->glyph == glyph;
  const double y = isOwn ? origin->y : header->defaultY;
  if (!fOriginsVary) return y;
  const auto [outer, inner] = fOriginIndices[glyph];
  return y + std::round(vertical.variations().delta(outer, inner));
}

// The first record with the tag decides. An unknown tag gives 0, so callers can add the result
// without a check.
double GlyphMetrics::delta(uint32_t tag) const {
  for (const MetricVariation& variation : fMetricVariations) {
    if (variation.tag == tag) return std::round(fMetricDeltas.delta(variation.outer, variation.inner));
  }
  return 0;
}
