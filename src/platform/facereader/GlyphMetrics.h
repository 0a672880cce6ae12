// Advances and line metrics from a font's metrics tables, at its variation coordinates.
#pragma once

#include <optional>

#include "platform/facereader/ItemVariationStore.h"

struct FRFont;

// Advances along one direction: 'hmtx' and 'HVAR', or 'vmtx' and 'VVAR'.
class AdvanceTable {
 public:
  AdvanceTable() = default;
  AdvanceTable(TableView lines, TableView metrics, TableView variations, std::span<const int32_t> normalized);

  bool empty() const { return fAdvances.empty(); }
  bool hasAdvances() const;  // some fonts have tables full of zeros
  bool varies() const { return fVaries; }
  double advance(unsigned glyph) const {
    if (fAdvances.empty()) return 0;
    const uint16_t value = fAdvances[glyph < fAdvances.size() ? glyph : fAdvances.size() - 1].advance;
    // Some fonts mean a step back, which the header doesn't count as their greatest advance.
    const double advance = value > fGreatest && value > INT16_MAX ? int16_t(value) : value;
    return fVaries ? varied(advance, glyph) : advance;
  }
  int bearing(unsigned glyph) const;  // as it is at the standard coordinates
  const InstanceDeltas& variations() const { return fVariations; }

 private:
  struct Metric {
    BE16 advance;
    BEI16 bearing;
  };
  static_assert(sizeof(Metric) == 4);

  double varied(double advance, unsigned glyph) const;

  Array<Metric> fAdvances;
  uint16_t fGreatest = 0;
  Array<BEI16> fMoreBearings;  // of glyphs that share the last advance
  bool fVaries = false;
  InstanceDeltas fVariations;
  DeltaSetIndexMap fAdvanceIndices;
};

class GlyphMetrics {
 public:
  explicit GlyphMetrics(const FRFont& font);

  const AdvanceTable horizontal;
  const AdvanceTable vertical;

  // The vertical origin's height by 'VORG'; none without that table.
  std::optional<double> verticalOrigin(unsigned glyph) const;
  // What 'MVAR' adds to a number such as 'xhgt'.
  double delta(uint32_t tag) const;

 private:
  struct OriginsHeader {
    BE16 majorVersion, minorVersion;
    BEI16 defaultY;
    BE16 count;
  };
  struct Origin {
    BE16 glyph;
    BEI16 y;
  };
  static_assert(sizeof(OriginsHeader) == 8 && sizeof(Origin) == 4);
  struct MetricVariation {
    BE32 tag;
    BE16 outer;
    BE16 inner;
  };
  static_assert(sizeof(MetricVariation) == 8);

  TableView fOriginTable;
  Array<Origin> fOrigins;
  DeltaSetIndexMap fOriginIndices;
  bool fOriginsVary = false;
  Array<MetricVariation> fMetricVariations;
  InstanceDeltas fMetricDeltas;
};
