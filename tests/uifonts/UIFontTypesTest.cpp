/*
 * Checks that a numeric UI font type leads to the right font, and that fonts made after a change
 * of settings or caches reflect it. The widest test walks the type numbers and derives its
 * expectations from the style name in the table row of each type, so the table and the fonts have
 * to agree. The others look at sizes, client objects, metrics, menu settings and languages, and
 * the last at which wishes lead to a descriptor of their own. Several tests change shared state
 * first and ask for fonts again afterwards, so their steps depend on order.
 */
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "UIFonts.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLNotificationCenter.h"
#include "platform/plinth/PLPreferences.h"

namespace {

bool Has(const std::string& text, const char* word) { return text.find(word) != text.npos; }

// What the name of a style such as "QLFontSystemUICoreSemiBoldItalic" says.
std::pair<const char*, double> WeightInName(const std::string& style) {
  // The compound weights have to be tested before the loop, because "UltraLight" also contains
  // "Light" and "SemiBold" also contains "Bold".
  if (Has(style, "Ultra")) return {"UltraLight", kQLFontWeightUltraLight};
  if (Has(style, "Semi") || Has(style, "Demi")) return {"Semibold", kQLFontWeightSemibold};
  if (Has(style, "Emphasized")) return {"Bold", kQLFontWeightBold};
  for (const auto& weight : {std::pair("Thin", kQLFontWeightThin),
                             {"Light", kQLFontWeightLight},
                             {"Medium", kQLFontWeightMedium},
                             {"Bold", kQLFontWeightBold},
                             {"Heavy", kQLFontWeightHeavy},
                             {"Black", kQLFontWeightBlack}}) {
    if (Has(style, weight.first)) return weight;
  }
  return {"Regular", kQLFontWeightRegular};
}

std::string PhysicalFamilyInName(const std::string& style) {
  // A longer word stands before the one it contains: "CompactRounded" before "Rounded",
  // "CoreCondensed" before "Condensed". A name with none of them, such as one that says only
  // "Core", belongs to ".ZRKX".
  for (const auto& [word, family] : {std::pair("CompactRounded", ".ZRCompactRounded"),
                                     {"Rounded", ".ZRKXRounded"},
                                     {"CoreCondensed", ".ZRKXCoreSemiCondensed"},
                                     {"Condensed", ".ZRKXSemiCondensed"},
                                     {"Alternate", ".ZRCompact"},
                                     {"Serif", ".ZRSerif"},
                                     {"Monospaced", ".ZRMono"}}) {
    if (Has(style, word)) return family;
  }
  return ".ZRKX";
}

void ExpectAllTypesToGiveFonts() {
  const std::map<uint32_t, double> kSizes = {
      {0, 12},  {1, 10},  {4, 11},    {5, 11},    {6, 9},     {7, 9},     {8, 12},
      {10, 10}, {17, 11}, {19, 9},    {20, 9},    {21, 11},   {22, 10},   {24, 11},
      {25, 11}, {26, 12}, {1000, 12}, {1002, 14}, {1003, 12}, {1005, 12}, {1006, 12}};
  // Consulted only for types without a row in the table; the others take their weight from the
  // style name.
  const std::set<uint32_t> kBoldClassics = {5, 7, 15, 18, 20, 1000, 1001, 1002, 1003, 1005, 1006};
  std::string log;
  PLLogSetSink([&](PLLogLevel, const std::string& line) { log += line; });
  for (uint32_t type = 0; type < 1010; ++type) {
    SCOPED_TRACE(type);
    // The loop also runs through the gaps, such as 28 to 51, 53, 54 and 1004, where no font may
    // come back.
    const bool exists = type <= 27 || type == 52 || (type >= 55 && type <= 324) ||
                        (type >= 1000 && type <= 1006 && type != 1004);
    const auto font = UIFont(type);
    ASSERT_EQ(bool(font), exists);
    if (!font) continue;
    // No size is passed, so this is the type's own: 14 for type 1002, and 13 for types that the
    // map leaves out.
    EXPECT_EQ(QLFontGetSize(font), kSizes.contains(type) ? kSizes.at(type) : 13);
    EXPECT_EQ(QLFontIsSystemUIFont(font), type >= 2);
    uint16_t glyph = 0;
    EXPECT_TRUE(QLFontGetGlyphsForCharacters(font, u"g", &glyph, 1));
    EXPECT_TRUE(PLAdopt(QLFontCreatePathForGlyph(font, glyph, nullptr)));
    EXPECT_FALSE(QLFontIsTailguard(font));

    // The copied descriptor has to give an equal font. A descriptor rebuilt from its attributes
    // alone has to reach the same physical font, except for the menu key symbols.
    const auto again = FontFor(PLAdopt(QLFontCopyFontDescriptor(font)));
    EXPECT_TRUE(PLEqual(again, font));
    if (type != kQLUIFontMenuKeySymbols) {
      EXPECT_EQ(PhysicalName(ThroughDescriptor(font)), PhysicalName(font));
    }

    const SystemFont* row = SystemFontOfType(type);
    if (!row) {
      EXPECT_EQ(WeightOf(font), kBoldClassics.contains(type) ? kQLFontWeightBold : 0);
      continue;
    }
    const std::string style = Text(&row->textStyle);
    const bool isItalic = Has(style, "Italic") || Has(style, "Oblique");
    EXPECT_EQ(bool(QLFontGetSymbolicTraits(font) & kQLTraitItalic), isItalic);
    EXPECT_EQ(QLFontGetUIFontType(font), Has(style, "Monospaced") ? kQLUIFontNone : type);
    EXPECT_EQ(QLFontIsTextStyleFont(font), style.starts_with("UIQL"));
    // Text styles are named after their use, so the weight and the physical name cannot be read
    // from the style.
    if (style.starts_with("UIQL")) continue;
    const auto [word, weight] = WeightInName(style);
    EXPECT_EQ(WeightOf(font), weight);
    // "QLFontSystemUICoreSemiBoldItalic" gives ".ZRKX", "Semibold" and "Italic", hence
    // ".ZRKX-SemiboldItalic". An upright regular font keeps its weight word, as in
    // ".ZRKX-Regular".
    EXPECT_EQ(PhysicalName(font), PhysicalFamilyInName(style) + "-" + word + (isItalic ? "Italic" : ""));
  }
  PLLogSetSink(nullptr);
  EXPECT_EQ(log, "");
}

}  // namespace

TEST(UIFontTypes, EachGivesItsFont) { ExpectAllTypesToGiveFonts(); }

TEST(UIFontTypes, EachGivesAFontWithOnlyDejaVuInstalled) {
  // The expected physical names stay the same, so the system fonts must not depend on what these
  // folders hold.
  XTSetFontFolders({"/usr/share/fonts/truetype/dejavu"});
  ExpectAllTypesToGiveFonts();
}

TEST(UIFontTypes, TakeASizeExceptForTheHeadline) {
  EXPECT_EQ(QLFontGetSize(UIFont(kQLUIFontSystem, 40, PLSTR("fr"))), 40);
  EXPECT_EQ(QLFontGetSize(UIFont(kQLUIFontDesktopHeadline, 40)), 13);
  EXPECT_EQ(QLFontGetUIFontType(UIFont(kQLUIFontDocument)), kQLUIFontNone);
}

TEST(UIFontTypes, CallersDoNotShareTheirFonts) {
  const auto mine = UIFont(kQLUIFontSystem), yours = UIFont(kQLUIFontSystem);
  QLFontSetClientObject(mine, PLSTR("label"));
  // Neither a font made before the object was set nor one made after it may show the object.
  EXPECT_FALSE(QLFontGetClientObject(yours));
  EXPECT_FALSE(QLFontGetClientObject(UIFont(kQLUIFontSystem)));
  // The font in yours is still held while the caches are emptied, so a new font has to come with
  // another base font.
  QLFontRemoveFromCaches(nullptr);
  EXPECT_NE(BaseFontOf(UIFont(kQLUIFontSystem)), BaseFontOf(yours));
}

TEST(UIFontTypes, MetricsWithoutAFontAreThoseOfTheFont) {
  const auto font = UIFont(kQLUIFontSystem, 20);
  // 4.21875 is a binary fraction, 135/32, so it can be compared exactly. The comparisons with a
  // real font need a tolerance.
  EXPECT_EQ(QLFontGetDescentForSystemFontOfSize(20), 4.21875);
  EXPECT_NEAR(QLFontGetAscentForSystemFontOfSize(20), QLFontGetAscent(font), 0.01);
  EXPECT_NEAR(QLFontGetDescentForSystemFontOfSize(20), QLFontGetDescent(font), 0.01);
  EXPECT_NEAR(QLFontGetCapHeightForSystemFontOfSize(20), QLFontGetCapHeight(font), 0.01);
}

TEST(UIFontTypes, MenusFollowTheSettingsAfterEachNotification) {
  // Without a bar size, a menu size of 24 gives titles of 21 and items of 24. With a bar of "16",
  // a menu size of "250" is not taken and the items get 16 as well.
  const struct {
    const char *bar, *menu;
    double title, item;
  } kCases[] = {{nullptr, nullptr, 13, 13}, {"large", "24", 14, 14}, {nullptr, "24", 21, 24},
                {nullptr, "18", 18, 18},    {"16", "250", 16, 16},   {"30", "11", 30, 11}};
  // A menu font is made before the settings change, so that sizes remembered from it would show up
  // as stale in the loop.
  UIFont(kQLUIFontMenuItem);
  int told = 0;
  PLNotificationCenterAddObserver(
      &told,
      [](void* count, const PLString*, PLTypeRef, const PLDictionary*) { ++*static_cast<int*>(count); },
      PLSTR("QLMenuFontSizeDidChangeNotification"), nullptr);
  for (const auto& [bar, menu, title, item] : kCases) {
    // A missing setting is passed as nullptr, so that a case does not inherit the value before it:
    // the third must not see the "large" of the second.
    PLPreferencesSetValue(PLSTR("KestrelMenuBarFontSize"), bar ? String(bar) : nullptr);
    PLPreferencesSetValue(PLSTR("KestrelMenuFontSize"), menu ? String(menu) : nullptr);
    PLNotificationCenterPost(PLSTR("UAPMenuFontSizeDidChangeNotification"), nullptr, nullptr);
    EXPECT_EQ(QLFontGetSize(UIFont(kQLUIFontMenuTitle)), title);
    EXPECT_EQ(QLFontGetSize(UIFont(kQLUIFontMenuItemBold)), item);
  }
  // Each posted notification has to lead to exactly one of the library's own, even in the first
  // case, which sets no sizes.
  EXPECT_EQ(told, std::ssize(kCases));
}

TEST(UIFontTypes, LightWeightsGetHeavierForSomeLanguages) {
  EXPECT_EQ(PhysicalName(UIFont(kQLUIFontSystemThin)), ".ZRKX-Thin");
  // With Thai preferred, the same type gives Light instead of Thin, while the type that is always
  // thin stays as it was.
  PLLocaleSetPreferredLanguages(Strings({"th"}));
  EXPECT_EQ(PhysicalName(UIFont(kQLUIFontSystemThin)), ".ZRKX-Light");
  EXPECT_EQ(PhysicalName(UIFont(kQLUIFontThinAlways)), ".ZRKX-Thin");
}

// --- The stash

TEST(SplicedFontStash, KeepsAFontByWhatMakesADifference) {
  const auto find = [](const SystemFontWishes& wishes) {
    return CopySplicedDescriptorForName(PLSTR(".KestrelSystemUIFontBody"), wishes);
  };
  const auto five = PLNumber::Make(5), touch = PLNumber::Make(0);
  const auto plain = find({});
  EXPECT_EQ(find({.language = PLSTR("de")}), plain);
  EXPECT_EQ(find({.sizeCategory = five}), plain) << "the desktop ignores it";
  // Collects the address found for each set of wishes. An insertion that fails means that two
  // different wishes share one descriptor.
  std::set<const void*> others;
  for (const SystemFontWishes& wishes :
       std::initializer_list<SystemFontWishes>{{.language = PLSTR("ja")},
                                               {.language = PLSTR("th")},
                                               {.lineHeightRatio = five},
                                               {.lineSpacingOverride = five},
                                               {.legibilityWeight = 1},
                                               {.ignoreLegibilityWeight = true},
                                               {.platform = touch},
                                               {.sizeCategory = five, .platform = touch},
                                               {.design = kQLFontUIFontDesignSerif},
                                               {.weight = five},
                                               {.width = five},
                                               {.grade = five},
                                               {.variableSize = PLSTR("17")},
                                               {.modifier = kQLTraitItalic}}) {
    const auto found = find(wishes);
    EXPECT_NE(found, plain);
    EXPECT_EQ(find(wishes), found);
    EXPECT_TRUE(others.insert(found).second);
  }

  // Three ways of forgetting follow: the fallback cache, a single font, and everything. The
  // earlier descriptors stay referenced, so a new one cannot turn up at an old address and look
  // unchanged.
  _QLClearFontFallbacksCache();
  const auto second = find({});
  EXPECT_NE(second, plain);
  QLFontRemoveFromCaches(FontFor(second));
  const auto third = find({});
  EXPECT_NE(third, second);
  QLFontRemoveFromCaches(nullptr);
  EXPECT_NE(find({}), third);
}
