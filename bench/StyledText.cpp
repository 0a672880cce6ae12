// A frame of English whose font changes every three words, and code in which each word has its colour.
#include <quillet/Quillet.h>

#include "Bench.h"
#include "Texts.h"

namespace {

void MeasureCode() {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("JetBrainsMono-Regular"), 12, nullptr));
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1)), blue = PLAdopt(DRColorCreateSRGB(0, 0, 1, 1));
  const auto code =
      PLString::Make(u"for (auto i = first; i != end; ++i) sum += list->at(i);  // all of them");
  const auto text = PLAdopt(PLAttributedStringCreateMutable(code, nullptr));
  PLAttributedStringSetAttribute(text, {0, code->length()}, kQLFontAttributeName, font);
  for (PLIndex i = 0; i < code->length(); i += 4)
    PLAttributedStringSetAttribute(text, {i, std::min<PLIndex>(4, code->length() - i)},
                                   kQLForegroundColorAttributeName, i % 8 ? red : blue);
  Measure("a character of coloured code", code->length(),
          [&] { Use(PLAdopt(QLLineCreateWithAttributedString(text))); });
}

}  // namespace

int main() {
  const auto words = LatinText(20'000);
  const auto text = PLAdopt(PLAttributedStringCreateMutable(words, nullptr));
  std::vector<TPLRef<const __QLFont>> fonts;
  for (const char* name : {"NotoSans-Regular", "NotoSans-Bold", "NotoSans-Italic"})
    fonts.push_back(PLAdopt(QLFontCreateWithName(PLString::MakeUTF8(name), 12, nullptr)));
  for (PLIndex start = 0, spaces = 0, end = 1; end <= words->length(); ++end) {
    if (end < words->length() && ((*words)[end - 1] != u' ' || ++spaces % 3)) continue;
    PLAttributedStringSetAttribute(text, {start, end - start}, kQLFontAttributeName,
                                   fonts[size_t(spaces / 3 % 3)]);
    start = end;
  }

  const auto column = PLAdopt(DRPathCreateWithRect({{0, 0}, {500, 1e6}}, nullptr));
  Measure("a character of styled English in a frame", words->length(), [&] {
    const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
    Use(PLAdopt(QLFramesetterCreateFrame(framesetter, {}, column, nullptr)));
  });
  MeasureCode();
}
