// Frames of Japanese text without ruby, and with it on every tenth character.
#include <quillet/Quillet.h>

#include <string>

#include "Bench.h"
#include "platform/plinth/PLAttributedString.h"

int main() {
  constexpr PLIndex kLength = 5'000;
  std::u16string characters;
  while (characters.size() < kLength) characters += u"すべての人間は自由で";
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansCJKjp-Regular"), 12, nullptr));
  const auto text = PLMake<PLMutableAttributedString>(PLString::Make(characters),
                                                      PLDictionary::Make({{kQLFontAttributeName, font}}));
  const auto column = PLAdopt(DRPathCreateWithRect({{0, 0}, {500, 1e6}}, nullptr));
  const auto fill = [&] {
    const auto framesetter = PLAdopt(QLFramesetterCreateWithAttributedString(text));
    Use(PLAdopt(QLFramesetterCreateFrame(framesetter, {}, column, nullptr)).get());
  };
  Measure("characters of Japanese text in a column", kLength, fill);

  const PLStringRef readings[kQLRubyPositionCount] = {PLSTR("にんげん")};
  for (PLIndex base = 4; base < kLength; base += 10)
    text->setAttribute({base, 2}, kQLRubyAnnotationAttributeName,
                       PLAdopt(QLRubyAnnotationCreate({}, {}, 0.5, readings)));
  Measure("ruby annotations in it, each with ten characters of text", kLength / 10, fill);
}
