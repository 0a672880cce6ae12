#include "fonts/GlyphSubstitutes.h"

#include <vector>

#include "core/Strings.h"
#include "faces/features/FeatureConversion.h"
#include "faces/features/MasterFeatureMap.h"
#include "faces/tables/Coverage.h"
#include "faces/tables/LayoutTables.h"
#include "faces/tables/SubstitutionLists.h"
#include "fonts/TFont.h"

namespace {

using VisitVariant = std::function<void(uint16_t variant, const PLObject* setting)>;

// Whether the feature gives alternates of a glyph, in fonts of this orientation.
bool OffersVariants(uint32_t tag, bool vertical) {
  if (tag == Tag("ccmp")) return false;
  if (IsOTFeatureTurnedOnByShapingEngine(tag)) return tag == Tag("locl");
  const FeatureMapEntry* const entry = FindMasterFeatureMapEntry(tag);
  return !entry || !(entry->flags & (vertical ? kHorizontalOnly : kVerticalOnly));
}

class VariantsOfGlyph {
 public:
  VariantsOfGlyph(TableView layout, uint16_t glyph, const VisitVariant& visit)
      : fLookups(OTL::GetLookupListTable(layout)), fGlyph(glyph), fVisit(visit) {}

  bool AddFeature(uint32_t tag, const OTL::FeatureTable& feature) {
    fTag = tag;
    std::vector<bool> isKnown(fLookups.records.size());
    for (const uint16_t index : feature.LookupIndices()) {
      if (isKnown[index]) continue;
      isKnown[index] = true;
      const OTL::LookupTable lookup(fLookups.table.from(fLookups.records[index]));
      if (!lookup || !AddLookup(lookup)) return false;
    }
    return true;
  }

 private:
  // Features may share all their lookups, and lookups their subtables.
  static constexpr size_t kMostWork = 1 << 17;

  bool AddLookup(const OTL::LookupTable& lookup) {
    for (size_t i = 0; i < lookup.SubtableCount(); ++i) {
      if (++fWork > kMostWork) return false;
      const auto [table, type] = OTL::ResolveLookupSubtableWithIndex(lookup, i);
      if (!table.holds(0, 2)) return false;
      if (type != OTL::kSingleSubstitution && type != OTL::kAlternateSubstitution) break;
      const OTL::Coverage coverage(table.from(table.u16(2)), OTL::Coverage::Init::SearchOnly);
      const uint32_t place = coverage.Search(fGlyph);
      if (!place) continue;
      const bool fits =
          type == OTL::kSingleSubstitution ? AddSingle(table, place - 1) : AddAlternates(table, place);
      if (!fits) return false;
    }
    return true;
  }

  bool AddSingle(TableView table, size_t index) {
    const uint16_t format = table.u16(0);
    if (format == 1) {
      if (!table.holds(4, 2)) return false;
      Add(uint16_t(fGlyph + table.u16(4)), 1);
    } else if (format == 2) {
      const size_t count = table.u16(4);
      if (!table.holds(6, count * sizeof(BE16))) return false;
      if (index < count) Add(table.u16(6 + index * sizeof(BE16)), 1);
    }
    return true;
  }

  bool AddAlternates(TableView table, uint32_t place) {
    if (table.u16(0) != 1) return true;
    const OTL::RecordList<BE16> alternates = OTL::ListForGlyph(table, place);
    fWork += alternates.records.size();
    if (fWork > kMostWork) return false;
    for (size_t i = 0; i < alternates.records.size(); ++i) Add(alternates.records[i], uint32_t(i + 1));
    return bool(alternates);
  }

  void Add(uint16_t variant, uint32_t value) {
    const bool isChosen = fTag != Tag("aalt") && fTag != Tag("locl");
    const auto setting = isChosen ? CopyFeatureSettingForTag(StringFromFourCharCode(fTag), value) : nullptr;
    fVisit(variant, setting);
  }

  const OTL::LookupListTable fLookups;
  const uint16_t fGlyph;
  const VisitVariant& fVisit;
  uint32_t fTag = 0;
  size_t fWork = 0;  // subtables and alternates so far
};

}  // namespace

bool AddVariantsOfGlyph(const TFont& font, uint16_t glyph, const VisitVariant& visit) {
  const TableView table = font.GetBaseFont() ? font.GetBaseFont()->GetCommonTable(Tag("GSUB")) : nullptr;
  if (!table) return true;
  VariantsOfGlyph variants(table, glyph, visit);
  const auto addFeature = [&](uint32_t tag, const OTL::FeatureTable& feature, bool&) {
    return !OffersVariants(tag, font.IsVertical()) || variants.AddFeature(tag, feature);
  };
  return OTL::IterateFeatureTables(table, OTL::GetFeatureListTable(table), addFeature);
}
