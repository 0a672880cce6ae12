#include <gtest/gtest.h>
#include <quillet/QLFont.h>

#include <set>

#include "core/Generations.h"
#include "faces/FontAttributes.h"
#include "fonts/TFont.h"
#include "fonts/fallback/DefaultListOfFace.h"
#include "fonts/fallback/TFallbacksArray.h"
#include "fonts/fallback/TFontFallbacks.h"
#include "support/Faces.h"
#include "support/NameTable.h"
#include "support/Objects.h"

namespace {

TPLRef<PLArray> Languages(const std::vector<const char*>& names) {
  auto languages = PLMake<PLMutableArray>();
  for (const char* name : names) languages->append(PLString::MakeASCII(name).get());
  return languages;
}

// As they are listed, whether such fonts are installed or not.
std::vector<std::string> NamesIn(const PLArray* list) {
  std::vector<std::string> names;
  for (PLIndex i = 0; list && i < list->count(); ++i) {
    const TDescriptor& font = list->at<QLFontDescriptor>(i)->object;
    names.push_back(Text(font.CopyAttribute(kIDName, kQLFontNameAttribute).get()));
    const PLDictionary* attributes = font.GetAttributes(false);
    // The mark sets an entry that is limited to a character set apart from an unlimited entry of
    // the same font. The test for duplicates below can then accept both in one list.
    if (attributes && attributes->contains(kQLFontCharacterSetAttribute))
      names.back() += " for some characters";
  }
  return names;
}

TEST(FallbackLists, BeginWithFontsForTheLanguages) {
  const struct {
    const PLString* family;
    std::vector<const char*> languages;
    std::vector<std::string> fonts;
  } cases[] = {
      {PLSTR("sans-serif"), {"ja"}, {"NotoSansCJKjp-Regular", "NotoSansSymbols-Regular"}},
      {PLSTR("serif"), {"zh-TW", "ko"}, {"NotoSerifCJKtc-Regular", "NotoSerifCJKkr-Regular"}},
      {PLSTR("monospace"), {"fr", "zh-MO"}, {"NotoSansMonoCJKhk-Regular", "NotoSansSymbols-Regular"}},
      {PLSTR("ui-serif"), {"ur-Aran", "fa"}, {"NotoNastaliqUrdu-Regular", "NotoNaskhArabicUI-Regular"}},
      {PLSTR("sans-serif"), {"fr"}, {"NotoSansSymbols-Regular", "NotoSansSymbols2-Regular"}},
      {PLSTR("ui-rounded"),
       {},
       {".KestrelSimplifiedChineseFont-Regular", ".KestrelTraditionalChineseFont-Regular"}},
  };
  for (const auto& [family, languages, fonts] : cases) {
    const auto names = NamesIn(TFontFallbacks::CopyFontFallbacksForLanguages(family, Languages(languages)));
    // The language fonts need not come first, only within the first 14 entries, but the second
    // expected font must follow the first directly. The assertion keeps first[1] inside the
    // vector, and it also stops the test when the first font is not found at all.
    const auto first = std::ranges::find(names, fonts[0]);
    ASSERT_LT(first, names.end() - 1) << fonts[0];
    EXPECT_LT(first - names.begin(), 14) << fonts[0];
    EXPECT_EQ(first[1], fonts[1]);
    EXPECT_EQ(std::set(names.begin(), names.end()).size(), names.size()) << "each font once";
  }
}

TEST(FallbackLists, AreMadeOnceForTheLanguagesThatCount) {
  const auto list = [](std::vector<const char*> languages) {
    return TFontFallbacks::CopyFontFallbacksForLanguages(PLSTR("serif"), Languages(languages));
  };
  const auto plain = list({});
  // Languages that do not change the list must not make a new one: French and Russian give the
  // very object of the empty list, and "fr" before "ja" gives the same as "ja-JP".
  EXPECT_EQ(list({"fr", "ru"}).get(), plain.get());
  EXPECT_EQ(list({"ja-JP"}).get(), list({"fr", "ja"}).get());
  EXPECT_NE(list({"ja"}).get(), plain.get());
  EXPECT_FALSE(TFontFallbacks::CopyFontFallbacksForLanguages(PLSTR("gothic"), nullptr));
  _QLClearFontFallbacksCache();
  // Because plain still holds the old list, its address cannot be used again, so a different
  // pointer proves that a new list was made after the clearing.
  EXPECT_NE(list({}).get(), plain.get());
}

TEST(FallbackLists, FollowTheKindOfDesign) {
  const auto withSerifs = [](uint8_t panoseSerifs) {
    // In the OS/2 table the ten PANOSE bytes start at offset 32. The first must be 2, for Latin
    // text, before the second can be read as a serif style, where 2 is a kind of serif and 11 is a
    // sans serif.
    std::string table = OS2Table(400);
    table[32] = 2;
    table[33] = char(panoseSerifs);
    return table;
  };
  const struct {
    std::string table;
    const char *forDocuments, *forInterface;
  } cases[] = {
      {OS2Table(400, 5, 1), "serif", "ui-serif"},      {OS2Table(400, 5, 8), "sans-serif", "default"},
      {OS2Table(400, 5, 9), "fantasy", "fantasy"},     {OS2Table(400, 5, 10), "cursive", "cursive"},
      {OS2Table(400, 5, 12), "sans-serif", "default"}, {withSerifs(2), "serif", "ui-serif"},
      {withSerifs(11), "sans-serif", "default"},
  };
  for (const auto& [table, forDocuments, forInterface] : cases) {
    const auto face = FaceWithTables({{Tag("OS/2"), table}});
    EXPECT_EQ(Text(GetCSSFamily(*face, UIFontFlag::Document)), forDocuments);
    EXPECT_EQ(Text(GetCSSFamily(*face, UIFontFlag::UserInterface)), forInterface);
  }
  const std::string names = NameTable({{kEnglish, 1, u"Nimbus Roman"}, {kEnglish, 6, u"NimbusRoman"}});
  const auto known = FaceWithTables({{Tag("OS/2"), OS2Table(400)}, {Tag("name"), names}});
  EXPECT_EQ(Text(GetCSSFamily(*known, UIFontFlag::Document)), "serif") << "fontconfig tells it by the name";
  const std::pair<const char*, const char*> kUntold[] = {{"Vollkorn-Regular", "serif"},
                                                         {"Quicksand-Regular", "sans-serif"}};
  for (const auto& [name, family] : kUntold) {
    const auto font = PLAdopt(QLFontCreateWithName(String(name), 12, nullptr));
    EXPECT_EQ(Text(GetCSSFamily(*font->object.GetBaseFont(), UIFontFlag::Document)), family) << name;
  }
}

TEST(FallbackLists, OutliveTheFontThatTheyWereAskedOf) {
  auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Bold"), 12, nullptr));
  const auto list = PLAdopt(QLFontCopyDefaultCascadeListForLanguages(font, Languages({"ja"})));
  // The font and the caches must go before the list is walked. Only then do the descriptors have
  // to find their faces from what the list itself keeps.
  font = nullptr;
  QLFontRemoveFromCaches(nullptr);
  std::set<std::string> names;
  for (PLTypeRef descriptor : *list) {
    const TBaseFont* face = PLCast<QLFontDescriptor>(descriptor)->object.GetBaseFont();
    // A listed font need not be installed, and its descriptor then has no face to ask for a name.
    names.insert(face ? Text(face->GetPostScriptName()) : "none");
  }
  EXPECT_TRUE(names.contains("NotoSansCJKjp-Bold"));  // as bold as the font
  EXPECT_TRUE(names.contains("KestrelColorEmoji"));
  EXPECT_FALSE(names.contains("NotoSans-Regular"));
}

TEST(FallbackLists, GiveTheSameFontsWhenStoredAndReadAgain) {
  const auto bold = PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Bold"), 12, nullptr));
  // Each default descriptor is reduced to its attributes and built again from them, and the
  // rebuilt list becomes the cascade list of a copy of the font. Whatever the attributes fail to
  // carry, such as the weight, would show as a wrong font in the cases below.
  auto stored = PLMake<PLMutableArray>();
  const auto defaults = PLAdopt(QLFontCopyDefaultCascadeListForLanguages(bold, nullptr));
  for (PLTypeRef descriptor : *defaults) {
    const auto attributes =
        PLAdopt(QLFontDescriptorCopyAttributes(static_cast<QLFontDescriptorRef>(descriptor)));
    stored->append(PLAdopt(QLFontDescriptorCreateWithAttributes(attributes)).get());
  }
  const auto list = PLDictionary::Make({{kQLFontCascadeListAttribute, stored.get()}});
  const auto again = PLAdopt(
      QLFontCreateCopyWithAttributes(bold, 0, nullptr, PLAdopt(QLFontDescriptorCreateWithAttributes(list))));
  const std::pair<const char16_t*, const char*> kCases[] = {
      {u"س", "NotoSansArabic-Bold"}, {u"ש", "NotoSansHebrew-Bold"}, {u"\u2500", "DejaVuSansMono-Bold"}};
  for (const auto& [letter, font] : kCases)
    EXPECT_EQ(Text(PLAdopt(
                  QLFontCopyPostScriptName(PLAdopt(QLFontCreateForCharacters(again, letter, 1, nullptr))))),
              font);

  const auto families = PLAdopt(_QLCopyDefaultFontFallbacksDictionary());
  // Entries that are not dictionaries pass, as the cast gives null and the condition ends there. A
  // dictionary fails only if it holds a character set.
  for (const auto& family : families->entries())
    for (PLTypeRef entry : *PLCast<PLArray>(family.value.get()))
      EXPECT_FALSE(PLCast<PLDictionary>(entry) &&
                   PLCast<PLDictionary>(entry)->contains(kQLFontCharacterSetAttribute));
}

TEST(FallbackLists, NeverHaveTheFontItself) {
  for (const char* name : {"DejaVuSans-Bold", "DejaVuSerif-Bold"}) {
    const auto font = PLAdopt(QLFontCreateWithName(String(name), 12, nullptr));
    PLRange range;
    const auto other = PLAdopt(QLFontCreateForCharacterRange(font, u"♯漢", 2, &range));
    EXPECT_NE(Text(PLAdopt(QLFontCopyPostScriptName(other))), name);
  }
}

TEST(FallbackLists, AreKeptUntilFontsChangeOrTheFaceGoes) {
  auto face = FixtureFace("Plain.ttf");
  // The lambda reads the face through the pointer at each call, so it must not be called after
  // face is set to null below.
  const auto list = [&] { return CopyDefaultFallbacks(*face, UIFontFlag::Document, kQLFallbackToAllFonts); };
  const auto first = list();
  EXPECT_EQ(list(), first);
  TGenerationSeed::Advance();
  const auto second = list();
  EXPECT_NE(second, first);
  // A count of 1 means that the test holds the last reference: the face let go of the old list
  // when it made the new one. The check after the face is gone shows the same for the second list.
  EXPECT_EQ(PLGetRetainCount(first), 1) << "fonts that fall back on each other would keep each other";
  face = nullptr;
  EXPECT_EQ(PLGetRetainCount(second), 1);
}

TEST(FallbackLists, DependOnTheFallbackOption) {
  const auto withOption = [](int option) {
    const auto number = PLNumber::Make(option);
    return TPLBase_NEW<QLFontDescriptor>(PLDictionary::Make({{kQLFontNameAttribute, PLSTR("DejaVuSans")},
                                                             {kQLFontFallbackOptionAttribute, number.get()}})
                                             .get());
  };
  const auto copy = [](const QLFontDescriptor* descriptor, int option) {
    return PLAdopt(QLFontDescriptorCopyDefaultCascadeListForLanguagesWithOption(descriptor, nullptr, option));
  };
  const auto plain = PLAdopt(QLFontDescriptorCreateWithNameAndSize(PLSTR("DejaVuSans"), 0));
  // With -1 the option of the descriptor applies, which is why the one with option 0 gives no
  // list. An option that is passed explicitly takes precedence, so 3 gives a list even there,
  // while 2 gives none for the plain descriptor.
  EXPECT_TRUE(copy(plain, -1));
  EXPECT_TRUE(copy(plain, 1));
  EXPECT_FALSE(copy(plain, 2));
  EXPECT_FALSE(copy(withOption(0), -1));
  EXPECT_TRUE(copy(withOption(0), 3));
  const auto ofDefaultFont = PLAdopt(QLFontCopyDefaultCascadeList());
  EXPECT_GT(ofDefaultFont->count(), 10);
}

TEST(FallbackLists, KnowWhichFontHasAChineseCharacter) {
  const auto first = PLAdopt(QLFontDescriptorCreateWithNameAndSize(PLSTR("First"), 0));
  const auto second = PLAdopt(QLFontDescriptorCreateWithNameAndSize(PLSTR("Second"), 0));
  CharRangeToDescriptorMap map;
  const auto add = [&](std::vector<std::pair<char32_t, char32_t>> ranges, const QLFontDescriptor* font) {
    PLMutableCharacterSet characters;
    for (const auto& [from, to] : ranges) characters.addRange(from, to);
    map.AddRangesForDescriptor(characters, font);
  };
  // Where ranges overlap, the font that was added first keeps the character, so U+4E10 stays with
  // the first font while U+4E20, in the gap between its ranges, goes to the second. The map covers
  // only U+3000 to U+9FCC here: the first font also claims U+2FFF and U+9FCD, yet both give null.
  add({{0x20, 0x3001}, {0x4E10, 0x4E1F}, {0x4E30, 0x4E30}, {0x9FCC, 0x9FFF}}, first);
  add({{0x3000, 0x3002}, {0x4E00, 0x4E3F}, {0x9FCC, 0x9FCC}}, second);
  const std::pair<char32_t, const QLFontDescriptor*> cases[] = {
      {0x2FFF, nullptr}, {0x3000, first},  {0x3001, first},   {0x3002, second}, {0x3003, nullptr},
      {0x4E00, second},  {0x4E0F, second}, {0x4E10, first},   {0x4E1F, first},  {0x4E20, second},
      {0x4E30, first},   {0x4E3F, second}, {0x4E40, nullptr}, {0x9FCC, first},  {0x9FCD, nullptr}};
  for (const auto& [character, font] : cases)
    EXPECT_EQ(map.GetDescriptorForChar(character), font) << std::hex << uint32_t(character);
}

}  // namespace
