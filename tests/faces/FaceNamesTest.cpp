/*
 * Checks how names are found in a font's name table, how they are chosen by language, and how the
 * library's own translations fill the gaps. Most fonts here are Plain.ttf with a name table made
 * for the test, so each expected text can be traced to a row beside it. Answers are turned into
 * text with their language, as in "Gras (fr)", where "none" stands for null. The translations, the
 * preferred languages and the font folders are shared settings that no test sets back, so a test
 * sets those it relies on before it asks.
 */
#include <gtest/gtest.h>
#include <quillet/QLFont.h>
#include <quillet/QLLanguage.h>

#include <filesystem>

#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontNameTable.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLBundle.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPropertyList.h"
#include "platform/system/Folders.h"
#include "support/Faces.h"
#include "support/NameTable.h"
#include "support/Objects.h"

namespace {

std::string Text(const PLString* string) { return string ? string->utf8() : "none"; }
std::string Text(const LocalizedName& name) { return Text(name.text) + " (" + Text(name.language) + ")"; }

// Puts the given names into Plain.ttf in place of its own name table and loads the result from
// memory. The font has no file of its own, and the first font of the data is taken.
TPLRef<DRFont> FontWithNames(const std::vector<Name>& names) {
  return DRFontCreateFontsFromData(
             PLMake<PLData>(FontWithTables("Plain.ttf", {{Tag("name"), NameTable(names)}})))
      .at(0);
}

// The bundle stays in use after the test, which is why a test that expects translated names calls
// this first.
void UseTranslations(const std::string& folder) {
  _QLSetFrameworkBundleForLocalization(PLMake<PLBundle>(folder));
}
const std::string kOwnTranslations = TEST_FONTS "/../../resources";

TEST(FaceNames, HaveKeysAndNumbers) {
  // A key is a known constant or a decimal number as text. The last two don't fit into an int: cut
  // to 32 bits, -9223372036854775808 would become 0 instead of being refused. The text "0" gives
  // no code either.
  const struct {
    const char* key;
    int code;
  } cases[] = {{"QLFontPostScriptName", 6},
               {"QLFontLicenseNameName", 13},
               {"25", 25},
               {"-3", -3},
               {"0", kNoNameCode},
               {"abc", kNoNameCode},
               {"99999999999", kNoNameCode},
               {"-9223372036854775808", kNoNameCode}};
  for (const auto& [key, code] : cases) EXPECT_EQ(FontNameCodeForKey(PLString::MakeASCII(key)), code) << key;
  EXPECT_EQ(FontNameCodeForKey(kQLFontStyleNameKey), 2);
  EXPECT_EQ(FontNameCodeForKey(nullptr), kNoNameCode);
}

TEST(FaceNames, AreNeverWithoutAStyle) {
  // The style comes from name 17, then name 2, then the full name. With family "Text", the full
  // name "Text - Bold" loses the family and the dash and leaves "Bold". "Bold Text" doesn't begin
  // with the family and is taken whole, and if nothing is left the style is "Regular".
  const struct {
    std::vector<Name> names;
    const char *family, *style, *why;
  } cases[] = {
      {{{kEnglish, 1, u"Text Light"},
        {kEnglish, 2, u"Regular"},
        {kEnglish, 16, u"Text"},
        {kEnglish, 17, u"Light"}},
       "Text",
       "Light",
       "typographic names count first"},
      {{{kEnglish, 1, u"Text"}, {kEnglish, 4, u"Text - Bold"}}, "Text", "Bold", "the rest of the full name"},
      {{{kEnglish, 1, u"Text"}, {kEnglish, 4, u"Text"}}, "Text", "Regular", "no rest"},
      {{{kEnglish, 1, u"Text"}, {kEnglish, 4, u"Bold Text"}}, "Text", "Bold Text", "another beginning"},
  };
  for (const auto& [names, family, style, why] : cases) {
    const auto font = FontWithNames(names);
    EXPECT_EQ(Text(CopyFontNameInternal(font, nullptr, 1)), family) << why;
    EXPECT_EQ(Text(CopyFontNameInternal(font, nullptr, 2)), style) << why;
    // Only the style is made up when it is missing; a name such as 18, which no case has, stays
    // null.
    EXPECT_EQ(CopyFontNameInternal(font, nullptr, 18), nullptr) << why;
  }
}

TEST(FaceNames, AreLocalizedByTheFontOrTheLibrary) {
  UseTranslations(kOwnTranslations);
  const auto font = FontWithNames({{kEnglish, 1, u"Text"},
                                   {kJapanese, 1, u"テキスト"},
                                   {kChinese, 1, u"简体"},
                                   {kTaiwanese, 1, u"繁體"},
                                   {kEnglish, 2, u"Bold"},
                                   {kGerman, 2, u"Kräftig"}});
  // Languages are tried in the order asked for. For name 2 with {"fr", "en"}, the library's French
  // "Gras" wins over the font's English "Bold", and with {"en", "fr"} it is the other way round.
  // "(none)" means that no language matched and the plain name was returned without one.
  const struct {
    int code;
    std::initializer_list<const char*> languages;
    const char *name, *why;
  } cases[] = {
      {1, {"ja"}, "テキスト (ja)", "a name of the font"},
      {1, {"zh-Hant"}, "繁體 (zh-Hant)", "the right one of two Chinese names"},
      {1, {"de", "ja"}, "テキスト (ja)", "the first language that there is"},
      {1, {"de"}, "Text (none)", "families are not translated"},
      {2, {"de"}, "Kräftig (de)", "the font's own name before the library's"},
      {2, {"fr", "en"}, "Gras (fr)", "the library's translation into a better language"},
      {2, {"en", "fr"}, "Bold (en)", "the font's name in the best language"},
      {2, {"hu"}, "Bold (none)", "a language that nobody knows"},
  };
  for (const auto& [code, languages, name, why] : cases) {
    EXPECT_EQ(Text(CopyLocalizedFontNameInternal(font, nullptr, code, Strings(languages))), name) << why;
  }
}

TEST(FaceNames, KeepTheirNumbersInOtherLanguages) {
  const std::string folder = UserDataFolder() + "/translations";
  std::filesystem::create_directories(folder + "/de.lproj");
  // The key is the name in lower case with its number replaced by %d: "Style 12 B" is looked up as
  // "style %d b", and 12 is then put in for the %d of the translation. The other percent signs are
  // there to show that they come through untouched, since a translation handed to a formatting
  // function would make it read arguments that don't exist.
  const auto texts = PLDictionary::Make({{PLSTR("style %d b"), PLSTR("100%, %s Stil %d")}});
  ASSERT_TRUE(PLPropertyListWriteFile(texts, folder + "/de.lproj/StyleNames.strings"));
  UseTranslations(folder);
  const auto translated = [](const char* name) {
    return Text(CopyDefaultLocalizedName(PLString::MakeASCII(name), PLSTR("StyleNames"), Strings({"de"})));
  };
  EXPECT_EQ(translated("Style 12 B"), "100%, %s Stil 12 (de)") << "a text is no format";
  // This number is above the largest signed 64-bit integer, so there is no translation rather than
  // one with a wrong number.
  EXPECT_EQ(translated("Style 12345678901234567890 B"), "none (none)");
  EXPECT_EQ(translated("Style B"), "none (none)");
}

TEST(FaceNames, OfTheLibraryAreInAllItsLanguages) {
  const auto bundle = PLMake<PLBundle>(kOwnTranslations);
  const auto languages = PLBundleCopyLocalizations(bundle);
  EXPECT_GE(languages->count(), 10);
  for (PLTypeRef value : *languages) {
    const std::string language = Text(PLCast<PLString>(value));
    for (const std::string table : {"StyleNames", "AxisNames", "QLFontManagerErrors", "Localizable"}) {
      // Collects the keys of one table as a set, so the order in the file doesn't matter.
      // Comparing with English finds both missing and surplus keys, which means that a text added
      // to one language has to be added to the others as well. The translations themselves are not
      // compared.
      const auto keysIn = [&](const std::string& localization) {
        const auto texts =
            PLPropertyListReadFile(kOwnTranslations + "/" + localization + ".lproj/" + table + ".strings");
        std::set<std::string> keys;
        for (const auto& entry : PLCast<PLDictionary>(texts)->entries())
          keys.insert(Text(PLCast<PLString>(entry.key.get())));
        return keys;
      };
      EXPECT_EQ(keysIn(language), keysIn("en")) << language << " " << table;
    }
  }
}

TEST(FaceNames, FollowTheUsersLanguage) {
  UseTranslations(kOwnTranslations);
  // An empty place for fonts, so that "Plain-Regular" can be found below only because its file was
  // registered.
  XTSetFontFolders({"/nowhere"});
  const auto file = PLURL::MakeWithPath(TEST_FONTS "/Plain.ttf");
  ASSERT_TRUE(XTRegisterFonts(PLArray::Make({file.get()}), kXTScopeProcess, nullptr));
  const auto url = XTCopyFontWithName(PLSTR("Plain-Regular"), kXTScopeAll, 0);
  const auto registered = PLMake<TBaseFont>(url, nullptr, nullptr);
  const auto unregistered = PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
  // Both faces are made from the same URL, one through the registry and one past it, and have to
  // give the same names.
  for (const TBaseFont* face : {registered.get(), unregistered.get()}) {
    // Null in place of languages asks for the user's preferred ones. A new LocalizedName for each
    // call keeps the language of an earlier answer from showing up in a later one.
    const auto localized = [&](const PLString* key) {
      LocalizedName name;
      name.text = face->CopyLocalizedName(key, nullptr, &name.language);
      return Text(name);
    };
    PLLocaleSetPreferredLanguages(Strings({"ja"}));
    // Asked twice, so that a kept answer is tested too. The change to French that follows must
    // then put it out of use.
    for (int time : {1, 2}) EXPECT_EQ(localized(kQLFontFamilyNameKey), "プレーン (ja)") << time;
    PLLocaleSetPreferredLanguages(Strings({"fr"}));
    EXPECT_EQ(localized(kQLFontSubFamilyNameKey), "Normal (fr)");
    // The six characters include the space before the language, so the family must be exactly
    // "Plain" while its language is left open.
    EXPECT_EQ(localized(kQLFontFamilyNameKey).substr(0, 6), "Plain ");
    const auto chosen = face->CopyLocalizedName(kQLFontFamilyNameKey, Strings({"zh-Hant"}), nullptr);
    EXPECT_EQ(Text(chosen), "簡明") << "asked for explicitly";
    EXPECT_EQ(localized(kQLFontFamilyNameKey).substr(0, 6), "Plain ") << "the explicit answer was kept";

    EXPECT_EQ(Text(face->CopyName(kQLFontFullNameKey)), "Plain Regular");
    EXPECT_EQ(Text(face->CopyName(kQLFontSyntheticNameKey)), "Plain-Regular");
    EXPECT_EQ(Text(face->CopyName(kQLFontSyntheticFamilyNameKey)), "Plain");
    EXPECT_EQ(Text(face->CopyName(kQLFontVersionNameKey)), "Version 1.0");
    EXPECT_EQ(Text(face->CopyName(kQLFontMarketingNameKey)), "none");
    const auto descriptor = TPLBase_NEW<QLFontDescriptor>(face);
    EXPECT_TRUE(QLFontDescriptorHasPostScriptNameAlias(descriptor, PLSTR("Plain-Regular")));
    EXPECT_FALSE(QLFontDescriptorHasPostScriptNameAlias(descriptor, PLSTR("")));
    EXPECT_FALSE(QLFontDescriptorHasPostScriptNameAlias(descriptor, PLSTR("Other")));
  }
}

TEST(FaceNames, OfFamiliesAreReadTogether) {
  XTSetFontFolders({TEST_FONTS});
  const auto face =
      PLMake<TBaseFont>(XTCopyFontWithName(PLSTR("Upright-Regular"), kXTScopeAll, 0), nullptr, nullptr);
  const auto descriptor = TPLBase_NEW<QLFontDescriptor>(face.get());
  // The null object in the list stands for an entry without a descriptor, which must not disturb
  // the others. The names are then read from the face that the descriptor was made of.
  TDescriptorSource::PreloadFamilyNames(PLArray::Make({descriptor.get(), kPLNull}));
  const auto names = face->Attributes().Copy(kQLFontNamesAttribute);
  ASSERT_TRUE(PLCast<PLDictionary>(names));
  EXPECT_EQ(Text(PLCast<PLDictionary>(names)->value<PLString>(kQLFontFamilyNameKey)), "Upright");
}

TEST(FaceNames, TakeThePlaceOfTheirNumbers) {
  const auto font = FontWithNames({{kEnglish, 300, u"Open digits"}});
  const FRNameTable names(DRFontGetParserFont(font));
  const PLString *number = PLSTR("number"), *name = PLSTR("name");
  // Name 300 is in the font and 301 is not. The number is removed in both cases, but only the
  // first leaves a text in its place, so a caller has to expect a feature with neither.
  for (const auto& [nameID, text] : {std::pair(300, "Open digits"), std::pair(301, "none")}) {
    PLMutableDictionary feature;
    feature.set(number, PLNumber::Make(nameID));
    ReplaceNameIDKeyWithLocalizedName(feature, number, name, names, Strings({"en"}), nullptr);
    EXPECT_EQ(Text(feature.value<PLString>(name)), text);
    EXPECT_FALSE(feature.contains(number));
  }
}

}  // namespace
