// Lines drawn into a picture, which has their outlines filled, and into a document, which keeps their text.
#include <quillet/Quillet.h>

#include "Bench.h"

int main() {
  const auto name = PLAdopt(PLStringCreateWithUTF8("DejaVuSans"));
  const auto font = PLAdopt(QLFontCreateWithName(name, 12, nullptr));
  const char* const words =
      "The quick brown fox jumps over the lazy dog, and on it runs past the river bank.";
  const auto text = PLAdopt(PLAttributedStringCreateMutable(PLAdopt(PLStringCreateWithUTF8(words)), nullptr));
  const PLIndex length = PLAttributedStringGetLength(text);
  PLAttributedStringSetAttribute(text, {0, length}, kQLFontAttributeName, font);
  const auto line = PLAdopt(QLLineCreateWithAttributedString(text));

  constexpr int kLines = 20;
  const auto draw = [&](DRContextRef context) {
    for (int i = 0; i < kLines; ++i) {
      DRContextSetTextPosition(context, 10, 14 * i + 10);
      QLLineDraw(line, context);
    }
  };
  const auto bitmap = PLAdopt(DRBitmapContextCreate(600, 300));
  Measure("glyphs drawn into a picture", kLines * length, [&] { draw(bitmap); });
  const auto document = PLAdopt(DRPDFContextCreate("/dev/null", 600, 300));
  Measure("glyphs drawn into a document", kLines * length, [&] { draw(document); });
}
