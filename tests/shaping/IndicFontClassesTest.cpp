// What fonts do with the consonants of Indic scripts.
#include <gmock/gmock.h>
#include <unicode/uscript.h>

#include "shaping/TLayoutTables.h"
#include "shaping/engines/indic/IndicFontClasses.h"
#include "support/TextGlyphs.h"

using namespace IndicClass;

// Each consonant is looked up in the class table made for one font and script. The forms are bits
// in its class, found from the substitutions in the font's GSUB table.
TEST(IndicFontClasses, TellTheFormsThatAFontHas) {
  struct Case {
    const char* font;
    int32_t script;
    char16_t consonant;
    uint32_t forms;
    const char* why;
  };
  const Case cases[] = {
      {"Devanagari", USCRIPT_DEVANAGARI, 0x0915, kHasHalfForm, "KA"},
      {"Devanagari", USCRIPT_DEVANAGARI, 0x0930, kReph, "RA, whose half form needs a joiner"},
      {"Bengali", USCRIPT_BENGALI, 0x09AF, kHasPostBaseForm, "YA"},
      {"Malayalam", USCRIPT_MALAYALAM, 0x0D30, kHasPreBaseForm, "RA"},
      {"Malayalam", USCRIPT_MALAYALAM, 0x0D2F, kHasPostBaseForm, "YA"},
      {"Telugu", USCRIPT_TELUGU, 0x0C15, kHasBelowBaseForm, "KA"},
      {"Telugu", USCRIPT_TELUGU, 0x0C30, kReph | kHasBelowBaseForm, "RA, tried where it stands"},
  };
  // Each case loads the Noto font of its script, so a form reported here is a form of that font
  // and not of the script in general.
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.font) + " " + c.why);
    const auto font = NotoFont(std::string("NotoSans") + c.font + "-Regular");
    const IndicClassTable& script = *GetStaticIndicClassTable(c.script);
    const OTL::GSUB& gsub = TLayoutTables::Of(font->object).GSUBFor(script.scriptTag, 0);
    const auto classes = IndicFontClasses::For(font, gsub, script, false);
    // Ends the test here, because the pointer is dereferenced below.
    ASSERT_TRUE(classes);
    // The class has other bits too. Masking with all five forms makes the comparison exact: a form
    // too many fails just like a missing one.
    constexpr uint32_t kForms = kReph | kHasHalfForm | kHasPreBaseForm | kHasBelowBaseForm | kHasPostBaseForm;
    EXPECT_EQ(classes->table.getCharClass(c.consonant) & kForms, c.forms);
    // The circle is no consonant, so its class has to be the one from the static table.
    EXPECT_EQ(classes->table.getCharClass(0x25CC), script.getCharClass(0x25CC));
    // Compares the objects and not their contents: a second call with the same arguments has to
    // return the first result.
    EXPECT_EQ(IndicFontClasses::For(font, gsub, script, false), classes) << "it is computed once";
  }
}

// KA has a pre-base form in this font, but only behind AA.
TEST(IndicFontClasses, LeaveOutFormsThatNeedOtherLetters) {
  // One font is asked about KA in two scripts. The half form is found in both, which shows that
  // the font's rules are read each time. The pre-base form is reported for Malayalam alone.
  for (const bool isMalayalam : {false, true}) {
    const auto font = FontOf(FixtureFace("OldIndic.ttf"), 10);
    const IndicClassTable& script =
        *GetStaticIndicClassTable(isMalayalam ? USCRIPT_MALAYALAM : USCRIPT_DEVANAGARI);
    const OTL::GSUB& gsub = TLayoutTables::Of(font->object).GSUBFor(script.scriptTag, 0);
    const uint32_t ka =
        IndicFontClasses::For(font, gsub, script, false)->table.getCharClass(isMalayalam ? 0x0D15 : 0x0915);
    EXPECT_TRUE(ka & kHasHalfForm);
    EXPECT_EQ(bool(ka & kHasPreBaseForm), isMalayalam);
  }
}
