/*
 * Checks the sample texts that fonts give for a language, first against fixed answers for known
 * fonts and then by looking up the glyphs of each sample of the available fonts. The second test
 * depends on which fonts are installed, so it tolerates some empty samples.
 */
#include "collections/Collections.h"
#include "platform/plinth/PLCharacterSet.h"
#include "support/FontNames.h"

namespace {

// Without a wish the font's own language is taken, and so it is for a wish it cannot meet: Russian
// asked of the Hebrew font gives "he".
TEST(FontSamples, StandForALanguageOfTheFont) {
  const struct {
    const char *font, *asked, *sample, *language;
  } cases[] = {
      {"DejaVuSans", nullptr, "Aa", "en"},
      {"DejaVuSans", "el", "Αα", "el"},
      {"NotoSansHebrew-Regular", nullptr, "אב", "he"},
      {"NotoSansHebrew-Regular", "ru", "אב", "he"},
  };
  for (const auto& c : cases) {
    PLStringRef language = nullptr;
    const auto sample = PLAdopt(QLFontCopySampleStringWithLanguages(
        FontNamed(c.font), QLFontSampleString::Short, c.asked ? Strings({c.asked}) : nullptr, &language));
    EXPECT_EQ(Text(sample), c.sample) << c.font;
    // The language comes back as a reference that the caller owns, so it is adopted here.
    EXPECT_EQ(Text(PLAdopt(language)), c.language) << c.font;
  }
  const auto lines = PLAdopt(QLFontCopySampleLettersWithLanguages(
      FontNamed("DejaVuSans"), QLFontSampleString::Long, nullptr, nullptr));
  ASSERT_EQ(lines->count(), 3);
  EXPECT_EQ(Joined(lines->at<PLArray>(2)), "1 2 3 4 5 6 7 8 9 0");
  EXPECT_EQ(QLFontCopySampleString(nullptr, QLFontSampleString::Short), nullptr);
}

TEST(FontSamples, OfEveryInstalledFontHaveGlyphs) {
  const auto all = PLAdopt(QLFontCollectionCreateFromAvailableFonts(nullptr));
  const auto descriptors = PLAdopt(QLFontCollectionCreateMatchingFontDescriptors(all));
  PLIndex shown = 0;
  for (PLTypeRef descriptor : *descriptors) {
    const auto font = PLAdopt(QLFontCreateWithFontDescriptor(QLFontDescriptorRef(descriptor), 12, nullptr));
    for (const auto kind :
         {QLFontSampleString::Long, QLFontSampleString::Short, QLFontSampleString::VeryShort}) {
      const auto sample = PLAdopt(QLFontCopySampleString(font, kind));
      std::u16string units(sample->view());
      // Line breaks have no glyph and would make the lookup fail.
      std::erase(units, u'\n');
      std::vector<uint16_t> glyphs(units.size());
      shown += !units.empty();
      EXPECT_TRUE(units.empty() ||
                  QLFontGetGlyphsForCharacters(font, units.data(), glyphs.data(), PLIndex(units.size())))
          << Text(PLAdopt(QLFontCopyPostScriptName(font))) << ": " << Text(sample);
    }
  }
  // Empty samples pass the check above, so more than nine tenths must have text: with 10
  // descriptors, at least 28 of 30.
  EXPECT_GT(shown, descriptors->count() * 3 * 9 / 10);
}

}  // namespace
