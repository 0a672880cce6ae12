// What fonts cost that are asked for by name, as most are.
#include <quillet/QLFont.h>

#include "Bench.h"
#include "platform/plinth/PLString.h"

int main() {
  constexpr int kFonts = 1000;
  const auto make = [](double size) {
    return PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSans-Bold"), size, nullptr));
  };
  MeasureFirst("the first font of a process", 1, [&] { Use(make(12)); });
  const auto font = make(12);
  Measure("a font by name", kFonts, [&] {
    for (int i = 0; i < kFonts; ++i) Use(make(12));
  });
  Measure("a font by name at a new size", kFonts, [&] {
    for (int i = 0; i < kFonts; ++i) Use(make(10 + i * 0.1));
  });
  Measure("a copy at another size", kFonts, [&] {
    for (int i = 0; i < kFonts; ++i)
      Use(PLAdopt(QLFontCreateCopyWithAttributes(font, 10 + i % 8, nullptr, nullptr)));
  });
}
