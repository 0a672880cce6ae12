// Lines of plain Latin text in one font, before shaping.
#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>
#include <quillet/QLTypesetter.h>

#include <fstream>
#include <string>

#include "Bench.h"
#include "fonts/sized/TFont.h"
#include "platform/plinth/PLAttributedString.h"
#include "platform/plinth/PLURL.h"
#include "platform/plinth/PLUnicode.h"

namespace {

// As many characters of the text as are asked for, again and again from its start.
TPLRef<PLString> LatinText(size_t length) {
  std::ifstream file(BENCH_TEXTS "/latin.txt");
  std::u16string text;
  for (std::string line; std::getline(file, line); text += u' ') PLDecodeUTF8(line, text);
  const size_t all = text.size();
  while (text.size() < length) text += text.substr(0, all);
  return PLString::Make(std::u16string_view(text).substr(0, length));
}

}  // namespace

int main() {
  const auto url = PLURL::MakeWithPath("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const auto face = PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
  const auto font =
      TPLBase_NEW<QLFont>(TPLBase_NEW<QLFontDescriptor>(face.get()).get(), 12.0, nullptr, nullptr);
  const auto attributes = PLDictionary::Make({{kQLFontAttributeName, font}});

  for (const long length : {80L, 1'000L, 10'000L, 100'000L}) {
    const auto text = LatinText(size_t(length));
    const std::string what = "characters in a line of " + std::to_string(length);
    Measure(what.c_str(), length, [&] { PLRelease(QLLineCreateWithString(text, attributes)); });
  }

  // Each line has its own range of the one paragraph line.
  constexpr long kLength = 100'000, kLine = 80;
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(
      PLMake<PLAttributedString>(LatinText(kLength).get(), attributes.get())));
  Measure("characters cut into lines of 80", kLength, [&] {
    for (PLIndex start = 0; start < kLength; start += kLine)
      PLRelease(QLTypesetterCreateLine(typesetter, {start, kLine}));
  });

  // A long text costs as much for each character as a short one.
  for (const long length : {1'000L, 100'000L}) {
    const auto paragraph = PLMake<PLAttributedString>(LatinText(size_t(length)).get(), attributes.get());
    const auto source = PLAdopt(QLTypesetterCreateWithAttributedString(paragraph));
    const std::string what = "characters of " + std::to_string(length) + " broken into lines of 400 points";
    Measure(what.c_str(), length, [&] {
      for (PLIndex start = 0; start < length;) start += QLTypesetterSuggestLineBreak(source, start, 400);
    });
  }
}
