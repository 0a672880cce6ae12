// Lines of plain Latin text in one font, before shaping.
#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>
#include <quillet/QLTextEncapsulation.h>
#include <quillet/QLTypesetter.h>

#include "Bench.h"
#include "Texts.h"
#include "platform/plinth/PLAttributedString.h"
#include "platform/plinth/PLNumber.h"

int main() {
  const auto font = DejaVuSans(12);
  const auto attributes = PLDictionary::Make({{kQLFontAttributeName, font}});

  // A long text costs as much for each character as a short one.
  for (const long length : {80L, 1'000L, 10'000L, 100'000L}) {
    const auto text = LatinText(size_t(length));
    const std::string what = "characters in a line of " + std::to_string(length);
    Measure(what.c_str(), length, [&] { PLRelease(QLLineCreateWithString(text, attributes)); });
  }

  // So does one of many runs, in both directions.
  for (const long runs : {1'000L, 10'000L}) {
    std::u16string text;
    while (PLIndex(text.size()) < 10 * runs) text += u"word \u05D0\u05D1\u05D2\u05D3 ";
    const auto string = PLMake<PLMutableAttributedString>(PLString::Make(text).get(), attributes.get());
    for (PLIndex i = 0; i < runs; ++i)
      string->setAttribute({10 * i, 10}, kQLForegroundColorAttributeName, PLNumber::Make(i));
    const std::string what = "characters in a line of " + std::to_string(runs) + " attribute runs";
    Measure(what.c_str(), 10 * runs, [&] { PLRelease(QLLineCreateWithAttributedString(string)); });
  }

  for (const long length : {1'000L, 100'000L}) {
    const auto marks = PLString::Make(std::u16string(size_t(length), u'\u0301'));
    const std::string what = "accents in a line of " + std::to_string(length) + " without a letter";
    Measure(what.c_str(), length, [&] { PLRelease(QLLineCreateWithString(marks, attributes)); });
  }

  // The outline around text leaves a gap for each letter that reaches into it.
  const auto onPlatter = PLDictionary::Make(
      {{kQLFontAttributeName, font}, {kQLTextEncapsulationAttributeName, PLDictionary::Make({})}});
  for (const long length : {100L, 1'000L}) {
    const auto letters = PLString::Make(std::u16string(size_t(length), u'\u00C5'));
    const std::string what = "letters in an outline around " + std::to_string(length);
    Measure(what.c_str(), length, [&] {
      const auto line = PLAdopt(QLLineCreateWithString(letters, onPlatter));
      PLRelease(QLRunCopyEncapsulationPath(QLLineGetRunAtIndex(line, 0)));
    });
  }

  // What depends on text before it must not look through all of that.
  for (const auto& [what, start, repeated] :
       {std::tuple{"tags behind a flag", u"\U0001F3F4", u"\U000E0067"},
        {"units of Japanese with emoji", u"", u"\u4E86\u89E3\U0001F600"}}) {
    for (const size_t length : {1'000, 30'000}) {
      std::u16string text = start;
      while (text.size() < length) text += repeated;
      const auto string = PLString::Make(text);
      const std::string label = what + (" in a line of " + std::to_string(length));
      Measure(label.c_str(), long(length), [&] { PLRelease(QLLineCreateWithString(string, attributes)); });
    }
  }

  // Each line has its own range of the one paragraph line.
  constexpr long kLength = 100'000, kLine = 80;
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(
      PLMake<PLAttributedString>(LatinText(kLength).get(), attributes.get())));
  Measure("characters cut into lines of 80", kLength, [&] {
    for (PLIndex start = 0; start < kLength; start += kLine)
      PLRelease(QLTypesetterCreateLine(typesetter, {start, kLine}));
  });

  for (const long length : {1'000L, 100'000L}) {
    const auto paragraph = PLMake<PLAttributedString>(LatinText(size_t(length)).get(), attributes.get());
    const auto source = PLAdopt(QLTypesetterCreateWithAttributedString(paragraph));
    const std::string what = "characters of " + std::to_string(length) + " broken into lines of 400 points";
    Measure(what.c_str(), length, [&] {
      for (PLIndex start = 0; start < length;) start += QLTypesetterSuggestLineBreak(source, start, 400);
    });
  }
}
