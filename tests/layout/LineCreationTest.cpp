// From text to a line of glyphs, with DejaVu Sans at 20 points.
#include <gtest/gtest.h>
#include <quillet/QLFont.h>
#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>
#include <quillet/QLTypesetter.h>

#include "layout/typesetting/TTypesetter.h"
#include "support/Fonts.h"

namespace {

const PLDictionary* InFont(double size = 20) {
  const auto url = PLURL::MakeWithPath("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const auto face = PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
  return PLDictionary::Make({{kQLFontAttributeName, FontOf(face, size)}}).detach();
}

TPLRef<QLLine> LineOf(std::u16string_view text, const PLDictionary* attributes = InFont()) {
  return PLAdopt(QLLineCreateWithString(PLString::Make(text), attributes));
}

TEST(LineCreationTest, MeasuresPlainText) {
  const auto line = LineOf(u"Hello, world");
  const TLine& l = line->object;
  ASSERT_EQ(l.RunCount(), 1);
  EXPECT_EQ(l.GlyphCount(), 12);
  EXPECT_EQ(l.StringRange(), (PLRange{0, 12}));
  EXPECT_DOUBLE_EQ(l.Width(), 118.4765625);
  EXPECT_NEAR(l.Ascent(), 18.5645, 1e-4);
  EXPECT_NEAR(l.Descent(), 4.7168, 1e-4);
  EXPECT_EQ(l.Leading(), 0);
  EXPECT_EQ(l.LineFlags(), 0x10000u);
  EXPECT_FALSE(l.FillOffset());
  EXPECT_EQ(l.RunAt(0).line, &l);
}

}  // namespace
