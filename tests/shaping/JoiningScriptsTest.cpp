// The forms of letters that join, in the fonts of several scripts.
#include <gmock/gmock.h>

#include "shaping/TLayoutTables.h"
#include "shaping/engines/joining/JoiningScriptShapingEngine.h"
#include "support/Lines.h"
#include "support/TextGlyphs.h"

namespace {

// The font's substitutions for a script in its default language. The shaping functions below all
// plan their lookups against this table and then apply the plan with it.
const OTL::GSUB& TableFor(TRunGlue& glyphs, uint32_t scriptTag) {
  return TLayoutTables::Of(glyphs.Font()).GSUBFor(scriptTag, 0);
}

// Runs the engine in two steps: ApplyScriptShaping only chooses lookups and the glyphs they are
// for, and ApplyLookups then exchanges the glyphs.
void ShapeArabic(TextGlyphs& glyphs) {
  const OTL::GSUB& gsub = TableFor(glyphs.view(), Tag("arab"));
  OTL::GlyphLookups plan;
  // The engine sets this pointer; nothing here reads it.
  const uint32_t* features;
  SyncState sync;
  ArabicShapingEngine(glyphs.text(), glyphs.view()).ApplyScriptShaping(gsub, plan, features);
  gsub.ApplyLookups(glyphs.view(), glyphs.view().Direction(), plan, sync);
}

void ShapeSyriac(TextGlyphs& glyphs) {
  const OTL::GSUB& gsub = TableFor(glyphs.view(), Tag("syrc"));
  OTL::GlyphLookups plan;
  SyncState sync;
  // The result tells whether the font has a sign to stretch. It is kept until the lookups have
  // been applied, because the parts to be stretched only exist after the sign has been replaced by
  // them.
  const bool stretches = SyriacShapingEngine(glyphs.text(), glyphs.view()).ApplyScriptShaping(gsub, plan);
  gsub.ApplyLookups(glyphs.view(), glyphs.view().Direction(), plan, sync);
  if (stretches) JoiningScriptShapingEngine::FinishStretching(glyphs.text(), glyphs.view());
}

// The tag is a template argument so that each instance has the plain signature that the table of
// scripts below stores as a function pointer.
template <uint32_t kScriptTag>
void ShapeOther(TextGlyphs& glyphs) {
  const OTL::GSUB& gsub = TableFor(glyphs.view(), kScriptTag);
  OTL::GlyphLookups plan;
  SyncState sync;
  JoiningScriptShapingEngine(glyphs.text(), glyphs.view(), true).SetFeatures(gsub, plan);
  gsub.ApplyLookups(glyphs.view(), glyphs.view().Direction(), plan, sync);
}

}  // namespace

TEST(JoiningScripts, GiveEachLetterTheFormForItsNeighbours) {
  struct Script {
    const char* font;
    void (*shape)(TextGlyphs& glyphs);
    // -1 for right to left, 1 for left to right.
    int direction;
  };
  constexpr Script kArabic{"NotoNaskhArabic-Regular", ShapeArabic, -1};
  constexpr Script kSyriac{"NotoSansSyriac-Regular", ShapeSyriac, -1};
  constexpr Script kNKo{"NotoSansNKo-Regular", ShapeOther<Tag("nko ")>, -1};
  constexpr Script kMongolian{"NotoSansMongolian-Regular", ShapeOther<Tag("mong")>, 1};
  struct Case {
    Script script;
    std::u16string_view text;
    const char* glyphs;
    const char* why;
  };
  // Names come in the order of the array. From right to left that is the order of reading: three
  // BEHs are initial, medial and final. With direction 1 the first glyph is the last one read, so
  // two BEHs start with the final form uniFE90.
  const Case cases[] = {
      {kArabic, u"\u0628\u0628\u0628", "uniFE91 uniFE92 uniFE90", "BEH three times"},
      {kArabic, u"\u0628\u064E\u0628", "uniFE91 uni064E uniFE90", "a mark does not part letters"},
      {kArabic, u"\u062F\u0628", "uni062F uni0628", "DAL joins nothing after it"},
      {kArabic, u"\u0644\u0627", "uniFEDF.rlig uniFE8E.rlig", "a pair that must be written as one"},
      {{kArabic.font, ShapeArabic, 1}, u"\u0628\u0628", "uniFE90 uniFE91", "from left to right"},
      {kSyriac, u"\u0715\u0710", "uni0715 uni0710.Fina3", "ALAPH after DALATH"},
      {kSyriac, u"\u0718\u0710", "uni0718 uni0710.Fina2", "ALAPH after WAW"},
      {kSyriac, u"\u0712\u0710\u0712", "uni0712.Init uni0710.Medi2 uni0712", "ALAPH inside a word"},
      {kSyriac, u"\u070F\u0712\u0715",
       "uni070F.blank SAM8xin uni0712.Init SAM12out SAM8in uni0715.Fina SAM4xout",
       "letters that the abbreviation mark above them divides"},
      {kNKo, u"\u07D3\u07CA\u07EB", "uni07D3.init uni07CA.fina uni07EB", "with a tone mark"},
      {kMongolian, u"\u182A\u1820", "u182A.ini u1820.fin", "a script from left to right"},
      {kMongolian, u"\u1828\u180B\u1820", "u1828.iniV1 u1820.fin", "a letter with a variation selector"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.why);
    // Made anew for each case, since shaping changes the glyphs in place.
    TextGlyphs glyphs(NotoFont(c.script.font), c.text, c.script.direction);
    c.script.shape(glyphs);
    EXPECT_EQ(glyphs.Names(), c.glyphs);
  }
}

TEST(JoiningScripts, StretchASignOverTheLettersAfterIt) {
  // The sign (250 wide) becomes two ends (500) with a part between them (600) that may be repeated.
  const auto coverage = TableWriter().u16({1, 1, 1}), parts = TableWriter().u16({3, 4, 2, 4});
  const auto subtable = TableWriter().u16({1}).offset16(coverage).u16({1}).offset16(parts);
  const auto lookups = TableWriter().u16({1}).offset16(TableWriter().u16({2, 0, 1}).offset16(subtable));
  const auto features = TableWriter().u16({1}).u32(Tag("stch")).offset16(TableWriter().u16({0, 1, 0}));
  const auto script = TableWriter().offset16(TableWriter().u16({0, 0xFFFF, 1, 0})).u16({0});
  const auto scripts = TableWriter().u16({1}).u32(Tag("DFLT")).offset16(script);
  const auto gsub = TableWriter().u16({1, 0}).offset16(scripts).offset16(features).offset16(lookups);
  // The letters get glyphs of known width: U+0712 is 1000 wide and U+0710 is 500. The space gets
  // glyph 0.
  const auto cmap = CharacterMapTable({{0x70F, 1}, {' ', 0}, {0x710, 4}, {0x712, 5}});
  const auto face = FixtureFace("Plain.ttf", {{Tag("GSUB"), BytesOf(gsub)}, {Tag("cmap"), cmap}});

  struct Case {
    std::u16string_view text;
    int direction;
    std::vector<double> places;  // of the parts, from the left, as distances from the pen
    const char* why;
  };
  // In the first case the ends leave 2000 of 3000 to fill. Three middle parts of 600 are too few,
  // so there are four, and the 400 too many are spread as overlaps of 100: the places are 500
  // apart. In the third case the two ends alone, 1000 wide, are centred on the letter's middle at
  // -250 and reach from -750 to 250.
  const Case cases[] = {
      {u"\u070F\u0712\u0712\u0712", -1, {-3000, -2500, -2000, -1500, -1000, -500}, "letters 3000 wide"},
      {u"\u070F\u0712\u0712\u0712", 1, {0, 500, 1000, 1500, 2000, 2500}, "from left to right"},
      {u"\u070F\u0710", -1, {-750, -250, -250}, "in the middle of a letter 500 wide"},
      {u"\u070F \u0712", -1, {0, 0, 0}, "no letter after it"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.why);
    // At size 1000 the places come out in the units in which the widths above are given.
    TextGlyphs glyphs(FontOf(face.get(), 1000), c.text, c.direction);
    ShapeSyriac(glyphs);
    std::vector<double> places;
    double width = 0;
    for (PLIndex i = 0; i < glyphs.view().length(); ++i) {
      // All parts of the sign, repeated ones included, keep the string index of the sign, which
      // tells them from the letters.
      if (glyphs.view().GetStringIndex(i) == 0) {
        places.push_back(glyphs.view().GetOrigin(i).x);
        width += glyphs.view().GetAdvance(i).width;
      }
    }
    EXPECT_EQ(places, c.places);
    // Stretched parts lie over the letters and must not move the pen, so their advances add up to
    // 0. Without a letter the parts all have the place 0 and keep their own widths, 500 + 600 +
    // 500 = 1600.
    EXPECT_EQ(width, c.places.back() == c.places.front() ? 1600 : 0);
  }
}

TEST(JoiningScripts, GiveMarksNoRoomInFontsThatDoNotPlaceThem) {
  TextGlyphs glyphs(FontOf(FixtureFace("Plain.ttf").get(), 10), u"A\u064EB");
  const DRSize wide = glyphs.view().GetAdvance(1);
  // Makes sure that the mark has a width at first; otherwise the zero below would prove nothing.
  EXPECT_GT(wide.width, 0);
  EXPECT_TRUE(JoiningScriptShapingEngine::MakePositioningAdjustments(glyphs.text(), glyphs.view()));
  EXPECT_EQ(glyphs.view().GetAdvance(1).width, 0);
  // The letter after the mark must keep its width.
  EXPECT_GT(glyphs.view().GetAdvance(2).width, 0);

  // In a line
  const auto map = CharacterMapTable({{0x628, 2}, {0x64E, 3}});
  // The same adjustment has to happen when a whole line is laid out, without a direct call to the
  // engine. The mark is the middle one of three glyphs, so its index is 1 in either direction.
  const auto line =
      LineOf(u"\u0628\u064E\u0628", InFont(FontOf(FixtureFace("Plain.ttf", {{Tag("cmap"), map}}), 10)));
  EXPECT_EQ(line->object.RunAt(0).storageRange.AdvanceWidthAt(1), 0);
}
