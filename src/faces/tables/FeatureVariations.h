// The FeatureVariations table of 'GSUB' and 'GPOS': feature tables that a variable font substitutes in
// regions of its design space.
#pragma once

#include <unordered_map>

#include "faces/tables/LayoutTables.h"
#include "platform/facereader/ItemVariationStore.h"

namespace OTL {

struct FeatureVariationsHeader {
  BE16 majorVersion, minorVersion;
  BE32 recordCount;
};
struct FeatureVariationRecord {
  BE32 conditionSetOffset;
  BE32 substitutionOffset;
};
static_assert(sizeof(FeatureVariationsHeader) == 8 && sizeof(FeatureVariationRecord) == 8);

struct FeatureSubstitutionHeader {
  BE16 majorVersion, minorVersion;
  BE16 substitutionCount;
};
struct FeatureSubstitutionRecord {
  BE16 featureIndex;
  BE32 alternateFeatureOffset;
};
static_assert(sizeof(FeatureSubstitutionHeader) == 6 && sizeof(FeatureSubstitutionRecord) == 6);

// A condition set, and the feature substitutions that apply where it holds. Offsets count from the views.
struct FeatureVariation {
  TableView conditionSet;
  Array<BE32> conditionOffsets;
  TableView substitution;
  Array<FeatureSubstitutionRecord> substitutions;

  bool Read(TableView variations, const FeatureVariationRecord& record);  // false when a list does not fit
};

// Empty when GSUB or GPOS has none.
TableView GetFeatureVariationsTable(TableView layout);

// Calls visit(variation, stop) as the iterators of LayoutTables.h do.
template <class Visit>
bool IterateConditionSetTables(TableView variations, Visit&& visit) {
  // A sound table has more bytes than conditions and substitutions. A damaged one may name the same
  // long lists again and again.
  size_t entriesLeft = variations.size();
  bool stop = false;
  const auto& header = variations.header<FeatureVariationsHeader>();
  const auto records = variations.array<FeatureVariationRecord>(sizeof(header), header.recordCount);
  for (size_t i = 0; i < records.size() && !stop; ++i) {
    FeatureVariation variation;
    if (!variation.Read(variations, records[i])) return false;
    const size_t entries = variation.conditionOffsets.size() + variation.substitutions.size();
    if (entries > entriesLeft) return false;
    entriesLeft -= entries;
    const bool isKnownVersion = variation.substitution.header<FeatureSubstitutionHeader>().majorVersion == 1;
    if (isKnownVersion && !visit(variation, stop)) return false;
  }
  return bool(variations);
}

// By the index of the feature that is replaced.
using FeatureSubstitutions = std::unordered_map<uint16_t, FeatureTable>;

// Every record that holds at the coordinates counts, the earlier ones first.
FeatureSubstitutions FeatureTableSubstitutionsForFont(TableView layout,
                                                      ItemVariationStore::Coordinates coordinates);

}  // namespace OTL
