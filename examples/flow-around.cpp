// Lets text flow around a picture.
#include <quillet/Quillet.h>

#include <string>

int main(int argc, char** argv) {
  const char* const path = argc > 1 ? argv[1] : "around.png";
  std::string words;
  for (int i = 0; i < 4; ++i)
    words +=
        "Text keeps off the paths that a frame is told to leave free. Where one of them stands in the way, a "
        "line "
        "goes on at its other side. ";
  const auto string = PLAdopt(PLStringCreateWithUTF8(words.c_str()));
  const auto name = PLAdopt(PLStringCreateWithUTF8("NotoSans-Regular"));
  const auto font = PLAdopt(QLFontCreateWithName(name, 13, nullptr));
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, nullptr));
  PLAttributedStringSetAttribute(text, {0, PLAttributedStringGetLength(text)}, kQLFontAttributeName, font);

  const DRRect page{{0, 0}, {460, 250}}, sun{{170, 70}, {120, 120}};
  // The column is the page less 16 points on each side, 428 by 218.
  const auto column = PLAdopt(DRPathCreateWithRect(DRRectInset(page, 16, 16), nullptr));
  // The negative inset makes the ellipse 140 points wide around a sun of 120, so the lines end 10
  // points before the picture's edge.
  const auto obstacle = PLAdopt(DRPathCreateWithEllipseInRect(DRRectInset(sun, -10, -10), nullptr));
  // The dictionary is made from arrays of keys and values. With a single entry the addresses of
  // these two variables serve as arrays of one, which is why both have the general type.
  const PLTypeRef key = kQLFramePathClippingPathAttributeName, value = obstacle;
  const auto attributes = PLAdopt(PLDictionaryCreate(&key, &value, 1));
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  // The obstacle belongs to this frame and not to the framesetter, which could fill other paths
  // without it.
  const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, {}, column, attributes));

  const auto context = PLAdopt(DRBitmapContextCreate(PLIndex(page.size.width), PLIndex(page.size.height)));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  DRContextFillRect(context, page);
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 0.7, 0.2, 1)));
  // The picture itself is drawn with the plain `sun`, not the wider path. The frame only leaves
  // the room free and doesn't paint the obstacle.
  DRContextFillPath(context, PLAdopt(DRPathCreateWithEllipseInRect(sun, nullptr)));
  QLFrameDraw(frame, context);
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), path) ? 0 : 1;
}
