// Optical bounds from 'opbd' and ligature carets from 'lcar'. Glyph 2 of the fixture is A, a box from (20, 0)
// to (580, 700) with an advance of 600; the font reaches from -200 to 800.
#include <gmock/gmock.h>
#include <quillet/Quillet.h>

#include "support/Lines.h"

namespace {

// Glyph 2 has the values, and glyph 3 none.
std::string EdgesTable(int format, std::initializer_list<int> values, int version = 1) {
  return BytesOf(TableWriter().u16({version, 0, format, 8, 2, 2, 16, 0}).u16(values));
}
TPLRef<QLFont> FontWithEdges(uint32_t tag, const std::string& table) {
  return FontOf(FixtureFace("Plain.ttf", {{tag, table}}), 500);
}

auto Near(DRRect box) {
  return testing::Truly([=](DRRect other) {
    return std::hypot(box.origin.x - other.origin.x, box.origin.y - other.origin.y) < 0.01 &&
           std::hypot(box.size.width - other.size.width, box.size.height - other.size.height) < 0.01;
  });
}

TEST(OpticalBounds, ComeFromTheTable) {
  // Size 500 halves the units: an advance of 600 gives 300, and -200 to 800 gives -100 to 400.
  const DRRect plain{{0, -100}, {300, 500}};
  const struct {
    const char* why;
    std::string table;
    DRRect bounds;
  } cases[] = {
      {"distances", EdgesTable(0, {-50, 9, 30, 9}), {{25, -100}, {260, 500}}},
      {"control points", EdgesTable(1, {0, 1, 2, 3}), {{10, 0}, {280, 350}}},
      {"sides without one", EdgesTable(1, {-1, 1, 2, -1}), {{0, -100}, {290, 450}}},
      {"values that are cut off", EdgesTable(0, {-50, 9, 30}), plain},
      {"another version", EdgesTable(0, {-50, 9, 30, 9}, 2), plain},
      {"another format", EdgesTable(2, {-50, 9, 30, 9}), plain},
  };
  for (const auto& [why, table, bounds] : cases) {
    const uint16_t glyphs[] = {2, 3};
    DRRect boxes[2];
    QLFontGetOpticalBoundsForGlyphs(FontWithEdges(Tag("opbd"), table), glyphs, boxes, 2, 0);
    EXPECT_THAT(boxes[0], Near(bounds)) << why;
    EXPECT_THAT(boxes[1], Near({{0, -100}, {325, 500}})) << why;
  }
}

TEST(OpticalBounds, LetGlyphsHangOverTheMargins) {
  // The advances are 300, 325 and 300, and just the outer edges of the line are cut, by 25 and 15.
  const auto line = LineOf(u"ABA", InFont(FontWithEdges(Tag("opbd"), EdgesTable(0, {-50, 0, 30, 0}))));
  const DRRect bounds = QLLineGetBoundsWithOptions(line, kQLLineBoundsOpticalEdges);
  EXPECT_EQ(bounds.origin.x, 25);
  EXPECT_EQ(bounds.size.width, 925 - 25 - 15);
}

TEST(LigatureCarets, ComeFromTheTable) {
  // The count is that of the table, 3, even if the buffer takes two. Point 77 does not exist and
  // gives 0. Where the table is refused, the count is 0 and the ones in the buffer stay.
  const struct {
    const char* why;
    std::string table;
    PLIndex count;
    std::array<double, 2> positions;
  } cases[] = {
      {"more than are asked for", EdgesTable(0, {3, -100, 300, 400}), 3, {-50, 150}},
      {"control points", EdgesTable(1, {2, 2, 77}), 2, {290, 0}},
      {"values that are cut off", EdgesTable(0, {3, 100, 300}), 0, {1, 1}},
      {"another version", EdgesTable(0, {1, 100}, 2), 0, {1, 1}},
      {"another format", EdgesTable(2, {1, 100}), 0, {1, 1}},
  };
  for (const auto& [why, table, count, expected] : cases) {
    const auto font = FontWithEdges(Tag("lcar"), table);
    std::array<double, 2> positions{1, 1};
    EXPECT_EQ(QLFontGetLigatureCaretPositions(font, 2, positions.data(), 2), count) << why;
    EXPECT_EQ(positions, expected) << why;
    // Without room for positions the call just counts.
    EXPECT_EQ(QLFontGetLigatureCaretPositions(font, 3, nullptr, 0), 0) << why;
  }
}

}  // namespace
