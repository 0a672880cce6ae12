/*
 * Draws into canvases of a few pixels and reads back single colors, or rows as text in which '#'
 * is opaque, '+' partly transparent and '.' empty. Columns and rows count from the lower left, as
 * the drawing's coordinates do. Most tests change the matrix, the clip or another part of the
 * state first, so that the pixels show both where a shape lands and what a restore brings back.
 * The last ones turn to failures, which have to end in a message or in null.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <string>

#include "platform/plinth/PLLog.h"
#include "support/Canvas.h"

namespace {
TEST(Drawing, StartsAtTheLowerLeft) {
  Canvas canvas(4, 3);
  canvas.fill(kRed, {{0, 0}, {1, 1}});
  DRContextTranslateCTM(canvas.context, 1, 1);
  DRContextScaleCTM(canvas.context, 2, 1);
  // The negative size makes this the unit square, taken from its upper right corner. Scaled and
  // then moved it covers columns 1 and 2 of row 1.
  canvas.fill(kBlue, {{1, 1}, {-1, -1}});
  EXPECT_EQ(canvas(0, 0), kRed);
  EXPECT_EQ(canvas.row(2), "....");
  EXPECT_EQ(canvas.row(1), ".##.");
  EXPECT_EQ(canvas.row(0), "#...");
}

TEST(Drawing, ARestoreBringsBackAllButTheTextMatrix) {
  Canvas canvas(6, 1);
  const DRAffineTransform moved{1, 0, 0, 1, 1, 0};
  DRContextConcatCTM(canvas.context, moved);
  canvas.color(kRed);
  DRContextSaveGState(canvas.context);
  // The matrix already moves by 1, so this clip lets columns 1 and 2 through, however large the
  // fill below is.
  DRContextClipToRect(canvas.context, {{0, 0}, {2, 1}});
  DRContextScaleCTM(canvas.context, 3, 3);
  DRContextSetTextPosition(canvas.context, 7, 8);
  canvas.fill(kBlue, {{0, 0}, {9, 9}});
  EXPECT_EQ(canvas.row(0), ".##...");
  DRContextRestoreGState(canvas.context);
  DRContextRestoreGState(canvas.context);  // one too many
  EXPECT_EQ(DRContextGetCTM(canvas.context), moved);
  EXPECT_EQ(DRContextGetTextPosition(canvas.context), (DRPoint{7, 8}));
  // Sets no color, so red shows that the restore brought the color back after the blue fill. The
  // moved matrix puts x = 3 into column 4.
  DRContextFillRect(canvas.context, {{3, 0}, {1, 1}});
  EXPECT_EQ(canvas(4, 0), kRed);
}

// A cairo context that has failed once ignores all later drawing, so each odd value is followed by
// ordinary drawing that has to work.
TEST(Drawing, NoValueEndsAllLaterDrawing) {
  const DRFloat infinity = INFINITY, nan = NAN, zeros[] = {0, 0}, negative[] = {1, -1};
  const std::function<void(DRContextRef)> oddities[] = {
      [&](DRContextRef c) { DRContextScaleCTM(c, 0, 1); },
      [&](DRContextRef c) { DRContextScaleCTM(c, nan, 1); },
      [&](DRContextRef c) { DRContextScaleCTM(c, 1e-200, 1e-200); },
      [&](DRContextRef c) { DRContextTranslateCTM(c, infinity, 0); },
      [&](DRContextRef c) { DRContextSetLineDash(c, 0, zeros, 2); },
      [&](DRContextRef c) { DRContextSetLineDash(c, 0, negative, 2); },
      [&](DRContextRef c) { DRContextSetLineDash(c, nan, &infinity, 1); },
      [&](DRContextRef c) { DRContextSetLineWidth(c, nan); },
      [&](DRContextRef c) { DRContextSetLineWidth(c, 1e300); },
      [&](DRContextRef c) { DRContextSetAlpha(c, nan); },
      [&](DRContextRef c) {
        DRContextSetShadow(c, {nan, 0}, infinity, DRColorGetBlack());
      },
      [&](DRContextRef c) {
        DRContextSetShadow(c, {1e300, 0}, infinity, DRColorGetBlack());
      },
      [&](DRContextRef c) { DRContextClipToRect(c, DRRectNull); },
      [&](DRContextRef c) { DRContextEndTransparencyLayer(c); },
  };
  Canvas canvas(4, 4);
  canvas.fill(kBlue, {{0, 0}, {1, 1}});
  const auto image = canvas.context->copyImage();
  for (const auto& oddity : oddities) {
    // Keeps an odd matrix, dash or clip from reaching the checks below and the next round.
    DRContextSaveGState(canvas.context);
    oddity(canvas.context);
    for (const DRRect& rect :
         {DRRect{{0, 0}, {2, 2}}, {{0, 0}, {0, 0}}, {{nan, 0}, {1, 1}}, {{-1e300, 0}, {2e300, 1}}}) {
      DRContextDrawImage(canvas.context, rect, image);
      DRContextFillRect(canvas.context, rect);
      DRContextStrokeLine(canvas.context, rect.origin, {1, 1});
    }
    DRContextRestoreGState(canvas.context);
    DRContextClearRect(canvas.context, {{0, 0}, {4, 4}});
    // The difference of the addresses is the index in the list, which tells the odd value that
    // failed.
    ASSERT_EQ(canvas(2, 2), kNothing) << &oddity - oddities;
    canvas.fill(kGreen, {{-1e9, -1e9}, {2e9, 2e9}});
    ASSERT_EQ(canvas(2, 2), kGreen) << &oddity - oddities;
  }
}

TEST(Drawing, DashesBeginAtTheirPhase) {
  const DRFloat lengths[] = {3, 2, 1};
  // A negative phase counts back through the pattern: with 3 on and 2 off, -1 is the same as 4, so
  // one more empty pixel comes first. -11 is 4 as well, after three rounds of 5. A count of 0
  // means a solid line.
  const struct {
    DRFloat phase;
    PLIndex count;
    const char* row;
  } cases[] = {
      {0, 2, "###..###..###..#"},   {1, 2, "##..###..###..##"}, {-1, 2, ".###..###..###.."},
      {-11, 2, ".###..###..###.."}, {0, 3, "###..#...##.###."},  // an odd list is gone through twice
      {-1, 3, ".###..#...##.###"},  {5, 0, "################"},
  };
  for (const auto& [phase, count, row] : cases) {
    Canvas canvas(16, 1);
    DRContextSetLineDash(canvas.context, phase, lengths, count);
    // At a height of 0.5 a line of width 1 covers the row exactly, with no half covered pixels.
    DRContextStrokeLine(canvas.context, {0, 0.5}, {16, 0.5});
    EXPECT_EQ(canvas.row(0), row) << phase;
  }
}

TEST(Drawing, ALayerIsOnePicture) {
  Canvas canvas(4, 1);
  DRContextSetAlpha(canvas.context, 0.5);
  DRContextBeginTransparencyLayer(canvas.context);
  canvas.fill(kRed, {{0, 0}, {3, 1}});
  DRContextSaveGState(canvas.context);  // never restored: the layer's end does it
  DRContextScaleCTM(canvas.context, 5, 5);
  DRContextRestoreGState(canvas.context);
  // The save above is already undone, so this restore has no partner within the layer and must not
  // reach out of it.
  DRContextRestoreGState(canvas.context);
  canvas.fill(kBlue, {{1, 0}, {1, 1}});
  DRContextClearRect(canvas.context, {{2, 0}, {1, 1}});
  DRContextEndTransparencyLayer(canvas.context);
  // The alpha of 0.5 applies once, to the finished layer. In the next column blue has replaced red
  // before that, so no red shines through.
  EXPECT_EQ(canvas(0, 0), 0x80800000);
  EXPECT_EQ(canvas(1, 0), 0x80000080);
  EXPECT_EQ(canvas.row(0), "++..");
  EXPECT_EQ(canvas.context->state.alpha, 0.5);
}

TEST(Drawing, AShadowFallsInPixels) {
  Canvas canvas(8, 8);
  const auto shade = PLAdopt(DRColorCreateSRGB(0, 0, 1, 1));
  DRContextClearRect(canvas.context, {{0, 0}, {8, 8}});  // how that was drawn does not last
  DRContextScaleCTM(canvas.context, 2, 2);
  // The scale of 2 does not apply to the shadow's offset. The square covers columns 2 and 3 from
  // row 4 up, and its shadow columns 5 and 6 from row 2 up; scaled, it would fall 6 to the right.
  DRContextSetShadow(canvas.context, {3, -2}, 0, shade);
  canvas.fill(kRed, {{1, 2}, {1, 1}});
  EXPECT_EQ(canvas(2, 4), kRed);
  EXPECT_EQ(canvas(5, 2), kBlue);
  EXPECT_EQ(canvas.row(2), ".....##.");
  EXPECT_EQ(canvas.row(4), "..##....");
}

TEST(Drawing, BlurSpreadsAShadowEvenly) {
  constexpr int kSide = 41;
  Canvas canvas(kSide, kSide);
  // Lifts the shadow from -82 to 18, so that its 5 pixels lie in the middle of the 41.
  DRContextSetShadow(canvas.context, {0, 100}, 6, DRColorGetBlack());
  canvas.fill(kRed, {{18, -82}, {5, 5}});  // outside the picture, unlike its shadow
  uint32_t sum = 0;
  for (int x = 0; x < kSide; ++x) {
    for (int y = 0; y < kSide; ++y) {
      const uint32_t alpha = canvas(x, y) >> 24;
      sum += alpha;
      ASSERT_EQ(alpha, canvas(kSide - 1 - x, y) >> 24);
      // Swapping x and y compares the blur along rows with that along columns, which may differ by
      // a rounding step.
      ASSERT_NEAR(alpha, canvas(y, x) >> 24, 1);
    }
  }
  // Blurring spreads the ink but keeps its amount: 25 opaque pixels make 6375, of which 5 percent
  // may be lost or gained.
  EXPECT_NEAR(sum, 25 * 255, 25 * 255 * 0.05);
  EXPECT_LT(canvas(20, 20) >> 24, 100u);
  EXPECT_EQ(canvas.row(20).find('+'), 9u);  // three times 3 pixels left of the square
}

TEST(Drawing, ImagesStandUpright) {
  Canvas flag(2, 2);
  flag.fill(kRed, {{0, 1}, {2, 1}});
  flag.fill(kBlue, {{0, 0}, {1, 1}});
  // The image has to be a copy, as the bitmap is cleared right after.
  const auto image = PLAdopt(DRBitmapContextCreateImage(flag.context));
  DRContextClearRect(flag.context, {{0, 0}, {2, 2}});  // the image stays as it was
  Canvas canvas(6, 6);
  DRContextDrawImage(canvas.context, {{1, 1}, {2, 2}}, image);
  EXPECT_EQ(canvas(1, 2), kRed);
  EXPECT_EQ(canvas(1, 1), kBlue);
  EXPECT_EQ(canvas.row(2), ".##...");
  EXPECT_EQ(canvas.row(1), ".#....");
  DRContextDrawImage(canvas.context, {{0, 0}, {6, 6}}, image);
  EXPECT_EQ(canvas(0, 5), kRed);  // enlarged, the edges do not fade
  EXPECT_EQ(canvas(5, 5), kRed);
}

TEST(Drawing, AFullDiskIsReported) {
  std::string message;
  PLLogSetSink([&](PLLogLevel, const std::string& text) { message = text; });
  PLRelease(DRPDFContextCreate("/dev/full", 10, 10));
  // The sink refers to the local message, so it has to be taken away before this test returns.
  PLLogSetSink({});
  EXPECT_NE(message.find("PDF"), std::string::npos);
}

TEST(Drawing, WhatCannotBeMadeIsNull) {
  EXPECT_FALSE(DRBitmapContextCreate(0, 5));
  EXPECT_FALSE(DRBitmapContextCreate(5, -1));
  // At 4 bytes a pixel this would need 4 terabytes, and its size does not fit 32 bits.
  EXPECT_FALSE(DRBitmapContextCreate(1000000, 1000000));
  EXPECT_FALSE(DRPDFContextCreate("/no/such/folder/page.pdf", 10, 10));
  // /dev/null can be written to, so the width that is no number must be the reason for null here.
  EXPECT_FALSE(DRPDFContextCreate("/dev/null", NAN, 10));
  EXPECT_FALSE(DRImageWritePNG(Canvas(1, 1).context->copyImage(), "/no/such/folder/image.png"));
  EXPECT_FALSE(DRImage::Make(2, 1, 4, std::make_unique<uint8_t[]>(8)));
}
}  // namespace
