/*
 * Checks how language identifiers are reduced to the form that a use such as fonts or localized
 * names needs, how lists of languages are ordered, and how translated texts and number formats are
 * produced. Many of the functions read the shared list of preferred languages, so the tests that
 * depend on it set it first. Normalized identifiers are remembered, and a changed script
 * preference takes effect only once the preferred languages are set again.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "core/locale/Languages.h"
#include "core/locale/LocalizedStrings.h"
#include "platform/plinth/PLBundle.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/system/Folders.h"
#include "support/Objects.h"

namespace {

using Usage = LanguageIdentifierNormalizationUsage;
using testing::ElementsAre;

// The list must not be null and must hold only strings, since neither is checked here. Plain
// std::string copies let gmock compare the list in order and print it when a check fails.
std::vector<std::string> Read(const PLArray* list) {
  std::vector<std::string> texts;
  for (PLTypeRef text : *list) texts.push_back(PLCast<PLString>(text)->utf8());
  return texts;
}

// This can't be used for a null identifier, because the result would be null too and is
// dereferenced. That case is checked on its own below.
std::string Normalized(const char* identifier, Usage usage) {
  return LanguageIdentifierByNormalizing(String(identifier), usage)->utf8();
}

TEST(Languages, IdentifiersGetTheFormThatTheirUseNeeds) {
  // With English preferred, plain "zh" becomes zh-Hans for fonts. A user with a Chinese of their
  // own would get that one instead, as the next test shows.
  PLLocaleSetPreferredLanguages(Strings({"en"}));
  const struct {
    const char* identifier;
    // There is one expected result for each use. zh-Hant-HK keeps its region for fonts, names and
    // language systems but becomes zh-Hant for collections, while yue-HK already loses its region
    // for names.
    const char *fonts, *names, *collections, *chineseLangSys;
  } cases[] = {
      {"en", "en", "en", "en", "en"},
      {"fr-BE", "fr", "fr", "fr", "fr"},
      {"fr-CA", "fr", "fr-CA", "fr-CA", "fr-CA"},  // translations of its own
      {"sr-Latn-RS", "sr", "sr-Latn", "sr-Latn", "sr-Latn"},
      {"zh", "zh-Hans", "zh-Hans", "zh-Hans", "zh-Hans"},
      {"zh-Hant", "zh-Hant", "zh-Hant", "zh-Hant", "zh-Hant"},
      {"zh-Hant-HK", "zh-HK", "zh-HK", "zh-Hant", "zh-HK"},
      {"zh-HK", "zh-HK", "zh-HK", "zh-Hant", "zh-HK"},
      {"yue-HK", "zh-HK", "zh-Hant", "zh-Hant", "zh-HK"},
      {"yue-MO", "zh-MO", "zh-Hant", "zh-Hant", "zh-MO"},
      {"yue-CN", "zh-Hans", "zh-Hans", "zh-Hans", "zh-Hans"},
      {"yue-Hans", "zh-Hans", "zh-Hans", "zh-Hans", "zh-Hans"},
      {"wuu", "zh-Hans", "zh-Hans", "zh-Hans", "zh-Hans"},
      {"wuu-Hant-MO", "zh-MO", "zh-Hant", "zh-Hant", "zh-MO"},
      {"ur", "ar", "ur", "ur",
       "ur"},  // upright, like Arabic, unless the identifier asks for the slanted script
      {"ur-Aran", "ur", "ur-Aran", "ur-Aran", "ur-Aran"},
      {"ks-Aran", "ur", "ks-Aran", "ks-Aran", "ks-Aran"},
      {"my", "my", "my", "my", "my"},
      {"my-Qaag", "my-Qaag", "my-Qaag", "my-Qaag", "my-Qaag"},
      {"cmn-Hant-TW", "zh-Hant", "zh-Hant", "zh-Hant", "zh-Hant"},
      {"ZH-TW", "zh-Hant", "zh-Hant", "zh-Hant", "zh-Hant"},
      {"und-Hant", "zh-Hant", "zh-Hant", "zh-Hant", "zh-Hant"},
      {"pes", "ar", "fa", "fa", "fa"},
      {"und-Thai", "th", "th-Thai", "th-Thai", "th-Thai"},
      {"", "", "", "", ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Normalized(c.identifier, Usage::Fonts), c.fonts) << c.identifier;
    EXPECT_EQ(Normalized(c.identifier, Usage::LocalizedNames), c.names) << c.identifier;
    EXPECT_EQ(Normalized(c.identifier, Usage::Collections), c.collections) << c.identifier;
    EXPECT_EQ(Normalized(c.identifier, Usage::ChineseLangSys), c.chineseLangSys) << c.identifier;
  }
  // Null gives null, whereas the empty identifier in the table gives an empty string.
  EXPECT_EQ(LanguageIdentifierByNormalizing(nullptr, Usage::Fonts), nullptr);
}

TEST(Languages, AnswersAreKeptUntilTheLocaleChanges) {
  const auto chinese = String("zh"), kashmiri = String("ks-Aran");
  PLLocaleSetPreferredLanguages(Strings({"en"}));
  const auto first = LanguageIdentifierByNormalizing(kashmiri, Usage::Fonts);
  EXPECT_EQ(first->utf8(), "ur");
  EXPECT_EQ(CopyPreferredLanguage()->utf8(), "en");

  PLPreferencesSetValue(PLSTR("KestrelScriptPreference_ks_Arab"), kPLBooleanTrue);
  PLPreferencesSetValue(PLSTR("KestrelScriptPreference_my_Qaag"), kPLBooleanTrue);
  // The two preferences set above don't show yet: the answer is still the remembered "ur".
  EXPECT_EQ(LanguageIdentifierByNormalizing(String("ks-Aran"), Usage::Fonts), first);

  // Setting the languages drops the remembered answers, and only now do the preferences count:
  // ks-Aran turns from "ur" into "ar", and my into my-Qaag.
  PLLocaleSetPreferredLanguages(Strings({"zh-Hant-HK", "en"}));
  EXPECT_EQ(LanguageIdentifierByNormalizing(kashmiri, Usage::Fonts)->utf8(), "ar");
  EXPECT_EQ(Normalized("my", Usage::Fonts), "my-Qaag");
  EXPECT_EQ(Normalized("zh", Usage::Fonts), "zh-HK");  // the user's own Chinese
  // Only the use for fonts follows the user's Chinese here, so names still get zh-Hans.
  EXPECT_EQ(Normalized("zh", Usage::LocalizedNames), "zh-Hans");
  EXPECT_EQ(CopyPreferredLanguage()->utf8(), "zh-Hant-HK");
  EXPECT_EQ(CopyPreferredLanguageCode()->utf8(), "zh");

  PLLocaleSetPreferredLanguages(Strings({}));
  // The empty list leaves the previous answer in place, so this check relies on zh-Hant-HK having
  // been set and read above.
  EXPECT_EQ(CopyPreferredLanguage()->utf8(), "zh-Hant-HK");  // better than none
}

TEST(Languages, ListsAreLedByTheLanguagesGiven) {
  PLLocaleSetPreferredLanguages(Strings({"en"}));
  // The given language moves to the front and isn't repeated further down. The preferred "en" adds
  // nothing, since the list has no entry for it.
  EXPECT_THAT(Read(CreateOrderedLanguages(Strings({"ja"}))),
              ElementsAre("ja", "zh-Hans", "zh-Hant", "zh-HK", "zh-MO", "ko", "ar", "ur", "my", "my-Qaag"));
  PLLocaleSetPreferredLanguages(Strings({"ko-KR", "ja-JP"}));
  // After the given languages come the preferred ones in their short form: ko-KR as ko, while
  // ja-JP is left out because ja is already there. The remaining languages keep their usual order.
  EXPECT_THAT(Read(CreateOrderedLanguages(Strings({"zh-HK", "ja"}))),
              ElementsAre("zh-HK", "ja", "ko", "zh-Hans", "zh-Hant", "zh-MO", "ar", "ur", "my", "my-Qaag"));
  EXPECT_EQ(Read(CreateOrderedLanguages(nullptr)).front(), "ko");
}

TEST(Languages, CanonicalIdentifiersMatchByWholeParts) {
  // Two identifiers match when they are equal or when one continues the other after a hyphen,
  // whichever comes first. "eng" starts with "en" but goes on with a letter, so it doesn't match.
  const struct {
    const char *a, *b;
    bool match;
  } cases[] = {{"zh-Hant", "zh-Hant-TW", true}, {"zh-Hant-TW", "zh", true}, {"en", "eng", false},
               {"en-GB", "en-US", false},       {"en", "en", true},         {"", "en", false}};
  for (const auto& c : cases)
    EXPECT_EQ(CanonicalLocaleIdentifiersMatch(String(c.a), String(c.b)), c.match) << c.a << c.b;
  EXPECT_FALSE(CanonicalLocaleIdentifiersMatch(nullptr, String("en")));
  // Null matches null but, as the line above shows, no text.
  EXPECT_TRUE(CanonicalLocaleIdentifiersMatch(nullptr, nullptr));
}

TEST(Languages, CompositionFollowsTheFirstLanguageThatHasRulesForIt) {
  const struct {
    // An initializer_list only refers to its elements. They live as long as this array does, so a
    // copied row must not outlive it.
    std::initializer_list<const char*> languages;
    QLCompositionLanguage composition;
  } cases[] = {
      {{"en"}, QLCompositionLanguage::Off},
      {{}, QLCompositionLanguage::Off},
      {{"yue-Hans", "ja"}, QLCompositionLanguage::SimplifiedChinese},
      {{"en", "ja"}, QLCompositionLanguage::Japanese},
      {{"zh-HK"}, QLCompositionLanguage::TraditionalChinese},
      {{"wuu"}, QLCompositionLanguage::SimplifiedChinese},
  };
  // Languages without composition rules are skipped: {"en", "ja"} gives Japanese. {"yue-Hans",
  // "ja"} stops at the first entry and gives Simplified Chinese.
  for (const auto& c : cases)
    EXPECT_EQ(CompositionLanguageWithPreferences(Strings(c.languages)), c.composition);
  EXPECT_EQ(CompositionLanguageWithPreferences(nullptr), QLCompositionLanguage::Off);
}

TEST(Languages, TheLibrarysTextsComeFromTheBundleThatIsSet) {
  const std::string folder = UserDataFolder() + "/texts";
  std::filesystem::create_directories(folder + "/de.lproj");
  const auto texts = PLDictionary::Make({{PLSTR("Bold"), PLSTR("Fett")}});
  // The test ends here if the file can't be written, because the lookups below would then fail for
  // the wrong reason.
  ASSERT_TRUE(PLPropertyListWriteFile(texts, folder + "/de.lproj/Styles.strings"));
  PLLocaleSetPreferredLanguages(Strings({"de"}));
  EXPECT_EQ(QLCopyLocalizedString(PLSTR("Bold"), PLSTR("Styles")),
            nullptr);  // the library's own is not installed

  const auto bundle = PLMake<PLBundle>(folder);
  _QLSetFrameworkBundleForLocalization(bundle);
  EXPECT_EQ(_QLGetFrameworkBundleForLocalization(), bundle);
  EXPECT_TRUE(PLEqual(QLCopyLocalizedString(PLSTR("Bold"), PLSTR("Styles")), PLSTR("Fett")));
  // A text that isn't in the table gives null and not the key itself, so the caller has to supply
  // a replacement.
  EXPECT_EQ(QLCopyLocalizedString(PLSTR("Thin"), PLSTR("Styles")), nullptr);
  _QLSetFrameworkBundleForLocalization(nullptr);
  // Setting null made the library let go of the bundle, so only the local reference is left. A
  // higher count would mean that the setter keeps one too many.
  EXPECT_EQ(PLGetRetainCount(bundle), 1);
}

TEST(Languages, TranslatedFormatsTakeOnlyTheirNumber) {
  PLLocaleSetPreferredLanguages(Strings({"de"}));
  // The number 12345 appears with the German grouping, as 12.345. Only directives for an integer
  // are filled in and %% becomes a single sign; %s, %n and directives cut off at the end are
  // copied as they stand, so no argument is read that wasn't passed.
  const struct {
    const char *format, *text;
  } cases[] = {{"%d fonts", "12.345 fonts"}, {"all %1$ld of 100%%", "all 12.345 of 100%"},
               {"%s and %n", "%s and %n"},   {"cut %", "cut %"},
               {"cut %12", "cut %12"},       {"", ""}};
  for (const auto& c : cases)
    EXPECT_EQ(CreateLocalizedStringWithFormat(String(c.format), 12345)->utf8(), c.text);
}

}  // namespace
