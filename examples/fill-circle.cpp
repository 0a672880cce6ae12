// Fills a circle with centred lines.
#include <quillet/Quillet.h>

#include <string>

int main(int argc, char** argv) {
  const char* const path = argc > 1 ? argv[1] : "circle.png";
  std::string words;
  for (int i = 0; i < 5; ++i)
    words +=
        "The lines of a frame are as long as its path is wide at their height, so the text takes the shape "
        "of "
        "whatever it is poured into. ";
  const auto string = PLAdopt(PLStringCreateWithUTF8(words.c_str()));
  const auto name = PLAdopt(PLStringCreateWithUTF8("NotoSerif-Regular"));
  const auto font = PLAdopt(QLFontCreateWithName(name, 13, nullptr));
  const auto alignment = QLTextAlignment::Center;
  // The setting holds only the address and size of the value, so `alignment` has to live until the
  // style is made.
  const QLParagraphStyleSetting setting{QLParagraphStyleSpecifier::Alignment, sizeof alignment, &alignment};
  const auto style = PLAdopt(QLParagraphStyleCreate(&setting, 1));
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, nullptr));
  const PLRange all{0, PLAttributedStringGetLength(text)};
  PLAttributedStringSetAttribute(text, all, kQLFontAttributeName, font);
  PLAttributedStringSetAttribute(text, all, kQLParagraphStyleAttributeName, style);

  const DRRect page{{0, 0}, {320, 320}};
  // Both circles share the centre of the page. The insets of 8 and 18 give radii of 152 and 142,
  // which leaves 10 points of colour between the text and the edge of the disc.
  const auto disc = PLAdopt(DRPathCreateWithEllipseInRect(DRRectInset(page, 8, 8), nullptr));
  const auto circle = PLAdopt(DRPathCreateWithEllipseInRect(DRRectInset(page, 18, 18), nullptr));
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  // The empty range means from the start and as far as the circle has room. Text beyond that is
  // not in the frame.
  const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, {}, circle, nullptr));

  const auto context = PLAdopt(DRBitmapContextCreate(320, 320));
  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(0.96, 0.93, 0.85, 1)));
  // The disc has to be painted before the frame, or it would cover the text. The corners outside
  // it are left as the new bitmap has them.
  DRContextFillPath(context, disc);
  QLFrameDraw(frame, context);
  return DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), path) ? 0 : 1;
}
