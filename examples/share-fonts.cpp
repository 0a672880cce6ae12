// Four threads lay labels out in one font, and hand the lines to the main thread.
#include <cstdio>
#include <future>

#include "Shorthand.h"

int main() {
  // PLAdopt takes over the reference that a Create or Copy function returns. Copies of it count along.
  const auto font = PLAdopt(QLFontCreateWithName(String("NotoSans-Regular"), 14, nullptr));
  const auto layOut = [font](const char* label) {
    return PLAdopt(QLLineCreateWithAttributedString(Text(label, font)));
  };

  std::vector<std::future<decltype(layOut(""))>> lines;
  for (const char* label : {"Settings", "Настройки", "الإعدادات", "設定"})
    lines.push_back(std::async(std::launch::async, layOut, label));

  for (auto& pending : lines) {
    const auto line = pending.get();
    const PLArrayRef runs = QLLineGetGlyphRuns(line);  // a Get function lends: this lives as long as the line
    std::printf("%ld run, %.1f points\n", PLArrayGetCount(runs),
                QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr));
  }
}
