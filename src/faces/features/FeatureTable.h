// The 'feat' table: the features of a font by type, and the selectors of each.
#pragma once

#include "faces/TBaseFont.h"
#include "platform/facereader/TableView.h"

struct FeatureTypeRecord {
  enum Flags : uint16_t { kExclusive = 0x8000, kHasDefault = 0x4000, kDefaultMask = 0xFF };
  BE16 type;
  BE16 settingCount;
  BEI32 settingsOffset;  // from the start of the table
  BE16 flags;
  BEI16 name;  // a name ID, or a negative code of FeatureNames.h
};
struct FeatureSettingRecord {
  BE16 selector;
  BEI16 name;
};
static_assert(sizeof(FeatureTypeRecord) == 12 && sizeof(FeatureSettingRecord) == 4);

// The tags in a face's 'GSUB' and 'GPOS' tables as such a table; null when there are none.
TPLRef<PLData> CreateOTFeatureTable(const TBaseFont& face);

// The face's own table when its morph tables go by it, else one made of its tags.
class TFontFeatureTable {
 public:
  explicit TFontFeatureTable(const TBaseFont& face);

  explicit operator bool() const { return bool(fTable); }  // whether there is one that can be read
  bool isMadeOfTags() const;
  Array<FeatureTypeRecord> Types() const;
  Array<FeatureSettingRecord> SettingsOf(const FeatureTypeRecord& type) const;

 private:
  TPLRef<PLData> fData;
  TableView fTable;
};
