/*
 * Tries the locale functions: making identifiers canonical, taking them apart, matching an app's
 * localizations to the user's preferences, and finding those preferences. Preferred languages come
 * from the environment until the program sets its own, and a null list gives the choice back to
 * the environment. Both the environment variables and the chosen list belong to the process, so
 * the tests that touch them set up or clear what the next steps rely on.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLNotificationCenter.h"
#include "platform/plinth/PLText.h"

namespace {

// Writes a null string as "(null)", so that the tables can tell it from an empty one.
std::string Text(const TPLRef<PLString>& string) { return string ? string->utf8() : "(null)"; }
std::string Joined(const TPLRef<PLArray>& strings) { return PLStringJoin(strings, u" ")->utf8(); }
TPLRef<PLArray> List(const char* text) { return PLStringSplit(PLString::MakeASCII(text), u" "); }

TEST(Locale, MakesCanonicalLanguageIdentifiers) {
  // Separators and letter case are made uniform, long or retired codes give way to the current
  // short ones, and an encoding after a dot is dropped: "fr_CA.UTF-8" becomes "fr-CA". A region is
  // kept as given, so "zh-TW" gains no script. Text without a usable language gives null.
  const char* const cases[][2] = {
      {"zh_hant", "zh-Hant"},
      {"eng", "en"},
      {"iw", "he"},
      {"tur", "tr"},
      {"zh-Hans", "zh-Hans"},
      {"zh-TW", "zh-TW"},
      {"my-Qaag", "my-Qaag"},
      {"und", "und"},
      {"und-Arab", "und-Arab"},
      {"fr_CA.UTF-8", "fr-CA"},
      {"cmn_TW", "zh-TW"},
      {"npi", "ne"},
      {"arb", "ar"},
      {"pes", "fa"},
      {"nb", "nb"},
      {"", "(null)"},
      {"!!!", "(null)"},
      {"1", "(null)"},
  };
  for (const auto& [given, canonical] : cases) {
    EXPECT_EQ(Text(PLLocaleCreateCanonicalLanguageIdentifierFromString(PLString::MakeASCII(given))),
              canonical)
        << given;
  }
  // Overlong text, characters outside ASCII and null must each give null.
  const std::u16string tooLong(100000, u'a');
  EXPECT_FALSE(PLLocaleCreateCanonicalLanguageIdentifierFromString(PLString::Borrow(tooLong)));
  EXPECT_FALSE(PLLocaleCreateCanonicalLanguageIdentifierFromString(PLSTR("\u65E5\u672C")));
  EXPECT_FALSE(PLLocaleCreateCanonicalLanguageIdentifierFromString(nullptr));
}

TEST(Locale, TakesIdentifiersApartAndPutsThemTogether) {
  // The last column is put together from the parts and not from the identifier. A variant without
  // a country keeps the country's empty place, hence the two underscores in "en__FONIPA". Without
  // a single part the result is an empty string, not null.
  const struct {
    const char *identifier, *language, *script, *country, *variant, *together;
  } cases[] = {
      {"zh-Hant-TW", "zh", "Hant", "TW", "(null)", "zh_Hant_TW"},
      {"en-fonipa", "en", "(null)", "(null)", "FONIPA", "en__FONIPA"},
      {"und-Arab", "und", "Arab", "(null)", "(null)", "und_Arab"},
      {"ks-Aran", "ks", "Aran", "(null)", "(null)", "ks_Aran"},
      {"!", "(null)", "(null)", "(null)", "(null)", ""},
  };
  for (const auto& c : cases) {
    const auto parts = PLLocaleCreateComponentsFromLocaleIdentifier(PLString::MakeASCII(c.identifier));
    EXPECT_EQ(Text(parts.language), c.language) << c.identifier;
    EXPECT_EQ(Text(parts.script), c.script) << c.identifier;
    EXPECT_EQ(Text(parts.country), c.country) << c.identifier;
    EXPECT_EQ(Text(parts.variant), c.variant) << c.identifier;
    EXPECT_EQ(Text(PLLocaleCreateLocaleIdentifierFromComponents(parts)), c.together) << c.identifier;
  }
}

TEST(Locale, ChoosesLocalizationsForPreferences) {
  const char* const composition = "zxx ja zh-Hans zh-Hant yue-Hant yue-Hans wuu-Hans wuu-Hant";
  const char* const regions = "zh-Hans zh-Hant zh-HK zh-MO";
  // The answer uses the names of the available list, in the order of the preferences, and names
  // each once: "zh-TW" and "zh-HK" both lead to "zh-Hant" in the first list. Where regions are on
  // offer they win over the bare script, so "zh-Hant-MO" gets "zh-MO" while "zh-SG" falls to
  // "zh-Hans". A preference without a match adds nothing.
  const struct {
    const char *available, *preferences, *chosen;
  } cases[] = {
      {composition, "en", ""},
      {composition, "yue-Hans en ja-JP", "yue-Hans ja"},
      {composition, "zh-TW zh-HK", "zh-Hant"},
      {"zxx zh-Hans zh-Hant", "zh", "zh-Hans"},
      {regions, "en-US zh-HK", "zh-HK"},
      {regions, "zh-Hant-MO zh-SG", "zh-MO zh-Hans"},
      {"en fr pt-BR", "fr-CA en-GB pt-PT de", "fr en pt-BR"},
      {"en", "", ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Joined(PLBundleCopyLocalizationsForPreferences(List(c.available), List(c.preferences))),
              c.chosen)
        << c.preferences;
  }
  // Entries that are not strings are passed over, and null lists count as empty ones.
  EXPECT_EQ(
      PLBundleCopyLocalizationsForPreferences(PLArray::Make({kPLNull}), PLArray::Make({kPLNull}))->count(),
      0);
  EXPECT_EQ(PLBundleCopyLocalizationsForPreferences(nullptr, nullptr)->count(), 0);
}

TEST(Locale, ReadsTheLocaleForMessagesAsTheCLibraryDoes) {
  const char* const names[] = {"LANG", "LC_MESSAGES", "LC_ALL"};
  const char* const languages[] = {"de", "ja", "ko"};
  // The names run from the weakest variable to the strongest. Earlier ones stay set, so each round
  // also shows that the new one overrides them: with LANG at "de" and LC_MESSAGES at "ja", the
  // answer is "ja".
  for (int i = 0; i < 3; ++i) {
    setenv(names[i], languages[i], 1);
    PLLocaleReadEnvironment();
    EXPECT_EQ(Joined(PLLocaleCopyPreferredLanguages()), languages[i]) << names[i];
  }
  // From here on the program has chosen for itself, and reading the environment again must not
  // undo that.
  PLLocaleSetPreferredLanguages(List("fr"));
  PLLocaleReadEnvironment();
  EXPECT_EQ(Joined(PLLocaleCopyPreferredLanguages()), "fr") << "the program's own choice";
  // Both would outrank LANG, which the next test sets and depends on.
  unsetenv("LC_ALL");
  unsetenv("LC_MESSAGES");
}

TEST(Locale, FollowsTheUsersLanguages) {
  // The list is split at colons; its empty entry and "C" are skipped, and "@latin" turns into the
  // script Latn. The locale of LANG follows as the last language, without its encoding, which
  // makes three in all.
  setenv("LANGUAGE", "sr_RS@latin::de:C", 1);
  setenv("LANG", "de_AT.UTF-8", 1);
  PLLocaleSetPreferredLanguages(nullptr);  // other tests of this process may have asked before
  EXPECT_EQ(Joined(PLLocaleCopyPreferredLanguages()), "sr-Latn-RS de de-AT");

  int told = 0;
  PLNotificationCenterAddObserver(
      &told,
      [](void* observer, const PLString*, PLTypeRef, const PLDictionary*) { ++*static_cast<int*>(observer); },
      kPLLocaleCurrentLocaleDidChangeNotification, nullptr);
  PLLocaleSetPreferredLanguages(List("zh-Hans-CN en"));
  // The observer counts one notice for one change of the list.
  EXPECT_EQ(told, 1);
  EXPECT_EQ(Joined(PLLocaleCopyPreferredLanguages()), "zh-Hans-CN en");
  // The first language names a country here. Plain "fr" below names none, so the country then
  // comes from the environment, where LANG says "de_AT".
  EXPECT_EQ(Text(PLLocaleCopyCurrentCountryCode()), "CN");
  PLLocaleSetPreferredLanguages(List("fr"));
  EXPECT_EQ(Text(PLLocaleCopyCurrentCountryCode()), "AT");
  PLLocaleSetPreferredLanguages(nullptr);
  // Null brings back the three languages of the environment.
  EXPECT_EQ(PLLocaleCopyPreferredLanguages()->count(), 3);
  // The observer is a local variable, so it must be gone from the center before the test returns.
  PLNotificationCenterRemoveObserver(&told, nullptr);
}

TEST(Locale, KnowsNumberingSystemsAndOldCodes) {
  // A code of -1 means that there is none. The code belongs to the whole identifier and not to the
  // language alone: "nl-BE" has one, "nl" does not. Numbers follow the language even when the
  // script is a private one, as in "my-Qaag", and an unknown language has no numbering system.
  const struct {
    const char *identifier, *numbers;
    int code;
  } cases[] = {{"ar-EG", "arab", -1},    {"my", "mymr", -1}, {"my-Qaag", "mymr", -1}, {"en-US", "latn", -1},
               {"nl-BE", "latn", 34},    {"nl", "latn", -1}, {"hr-HR", "latn", 18},   {"xx", "(null)", -1},
               {"ga-Latg", "latn", 146}, {"", "(null)", -1}};
  for (const auto& c : cases) {
    const auto identifier = PLString::MakeASCII(c.identifier);
    EXPECT_EQ(Text(PLLocaleCopyNumberingSystemForLocaleIdentifier(identifier)), c.numbers) << c.identifier;
    EXPECT_EQ(PLLocaleGetLanguageRegionEncodingForLocaleIdentifier(identifier), c.code) << c.identifier;
  }
}

}  // namespace
