// A list of feature settings that is searched by type and selector.
#pragma once

#include <span>

#include "core/TInlineVector.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLDictionary.h"

class TFontFeatureSettingList {
 public:
  TFontFeatureSettingList() = default;
  explicit TFontFeatureSettingList(TPLRef<PLArray> settings) { Emplace(std::move(settings)); }

  void Emplace(TPLRef<PLArray> settings);
  const PLArray* GetSettings() const { return fSettings; }  // null when there are none

  // Indices into the list.
  static constexpr size_t kNone = SIZE_MAX;
  size_t IndexOfVXTSetting(uint16_t type, uint16_t selector) const;
  TInlineVector<size_t, 4> IndexesOfVXTSetting(uint16_t type, uint16_t selector) const;
  size_t IndexOfOpenTypeSetting(const PLString* tag) const;  // null finds the first setting without a tag

  const PLDictionary* GetVXTSettingOfType(uint16_t type) const;  // the first
  // Whether a setting turns the feature on or off; of an exclusive type, whether one without a tag does.
  bool ContainsVXTSetting(uint16_t type, uint16_t selector, bool isExclusive) const;
  // The same of settings that name no tag, which speak for every tag of their selector.
  bool ContainsUntaggedSetting(uint16_t type, uint16_t selector, bool isExclusive) const;

 private:
  struct Entry {
    uint16_t type;
    uint16_t selector;
    size_t index;
  };
  using Entries = TInlineVector<Entry, 4>;
  std::span<const Entry> EntriesOfType(uint16_t type) const;
  const PLDictionary* SettingAt(const Entry& entry) const {
    return fSettings->at<PLDictionary>(PLIndex(entry.index));
  }

  TPLRef<PLArray> fSettings;
  Entries fEntries;  // by type; those of a type as they stand in the list
};
