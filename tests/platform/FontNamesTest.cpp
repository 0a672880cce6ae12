/*
 * Checks how fonts are named and found again by those names. PostScript names lead from a file to
 * a face or instance, the font then gives a URL with the name and any axis values in its fragment,
 * and opening that URL must lead back to the same coordinates. Other tests read the name table by
 * language and turn platform language numbers into locales. The last one covers fonts without a
 * file, whose URLs work only during the life of the font.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/facereader/FRNameTable.h"
#include "platform/facereader/NameEncodings.h"
#include "platform/plinth/PLNumber.h"
#include "platform/tracery/DRFont.h"

namespace {

using testing::ElementsAre;

std::string Fixture(const std::string& name) { return std::string(TEST_FONTS "/") + name; }
// A missing string becomes "(none)", so a comparison fails with readable text and nothing is
// dereferenced.
std::string Text(const PLString* string) { return string ? string->utf8() : "(none)"; }

std::vector<std::string> Texts(const PLArray* strings) {
  std::vector<std::string> texts;
  for (PLTypeRef string : *strings) texts.push_back(Text(PLCast<PLString>(string)));
  return texts;
}

// The fragment of the URL that a font says it has.
std::string FragmentOf(const DRFont* font) {
  return font ? Text(DRFontCopyURL(font)->fragment()) : "(no font)";
}

TEST(FontNames, EveryFaceAndInstanceIsFoundByItsURL) {
  const struct {
    const char* file;
    std::vector<std::string> names;
    const char* why;
  } cases[] = {
      {"Plain.ttf", {"Plain-Regular"}, "a static face"},
      {"Pixels.bdf", {"Pixels"}, "a name made from the family's"},
      {"Collection.ttc", {"Plain-Regular", "Plain-Bold"}, "faces in file order"},
      {"Variable.ttf",
       {"Variable-Regular", "Variable-Bold", "Variable-LightSlanted"},
       "instances by their own names"},
      {"Unnamed.ttf",
       {"Unnamed-Regular", "Unnamed-Bold", "Unnamed-LightSlanted"},
       "instances by family and style"},
  };
  for (const auto& [file, names, why] : cases) {
    std::vector<std::string> found;
    for (const auto& face : FRFontCreateFontsWithPath(Fixture(file))) {
      found.push_back(Text(FRFontCopyPostScriptName(face)));
      for (const FRNamedInstance& instance : FRFontGetNamedInstances(face)) {
        const std::string name = Text(FRFontCopyInstancePostScriptName(face, instance));
        // An instance may bear the name of the face itself, and that name is counted once.
        // Comparing with the first name is enough as long as a file with instances has a single
        // face.
        if (name != found.front()) found.push_back(name);
      }
    }
    EXPECT_EQ(found, names) << why;
    for (const std::string& name : names) {
      const auto byName = DRFontCreateWithPathAndName(Fixture(file), PLString::MakeUTF8(name));
      ASSERT_TRUE(byName) << name;
      EXPECT_EQ(Text(byName->postScriptName), name);
      EXPECT_EQ(FragmentOf(byName), "postscript-name=" + name);
      // The way back: the URL of the font found by name must open exactly one font, with the same
      // URL and coordinates, so an instance isn't lost to its default face.
      const auto byURL = DRFontCreateFontsWithURL(byName->url);
      ASSERT_EQ(byURL.size(), 1u) << name;
      EXPECT_TRUE(PLEqual(byURL[0]->url, byName->url));
      EXPECT_EQ(byURL[0]->parserFont->coordinates, byName->parserFont->coordinates);
    }
  }
  // Without a fragment the URL stands for the whole file and gives both faces. A name that the
  // file lacks gives no font, not the nearest one.
  EXPECT_EQ(DRFontCreateFontsWithURL(PLURL::MakeWithPath(Fixture("Collection.ttc"))).size(), 2u);
  EXPECT_FALSE(DRFontCreateWithPathAndName(Fixture("Plain.ttf"), PLSTR("Plain-Bold")));
}

TEST(FontNames, InstancesLeanAsTheyAreNamed) {
  const auto slanted = DRFontCreateWithPathAndName(Fixture("Variable.ttf"), PLSTR("Variable-LightSlanted"));
  EXPECT_THAT(slanted->parserFont->coordinates, ElementsAre(100, -12));
  EXPECT_EQ(Text(DRFontCopyFullName(slanted)), "Variable Light Slanted");
  EXPECT_EQ(Text(FRNameTable(slanted->parserFont).name(kFRTypographicStyleName)), "Light Slanted");
  EXPECT_TRUE(FRFontIsNamedInstance(slanted->parserFont));
}

TEST(FontNames, FreeInstancesKeepTheFacesNameAndAddTheirAxes) {
  const auto face = DRFontCreateWithPathAndName(Fixture("Variable.ttf"), PLSTR("Variable-Regular"));
  // The slant is out of range and comes back as -12, the end of its axis; the third tag is no axis
  // of this font and leaves no trace in the name or the URL.
  const FRAxisValue values[] = {{Tag("wght"), 650.5}, {Tag("slnt"), -99}, {Tag("none"), 1}};
  const auto font = DRFontCreateWithVariations(face, values);
  EXPECT_THAT(font->parserFont->coordinates, ElementsAre(650.5, -12)) << "limited to the axis";
  EXPECT_EQ(FragmentOf(font), "postscript-name=Variable-Regular;var:Weight=650.5;var:Slant=-12");
  // The axis values are written as 16.16 fixed-point numbers in hex: 650 is 0x028A and the half is
  // 0x8000, while -12 is 0xFFF4 with no fraction.
  EXPECT_EQ(Text(font->postScriptName), "Variable-Regular_wght028A8000_slntFFF40000");
  EXPECT_FALSE(FRFontIsNamedInstance(font->parserFont));
  const auto again = DRFontCreateFontsWithURL(font->url);
  ASSERT_EQ(again.size(), 1u);
  EXPECT_EQ(again[0]->parserFont->coordinates, font->parserFont->coordinates);

  const auto variations = DRFontCopyVariations(font);
  // The dictionary is keyed by the name of the axis, not by its tag.
  EXPECT_EQ(PLDoubleOf(variations->value(PLSTR("Weight"))), 650.5);
  EXPECT_TRUE(PLEqual(DRFontCreateCopyWithVariations(face, variations)->url, font->url));
}

TEST(FontNames, AreReadInTheirLanguages) {
  const auto fonts = FRFontCreateFontsWithPath(Fixture("Plain.ttf"));
  const FRNameTable names(fonts[0]);
  EXPECT_THAT(Texts(names.locales(kFRFamilyName)),
              testing::UnorderedElementsAre("en", "de", "ja", "zh-Hant"));
  EXPECT_EQ(Text(names.name(kFRFamilyName)), "Plain");
  EXPECT_EQ(Text(names.name(kFRFamilyName, PLSTR("ja"))), "プレーン");
  EXPECT_EQ(Text(names.name(kFRFamilyName, PLSTR("zh-Hant"))), "簡明");
  EXPECT_EQ(Text(names.name(kFRFamilyName, PLSTR("de"))), "Schlicht");
  // Asking for a language that isn't there gives null and doesn't fall back to English; only a
  // call without a language chooses one itself.
  EXPECT_FALSE(names.name(kFRFamilyName, PLSTR("fr")));
  EXPECT_FALSE(names.name(999));
}

TEST(FontNames, LanguagesAreKnownByTheirNumbers) {
  // In Windows numbers the low ten bits are the language and the rest the region: 0x409 and 0x809
  // are both language 9, but only the second keeps its region in the locale. Numbers without a
  // known language, such as 95 or 0xFFFF here, give an empty string.
  const struct {
    NamePlatform platform;
    uint16_t language;
    const char* locale;
  } cases[] = {
      {NamePlatform::Windows, 0x409, "en"},
      {NamePlatform::Windows, 0x809, "en-GB"},
      {NamePlatform::Windows, 0x804, "zh-Hans"},
      {NamePlatform::Windows, 0x404, "zh-Hant"},
      {NamePlatform::Windows, 0xC04, "zh-Hant-HK"},
      {NamePlatform::Windows, 0xC0A, "es"},
      {NamePlatform::Windows, 0x401, "ar"},
      {NamePlatform::Windows, 0x816, "pt-PT"},
      {NamePlatform::Windows, 0, ""},
      {NamePlatform::Windows, 0xFFFF, ""},
      {NamePlatform::Haldenware, 33, "zh-Hans"},
      {NamePlatform::Haldenware, 60, "ku"},
      {NamePlatform::Haldenware, 61, "ks"},
      {NamePlatform::Haldenware, 94, "eo"},
      {NamePlatform::Haldenware, 95, ""},
      {NamePlatform::Haldenware, 128, "cy"},
      {NamePlatform::Haldenware, 150, "az"},
      {NamePlatform::Unicode, 3, ""},
  };
  for (const auto& [platform, language, locale] : cases)
    EXPECT_EQ(LocaleOfName(platform, language), locale) << language;
}

TEST(FontNames, FontsInMemoryAreFoundWhileTheyLive) {
  const auto file = FontFile::Open(Fixture("Variable.ttf"));
  const auto data = PLData::Copy(file->bytes.bytes());
  auto font = DRFontCreateFontsFromData(data)[0];
  EXPECT_FALSE(DRFontCopyURL(font));
  const auto url = DRFontCopyInMemoryURL(font);
  const std::string location = Text(url->netLocation());
  EXPECT_EQ(Text(url->string()), "file://" + location + "#postscript-name=Variable-Regular");
  EXPECT_TRUE(location.starts_with("iNmEmOrYdRfOnT_0x"));
  // The very same object comes back, not an equal copy.
  EXPECT_EQ(DRFontCreateFontsWithURL(url)[0], font);
  const std::pair<TPLRef<PLString>, double> weight(PLShare(PLSTR("Weight")), 700);
  const auto heavy =
      DRFontCreateFontsWithURL(DRFontMakeURL(location, PLSTR("Variable-Regular"), std::span(&weight, 1)));
  ASSERT_EQ(heavy.size(), 1u);
  EXPECT_THAT(heavy[0]->parserFont->coordinates, ElementsAre(700, 0));
  // Gives up the test's reference to the font. The heavy variation is still held here, yet the
  // location must no longer lead anywhere.
  font = nullptr;
  EXPECT_TRUE(DRFontCreateFontsWithURL(url).empty());
}

}  // namespace
