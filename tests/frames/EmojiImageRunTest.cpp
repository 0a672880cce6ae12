#include <gtest/gtest.h>
#include <quillet/Quillet.h>

#include "support/Documents.h"
#include "support/Images.h"
#include "support/Lines.h"
#include "support/OnlyDejaVu.h"

namespace {

// Fills the square that is proposed, red on the left and green on the right.
TPLRef<QLImageProvider> Squares() {
  const auto image = Halves(64, 64, kRed, kGreen);
  return PLAdopt(QLImageProviderCreate(
      {.copyImageForProposedSize = [=](DRSize proposed, double, DRPoint*, DRSize* size) {
        *size = proposed;
        return TPLRef(image).detach();
      }}));
}

TPLRef<QLLine> ImageLine(std::u16string_view text, PLTypeRef provider, bool vertical = false) {
  return LineOf(text, PLDictionary::Make({{kQLFontAttributeName, DejaVuSans(8)},
                                          {kQLAdaptiveImageProviderAttributeName, provider},
                                          {kQLVerticalFormsAttributeName, PLBooleanOf(vertical)}}));
}

// At 8 points the images are 10 wide and high, from 2 below the baseline, and so is the emoji font's space.
constexpr double kSpace = 10;

TEST(ImageProviders, AreAskedForTheSizeOfEmoji) {
  for (const auto& [size, side] : {std::pair(12, 15.0), {17, 21.17}, {30, 37.35}}) {
    DRRect rect;
    EXPECT_TRUE(PLAdopt(QLFontCopyImageFromAdaptiveImageProvider(DejaVuSans(size), Squares(), &rect, 1)));
    EXPECT_NEAR(rect.size.width, side, 0.01);
    EXPECT_EQ(rect.size.height, rect.size.width);
    EXPECT_NEAR(rect.origin.y, -0.125 * size - (side - size) / 2, 0.01);
    const DRRect room = QLFontGetTypographicBoundsForAdaptiveImageProvider(DejaVuSans(size), nullptr);
    EXPECT_NEAR(rect.origin.x + side / 2, room.size.width / 2, 0.25);
  }
  std::string asked;
  const auto answer = [&](const char* name) {
    return [&, name](auto...) { return asked += name, DRImageRef(); };
  };
  for (const QLImageRequests& requests :
       {QLImageRequests{answer("proposed "), answer("both ")}, {{}, answer("point")}, {}})
    EXPECT_FALSE(QLFontCopyImageFromEmojiImageProvider(
        DejaVuSans(8), PLAdopt(QLImageProviderCreate(requests)), nullptr, nullptr, 1));
  EXPECT_EQ(asked, "proposed point");

  double ascent, descent, lineAscent, lineDescent;
  EXPECT_EQ(QLFontGetTypographicBoundsForEmojiImageProvider(DejaVuSans(8), nullptr, &ascent, &descent),
            kSpace);
  QLLineGetTypographicBounds(ImageLine(u"\uFFFC", Squares()), &lineAscent, &lineDescent, nullptr);
  EXPECT_NEAR(ascent, lineAscent, 1e-9);
  EXPECT_NEAR(descent, lineDescent, 1e-9);
  EXPECT_EQ(QLFontGetTypographicBoundsForAdaptiveImageProvider(nullptr, nullptr), DRRect());
}

TEST(EmojiImageRun, HasAnImageForEachCluster) {
  const auto line = ImageLine(u"\uFFFC👋🏽e\u0301", Squares());
  EXPECT_EQ(QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr), 3 * kSpace);
  EXPECT_EQ(QLRunGetImageBounds(QLLineGetRunAtIndex(line, 0), nullptr, {1, 2}),
            (DRRect{{kSpace, -2}, {kSpace + 10, 10}}));
  const auto row = [&](const QLLine* drawn, double textScale, uint32_t color = kBlue) {
    Canvas canvas(36, 12);
    canvas.color(color);
    DRContextSetTextMatrix(canvas.context, {textScale, 0, 0, textScale, 0, 2});
    textScale == 1 ? QLLineDraw(drawn, canvas.context)
                   : QLRunDraw(QLLineGetRunAtIndex(drawn, 0), canvas.context, {});
    return canvas.row(3);
  };
  EXPECT_EQ(row(line, 1), "##############################......");
  EXPECT_EQ(row(line, 2), "##########..........##########......");
  EXPECT_EQ(row(line, 0.5), "###############.....................");
  EXPECT_EQ(row(line, 1, kNothing), std::string(36, '.'));
  EXPECT_EQ(row(PLAdopt(QLLineCreateFromLineWithOffset(line, 1, 4, 0)), 1),
            "##########" + std::string(26, '.'));
  EXPECT_EQ(row(ImageLine(u"\uFFFC", String("no provider")), 1), std::string(36, '.'));
}

TEST(EmojiImageRun, StandsUprightInItsPlaceOfAColumn) {
  const auto line = ImageLine(u"\uFFFC", Squares(), true);
  Canvas canvas(40, 40);
  DRContextConcatCTM(canvas.context, {0, -1, 1, 0, 20, 30});
  QLLineDraw(line, canvas.context);
  const DRRect ink =
      DRRectApplyAffineTransform(QLLineGetImageBounds(line, nullptr), DRContextGetCTM(canvas.context));
  EXPECT_NEAR(ink.origin.x + 5, 20, 0.5);
  EXPECT_NEAR(ink.origin.y + 5, 30 - kSpace / 2, 0.5);
  const int x = int(ink.origin.x), y = int(ink.origin.y);
  for (const int up : {2, 8}) {
    EXPECT_EQ(canvas(x + 2, y + up), kRed);
    EXPECT_EQ(canvas(x + 8, y + up), kGreen);
  }
}

TEST(EmojiImageRun, NeedsNoEmojiFont) {
  InstallOnlyDejaVu();
  const auto line = ImageLine(u"\uFFFCx", Squares());
  const double width = QLFontGetTypographicBoundsForAdaptiveImageProvider(DejaVuSans(8), nullptr).size.width;
  EXPECT_EQ(width, 8);
  EXPECT_EQ(QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr), 2 * width);
  const DRRect ink = QLLineGetImageBounds(line, nullptr);
  EXPECT_EQ(ink.size, (DRSize{2 * width, width}));
  EXPECT_LT(ink.origin.y, 0);
  Canvas canvas(20, 12);
  DRContextSetTextPosition(canvas.context, 0, 2);
  QLLineDraw(line, canvas.context);
  EXPECT_EQ(canvas.row(3), "################....");
}

TEST(EmojiImageRun, LeavesReplacementCharactersInADocument) {
  {
    const auto context = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 40));
    DRContextSetTextPosition(context, 60, 25);
    QLLineDraw(ImageLine(u"a👋🏽", Squares()), context);
  }
  std::string text = TextOfDocument(PathOfDocument());
  std::erase(text, ' ');
  EXPECT_EQ(text, "\uFFFC\uFFFC");
}

}  // namespace
