/*
 * Finds the script and the four-letter language system tag with which text in a language is
 * shaped, and goes back from such tags to languages. A language is tried by its old numeric code,
 * then by its ISO code in a sorted table, then by its phonetic variant; 0 means that no tag was
 * found. Neighbouring rows for the same language also yield, at compile time, the fallbacks from
 * one tag to the next. Answers for the user's own languages are held in locale values, and the
 * last language asked for is remembered under a lock.
 */
#include "core/locale/LanguageSystems.h"

#include <unicode/uloc.h>

#include <algorithm>
#include <array>
#include <mutex>
#include <string>
#include <string_view>

#include "core/locale/Languages.h"
#include "core/locale/TLocaleValue.h"
#include "platform/facereader/TableView.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLText.h"

namespace {

// The first character goes into the highest byte and spaces fill up the rest: "eng" becomes
// 0x656E6720. Empty text gives 0, not four spaces.
constexpr uint32_t PaddedTag(std::string_view text) {
  if (text.empty()) return 0;
  uint32_t tag = 0;
  for (size_t i = 0; i < 4; ++i) tag = tag << 8 | uint8_t(i < text.size() ? text[i] : ' ');
  return tag;
}

struct LanguageToLangSys {
  uint32_t language;
  uint32_t langSys;
  consteval LanguageToLangSys(const char* language, const char* langSys)
      : language(PaddedTag(language)), langSys(PaddedTag(langSys)) {}
};

constexpr LanguageToLangSys kLanguageToLangSysMappings[] = {
#include "core/locale/LanguageSystems.inc"
};
// FindFirstRow searches by halves and IsFollowed compares neighbours, so the rows must be in the
// order of their packed codes, with those of one language together.
static_assert(std::ranges::is_sorted(kLanguageToLangSysMappings, {}, &LanguageToLangSys::language));

struct Macrolanguage {
  std::string_view code;
  std::string_view members;  // with a space between them
};
constexpr Macrolanguage kMacrolanguages[] = {
#include "core/locale/Macrolanguages.inc"
};

// Each tag of a language with the next one after it.
constexpr bool IsFollowed(size_t row) {
  return row + 1 < std::size(kLanguageToLangSysMappings) &&
         kLanguageToLangSysMappings[row].language == kLanguageToLangSysMappings[row + 1].language;
}
constexpr size_t CountFallbacks() {
  size_t count = 0;
  for (size_t row = 0; row < std::size(kLanguageToLangSysMappings); ++row) count += IsFollowed(row);
  return count;
}
struct Fallback {
  uint32_t tag;
  uint32_t next;
};
// Three rows A, B and C for one language give two entries, A to B and B to C. They are counted
// first because the size of the array must be known.
constexpr auto kFallbacks = [] {
  std::array<Fallback, CountFallbacks()> fallbacks{};
  size_t count = 0;
  for (size_t row = 0; row < std::size(kLanguageToLangSysMappings); ++row) {
    if (!IsFollowed(row)) continue;
    fallbacks[count++] = {kLanguageToLangSysMappings[row].langSys,
                          kLanguageToLangSysMappings[row + 1].langSys};
  }
  return fallbacks;
}();

// Only the first two letters are compared, so ZHH, ZHS, ZHT and ZHTM all pass.
constexpr bool IsChinese(uint32_t langSys) { return langSys >> 16 == Tag("ZH  ") >> 16; }

// Of several rows for a language this is the first, whose tag is the preferred one; the later ones
// serve as fallbacks.
const LanguageToLangSys* FindFirstRow(uint32_t language) {
  const auto* row =
      std::ranges::lower_bound(kLanguageToLangSysMappings, language, {}, &LanguageToLangSys::language);
  return row != std::end(kLanguageToLangSysMappings) && row->language == language ? row : nullptr;
}

bool IsLangSysOfTable(uint32_t langSys) {
  return std::ranges::find(kLanguageToLangSysMappings, langSys, &LanguageToLangSys::langSys) !=
         std::end(kLanguageToLangSysMappings);
}

// The code is searched for as plain text within the members. It must not be empty, as empty text
// is found in any group; LangSysForCode sees to that.
uint32_t MacrolanguageOf(std::string_view language) {
  for (const Macrolanguage& group : kMacrolanguages) {
    if (group.members.find(language) != std::string_view::npos) return PaddedTag(group.code);
  }
  return 0;
}

// The old numeric codes tell some language systems apart that language codes lead astray.
uint32_t LangSysForLegacyCode(int code) {
  switch (code) {
    case 18:
      return Tag("HRV ");  // Croatian
    case 34:
      return Tag("FLE ");  // Flemish
    case 51:
      return Tag("HYE ");  // Armenian
    case 143:
      return Tag("INU ");  // Inuktitut
    case 146:
      return Tag("IRT ");  // Irish in its old letters
    case 148:
      return Tag("PGR ");  // Greek with all its accents
    default:
      return 0;
  }
}

// A row for the language itself goes before one for its macrolanguage. Without either row a tag is
// made from capitals: "xyz" in no group gives "XYZ ".
uint32_t LangSysForISO3Language(std::string_view code) {
  if (const auto* row = FindFirstRow(PaddedTag(code))) return row->langSys;
  const uint32_t macrolanguage = MacrolanguageOf(code);
  if (!macrolanguage) return TagByUppercasing(PaddedTag(code));
  const auto* row = FindFirstRow(macrolanguage);
  return row ? row->langSys : TagByUppercasing(macrolanguage);
}

// Codes that ICU does not know: their capitals may belong to another language.
uint32_t LangSysForUnknownCode(std::string_view code) {
  if (const auto* row = FindFirstRow(PaddedTag(code))) return row->langSys;
  const uint32_t langSys = TagByUppercasing(PaddedTag(code));
  // A made-up tag that the table already uses would shape the text as another language; 0 lets
  // LangSysForLanguage go on to the variant.
  return IsLangSysOfTable(langSys) ? 0 : langSys;
}

uint32_t LangSysForCode(const PLString* language, const std::string& identifier) {
  const std::string_view code = uloc_getISO3Language(identifier.c_str());
  if (!code.empty()) {
    const uint32_t langSys = LangSysForISO3Language(code);
    // The ISO code carries neither script nor region, so for Chinese the table's tag is only a
    // sign that the full language tag must decide.
    const bool isChinese = langSys == Tag("ZHH ") || langSys == Tag("ZHT ") || langSys == Tag("ZHS ");
    return isChinese ? LangSysForChineseLocale(language) : langSys;
  }
  // Takes a first part of exactly three letters, alone or before a hyphen: "xyz-DE" gives "xyz",
  // but "x-abc" gives 0.
  if (identifier.size() == 3 || (identifier.size() > 3 && identifier[3] == '-')) {
    return LangSysForUnknownCode(std::string_view(identifier).substr(0, 3));
  }
  return 0;
}

uint32_t LangSysForPhoneticVariant(const PLString* variant) {
  if (!variant) return 0;
  const auto is = [&](const PLString* name) {
    return PLStringCompare(variant, name, kPLCompareCaseInsensitive) == 0;
  };
  if (is(PLSTR("fonipa"))) return Tag("IPPH");
  if (is(PLSTR("fonnapa"))) return Tag("IPPA");
  if (is(PLSTR("fonupa"))) return Tag("UPPH");
  return 0;
}

uint32_t LangSysForLanguage(const PLString* language) {
  const std::string identifier = PLStringASCIIPrefix(language);
  const int legacyCode = PLLocaleGetLanguageRegionEncodingForLocaleIdentifier(language);
  if (const uint32_t langSys = LangSysForLegacyCode(legacyCode)) return langSys;
  const uint32_t langSys = LangSysForCode(language, identifier);
  // Only a missing tag and MON depend on the variant or the country, so all others return before
  // the identifier is taken apart.
  if (langSys && langSys != Tag("MON ")) return langSys;
  const PLLocaleComponents components = PLLocaleCreateComponentsFromLocaleIdentifier(language);
  if (!langSys) return LangSysForPhoneticVariant(components.variant);
  const bool isInThailand = components.country && components.country->view() == u"TH";
  return isInThailand ? Tag("MONT") : langSys;
}

using LanguagePairs = std::vector<ScriptAndLangSys>;

// How each of the user's languages is shaped, best first.
TLocaleValue<LanguagePairs>& PreferredPairs() {
  // Never deleted, so it can still be used while static objects are destroyed at exit.
  static auto& pairs = *new TLocaleValue<LanguagePairs>;
  return pairs;
}

void UpdatePreferredPairs(LanguagePairs& pairs) {
  // A second run must replace the pairs, not add to them.
  pairs.clear();
  const auto languages = CreateNormalizedLanguages(PLLocaleCopyPreferredLanguages());
  for (PLTypeRef language : *languages) {
    pairs.push_back(ScriptAndLangSysFromCanonicalLanguageInternal(PLCast<PLString>(language)));
  }
}

// The fourth byte is left out: 0x64657520 gives "deu".
TPLRef<PLString> StringFromCode(uint32_t code) {
  const char text[] = {char(code >> 24), char(code >> 16), char(code >> 8)};
  return PLString::MakeASCII({text, sizeof text});
}

}  // namespace

uint32_t TagByUppercasing(uint32_t language) {
  // The lowest byte is a space from the start and the loop fills the other three, so "deu "
  // becomes "DEU " and a fourth letter would be lost.
  uint32_t tag = ' ';
  for (int shift = 8; shift <= 24; shift += 8) {
    const uint32_t byte = language >> shift & 0xFF;
    tag |= (byte >= 'a' && byte <= 'z' ? byte - 0x20 : byte) << shift;
  }
  return tag;
}

uint32_t LangSysForChineseLocale(const PLString* language) {
  const auto normalized =
      LanguageIdentifierByNormalizing(language, LanguageIdentifierNormalizationUsage::ChineseLangSys);
  // When normalizing gives null, the empty view matches none of the names and the answer is ZHT.
  const std::u16string_view locale = normalized ? normalized->view() : std::u16string_view();
  if (locale == u"zh-HK") return Tag("ZHH ");
  if (locale == u"zh-MO") return Tag("ZHTM");
  return locale == u"zh-Hans" ? Tag("ZHS ") : Tag("ZHT ");
}

ScriptAndLangSys ScriptAndLangSysFromCanonicalLanguageInternal(const PLString* language) {
  if (!language) return {};
  const int32_t script = ScriptCodeForLanguage(language);
  switch (script) {
    case USCRIPT_ESTRANGELO_SYRIAC:
      // The three Syriac styles share one script and differ by language system alone, so the
      // language's own tag is not looked up.
      return {USCRIPT_SYRIAC, Tag("SYRE")};
    case USCRIPT_WESTERN_SYRIAC:
      return {USCRIPT_SYRIAC, Tag("SYRJ")};
    case USCRIPT_EASTERN_SYRIAC:
      return {USCRIPT_SYRIAC, Tag("SYRN")};
    case USCRIPT_COMMON:
    case USCRIPT_INVALID_CODE:  // ICU doesn't know it, so that of the text counts
      return {USCRIPT_INVALID_CODE, LangSysForLanguage(language)};
    default:
      return {script, LangSysForLanguage(language)};
  }
}

ScriptAndLangSys ScriptAndLangSysFromCanonicalLanguage(const PLString* language) {
  if (!language || language->length() == 0) return {};
  struct Last {
    std::mutex lock;
    TPLRef<PLString> language;  // kept, so that no other string can come to stand at its address
    ScriptAndLangSys answer;
  };
  static Last& last = *new Last;
  {
    std::lock_guard guard(last.lock);
    if (last.language == language) return last.answer;
  }
  // Worked out without the lock, so a slow search holds up no other thread. Two threads may do the
  // same work; the last to finish is remembered.
  const ScriptAndLangSys answer = ScriptAndLangSysFromCanonicalLanguageInternal(language);
  // A mutable string could change its text and keep its address, and would then be given the
  // answer for the old text.
  if (!language->isMutable()) {
    std::lock_guard guard(last.lock);
    last.language.Retain(language);
    last.answer = answer;
  }
  return answer;
}

ScriptAndLangSys ScriptAndLangSysForPreferredLanguage() {
  static auto& preferred = *new TLocaleValue<ScriptAndLangSys>;
  return preferred.Get([](ScriptAndLangSys& pair) {
    pair = ScriptAndLangSysFromCanonicalLanguageInternal(CopyPreferredLanguage());
  });
}

uint32_t LangSysTagForScriptFromPreferredLanguages(int32_t script) {
  return PreferredPairs().Use(UpdatePreferredPairs, [&](const LanguagePairs& pairs) {
    const auto last =
        std::find_if(pairs.rbegin(), pairs.rend(), [&](auto& pair) { return pair.script == script; });
    return last != pairs.rend() ? last->langSys : 0;
  });
}

bool IsAnyLangSysTagInPreferredLanguages(std::span<const uint32_t> tags) {
  return PreferredPairs().Use(UpdatePreferredPairs, [&](const LanguagePairs& pairs) {
    return std::ranges::any_of(pairs, [&](const ScriptAndLangSys& pair) {
      // A pair with 0 has no language system and must not match a 0 among the tags.
      return pair.langSys && std::ranges::find(tags, pair.langSys) != tags.end();
    });
  });
}

uint32_t FallbackForLangSysTag(uint32_t tag) {
  // Chinese language systems differ in their forms, not in breadth; only Macao's are Hong Kong's.
  if (IsChinese(tag)) return tag == Tag("ZHTM") ? Tag("ZHH ") : 0;
  // Several languages may use the same tag with different successors; the first entry in the
  // table's order counts.
  const auto* fallback = std::ranges::find(kFallbacks, tag, &Fallback::tag);
  return fallback != kFallbacks.end() ? fallback->next : 0;
}

// The other direction of FallbackForLangSysTag. It lists each entry that leads to the tag, even
// one that the forward search passes over for an earlier entry.
std::vector<uint32_t> LangSysTagsWithFallback(uint32_t tag) {
  if (IsChinese(tag))
    return tag == Tag("ZHH ") ? std::vector<uint32_t>{Tag("ZHTM")} : std::vector<uint32_t>();
  std::vector<uint32_t> tags;
  for (const Fallback& fallback : kFallbacks) {
    if (fallback.next == tag) tags.push_back(fallback.tag);
  }
  return tags;
}

TPLRef<PLArray> LanguagesWithLangSysTag(uint32_t tag) {
  std::vector<TPLRef<PLString>> languages;
  for (const LanguageToLangSys& row : kLanguageToLangSysMappings) {
    if (row.langSys == tag) languages.push_back(StringFromCode(row.language));
  }
  if (languages.empty()) {
    // Without a row, the tag is read as a code in capitals, as TagByUppercasing makes them: "XYZ "
    // gives "xyz". Those end in a space, so a tag with a fourth letter gives null.
    if ((tag & 0xFF) != ' ') return nullptr;
    languages.push_back(PLStringLowercase(StringFromCode(tag), nullptr));
  }
  return PLArray::Make(languages);
}
