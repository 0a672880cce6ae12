// What tests of ruby, delegates and platters look at.
#pragma once

#include <quillet/Quillet.h>

#include "support/Canvas.h"
#include "support/Frames.h"

inline QLRunRef RunOf(const QLLine* line, PLIndex index) { return line->object.RunObjectAt(index); }

inline TPLRef<const QLLine> VerticalLineOf(const PLAttributedString* text) {
  const auto options = With({{kQLTypesetterOptionVerticalLayout, kPLBooleanTrue}});
  return PLAdopt(
      QLTypesetterCreateLine(PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(text, options)), {}));
}

// Of all glyphs of the line, along it.
inline std::vector<double> PlacesOf(const QLLine* line) {
  std::vector<double> places;
  for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
    std::vector<DRPoint> points(size_t(QLRunGetGlyphCount(RunOf(line, i))));
    QLRunGetPositions(RunOf(line, i), {}, points.data());
    for (const DRPoint point : points) places.push_back(std::round(point.x * 1000) / 1000);
  }
  return places;
}

// Around the pixels that drawing the line leaves, from its origin and with y up. Flipped, it is drawn as on a
// page whose y axis points down. With overrides it is drawn by the positions of its glyphs.
enum class Drawn { Plainly, Flipped, WithOverrides, FlippedWithOverrides };
constexpr Drawn kWaysToDraw[] = {Drawn::Plainly, Drawn::Flipped, Drawn::WithOverrides,
                                 Drawn::FlippedWithOverrides};

inline DRRect InkOf(const QLLine* line, Drawn way = Drawn::Plainly) {
  constexpr int kWidth = 240, kHeight = 120, kX = 20, kY = 60;
  Canvas canvas(kWidth, kHeight);
  if (way == Drawn::Flipped || way == Drawn::FlippedWithOverrides) {
    DRContextConcatCTM(canvas.context, {1, 0, 0, -1, 0, kHeight});
    DRContextSetTextMatrix(canvas.context, {1, 0, 0, -1, 0, 0});
  }
  DRContextSetTextPosition(canvas.context, kX, kY);
  way >= Drawn::WithOverrides ? QLLineDrawWithAttributeOverrides(line, canvas.context, {})
                              : QLLineDraw(line, canvas.context);
  const auto image = canvas.context->copyImage();
  const auto surface = image->surface();
  const auto* const pixels = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(surface.get()));
  DRRect ink = DRRectNull;
  for (int i = 0; i < kWidth * kHeight; ++i)
    if (pixels[i])
      ink = DRRectUnion(ink, {{double(i % kWidth - kX), double(kHeight - 1 - i / kWidth - kY)}, {1, 1}});
  return ink;
}

inline void ExpectInkAsItsBounds(const QLLine* line) {
  const DRRect bounds = QLLineGetImageBounds(line, nullptr);
  for (const Drawn way : kWaysToDraw) {
    SCOPED_TRACE(int(way));
    const DRRect ink = InkOf(line, way);
    EXPECT_NEAR(ink.origin.x, bounds.origin.x, 1.1);
    EXPECT_NEAR(ink.origin.y, bounds.origin.y, 1.1);
    EXPECT_NEAR(ink.size.width, bounds.size.width, 2.2);
    EXPECT_NEAR(ink.size.height, bounds.size.height, 2.2);
  }
}
