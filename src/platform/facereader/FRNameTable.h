// The 'name' table: a font's names in its languages.
#pragma once

#include <optional>

#include "platform/facereader/FRFont.h"
#include "platform/plinth/PLArray.h"

enum FRNameID : uint16_t {
  kFRFamilyName = 1,
  kFRStyleName = 2,
  kFRFullName = 4,
  kFRPostScriptName = 6,
  kFRTypographicFamilyName = 16,
  kFRTypographicStyleName = 17,
  kFRVariationsPostScriptPrefix = 25,
};

// A named instance of a variable font answers with its own style, full and PostScript name.
class FRNameTable {
 public:
  struct Header {
    BE16 version;
    BE16 count;
    BE16 storageOffset;
  };
  struct Record {
    BE16 platform;
    BE16 encoding;
    BE16 language;
    BE16 nameID;
    BE16 length;
    BE16 offset;
  };
  static_assert(sizeof(Header) == 6 && sizeof(Record) == 12);

  explicit FRNameTable(const FRFont* font);       // keeps the font
  static FRNameTable OfFace(const FRFont* font);  // as if the font were at its standard coordinates

  // In English, else as first recorded. Null when there is no such name.
  TPLRef<PLString> name(uint16_t nameID) const;
  TPLRef<PLString> name(uint16_t nameID, const PLString* locale) const;  // exactly that locale's
  // Identifiers such as "zh-Hant", in table order; of one name or of all.
  TPLRef<PLArray> locales(std::optional<uint16_t> nameID = {}) const;

  // Of all records of a 'name' table together, which may share their texts.
  static size_t lengthOfTexts(TableView table);

 private:
  // The locale is null for the name in English.
  TPLRef<PLString> find(uint16_t nameID, const PLString* locale) const;
  TPLRef<PLString> findRecorded(uint16_t nameID, const PLString* locale) const;
  TPLRef<PLString> instanceFullName(const PLString* locale) const;
  TPLRef<PLString> localeOf(const Record& record) const;  // null when it has none
  int preferenceOf(const Record& record) const;

  TPLRef<const FRFont> fFont;
  TableView fTable;
  TableView fTexts;
  Array<Record> fRecords;
  std::optional<FRNamedInstance> fInstance;
};
