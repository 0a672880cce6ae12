#include <gtest/gtest.h>
#include <quillet/QLLanguage.h>

#include "core/locale/LocaleData.h"
#include "core/locale/TallScripts.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"

namespace {

TPLRef<PLString> Text(const char* text) { return PLString::MakeASCII(text); }

TPLRef<PLArray> List(std::initializer_list<const char*> texts) {
  PLMutableArray list;
  for (const char* text : texts) list.append(Text(text));
  return PLArrayImmutableCopy(&list);
}

TEST(LocaleData, CharactersCoverLanguages) {
  const auto latin = PLCharacterSet::MakePattern(u"[:script=Latin:]");
  TLocaleManager manager;
  EXPECT_TRUE(manager->CharacterSetCoversLanguage(latin, Text("en")));
  EXPECT_FALSE(manager->CharacterSetCoversLanguage(latin, Text("ru")));
  EXPECT_FALSE(manager->CharacterSetCoversLanguage(latin, Text("tlh")));  // nothing is known of its letters
  EXPECT_EQ(manager->CopyExamplarSetForLanguage(nullptr), nullptr);

  PLMutableSet tried;
  const auto covered = manager->CopyLanguagesFromCharacterSet(latin, List({"xx"}), &tried);
  EXPECT_TRUE(PLEqual(covered->at(0), Text("xx")));
  EXPECT_TRUE(covered->contains(Text("vi")));
  EXPECT_FALSE(covered->contains(Text("zh-Hans")));
  EXPECT_TRUE(PLEqual(manager->CopyLanguagesFromCharacterSet(latin, List({"xx"}), &tried), List({"xx"})));
}

TEST(LocaleData, ChinaIsWhereTheDeviceWasSetUp) {
  EXPECT_FALSE(IsChinaDevice());
  PLPreferencesSetValue(PLSTR("Country"), PLSTR("CN"));
  EXPECT_TRUE(IsChinaDevice());
  EXPECT_FALSE(CurrentLocaleIsChina());
}

TEST(LocaleData, NumberingFollowsTheUser) {
  PLLocaleSetPreferredLanguages(List({"ar-EG"}));
  EXPECT_EQ(CopyPreferredNumberingSystem()->utf8(), "arab");
  PLLocaleSetPreferredLanguages(List({"en"}));
  EXPECT_EQ(CopyPreferredNumberingSystem()->utf8(), "latn");
}

TEST(TallScripts, LanguagesOfTallScripts) {
  for (const char* language : {"th", "vi", "ar", "ur-Aran", "my"})
    EXPECT_TRUE(QLIsExuberatedLanguage(Text(language)));
  for (const char* language : {"en", "ru", "ja", "", "not a language"})
    EXPECT_FALSE(QLIsExuberatedLanguage(Text(language)));
  EXPECT_FALSE(QLIsExuberatedLanguage(nullptr));
}

TEST(TallScripts, TheTallestOfAListCounts) {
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
    const auto tallest = _LargestExuberatedGroupForLanguages(List(c.languages), c.isUrduApart);
    EXPECT_EQ(tallest.group, c.group);
    EXPECT_EQ(tallest.language->utf8(), c.language);
    EXPECT_EQ(tallest.prefersUrdu, c.prefersUrdu) << c.language;
  }
  EXPECT_EQ(_LargestExuberatedGroupForLanguages(List({"en", "ru"}), true).language, nullptr);
  EXPECT_EQ(_LargestExuberatedGroupForLanguages(nullptr, true).group, 0u);
}

TEST(TallScripts, TheUsersLanguagesAreFollowed) {
  PLLocaleSetPreferredLanguages(List({"en"}));
  EXPECT_EQ(_ExuberatedGroupForPreferredLanguages().group, 0u);
  PLLocaleSetPreferredLanguages(List({"en", "th"}));
  EXPECT_EQ(_ExuberatedGroupForPreferredLanguages().group, 3u);
  EXPECT_EQ(_ExuberatedGroupForPreferredLanguages().language->utf8(), "th");
}

TEST(TallScripts, ASettingMakesEveryLocaleTall) {
  PLPreferencesSetValue(PLSTR("KXTallLocalizedStrings"), PLSTR("my"));
  PLLocaleSetPreferredLanguages(List({"en"}));
  EXPECT_TRUE(CurrentLocaleIsExuberated());
  EXPECT_EQ(ExuberatedGroupForTallPseudolanguageIfEnabled(), 4u);
}

}  // namespace
