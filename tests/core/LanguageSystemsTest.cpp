/*
 * Checks how languages, ICU script codes and four-character layout tags map to each other, how one
 * tag falls back to another, and how the user's preferred languages pick a tag for a script. Most
 * tests run a table of inputs and expected results through a loop, so a new case is a new row. The
 * functions about preferred languages read a shared list that PLLocaleSetPreferredLanguages
 * replaces, so that call has to come before the checks that depend on it.
 */
#include <gmock/gmock.h>

#include <map>
#include <set>

#include "core/locale/LanguageSystems.h"
#include "platform/facereader/TableView.h"
#include "platform/plinth/PLLocale.h"
#include "support/Objects.h"

namespace {

using testing::ElementsAre;

TEST(LanguageSystems, LanguagesHaveAScriptAndATag) {
  const struct {
    const char* language;
    int32_t script;
    // Tags are four characters long, so shorter names are padded with a space, as in "ENG ". A
    // language that isn't known gets 0 here and USCRIPT_INVALID_CODE as its script.
    uint32_t langSys;
  } cases[] = {
      {"en", USCRIPT_LATIN, Tag("ENG ")},        {"ar", USCRIPT_ARABIC, Tag("ARA ")},
      {"arz", USCRIPT_ARABIC, Tag("ARA ")},  // Egyptian Arabic, by its macrolanguage
      {"zh-Hans", USCRIPT_HAN, Tag("ZHS ")},     {"zh-Hant", USCRIPT_HAN, Tag("ZHT ")},
      {"zh-HK", USCRIPT_HAN, Tag("ZHH ")},       {"zh-Hant-MO", USCRIPT_HAN, Tag("ZHTM")},
      {"yue", USCRIPT_HAN, Tag("ZHH ")},         {"ja", USCRIPT_KATAKANA, Tag("JAN ")},
      {"mnw", USCRIPT_MYANMAR, Tag("MON ")},     {"mnw-TH", USCRIPT_MYANMAR, Tag("MONT")},
      {"mn", USCRIPT_CYRILLIC, Tag("MNG ")},     {"und-fonipa", USCRIPT_LATIN, Tag("IPPH")},
      {"en-fonipa", USCRIPT_LATIN, Tag("ENG ")}, {"syr-Syrj", USCRIPT_SYRIAC, Tag("SYRJ")},
      {"yi", USCRIPT_HEBREW, Tag("JII ")},       {"grc", USCRIPT_GREEK, Tag("PGR ")},
      {"el", USCRIPT_GREEK, Tag("ELL ")},        {"hr-BA", USCRIPT_LATIN, Tag("HRV ")},
      {"bs", USCRIPT_LATIN, Tag("BOS ")},        {"hy", USCRIPT_ARMENIAN, Tag("HYE ")},
      {"nl-BE", USCRIPT_LATIN, Tag("FLE ")},     {"nl", USCRIPT_LATIN, Tag("NLD ")},
      {"iwr", USCRIPT_INVALID_CODE, 0},          {"", USCRIPT_INVALID_CODE, 0},
  };
  for (const auto& c : cases) {
    const ScriptAndLangSys expected{c.script, c.langSys};
    EXPECT_EQ(ScriptAndLangSysFromCanonicalLanguage(String(c.language)), expected) << c.language;
  }
  EXPECT_EQ(ScriptAndLangSysFromCanonicalLanguage(nullptr), ScriptAndLangSys());
  EXPECT_EQ(ScriptAndLangSysFromCanonicalLanguage(String("ksw")).langSys, Tag("KSW "))
      << "S'gaw Karen, whose script ICU doesn't know";
}

TEST(LanguageSystems, TheTableIsWhole) {
  // The included file holds only rows, which become the contents of this array. A row that isn't a
  // pair of texts would stop this test from compiling.
  static constexpr struct {
    std::string_view language, langSys;
  } kRows[] = {
#include "core/locale/LanguageSystems.inc"
  };
  // Sets drop duplicates. 800 rows with 711 different languages mean that some languages have
  // several rows, and 362 tags that many languages share one. A change to the table has to change
  // these counts with it.
  std::set<std::string_view> languages, tags;
  for (const auto& row : kRows) {
    languages.insert(row.language);
    tags.insert(row.langSys);
  }
  EXPECT_EQ(std::size(kRows), 800u);
  EXPECT_EQ(languages.size(), 711u);
  EXPECT_EQ(tags.size(), 362u);
}

TEST(LanguageSystems, BroaderOnesStandInForNarrowOnes) {
  // Each key is a tag and each value the broader tag that replaces it, with 0 where there is none.
  // The tag 0 also leads to 0.
  const std::map<uint32_t, uint32_t> fallbacks = {
      {Tag("ZHTM"), Tag("ZHH ")}, {Tag("ZHS "), 0}, {Tag("ZHH "), 0}, {Tag("SLA "), Tag("ATH ")},
      {Tag("TMH "), Tag("BBR ")}, {Tag("ATH "), 0}, {Tag("ENG "), 0}, {0, 0},
  };
  for (const auto& [tag, fallback] : fallbacks) EXPECT_EQ(FallbackForLangSysTag(tag), fallback) << tag;

  // This is the opposite direction: ZHTM falls back to ZHH, so asking for ZHH yields ZHTM.
  // ElementsAre also compares the order, which matters for the two tags of AKA.
  EXPECT_THAT(LangSysTagsWithFallback(Tag("ZHH ")), ElementsAre(Tag("ZHTM")));
  EXPECT_THAT(LangSysTagsWithFallback(Tag("ZHS ")), ElementsAre());
  EXPECT_THAT(LangSysTagsWithFallback(Tag("AKA ")), ElementsAre(Tag("FAT "), Tag("TWI ")));
}

TEST(LanguageSystems, TagsNameTheirLanguages) {
  const auto karen = LanguagesWithLangSysTag(Tag("KRN "));
  EXPECT_TRUE(
      PLEqual(karen, Strings({"blk", "bwe", "eky", "ghk", "jkm", "jkp", "kar", "kjp", "kjt", "ksw", "kvl",
                              "kvq", "kvt", "kvu", "kvy", "kxf", "kxk", "kyu", "pdu", "pwo", "pww", "wea"})));
  EXPECT_TRUE(PLEqual(LanguagesWithLangSysTag(Tag("ABC ")), Strings({"abc"})));
  // A tag without languages gives null, not an empty array.
  EXPECT_EQ(LanguagesWithLangSysTag(Tag("ABCD")), nullptr);
}

TEST(LanguageSystems, ThePreferredLanguagesDecideForTheirScripts) {
  PLLocaleSetPreferredLanguages(Strings({"en", "tr", "ru"}));
  // Only the first language counts here, so the result is English, although the next check prefers
  // Turkish among the Latin ones.
  EXPECT_EQ(ScriptAndLangSysForPreferredLanguage().langSys, Tag("ENG "));
  EXPECT_EQ(LangSysTagForScriptFromPreferredLanguages(USCRIPT_LATIN), Tag("TRK "));  // the last one
  EXPECT_EQ(LangSysTagForScriptFromPreferredLanguages(USCRIPT_CYRILLIC), Tag("RUS "));
  // None of the three languages is written in Arabic, and 0 says so.
  EXPECT_EQ(LangSysTagForScriptFromPreferredLanguages(USCRIPT_ARABIC), 0u);
  EXPECT_TRUE(IsAnyLangSysTagInPreferredLanguages({{Tag("SRB "), Tag("RUS ")}}));
  // A 0 fills an unused place in the pair and must not match anything.
  EXPECT_FALSE(IsAnyLangSysTagInPreferredLanguages({{Tag("SRB "), 0}}));

  PLLocaleSetPreferredLanguages(Strings({"sr"}));
  EXPECT_EQ(ScriptAndLangSysForPreferredLanguage().langSys, Tag("SRB "));
  // Serbian has a language system but doesn't count for Latin here, so the script asked for gets
  // 0.
  EXPECT_EQ(LangSysTagForScriptFromPreferredLanguages(USCRIPT_LATIN), 0u);
  EXPECT_TRUE(IsAnyLangSysTagInPreferredLanguages({{Tag("SRB "), Tag("RUS ")}}));
}

TEST(Scripts, CodesAndTagsLeadToEachOther) {
  const struct {
    int32_t script;
    uint32_t tag;
    // The way back isn't always the way there. Hiragana becomes "kana", which leads to the code
    // for both Japanese syllabaries, and DFLT leads to -1 because it names no single script.
    int32_t back;
  } cases[] = {
      {USCRIPT_LATIN, Tag("latn"), USCRIPT_LATIN},
      {USCRIPT_HIRAGANA, Tag("kana"), USCRIPT_KATAKANA_OR_HIRAGANA},
      {USCRIPT_COMMON, Tag("DFLT"), -1},
      {-1, 0, -1},
      {USCRIPT_NKO, Tag("nko "), USCRIPT_NKO},
      {USCRIPT_EASTERN_SYRIAC, Tag("syrc"), USCRIPT_SYRIAC},
      {202, Tag("gukh"), 202},  // newer than ICU
      {kScriptMusicalSymbols, Tag("musc"), kScriptMusicalSymbols},
      {9999, Tag("DFLT"), -1},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(ScriptTagForScriptCode(c.script), c.tag) << c.script;
    EXPECT_EQ(ScriptCodeForScriptTag(c.tag), c.back) << c.script;
  }
  EXPECT_EQ(ScriptCodeForScriptTag(Tag("none")), -1);
}

TEST(Scripts, CharactersBelongToScripts) {
  // Digits and combining marks belong to no script of their own and give 0, as do the noncharacter
  // 0xFFFF and 0x110000, which lies just past the last code point.
  const std::map<char32_t, int32_t> scripts = {
      {U'a', USCRIPT_LATIN},
      {U'ひ', USCRIPT_KATAKANA_OR_HIRAGANA},
      {U'1', 0},
      {U'\u0301', 0},
      {0x1D11E, 210},
      {0x1D000, 209},
      {0x1D167, 210},
      {0xFFFF, 0},
      {0x110000, 0},
      {0x1D200, USCRIPT_GREEK},
  };
  for (const auto& [character, script] : scripts)
    EXPECT_EQ(ScriptCodeForLongCharacter(character), script) << uint32_t(character);
}

TEST(Scripts, HaveRanges) {
  std::vector<PLRange> ranges;
  const auto collect = [&](uint32_t tag, PLRange range) {
    EXPECT_EQ(tag, Tag("syrc"));
    ranges.push_back(range);
  };
  EnumeratePatternScriptRanges(u"[:block=Syriac:]", Tag("syrc"), collect);
  // ICU doesn't know this script, so the callback must not run. The single range below comes from
  // the first call alone: it starts at 0x700 and is 0x50 long, thus ending at 0x74F.
  EnumeratePatternScriptRanges(u"[:script=Nowhere:]", Tag("syrc"), collect);
  EXPECT_THAT(ranges, ElementsAre(PLRange{0x700, 0x50}));
}

}  // namespace
