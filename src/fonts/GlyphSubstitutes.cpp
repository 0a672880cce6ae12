/*
 * Walks the features of a font's 'GSUB' table and reports the glyphs that single and alternate
 * substitutions put in place of one glyph. Each feature that suits the font's orientation leads to
 * its lookups, these to their subtables, and a subtable that covers the glyph to calls of the
 * visitor. One object serves the whole walk, so its work limit spans all features. A false result
 * from any level ends the walk and reaches the caller.
 */
#include "fonts/GlyphSubstitutes.h"

#include <vector>

#include "core/Strings.h"
#include "faces/features/FeatureConversion.h"
#include "faces/features/MasterFeatureMap.h"
#include "faces/tables/Coverage.h"
#include "faces/tables/SubstitutionSubtable.h"
#include "fonts/TFont.h"

namespace {

using VisitVariant = std::function<void(uint16_t variant, const PLObject* setting)>;

// Whether the feature gives alternates of a glyph, in fonts of this orientation.
bool OffersVariants(uint32_t tag, bool vertical) {
  if (tag == Tag("ccmp")) return false;
  // Of the features that shaping turns on by itself, only 'locl' is let through.
  if (IsOTFeatureTurnedOnByShapingEngine(tag)) return tag == Tag("locl");
  const FeatureMapEntry* const entry = FindMasterFeatureMapEntry(tag);
  // A feature missing from the map counts as fitting both orientations.
  return !entry || !(entry->flags & (vertical ? kHorizontalOnly : kVerticalOnly));
}

// Made for one glyph and one walk. It keeps a reference to the visitor, which must outlive it.
class VariantsOfGlyph {
 public:
  VariantsOfGlyph(TableView layout, uint16_t glyph, const VisitVariant& visit)
      : fLookups(OTL::GetLookupListTable(layout)), fGlyph(glyph), fVisit(visit) {}

  bool AddFeature(uint32_t tag, const OTL::FeatureTable& feature) {
    fTag = tag;
    // Within one feature a repeated lookup is read once. Another feature reads it again, because
    // its variants carry a different setting.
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
      // The limit is 131072 steps. Going over it gives false, just like damaged data.
      if (++fWork > kMostWork) return false;
      const auto [table, type] = OTL::ResolveLookupSubtableWithIndex(lookup, i);
      if (!table.holds(0, 2)) return false;
      // Other types end this lookup without an error, so the feature's next lookups are still
      // read.
      if (type != OTL::kSingleSubstitution && type != OTL::kAlternateSubstitution) break;
      const OTL::SubstitutionSubtable subtable(table);
      const OTL::Coverage coverage(subtable.Coverage(), OTL::Coverage::Init::SearchOnly);
      const uint32_t place = coverage.Search(fGlyph);
      // Search counts from 1 and gives 0 for a glyph that isn't covered: the third covered glyph
      // gives 3, and its entry has index 2.
      if (!place) continue;
      const bool fits = type == OTL::kSingleSubstitution ? AddSingle(subtable, place - 1)
                                                         : AddAlternates(subtable, place - 1);
      if (!fits) return false;
    }
    return true;
  }

  bool AddSingle(const OTL::SubstitutionSubtable& subtable, size_t index) {
    if (subtable.Format() == 2 && !subtable.HoldsValues()) return false;
    if (const auto substitute = subtable.SubstituteFor(fGlyph, index)) Add(*substitute, 1);
    return true;
  }

  bool AddAlternates(const OTL::SubstitutionSubtable& subtable, size_t index) {
    // An unknown format is passed over and isn't treated as damage.
    if (subtable.Format() != 1) return true;
    const OTL::RecordList<BE16> alternates = subtable.ListAt(index);
    // Charged before the visits, so one long list can't exceed the limit.
    fWork += alternates.records.size();
    if (fWork > kMostWork) return false;
    for (size_t i = 0; i < alternates.records.size(); ++i) Add(alternates.records[i], uint32_t(i + 1));
    return bool(alternates);
  }

  void Add(uint16_t variant, uint32_t value) {
    const bool isChosen = fTag != Tag("aalt") && fTag != Tag("locl");
    // The value is the alternate's place counted from 1, or 1 for a single substitution. The
    // visitor borrows the setting and must retain it to keep it after the call.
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

// A font without a face or a 'GSUB' table counts as success with no visits. The visitor may see
// the same variant several times, from different features.
bool AddVariantsOfGlyph(const TFont& font, uint16_t glyph, const VisitVariant& visit) {
  const TableView table = font.GetBaseFont() ? font.GetBaseFont()->GetCommonTable(Tag("GSUB")) : nullptr;
  if (!table) return true;
  VariantsOfGlyph variants(table, glyph, visit);
  const auto addFeature = [&](uint32_t tag, const OTL::FeatureTable& feature, bool&) {
    return !OffersVariants(tag, font.IsVertical()) || variants.AddFeature(tag, feature);
  };
  return OTL::IterateFeatureTables(table, OTL::GetFeatureListTable(table), addFeature);
}
