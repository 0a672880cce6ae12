/*
 * Tests the functions that read attributes from a whole array of font descriptors in one call. One
 * array serves for all questions: it mixes fonts found by name, one made from data in memory and
 * one name that no font has. The answers show which descriptors drop out, when duplicates are
 * merged and when the results are sorted instead of keeping the order of the request. The user's
 * language is set to Japanese for the test and reset at its end.
 */
#include <gtest/gtest.h>
#include <quillet/QLFontManager.h>

#include "discovery/TDescriptorSource.h"
#include "faces/TBaseFont.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLocale.h"
#include "platform/system/Files.h"
#include "support/Objects.h"

namespace {

// Takes over the reference that the copying functions return, so a call can be passed in directly.
std::string Joined(PLArrayRef owned) {
  std::string text;
  const auto values = PLAdopt(owned);
  for (PLTypeRef value : *values) text += (text.empty() ? "" : ", ") + Text(value);
  return text;
}

TEST(BatchAttributes, AnswerForManyFontsAtOnce) {
  XTSetFontFolders({TEST_FONTS});
  // Decides both the localized names and their sorting below, so it must be reset at the end.
  PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("ja")}));
  const auto named = [](const PLString* name) {
    return PLAdopt(QLFontDescriptorCreateWithNameAndSize(name, 0));
  };
  std::error_code error;
  const auto data = PLMake<PLData>(ReadFile(TEST_FONTS "/Upright.otf", error));
  // Upright appears twice, once by name and once from memory. Nowhere matches no font, so five
  // descriptors give four answers.
  const auto fonts = PLArray::Make(
      {named(PLSTR("Plain-Bold")).get(), named(PLSTR("Nowhere")).get(), named(PLSTR("Upright-Regular")).get(),
       PLAdopt(QLFontManagerCreateFontDescriptorFromData(data)).get(), named(PLSTR("Plain-Regular")).get()});

  const auto ask = [&](const PLString* attribute, uint32_t options) {
    return Joined(QLFontDescriptorsCopyAttribute(fonts, attribute, options));
  };
  const auto null = Text(kPLNull);
  EXPECT_EQ(ask(kQLFontFamilyNameAttribute, 0), "Plain, Upright, Upright, Plain")
      << "no font at all has no place";
  EXPECT_EQ(ask(kQLFontFamilyNameAttribute, kQLFontDescriptorsUnique), "Plain, Upright");
  EXPECT_EQ(ask(kQLFontPostScriptNameAttribute, 0),
            "Plain-Bold, Upright-Regular, Upright-Regular, Plain-Regular");
  // The localized option changes the order even when the attribute itself isn't localized: Plain
  // has a Japanese family name, which sorts after the Latin one.
  EXPECT_EQ(ask(kQLFontNameAttribute, kQLFontDescriptorsLocalized),
            "Upright-Regular, Upright-Regular, Plain-Regular, Plain-Bold")
      << "sorted by the names in the user's language";
  EXPECT_EQ(ask(kQLFontFamilyNameAttribute, kQLFontDescriptorsLocalized | kQLFontDescriptorsUnique),
            "Upright, プレーン");
  EXPECT_EQ(ask(kQLFontCSSWeightAttribute, 0), "700, 400, 400, 400") << "the registry knows no weights";
  // A font without the attribute keeps its place as a null object, so the answers still line up
  // with the fonts.
  EXPECT_EQ(ask(kQLFontSizeAttribute, 0), null + ", " + null + ", " + null + ", " + null);

  const auto names = PLSet::Make({kQLFontNameAttribute});
  const auto each = PLAdopt(QLFontDescriptorsCopyAttributes(fonts, names, kQLFontDescriptorsLocalized));
  ASSERT_EQ(each->count(), 4);
  // Index 2 is Plain-Regular, because these dictionaries come in the localized order seen above.
  const auto* localized = each->at<PLDictionary>(2)->value<PLDictionary>(PLSTR("QLFontLocalizedNames"));
  EXPECT_EQ(Text(localized->value(kQLFontFamilyNameKey)), "プレーン");

  // With languages given, the order of the request is kept. The third place is the Upright from
  // memory, which yields no name here, while the one found by name does.
  const auto german = PLArray::Make({PLSTR("de")});
  EXPECT_EQ(Joined(QLFontDescriptorsCopyLocalizedAttribute(fonts, kQLFontFamilyNameAttribute, german)),
            "Schlicht, Upright, " + null + ", Schlicht");
  EXPECT_EQ(Joined(QLFontDescriptorsCopyAttribute(nullptr, kQLFontNameAttribute, 0)), "");
  PLLocaleSetPreferredLanguages(nullptr);
}

}  // namespace
