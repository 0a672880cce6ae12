/*
 * Finds a font's names by ID and, if asked, by locale. The constructor sets up views of the
 * records and their texts and looks up the named instance that the font stands at. Lookups pass
 * through find, which takes style, full and PostScript names from that instance and leaves the
 * others to findRecorded, where the readable records are ranked and the best is decoded.
 * PostScript names lead out to FRFontCopyPostScriptName, which reads them through OfFace tables
 * without an instance, so the calls do not go round in circles.
 */
#include "platform/facereader/FRNameTable.h"

#include <algorithm>
#include <unordered_set>

#include "platform/facereader/NameEncodings.h"
#include "platform/plinth/PLFormat.h"

namespace {

constexpr uint16_t kFirstWrittenLanguage = 0x8000;  // from here on the table has the language as a text

struct LanguageTagRecord {
  BE16 length;
  BE16 offset;
};
static_assert(sizeof(LanguageTagRecord) == 4);

}  // namespace

FRNameTable::FRNameTable(const FRFont* font) : fFont(font) {
  if (!font) return;
  fTable = font->table(Tag("name"));
  const auto& header = fTable.header<Header>();
  fTexts = fTable.from(header.storageOffset);
  fRecords = fTable.arrayThatFits<Record>(sizeof(header), header.count);
  fInstance = FRFontGetNamedInstance(font);
}

FRNameTable FRNameTable::OfFace(const FRFont* font) {
  FRNameTable table(font);
  table.fInstance.reset();
  return table;
}

size_t FRNameTable::lengthOfTexts(TableView table) {
  const auto& header = table.header<Header>();
  size_t length = 0;
  // A text that several records share counts once for each, so the sum can exceed the table. Even
  // 65535 records of 65535 bytes come to 4294836225, which still fits into 32 bits.
  for (const Record& record : table.arrayThatFits<Record>(sizeof(header), header.count))
    length += record.length;
  return length;
}

TPLRef<PLString> FRNameTable::name(uint16_t nameID) const { return find(nameID, nullptr); }

TPLRef<PLString> FRNameTable::name(uint16_t nameID, const PLString* locale) const {
  return locale ? find(nameID, locale) : nullptr;
}

TPLRef<PLString> FRNameTable::find(uint16_t nameID, const PLString* locale) const {
  if (fInstance) {
    switch (nameID) {
      case kFRStyleName:
      case kFRTypographicStyleName:
        return findRecorded(fInstance->styleNameID, locale);
      case kFRFullName:
        return instanceFullName(locale);
      case kFRPostScriptName:
        // An instance's PostScript name belongs to no locale, so asking for it in one finds
        // nothing.
        return locale ? nullptr : FRFontCopyPostScriptName(fFont);
      default:
        break;
    }
  }
  return findRecorded(nameID, locale);
}

TPLRef<PLString> FRNameTable::instanceFullName(const PLString* locale) const {
  const TPLRef<PLString> style = findRecorded(fInstance->styleNameID, locale);
  if (!style) return nullptr;
  TPLRef<PLString> family = findRecorded(kFRTypographicFamilyName, locale);
  if (!family) family = findRecorded(kFRFamilyName, locale);
  // The style must exist in the locale asked for, but the family may fall back to the one found
  // without a locale.
  if (!family) family = FRFontCopyFamilyName(fFont);
  return family ? PLFormat("%@ %@", family.get(), style.get()) : style;
}

TPLRef<PLString> FRNameTable::findRecorded(uint16_t nameID, const PLString* locale) const {
  const Record* best = nullptr;
  int bestPreference = -1;
  for (const Record& record : fRecords) {
    if (record.nameID != nameID || !fTexts.holds(record.offset, record.length) || record.length == 0)
      continue;
    const int preference = preferenceOf(record);
    // Only a higher preference replaces the best, so the first of equals stays, and the -1 of
    // unreadable records never beats the -1 at the start.
    if (preference <= bestPreference || (locale && !PLEqual(localeOf(record), locale))) continue;
    best = &record;
    bestPreference = preference;
  }
  if (!best) return nullptr;
  return DecodeName(NamePlatform(uint16_t(best->platform)), best->encoding,
                    fTexts.part(best->offset, best->length));
}

// English before other languages, and Windows' records before older ones of the same name; -1 for
// those that can't be read.
int FRNameTable::preferenceOf(const Record& record) const {
  constexpr uint16_t kAnyEnglish = 0x009, kLanguageWithoutCountry = 0x3FF, kAmericanEnglish = 0x409;
  const auto platform = NamePlatform(uint16_t(record.platform));
  if (!CanDecodeName(platform, record.encoding)) return -1;
  if (platform == NamePlatform::Unicode) return 3;
  if (platform == NamePlatform::Haldenware) return record.language == 0 ? 2 : 0;
  if (record.language == kAmericanEnglish) return 5;
  // The low ten bits are the language without its country: 0x809 gives 0x009, English, and so 4,
  // while 0x40C gives 0x00C and so 1. The range check keeps 0x8009 from passing as English.
  const bool isEnglish =
      record.language < kFirstWrittenLanguage && (record.language & kLanguageWithoutCountry) == kAnyEnglish;
  return isEnglish ? 4 : 1;
}

TPLRef<PLString> FRNameTable::localeOf(const Record& record) const {
  if (record.language >= kFirstWrittenLanguage && fTable.header<Header>().version == 1) {
    // The language tags follow the records and a 16-bit count. With 3 records, language 0x8001 has
    // its tag record at 6 + 36 + 2 + 4 = 48.
    const auto* tag = fTable.record<LanguageTagRecord>(
        sizeof(Header) + fRecords.size() * sizeof(Record) + sizeof(BE16) +
        (record.language - kFirstWrittenLanguage) * sizeof(LanguageTagRecord));
    return tag ? DecodeName(NamePlatform::Unicode, 0, fTexts.part(tag->offset, tag->length)) : nullptr;
  }
  const std::string locale = LocaleOfName(NamePlatform(uint16_t(record.platform)), record.language);
  return locale.empty() ? nullptr : PLString::MakeASCII(locale);
}

TPLRef<PLArray> FRNameTable::locales(std::optional<uint16_t> nameID) const {
  PLMutableSet locales;
  std::unordered_set<uint32_t> seen;
  for (const Record& record : fRecords) {
    if (nameID && record.nameID != *nameID) continue;
    // Platform 3 with language 0x409 makes the key 0x00030409. A repeated pair is skipped before
    // its locale is worked out; the set then merges different pairs that name the same locale.
    if (!seen.insert(uint32_t(record.platform) << 16 | record.language).second) continue;
    if (const auto locale = localeOf(record)) locales.add(locale);
  }
  std::vector<PLTypeRef> values;
  for (const auto& entry : locales.entries()) values.push_back(entry.key.get());
  return PLArray::Make(values);
}
