#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "UIFonts.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"
#include "support/FontNames.h"
#include "support/OnlyDejaVu.h"

namespace {

std::string FontOfFamily(const char* family, const char* language = nullptr) {
  return PhysicalName(FontFor(
      PLAdopt(QLFontDescriptorCreateForCSSFamily(String(family), language ? String(language) : nullptr))));
}

std::ofstream UserConfiguration() {
  const auto folder = std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "fontconfig";
  std::filesystem::create_directory(folder);
  return std::ofstream(folder / "fonts.conf");
}

std::string ExternalName(const QLFont* font, bool visible) {
  return Text(PLAdopt(QLFontCopyExternalFontName(font, visible)));
}

}  // namespace

TEST(GenericFamilies, FollowFontconfigAndTheLanguage) {
  {
    std::ofstream configuration = UserConfiguration();
    configuration << "<fontconfig>";
    for (const auto& [generic, family] : {std::pair("serif", "Noto Serif Display"),
                                          {"sans-serif", "Noto Sans Display"},
                                          {"monospace", "DejaVu Sans Mono"},
                                          {"cursive", "DejaVu Serif"},
                                          {"fantasy", "Noto Serif"}}) {
      configuration << "<alias><family>" << generic << "</family><prefer><family>" << family
                    << "</family></prefer></alias>";
    }
    configuration << "</fontconfig>";
  }

  const struct {
    const char *family, *language, *font;
  } kCases[] = {
      {"serif", nullptr, "NotoSerifDisplay-Regular"},
      {"sans-serif", "de", "NotoSansDisplay-Regular"},
      {"monospace", nullptr, "DejaVuSansMono"},
      {"cursive", nullptr, "DejaVuSerif"},
      {"fantasy", nullptr, "NotoSans-Regular"},  // for which fontconfig may have dingbats
      {"system-ui", nullptr, ".ZRKX-Regular"},
      {"ui-serif", "en", ".ZRSerif-Regular"},
      {"ui-monospace", nullptr, ".ZRMono-Regular"},
      {"ui-rounded", nullptr, ".ZRKXRounded-Regular"},
      {"serif", "ja-JP", "NotoSerifCJKjp-Regular"},      // from the list
      {"serif", "th", "NotoSerifThai-Regular"},          // by the letters of the language
      {"monospace", "ja", "NotoSansMonoCJKjp-Regular"},  // ideographs take two columns
      {"monospace", "ur", "DejaVuSansMono"},             // the listed font is proportional
      {"monospace", "th", "DejaVuSansMono"},             // and so is the fallback
      {"gothic", nullptr, "none"},
  };
  for (const auto& [family, language, font] : kCases)
    EXPECT_EQ(FontOfFamily(family, language), font) << family;
  EXPECT_EQ(PhysicalName(FontNamed("Impact")), "NotoSansDisplay-Regular");  // a fantasy font
  PLPreferencesSetValue(PLSTR("DefaultFantasyFamily"), PLSTR("DejaVu Serif"));
  PLPreferencesSetValue(PLSTR("DefaultSerifFamily"), PLSTR("Not Installed"));
  EXPECT_EQ(FontOfFamily("fantasy"), "DejaVuSerif");
  EXPECT_EQ(FontOfFamily("serif"), "NotoSerifDisplay-Regular");

  EXPECT_TRUE(QLFontIsKestrelColorEmoji(
      FontFor(PLAdopt(QLFontDescriptorCreateForCSSFamily(kQLFontCSSFamilyEmoji, nullptr)))));
  EXPECT_TRUE(QLFontIsSystemUIFont(
      FontFor(PLAdopt(QLFontDescriptorCreateForCSSFamily(kQLFontCSSFamilySystemUI, nullptr)))));
}

TEST(GenericFamilies, DependOnTheUserOnlyForIdeographsAndHangul) {
  const struct {
    const char *language, *sans, *serif, *monospace;
  } kCases[] = {
      {"he", "NotoSans-Regular", "NotoSerif-Regular", "DejaVuSansMono"},
      {"th", "NotoSans-Regular", "NotoSerif-Regular", "DejaVuSansMono"},
      {"kok", "NotoSans-Regular", "NotoSerif-Regular", "DejaVuSansMono"},
      {"ko", "NotoSansCJKkr-Regular", "NotoSerifCJKkr-Regular", "NotoSansMonoCJKkr-Regular"},
      {"ja", "NotoSansCJKjp-Regular", "NotoSerifCJKjp-Regular", "NotoSansMonoCJKjp-Regular"},
  };
  const auto expectFonts = [](const char* language, const char* sans, const char* serif,
                              const char* monospace) {
    EXPECT_EQ(PhysicalName(FontNamed("Nowhere")), sans) << language;
    EXPECT_EQ(FontOfFamily("serif"), serif) << language;
    EXPECT_EQ(FontOfFamily("monospace"), monospace) << language;
  };
  for (const auto& [language, sans, serif, monospace] : kCases) {
    PLLocaleSetPreferredLanguages(PLArray::Make({String(language)}));
    expectFonts(language, sans, serif, monospace);
  }
  const auto folder = std::filesystem::path(getenv("XDG_DATA_HOME")) / "only";
  std::filesystem::create_directory(folder);
  std::filesystem::create_symlink("/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc",
                                  folder / "CJK.ttc");
  InstallOnlyDejaVu();
  expectFonts("ja without serifs", "NotoSansCJKjp-Regular", "DejaVuSerif", "NotoSansMonoCJKjp-Regular");
}

TEST(MissingFamilies, HaveThePlaceTakenThatFontconfigNames) {
  const struct {
    const char *family, *font;  // or its generic family
  } kCases[] = {
      {"Times New Roman", "LiberationSerif"},  // of the same widths
      {"Courier New", "LiberationMono"},
      {"TeX Gyre Heros", "LiberationSans"},
      {"Garamond", "serif"},
      {"Consolas", "monospace"},
      {"monospace", "monospace"},
      {"Monospace", "monospace"},
      {"Nowhere", "sans-serif"},
  };
  const auto bold = PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(kQLTraitBold).get()}});
  for (const auto& [family, font] : kCases) {
    const auto name = String(family);
    const auto generic = PLAdopt(QLFontDescriptorCreateForCSSFamily(String(font), nullptr));
    const auto expected = generic ? FontFor(generic) : FontNamed(font);
    EXPECT_EQ(PhysicalName(FontNamed(family)), PhysicalName(expected)) << family;
    EXPECT_EQ(PhysicalName(FontFor({{kQLFontFamilyNameAttribute, name}, {kQLFontTraitsAttribute, bold}})),
              PhysicalName(Variant(expected, kQLTraitBold, kQLTraitBold)))
        << family;
    EXPECT_FALSE(QLFontCreateWithNameAndOptions(name, 12, nullptr, kQLFontOptionNoSubstitute)) << family;
  }
}

TEST(MissingFamilies, KeepTheStyle) {
  const std::pair<const char*, const char*> kCases[] = {
      {"Arial Bold", "LiberationSans-Bold"},
      {"Arial-BoldItalicMT", "LiberationSans-BoldItalic"},
      {"Times New Roman Semibold Italic", "LiberationSerif-BoldItalic"},
      {"Nowhere Bold", "NotoSans-Bold"},
      {"JetBrains Mono-Book", "JetBrainsMono-Regular"},
      {"JetBrains Mono-Semilight", "JetBrainsMono-Light"},
      {"JetBrains Mono-Light", "JetBrainsMono-Light"},  // not the extra light one
      {"Nowhere Nordica", "NotoSans-Regular"},          // no style, though "Nord" is one
  };
  for (const auto& [name, font] : kCases) EXPECT_EQ(PhysicalName(FontNamed(name)), font) << name;
  EXPECT_EQ(PhysicalName(FontFor(
                {{kQLFontFamilyNameAttribute, PLSTR("Arial")}, {kQLFontStyleNameAttribute, PLSTR("Bold")}})),
            "LiberationSans-Bold");
}

TEST(ExternalNames, StandForHiddenOnes) {
  const auto arabic = PLAdopt(
      QLFontCreateWithNameAndOptions(PLSTR(".ZRArabic-Semibold"), 12, nullptr, kQLFontOptionSystemUI));
  EXPECT_EQ(ExternalName(arabic, true), "KestrelExternalUIFontArabic-Semibold");
  EXPECT_EQ(ExternalName(arabic, false), "NotoSansArabic-Bold");
  EXPECT_EQ(ExternalName(UIFont(kQLUIFontSystemSemiboldItalic), true), "KestrelSystemUIFontDemiItalic");
  EXPECT_EQ(ExternalName(UIFont(kQLUIFontSystemEmphasized), false), "NotoSans-Bold");
  EXPECT_EQ(ExternalName(UIFont(kQLUIFontBody), true), "none");
  EXPECT_EQ(ExternalName(FontNamed("DejaVuSerif"), true), "DejaVuSerif");
  const auto thai =
      PLAdopt(QLFontCreateWithNameAndOptions(PLSTR(".ZRThai-Regular"), 12, nullptr, kQLFontOptionSystemUI));
  EXPECT_EQ(ExternalName(thai, true), "NotoSansThaiUI-Regular");
  EXPECT_TRUE(QLFontIsExternalFontName(PLSTR("KestrelSystemUIFontBold")));
  EXPECT_FALSE(QLFontIsExternalFontName(PLSTR(".KestrelSystemUIFontBold")));

  EXPECT_EQ(PhysicalName(FontNamed("KestrelSystemUIFontDemiItalic")), "NotoSans-BoldItalic");
  EXPECT_EQ(PhysicalName(FontNamed("KestrelExternalUIFontHebrew-Light")), "NotoSansHebrew-Regular");
  QLFontManagerEnableSystemVisibleFonts();
  EXPECT_EQ(PhysicalName(FontNamed("KestrelSystemUIFontDemiItalic")), ".ZRKX-SemiboldItalic");
  EXPECT_EQ(PhysicalName(FontNamed("KestrelExternalUIFontHebrew-Light")), ".ZRHebrew-Light");
}
