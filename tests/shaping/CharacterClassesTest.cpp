// What the engines of each script take its characters for.
#include <gmock/gmock.h>
#include <unicode/uscript.h>

#include "shaping/engines/ProhibitedSequences.h"
#include "shaping/engines/indic/IndicClassTable.h"
#include "shaping/engines/khmer/KhmerClassTable.h"
#include "shaping/engines/myanmar/MyanmarClasses.h"
#include "shaping/engines/thai/ThaiClassTable.h"
#include "shaping/engines/universal/UniversalClassTable.h"
#include "support/Fonts.h"

using testing::ElementsAre;

TEST(IndicClasses, TellWhatACharacterIsInItsScript) {
  struct Case {
    int32_t script;
    char32_t character;
    uint32_t charClass;
    const char* why;
  };
  const Case cases[] = {
      {USCRIPT_DEVANAGARI, 0x0915, 0x80000003, "letter KA"},
      {USCRIPT_DEVANAGARI, 0x0930, 0xE0000003, "RA, above and below others"},
      {USCRIPT_DEVANAGARI, 0x093F, 0x00400006, "vowel sign before its letter"},
      {USCRIPT_DEVANAGARI, 0x0950, 0, "OM is no part of a syllable"},
      {USCRIPT_DEVANAGARI, 0xA8E0, 0x0000000D, "in the script's second block"},
      {USCRIPT_BENGALI, 0xA8E0, 0, "another script's block"},
      {USCRIPT_BENGALI, 0x09CC, 0x00020006, "vowel sign in two pieces"},
      {USCRIPT_TAMIL, 0x25CC, 0x80000003, "dotted circle, a letter in every script"},
      {USCRIPT_TAMIL, 0x00A0, 0x8000000F, "no-break space"},
      {USCRIPT_TAMIL, 0x200D, 0x80000008, "joiner"},
      {USCRIPT_TELUGU, 0x2075, 0x0000000A, "superscript"},
      {USCRIPT_TELUGU, 0x2073, 0, "between two ranges"},
      {USCRIPT_MALAYALAM, 0x1133B, 0x00000005, "nukta of another script"},
  };
  for (const Case& c : cases)
    EXPECT_EQ(GetStaticIndicClassTable(c.script)->getCharClass(c.character), c.charClass) << c.why;
  EXPECT_EQ(GetStaticIndicClassTable(USCRIPT_KHMER), nullptr);

  const IndicClassTable& kannada = *GetStaticIndicClassTable(USCRIPT_KANNADA);
  EXPECT_THAT(kannada.SplitMatraAt(IndicClass::SplitRowOf(kannada.getCharClass(0x0CCB))),
              ElementsAre(0x0CC6, 0x0CC2, 0x0CD5));
  EXPECT_EQ(kannada.ReorderClassOf(0x0CC4), IndicClass::ReorderClass::AfterSubscript);
  EXPECT_EQ(kannada.ReorderClassOf(0x0CC5), IndicClass::ReorderClass::None);
}

TEST(SoutheastAsianClasses, TellWhatACharacterIs) {
  EXPECT_EQ(GetThaiClassTable().ClassOf(0x0E48), 0x20000006u);   // a tone mark
  EXPECT_EQ(GetThaiClassTable().ClassOf(0x0E80), 0u);            // Lao
  EXPECT_EQ(GetLaoClassTable().ClassOf(0x0EB3), 10u);            // vowel AM
  EXPECT_EQ(GetKhmerClassTable().ClassOf(0x17BE), 0x26020008u);  // a vowel above and before
  EXPECT_EQ(GetKhmerClassTable().ClassOf(0x17B4), 0u);           // an invisible vowel
  EXPECT_EQ(GetMyanmarCharClass(0x1032), MyanmarClass::kAnusvara);
  EXPECT_EQ(GetMyanmarCharClass(0xAA7F), MyanmarClass::kConsonant);
  EXPECT_EQ(GetMyanmarCharClass(0x00A0), MyanmarClass::kGenericBase);
  EXPECT_EQ(GetMyanmarCharClass(0x3000), MyanmarClass::kSpace);
  EXPECT_EQ(GetMyanmarCharClass('A'), MyanmarClass::kOther);
}

TEST(UniversalClasses, TellWhatACharacterIsInAnyScript) {
  const auto bengali = UniversalClassTable::ClassTableForScript(Tag("beng"));
  struct Case {
    char32_t character;
    uint32_t charClass;
    const char* why;
  };
  const Case cases[] = {
      {0x09CB, 0x1912, "vowel sign to be split"},
      {0x093F, 0x0812, "vowel sign of another script"},
      {0xAAE0, 1, "in a block that is searched out of its order"},
      {0x0BF9, 16, "currency sign behind the classes of its script"},
      {0x07EB, 0x0213, "tone mark of a script that joins its letters"},
      {0x25CC, 1, "dotted circle"},
      {0x034F, 21, "grapheme joiner"},
      {0xE0100, 22, "variation selector"},
      {0x2060, 14, "common to all scripts"},
      {0x13000, 23, "hieroglyph"},
      {0x00E9, 0, "letter of a script that is not shaped"},
  };
  for (const Case& c : cases) EXPECT_EQ(bengali->getCharClass(c.character), c.charClass) << c.why;

  EXPECT_FALSE(bengali->isJoining());
  EXPECT_TRUE(UniversalClassTable::ClassTableForScript(Tag("nko "))->isJoining());
  EXPECT_FALSE(UniversalClassTable::ClassTableForScript(Tag("lao ")));
}

TEST(UniversalClasses, SplitAVowelSignIntoAllItsParts) {
  EXPECT_THAT(UniversalClassTable::getSplitMatra(0x0DDC), ElementsAre(0x0DD9, 0x0DCF, 0));
  EXPECT_THAT(UniversalClassTable::getSplitMatra(0x0DDD), ElementsAre(0x0DD9, 0x0DCF, 0x0DCA));
  EXPECT_THAT(UniversalClassTable::getSplitMatra(0x0D9A), ElementsAre(0, 0, 0));
}

TEST(CharacterClasses, NameTheGlyphsThatEnginesTouch) {
  const auto face = FixtureFace(
      "Plain.ttf",
      {{Tag("cmap"),
        CharacterMapTable({{'A', 1}, {0x0E01, 1}, {0x0E4D, 2}, {0x0D9A, 3}, {0x0DD9, 4}, {0x0DDC, 5}})}});
  std::vector<uint16_t> glyphs;
  const auto note = [&](uint16_t first, uint16_t) { glyphs.push_back(first); };
  GetThaiClassTable().AddShapingGlyphs(*face, note);
  EXPECT_THAT(glyphs, ElementsAre(1, 2));

  glyphs.clear();
  EXPECT_TRUE(UniversalClassTable::AddShapingGlyphsForScript(*face, Tag("sinh"), note));
  EXPECT_THAT(glyphs, ElementsAre(4, 5));  // vowel signs, not letters
  EXPECT_FALSE(UniversalClassTable::AddShapingGlyphsForScript(*face, Tag("latn"), note));
}

TEST(ProhibitedSequences, AreVowelsThatWouldLookLikeAnotherLetter) {
  EXPECT_TRUE(IsProhibitedSequence(0x0905, 0x093E));  // would be the letter AA
  EXPECT_FALSE(IsProhibitedSequence(0x0905, 0x093F));
  EXPECT_TRUE(IsProhibitedSequence(0x11680, 0x116B5));
  EXPECT_FALSE(IsProhibitedSequence(0x0904, 0x093E));

  bool thirdDecides = false;
  EXPECT_FALSE(IsProhibitedSequence(0x0930, 0x0907, &thirdDecides));
  EXPECT_FALSE(thirdDecides);
  EXPECT_FALSE(IsProhibitedSequence(0x0930, 0x094D, &thirdDecides));
  EXPECT_TRUE(thirdDecides);
}
