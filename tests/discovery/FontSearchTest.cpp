/*
 * Searches the test fonts through TDescriptorSource and compares the results by name, since
 * NamesOf and NameOf turn descriptors into text. Most tests use the FontSearch fixture, which sets
 * the font folders before each test; some then replace that folder, or disable, register or copy
 * fonts, to see how answers follow the change. Several ask the same or nearly the same question
 * twice, so that a remembered answer given to the wrong request shows up. In those tests the order
 * of the calls is part of the check. The InstalledFonts tests at the end do without the fixture
 * and expect only what must hold for whatever fonts are available.
 */
#include <gtest/gtest.h>
#include <quillet/QLFontManager.h>

#include <filesystem>
#include <set>

#include "core/Generations.h"
#include "discovery/DescriptorFilter.h"
#include "discovery/DescriptorSorting.h"
#include "discovery/MatchingRequest.h"
#include "faces/FontTraits.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/system/Folders.h"
#include "support/FontNames.h"
#include "support/Objects.h"
#include "support/SfntFile.h"

namespace {

// A null array gives the same empty string as an array with no elements, so a case that expects ""
// accepts both. The order of the names counts when two strings are compared.
std::string NamesOf(const PLArray* descriptors) {
  std::string names;
  for (PLIndex i = 0; descriptors && i < descriptors->count(); ++i) {
    names += (i ? " " : "") + NameOf(descriptors->at<QLFontDescriptor>(i));
  }
  return names;
}

// The type travels as a plain number, which lets a test pass a value that the enumeration doesn't
// name.
TPLRef<PLDictionary> Wildcard(const PLString* key, const char* pattern, QLFontWildcardType type) {
  return PLDictionary::Make({{kQLFontWildcardNameKey, key},
                             {kQLFontWildcardStringKey, PLString::MakeUTF8(pattern).get()},
                             {kQLFontWildcardTypeKey, PLNumber::Make(int64_t(type)).get()}});
}

TPLRef<PLDictionary> Traits(uint32_t symbolic) {
  return PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(symbolic).get()}});
}

class FontSearch : public testing::Test {
 protected:
  // Runs before each test of the fixture, so folders that one test has set don't reach the next.
  void SetUp() override { XTSetFontFolders({TEST_FONTS}); }

  const TDescriptorSource source;
};

TEST_F(FontSearch, ListsTheFontsThatMeetARequest) {
  const auto size = PLNumber::Make(14);
  const auto bold = Traits(kQLTraitBold);
  // Both weights lie near that of Plain-Bold. 0.4005 is expected to find it and 0.402, just 0.0015
  // more, is not, so the two values pin the tolerance from both sides.
  const auto almost400 = PLDictionary::Make({{kQLFontWeightTrait, PLNumber::Make(0.4005).get()}});
  const auto notQuite400 = PLDictionary::Make({{kQLFontWeightTrait, PLNumber::Make(0.402).get()}});
  // The pattern is in capitals with an accent, yet it is expected to match "Variable" and
  // "Variants", which contain a plain "ria". Neither case nor accents may count.
  const auto ria = Wildcard(kQLFontFamilyNameKey, "RIÁ", QLFontWildcardType::Contains);
  const auto lain = Wildcard(kQLFontFamilyNameKey, "lain", QLFontWildcardType::Suffix);
  const auto pla = Wildcard(kQLFontFamilyNameKey, "pla", QLFontWildcardType::Prefix);
  const auto odd = Wildcard(kQLFontFamilyNameKey, "pla", QLFontWildcardType(3));
  // Both patterns fit the family name "Plain": it ends in "lain" and, case aside, begins with
  // "pla". The request that uses them also asks for the style Bold, which leaves one font of the
  // two.
  const auto both = PLArray::Make({lain.get(), pla.get()});

  struct Case {
    std::vector<PLDictionary::Pair> request;
    std::string fonts;
    const char* why;
  };
  const Case cases[] = {
      {{{kQLFontFamilyNameAttribute, PLSTR("Plain")}}, "Plain-Regular Plain-Bold", "regular comes first"},
      {{{kQLFontFamilyNameAttribute, PLSTR("Variable")}, {kQLFontTraitsAttribute, bold}},
       "Variable-Bold",
       "an instance has traits of its own"},
      {{{kQLFontFamilyNameAttribute, PLSTR("Plain")}, {kQLFontTraitsAttribute, almost400}},
       "Plain-Bold",
       "weights are compared roughly"},
      {{{kQLFontFamilyNameAttribute, PLSTR("Plain")}, {kQLFontTraitsAttribute, notQuite400}},
       "",
       "not too roughly"},
      {{{kQLFontNameAttribute, PLSTR("Plain Bold")}}, "Plain-Bold", "the name is a full name"},
      {{{kQLFontWildcardNameMatchAttribute, ria}, {kQLFontSizeAttribute, size}},
       "Variable-Regular Variable-LightSlanted Variable-Bold Variants-Regular",
       "a size selects nothing"},
      {{{kQLFontWildcardNameMatchAttribute, both}, {kQLFontStyleNameAttribute, PLSTR("Bold")}},
       "Plain-Bold",
       "patterns narrow the rest of the request"},
      {{{kQLFontWildcardNameMatchAttribute, odd}}, "", "there is no such kind of pattern"},
      {{{kQLFontFamilyNameAttribute, PLSTR("Nowhere")}}, "", "no font is called so"},
  };
  for (const Case& c : cases) {
    // Each pass builds a new dictionary from the same pairs, so a remembered answer can be found
    // only by what the request contains, not by its address.
    for (const char* when : {"first", "again"}) {  // which the caches answer
      // The comparison function is what puts Plain-Regular before Plain-Bold. The expected strings
      // depend on it, because NamesOf keeps the order of the array.
      EXPECT_EQ(NamesOf(source.CopyDescriptorsForRequest(PLDictionary::Make(c.request), nullptr,
                                                         CompareDescriptorsByTraitsAndPrecedence,
                                                         kQLMatchNoDuplicates)),
                c.fonts)
          << c.why << ", " << when;
    }
  }
}

TEST_F(FontSearch, PicksTheOneThatIsMeant) {
  const auto bold = Traits(kQLTraitBold);
  // Returns the name of the single best font. Regular is expected when nothing but the family is
  // given, and a size added to the request must not change that choice.
  const auto find = [&](std::initializer_list<PLDictionary::Pair> request) {
    return NameOf(source.CopyDescriptorForRequest(PLDictionary::Make(request), nullptr, kQLMatchNames));
  };
  const PLDictionary::Pair family{kQLFontFamilyNameAttribute, PLSTR("Variable")};
  const auto size = PLNumber::Make(14);
  EXPECT_EQ(find({family}), "Variable-Regular");
  EXPECT_EQ(find({family, {kQLFontSizeAttribute, size}}), "Variable-Regular");
  EXPECT_EQ(find({family, {kQLFontTraitsAttribute, bold}}), "Variable-Bold");
}

TEST_F(FontSearch, FindsLocalizedNamesUnlessToldNotTo) {
  const auto find = [&](const PLString* family, uint32_t options) {
    return NamesOf(source.CopyMatchingDescriptorsForFamily(family, options, nullptr));
  };
  // Here Bold comes before Regular, unlike in the list sorted by traits above. The string fixes
  // the order of this call as well as its members.
  EXPECT_EQ(find(PLSTR("プレーン"), 0), "Plain-Bold Plain-Regular");
  EXPECT_EQ(find(PLSTR("プレーン"), kQLMatchPlainNames), "");
  EXPECT_EQ(find(PLSTR("Plain"), kQLMatchPlainNames), "Plain-Bold Plain-Regular");
}

TEST_F(FontSearch, FindsFilesWhoseFontsAnotherOneHasToo) {
  // Two copies of one file hold fonts with identical names, so only the URL tells them apart. A
  // search that merged equal fonts would return the wrong file for one of the two. The copy throws
  // if its target exists, so the folder must not hold the twins yet.
  const std::string folder = UserDataFolder() + "/twins";
  std::filesystem::create_directories(folder);
  for (const char* name : {"/1.ttf", "/2.ttf"}) std::filesystem::copy(TEST_FONTS "/Plain.ttf", folder + name);
  XTSetFontFolders({folder});
  for (const char* name : {"/1.ttf", "/2.ttf"}) {
    const auto url = PLURL::MakeWithPath(folder + name);
    const auto found = source.CopyDescriptorsForRequest(
        PLDictionary::Make({{kQLFontURLAttribute, url.get()}}), nullptr, nullptr, 0);
    // Stops the test here, as the next line reads the first element and would go through a null
    // pointer.
    ASSERT_TRUE(found) << name;
    EXPECT_TRUE(PLEqual(found->at<QLFontDescriptor>(0)->object.GetBaseFont()->CopyFileURL(), url)) << name;
  }
}

TEST_F(FontSearch, PassesOnHowAFontIsToBeUsed) {
  // Searches the same family with a given size and reads the size back from the first descriptor
  // found. The array in found must outlive the reading, because attributes is a bare pointer into
  // one of its descriptors.
  const auto sizesFor = [&](double size) {
    const auto number = PLNumber::Make(size);
    const auto request = PLDictionary::Make(
        {{kQLFontFamilyNameAttribute, PLSTR("Upright")}, {kQLFontSizeAttribute, number.get()}});
    const auto found = source.CopyDescriptorsForRequest(request, nullptr, nullptr, kQLMatchCarryAttributes);
    const auto* attributes = found->at<QLFontDescriptor>(0)->object.GetAttributes(true);
    return Text(attributes->value(kQLFontSizeAttribute));
  };
  // A size of 0 is expected to leave no size in the result, rather than a size of zero.
  EXPECT_EQ(sizesFor(0), "none");
  EXPECT_EQ(sizesFor(14), "14");
  // Has to follow the search with 14: if the remembered answer held the size as well, 14 would
  // come back here.
  EXPECT_EQ(sizesFor(15), "15") << "the same fonts are remembered, not the size";
}

TEST_F(FontSearch, AsksOnlyForDownloadsWhenToldSo) {
  // The two requests differ in nothing but this flag. The one that finds a font goes first, so
  // that a cache which overlooked the flag would hand Upright-Regular to the second.
  const auto find = [&](PLTypeRef downloadable) {
    const auto request = PLDictionary::Make(
        {{kQLFontFamilyNameAttribute, PLSTR("Upright")}, {kQLFontDownloadableAttribute, downloadable}});
    return NamesOf(source.CopyDescriptorsForRequest(request, nullptr, nullptr, 0));
  };
  EXPECT_EQ(find(kPLBooleanFalse), "Upright-Regular");
  EXPECT_EQ(find(kPLBooleanTrue), "") << "the answer to the other request was given";
}

TEST_F(FontSearch, ListsAllFontsAnewWhenTheyChange) {
  const auto before = source.CopyAllDescriptorsSorted(kQLMatchNames);
  // With no change in between, the second call has to return the very same list, not an equal one.
  EXPECT_EQ(source.CopyAllDescriptorsSorted(kQLMatchNames), before);
  const auto url = URL("file://" TEST_FONTS "/Upright.otf");
  XTDisableFonts(PLArray::Make({url.get()}));
  const auto after = source.CopyAllDescriptorsSorted(kQLMatchNames);
  // The file holds one font, so disabling it shortens the list by exactly one. With
  // kQLMatchDisabledToo the count is the old one again.
  EXPECT_EQ(after->count(), before->count() - 1);
  EXPECT_EQ(source.CopyAllDescriptorsSorted(kQLMatchNames | kQLMatchDisabledToo)->count(), before->count());
  XTEnableFonts(PLArray::Make({url.get()}));
  // Compares names and not the arrays, since the list may have been built again after the two
  // changes.
  EXPECT_EQ(NamesOf(source.CopyAllDescriptorsSorted(kQLMatchNames)), NamesOf(before));
}

TEST_F(FontSearch, FindsInstancesByFaceAndPlace) {
  // The same font under a name that says it is a multiple master.
  std::error_code error;
  // The name is changed directly in the bytes of the file, where it stands in UTF-16 with the high
  // byte first.
  auto bytes = ReadFile(TEST_FONTS "/Variable.ttf", error);
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  // The lengths are given because the strings contain zero bytes, at the first of which a view
  // made without a length would end. Both are 6 bytes long, so the replacement moves nothing else
  // in the file: "Variable" becomes "TMMiable" and offsets stay valid.
  const std::string_view from("\0V\0a\0r", 6), to("\0T\0M\0M", 6);
  for (size_t at = 0; (at = text.find(from, at)) != text.npos; ++at) {
    std::transform(to.begin(), to.end(), &bytes[at], [](char c) { return std::byte(c); });
  }
  // The length of 24 is needed here too, as the first byte is already zero and the string would
  // otherwise be empty.
  const std::string scales(
      "\0\0\0\0\0\0\0\2"
      "\0\0\0\0\0\0\0\x0A"
      "\0\0\0\0\0\0\xFF\xFF",
      24);
  // Stays registered for the whole loop and is unregistered through the same object at the end of
  // the test.
  const auto master = PLMake<PLData>(FontWithTables(bytes, {{Tag("MMVR"), scales}}));
  ASSERT_TRUE(XTRegisterDataFont(master));

  const PLNumber slant(PLNumber::Kind::Int64, int64_t(Tag("slnt")));
  struct Case {
    const char* name;
    double weight, slant;  // 0 weight: no such font
  };
  // After the axis tag come eight hex digits, a signed number with 16 bits of fraction: 028A0000
  // is 650, 028a8000 is 650.5 and FFFA0000 is -6. Nine digits or a trailing letter make the name
  // invalid. %77 is an escaped "w", while the cut-off %7 is refused. The names with TMM carry
  // decimal values for the axes in order, so 6500 is expected as weight 650 and 6 as slant -6; one
  // value or five are refused.
  const Case cases[] = {
      {"Variable-Regular_wght028A0000", 650, 0},
      {"Variable-Regular_wght028a8000_slntFFFA0000", 650.5, -6},
      {"Variable-Regular_%77ght028A0000", 650, 0},
      {"Variable-LightSlanted_wght", 400, -12},
      {"TMMiable-Regular_6500_6", 650, -6},
      {"TMMiable-Regular_6500.5.5_6", 650.05, -6},
      {"TMMiable-Regular_6500", 0, 0},
      {"TMMiable-Regular_6500_6_1_1_1", 0, 0},
      {"Variable-Regular_wg", 0, 0},
      {"Variable-Regular_%7", 0, 0},
      {"Variable-Regular_wght0028A0000", 0, 0},
      {"Variable-Regular_wght028A0000x", 0, 0},
      {"Variable-Regular_opsz000C0000", 0, 0},
      {"Variable-Regular _wght", 0, 0},
      {"Plain-Regular_wght028A0000", 0, 0},
      {"_wght028A0000", 0, 0},
  };
  for (const Case& c : cases) {
    const auto found =
        source.CopyFontDescriptorFromVariationPostScriptName(PLString::MakeASCII(c.name), 0, 0);
    EXPECT_EQ(found != nullptr, c.weight != 0) << c.name;
    // For names that must not be found there is nothing more to check, and the lines below would
    // use a null descriptor.
    if (!found) continue;
    const auto variation = found->object.GetBaseFont()->CopyVariation();
    // An axis without a number in the variation counts as standing at its standard value. A name
    // that sets only the weight is thus still checked for slant 0.
    const auto valueOf = [&](const PLNumber& axis, double standard) {
      return PLDoubleOf(variation->value(&axis)).value_or(standard);
    };
    // The tolerance is narrow enough to tell 650.05 from 650.
    EXPECT_NEAR(valueOf(kWeightAxis, 400), c.weight, 0.001) << c.name;
    EXPECT_NEAR(valueOf(slant, 0), c.slant, 0.001) << c.name;
  }
  XTUnregisterDataFont(master);
}

TEST_F(FontSearch, KeepsHiddenFontsFromProgramsThatAskByName) {
  const auto find = [&](const char* name, uint32_t options, uint32_t lookup) {
    return NameOf(source.CopyFontDescriptorPerPostScriptName(PLString::MakeASCII(name), options, lookup));
  };
  const auto serif = Text(TDescriptorSource::CopyDefaultFontName(XTGenericFamily::Serif));
  // Without further options this name is answered with the default serif font. The system UI
  // option or the lookup flag turns the same question into no answer at all.
  EXPECT_EQ(find(".Secret", kQLMatchNames, 0), serif);
  EXPECT_EQ(find(".Secret", kQLMatchNames | kQLMatchSystemUI, 0), "none");
  EXPECT_EQ(find(".Secret", kQLMatchNames, kNameLookupKeepHiddenNames), "none");
  EXPECT_EQ(find(".KestrelSystemUIFont-Bold", kQLMatchNames, 0), "none");

  // A full name with a space is accepted in place of the PostScript name, unless the lookup flag
  // forbids it.
  EXPECT_EQ(find("Plain Regular", kQLMatchNames, 0), "Plain-Regular");
  EXPECT_EQ(find("Plain Regular", kQLMatchNames, kNameLookupPostScriptNameOnly), "none");
}

// A descriptor looks for its font when it is compared.
TEST_F(FontSearch, KnowsFutileRequestsThatHoldDescriptors) {
  // Both descriptors are made anew in each round. The second and third requests can therefore be
  // recognized only by comparing them with the remembered one, which sets off a search for the
  // inner descriptor in the middle of the outer search.
  for ([[maybe_unused]] int time : {1, 2, 3}) {
    const auto missing = PLAdopt(QLFontDescriptorCreateWithAttributes(
        PLDictionary::Make({{kQLFontFamilyNameAttribute, PLSTR("Nowhere")}})));
    const auto request = PLAdopt(QLFontDescriptorCreateWithAttributes(
        PLDictionary::Make({{kQLFontDescriptorTextStyleAttribute, missing.get()}})));
    EXPECT_FALSE(PLAdopt(QLFontDescriptorCreateMatchingFontDescriptors(request, nullptr)));
  }
}

TEST_F(FontSearch, AlwaysHasAFont) {
  // No font can come from this folder, so every answer below has to be the built-in font of last
  // resort.
  XTSetFontFolders({"/nowhere"});
  const auto defaultFont = source.CreateDefaultDescriptor(UIFontFlag::Document);
  EXPECT_EQ(NameOf(defaultFont), "Tailguard");
  EXPECT_TRUE(defaultFont->object.GetBaseFont()->IsTailguard());
  // Case is ignored for this name, and the lookup returns the same descriptor object as the
  // default, not just an equal one.
  EXPECT_EQ(source.CopyFontDescriptorPerPostScriptName(PLSTR("TAILGUARD"), 0), defaultFont);
  EXPECT_EQ(PLAdopt(QLFontDescriptorCreateTailguard()), defaultFont);
}

TEST_F(FontSearch, FindsTheFontOfLastResortWhereOnlyTheLibraryLooks) {
  const std::string folder = UserDataFolder() + "/quillet/kestrelhq.Quillet";
  std::filesystem::create_directories(folder);
  // The target is an existing folder, so the file is placed inside it under its own name.
  std::filesystem::copy(TEST_FONTS "/../../resources/Tailguard.otf", folder);
  // Asks past the cache, because an answer remembered before the file was copied would hide it.
  const auto installed = source.CopyFontDescriptorPerPostScriptName(PLSTR("Tailguard"), kQLMatchUncached);
  ASSERT_TRUE(installed);
  EXPECT_TRUE(installed->object.GetBaseFont()->IsTailguard());
  EXPECT_TRUE(installed->object.GetBaseFont()->CopyGraphicsFont());
  const auto names = PLAdopt(QLFontManagerCopyAvailablePostScriptNames());
  // The file can be used by name, yet it must not appear among the names offered to programs.
  EXPECT_FALSE(names->contains(PLSTR("Tailguard")));
}

// --- With the fonts of the machine

TEST(InstalledFonts, AreFoundByTheNamesTheyHave) {
  const auto names = PLAdopt(QLFontManagerCopyAvailablePostScriptNames());
  ASSERT_GT(names->count(), 0);
  // Each name makes the round trip: it gives a descriptor, whose font is loaded, and both the
  // loaded font and the descriptor must report the same name. The assertions stop at the first
  // name without a font, before a null pointer is used.
  for (PLTypeRef name : *names) {
    const auto descriptor = PLAdopt(QLFontDescriptorCreateWithNameAndSize(PLCast<PLString>(name), 0));
    const TBaseFont* font = descriptor->object.GetBaseFont();
    ASSERT_TRUE(font) << Text(name);
    const auto graphicsFont = font->CopyGraphicsFont();
    ASSERT_TRUE(graphicsFont) << Text(name);
    EXPECT_EQ(Text(graphicsFont->postScriptName), Text(name));
    EXPECT_EQ(NameOf(descriptor), Text(name));
  }
}

TEST(InstalledFonts, HaveFamiliesInOrderAndEachOnce) {
  // The null entry stands for no particular language. It is spelled with its type so that all
  // elements of the list have the same one.
  for (PLStringRef language : {PLStringRef(nullptr), PLSTR("ja"), PLSTR("zh-Hans")}) {
    const auto families = PLAdopt(QLFontManagerCopyAvailableFontFamilyNamesForLanguage(language));
    ASSERT_GT(families->count(), 0);
    std::set<std::string> seen;
    for (PLIndex i = 0; i < families->count(); ++i) {
      // The insertion reports false for a name that is already in the set, which is how a
      // duplicate is noticed.
      EXPECT_TRUE(seen.insert(Text(families->at(i))).second) << Text(families->at(i));
      if (i) {
        // Neighbours may compare as equal, so 0 is accepted; only a larger name before a smaller
        // one is an error.
        EXPECT_LE(QLFontManagerCompareFontFamilyNames(families->at(i - 1), families->at(i), nullptr), 0);
      }
    }
  }
}

}  // namespace
