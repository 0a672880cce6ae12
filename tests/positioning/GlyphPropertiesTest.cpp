// What a 'prop' table says of glyphs, as lines use it.
#include <gmock/gmock.h>

#include "support/MorphTables.h"

namespace {

using namespace morx;

TPLRef<QLFont> FontWithProperties(uint32_t version, int format, int byDefault) {
  // The bit 0x1000 asks for a mirrored glyph, and the four bits below it are a signed distance to
  // it: "b" has -1 and becomes "a", "c" has 7 and becomes "j". "d" has a distance without the bit
  // and stays.
  const TableWriter byGlyph =
      Lookup({{Glyph('b'), 0x1F00}, {Glyph('c'), 0x1700}, {Glyph('d'), 0x0700}, {Glyph('h'), 0x2000}});
  const std::string table = BytesOf(TableWriter().u32(version).u16({format, byDefault})) + BytesOf(byGlyph);
  return FontOf(FaceWith("", {{Tag("prop"), table}}), 1000);
}

TEST(GlyphProperties, MirrorGlyphsInRightToLeftText) {
  EXPECT_EQ(Shaped(TextIn(FontWithProperties(0x30000, 1, 0), "bcde"), true), "edja");
  EXPECT_EQ(Shaped(TextIn(FontWithProperties(0x30000, 1, 0), "bcde")), "bcde");
  EXPECT_EQ(Shaped(TextIn(FontWithProperties(0x20000, 1, 0x1100), "be"), true), "fa");
  // Format 0 has no values by glyph, so "b" follows the default of 1 as well.
  EXPECT_EQ(Shaped(TextIn(FontWithProperties(0x10000, 0, 0x1100), "be"), true), "fc");
}

TEST(GlyphProperties, LetGlyphsHang) {
  const auto line = LineOf(u"hahh", InFont(FontWithProperties(0x30000, 1, 0)));
  const uint64_t options = kQLLineBoundsHangingPunctuation;
  EXPECT_EQ(line->object.GetLeftHangersGlyphCountAndWidth(&options).first, 0);
  // Hanging stops at the "a", so two of the three count.
  EXPECT_EQ(line->object.GetRightHangersGlyphCountAndWidth(&options).first, 2);
}

TEST(GlyphProperties, OfADamagedTableAreReportedOnce) {
  for (const auto& font : {FontWithProperties(0x40000, 1, 0x1100), FontWithProperties(0x30000, 2, 0x1100)}) {
    const Messages messages;
    // The default would turn "e" into "f" if the table were used.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(Shaped(TextIn(font, "be"), true), "eb");
    EXPECT_THAT(messages, testing::ElementsAre(testing::StartsWith("Quillet: Invalid 'prop' Table In ")));
  }
}

}  // namespace
