// Letters with marks: exchanged for glyphs that have both, or put together.
#include <gmock/gmock.h>
#include <plinth/PLAttributedString.h>
#include <quillet/QLTypesetter.h>

#include <filesystem>

#include "core/Strings.h"
#include "core/TCharStreamPLString.h"
#include "shaping/marks/MarkedText.h"
#include "shaping/marks/TCombiningEngine.h"
#include "support/FontNames.h"
#include "support/Lines.h"
#include "support/TextGlyphs.h"

namespace {

using testing::ElementsAre;

TPLRef<QLFont> Installed(const std::string& file) {
  return FontOf(FaceInFile("/usr/share/fonts/truetype/" + file), 20);
}

std::string NamesOf(const TRun& run) {
  std::string names;
  for (PLIndex glyph = 0; glyph < run.GlyphCount(); ++glyph) {
    if (run.storageRange.IsDeleted(glyph)) continue;
    const auto name = run.Font().CopyNameForGlyph(run.storageRange.GlyphAt(glyph));
    names += (names.empty() ? "" : " ") + PLEncodeUTF8(name->view());
  }
  return names;
}

struct Case {
  std::u16string text;
  std::u16string result;
  std::vector<PLIndex> sources;
};

void Expect(const Case& c, const MarkedText& text) {
  EXPECT_EQ(std::u16string(text.characters.begin(), text.characters.end()), c.result);
  EXPECT_EQ(std::vector<PLIndex>(text.sources.begin(), text.sources.end()), c.sources);
}

TEST(CombiningMarks, AreReadInTheOrderOfTheirScript) {
  const Case arabic[] = {
      {u"\u0628\u064E\u0651", u"\u0628\u0651\u064E", {0, 2, 1}},
      {u"\u0628\u064B\u0654", u"\u0628\u0654\u064B", {0, 2, 1}},
      {u"\u0628\u0651\u064E", u"\u0628\u0651\u064E", {0, 1, 2}},
  };
  const Case hebrew[] = {
      {u"\u05E9\u05B8\u05C1", u"\u05E9\u05C1\u05B8", {0, 2, 1}},
      {u"\u05D1\u05B7\u05B0\u05BD", u"\u05D1\u05B7\u05BD\u05B0", {0, 1, 3, 2}},
      {u"\u05D1\u05B7", u"\u05D1\u05B7", {0, 1}},
  };
  for (const bool isArabic : {true, false}) {
    for (const Case& c : isArabic ? arabic : hebrew) {
      MarkedText text({c.text.begin(), c.text.end()});
      EXPECT_EQ(text.ApplyModifiedCombiningClasses(isArabic), c.text != c.result);
      Expect(c, text);
    }
  }
}

TEST(CombiningMarks, JoinWithTheirLetter) {
  const auto composed = [](const Case& c, auto&& compose) {
    MarkedText text({c.text.begin(), c.text.end()});
    EXPECT_TRUE(compose(text));
    Expect(c, text);
  };
  composed({u"e\u0323\u0302", u"\u1EC7", {0}}, [](MarkedText& text) { return text.ComposeCanonically(); });
  composed({u"\u0622\u064E", u"\u0627\u0653\u064E", {0, 0, 1}},
           [](MarkedText& text) { return text.DecomposeInitialChar(); });
  composed({u"\u0622\u064E", u"\u0622\u064E", {0, 1}}, [](MarkedText& text) {
    return text.DecomposeInitialChar() && text.ComposeArabicDecompositions();
  });
  const auto composeArabic = [](MarkedText& text) { return text.ComposeArabicDecompositions(); };
  composed({u"\u0627\u0654", u"\u0623", {0}}, composeArabic);
  composed({u"\u0627\u064E\u0653", u"\u0622\u064E", {0, 1}}, composeArabic);
  MarkedText plain({u'q', 0x303});
  EXPECT_FALSE(plain.ComposeCanonically()) << "there is no such letter";
}

TEST(CombiningMarks, GiveOneGlyphWhereTheFontHasIt) {
  struct {
    const char16_t* text;
    const char* glyphs;
  } const cases[] = {
      {u"re\u0301s", "r eacute s"},
      {u"q\u0301", "q acutecomb"},
      {u"\u0627\u0654", "uni0623"},
      {u"\u05D1\u05BC", "uni05BC uni05D1"},  // the font has a place for the dot
      {u"\u0622\u064E", "uni064E uni0622"},
      {u"\uFB2E\u05BD", "uni05BD uni05B7 uni05D0"},  // and places for both marks of this letter
  };
  const auto font = Installed("dejavu/DejaVuSans.ttf");
  for (const auto& [text, glyphs] : cases) {
    const auto line = LineOf(text, InFont(font));
    EXPECT_EQ(NamesOf(line->object.RunAt(0)), glyphs);
    EXPECT_EQ(line->object.RunAt(0).stringRange.length, PLIndex(std::u16string_view(text).size()));
  }
}

// The font has no such letters as characters.
TEST(CombiningMarks, BuildLettersThatTheFontLacks) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("Vollkorn-Regular"), 20, nullptr));
  for (const auto* const text : {u"a\u1E03a", u"a\u1E96a"}) {
    const auto line = LineOf(text, InFont(font));
    ASSERT_EQ(line->object.RunCount(), 1);
    const TRun& run = line->object.RunAt(0);
    EXPECT_EQ(run.GlyphCount(), 4);
    EXPECT_EQ(run.glyphOrder, TRun::GlyphOrder::Repeats) << "it can be cut as it is";
    EXPECT_EQ(run.storageRange.StringIndexAt(2), 1) << "the mark is of the same character";
    EXPECT_EQ(run.storageRange.AdvanceWidthAt(2), 0);
  }

  const auto text = PLMake<PLAttributedString>(PLSTR("a\u1E96e\u4E00e\u1E96a"), InFont(font));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  for (PLIndex start = 0; start < text->length(); ++start) {
    for (PLIndex length = 1; start + length <= text->length(); ++length) {
      const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {start, length}));
      for (PLIndex i = 0; i < line->object.RunCount(); ++i)
        EXPECT_EQ(line->object.RunAt(i).storageRange.GetNextUnmappedGlyphRange(0).length, 0)
            << length << " characters from " << start;
    }
  }
}

TEST(CombiningMarks, LeaveLettersToOtherFontsWhereTheyWouldLookWrong) {
  const struct {
    const char* font;
    std::u16string_view text;
    bool isBuilt;
    const char* why;
  } cases[] = {
      {"Vollkorn-Regular", u"\u4E00\u1E96", true, "whatever is beside it"},
      {"Vollkorn-Regular", u"\u4E00\u1E02", false, "B has no anchors"},
      {"NotoSerifCJKjp-Regular", u"\u4E00\u0159", false, "nor has any letter"},
      {"KhmerMondulkiri", u"\u4E00\u010F", false, "the caron of d is a comma"},
      {"NotoSansMath-Regular", u"\u4E00\u01D0", false, "i would keep its dot"},
  };
  for (const auto& [name, text, isBuilt, why] : cases) {
    const auto font = FontNamed(name);
    const auto line = LineOf(text, InFont(font));
    const TRun& last = line->object.RunAt(line->object.RunCount() - 1);
    EXPECT_EQ(last.attributes.FontObject() == font, isBuilt) << why;
  }
}

// The ink of each glyph, where it stands.
std::vector<DRRect> InkOf(const TPLRef<QLFont>& font, const char16_t* text) {
  const auto line = LineOf(text, InFont(font));
  std::vector<DRRect> boxes;
  const TRun& run = line->object.RunAt(0);
  line->object.CachePositions();
  for (PLIndex i = 0; i < run.GlyphCount(); ++i) {
    if (run.storageRange.IsDeleted(i)) continue;
    const uint16_t glyph = run.storageRange.GlyphAt(i);
    DRRect box;
    font->object.GetBoundingBoxesForGlyphs(&glyph, &box, 1, kQLFontOrientationDefault);
    const DRPoint place = run.GetPositions()->points[size_t(i)];
    boxes.push_back({{box.origin.x + place.x, box.origin.y + place.y}, box.size});
  }
  return boxes;
}

double TopOf(DRRect box) { return box.origin.y + box.size.height; }

// In a font without rules for marks.
TEST(CombiningMarks, StandOnTheirLetterByTheirShapes) {
  const auto font = Installed("dejavu/DejaVuMathTeXGyre.ttf");
  const auto boxesOf = [&](const char16_t* text) { return InkOf(font, text); };
  const auto middle = [](DRRect box) { return box.origin.x + box.size.width / 2; };

  const auto above = boxesOf(u"x\u0302\u0303z");
  ASSERT_EQ(above.size(), 4u);
  EXPECT_NEAR(middle(above[1]), middle(above[0]), 0.5);
  EXPECT_NEAR(middle(above[2]), middle(above[1]), 0.01);
  EXPECT_GT(above[1].origin.y, TopOf(above[0]));
  EXPECT_GT(above[2].origin.y, TopOf(above[1])) << "the second stands on the first";
  EXPECT_GT(above[3].origin.x, middle(above[0]));

  const auto joined = boxesOf(u"e\u0323\u0301z");
  EXPECT_NEAR(middle(joined[1]), middle(joined[0]), 1) << "the letter took in the other mark";
  EXPECT_GT(joined[1].origin.y, TopOf(joined[0]));

  const auto below = boxesOf(u"x\u0323z");
  EXPECT_LT(TopOf(below[1]), below[0].origin.y);
  EXPECT_NEAR(middle(below[1]), middle(below[0]), 0.5);
}

// Tones of African languages and Thai, and accents of Slavonic, in fonts that have places for some marks
// only.
TEST(CombiningMarks, HideNoOtherMark) {
  const bool isNewInter = std::filesystem::exists("/usr/share/fonts/truetype/inter-vf/InterVariable.ttf");
  const char* const inter = isNewInter ? "inter-vf/InterVariable.ttf" : "inter-vf/Inter.var.ttf";
  const struct {
    const char* file;
    const char16_t* text;
    const char* why;
  } cases[] = {
      {"dejavu/DejaVuSans.ttf", u"\u0254\u0303\u0301", "the font puts marks on marks first"},
      {"dejavu/DejaVuSans.ttf", u"\u0100\u0300", "capitals have another form of the mark, and no anchor"},
      {"dejavu/DejaVuSans.ttf", u"\u0430\u0486\u0301", "the mark has no anchor for others"},
      {"dejavu/DejaVuSansMono.ttf", u"\u0254\u0303\u0304\u0301", "nor has any"},
      {"roboto/unhinted/RobotoTTF/Roboto-Regular.ttf", u"\u0430\u0486\u0301",
       "only one has a place on the letter"},
      {"roboto/unhinted/RobotoTTF/Roboto-Regular.ttf", u"\u0186\u0303\u0301",
       "the second has a place on the first, which has none"},
      {inter, u"\u025B\u0303\u0304", "only the second has a place on the letter"},
      {"noto/NotoLoopedThai-Regular.ttf", u"\u0E17\u0E35\u0E48", "the tone has no anchor on the vowel"},
  };
  for (const auto& [file, text, why] : cases) {
    const std::vector<DRRect> ink = InkOf(Installed(file), text);
    EXPECT_GT(ink.size(), 1u);
    for (size_t i = 1; i < ink.size(); ++i)
      EXPECT_GT(ink[i].origin.y, TopOf(ink[i - 1])) << file << ": " << why;
  }
}

// The second vowel of "Jerusalem", with an accent between them.
TEST(CombiningMarks, StandSideBySideBelowHebrewLetters) {
  const std::vector<DRRect> ink =
      InkOf(NotoFont("NotoSansHebrew-Regular"), u"\u05DC\u05B7\u05A3\u034F\u05B4");
  ASSERT_EQ(ink.size(), 4u);  // from left to right
  EXPECT_LT(ink[0].origin.x + ink[0].size.width, ink[2].origin.x);
}

// Accents for capitals, on a letter without anchors.
TEST(CombiningMarks, StayWhereTheFontHasDrawnThem) {
  for (const char* const font : {"JetBrainsMono-Regular", "JetBrainsMono-Italic"}) {
    const auto line = LineOf(u"\u04E8\u0301", InFont(FontNamed(font)));
    const TRun& run = line->object.RunAt(0);
    EXPECT_EQ(NamesOf(run), "uni04E8 acutecomb.case");
    EXPECT_EQ(run.storageRange.OriginAt(1), DRPoint()) << font;
    EXPECT_EQ(run.storageRange.AdvanceWidthAt(0), line->object.Width()) << font;
  }
}

// Where letters have widths of their own, an accent for capitals fits few of them as it is drawn.
TEST(CombiningMarks, StandOverTheMiddleOfWideLetters) {
  const std::vector<DRRect> ink = InkOf(FontNamed("Vollkorn-Regular"), u"\u042E\u0306");
  ASSERT_EQ(ink.size(), 2u);
  const auto middle = [](DRRect box) { return box.origin.x + box.size.width / 2; };
  EXPECT_NEAR(middle(ink[0]), middle(ink[1]), ink[0].size.width / 20);
}

// As the Slavonic signs of large numbers do.
TEST(CombiningMarks, EncloseTheirLetter) {
  const auto line = LineOf(u"\u0430\u0488", InFont(Installed("noto/NotoSans-Regular.ttf")));
  line->object.CachePositions();
  const TRun& run = line->object.RunAt(0);
  DRRect boxes[2];
  for (PLIndex i = 0; i < 2; ++i) {
    const uint16_t glyph = run.storageRange.GlyphAt(i);
    run.Font().GetBoundingBoxesForGlyphs(&glyph, &boxes[i], 1, kQLFontOrientationDefault);
    const DRPoint place = run.GetPositions()->points[size_t(i)];
    boxes[i].origin = {boxes[i].origin.x + place.x, boxes[i].origin.y + place.y};
  }
  const DRRect both = DRRectUnion(boxes[0], boxes[1]);
  EXPECT_DOUBLE_EQ(both.size.width, boxes[1].size.width);
  EXPECT_DOUBLE_EQ(both.size.height, boxes[1].size.height);
}

// In a line that runs down the page the circle stands around its letter too.
TEST(CombiningMarks, EncloseTheirLetterInColumns) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKjp-Regular"), 100, nullptr));
  const auto line =
      LineOf(u"\u3042\u20DD", PLDictionary::Make({{kQLFontAttributeName, font.get()},
                                                  {kQLVerticalFormsAttributeName, kPLBooleanTrue}}));
  const TRun& run = line->object.RunAt(0);
  DRRect boxes[2];
  for (PLIndex i = 0; i < 2; ++i) {
    double x = 0, y = 0;
    boxes[i] = run.GetImageBounds(nullptr, {i, 1}, x, y);
  }
  EXPECT_EQ(run.storageRange.OriginAt(1).x, -100);
  EXPECT_NEAR(boxes[1].origin.y + boxes[1].size.height / 2, 0, 1e-6);
  EXPECT_EQ(DRRectUnion(boxes[0], boxes[1]).size.height, boxes[1].size.height);
}

// The font has both parts of the letter, but not the letter.
TEST(CombiningMarks, ArePlacedWhenTheFontLacksTheJoinedGlyph) {
  const auto face = FixtureFace("Plain.ttf", {{Tag("cmap"), CharacterMapTable({{U'e', 2}, {0x301, 3}})}});
  const auto line = LineOf(u"e\u0301", InFont(FontOf(face, 10)));
  const TStorageRange& glyphs = line->object.RunAt(0).storageRange;
  ASSERT_EQ(glyphs.Length(), 2);
  EXPECT_EQ(glyphs.AdvanceWidthAt(1), 0);
}

// U+0336, which is wider than most letters.
TEST(CombiningMarks, StrikeLettersThroughInOneLine) {
  const auto attributes = InFont(Installed("dejavu/DejaVuSans.ttf"));
  const auto plain = LineOf(u"str", attributes), struck = LineOf(u"s\u0336t\u0336r\u0336", attributes);
  EXPECT_NEAR(struck->object.Width(), plain->object.Width(), 1e-6);
  for (PLIndex mark : {1, 3, 5}) {
    DRPoint position;
    QLRunGetPositions(QLLineGetRunAtIndex(struck, 0), {mark, 1}, &position);
    EXPECT_EQ(position.y, 0);
  }
}

// As in AreReadInTheOrderOfTheirScript. The text's third mark is red.
TEST(CombiningMarks, KeepTheirColoursInAnotherOrder) {
  const auto font = Installed("dejavu/DejaVuSans.ttf");
  const auto string = PLString::Make(u"\u05D1\u05B7\u05B0\u05BD");
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, InFont(font)));
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  PLAttributedStringSetAttribute(text, {3, 1}, kQLForegroundColorAttributeName, red);
  const auto line = PLAdopt(QLLineCreateWithAttributedString(text));
  std::vector<PLIndex> characters;
  for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
    const TRun& run = line->object.RunAt(i);
    for (PLIndex glyph = 0; glyph < run.GlyphCount(); ++glyph) {
      characters.push_back(run.storageRange.StringIndexAt(glyph));
      EXPECT_EQ(run.attributes.FontObject(), font.get());
    }
    EXPECT_EQ(bool(run.attributes.foregroundColor), run.stringRange.contains(3));
  }
  EXPECT_THAT(characters, ElementsAre(2, 3, 1, 0));
}

// As books show tones: the letter is black and its last mark red.
TEST(CombiningMarks, KeepTheirColoursOnALetter) {
  const auto font = Installed("noto/NotoSans-Regular.ttf");
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  for (const char16_t* const characters : {u"e\u0301", u"o\u0323\u0300"}) {
    const auto text = PLAdopt(PLAttributedStringCreateMutable(PLString::Make(characters), InFont(font)));
    PLAttributedStringSetAttribute(text, {text->length() - 1, 1}, kQLForegroundColorAttributeName, red);
    const auto line = PLAdopt(QLLineCreateWithAttributedString(text));
    ASSERT_EQ(line->object.RunCount(), 2);
    for (PLIndex run = 0; run < 2; ++run) EXPECT_FALSE(NamesOf(line->object.RunAt(run)).empty());
  }

  const auto plain = Installed("liberation/LiberationSans-Regular.ttf");
  const auto text = PLAdopt(PLAttributedStringCreateMutable(PLSTR("e\u0301"), InFont(plain)));
  PLAttributedStringSetAttribute(text, {1, 1}, kQLForegroundColorAttributeName, red);
  const auto line = PLAdopt(QLLineCreateWithAttributedString(text));
  const char16_t mark = u'\u0301';
  uint16_t glyph = 0;
  const bool hasMark = QLFontGetGlyphsForCharacters(plain, &mark, &glyph, 1);  // in its newer versions
  EXPECT_EQ(NamesOf(line->object.RunAt(0)), hasMark ? "e" : "eacute") << "a missing mark can't be red";
}

// A glyph of one font cannot stand in a run that has another.
TEST(CombiningMarks, StayApartInSeveralFonts) {
  const auto font = Installed("dejavu/DejaVuSans.ttf"), other = Installed("dejavu/DejaVuSerif.ttf");
  const auto text = PLAdopt(PLAttributedStringCreateMutable(PLString::Make(u"e\u0302\u0338"), InFont(font)));
  PLAttributedStringSetAttribute(text, {1, 1}, kQLFontAttributeName, other);
  EXPECT_EQ(PLAdopt(QLLineCreateWithAttributedString(text))->object.GetNonDeletedGlyphCount(), 3);
}

// Two units of the text have one glyph, and the character that takes their place is a single one.
TEST(CombiningMarks, KeepBothHalvesOfALetterThatIsExchanged) {
  const std::u16string text = u"\U0002F840\u0301\u0302";
  const auto map = CharacterMapTable({{0x2F840, 2}, {0x54A2, 3}, {0x301, 4}, {0x302, 5}});
  const auto line = LineOf(text, InFont(FontOf(FixtureFace("Plain.ttf", {{Tag("cmap"), map}}), 10)));
  EXPECT_EQ(line->object.RunAt(0).storageRange.GlyphAt(0), 3);
  EXPECT_TRUE(CoversAllCharacters(line->object, text.size()));
}

// Taking a letter apart needs one more glyph than the client has.
TEST(CombiningMarks, LeaveGlyphsThatCannotGrow) {
  const auto font = Installed("dejavu/DejaVuSans.ttf");
  const std::u16string characters = u"\uFB2E\u05BD";
  const TCharStreamPLString text(PLString::Make(characters), nullptr);
  std::vector<uint16_t> glyphs(2);
  std::vector<DRSize> advances(2);
  std::vector<PLIndex> indices{0, 1};
  TRunGlue view(font.get(), glyphs.data(), advances.data(), 2, 0, nullptr, indices.data());
  view.resizeCallback = [](auto&&...) { return false; };
  view.InitPropertiesForCombining(text);
  const std::vector<uint16_t> before = glyphs;
  const auto result = TCombiningEngine(view, text).ResolveCombiningMarks(true);
  EXPECT_FALSE(result.changed);
  EXPECT_FALSE(result.resolvedAll);
  EXPECT_EQ(glyphs, before);
}

}  // namespace
