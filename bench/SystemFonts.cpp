// What the fonts of the user interface cost. Compare the first with the first font of Fonts.cpp.
#include <quillet/QLSystemFont.h>
#include <quillet/QLTextStyle.h>

#include "Bench.h"
#include "platform/plinth/PLString.h"

int main() {
  constexpr int kFonts = 1000;
  const auto make = [](const PLString* language) {
    Use(PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 0, language)));
  };
  // This has to stay the first thing in the process that makes a font. A call moved above it would
  // do the work of the first use outside the measurement.
  MeasureFirst("the system font as the first font of a process", 1, [&] { make(nullptr); });
  Measure("the system font again", kFonts, [&] {
    for (int i = 0; i < kFonts; ++i) make(nullptr);
  });
  Measure("the system font for a language", kFonts, [&] {
    for (int i = 0; i < kFonts; ++i) make(PLSTR("th"));
  });
  // Descriptor and font are both made anew in each round, so the figure is the cost of the two
  // together.
  Measure("the font of a text style", kFonts, [&] {
    for (int i = 0; i < kFonts; ++i) {
      const auto style =
          PLAdopt(QLFontDescriptorCreateWithTextStyle(kQLUIFontTextStyleHeadline, nullptr, nullptr));
      Use(PLAdopt(QLFontCreateWithFontDescriptor(style, 0, nullptr)));
    }
  });
}
