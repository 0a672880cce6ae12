// Lets a long text flow over the pages of a PDF file.
#include <cairo-pdf.h>

#include <string>

#include "Shorthand.h"

int main(int argc, char** argv) {
  std::string words;
  for (int i = 1; i <= 120; ++i)
    words += std::to_string(i) +
             ". Everyone has the right to freedom of opinion and expression. Каждый человек "
             "имеет право на свободу убеждений и на свободное выражение их.\n";
  const auto text =
      Text(words.c_str(), PLAdopt(QLFontCreateWithName(String("NotoSerif-Regular"), 11, nullptr)));
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));

  constexpr double kWidth = 595, kHeight = 842, kMargin = 72;  // A4
  cairo_surface_t* surface = cairo_pdf_surface_create(argc > 1 ? argv[1] : "pages.pdf", kWidth, kHeight);
  cairo_t* cr = cairo_create(surface);
  // The height lets the context turn Cairo's downward y axis into the upward one of the text. One
  // context serves all pages.
  const auto context = PLAdopt(DRCairoContextCreate(cr, kHeight));
  // With 72 points off each side the column is 451 by 698 points, and each page uses the same
  // path.
  const auto column =
      PLAdopt(DRPathCreateWithRect(DRRectInset({{0, 0}, {kWidth, kHeight}}, kMargin, kMargin), nullptr));
  for (PLIndex start = 0; start < PLAttributedStringGetLength(text);) {
    // The length of 0 leaves the end open: the frame takes what fits from `start` on, and its
    // visible range tells where the next page begins.
    const auto frame = PLAdopt(QLFramesetterCreateFrame(framesetter, {start, 0}, column, nullptr));
    const PLRange visible = QLFrameGetVisibleStringRange(frame);
    if (visible.length == 0) break;  // not even one line fits
    QLFrameDraw(frame, context);
    cairo_show_page(cr);
    start = visible.end();
  }
  // Finishing writes the rest of the file, so the status is read after it to include errors of
  // that last step, and before the surface is destroyed.
  cairo_surface_finish(surface);
  const cairo_status_t status = cairo_surface_status(surface);
  cairo_destroy(cr);
  cairo_surface_destroy(surface);
  return status == CAIRO_STATUS_SUCCESS ? 0 : 1;
}
