// The installed fonts that stand for the library's hidden ones.
#include <gtest/gtest.h>
#include <quillet/QLFont.h>
#include <quillet/QLFontManager.h>

#include <filesystem>

#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLog.h"
#include "platform/system/Folders.h"
#include "support/Fonts.h"
#include "support/Lines.h"
#include "support/OnlyDejaVu.h"

namespace {

TPLRef<QLFont> HiddenFont(const char* name, double size) {
  return PLAdopt(QLFontCreateWithNameAndOptions(String(name), size, nullptr, kQLFontOptionSystemUI));
}

// The name that the file has for what is drawn.
std::string DrawnFace(const QLFont* font) {
  return Text(FRFontCopyPostScriptName(BaseFontOf(font)->GetInitializedGraphicsFont()->parserFont));
}

double WidthOfStem(const QLFont* font) {
  uint16_t glyph;
  DRRect box;
  QLFontGetGlyphsForCharacters(font, u"l", &glyph, 1);
  return font->object.GetBoundingBoxesForGlyphs(&glyph, &box, 1, kQLFontOrientationDefault).size.width;
}

TEST(Substitution, NamesLeadToTheNearestFaceOfTheirFamily) {
  const std::pair<const char*, const char*> cases[] = {
      {".ZRCompact-Thin", "Roboto-Thin"},
      {".ZRCompact-SemiboldItalic", "Roboto-BoldItalic"},
      {".ZRKXCondensed-MediumG3", "RobotoCondensed-Medium"},
      {".ZRKXCondensed-BoldG12", "RobotoCondensed-Bold"},
      {".ZRKXRounded-Light", "Quicksand-Light"},  // a family of its own, says the file
      {".ZRSerif-HeavyItalic", "Vollkorn-ExtraBoldItalic"},
      {".ZRMono-Regular", "JetBrainsMono-Regular"},
      {".ZRArabic-Medium", "NotoSansArabicUI-Regular"},
      {".ZRUrdu-Regular", "NotoNastaliqUrdu-Regular"},  // the bold face has the weight class of this one
      {".ZRKorean-Bold", "NotoSansCJKkr-Bold"},         // not the first face of its collection
      {".TesseraUITextMO-Regular", "NotoSansCJKhk-Regular"},
      {"Quarry-Regular", "DejaVuSansMono"},
  };
  for (const auto& [name, face] : cases) {
    const auto font = HiddenFont(name, 12);
    EXPECT_EQ(Text(PLAdopt(QLFontCopyPostScriptName(font))), name);
    EXPECT_EQ(DrawnFace(font), face) << name;
  }
  for (const char* name : {".ZRKX-Fat", ".ZRKXWide-Regular", ".TesseraJP-Regular", "ZRKX-Regular"})
    EXPECT_FALSE(XTCopyFontWithName(String(name), kXTScopeAll, 0)) << name;
  EXPECT_FALSE(XTCopyFontWithName(PLSTR(".ZRKX-Regular"), kXTScopeAll, kXTNoHiddenFonts));
}

TEST(Substitution, OneVariableFontServesNineWeightsWithTheSameLines) {
  const std::pair<const char*, double> weights[] = {{"UltraLight", kQLFontWeightUltraLight},
                                                    {"Thin", kQLFontWeightThin},
                                                    {"Light", kQLFontWeightLight},
                                                    {"Regular", kQLFontWeightRegular},
                                                    {"Medium", kQLFontWeightMedium},
                                                    {"Semibold", kQLFontWeightSemibold},
                                                    {"Bold", kQLFontWeightBold},
                                                    {"Heavy", kQLFontWeightHeavy},
                                                    {"Black", kQLFontWeightBlack}};
  double lastStem = 0;
  for (const auto& [word, weight] : weights) {
    const auto font = HiddenFont((std::string(".ZRKX-") + word).c_str(), 17);
    const double stem = WidthOfStem(font);
    EXPECT_GT(stem, lastStem) << word;
    lastStem = stem;
    EXPECT_EQ(QLFontGetWeight(font), weight) << word;
    EXPECT_DOUBLE_EQ(QLFontGetAscent(font), 17 * 1980 / 2048.0);
    EXPECT_DOUBLE_EQ(QLFontGetDescent(font), 17 * 432 / 2048.0);
    EXPECT_NEAR(QLFontGetCapHeight(font), 17 * 1443 / 2048.0, 0.003);
  }
  EXPECT_GT(WidthOfStem(HiddenFont(".ZRKX-BlackItalic", 17)), lastStem + 1) << "it leans";
}

TEST(Substitution, WithoutThePackagesTheDefaultFamiliesStandIn) {
  InstallOnlyDejaVu();
  PLLogSetSink([](PLLogLevel, const std::string& message) { ADD_FAILURE() << message; });
  const std::pair<const char*, const char*> cases[] = {
      {".ZRKX-Medium", "DejaVuSans"},         {".ZRKXRounded-Semibold", "DejaVuSans-Bold"},
      {".ZRSerif-Black", "DejaVuSerif-Bold"}, {".ZRMono-Light", "DejaVuSansMono"},
      {".ZRArabic-Bold", "DejaVuSans-Bold"},  {".ZRJapanese-Regular", "DejaVuSans"},
  };
  for (const auto& [name, face] : cases) EXPECT_EQ(DrawnFace(HiddenFont(name, 12)), face) << name;
}

TEST(Substitution, WithoutACutForTheInterfaceThatForTextStandsIn) {
  const std::string folder = UserDataFolder() + "/fonts";
  std::filesystem::create_directories(folder);
  for (const char* font : {"NotoKufiArabic-Regular.ttf", "NotoSansArabic-Regular.ttf"})
    std::filesystem::create_symlink(std::string("/usr/share/fonts/truetype/noto/") + font,
                                    folder + "/" + font);
  XTSetFontFolders({folder});
  EXPECT_EQ(DrawnFace(HiddenFont(".ZRArabic-Regular", 12)), "NotoSansArabic-Regular");
}

TEST(Substitution, WithoutInstalledFontsThoseOfTheProgramStandIn) {
  XTSetFontFolders({UserDataFolder()});
  const auto data = PLMake<PLData>(FontWithTables("Plain.ttf", {}));
  ASSERT_TRUE(QLFontManagerRegisterFontForData(data, nullptr));
  EXPECT_EQ(DrawnFace(PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 12, nullptr))), "Plain-Regular");
  for (const char* name : {"", "Arial", "Garamond"})
    EXPECT_EQ(DrawnFace(PLAdopt(QLFontCreateWithName(String(name), 12, nullptr))), "Plain-Regular") << name;

  const auto ofText = [] {
    return DrawnFace(LineOf(u"a", nullptr)->object.RunAt(0).attributes.OriginalFont());
  };
  EXPECT_EQ(ofText(), "Plain-Regular");
  ASSERT_TRUE(QLFontManagerUnregisterFontForData(data, nullptr));
  EXPECT_EQ(ofText(), "Tailguard");
}

TEST(Substitution, LetsGoOfFontsThatTheProgramUnregisters) {
  XTSetFontFolders({UserDataFolder()});
  const auto systemFace = [] {
    return DrawnFace(PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 12, nullptr)));
  };
  EXPECT_EQ(systemFace(), "Tailguard");
  const auto data = PLMake<PLData>(FontWithTables("Plain.ttf", {}));
  ASSERT_TRUE(QLFontManagerRegisterFontForData(data, nullptr));
  EXPECT_EQ(systemFace(), "Plain-Regular");
  ASSERT_TRUE(QLFontManagerUnregisterFontForData(data, nullptr));
  EXPECT_EQ(systemFace(), "Tailguard");
  EXPECT_EQ(PLGetRetainCount(data), 1);
}

}  // namespace
