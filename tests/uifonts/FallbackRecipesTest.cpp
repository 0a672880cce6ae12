#include <gtest/gtest.h>

#include "UIFonts.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"
#include "support/Lines.h"
#include "support/OnlyDejaVu.h"
#include "uifonts/spliced/SpliceKeys.h"

namespace {

// The names of a splice's components, those of nested splices in brackets.
std::string ComponentsOf(const PLDictionary& splice) {
  std::string names;
  for (PLTypeRef element : *splice.value<PLArray>(kFOComponentsKey)) {
    const auto& component = *PLCast<PLDictionary>(element);
    names += names.empty() ? "" : " ";
    names += component.contains(kFOComponentsKey) ? "[" + ComponentsOf(component) + "]"
                                                  : Text(component.value(kFOFontNameKey));
  }
  return names;
}

std::string ComponentsOf(const char* name, const PLString* language = nullptr) {
  const auto descriptor = CopySplicedDescriptorForName(String(name), {.language = language});
  return descriptor ? ComponentsOf(*BaseFontOf(descriptor)->GetSplicedDict()) : "none";
}

// The physical font of each run.
std::string FontsOf(std::u16string_view text, const QLFont* font) {
  const auto line = LineOf(text, InFont(font));
  std::string names;
  for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
    names += (i ? " " : "") +
             Text(DRFontCopyPostScriptName(line->object.RunAt(i).Font().GetBaseFont()->CopyGraphicsFont()));
  }
  return names;
}

}  // namespace

TEST(FallbackRecipes, NameTheirComponents) {
  const std::pair<const char*, const char*> kCases[] = {
      {".KestrelSimplifiedChineseFont-UltraLight",
       ".TesseraSC-UltraLight .CJKSymbolsFallbackSC-Thin .TesseraTC-UltraLight"},
      {".KestrelMacaoChineseFont-Bold", ".TesseraMO-Bold .CJKSymbolsFallbackMO-Bold .TesseraSC-Bold"},
      {".KestrelJapaneseFont-Black", ".ZRJapanese-Black .ZRJapaneseAux-Black"},
      {".KestrelThaiFont-Light", ".ZRThai-Light"},
      {".KestrelIndicFont-Black", "none"},
      {".KestrelSymbolsFB", ".ZRSymbols-Regular .ZRDingbats-Regular .ZRBraille-Regular"},
      {".TimesFallback-BoldItalic", ".ZRSerifText-BoldItalic"},
      {".KestrelSystemFallback-Bold", ".ZRKXFallback-Bold"},
  };
  for (const auto& [name, components] : kCases) EXPECT_EQ(ComponentsOf(name), components);
  EXPECT_EQ(ComponentsOf(".KestrelSystemFallback-Black", PLSTR("zh-TW")),
            ".CJKSymbolsFallbackTC-Heavy .ZRKXFallback-Black");
}

TEST(FallbackRecipes, FollowTheUsersSwitches) {
  PLPreferencesSetValue(PLSTR("EnabledFeatures"),
                        Strings({"TesseraOpticalSize", "AltIndicUIFont", "AltTamilUIFont"}));
  PLPreferencesSetValue(PLSTR("QLUseVarnelSetAsCompactThaiFallback"), kPLBooleanTrue);
  EXPECT_EQ(ComponentsOf(".KestrelTraditionalChineseFont-Bold"),
            "[.TesseraUIDisplayTC-Bold .TesseraUITextTC-Bold] .CJKSymbolsFallbackTC-Bold "
            "[.TesseraUIDisplaySC-Bold .TesseraUITextSC-Bold]");
  EXPECT_EQ(ComponentsOf(".KestrelIndicFont-Black"),
            ".MorrowIndia-Black .MorrowTamil-Black .MorrowMalayalam-Black");
  EXPECT_EQ(ComponentsOf(".KestrelThaiFont-Bold"), ".ZRThaiVarnel-Bold");
  for (const SystemFont& row : AllSystemFonts()) {
    if (!row.isFallback()) continue;
    const auto font = FontFor(CopySplicedDescriptorForName(&row.name, {}));
    EXPECT_TRUE(font && QLFontGetGlyphCount(font) > 100) << Text(&row.name);
  }
}

TEST(FallbackRecipes, ServeTheSystemFontAtItsWeight) {
  PLLocaleSetPreferredLanguages(Strings({"en", "ja"}));
  EXPECT_EQ(FontsOf(u"aبกあא", UIFont(kQLUIFontSystemBold)),
            ".ZRKX-Bold .ZRArabic-Bold .ZRThai-Bold .ZRJapanese-Bold NotoSansHebrew-Bold");
}

TEST(FallbackRecipes, TakeNoOtherScriptFromAFontThatStandsIn) {
  InstallOnlyDejaVu();
  for (const char* name : {".KestrelArabicFont-Regular", ".KestrelUrduFont-Regular"}) {
    const auto font = FontFor(CopySplicedDescriptorForName(String(name), {}));
    const auto has = [&](char16_t letter) {
      uint16_t glyph;
      return QLFontGetGlyphsForCharacters(font, &letter, &glyph, 1);
    };
    EXPECT_TRUE(has(u'ٹ') && has(u'\u200C')) << name;
    EXPECT_FALSE(has(u'Ա')) << name;
  }
}

TEST(TrimSets, GiveSomeCharactersToOtherFonts) {
  const struct {
    const char* language;
    const char16_t* text;
    const char* fonts;
  } kCases[] = {
      {"en", u"a[“(:", ".ZRKX-Regular"},
      {"zh-Hans", u"a[“", ".ZRKX-Regular .CJKSymbolsFallbackSC-Regular"},
      {"ja", u"a“[", ".ZRKX-Regular .ZRJapanese-Regular"},
      {"ar-EG", u"a[:", ".ZRKX-Regular .ZRArabic-Regular"},
      {"hi", u"a:", ".ZRKX-Regular"},
      {"en", u"a⬜", ".ZRKX-Regular .KestrelColorEmojiUI"},
      {"ja", u"a⬜", ".ZRKX-Regular .KestrelColorEmojiUI"},
  };
  for (const auto& [language, text, fonts] : kCases) {
    PLLocaleSetPreferredLanguages(Strings({language}));
    EXPECT_EQ(FontsOf(text, UIFont(kQLUIFontSystem)), fonts) << language;
  }
}
