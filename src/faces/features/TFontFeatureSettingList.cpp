/*
 * Keeps an array of settings along with an index of those that have both a type and a selector.
 * The index is sorted by type and stores positions in the array, so queries by type use a binary
 * search and then go back to the array for tags. Emplace has to run again after the array changes,
 * or the positions no longer fit.
 */
#include "faces/features/TFontFeatureSettingList.h"

#include <algorithm>

#include "faces/features/QLFeatureSetting.h"

void TFontFeatureSettingList::Emplace(TPLRef<PLArray> settings) {
  fSettings = std::move(settings);
  fEntries.clear();
  const PLIndex count = fSettings ? fSettings->count() : 0;
  for (PLIndex i = 0; i < count; ++i) {
    const auto* setting = fSettings->at<PLDictionary>(i);
    const auto type = setting ? FeatureTypeOf(setting) : std::nullopt;
    const auto selector = type ? FeatureSelectorOf(setting) : std::nullopt;
    // Settings with just a tag, or with a selector of kPLNull, are left out of the index but still
    // count in the positions.
    if (selector) fEntries.push_back({*type, *selector, size_t(i)});
  }
  // The sort has to be stable: within a type the order of the array remains, so the first entry is
  // the earliest setting.
  std::ranges::stable_sort(fEntries, {}, &Entry::type);
}

std::span<const TFontFeatureSettingList::Entry> TFontFeatureSettingList::EntriesOfType(uint16_t type) const {
  const auto found = std::ranges::equal_range(fEntries, type, {}, &Entry::type);
  // The span points into fEntries and is good until the next Emplace.
  return {found.begin(), found.end()};
}

size_t TFontFeatureSettingList::IndexOfVXTSetting(uint16_t type, uint16_t selector) const {
  const auto entries = EntriesOfType(type);
  // Entries of one type are not sorted by selector, hence the linear search.
  const auto found = std::ranges::find(entries, selector, &Entry::selector);
  return found != entries.end() ? found->index : kNone;
}

TInlineVector<size_t, 4> TFontFeatureSettingList::IndexesOfVXTSetting(uint16_t type,
                                                                      uint16_t selector) const {
  TInlineVector<size_t, 4> indexes;
  for (const Entry& entry : EntriesOfType(type)) {
    if (entry.selector == selector) indexes.push_back(entry.index);
  }
  return indexes;
}

size_t TFontFeatureSettingList::IndexOfOpenTypeSetting(const PLString* tag) const {
  const PLIndex count = fSettings ? fSettings->count() : 0;
  // Walks the array itself, because the index lacks settings that have a tag but no type.
  for (PLIndex i = 0; i < count; ++i) {
    const auto* setting = fSettings->at<PLDictionary>(i);
    if (setting && PLEqual(OpenTypeTagOf(setting), tag)) return size_t(i);
  }
  return kNone;
}

const PLDictionary* TFontFeatureSettingList::GetVXTSettingOfType(uint16_t type) const {
  const auto entries = EntriesOfType(type);
  return entries.empty() ? nullptr : SettingAt(entries.front());
}

bool TFontFeatureSettingList::ContainsVXTSetting(uint16_t type, uint16_t selector, bool isExclusive) const {
  return std::ranges::any_of(EntriesOfType(type), [&](const Entry& entry) {
    // Setting the lowest bit maps both selectors of a pair to the odd one, so 2 and 3 compare
    // equal. For an exclusive type the selector doesn't matter, but settings with a tag are passed
    // over.
    return isExclusive ? !OpenTypeTagOf(SettingAt(entry)) : (entry.selector | 1) == (selector | 1);
  });
}

bool TFontFeatureSettingList::ContainsUntaggedSetting(uint16_t type, uint16_t selector,
                                                      bool isExclusive) const {
  return std::ranges::any_of(EntriesOfType(type), [&](const Entry& entry) {
    // Here settings with a tag are passed over for paired selectors as well, which
    // ContainsVXTSetting would count.
    return !OpenTypeTagOf(SettingAt(entry)) && (isExclusive || (entry.selector | 1) == (selector | 1));
  });
}
