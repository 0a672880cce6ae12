/*
 * Answers lookups in a compile-time table that pairs tags with types and selectors. Searches by
 * tag run over the table itself, which is sorted by tag, while searches by type and selector go
 * through a second array of indices in that order. Converting a tag builds on the searches by tag,
 * and the test for font-specific features builds on the conversion. Nothing here changes at run
 * time, so the functions can be called in whatever order.
 */
#include "faces/features/MasterFeatureMap.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "platform/facereader/TableView.h"

namespace {

constexpr FeatureMapEntry kMasterFeatureMap[] = {
#include "faces/features/MasterFeatureMap.inc"
};
// The index array below holds uint8_t, so more than 256 entries would need a wider type there and
// in the lambdas that read it.
static_assert(std::size(kMasterFeatureMap) == 165);
static_assert(std::ranges::is_sorted(kMasterFeatureMap, {}, &FeatureMapEntry::tag));

constexpr bool IsFoundByTag(const FeatureMapEntry& entry) {
  // False for one combination: the entry turns its feature off and its selector is not a value.
  // With both flags set it is still found.
  return (entry.flags & (kTurnsOff | kValueIsSelector)) != kTurnsOff;
}

constexpr uint32_t KeyOf(uint16_t type, uint16_t selector) { return uint32_t(type) << 16 | selector; }
constexpr uint32_t KeyOf(const FeatureMapEntry& entry) { return KeyOf(entry.type, entry.selector); }

// The indices of the entries, by type and selector. Equal ones stay in the order of the map.
constexpr auto kByTypeAndSelector = [] {
  std::array<uint8_t, std::size(kMasterFeatureMap)> order{};
  std::iota(order.begin(), order.end(), uint8_t(0));
  std::sort(order.begin(), order.end(), [](uint8_t a, uint8_t b) {
    const uint32_t keyA = KeyOf(kMasterFeatureMap[a]), keyB = KeyOf(kMasterFeatureMap[b]);
    // std::sort does not keep equal elements in order, so the index breaks ties.
    // FindFeatureMapEntry depends on this for which entry counts as the first.
    return keyA != keyB ? keyA < keyB : a < b;
  });
  return order;
}();

// Of a tag that differs from the one with number 0 only in its two digits.
uint8_t NumberOf(uint32_t tag, uint32_t tagOfZero) {
  // The subtraction is unsigned: a character below '0' wraps to a huge number and fails the test
  // against 10. 'ss12' gives tens 1 and ones 2, hence 12.
  const uint32_t tens = (tag >> 8 & 0xFF) - '0', ones = (tag & 0xFF) - '0';
  return tag >> 16 == tagOfZero >> 16 && tens < 10 && ones < 10 ? uint8_t(tens * 10 + ones) : uint8_t(0);
}

}  // namespace

std::span<const FeatureMapEntry> GetMasterFeatureMap() { return kMasterFeatureMap; }

std::span<const FeatureMapEntry> FeatureMapEntriesOfTag(uint32_t tag) {
  const auto found = std::ranges::equal_range(kMasterFeatureMap, tag, {}, &FeatureMapEntry::tag);
  return {found.begin(), found.end()};
}

const FeatureMapEntry* FindMasterFeatureMapEntry(uint32_t tag) {
  for (const FeatureMapEntry& entry : FeatureMapEntriesOfTag(tag)) {
    if (IsFoundByTag(entry)) return &entry;
  }
  return nullptr;
}

const FeatureMapEntry* FindFeatureMapEntry(uint16_t type, uint16_t selector,
                                           std::span<const uint32_t> tagsOfFont) {
  const uint32_t key = KeyOf(type, selector);
  const auto keyAt = [](uint8_t place) { return KeyOf(kMasterFeatureMap[place]); };
  const FeatureMapEntry* first = nullptr;
  for (const uint8_t place : std::ranges::equal_range(kByTypeAndSelector, key, {}, keyAt)) {
    const FeatureMapEntry& entry = kMasterFeatureMap[place];
    if (entry.flags & kValueIsSelector) continue;
    // The binary search needs the tags in ascending order. With an empty span nothing matches and
    // the first entry is the answer.
    if (std::ranges::binary_search(tagsOfFont, entry.tag)) return &entry;
    if (!first) first = &entry;
  }
  return first;
}

bool IsOTFeatureTurnedOnByShapingEngine(uint32_t tag) {
  const auto entries = FeatureMapEntriesOfTag(tag);
  return !entries.empty() && entries[0].flags == kOfShapingEngines;
}

// Looks only at entries that follow each other: callers know the answers that this gives.
uint16_t DefaultSettingForVXTFeatureType(uint16_t type) {
  const auto isOfType = [=](const FeatureMapEntry& entry) { return entry.type == type; };
  auto entry = std::ranges::find_if(kMasterFeatureMap, isOfType);
  for (; entry != std::end(kMasterFeatureMap) && isOfType(*entry); ++entry) {
    if (entry->flags & kOnByDefault) return entry->selector;
  }
  return 0;
}

VXTEquivalent ConvertOTFeatureToVXTFeature(uint32_t tag, PseudoFeature& feature) {
  if (tag == Tag("ccmp")) {
    feature = {27, 0, kOnByDefault};  // which composes characters
    return VXTEquivalent::Feature;
  }
  // This has to precede the search: such entries have kTurnsOff without kValueIsSelector, so
  // FindMasterFeatureMapEntry passes them over and the answer would become None.
  if (IsOTFeatureTurnedOnByShapingEngine(tag)) return VXTEquivalent::ShapingEngine;
  const FeatureMapEntry* entry = FindMasterFeatureMapEntry(tag);
  if (!entry) return VXTEquivalent::None;
  if (entry->flags & kOnlyOpenType) {
    if ((entry->flags & (kLigatures | kOptionalLigatures)) != kLigatures) return VXTEquivalent::None;
    feature = {kLigatureType, 0, kOnByDefault};
    return VXTEquivalent::Feature;
  }
  const bool isChoice = entry->flags & kValueIsSelector;
  // Where the selector is the value, one is added: an entry with selector 0 gives selector 1,
  // which stands for the value 1.
  feature = {entry->type, uint16_t(entry->selector + isChoice), entry->flags};
  return VXTEquivalent::Feature;
}

bool IsOTFeatureFontSpecific(uint32_t tag) {
  PseudoFeature feature;
  switch (ConvertOTFeatureToVXTFeature(tag, feature)) {
    case VXTEquivalent::None:
      return true;
    case VXTEquivalent::ShapingEngine:
      return false;
    case VXTEquivalent::Feature:
      break;
  }
  // The feature has been written by now, since the two cases that leave it unset have returned.
  return feature.type == kStylisticSetType || feature.flags & (kHasVariants | kValueIsSelector);
}

uint8_t GetStylisticSet(uint32_t tag) { return NumberOf(tag, Tag("ss00")); }
uint8_t GetCharacterVariant(uint32_t tag) { return NumberOf(tag, Tag("cv00")); }
