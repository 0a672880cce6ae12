// Draws a label into pixels of the program's own, at twice the resolution. A toolkit's draw callback does the
// same with the cairo_t that it is given.
#include <cairo.h>

#include "Shorthand.h"

static void DrawWidget(cairo_t* cr, double width, double height) {
  cairo_set_source_rgb(cr, 0.93, 0.95, 1);
  cairo_paint(cr);

  const auto font = PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 15, nullptr));
  const auto line = PLAdopt(QLLineCreateWithAttributedString(Text("Open 12 files · फ़ाइलें खोलें 📂", font)));
  double ascent, descent;
  QLLineGetTypographicBounds(line, &ascent, &descent, nullptr);

  const auto context = PLAdopt(DRCairoContextCreate(cr, height));  // y points up from the lower edge
  DRContextSetTextPosition(context, QLLineGetPenOffsetForFlush(line, 0.5, width),
                           (height - ascent + descent) / 2);
  QLLineDraw(line, context);
}

int main(int argc, char** argv) {
  constexpr int kWidth = 260, kHeight = 40, kScale = 2;
  std::vector<unsigned char> pixels(4 * kWidth * kScale * kHeight * kScale);
  cairo_surface_t* surface = cairo_image_surface_create_for_data(
      pixels.data(), CAIRO_FORMAT_ARGB32, kWidth * kScale, kHeight * kScale, 4 * kWidth * kScale);
  cairo_surface_set_device_scale(surface, kScale, kScale);
  cairo_t* cr = cairo_create(surface);
  DrawWidget(cr, kWidth, kHeight);
  const cairo_status_t status = cairo_surface_write_to_png(surface, argc > 1 ? argv[1] : "widget.png");
  cairo_destroy(cr);
  cairo_surface_destroy(surface);
  return status == CAIRO_STATUS_SUCCESS ? 0 : 1;
}
