// Lines that are cut where their glyphs do not come apart, and what clients see of deleted glyphs.
#include <gtest/gtest.h>
#include <quillet/QLTypesetter.h>

#include "support/InstalledFonts.h"

namespace {

TPLRef<QLLine> Cut(std::u16string_view text, PLRange range, const PLDictionary* options = nullptr) {
  const auto string = PLMake<PLAttributedString>(PLString::Make(text).get(), InFont(DejaVuSans(20)).get());
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(string, options));
  return PLAdopt(QLTypesetterCreateLine(typesetter, range));
}

std::string Characters(const TLine& line) {
  std::string text;
  for (const TRun* run = line.FirstRun(); run; run = run->next) {
    for (PLIndex i = 0; i < run->GlyphCount(); ++i)
      text += (text.empty() ? "" : " ") + std::to_string(run->storageRange.StringIndexAt(i));
  }
  return text;
}

TEST(LineFilling, EncodesEdgesAgainThatShareGlyphs) {
  const struct {
    const char16_t* text;
    PLRange range;
    const char* characters;  // that the glyphs stand for
    const char* why;
  } cases[] = {
      {u"ab😀cd", {1, 3}, "1 2", "between characters"},
      {u"ab😀cd", {1, 2}, "1 2", "before the second half of a pair"},
      {u"ab😀cd", {3, 2}, "3 4", "after its first half"},
      {u"אב12גד", {2, 3}, "2 3 4", "digits among letters from right to left"},
  };
  for (const auto& [text, range, characters, why] : cases) {
    const auto line = Cut(text, range);
    EXPECT_EQ(line->object.StringRange(), range) << why;
    EXPECT_EQ(Characters(line->object), characters) << why;
    EXPECT_FALSE(line->object.Has(TLine::kLineBrokenRuns)) << why;
  }
}

// No part may show a glyph that stands for text on the other side, or none. A color may begin there, too.
TEST(LineFilling, CutsSignsThatAreDrawnTogether) {
  const struct {
    const char* font;
    const char16_t* text;
    PLIndex cut;
    const char *before, *behind;
  } cases[] = {
      {"JetBrainsMono-Regular", u"a->b", 2, "a hyphen", "greater b"},
      {"NotoNaskhArabic-Regular", u"الله", 3, "uniFEE0 uniFEDF uni0627", "uniFEEA"},
  };
  for (const auto& [font, characters, cut, before, behind] : cases) {
    for (const bool isColored : {false, true}) {
      const auto text = TextIn(font, characters);
      if (isColored) text->setAttribute({0, cut}, kQLForegroundColorAttributeName, PLNumber::Make(1));
      const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
      EXPECT_EQ(NamesOf(PLAdopt(QLTypesetterCreateLine(typesetter, {0, cut}))->object), before) << isColored;
      EXPECT_EQ(NamesOf(PLAdopt(QLTypesetterCreateLine(typesetter, {cut, 0}))->object), behind) << isColored;
    }
  }
}

// Digits keep the level that they have in the text when they are encoded again.
TEST(LineFilling, KeepsLevelsOfEdgesThatAreEncodedAgain) {
  const auto line = Cut(u"א1\u00AD2ב", {1, 1});
  ASSERT_EQ(line->object.RunCount(), 1);
  EXPECT_EQ(line->object.RunAt(0).storageRange.Level(), 2);
}

TEST(LineFilling, BeginsInsideASurrogatePairWithAGlyphOfItsOwn) {
  const auto attributes = PLDictionary::Make({{kQLFontAttributeName, DejaVuSans(20).get()},
                                              {kQLImposedGlyphAttributeName, PLNumber::Make(40).get()}});
  const auto adlam = LineOf(u"\U0001E922\U0001E923", attributes);
  EXPECT_EQ(Characters(PLAdopt(QLLineCreateFromLineWithOffset(adlam, 3, 1, 0))->object), "3");
}

TEST(LineFilling, HidesDeletedGlyphsButTheFirst) {
  const auto font = DejaVuSans(20);
  auto string = PLMake<PLMutableAttributedString>(PLString::Make(u"a\u00ADb"), nullptr);
  for (const PLIndex i : {0, 1, 2}) string->setAttributes({i, 1}, InFont(font));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(string));
  const struct {
    PLRange range;
    const char* runs;
    PLIndex visible;
  } cases[] = {{{0, 3}, "0-2: 68 | 2-3: 69", 2}, {{1, 2}, "1-2: x | 2-3: 69", 2}, {{1, 1}, "1-2: x", 1}};
  for (const auto& [range, runs, visible] : cases) {
    const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, range));
    EXPECT_EQ(GlyphsOf(line->object), runs);
    EXPECT_EQ(line->object.GetNonDeletedGlyphCount(), visible);
  }
}

TEST(LineFilling, CopiesWholeLinesOfOneDirection) {
  const auto line = Cut(u"Hello, world", {});
  EXPECT_EQ(line->object,
            LineOf(u"Hello, world", line->object.RunAt(0).attributes.ParsedDictionary())->object);
  const auto mixed = Cut(u"one אב two", {});
  ASSERT_EQ(mixed->object.RunCount(), 3);
  EXPECT_TRUE(mixed->object.Has(TLine::kLineBidi));
  EXPECT_EQ(mixed->object.FillOffset(), 0);
}

}  // namespace
