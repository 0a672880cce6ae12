// Shaping the glyphs of a client that has no line.
#include <gtest/gtest.h>
#include <quillet/QLFontShaping.h>

#include <cmath>

#include "support/Lines.h"

namespace {

// A client's arrays, which grow when the font asks for it.
struct Glyphs {
  // Prepares the four parallel arrays as a client would before it asks for shaping: one glyph, one
  // advance, one position and one string index for each UTF-16 unit. The font fills in the glyphs
  // first, because the advances are looked up from them. The positions stay zero.
  Glyphs(const QLFont* font, std::u16string text) : font(font), text(std::move(text)) {
    // The parameter has been moved from by now and hides the member of the same name, so the
    // member is read through this.
    glyphs.resize(this->text.size());
    advances.resize(glyphs.size());
    positions.resize(glyphs.size());
    // A surrogate pair counts as two units and gets two entries here; Shape later drops one of
    // them.
    for (size_t i = 0; i < glyphs.size(); ++i) stringIndices.push_back(PLIndex(i));
    QLFontGetGlyphsForCharacters(font, this->text.data(), glyphs.data(), count());
    QLFontGetAdvancesForGlyphs(font, kQLFontOrientationDefault, glyphs.data(), advances.data(), count());
  }
  PLIndex count() const { return std::ssize(glyphs); }

  // Changes one array as the font demands. A positive length inserts empty elements before
  // location: (1, 2) on three elements gives five, of which 1 and 2 are new. A negative length
  // shortens the array at its end whatever the location is, so the elements to keep must already
  // stand in front. The address is handed back because inserting may move the storage.
  template <class T>
  static void Resize(std::vector<T>& array, PLIndex location, PLIndex length, T** data) {
    if (length < 0) {
      array.resize(array.size() - size_t(-length));
    } else {
      array.insert(array.begin() + location, size_t(length), T());
    }
    *data = array.data();
  }
  // Shapes the arrays in place. The callback changes all four arrays by the same amount, so that
  // they stay parallel and count() is right again after the call.
  void Shape(uint32_t options, const PLString* language = nullptr) {
    const auto resize = [this](PLIndex location, PLIndex length, uint16_t** g, DRSize** a, DRPoint** p,
                               PLIndex** s) {
      Resize(glyphs, location, length, g);
      Resize(advances, location, length, a);
      Resize(positions, location, length, p);
      Resize(stringIndices, location, length, s);
    };
    QLFontShapeGlyphs(font, glyphs.data(), advances.data(), positions.data(), stringIndices.data(),
                      text.data(), count(), options, language, resize);
  }
  // Glyph names in array order, separated by spaces. A slot that shaping has emptied shows as "x",
  // which lets a test see that the array kept its length.
  std::string names() const {
    std::string all;
    for (const uint16_t glyph : glyphs) {
      const auto name = font->object.CopyNameForGlyph(glyph);
      // The name is only dereferenced for real glyphs, since the conditional evaluates one of its
      // branches.
      all += (all.empty() ? "" : " ") + (glyph == kNoGlyph ? "x" : std::string(name->utf8()));
    }
    return all;
  }

  // Not owned: the test's own font variable has to outlive this object.
  const QLFont* font;
  std::u16string text;
  std::vector<uint16_t> glyphs;
  std::vector<DRSize> advances;
  std::vector<DRPoint> positions;
  std::vector<PLIndex> stringIndices;
};

TEST(FontShaping, JoinsLettersWithTheirMarks) {
  const auto font = DejaVuSans(20);
  Glyphs latin(font, u"re\u0301s");
  // The letter at 1 and its mark at 2 become one glyph at 1, and slot 2 is emptied instead of
  // removed. That is why the indices still run from 0 to 3.
  latin.Shape(kQLFontShapingCombinesMarks);
  EXPECT_EQ(latin.names(), "r eacute x s");
  EXPECT_EQ(latin.stringIndices, (std::vector<PLIndex>{0, 1, 2, 3}));
  Glyphs arabic(font, u"\u0628\u0627\u0654");
  // The result is in visual order, so BEH, the first letter of the text, is the last glyph, and
  // the emptied slot of the mark comes first.
  arabic.Shape(kQLFontShapingCombinesMarks | kQLFontShapingRightToLeft);
  EXPECT_EQ(arabic.names(), "x uniFE84 uniFE91") << "from left to right";
  std::u16string many = u"\u0628";
  // Two marks sixteen times make 32 marks on a single letter.
  for (int i = 0; i < 16; ++i) many += u"\u064E\u0651";
  Glyphs row(font, many);
  row.Shape(kQLFontShapingCombinesMarks);
  EXPECT_TRUE(std::ranges::is_sorted(row.stringIndices)) << "nobody reads so many marks in any order";
  Glyphs apart(font, u"re\u0301s");
  // Without the option the mark keeps a glyph of its own.
  apart.Shape(0);
  EXPECT_EQ(apart.names(), "r e acutecomb s");
}

TEST(FontShaping, ShapesTextOfSeveralScripts) {
  const auto font = DejaVuSans(20);
  Glyphs mixed(font, u"fi б(fl");
  // Ligatures and the Serbian form of the Cyrillic letter appear although no option is set. The
  // seven characters keep seven slots, two of them emptied by ligatures.
  mixed.Shape(0, PLSTR("sr"));
  EXPECT_EQ(mixed.names(), "fi x space uniF6C5 parenleft fl x");
  EXPECT_EQ(mixed.advances[1].width, 0);
  // Without an array for the advances, the return value is what counts: the width of the one glyph
  // asked for.
  const double width =
      QLFontGetAdvancesForGlyphs(font, kQLFontOrientationDefault, mixed.glyphs.data(), nullptr, 1);
  EXPECT_DOUBLE_EQ(mixed.advances[0].width, width);

  // Nine UTF-16 units with two surrogate pairs, at 1 and 5. The indices 2 and 6 are missing
  // afterwards, which leaves seven glyphs.
  Glyphs pairs(font, u"\u0E32\U0001F600б\u0E32\U0001F600fi");
  pairs.Shape(0);
  EXPECT_EQ(pairs.stringIndices, (std::vector<PLIndex>{0, 1, 3, 4, 5, 7, 8})) << "one glyph for a pair";
  EXPECT_TRUE(pairs.names().ends_with("fi x")) << pairs.names();

  Glyphs arabic(font, u"بدب");
  arabic.Shape(kQLFontShapingRightToLeft);
  // DAL does not join the letter after it, so the last BEH is isolated and stands on the left,
  // while the first has its initial form and stands on the right.
  EXPECT_EQ(arabic.names(), "uni0628 uniFEAA uniFE91");
  EXPECT_EQ(arabic.stringIndices, (std::vector<PLIndex>{2, 1, 0}));
}

// Whether the language is written so or not, and whether the font knows yet which glyphs it can change.
TEST(FontShaping, KernsAsLinesDo) {
  const std::u16string text = u"Привет To";
  for (const PLString* const language : {PLSTR("en"), PLSTR("ru")}) {
    // Made anew for each language, because the loop below changes what the font knows.
    const auto font = DejaVuSans(20);
    const double width =
        LineOf(text,
               PLDictionary::Make({{kQLFontAttributeName, font.get()}, {kQLLanguageAttributeName, language}}))
            ->object.Width();
    // The round without the knowledge has to come first: both rounds share the font, and the
    // second one initializes it.
    for (const bool knowsGlyphs : {false, true}) {
      if (knowsGlyphs) QLFontInitializeShapingGlyphs(font);
      Glyphs glyphs(font, text);
      glyphs.Shape(kQLFontShapingAppliesKerning, language);
      double sum = 0;
      for (const DRSize& advance : glyphs.advances) sum += advance.width;
      // The widths are sums of doubles that may be added up in a different order, hence the
      // tolerance.
      EXPECT_NEAR(sum, width, 1e-9) << language->utf8() << ' ' << knowsGlyphs;
    }
  }
}

TEST(FontShaping, TransformsGlyphsWithoutTheirText) {
  const auto font = DejaVuSans(20);
  for (const bool knowsGlyphs : {false, true}) {
    if (knowsGlyphs) QLFontInitializeShapingGlyphs(font);
    Glyphs ligature(font, u"fi");
    // Only glyphs and advances are passed. The count stays 2, so the second slot is emptied as it
    // is in Shape.
    EXPECT_TRUE(QLFontTransformGlyphs(font, ligature.glyphs.data(), ligature.advances.data(), 2, 0));
    EXPECT_EQ(ligature.names(), "fi x");
  }
  Glyphs plain(font, u"fi");
  // With positioning as the only option, glyphs are not exchanged and both letters remain.
  EXPECT_TRUE(QLFontTransformGlyphs(font, plain.glyphs.data(), plain.advances.data(), 2,
                                    kQLFontTransformApplyPositioning));
  EXPECT_EQ(plain.names(), "f i");
  // A missing array of advances is refused, while a count of zero below succeeds with nothing to
  // do.
  EXPECT_FALSE(QLFontTransformGlyphs(font, plain.glyphs.data(), nullptr, 2, 0));
  EXPECT_TRUE(QLFontTransformGlyphs(font, plain.glyphs.data(), plain.advances.data(), 0, 0));

  Glyphs serbian(font, u"б");
  const DRSize moved = QLFontTransformGlyphsWithLanguage(font, serbian.glyphs.data(), serbian.advances.data(),
                                                         1, 0, PLSTR("sr"), nullptr);
  EXPECT_EQ(moved, DRSize());
  EXPECT_EQ(serbian.names(), "uniF6C5");
}

// The font widens a letter for one language, and has no rules that exchange glyphs.
TEST(FontShaping, PositionsGlyphsAsTheirLanguageWantsIt) {
  // The default language system lists no feature and the Serbian one lists feature 0, which is
  // 'kern'. German has no entry of its own and gets the default.
  const auto none = TableWriter().u16({0, 0xFFFF, 0}), serbian = TableWriter().u16({0, 0xFFFF, 1, 0});
  const auto languages = TableWriter().offset16(none).u16({1}).u32(Tag("SRB ")).offset16(serbian);
  const auto scripts = TableWriter().u16({1}).u32(Tag("DFLT")).offset16(languages);
  const auto features = TableWriter().u16({1}).u32(Tag("kern")).offset16(TableWriter().u16({0, 1, 0}));
  const auto wider = TableWriter().u16({1}).offset16(TableWriter().u16({1, 1, 1})).u16({4, 100});
  const auto lookups = TableWriter().u16({1}).offset16(TableWriter().u16({1, 0, 1}).offset16(wider));
  const auto table = TableWriter().u16({1, 0}).offset16(scripts).offset16(features).offset16(lookups);
  // At size 1000 the 100 in the table comes out as 100 in the advance: 500 becomes 600 for Serbian
  // and stays 500 for German.
  const auto font = FontOf(FixtureFace("Positions.ttf", {{Tag("GPOS"), BytesOf(table)}}), 1000);
  for (const auto& [language, width] : {std::pair("sr", 600), {"de", 500}}) {
    Glyphs letter(font, u"a");
    letter.Shape(kQLFontShapingAppliesKerning, PLString::MakeASCII(language));
    EXPECT_EQ(letter.advances[0].width, width) << language;
  }
}

TEST(FontShaping, TellsHowCharactersAreShaped) {
  EXPECT_EQ(_QLGetCharacterClass(U'a'), 0u);
  EXPECT_EQ(_QLGetCharacterClass(0x302E), 0xFFFFFFFF);
  EXPECT_EQ(_QLGetCharacterClass(0x0628), 2u) << "joins both ways";
  EXPECT_NE(_QLGetCharacterClass(0x0915), 0u);
  std::vector<uint32_t> tags;
  _QLEnumerateScriptRanges([&](uint32_t tag, PLRange characters) {
    EXPECT_GT(characters.length, 0);
    // Neighbouring ranges with the same tag count once. A script whose ranges were torn apart
    // would show up twice and break the order expected below.
    if (tags.empty() || tags.back() != tag) tags.push_back(tag);
  });
  // An assertion that ends the test, since the iterators below reach seven elements into the
  // vector.
  ASSERT_GT(tags.size(), 8u);
  const std::vector<uint32_t> first(tags.begin(), tags.begin() + 7);
  EXPECT_EQ(first, (std::vector<uint32_t>{Tag("arab"), Tag("syrc"), Tag("thai"), Tag("lao "), Tag("khmr"),
                                          Tag("hang"), Tag("mymr")}));
  // Devanagari is not enumerated, although its letter KA has a class other than zero above.
  EXPECT_EQ(std::ranges::count(tags, Tag("deva")), 0);
  // Without a callback the call must simply return.
  _QLEnumerateScriptRanges(nullptr);
}

}  // namespace
