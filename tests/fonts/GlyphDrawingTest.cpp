/*
 * Draws glyphs of small fixture fonts and looks at the outcome: pixels on a canvas, the text
 * position left in the context, or a PDF document that gets finished. It also checks how
 * neighbouring glyphs are grouped into ranges to be painted as one shape, by a 'MERG' table
 * written word by word. Each drawing starts on a fresh canvas or context, except where two calls
 * share one to show that the first does not shift the second.
 */
#include <gtest/gtest.h>
#include <quillet/QLFontDrawing.h>

#include "support/Canvas.h"
#include "support/Documents.h"
#include "support/Fonts.h"
#include "support/TableWriter.h"

namespace {

constexpr uint16_t kBox = 2;  // from 20 to 580 and up to 700, in thousandths of an em; 600 wide

TEST(GlyphDrawing, PutsGlyphsAtPositionsAndBesideEachOther) {
  const auto font = FontOf(FixtureFace("Plain.ttf"), 10);
  const uint16_t glyphs[] = {kBox, kBox};
  const DRPoint positions[] = {{0, 0}, {20, 10}};
  const DRSize advances[] = {{10, 0}, {20, 5}};
  // Each way of drawing names where the second glyph must land and where the text position must
  // end. Explicit positions leave it at zero; advances add up to (10 + 20, 0 + 5); from a point,
  // the glyphs' own widths of 6 lead to 12.
  const struct {
    const char* what;
    std::function<void(DRContextRef)> draw;
    DRPoint second, end;
  } cases[] = {
      {"positions",
       [&](DRContextRef c) { QLFontDrawGlyphsAtPositions(font, glyphs, positions, 2, c); },
       {20, 10},
       {}},
      {"the same", [&](DRContextRef c) { QLFontDrawGlyphs(font, glyphs, positions, 2, c); }, {20, 10}, {}},
      {"advances",
       [&](DRContextRef c) { QLFontDrawGlyphsWithAdvances(font, glyphs, advances, 2, c); },
       {10, 0},
       {30, 5}},
      {"a point",
       [&](DRContextRef c) {
         QLFontDrawGlyphsAtPoint(font, glyphs, 2, {0, 0}, c);
       },
       {6, 0},
       {12, 0}},
  };
  for (const auto& [what, draw, second, end] : cases) {
    Canvas canvas(60, 40);
    draw(canvas.context);
    // At 10 points the box covers x from 0.2 to 5.8 and y up to 7, so (3, 3) lies well inside and
    // has full alpha.
    EXPECT_EQ(canvas(3, 3) >> 24, 0xFFu) << what;
    EXPECT_EQ(canvas(int(second.x) + 3, int(second.y) + 3) >> 24, 0xFFu) << what;
    // 8 points to the right of its origin is beyond the box's edge at 5.8, which shows that the
    // second glyph was not drawn elsewhere as well.
    EXPECT_EQ(canvas(int(second.x) + 8, int(second.y) + 3), kNothing) << what;
    EXPECT_EQ(DRContextGetTextPosition(canvas.context), end) << what;
  }
}

TEST(GlyphDrawing, CountsFromTheSamePointEachTime) {
  const DRAffineTransform wide{2, 0, 0, 1, 0, 0};
  const uint16_t glyphs[] = {kBox, kBox};
  Canvas canvas(60, 30);
  // The first call moves the text position; the second must start at x = 10 again and not where
  // the first one ended.
  for (const double y : {0, 15})
    QLFontDrawGlyphsAtPoint(FontOf(FixtureFace("Plain.ttf"), 10, &wide), glyphs, 2, {10, y}, canvas.context);
  EXPECT_EQ(canvas.row(3), canvas.row(18));
  // Stretched to twice the width, the boxes cover 10.4 to 21.6 and 22.4 to 33.6. The pixels at
  // their edges are partly covered and show as '+', with ten full ones between.
  EXPECT_EQ(canvas.row(3).substr(8, 28), "..+##########++##########+..");
}

// The matrix shapes the glyphs and leaves them where they are.
TEST(GlyphDrawing, AppliesTheMatrixOfTheFont) {
  const DRAffineTransform wide{2, 0, 0, 1, 0, 0};
  const auto font = FontOf(FixtureFace("Plain.ttf"), 10, &wide);
  const DRPoint position{20, 0};
  Canvas canvas(60, 20);
  QLFontDrawGlyphs(font, &kBox, &position, 1, canvas.context);
  // The box starts in pixel 20. Had the matrix been applied to the position too, it would start at
  // 40.
  EXPECT_EQ(canvas.row(3), std::string(20, '.') + "+" + std::string(10, '#') + "+" + std::string(28, '.'));
}

// --- Glyphs that are painted as one shape

std::string RangesOf(const QLFont* font, const std::vector<uint16_t>& glyphs, PLIndex direction) {
  std::string ranges;
  QLFontEnumerateOverlappingGlyphs(font, glyphs.data(), PLIndex(glyphs.size()), direction, 0,
                                   [&](PLRange range, bool isMerged) {
                                     ranges += std::to_string(range.length) + (isMerged ? "m " : " ");
                                   });
  return ranges;
}

TEST(GlyphDrawing, MergesGlyphsByTheirClasses) {
  // A row for each class that the first glyph may have. Glyph 2 has class 1, glyph 3 class 2, all others 0.
  // Bits: 0x1 to merge, 0x4 when the second one counts as part of the first, and 0x10 to merge leftwards.
  TableWriter table;
  // The header gives four classes, the entries at byte 12 and one class table, whose offset of 28
  // is the last word. Four rows of four one-byte entries take up the 16 bytes between.
  table.u16({0, 4, 12, 1, 10, 28});
  // Each word holds two entries. Row 1 is 00 00 01 00, so class 1 before class 2 merges; row 2 is
  // 10 04 01 00.
  table.u16({0x0000, 0x0000, 0x0000, 0x0100, 0x1004, 0x0100, 0x0000, 0x0000});
  // Classes for two glyphs, counted from glyph 2.
  table.u16({1, 2, 2, 1, 2});
  const auto font = FontOf(FixtureFace("Plain.ttf", {{Tag("MERG"), BytesOf(table)}}), 10);
  const struct {
    std::vector<uint16_t> glyphs;
    PLIndex direction;
    const char* ranges;
    const char* why;
  } cases[] = {
      {{2, 3}, 1, "2m ", "the entry merges them"},
      {{2, 3}, -1, "1 1 ", "but not from right to left"},
      {{3, 1}, -1, "2m ", "as this one does"},
      {{2, 2}, 1, "2 ", "the same class without an entry: together, but not one shape"},
      {{3, 2, 3}, 1, "3m ", "the second counts as part of the first"},
      {{1, 2, 3, 1}, 1, "1 3m ", "an entry for the other direction keeps them together"},
      {{2}, 1, "1 ", "a single glyph"},
      {{2, 3}, 0, "", "no direction"},
  };
  for (const auto& [glyphs, direction, ranges, why] : cases)
    EXPECT_EQ(RangesOf(font, glyphs, direction), ranges) << why;
  EXPECT_EQ(RangesOf(FontOf(FixtureFace("Plain.ttf"), 10), {2, 3}, 1), "2 ") << "no table";
}

// Going through its characters would take minutes.
TEST(GlyphDrawing, FinishesADocumentWhoseFontMapsBillionsOfCharacters) {
  TableWriter cmap;
  // One group of format 13 maps the characters from 'A' to 0xFFFFFFF0 to glyph 1. None of the
  // glyphs drawn below is that one, so a search for their characters would find no match to stop
  // at.
  cmap.u16({0, 1, 3, 10}).u32(12).u16({13, 0}).u32(28).u32(0).u32(1).u32('A').u32(0xFFFFFFF0).u32(1);
  const auto font = FontOf(FixtureFace("Plain.ttf", {{Tag("cmap"), BytesOf(cmap)}}), 10);
  const auto context = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 40));
  const uint16_t glyphs[] = {2, 3, 4, 5};
  QLFontDrawGlyphsAtPoint(font, glyphs, 4, {5, 10}, context);
  EXPECT_TRUE(DRPDFContextClose(context));
}

}  // namespace
