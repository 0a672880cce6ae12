// Names on a map: in two languages, along a river, and with a white halo.
#include <cmath>
#include <vector>

#include "Shorthand.h"

namespace {

// The centre lies far below the map. With a radius of 380 the river is highest at y = 70, in the
// middle of the width, and falls to about -7 at both sides.
const DRPoint kCentre{230, -310};  // of the river's bend

// Turns each glyph with the river. The attributes take the place of the text's own.
void DrawAlongRiver(QLLineRef line, double radius, PLDictionaryRef attributes, DRContextRef context) {
  const double width = QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr);
  for (PLIndex i = 0; i < QLLineGetRunCount(line); ++i) {
    const QLRunRef run = QLLineGetRunAtIndex(line, i);
    const PLIndex count = QLRunGetGlyphCount(run);
    std::vector<DRPoint> positions(static_cast<size_t>(count));
    std::vector<DRSize> advances(positions.size());
    QLRunGetPositions(run, {0, count}, positions.data());
    QLRunGetAdvances(run, {0, count}, advances.data());
    for (PLIndex glyph = 0; glyph < count; ++glyph) {
      const auto index = static_cast<size_t>(glyph);
      // The place of the glyph's middle on the straight line. Turning about the middle and not the
      // left edge lets wide glyphs sit evenly on the curve.
      const double middle = positions[index].x + advances[index].width / 2;
      // Distance along the line becomes distance along the arc, and the line's middle comes to the
      // top. With a width of 200 and a radius of 372, a middle at 10 gives 90 / 372, about 0.24
      // radians to the left; past the line's middle the angle is negative.
      const double angle = (width / 2 - middle) / radius;
      // Each glyph turns from the unturned map, so the state is restored before the next one.
      DRContextSaveGState(context);
      DRContextTranslateCTM(context, kCentre.x, kCentre.y);
      DRContextConcatCTM(context,
                         {std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0});
      // The run adds the glyph's own position to this one. Starting at -middle therefore brings
      // the glyph's middle to x = 0, straight above the centre in the turned axes.
      DRContextSetTextPosition(context, -middle, radius);  // of the line: the glyph stands above the centre
      QLRunDrawWithAttributeOverrides(run, context, {glyph, 1}, attributes);
      DRContextRestoreGState(context);
    }
  }
}

// `place` is the middle of the baseline.
void DrawCentred(QLLineRef line, DRPoint place, PLDictionaryRef attributes, DRContextRef context) {
  const double width = QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr);
  DRContextSetTextPosition(context, place.x - width / 2, place.y);
  // The range in the answer spans the whole line, so one set of attributes holds for all its runs.
  QLLineDrawWithAttributeOverrides(line, context, [&](PLIndex, PLRange* range) {
    *range = QLLineGetStringRange(line);
    return attributes;
  });
}

}  // namespace

int main(int argc, char** argv) {
  const auto context = PLAdopt(DRBitmapContextCreate(460, 190));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(0.86, 0.9, 0.78, 1)));
  DRContextFillRect(context, {{0, 0}, {460, 190}});
  constexpr double kRadius = 380;
  DRContextSetStrokeColor(context, PLAdopt(DRColorCreateSRGB(0.62, 0.78, 0.92, 1)));
  DRContextSetLineWidth(context, 44);
  // Most of this circle is outside the bitmap. Only its top shows, as a band 44 points wide.
  DRContextStrokePath(
      context, PLAdopt(DRPathCreateWithEllipseInRect(
                   {{kCentre.x - kRadius, kCentre.y - kRadius}, {2 * kRadius, 2 * kRadius}}, nullptr)));

  const auto large = PLAdopt(QLFontCreateWithName(String("NotoSans-Regular"), 26, nullptr));
  const auto small = PLAdopt(QLFontCreateWithName(String("NotoSans-Regular"), 15, nullptr));
  const auto river = PLAdopt(QLLineCreateWithAttributedString(Text("نهر النيل – The Nile", large)));
  const auto city = PLAdopt(QLLineCreateWithAttributedString(Text("القاهرة", large)));
  const auto below = PLAdopt(QLLineCreateWithAttributedString(Text("Cairo", small)));

  // The halo of a whole name comes first, so that it covers none of its letters.
  const auto halo = Dictionary({{kQLStrokeWidthAttributeName, PLAdopt(PLNumberCreateWithDouble(20))},
                                {kQLStrokeColorAttributeName, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1))}});
  // Two passes over all names: the null one overrides nothing and draws the letters as the text
  // has them. The casts give both entries the one type that the list needs.
  for (const PLDictionaryRef attributes : {PLDictionaryRef(halo), PLDictionaryRef(nullptr)}) {
    // The baseline runs 8 points inside the middle of the river, so that the letters stand within
    // the band.
    DrawAlongRiver(river, kRadius - 8, attributes, context);
    DrawCentred(city, {230, 140}, attributes, context);
    DrawCentred(below, {230, 118}, attributes, context);
  }
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), argc > 1 ? argv[1] : "map.png") ? 0
                                                                                                       : 1;
}
