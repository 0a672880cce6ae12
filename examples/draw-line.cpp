// Draws a line of text into a PNG picture, or into a PDF file when the name ends so.
#include <quillet/Quillet.h>

#include <cmath>
#include <cstdio>
#include <string_view>

int main(int argc, char** argv) {
  // The exit code is 2 for wrong arguments and 1 for a file that could not be written.
  if (argc != 3) {
    std::fprintf(stderr, "draw-line TEXT FILE\n");
    return 2;
  }
  const char* const path = argv[2];
  const auto name = PLAdopt(PLStringCreateWithUTF8("NotoSans-Regular"));
  const auto font = PLAdopt(QLFontCreateWithName(name, 64, nullptr));
  const auto string = PLAdopt(PLStringCreateWithUTF8(argv[1]));
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, nullptr));
  PLAttributedStringSetAttribute(text, {0, PLAttributedStringGetLength(text)}, kQLFontAttributeName, font);
  const auto line = PLAdopt(QLLineCreateWithAttributedString(text));

  // Some letters reach beyond the room that they take in the line.
  constexpr double kMargin = 16;
  const DRRect room = QLLineGetBoundsWithOptions(line, 0), ink = QLLineGetImageBounds(line, nullptr);
  // A negative inset widens the rectangle, here by 16 points on each side of all that the line
  // takes up or covers.
  const DRRect page = DRRectInset(DRRectUnion(room, ink), -kMargin, -kMargin);
  // Rounded up because a bitmap has whole pixels: a width of 200.3 becomes 201, where the cast
  // alone would cut it to 200.
  const double width = std::ceil(page.size.width), height = std::ceil(page.size.height);
  const bool isDocument = std::string_view(path).ends_with(".pdf");
  const auto context = PLAdopt(isDocument ? DRPDFContextCreate(path, width, height)
                                          : DRBitmapContextCreate(PLIndex(width), PLIndex(height)));

  DRContextSetFillColor(context, PLAdopt(DRColorCreateSRGB(1, 1, 1, 1)));
  DRContextFillRect(context, {{0, 0}, {width, height}});
  // The bounds are measured from the start of the baseline. If the page begins at (-16, -35), the
  // line has to start at (16, 35) for its lower left corner to fall on the context's origin.
  DRContextSetTextPosition(context, -page.origin.x, -page.origin.y);
  QLLineDraw(line, context);
  // Both ways out come after the drawing: the PDF context is closed, while the bitmap is first
  // copied into an image.
  const bool isWritten = isDocument ? DRPDFContextClose(context)
                                    : DRImageWritePNG(PLAdopt(DRBitmapContextCreateImage(context)), path);
  if (!isWritten) std::fprintf(stderr, "%s could not be written\n", path);
  return isWritten ? 0 : 1;
}
