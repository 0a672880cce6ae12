/*
 * Checks what is derived from locale data: which languages a character set covers, whether device
 * or locale are Chinese, which digits the user gets, and how tall the scripts of a list of
 * languages are. Tall scripts are sorted into numbered groups, where a higher number wins and 0
 * means none. The answers come partly from arguments and partly from shared preferences and
 * preferred languages, which the tests set just before asking.
 */
#include <gtest/gtest.h>
#include <quillet/QLLanguage.h>

#include "core/locale/LocaleData.h"
#include "core/locale/TallScripts.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"
#include "support/Objects.h"

namespace {

TEST(LocaleData, CharactersCoverLanguages) {
  const auto latin = PLCharacterSet::MakePattern(u"[:script=Latin:]");
  TLocaleManager manager;
  EXPECT_TRUE(manager->CharacterSetCoversLanguage(latin, String("en")));
  EXPECT_FALSE(manager->CharacterSetCoversLanguage(latin, String("ru")));
  EXPECT_FALSE(manager->CharacterSetCoversLanguage(latin, String("tlh")));  // nothing is known of its letters
  EXPECT_EQ(manager->CopyExamplarSetForLanguage(nullptr), nullptr);

  PLMutableSet tried;
  // The given "xx" stays in front although nothing shows that Latin covers it; the covered
  // languages are added behind it.
  const auto covered = manager->CopyLanguagesFromCharacterSet(latin, Strings({"xx"}), &tried);
  EXPECT_TRUE(PLEqual(covered->at(0), String("xx")));
  EXPECT_TRUE(covered->contains(String("vi")));
  EXPECT_FALSE(covered->contains(String("zh-Hans")));
  // The first call noted in tried which languages it had examined, so the second finds nothing
  // left to examine and returns only what it was given. A caller who wants a full answer has to
  // pass an empty set.
  EXPECT_TRUE(
      PLEqual(manager->CopyLanguagesFromCharacterSet(latin, Strings({"xx"}), &tried), Strings({"xx"})));
}

TEST(LocaleData, ChinaIsWhereTheDeviceWasSetUp) {
  EXPECT_FALSE(IsChinaDevice());
  PLPreferencesSetValue(PLSTR("Country"), PLSTR("CN"));
  EXPECT_TRUE(IsChinaDevice());
  // The device is judged by the Country preference and the locale separately, so one can be
  // Chinese without the other.
  EXPECT_FALSE(CurrentLocaleIsChina());
}

TEST(LocaleData, NumberingFollowsTheUser) {
  PLLocaleSetPreferredLanguages(Strings({"ar-EG"}));
  EXPECT_EQ(CopyPreferredNumberingSystem()->utf8(), "arab");
  PLLocaleSetPreferredLanguages(Strings({"en"}));
  EXPECT_EQ(CopyPreferredNumberingSystem()->utf8(), "latn");
}

TEST(TallScripts, LanguagesOfTallScripts) {
  for (const char* language : {"th", "vi", "ar", "ur-Aran", "my"})
    EXPECT_TRUE(QLIsExuberatedLanguage(String(language)));
  // The empty string and text that is no identifier simply count as not tall.
  for (const char* language : {"en", "ru", "ja", "", "not a language"})
    EXPECT_FALSE(QLIsExuberatedLanguage(String(language)));
  EXPECT_FALSE(QLIsExuberatedLanguage(nullptr));
}

TEST(TallScripts, TheTallestOfAListCounts) {
  // With isUrduApart, the order of Arabic and Urdu matters: {"ar", "ur-Aran"} stays at group 2
  // with ar, and the reverse order gives 4. Without it, ur-Aran reaches 4 from second place too.
  // For {"ur", "th"}, prefersUrdu is true even though Thai is the language returned.
  const struct {
    std::initializer_list<const char*> languages;
    bool isUrduApart;
    uint32_t group;
    const char* language;
    bool prefersUrdu;
  } cases[] = {
      {{"km", "my"}, true, 4, "km", false},  // the earlier of equals
      {{"en", "th", "hi"}, false, 3, "th", false},   {{"ar", "ur-Aran"}, true, 2, "ar", false},
      {{"ur-Aran", "ar"}, true, 4, "ur-Aran", true}, {{"ar", "ur-Aran"}, false, 4, "ur-Aran", false},
      {{"ur", "th"}, true, 3, "th", true},
  };
  for (const auto& c : cases) {
    const auto tallest = _LargestExuberatedGroupForLanguages(Strings(c.languages), c.isUrduApart);
    EXPECT_EQ(tallest.group, c.group);
    EXPECT_EQ(tallest.language->utf8(), c.language);
    EXPECT_EQ(tallest.prefersUrdu, c.prefersUrdu) << c.language;
  }
  // Without a tall language, the language is null. The loop above dereferences it, so each of its
  // rows needs at least one tall language.
  EXPECT_EQ(_LargestExuberatedGroupForLanguages(Strings({"en", "ru"}), true).language, nullptr);
  EXPECT_EQ(_LargestExuberatedGroupForLanguages(nullptr, true).group, 0u);
}

TEST(TallScripts, TheUsersLanguagesAreFollowed) {
  PLLocaleSetPreferredLanguages(Strings({"en"}));
  EXPECT_EQ(_ExuberatedGroupForPreferredLanguages().group, 0u);
  PLLocaleSetPreferredLanguages(Strings({"en", "th"}));
  EXPECT_EQ(_ExuberatedGroupForPreferredLanguages().group, 3u);
  EXPECT_EQ(_ExuberatedGroupForPreferredLanguages().language->utf8(), "th");
}

TEST(TallScripts, ASettingMakesEveryLocaleTall) {
  // The value names the language whose group is used: my gives 4 even though English has no group.
  PLPreferencesSetValue(PLSTR("KXTallLocalizedStrings"), PLSTR("my"));
  PLLocaleSetPreferredLanguages(Strings({"en"}));
  EXPECT_TRUE(CurrentLocaleIsExuberated());
  EXPECT_EQ(ExuberatedGroupForTallPseudolanguageIfEnabled(), 4u);
}

}  // namespace
