// The feature settings of a font, and where in them a type and selector stand.
#pragma once

#include <unordered_map>

#include "platform/plinth/PLArray.h"

class TFontFeatureSettingList {
 public:
  TFontFeatureSettingList() = default;
  explicit TFontFeatureSettingList(TPLRef<PLArray> settings) { Emplace(std::move(settings)); }

  void Emplace(TPLRef<PLArray> settings);
  const PLArray* GetSettings() const { return fSettings; }  // null when there are none
  static constexpr size_t kNone = SIZE_MAX;
  size_t IndexOfVXTSetting(uint16_t type, uint16_t selector) const;  // kNone when it isn't there

 private:
  TPLRef<PLArray> fSettings;
  std::unordered_map<uint32_t, size_t> fIndexes;  // type << 16 | selector
};
