// Frames of any shape, in cells of 10 points, and where a path has room.
#include <gmock/gmock.h>

#include "support/Frames.h"

namespace {

TEST(PathFrameTest, Fills) {
  const auto circle = PLAdopt(DRPathCreateWithEllipseInRect({{0, 0}, {100, 100}}, nullptr));
  const auto text = Cells(u"ab cd ef gh ij kl mn op qr st uv wx yz ab cd ef gh ij kl mn op qr st uv wx yz");
  puts(LinesOf(FrameOf(text, circle)).c_str());
  const auto hole = RectPath({{30, 30}, {40, 40}});
  const auto holes = PLArray::Make({hole.get()});
  const auto box = RectPath({{0, 0}, {100, 100}});
  puts(LinesOf(FrameOf(text, box, {{kQLFrameClippingPathsAttributeName, holes}})).c_str());
  puts(LinesOf(FrameOf(Cells(u"\u05D0\u05D1 \u05D2\u05D3 \u05D0\u05D1 \u05D2\u05D3 \u05D0\u05D1 \u05D2\u05D3 \u05D0\u05D1 \u05D2\u05D3 \u05D0\u05D1 \u05D2\u05D3 "), box, {{kQLFrameClippingPathsAttributeName, holes}})).c_str());
  puts(LinesOf(FrameOf(text, box, {{kQLFrameClippingPathsAttributeName, holes}, {kQLFrameProgressionAttributeName, PLNumber::Make(1)}})).c_str());
  puts(LinesOf(FrameOf(text, box, {{kQLFrameClippingPathsAttributeName, holes}, {kQLFrameProgressionAttributeName, PLNumber::Make(2)}})).c_str());
}

}  // namespace
