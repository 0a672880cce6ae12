// Drawing into a program's own cairo context, and the glyph masks that bitmaps keep.
#include <cairo-pdf.h>
#include <cairo-svg.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <quillet/Quillet.h>

#include <filesystem>
#include <functional>
#include <set>

#include "support/CairoLeaks.h"
#include "support/Canvas.h"
#include "support/Documents.h"

namespace {

// PLAdopt takes over the reference that a Create function hands out, so nothing here needs a
// release, and the caller owns the line through the returned reference.
TPLRef<const struct __QLLine> Label(const char* words, double size = 12) {
  const auto font =
      PLAdopt(QLFontCreateWithName(PLAdopt(PLStringCreateWithUTF8("DejaVuSans")), size, nullptr));
  const auto text = PLAdopt(PLAttributedStringCreateMutable(PLAdopt(PLStringCreateWithUTF8(words)), nullptr));
  PLAttributedStringSetAttribute(text, {0, PLAttributedStringGetLength(text)}, kQLFontAttributeName, font);
  return PLAdopt(QLLineCreateWithAttributedString(text));
}

void DrawLabel(DRContextRef context, const char* words, DRPoint at, double size = 12) {
  DRContextSetTextPosition(context, at.x, at.y);
  QLLineDraw(Label(words, size), context);
}

// Copies the pixels row by row from the top, so the one at column x and row y from the top is at y
// * width + x. This relies on rows without padding, which holds for cairo's 32-bit formats. The
// flush makes cairo finish pending drawing before the memory is read.
std::vector<uint32_t> PixelsOf(cairo_surface_t* image) {
  cairo_surface_flush(image);
  const auto* const pixels = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(image));
  return {pixels, pixels + cairo_image_surface_get_width(image) * cairo_image_surface_get_height(image)};
}

// Gives the picture that the tests below take as their measure: the same drawing in a bitmap
// context of the library's own, 120 by 60 pixels like the cairo surfaces it is compared with.
std::vector<uint32_t> Drawn(const std::function<void(DRContextRef)>& draw) {
  const Canvas canvas(120, 60);
  draw(canvas.context);
  return PixelsOf(canvas.context->copyImage()->surface().get());
}

// Takes in clipped text, a line and a layer. The clip is dropped again before the line, which
// would otherwise be cut off, as it begins at 30 and the clip ends at 25.
void DrawScene(DRContextRef context) {
  DRContextSaveGState(context);
  DRContextClipToRect(context, {{0, 0}, {25, 30}});
  DrawLabel(context, "Clipped text", {2, 5});
  DRContextRestoreGState(context);
  DRContextStrokeLine(context, {30, 4}, {50, 4});
  DRContextBeginTransparencyLayer(context);
  DrawLabel(context, "Layer", {10, 18});
  DRContextEndTransparencyLayer(context);
}

TEST(CairoContext, GoesByTheProgramsMatrixClipAndDeviceScale) {
  const CairoSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 120, 60));
  cairo_surface_set_device_scale(surface.get(), 2, 2);
  const CairoContext cr(cairo_create(surface.get()));
  // The height is in the program's units: 60 pixels at a device scale of 2 make 30. The context
  // exists before the clip and the matrix are set, so the drawing has to go by what they are when
  // it happens.
  const auto context = PLAdopt(DRCairoContextCreate(cr.get(), 30));
  cairo_rectangle(cr.get(), 0, 0, 40, 30);
  cairo_clip(cr.get());
  cairo_translate(cr.get(), 3, -1);
  // The cap and the tolerance have no counterpart in the expected picture, so this line and the
  // next show that neither reaches the drawing. Round caps would lengthen the line, and so coarse
  // a tolerance would flatten curves.
  cairo_set_line_cap(cr.get(), CAIRO_LINE_CAP_ROUND);
  cairo_set_tolerance(cr.get(), 20);
  DrawScene(context);

  // Cairo's y goes down and the context's goes up, so the program's move by -1 appears here as 1.
  EXPECT_EQ(PixelsOf(surface.get()), Drawn([](DRContextRef own) {
              DRContextScaleCTM(own, 2, 2);
              DRContextClipToRect(own, {{0, 0}, {40, 30}});
              DRContextTranslateCTM(own, 3, 1);
              DrawScene(own);
            }));
}

TEST(CairoContext, GlyphsStaySharpUnderAFractionalDeviceOffset) {
  const CairoSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 120, 60));
  // The offset moves the text right by 2.5 and, as y goes down here, up by 0.25. The label at (5,
  // 20) therefore has to match one at (7.5, 20.25).
  cairo_surface_set_device_offset(surface.get(), 2.5, -0.25);
  DrawLabel(PLAdopt(DRCairoContextCreate(CairoContext(cairo_create(surface.get())).get(), 60)), "sharp",
            {5, 20});
  EXPECT_EQ(PixelsOf(surface.get()), Drawn([](DRContextRef own) { DrawLabel(own, "sharp", {7.5, 20.25}); }));
}

// Pixman paints where the clip is a rectangle, and cairo where it is more: here a lone pixel, which stays
// empty.
TEST(CairoContext, PixelsAreTheSameWhoeverPaintsThem) {
  const auto draw = [](bool withPixel, bool inGroup, const cairo_rectangle_int_t& clip) {
    const CairoSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 120, 60));
    cairo_surface_set_device_offset(surface.get(), 7, 3);
    const CairoContext cr(cairo_create(surface.get()));
    cairo_rectangle(cr.get(), clip.x, clip.y, clip.width, clip.height);
    // With the offset of (7, 3) this is the pixel in the upper left corner. Neither clip contains
    // it, the wider one beginning at column 1, so adding it always leaves a clip of two separate
    // rectangles.
    if (withPixel) cairo_rectangle(cr.get(), -7, -3, 1, 1);
    cairo_clip(cr.get());
    // The group has to begin before the context is made, so that the context meets a cairo_t whose
    // target is already the group and not the surface.
    if (inGroup) cairo_push_group(cr.get());
    const auto context = PLAdopt(DRCairoContextCreate(cr.get(), 60));
    for (const double shade : {0.3, 0.75, 1.0}) {
      DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(shade, 0.5, 1 - shade, shade)));
      DRContextFillRect(context, {{60 * shade, 5}, {30, 40}});
      // This rectangle ends between pixels, at 2.5 and at 52.75, so its edges are only partly
      // covered and both painters must round the blend alike.
      DRContextFillRect(context, {{60 * shade, 2.5}, {9, 50.25}});
      DrawLabel(context, "pixels", {40 * shade, 50 * shade});
    }
    if (inGroup) cairo_pop_group_to_source(cr.get());
    if (inGroup) cairo_paint(cr.get());
    return PixelsOf(surface.get());
  };
  for (const bool inGroup : {false, true})
    for (const cairo_rectangle_int_t& clip : {cairo_rectangle_int_t{-6, -3, 119, 60}, {20, 10, 50, 30}})
      EXPECT_EQ(draw(false, inGroup, clip), draw(true, inGroup, clip)) << inGroup << clip.width;
}

TEST(CairoContext, UnderlinesCoverWholePixelsAtAnyScale) {
  const auto text = PLAdopt(PLAttributedStringCreateMutable(PLSTR("a      b"), nullptr));
  // The range spans all eight characters, the two letters and the six spaces between them.
  PLAttributedStringSetAttribute(text, {0, 8}, kQLUnderlineStyleAttributeName,
                                 PLAdopt(PLNumberCreateWithInteger(kQLDecorationSingle)));
  for (const double scale : {1.0, 1.25, 1.5, 1.75}) {
    const CairoSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 120, 60));
    const CairoContext cr(cairo_create(surface.get()));
    cairo_scale(cr.get(), scale, scale);
    // Puts the line at a fraction of a pixel, so that an underline that is not fitted to pixels
    // would show blurred edges.
    cairo_translate(cr.get(), 0, 0.3);
    const auto context = PLAdopt(DRCairoContextCreate(cr.get(), 30));
    DRContextSetTextPosition(context, 5, 10);
    QLLineDrawAttributedString(text, context);
    std::set<uint32_t> colors;
    // Goes down one column, under the spaces, where the underline is the only ink. At a scale of
    // 1.25 that is column 27, the fraction of 27.5 being cut off.
    for (int y = 0; y < 60; ++y) colors.insert(PixelsOf(surface.get())[size_t(y * 120 + 22 * scale)]);
    // Just two colors may occur, empty and opaque black. A row that is half covered would add a
    // third.
    EXPECT_THAT(colors, testing::ElementsAre(0, 0xFF000000)) << scale;
  }
}

void DrawSquareWithShadow(cairo_surface_t* surface) {
  // The cairo_t is a temporary that ends with this statement, while the context is used in the
  // next ones, so the context has to hold a reference of its own.
  const auto context = PLAdopt(DRCairoContextCreate(CairoContext(cairo_create(surface)).get(), 60));
  DRContextSetShadow(context, {20, 0}, 0, DRColorGetBlack());
  DRContextFillRect(context, {{10, 10}, {10, 10}});
}

TEST(CairoContext, UnboundedRecordingsGetShadows) {
  // Null extents make the recording unbounded, so there is no surface size from which the room for
  // a shadow could be taken.
  const CairoSurface recording(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, nullptr));
  DrawSquareWithShadow(recording.get());
  const CairoSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 120, 60));
  const CairoContext cr(cairo_create(surface.get()));
  cairo_set_source_surface(cr.get(), recording.get(), 0, 0);
  cairo_paint(cr.get());
  // The square covers columns 10 to 19 and its shadow, 20 further right, 30 to 39. Both stand 10
  // to 20 above the bottom, which is rows 40 to 49 from the top, so row 45 runs through their
  // middle.
  for (const int x : {15, 35}) EXPECT_EQ(PixelsOf(surface.get())[45 * 120 + x], 0xFF000000) << x;
}

template <class Draw>
std::string DrawnAsSVG(const Draw& draw) {
  std::string svg;
  // Captures nothing, as cairo takes a plain function pointer. The string arrives through the
  // closure argument instead.
  const auto write = [](void* text, const unsigned char* bytes, unsigned count) {
    static_cast<std::string*>(text)->append(bytes, bytes + count);
    return CAIRO_STATUS_SUCCESS;
  };
  // The surface is a temporary, and its end at this semicolon finishes the document. Cairo writes
  // what is left through the callback then, so the string is complete only after this line.
  draw(CairoSurface(cairo_svg_surface_create_for_stream(write, &svg, 120, 60)).get());
  return svg;
}

TEST(CairoContext, LayersKeepTheirPlaceInSVG) {
  const KnownCairoLeak leak;  // of the snapshots that SVG surfaces take of recordings
  // The shadow's reach moves the square by 21 inside the layer, so the layer has to be moved back.
  EXPECT_THAT(DrawnAsSVG(DrawSquareWithShadow),
              testing::ContainsRegex(R"(matrix\(1, ?0, ?0, ?1, ?-21, ?-21\))"));
}

// Documents have no pixels that highlights would have to fit.
TEST(CairoContext, HighlightsInDocumentsBeginWithTheirText) {
  const auto text = PLAdopt(PLAttributedStringCreateMutable(PLSTR("word"), nullptr));
  PLAttributedStringSetAttribute(text, {0, 2}, kQLBackgroundColorAttributeName, DRColorGetBlack());
  EXPECT_THAT(DrawnAsSVG([&](cairo_surface_t* surface) {
                const auto context =
                    PLAdopt(DRCairoContextCreate(CairoContext(cairo_create(surface)).get(), 60));
                // The fraction tells the two cases apart: a highlight fitted to pixels would begin
                // at a whole number.
                DRContextSetTextPosition(context, 10.75, 20);
                QLLineDrawAttributedString(text, context);
              }),
              testing::ContainsRegex("M 10.75 "));
}

TEST(CairoContext, LeavesTheProgramsStateAndPathAlone) {
  const CairoSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 120, 60));
  const CairoContext cr(cairo_create(surface.get()));
  cairo_scale(cr.get(), 2, 3);
  cairo_set_operator(cr.get(), CAIRO_OPERATOR_ADD);
  cairo_rectangle(cr.get(), 1, 2, 3, 4);
  // Leaves the path without a current point, which has to be so still after the drawing.
  cairo_new_sub_path(cr.get());
  // Cairo keeps the ownership of this pattern. The pointer serves only for a comparison, which
  // shows that the same object is in place again and not an equal one.
  const cairo_pattern_t* const source = cairo_get_source(cr.get());
  const auto context = PLAdopt(DRCairoContextCreate(cr.get(), 20));
  DRContextClipToRect(context, {{0, 0}, {5, 5}});
  DRContextSaveGState(context);  // and never restored
  DrawScene(context);

  double left, top, right, bottom;
  cairo_path_extents(cr.get(), &left, &top, &right, &bottom);
  EXPECT_EQ(std::tuple(left, top, right, bottom), std::tuple(1, 2, 4, 6));
  EXPECT_FALSE(cairo_has_current_point(cr.get()));
  // The clip is reported in the program's units, so the whole surface is 120 / 2 by 60 / 3. Any
  // smaller result would mean that the clip to 5 by 5 had stayed behind.
  cairo_clip_extents(cr.get(), &left, &top, &right, &bottom);
  EXPECT_EQ(std::tuple(right, bottom), std::tuple(60, 20));
  EXPECT_EQ(cairo_get_operator(cr.get()), CAIRO_OPERATOR_ADD);
  EXPECT_EQ(cairo_get_source(cr.get()), source);
  EXPECT_EQ(cairo_status(cr.get()), CAIRO_STATUS_SUCCESS);
}

// Mitres stick out of an M far below its foot and above its head.
TEST(CairoContext, OutlinesLettersWithTheProgramsJoins) {
  // Counts the pixels that the outline of one large letter touches, however faintly, with the
  // program's line join set before the context is made.
  const auto inkWith = [](cairo_line_join_t join, bool isInLayer) {
    const CairoSurface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 120, 60));
    const CairoContext cr(cairo_create(surface.get()));
    cairo_set_line_join(cr.get(), join);
    const auto context = PLAdopt(DRCairoContextCreate(cr.get(), 60));
    DRContextSetTextDrawingMode(context, DRTextDrawingMode::Stroke);
    DRContextSetLineWidth(context, 6);
    // A layer is drawn separately and put in place later, so the join has to find its way into it
    // too.
    if (isInLayer) DRContextBeginTransparencyLayer(context);
    DrawLabel(context, "W", {20, 15}, 40);
    if (isInLayer) DRContextEndTransparencyLayer(context);
    const auto pixels = PixelsOf(surface.get());
    return std::count_if(pixels.begin(), pixels.end(), [](uint32_t pixel) { return pixel != 0; });
  };
  for (const bool isInLayer : {false, true}) {
    const auto round = inkWith(CAIRO_LINE_JOIN_MITER, isInLayer);
    // Mitre and round joins must give the same ink, so a program that leaves cairo's default mitre
    // gets no spikes on its letters. A bevel cuts the corners off and has to cover fewer pixels.
    EXPECT_EQ(round, inkWith(CAIRO_LINE_JOIN_ROUND, isInLayer));
    EXPECT_LT(inkWith(CAIRO_LINE_JOIN_BEVEL, isInLayer), round);
  }
}

TEST(CairoContext, PagesOfADocumentKeepTheirTextAfterTheContextsAreGone) {
  const CairoSurface surface(cairo_pdf_surface_create(PathOfDocument().c_str(), 100, 40));
  const CairoContext cr(cairo_create(surface.get()));
  for (const char* words : {"office", "second"}) {
    // Each page has a context of its own, which is gone before the next page and before the
    // document is finished. What the pages need of fonts and images must outlive it.
    const auto context = PLAdopt(DRCairoContextCreate(cr.get(), 40));
    DrawLabel(context, words, {5, 15});
    // The canvas behind this image is a temporary too, so the image has to last without it.
    DRContextDrawImage(context, {{80, 0}, {10, 10}}, Canvas(4, 4).context->copyImage());
    cairo_show_page(cr.get());
  }
  // Writes the end of the file, without which it could not be read back below.
  cairo_surface_finish(surface.get());
  EXPECT_EQ(TextOfDocument(PathOfDocument()), "officesecond");
}

// Cairo takes the area of a link from all that is drawn within it.
TEST(CairoContext, LinksOfADocumentAreAsLargeAsTheirText) {
  const CairoSurface surface(cairo_pdf_surface_create(PathOfDocument().c_str(), 200, 100));
  const CairoContext cr(cairo_create(surface.get()));
  cairo_tag_begin(cr.get(), CAIRO_TAG_LINK, "uri='https://example.org'");
  DrawLabel(PLAdopt(DRCairoContextCreate(cr.get(), 100)), "ที่นี่", {100, 50});
  cairo_tag_end(cr.get(), CAIRO_TAG_LINK);
  cairo_surface_finish(surface.get());
  using testing::AllOf, testing::Ge, testing::Le;
  // The numbers are left, bottom, right and top, with y going up. The text starts at (100, 50), so
  // the link may begin at most one unit before it, and the upper limits rule out a link as large
  // as the page.
  EXPECT_THAT(AreaOfFirstLink(PathOfDocument()),
              testing::ElementsAre(Ge(99), Ge(49), AllOf(Ge(110), Le(120)), AllOf(Ge(55), Le(67))));
}

TEST(CairoContext, SurvivesTheShadowOfAnImageThatIsFarAway) {
  const CairoSurface surface(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, nullptr));
  const CairoContext cr(cairo_create(surface.get()));
  const auto context = PLAdopt(DRCairoContextCreate(cr.get(), 100));
  DRContextSetShadow(context, {1, 1}, 2, PLAdopt(DRColorCreateSRGB(0, 0, 0, 1)));
  // -3e9 does not fit a 32-bit integer, which ends near -2.1e9, and the unbounded recording has no
  // edge that would cut the image away first. An error would stay in the cairo_t, so asking for
  // its status at the end is enough.
  DRContextDrawImage(context, {{10, -3e9}, {20, 30}}, Canvas(32, 64).context->copyImage());
  EXPECT_EQ(cairo_status(cr.get()), CAIRO_STATUS_SUCCESS);
}

TEST(Documents, ClosingTellsWhetherTheFileIsComplete) {
  // On Linux every write to /dev/full fails for lack of space, so the file can be opened and yet
  // never be completed.
  for (const std::string& path : {PathOfDocument(), std::string("/dev/full")}) {
    const auto context = PLAdopt(DRPDFContextCreate(path.c_str(), 100, 40));
    DrawLabel(context, "hi", {5, 15});
    EXPECT_EQ(DRPDFContextClose(context), path != "/dev/full");
    // Drawing after the close must do no harm: the text read at the end is still only "hi".
    DrawLabel(context, "too late", {5, 15});
  }
  EXPECT_EQ(TextOfDocument(PathOfDocument()), "hi");
}

TEST(Documents, GoOnAfterNoncharacters) {
  const auto context = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 40));
  // U+FDD0, U+FFFF and U+1FFFE are noncharacters, and the last takes two units in UTF-16. The
  // check below looks at that one and the letter after it, so the text has to go on to its end.
  DrawLabel(context, "a\uFDD0\uFFFF\U0001FFFEb", {5, 15});
  EXPECT_TRUE(DRPDFContextClose(context));
  EXPECT_TRUE(TextOfDocument(PathOfDocument()).ends_with("\uFFFDb"));
}

TEST(Documents, SoftShadowsTakeLessRoomThanSharpOnes) {
  // Both calls write to the same path, but each returns the size of its file before the other
  // begins. The size is taken after the close, when the file is complete.
  const auto sizeWithBlur = [](DRFloat blur) {
    const auto context = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 40));
    DRContextSetShadow(context, {2, -2}, blur, DRColorGetBlack());
    DrawLabel(context, "shadow", {20, 15});
    EXPECT_TRUE(DRPDFContextClose(context));
    return std::filesystem::file_size(PathOfDocument());
  };
  EXPECT_LT(sizeWithBlur(8), sizeWithBlur(0));
}

TEST(GlyphMasks, StandAtTheNearestQuarterPixelUnlessAskedOtherwise) {
  for (const auto mode :
       {DRTextDrawingMode::Fill, DRTextDrawingMode::Stroke, DRTextDrawingMode::FillStroke}) {
    const auto at = [&](DRPoint origin, bool quantizes) {
      return Drawn([&](DRContextRef context) {
        DRContextSetShouldSubpixelQuantizeFonts(context, quantizes);
        DRContextSetTextDrawingMode(context, mode);
        DRContextSetLineWidth(context, 5);
        DrawLabel(context, "W", origin, 20);
      });
    };
    for (const DRPoint quarter : {DRPoint{10.25, 20.5}, {-3.75, -2.25}}) {
      // 0.1 is less than half a quarter, so both coordinates round back: 10.35 is nearer to 10.25
      // than to 10.5, and 20.4 nearer to 20.5 than to 20.25. The negative point catches rounding
      // toward zero, which would turn -3.65 into -3.5.
      const DRPoint near{quarter.x + 0.1, quarter.y - 0.1};
      EXPECT_EQ(at(near, true), at(quarter, false));
      EXPECT_NE(at(near, false), at(quarter, false));
    }
  }
}

TEST(GlyphMasks, AreRightAfterTheCacheRanOver) {
  const auto draw = [](DRContextRef context) { DrawLabel(context, "again", {4.5, 20}); };
  const auto first = Drawn(draw);
  const Canvas scratch(2000, 200);
  // About 300 sizes of seven characters make some 2100 large masks, enough to push out those of
  // the first drawing, which then have to be made anew with the same result.
  for (double size = 90; size < 120; size += 0.1) DrawLabel(scratch.context, "MWQ@#%&", {0, 50}, size);
  EXPECT_EQ(Drawn(draw), first);
}

TEST(GlyphMasks, StayUnderWhatIsPaintedOverThem) {
  Canvas canvas(40, 40);
  DrawLabel(canvas.context, "█", {0, 8}, 40);
  // Half transparent red over the black block gives 0xFF800000. Had the glyph been painted late,
  // on top of the red, the pixel would be plain black.
  canvas.fill(0x80FF0000, {{0, 0}, {40, 40}});
  EXPECT_EQ(canvas(10, 20), 0xFF800000);
}

TEST(GlyphMasks, AreClearedAgainAndAgain) {
  const auto clear = [](DRContextRef context) { DRContextClearRect(context, {{0, 0}, {120, 60}}); };
  // The label between the two clears must leave no trace, neither in the pixels nor as a mask
  // painted afterwards.
  EXPECT_EQ(Drawn([&](DRContextRef context) {
              clear(context);
              DrawLabel(context, "first frame", {5, 20});
              clear(context);
            }),
            Drawn(clear));
}

TEST(Frames, LinesOutsideTheClipStillReachIntoIt) {
  const auto text = PLAdopt(PLAttributedStringCreateMutable(
      PLAdopt(
          PLStringCreateWithUTF8("1\n2\n3\n4\n5\n6\n7\n8\n9\n10\n11\n12\n13\n14\n15\n16\n17\n18\n19\n20")),
      nullptr));
  const auto frame = PLAdopt(
      QLFramesetterCreateFrame(PLAdopt(QLFramesetterCreateWithAttributedString(text)), {},
                               PLAdopt(DRPathCreateWithRect({{0, -340}, {100, 400}}, nullptr)), nullptr));
  const auto lines = QLFrameGetLines(frame);
  std::vector<DRPoint> origins(size_t(PLArrayGetCount(lines)));
  QLFrameGetLineOrigins(frame, {}, origins.data());
  const auto withShadow = [](const std::function<void(DRContextRef)>& draw) {
    return Drawn([&](DRContextRef context) {
      // Lifts shadows by 200, so lines between about -200 and -140, themselves out of sight, throw
      // theirs into the picture. Leaving out a line because it is outside the clip would lose
      // them.
      DRContextSetShadow(context, {40, 200}, 0, DRColorGetBlack());
      draw(context);
    });
  };
  EXPECT_EQ(withShadow([&](DRContextRef context) { QLFrameDraw(frame, context); }),
            withShadow([&](DRContextRef context) {
              for (size_t i = 0; i < origins.size(); ++i) {
                // Origins count from the corner of the frame's rectangle, so its lower edge of
                // -340 has to be added. The left edge is 0 and needs nothing.
                DRContextSetTextPosition(context, origins[i].x, origins[i].y - 340);
                QLLineDraw(QLLineRef(PLArrayGetValueAtIndex(lines, PLIndex(i))), context);
              }
            }));
}

}  // namespace
