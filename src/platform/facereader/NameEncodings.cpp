/*
 * Turns the raw text and the language numbers of 'name' records into UTF-16 strings and locale
 * identifiers. ConverterOf picks an ICU converter by platform and encoding number, and serves both
 * CanDecodeName and DecodeName, so the two agree on which encodings are known. UTF-16 is copied
 * unit by unit and everything else passes through ICU. Languages take a separate path: ICU for
 * Windows, fixed lists for Haldenware, and an empty string for other platforms.
 */
#include "platform/facereader/NameEncodings.h"

#include <unicode/ucnv.h>
#include <unicode/uloc.h>

#include <algorithm>
#include <iterator>

namespace {

// By the language numbers of Haldenware.
constexpr const char* kHaldenwareLanguages[] = {
    "en",      "fr",      "de",      "it", "nl", "sv",    "es", "da",      "pt", "nb",      "he",    "ja",
    "ar",      "fi",      "el",      "is", "mt", "tr",    "hr", "zh-Hant", "ur", "hi",      "th",    "ko",
    "lt",      "pl",      "hu",      "et", "lv", "se",    "fo", "fa",      "ru", "zh-Hans", "nl-BE", "ga",
    "sq",      "ro",      "cs",      "sk", "sl", "yi",    "sr", "mk",      "bg", "uk",      "be",    "uz",
    "kk",      "az-Cyrl", "az-Arab", "hy", "ka", "ro-MD", "ky", "tg",      "tk", "mn-Mong", "mn",    "ps",
    "ku",      "ks",      "sd",      "bo", "ne", "sa",    "mr", "bn",      "as", "gu",      "pa",    "or",
    "ml",      "kn",      "ta",      "te", "si", "my",    "km", "lo",      "vi", "id",      "fil",   "ms",
    "ms-Arab", "am",      "ti",      "om", "so", "sw",    "rw", "rn",      "ny", "mg",      "eo"};
// The position in a list is the language number, so entries can't be moved or left out. The first
// list ends at 94 and the second begins here: 130 is its index 2, "ca".
constexpr uint16_t kHaldenwareLanguagesFrom128 = 128;
constexpr const char* kMoreHaldenwareLanguages[] = {"cy", "eu", "ca", "la", "qu",         "gn", "ay", "tt",
                                                    "ug", "dz", "jv", "su", "gl",         "af", "br", "iu",
                                                    "gd", "gv", "ga", "to", "el-polyton", "kl", "az"};

// DecodeName recognizes this converter by its address, so the table below must name the constant
// and not repeat the text.
constexpr char kUTF16[] = "UTF-16BE";

// Numbers mean something only together with their platform: 2 is windows-31j on Windows but Big5
// on Haldenware.
struct Encoding {
  NamePlatform platform;
  uint16_t number;
  const char* converter;
};
constexpr Encoding kEncodings[] = {
    {NamePlatform::Windows, 0, kUTF16},
    {NamePlatform::Windows, 1, kUTF16},
    {NamePlatform::Windows, 2, "windows-31j"},
    {NamePlatform::Windows, 3, "GBK"},
    {NamePlatform::Windows, 4, "Big5"},
    {NamePlatform::Windows, 5, "windows-949"},
    {NamePlatform::Windows, 10, kUTF16},
    {NamePlatform::Haldenware, 0, "windows-10000"},
    {NamePlatform::Haldenware, 1, "Shift_JIS"},
    {NamePlatform::Haldenware, 2, "Big5"},
    {NamePlatform::Haldenware, 3, "EUC-KR"},
    {NamePlatform::Haldenware, 6, "windows-10006"},
    {NamePlatform::Haldenware, 7, "windows-10007"},
    {NamePlatform::Haldenware, 25, "GB2312"},
    {NamePlatform::Haldenware, 29, "windows-10029"},
};

const char* ConverterOf(NamePlatform platform, uint16_t number) {
  // All encoding numbers of this platform are read as UTF-16, so the number isn't looked at.
  if (platform == NamePlatform::Unicode) return kUTF16;
  for (const Encoding& encoding : kEncodings) {
    if (encoding.platform == platform && encoding.number == number) return encoding.converter;
  }
  return nullptr;
}

// The language alone where its usual country is meant; Chinese always with its script.
std::string LocaleOfWindows(uint16_t language) {
  char locale[ULOC_FULLNAME_CAPACITY], full[ULOC_FULLNAME_CAPACITY];
  // Empty from the start, since ICU writes nothing once status holds a failure. That lets one
  // check after the calls cover them all.
  char name[ULOC_LANG_CAPACITY] = "", script[ULOC_SCRIPT_CAPACITY] = "", country[ULOC_COUNTRY_CAPACITY] = "";
  char usualCountry[ULOC_COUNTRY_CAPACITY] = "";
  UErrorCode status = U_ZERO_ERROR;
  uloc_getLocaleForLCID(language, locale, sizeof locale, &status);
  uloc_getLanguage(locale, name, sizeof name, &status);
  uloc_getScript(locale, script, sizeof script, &status);
  uloc_getCountry(locale, country, sizeof country, &status);
  std::string identifier = name;
  if (U_FAILURE(status) || identifier.empty() || identifier == "root") return {};
  // The script has to be in place before the likely subtags are added, as the usual country
  // depends on it: CN for zh-Hans, TW for zh-Hant.
  if (script[0]) {
    identifier = identifier + '-' + script;
  } else if (identifier == "zh") {
    identifier += "-Hans";
  }
  uloc_addLikelySubtags(identifier.c_str(), full, sizeof full, &status);
  // If ICU fails here, usualCountry stays empty and the country is kept below.
  uloc_getCountry(full, usualCountry, sizeof usualCountry, &status);
  // The bits above the lowest ten number the variants of a language. 0x0409 has 1 there and
  // becomes "en"; 0x0816 has 2, and as PT isn't the usual BR, it becomes "pt-PT".
  const bool firstOfItsLanguage = language >> 10 == 1;
  if (country[0] && !firstOfItsLanguage && std::string_view(country) != usualCountry)
    identifier = identifier + '-' + country;
  return identifier;
}

}  // namespace

bool CanDecodeName(NamePlatform platform, uint16_t encoding) { return ConverterOf(platform, encoding); }

TPLRef<PLString> DecodeName(NamePlatform platform, uint16_t encoding, TableView text) {
  const char* name = ConverterOf(platform, encoding);
  if (!name || text.empty()) return nullptr;
  // Compares addresses, not text. An odd last byte is dropped by the division.
  if (name == kUTF16) {
    const auto units = text.array<BE16>(0, text.size() / 2);
    return units.empty() ? nullptr : PLString::Make(std::u16string(units.begin(), units.end()));
  }
  std::string bytes;
  for (std::byte byte : text.bytes()) {
    // The bytes 00 41 00 42 become "AB". Characters of two bytes survive this, as none of the
    // encodings in the table has a second byte of 0.
    if (byte != std::byte{0}) bytes += char(byte);  // some fonts fill up single bytes to two
  }
  // One status runs through all calls: if opening fails, the conversion does nothing, closing
  // accepts null, and the check at the end returns null.
  UErrorCode status = U_ZERO_ERROR;
  UConverter* converter = ucnv_open(name, &status);
  // Room for two units from each byte and for the terminator, which length doesn't count. Text of
  // nothing but zeros arrives here empty, gives length 0 and so null.
  std::u16string units(bytes.size() * 2 + 1, u'\0');
  const int32_t length = ucnv_toUChars(converter, units.data(), int32_t(units.size()), bytes.data(),
                                       int32_t(bytes.size()), &status);
  ucnv_close(converter);
  return U_FAILURE(status) || length <= 0 ? nullptr : PLString::Make({units.data(), size_t(length)});
}

std::string LocaleOfName(NamePlatform platform, uint16_t language) {
  if (platform == NamePlatform::Windows) return LocaleOfWindows(language);
  if (platform != NamePlatform::Haldenware) return {};
  if (language < std::size(kHaldenwareLanguages)) return kHaldenwareLanguages[language];
  // For numbers from 95 to 127 the subtraction wraps around to a huge value, which fails the test
  // below and gives "".
  const size_t more = size_t(language) - kHaldenwareLanguagesFrom128;
  return more < std::size(kMoreHaldenwareLanguages) ? kMoreHaldenwareLanguages[more] : "";
}
