/*
 * Draws glyphs into small bitmaps and PDF documents, then checks where the ink falls and what text
 * can be read back. The bitmap tests mostly put two copies of one box glyph through DRContext
 * calls and compare pixels with numbers that follow from the matrix, the advances or the
 * positions. The document tests build glyphs, indices and positions for a word, show them with
 * their string in a PDF context, let go of the context and read the file after that. Two tests
 * bring in threads, and compare their drawings with the same drawing made on another thread.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "platform/plinth/PLString.h"
#include "platform/tracery/DRContextText.h"
#include "platform/tracery/DRFont.h"
#include "support/Canvas.h"
#include "support/Documents.h"

namespace {
// Takes the first font where a file holds several, and gives null when the path yields none.
TPLRef<DRFont> OpenFont(const std::string& path) {
  const auto fonts = FRFontCreateFontsWithPath(path);
  return fonts.empty() ? nullptr : DRFontCreateWithParserFont(fonts[0]);
}

// The fixture's "A" is a box from 20 to 580 and up to 700, in thousandths of an em: 1 to 29 and 35 pixels.
class ShownGlyphs : public testing::Test {
 protected:
  // The body runs after the member initializers, so font and canvas exist although they are
  // declared below. At size 50 a thousandth of an em is 0.05 pixels, which takes 580 to 29.
  ShownGlyphs() {
    DRContextSetFont(canvas.context, font);
    DRContextSetFontSize(canvas.context, 50);
  }
  const TPLRef<DRFont> font = OpenFont(TEST_FONTS "/Plain.ttf");
  // The initializer reads font, so font must stay declared above it. The same glyph twice lets one
  // call draw two boxes.
  const std::array<uint16_t, 2> boxes = [this] {
    const uint16_t box = DRFontGetGlyphWithGlyphName(font, PLSTR("A"));
    return std::array{box, box};
  }();
  Canvas canvas{100, 100};

  // The columns and rows that have ink.
  DRRect ink() const {
    // A union ignores the null rectangle, so a blank canvas gives null and not a box at the
    // origin. Columns are counted with the last one included: ink in 5 to 59 is 55 wide.
    DRRect box = DRRectNull;
    for (int y = 0; y < 100; ++y) {
      const std::string row = canvas.row(y);
      const size_t first = row.find_first_not_of('.'), last = row.find_last_not_of('.');
      if (first != row.npos)
        box = DRRectUnion(box, {{DRFloat(first), DRFloat(y)}, {DRFloat(last + 1 - first), 1}});
    }
    return box;
  }
};

TEST_F(ShownGlyphs, PositionsGoThroughTheTextMatrix) {
  // A point (x, y) goes to (60 - y, 10 + x). The first box, 1 to 29 by 0 to 35, lands on 25 to 60
  // by 11 to 39. Position (40, 20) moves the second by -20 and 40, to 5 to 40 by 51 to 79.
  // Together they are 55 by 68.
  DRContextSetTextMatrix(canvas.context, {0, 1, -1, 0, 60, 10});  // text runs upwards
  const DRPoint positions[] = {{0, 0}, {40, 20}};
  DRContextShowGlyphsAtPositions(canvas.context, boxes.data(), positions, 2);
  EXPECT_EQ(ink(), (DRRect{{5, 11}, {55, 68}}));
  EXPECT_EQ(canvas.row(11).find('#'), 25u);  // the first box lies between 25 and 60, the other 20 to its left
  // Showing glyphs at positions leaves the text position where the matrix put it.
  EXPECT_EQ(DRContextGetTextPosition(canvas.context), (DRPoint{60, 10}));
}

TEST_F(ShownGlyphs, AdvancesAreInUserSpace) {
  // The edges at 1 and 29 shrink to 0.5 and 14.5, while the step of 30 stays whole. The boxes
  // reach from 10.5 to 24.5 and from 40.5 to 54.5, which inks columns 10 to 54. With a halved step
  // the second would start at 25.5.
  DRContextSetTextMatrix(canvas.context, {0.5, 0, 0, 1, 10, 20});  // narrow glyphs, not narrow steps
  const DRSize advances[] = {{30, 5}, {40, 0}};
  DRContextShowGlyphsWithAdvances(canvas.context, boxes.data(), advances, 2);
  EXPECT_EQ(ink(), (DRRect{{10, 20}, {45, 40}}));
  // The advance of the last glyph counts too: 10 + 30 + 40 and 20 + 5 + 0.
  EXPECT_EQ(DRContextGetTextPosition(canvas.context), (DRPoint{80, 25}));
}

// Small glyphs are kept as they were drawn.
TEST_F(ShownGlyphs, AreKeptForOneTextMatrix) {
  DRContextSetFontSize(canvas.context, 20);
  const DRPoint position{0, 0};
  // The box is 14 high, then 28. The canvas need not be cleared between, as the taller box covers
  // the shorter. A glyph reused from the first matrix would leave the height at 14.
  for (const double height : {1, 2}) {
    DRContextSetTextMatrix(canvas.context, {1, 0, 0, height, 0, 0});
    DRContextShowGlyphsAtPositions(canvas.context, boxes.data(), &position, 1);
    EXPECT_EQ(ink().size.height, 14 * height);
  }
}

TEST_F(ShownGlyphs, StandWherePositionsSayToAPartOfAPixel) {
  // The box runs from 10.25 to 38.25, so three quarters of column 10 and one quarter of column 38
  // are covered, and the lower edge at 0.5 halves row 0. The top byte of a pixel is its alpha.
  const DRPoint position{9.25, 0.5};
  DRContextShowGlyphsAtPositions(canvas.context, boxes.data(), &position, 1);
  EXPECT_NEAR(canvas(10, 20) >> 24, 255 * 0.75, 2);
  EXPECT_NEAR(canvas(38, 20) >> 24, 255 * 0.25, 2);
  EXPECT_NEAR(canvas(20, 0) >> 24, 255 * 0.5, 10);  // cairo samples 15 lines of a pixel
}

// Each thread keeps glyphs of its own, until they are too many.
TEST(KeptGlyphs, LookTheSameHoweverManyThereAre) {
  const auto font = OpenFont("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const auto draw = [&](DRFloat size) {
    std::vector<uint16_t> glyphs;
    std::vector<DRPoint> positions;
    for (uint16_t glyph = 36; glyph < 136; ++glyph) {
      positions.push_back({0.3 * glyph, 30});
      glyphs.push_back(glyph);
    }
    const Canvas canvas(140, 100);
    DRContextSetFont(canvas.context, font);
    DRContextSetFontSize(canvas.context, size);
    DRContextSetTextDrawingMode(canvas.context, DRTextDrawingMode::Stroke);
    DRContextShowGlyphsAtPositions(canvas.context, glyphs.data(), positions.data(), PLIndex(glyphs.size()));
    return AlphaOf(canvas);
  };
  // A new thread starts with no glyphs kept, so its picture is the measure. The thread of the test
  // carries its glyphs through thirty sizes of a hundred glyphs and must still draw the same. The
  // join comes first because the other thread writes to alone.
  for (DRFloat size = 50; size < 80; ++size) {
    std::vector<uint8_t> alone;
    std::thread([&] { alone = draw(size); }).join();
    EXPECT_EQ(draw(size), alone) << size;
  }
}

TEST_F(ShownGlyphs, DoNotShowThroughEachOther) {
  DRContextSetAlpha(canvas.context, 0.5);
  // The boxes cover 1 to 29 and 11 to 39, so column 5 lies in one and column 20 in both. Blended
  // one after the other, they would give column 20 an alpha of 0.75.
  const DRPoint positions[] = {{0, 0}, {10, 0}};
  DRContextShowGlyphsAtPositions(canvas.context, boxes.data(), positions, 2);
  EXPECT_EQ(canvas(5, 5), 0x80000000);
  EXPECT_EQ(canvas(20, 5), 0x80000000);
}

// Words on lines of their own in a PDF file, read back by another program.
class TextOfADocument : public testing::Test {
 protected:
  struct Word {
    const char16_t* text;
    const char16_t* shapes;  // a character for each glyph in reading order; U+FFFF for one deleted
    // For each glyph the place in text of its character, in the order of shapes: "bac" with 1, 0,
    // 2 reads "abc".
    std::vector<PLIndex> indices;
    bool rightToLeft = false;
  };

  // The alpha is that of the context, and the glyphs are those from the first to the end.
  void show(DRContextRef context, const Word& word, DRFloat y, size_t first = 0, size_t end = SIZE_MAX) {
    // The whole word is laid out even when a part is shown, so calls that split a word put its
    // glyphs where one call would. Both first and end count glyphs after the reversal below.
    const std::u16string_view shapes = word.shapes;
    std::vector<uint16_t> glyphs(shapes.size());
    std::vector<PLIndex> indices = word.indices;
    DRFontGetGlyphsForUnichars(font, shapes.data(), glyphs.data(), PLIndex(glyphs.size()));
    for (size_t i = 0; i < glyphs.size(); ++i) {
      if (shapes[i] == 0xFFFF) glyphs[i] = 0xFFFF;
    }
    // Glyphs are laid out from left to right, so a right-to-left word is turned round. The indices
    // turn with it, or glyphs and characters would no longer match.
    if (word.rightToLeft) {
      std::reverse(glyphs.begin(), glyphs.end());
      std::reverse(indices.begin(), indices.end());
    }
    // The scale must equal the font size set below, as the advances space the glyphs.
    const DRAffineTransform size{20, 0, 0, 20, 0, 0};
    std::vector<DRSize> advances(glyphs.size());
    DRFontGetGlyphAdvancesForStyle(font, &size, 4, glyphs.data(), PLIndex(glyphs.size()), advances.data());
    std::vector<DRPoint> positions;
    DRPoint pen{20, y};
    for (const DRSize& advance : advances) {
      positions.push_back(pen);
      pen.x += advance.width;
    }
    DRContextSetFont(context, font);
    DRContextSetFontSize(context, 20);
    const DRTextRecord text{word.text, 0, indices.data() + first, indices, word.rightToLeft};
    DRContextShowGlyphsAtPositionsWithString(context, glyphs.data() + first, positions.data() + first,
                                             PLIndex(std::min(end, glyphs.size()) - first), text);
  }

  std::string read() const { return TextOfDocument(path); }

  const TPLRef<DRFont> font = OpenFont("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const std::string path = PathOfDocument();
};

TEST_F(TextOfADocument, IsWhatTheGlyphsStandFor) {
  // The ligature stands for three letters. The two deleted glyphs after it keep indices 2 and 3,
  // so six glyphs still pair with six characters.
  const Word office{u"office", u"o\uFB03\uFFFF\uFFFFce", {0, 1, 2, 3, 4, 5}};
  const Word peace{u"السلام", u"\uFE8D\uFEDF\uFEB4\uFEFC\uFFFF\uFEE1", {0, 1, 2, 3, 4, 5}, true};
  // No deleted glyph follows this ligature, so nothing but the text itself tells of the letter at
  // index 1.
  const Word no{u"لا", u"\uFEFB", {0}, true};
  const struct {
    const char* why;
    std::function<void(DRContextRef)> draw;
    const char* text;
  } cases[] = {
      {"a ligature is its letters", [&](DRContextRef c) { show(c, office, 50); }, "office"},
      {"the other way too", [&](DRContextRef c) { show(c, peace, 50); }, "السلام"},
      {"also by itself", [&](DRContextRef c) { show(c, no, 50); }, "لا"},
      {"a vowel sign stands before its letter",
       [&](DRContextRef c) {
         show(c, {u"abc", u"bac", {1, 0, 2}}, 50);
       },
       "abc"},
      {"parts of a word make the whole",
       [&](DRContextRef c) {
         show(c, office, 50, 0, 4);
         show(c, office, 50, 4);
       },
       "office"},
      {"so does one without ink, as the first half of a ligature may be",
       [&](DRContextRef c) {
         // The space stands for "!" and the crossed sign for "=". In the middle call the space is
         // shown alone, without ink, and its character must still come out.
         const Word unequal{u"a!=b", u"a \u2260b", {0, 1, 2, 3}};
         show(c, unequal, 50, 0, 1);
         show(c, unequal, 50, 1, 2);
         show(c, unequal, 50, 2);
       },
       "a!=b"},
      {"text can be there unseen",
       [&](DRContextRef c) {
         DRContextSetAlpha(c, 0);
         DRContextSetShadow(c, {1, 1}, 1, DRColorGetBlack());
         show(c, office, 50);
       },
       "office"},
      {"so can the place of an image",
       [&](DRContextRef c) {
         show(c, {u"\uFFFC", u" ", {0}}, 50);
       },
       "\uFFFC"},
      {"translucent words are layers",
       [&](DRContextRef c) {
         DRContextSetAlpha(c, 0.5);
         DRContextSetShouldDrawBitmapRuns(c, true);
         show(c, peace, 50);
       },
       "السلام"},
      {"a shadow is no text",
       [&](DRContextRef c) {
         DRContextSetShadow(c, {2, -2}, 2, DRColorGetBlack());
         show(c, office, 50);
       },
       "office"},
      {"outlines keep their text",
       [&](DRContextRef c) {
         DRContextSetTextDrawingMode(c, DRTextDrawingMode::Stroke);
         show(c, office, 50);
       },
       "office"},
      {"a font too large does not end the text",
       [&](DRContextRef c) {
         show(c, office, 50);
         DRContextSaveGState(c);
         DRContextScaleCTM(c, 1e8, 1e8);
         show(c, no, 50);
         DRContextRestoreGState(c);
       },
       "office"},
      {"half a character does not end the text",
       [&](DRContextRef c) {
         // The indices jump from 0 to 3 over a lone surrogate and a control character. The first
         // is read back as U+FFFD, the second is left out. The literal is split before "b" because
         // \x would take that letter as another hex digit.
         show(c,
              {u"a\xD800\x0007"
               u"b",
               u"ab",
               {0, 3}},
              50);
         show(c, office, 10);
       },
       "a\uFFFD"
       "boffice"},
  };
  ASSERT_TRUE(font);
  for (const auto& [why, draw, text] : cases) {
    // The temporary lets go of the context at the end of this statement, before read() opens the
    // file. The cases share one path, so each replaces the document of the last.
    draw(PLAdopt(DRPDFContextCreate(path.c_str(), 200, 100)));
    EXPECT_EQ(read(), text) << why;
  }
}

TEST_F(TextOfADocument, KeepsGlyphsThatArePictures) {
  const auto pictures = OpenFont("/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf");
  ASSERT_TRUE(pictures);
  {
    const auto context = PLAdopt(DRPDFContextCreate(path.c_str(), 200, 100));
    show(context, {u"He", u"He", {0, 1}}, 50);
    uint16_t glyph;
    DRFontGetGlyphsForUnichars(pictures, u"\u2764", &glyph, 1);
    DRContextSetFont(context, pictures);
    DRContextSetFontSize(context, 20);
    // No string comes with the picture, so its character has to be found through the font. The gap
    // before 54 reads as a space.
    DRContextSetTextPosition(context, 54, 50);
    const DRSize advance{24, 0};
    DRContextShowGlyphsWithAdvances(context, &glyph, &advance, 1);
  }
  EXPECT_EQ(read(), "He \u2764");  // on one line
}

TEST_F(TextOfADocument, ThreadsShareFontsAndImages) {
  const Word word{u"office", u"o\uFB03\uFFFF\uFFFFce", {0, 1, 2, 3, 4, 5}};
  Canvas stamp(8, 8);
  stamp.fill(kRed, {{0, 0}, {8, 8}});
  const auto image = stamp.context->copyImage();
  const auto draw = [&](DRContextRef context) {
    DRContextSetShadow(context, {1, 1}, 2, DRColorGetBlack());
    DRContextDrawImage(context, {{5, 5}, {20, 20}}, image);
    show(context, word, 50);
  };
  Canvas expected(200, 100);
  draw(expected.context);
  std::atomic<int> differences = 0;
  std::vector<std::thread> threads;
  // One font and one image serve four threads of five rounds. Each thread has canvases of its own
  // and adds its number to the path, so no two write the same file.
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&, i] {
      for (int round = 0; round < 5; ++round) {
        Canvas canvas(200, 100);
        draw(canvas.context);
        // Row 52 cuts through the word just above its baseline at 50.
        for (int x = 0; x < 200; x += 7) differences += canvas(x, 52) != expected(x, 52);
        draw(PLAdopt(DRPDFContextCreate((path + std::to_string(i)).c_str(), 200, 100)));
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(differences, 0);
}
}  // namespace
