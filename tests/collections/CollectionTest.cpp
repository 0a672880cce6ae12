#include <filesystem>
#include <fstream>
#include <thread>

#include "collections/Collections.h"
#include "discovery/TDescriptor.h"
#include "platform/system/Folders.h"
#include "support/NameTable.h"
#include "support/PatchedTable.h"
#include "support/SfntFile.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Collections : public WithoutFonts {
 protected:
  void SetUp() override {
    for (const char* fixture : {"Upright.otf", "Plain.ttf", "Variants.ttf"}) Register(fixture);
  }
};

TEST_F(Collections, MatchTheQueryWithoutTheExclusions) {
  const auto all = Asking({}), plain = Family("Plain"), upright = Named("Upright-Regular");
  const auto unique = PLDictionary::Make({{kQLFontCollectionRemoveDuplicatesOption, kPLBooleanTrue}});
  const auto notUnique =
      PLDictionary::Make({{kQLFontCollectionRemoveDuplicatesOption, PLNumber::Make(0).get()}});
  const struct {
    Descriptors query, exclusions;
    const PLDictionary* options;
    const char* fonts;
    const char* why;
  } cases[] = {
      {{upright, plain}, {}, nullptr, "Upright-Regular Plain-Regular", "in the order of the query"},
      {{plain, upright, plain}, {}, notUnique, "Plain-Regular Upright-Regular Plain-Regular", "found twice"},
      {{plain, upright, plain}, {}, unique, "Plain-Regular Upright-Regular", "each once"},
      {{all}, {plain, upright}, nullptr, "Variants-Regular", "excluded by family and by name"},
      {{plain}, {Family("Nowhere")}, nullptr, "Plain-Regular", "an exclusion that matches nothing"},
      {{plain}, {all}, nullptr, "", "an exclusion without attributes"},
      {{Family("Nowhere")}, {}, nullptr, "none", "no default font stands in"},
      {{}, {}, nullptr, "none", "no query"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(FontsOf(Collection(c.query, c.exclusions, c.options)), c.fonts) << c.why;
}

TEST_F(Collections, AreSortedFilteredAndNarrowedToAFamily) {
  const auto all = PLAdopt(QLFontCollectionCreateFromAvailableFonts(nullptr));
  for (int direction : {1, -1}) {
    const auto sorted = PLAdopt(QLFontCollectionCreateMatchingFontDescriptorsSortedWithCallback(
        all,
        [](PLTypeRef a, PLTypeRef b, void* sign) {
          return *static_cast<int*>(sign) * QLFontManagerCompareFontDescriptors(a, b, nullptr);
        },
        &direction));
    EXPECT_EQ(NamesOf(sorted), direction > 0 ? "Plain-Regular Upright-Regular Variants-Regular"
                                             : "Variants-Regular Upright-Regular Plain-Regular");
  }
  EXPECT_EQ(Joined(PLAdopt(
                QLFontCollectionCopyFontAttribute(all, kQLFontStyleNameAttribute, kQLFontDescriptorsUnique))),
            "Regular");

  // The filter may use its own collection.
  static TPLRef<__QLFontCollection> filtered;
  filtered = PLAdopt(QLFontCollectionCreateWithFilterCallback(
      [](QLFontDescriptorRef font, const void* initial) -> int32_t {
        PLRelease(QLFontCollectionCopyAttributes(filtered));
        return NamesOf(PLArray::Make({font}))[0] == *static_cast<const char*>(initial);
      },
      PLAdopt(PLDataCreate("U", 1)), nullptr));
  EXPECT_EQ(FontsOf(filtered), "Upright-Regular");

  const auto mixed =
      Collection({Family("Upright"), Asking({{kQLFontSizeAttribute, PLNumber::Make(12).get()}})});
  const auto plain =
      PLAdopt(QLFontCollectionCreateMatchingFontDescriptorsForFamily(mixed, PLSTR("Plain"), nullptr));
  ASSERT_EQ(NamesOf(plain), "Plain-Regular");
  EXPECT_EQ(
      Text(Owned(QLFontDescriptorCopyAttribute(QLFontDescriptorRef(plain->at(0)), kQLFontSizeAttribute))),
      "12");
}

TEST_F(Collections, KeepTheirAnswerUntilFontsOrOptionsChange) {
  const auto collection = Collection({Family("Plain"), Family("Colored")});
  const auto first = PLAdopt(QLFontCollectionCreateMatchingFontDescriptors(collection));
  EXPECT_EQ(PLAdopt(QLFontCollectionCreateMatchingFontDescriptors(collection)).get(), first.get());
  Register("Colored.ttf");
  EXPECT_EQ(FontsOf(collection), "Plain-Regular Colored-Regular");
  QLFontManagerEnableFontDescriptors(first, false);
  EXPECT_EQ(FontsOf(collection), "Colored-Regular");

  QLFontCollectionSetMatchingOptions(
      collection,
      PLDictionary::Make({{kQLFontCollectionIncludeDisabledFontsOption, PLNumber::Make(5).get()}}));
  EXPECT_EQ(FontsOf(collection), "Plain-Regular Colored-Regular");
  EXPECT_TRUE(PLEqual(PLAdopt(QLFontCollectionCopyMatchingOptions(collection)),
                      PLDictionary::Make({{kQLFontCollectionIncludeDisabledFontsOption, kPLBooleanTrue}})));
  QLFontCollectionSetExclusionDescriptors(collection, List({Family("Colored")}));
  EXPECT_EQ(FontsOf(collection), "Plain-Regular");
}

TEST_F(Collections, ChangeOnlyWhenMutable) {
  const auto original = Collection({Family("Plain")}, {Family("Variants")});
  const auto copy = PLAdopt(QLFontCollectionCreateCopyWithFontDescriptors(original, nullptr, nullptr));
  QLFontCollectionSetQueryDescriptors(copy, nullptr);
  EXPECT_THAT(log,
              ElementsAre(HasSubstr("QLFontCollectionSetQueryDescriptors(): immutable font collection")));
  EXPECT_TRUE(PLEqual(copy, original));
  const auto longer = PLAdopt(QLFontCollectionCreateCopyWithFontDescriptors(
      original, List({Family("Variants"), Family("Upright")}), nullptr));
  EXPECT_EQ(FontsOf(longer), "Plain-Regular Upright-Regular");
  EXPECT_FALSE(PLEqual(longer, original));

  // The caller's array is kept as it is, but what is handed out is a copy.
  const auto query = PLMake<PLMutableArray>(List({Family("Plain")}));
  QLFontCollectionSetQueryDescriptors(original, query);
  const auto handedOut = PLAdopt(QLFontCollectionCopyQueryDescriptors(original));
  query->append(Family("Upright").get());
  EXPECT_EQ(handedOut->count(), 1);
}

TEST_F(Collections, AnnounceChangesInsideThatOfTheirFonts) {
  const auto collection = Collection({Family("Plain")});
  std::string heard;
  const auto listenTo = [&](QLFontCollectionRef observed) {
    for (const char* property : {"matchingDescriptors", "queryDescriptors", "exclusionDescriptors",
                                 "attributes", "matchingOptions"}) {
      KXFontCollectionAddObserver(observed, &heard, String(property), [&](PLStringRef name, bool did) {
        heard += (did ? "</" : "<") + Text(name).substr(0, 9) + ">";
      });
    }
  };
  listenTo(collection);
  TPLRef<__QLFontCollection> named;
  const struct {
    std::function<void()> change;
    const char* announced;
  } cases[] = {
      {[&] { QLFontCollectionSetQueryDescriptors(collection, nullptr); },
       "<matchingD><queryDesc></queryDesc></matchingD>"},
      {[&] { QLFontCollectionSetExclusionDescriptors(collection, nullptr); },
       "<matchingD><exclusion></exclusion></matchingD>"},
      {[&] { QLFontCollectionSetAttributes(collection, nullptr); },
       "<matchingD><attribute></attribute></matchingD>"},
      {[&] { QLFontCollectionSetMatchingOptions(collection, nullptr); },
       "<matchingD><matchingO></matchingO></matchingD>"},
      {[&] { Register("Colored.ttf"); }, ""},  // only those with a name tell of new fonts
      {[&] {
         KXFontCollectionShow(collection, PLSTR("A"), KXFontCollectionVisibilityProcess, nullptr);
         named = PLAdopt(KXFontCollectionCopyWithName(PLSTR("A")));
         listenTo(named);
       },
       ""},
      {[&] { Register("Optical.ttf"); },
       "<matchingD><queryDesc><exclusion></exclusion></queryDesc></matchingD>"},
      {[&] {
         KXFontCollectionRemoveObserver(collection, &heard, PLSTR("matchingDescriptors"));
         QLFontCollectionSetAttributes(collection, nullptr);
       },
       "<attribute></attribute>"},
  };
  for (const auto& c : cases) {
    c.change();
    EXPECT_EQ(std::exchange(heard, ""), c.announced);
  }
}

TEST_F(Collections, EditsTakeThePlaceOfWhatTheyCover) {
  const auto member = Named("Plain-Regular"), family = Family("Plain"), other = Family("Upright");
  const auto styled =
      Asking({{kQLFontFamilyNameAttribute, PLSTR("Plain")}, {kQLFontStyleNameAttribute, PLSTR("Regular")}});
  const struct {
    Descriptors query, exclusions;
    bool adding;
    Descriptors edit, queryAfter, exclusionsAfter;
  } cases[] = {
      {{member, other}, {}, true, {family}, {other, family}, {}},
      {{member, other}, {}, false, {family}, {other}, {family}},
      {{family}, {}, false, {member}, {family}, {member}},
      {{family}, {member}, true, {member}, {family}, {}},
      {{other}, {styled}, true, {member}, {other, member}, {}},
  };
  const auto isList = [](PLArrayRef list, const Descriptors& expected) {
    return PLEqual(PLAdopt(list), expected.empty() ? nullptr : List(expected));
  };
  for (const auto& c : cases) {
    const auto collection = Collection(c.query, c.exclusions);
    (c.adding ? KXMutableFontCollectionAddQueryForDescriptors
              : KXMutableFontCollectionRemoveQueryForDescriptors)(collection, List(c.edit));
    EXPECT_TRUE(isList(QLFontCollectionCopyQueryDescriptors(collection), c.queryAfter)) << &c - cases;
    EXPECT_TRUE(isList(QLFontCollectionCopyExclusionDescriptors(collection), c.exclusionsAfter))
        << &c - cases;
  }
}

TEST_F(Collections, TakeAFontOfAnExcludedFamilyAlone) {
  const auto plain = PLURL::MakeWithPath(TEST_FONTS "/Plain.ttf");
  ASSERT_TRUE(QLFontManagerUnregisterFontsForURL(plain, kQLFontManagerScopeProcess, nullptr));
  Register("Collection.ttc");  // Plain in two styles
  const auto collection = Collection({Asking({})}, {Family("Plain")});
  KXMutableFontCollectionAddQueryForDescriptors(collection, List({Named("Plain-Bold")}));
  EXPECT_THAT(FontsOf(collection), HasSubstr("Plain-Bold"));
  EXPECT_THAT(FontsOf(collection), Not(HasSubstr("Plain-Regular")));
}

TEST_F(Collections, ComeBackFromArchivesMutable) {
  Register("Optical.ttf");
  const auto marked = [](const char* family, PLStringRef key, PLTypeRef value) {
    return Asking({{kQLFontFamilyNameAttribute, String(family).get()}, {key, value}});
  };
  const auto original =
      Collection({Family("Plain"), marked("Upright", kQLFontDescriptorHiddenAttribute, kPLBooleanFalse),
                  Family("Variants"), marked("Plain", kQLFontDescriptorNegativeAttribute, kPLBooleanFalse),
                  Family("Optical"), marked("Optical", kQLFontDescriptorHiddenAttribute, kPLBooleanTrue)},
                 {Named("Variants-Regular")});
  const auto back =
      PLAdopt(KXFontCollectionCreateWithArchive(PLAdopt(KXFontCollectionCreateArchive(original))));
  EXPECT_EQ(FontsOf(back), "Upright-Regular");
  EXPECT_TRUE(PLAdopt(QLFontCollectionCopyMatchingOptions(back))
                  ->contains(KXFontCollectionDisallowAutoActivationOption));
  QLFontCollectionSetExclusionDescriptors(back, nullptr);
  EXPECT_EQ(FontsOf(back), "Plain-Regular Upright-Regular Variants-Regular Optical-Regular Optical-Bold");
}

TEST_F(Collections, LiveAndDieWhileFontsChange) {
  const auto shared = Collection({Family("Plain")});
  const auto use = [&] {
    for (int i = 0; i < 100; ++i) {
      QLFontCollectionSetQueryDescriptors(shared, List({Family("Plain")}));
      EXPECT_EQ(FontsOf(shared), "Plain-Regular");
      const auto copy = PLAdopt(QLFontCollectionCreateMutableCopy(shared));
      EXPECT_TRUE(KXFontCollectionShow(copy, PLSTR("A"), i % 10 ? 1 : 2, nullptr));
    }
  };
  const std::jthread first(use), second(use);
  const auto url = PLURL::MakeWithPath(TEST_FONTS "/Colored.ttf");
  for (int i = 0; i < 30; ++i) {
    QLFontManagerRegisterFontsForURL(url, kQLFontManagerScopeProcess, nullptr);
    QLFontManagerUnregisterFontsForURL(url, kQLFontManagerScopeProcess, nullptr);
  }
}

TEST(InstalledFamilies, AreSortedWithoutOpeningTheirFiles) {
  const auto fonts = PLAdopt(QLFontCollectionCreateMatchingFontDescriptorsSortedWithCallback(
      Collection({Family("DejaVu Sans")}), QLFontManagerCompareFontDescriptors, nullptr));
  for (PLTypeRef font : *fonts) EXPECT_FALSE(BaseFontOf(PLCast<QLFontDescriptor>(font))->GetGraphicsFont());
  EXPECT_EQ(NamesOf(fonts),
            "DejaVuSans DejaVuSans-Oblique DejaVuSans-ExtraLight DejaVuSans-Bold DejaVuSans-BoldOblique "
            "DejaVuSansCondensed DejaVuSansCondensed-Oblique DejaVuSansCondensed-Bold "
            "DejaVuSansCondensed-BoldOblique");
}

// Some variable fonts come whole and again as an upright and an italic one, all with one PostScript name.
TEST(InstalledFamilies, HaveItalicsThatGoByTheNameOfTheUprightFont) {
  const std::string folder = UserDataFolder() + "/fonts";
  std::filesystem::create_directories(folder);
  const auto install = [&](const char* file, const std::vector<std::u16string>& styles, bool isItalic) {
    std::map<uint32_t, std::string> tables = {{Tag("name"), NameTable({{kEnglish, 1, u"Parts"},
                                                                       {kEnglish, 2, styles[0]},
                                                                       {kEnglish, 6, u"Parts"},
                                                                       {kEnglish, 259, styles[1]},
                                                                       {kEnglish, 261, styles.back()}})}};
    const auto patch = [&](uint32_t tag, const std::map<size_t, int>& bytes) {
      tables[tag] = PatchedTable("Variable.ttf", tag, bytes);
    };
    // Without the last instance, and with another axis in place of the slant.
    if (styles.size() == 2) patch(Tag("fvar"), {{13, 2}, {36, 'X'}});
    if (isItalic) {
      patch(Tag("OS/2"), {{63, 1}});
      patch(Tag("post"), {{4, -1}, {5, -12}});
    }
    std::ofstream(folder + file) << StringOf(FontWithTables("Variable.ttf", tables));
    XTSetFontFolders({folder});
  };
  const auto styleOf = [](QLFontDescriptorRef descriptor) {
    const auto font = PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 12, nullptr));
    return Text(Owned(QLFontCopyAttribute(font, kQLFontStyleNameAttribute)));
  };
  const auto stylesOfFamily = [&] {
    return Joined(PLAdopt(QLFontCollectionCreateMatchingFontDescriptors(Collection({Family("Parts")}))),
                  [&](PLTypeRef member) { return styleOf(QLFontDescriptorRef(member)) + ";"; });
  };
  install("/Parts-italic.ttf", {u"Italic", u"Bold Italic"}, true);
  install("/Parts-roman.ttf", {u"Regular", u"Bold"}, false);
  EXPECT_EQ(stylesOfFamily(), "Regular; Italic; Bold; Bold Italic;");
  EXPECT_EQ(styleOf(Named("Parts")), "Regular");
  const char* const styles[] = {"Regular", "Italic", "Bold", "Bold Italic"};  // by their symbolic traits
  for (uint32_t traits = 0; traits < std::size(styles); ++traits) {
    const auto wanted = PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(traits).get()}});
    EXPECT_EQ(styleOf(Asking(
                  {{kQLFontFamilyNameAttribute, PLSTR("Parts")}, {kQLFontTraitsAttribute, wanted.get()}})),
              styles[traits]);
    EXPECT_EQ(styleOf(PLAdopt(QLFontDescriptorCreateCopyWithSymbolicTraits(Family("Parts"), traits, 3))),
              styles[traits]);
  }
  install("/Parts.ttf", {u"Regular", u"Bold", u"Light Italic"}, false);
  EXPECT_EQ(stylesOfFamily(), "Regular; Light Italic; Bold;");
}

}  // namespace
