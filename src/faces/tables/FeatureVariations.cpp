/*
 * Collects the feature tables that replace the usual ones at given design coordinates. The table
 * is located and checked first, then each record's condition set is evaluated, and the alternates
 * of those that hold are gathered by feature index. Failing conditions only pass over a record,
 * but damage ends the walk and keeps what was found before it.
 */
#include "faces/tables/FeatureVariations.h"

namespace OTL {
namespace {

struct AxisCondition {
  BE16 format;
  BE16 axisIndex;
  BEI16 filterRangeMinValue;
  BEI16 filterRangeMaxValue;
};
static_assert(sizeof(AxisCondition) == 8);

enum class Answer { Holds, Fails, Damaged };

Answer Evaluate(TableView condition, ItemVariationStore::Coordinates coordinates) {
  if (!condition.holds(0, 2)) return Answer::Damaged;
  if (FormatOf(condition) != 1) return Answer::Fails;  // what it asks for is unknown
  const auto* range = condition.record<AxisCondition>();
  // An axis without a coordinate counts as damage, so with no coordinates at all the first
  // condition of format 1 ends the walk.
  if (!range || range->axisIndex >= coordinates.size()) return Answer::Damaged;
  const int16_t coordinate = coordinates[range->axisIndex];
  // Both ends belong to the range. The raw 2.14 numbers are compared: from 8192 to 16384, which is
  // 0.5 to 1, a coordinate of 8192 is inside.
  const bool inside = coordinate >= range->filterRangeMinValue && coordinate <= range->filterRangeMaxValue;
  return inside ? Answer::Holds : Answer::Fails;
}

Answer Evaluate(const FeatureVariation& variation, ItemVariationStore::Coordinates coordinates) {
  // All conditions must hold, and the first that does not decides. An empty list holds everywhere.
  for (const uint32_t offset : variation.conditionOffsets) {
    const Answer answer = Evaluate(variation.conditionSet.from(offset), coordinates);
    if (answer != Answer::Holds) return answer;
  }
  return Answer::Holds;
}

}  // namespace

TableView GetFeatureVariationsTable(TableView layout) {
  // A version 1.0 header ends before this offset, so reading it there would take bytes of other
  // data.
  const bool hasOffset = MajorVersionOf(layout) == 1 && MinorVersionOf(layout) != 0;
  const uint32_t offset = hasOffset ? layout.u32(LayoutHeaderField::kFeatureVariationsOffset) : 0;
  if (!offset) return {};
  const TableView table = layout.from(offset);
  // All records must fit, or the table counts as absent: three of them need 24 bytes behind the
  // header.
  const bool fits =
      table.holds(FeatureVariationsField::kRecords,
                  table.u32(FeatureVariationsField::kRecordCount) * sizeof(FeatureVariationRecord));
  return fits && MajorVersionOf(table) == 1 ? table : TableView();
}

bool FeatureVariation::Read(TableView variations, const FeatureVariationRecord& record) {
  if (record.conditionSetOffset) {  // without a set there is nothing to fulfil
    const RecordList<BE32> conditions(variations.from(record.conditionSetOffset));
    if (!conditions) return false;
    conditionSet = conditions.table;
    conditionOffsets = conditions.records;
  }
  substitution = variations.from(record.substitutionOffset);
  const size_t count = substitution.u16(FeatureSubstitutionField::kCount);
  substitutions = substitution.array<FeatureSubstitutionRecord>(FeatureSubstitutionField::kRecords, count);
  // Tells a list that is cut off from one that has no records. False makes the iterator stop.
  return substitution.holds(FeatureSubstitutionField::kRecords, count * sizeof(FeatureSubstitutionRecord));
}

FeatureSubstitutions FeatureTableSubstitutionsForFont(TableView layout,
                                                      ItemVariationStore::Coordinates coordinates) {
  FeatureSubstitutions found;
  IterateConditionSetTables(GetFeatureVariationsTable(layout), [&](const FeatureVariation& variation, bool&) {
    const Answer answer = Evaluate(variation, coordinates);
    // True goes on to the next record, false ends the walk.
    if (answer != Answer::Holds) return answer == Answer::Fails;
    for (const FeatureSubstitutionRecord& record : variation.substitutions) {
      const FeatureTable feature(variation.substitution.from(record.alternateFeatureOffset));
      // The first entry for a feature stays: if records 0 and 2 both hold and replace feature 5,
      // that of record 0 is used. An alternate that can't be read leaves the place to a later
      // record.
      if (feature) found.try_emplace(record.featureIndex, feature);
    }
    return true;
  });
  return found;
}

}  // namespace OTL
