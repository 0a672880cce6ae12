// Emoji of the installed colour emoji font, drawn into a picture.
#include <quillet/Quillet.h>

#include "Bench.h"

int main() {
  constexpr long kEmoji = 10;
  const auto text =
      PLAdopt(PLStringCreateWithUTF8("😀🥳👋🏽🇯🇵🎉🐈🍎🚀🌍👨‍👩‍👧"));
  const auto line = PLAdopt(QLLineCreateWithString(text, nullptr));
  const auto bitmap = PLAdopt(DRBitmapContextCreate(600, 40));
  const auto draw = [&] {
    DRContextSetTextPosition(bitmap, 10.3, 10);
    QLLineDraw(line, bitmap);
  };
  MeasureFirst("emoji drawn for the first time", kEmoji, draw);
  Measure("emoji drawn again", kEmoji, draw);
  DRContextConcatCTM(bitmap, {0.8, 0.6, -0.6, 0.8, 0, 0});
  Measure("emoji drawn turned", kEmoji, draw);
}
