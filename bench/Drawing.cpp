// Pages drawn into a bitmap, which takes glyph masks from a cache, and into a document, which keeps their
// text.
#include <quillet/Quillet.h>

#include "Bench.h"
#include "Texts.h"

namespace {

auto FrameOf(PLAttributedStringRef text, double height) {
  const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
  const auto page = PLAdopt(DRPathCreateWithRect({{0, 0}, {500, height}}, nullptr));
  return PLAdopt(QLFramesetterCreateFrame(framesetter, {}, page, nullptr));
}

void SetFont(PLMutableAttributedStringRef text, PLRange range, const char* name) {
  const auto font = PLAdopt(QLFontCreateWithName(PLString::MakeUTF8(name), 12, nullptr));
  PLAttributedStringSetAttribute(text, range, kQLFontAttributeName, font);
}

void DrawPage(const char* what, const PLString* words, const char* fontName, DRContextRef context) {
  const auto text = PLAdopt(PLAttributedStringCreateMutable(words, nullptr));
  SetFont(text, {0, words->length()}, fontName);
  const auto frame = FrameOf(text, 800);
  Measure(what, QLFrameGetVisibleStringRange(frame).length, [&] { QLFrameDraw(frame, context); });
}

}  // namespace

int main() {
  const auto english = LatinText(5000);
  std::u16string japanese;
  while (japanese.size() < 2000)
    japanese +=
        u"朝の駅はいつも混んでいるが、今日は雨のせいでホームに傘の花が並んだ。電車を待つ間、私はノートに予定"
        u"を書いた。";

  const auto bitmap = PLAdopt(DRBitmapContextCreate(500, 800));
  DrawPage("a character of English drawn into a bitmap", english, "NotoSans-Regular", bitmap);
  DrawPage("a character of Japanese drawn into a bitmap", PLString::Make(japanese), "NotoSansCJKjp-Regular",
           bitmap);
  DrawPage("a character of English drawn into a document", english, "NotoSans-Regular",
           PLAdopt(DRPDFContextCreate("/dev/null", 500, 800)));
}
