/*
 * Reads the OpenType layout tables of a face to tell which feature tags it has, how many
 * alternates a tag offers and which name IDs go with stylistic sets and character variants. Tags
 * and names come from both 'GSUB' and 'GPOS', alternates from 'GSUB' alone. Counting follows a tag
 * through its feature records to their lookups and subtables, within a budget that stops it on
 * damaged tables.
 */
#include "faces/features/FontOTFeatures.h"

#include <algorithm>

#include "faces/features/MasterFeatureMap.h"
#include "faces/tables/Coverage.h"
#include "faces/tables/SubstitutionSubtable.h"

std::vector<uint32_t> GetOTFeatures(const TBaseFont& face) {
  std::vector<uint32_t> tags;
  for (const uint32_t table : {Tag("GSUB"), Tag("GPOS")}) {
    for (const OTL::TagRecord& feature : OTL::GetFeatureListTable(face.GetCommonTable(table)).records)
      if (feature.tag != 0) tags.push_back(feature.tag);
  }
  // A font usually lists a tag once for each script and language. Sorting brings the copies
  // together for removal, and callers rely on the order for binary search.
  std::ranges::sort(tags);
  tags.erase(std::unique(tags.begin(), tags.end()), tags.end());
  return tags;
}

std::vector<uint32_t> CustomOTFeatures(const TBaseFont& face, bool withSwashes) {
  std::vector<uint32_t> tags = GetOTFeatures(face);
  std::erase_if(tags, [&](uint32_t tag) {
    const auto entries = FeatureMapEntriesOfTag(tag);
    // Tags that the master map doesn't know are custom by definition and stay.
    if (entries.empty()) return false;
    const bool isSwash = entries[0].flags & kHasVariants;
    // A swash has a type and selector, which can only turn it on or off. It counts as custom too
    // when the font has more than one alternate to choose from.
    return !(withSwashes && isSwash && NumberOfGlyphVariants(face, tag) > 1);
  });
  return tags;
}

namespace {

class VariantCounter {
 public:
  // The budget is the size of the table in bytes, shared by all lookups of one count.
  explicit VariantCounter(TableView layout) : fEntriesLeft(layout.size()) {}

  bool CountLookup(const OTL::LookupTable& lookup) {  // false when it is damaged
    for (size_t i = 0; i < lookup.SubtableCount(); ++i) {
      const OTL::LookupSubtable subtable = OTL::ResolveLookupSubtableWithIndex(lookup, i);
      if (!subtable.table || !Spend(1)) return false;
      // Only alternate substitution lets the value of a feature pick among glyphs. Any other
      // subtable can just be on or off, so it counts as one variant.
      const bool isChoice =
          subtable.type == OTL::kAlternateSubstitution && OTL::FormatOf(subtable.table) == 1;
      if (!isChoice) {
        fMost = std::max<uint16_t>(fMost, 1);
      } else if (!CountChoices(subtable.table)) {
        return false;
      }
    }
    return true;
  }
  uint16_t Most() const { return fMost; }

  // A sound table has more bytes than entries. A damaged one may name the same long lists again and again.
  bool Spend(size_t entries) {
    if (entries > fEntriesLeft) return false;
    fEntriesLeft -= entries;
    return true;
  }

 private:
  bool CountChoices(TableView table) {
    const OTL::SubstitutionSubtable subtable(table);
    size_t covered = 0;
    OTL::Coverage(subtable.Coverage(), OTL::Coverage::Init::SearchOnly)
        .Iterate([&](uint16_t first, uint16_t last, uint16_t index) {
          // The highest coverage index plus one tells how many alternate sets are in use. A range
          // from glyph 10 to 12 that starts at index 5 reaches 5 + 12 - 10 + 1 = 8. Reversed
          // ranges are skipped, as the subtraction would go wrong.
          if (first <= last) covered = std::max(covered, size_t(index) + last - first + 1);
          return true;
        });
    const auto sets = subtable.Values();
    // Every covered glyph needs its set. Fewer sets than that mean damage, and first() below would
    // go past the end.
    if (covered > sets.size() || !Spend(covered)) return false;
    for (const BE16& set : sets.first(covered)) {
      const OTL::RecordList<BE16> alternates(table.from(set));
      if (!alternates) return false;
      // The glyph with the longest list decides, so for some other glyphs a high value may have no
      // alternate.
      fMost = std::max(fMost, uint16_t(alternates.records.size()));
    }
    return true;
  }

  size_t fEntriesLeft;
  uint16_t fMost = 0;
};

}  // namespace

uint16_t NumberOfGlyphVariants(const TBaseFont& face, uint32_t tag) {
  const TableView layout = face.GetCommonTable(Tag("GSUB"));
  const OTL::TagList features = OTL::GetFeatureListTable(layout);
  const OTL::LookupListTable lookups = OTL::GetLookupListTable(layout);
  VariantCounter counter(layout);
  // Several records of the tag may share a lookup. Marking the lookups first means that each is
  // counted once and uses the budget once.
  std::vector<bool> isUsed(lookups.records.size());
  for (const OTL::TagRecord& record : features.records) {
    if (record.tag != tag) continue;
    const OTL::FeatureTable feature(features.table.from(record.offset));
    if (!counter.Spend(feature.LookupIndices().size())) return 0;
    for (const uint16_t lookup : feature.LookupIndices()) {
      // Indices past the lookup list are passed over and don't spoil the count.
      if (lookup < isUsed.size()) isUsed[lookup] = true;
    }
  }
  for (size_t i = 0; i < isUsed.size(); ++i) {
    // One damaged lookup makes the whole result 0, even when others were counted before it.
    if (isUsed[i] && !counter.CountLookup(OTL::LookupTable(lookups.table.from(lookups.records[i])))) return 0;
  }
  return counter.Most();
}

namespace {

// The FeatureParams of the feature with this number, or null.
template <class Params>
const Params* ParamsOf(const TBaseFont& face, uint32_t tagOfZero, uint8_t number) {
  // The digits are the last two bytes of the tag, so the tens are added one byte higher. Number 12
  // turns 'ss00' into 'ss12'. The number must be below 100, or the tens would leave the range of
  // digits.
  const uint32_t tag = tagOfZero + (uint32_t(number / 10) << 8) + number % 10;
  const auto* params = OTL::FeatureParamsForTag<Params>(face.GetCommonTable(Tag("GSUB")), tag);
  return params ? params : OTL::FeatureParamsForTag<Params>(face.GetCommonTable(Tag("GPOS")), tag);
}

}  // namespace

std::optional<uint16_t> NameIDForStylisticSet(const TBaseFont& face, uint8_t number) {
  const auto* params = ParamsOf<OTL::StylisticSetFeatureParams>(face, Tag("ss00"), number);
  // Parameters without a name ID count as no name.
  return params && params->uiNameID ? std::optional(uint16_t(params->uiNameID)) : std::nullopt;
}

std::optional<CharacterVariantNameIDs> NameIDsForCharacterVariant(const TBaseFont& face, uint8_t number) {
  const auto* params = ParamsOf<OTL::CharacterVariantFeatureParams>(face, Tag("cv00"), number);
  if (!params) return std::nullopt;
  CharacterVariantNameIDs ids{
      params->featUILabelNameID, params->sampleTextNameID, params->featUITooltipTextNameID, {}};
  // The names of the alternates have consecutive IDs: a first ID of 300 with 3 parameters gives
  // 300, 301 and 302. With a first ID of 0 the list stays empty, whatever the count says.
  if (uint16_t next = params->firstParamUILabelNameID) {
    ids.parameters.resize(params->numNamedParameters);
    for (uint16_t& id : ids.parameters) id = next++;
  }
  return ids;
}
