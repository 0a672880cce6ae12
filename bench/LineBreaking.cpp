// Cutting a long text into lines, which costs as much for each character as a short one.
#include <quillet/QLFont.h>
#include <quillet/QLStringAttributes.h>
#include <quillet/QLTypesetter.h>

#include <fstream>
#include <sstream>

#include "Bench.h"
#include "platform/plinth/PLAttributedString.h"

namespace {

std::u16string TextOfLength(size_t length) {
  std::ifstream file(BENCH_TEXTS "/latin.txt");
  std::stringstream all;
  all << file.rdbuf();
  const auto words = PLString::MakeUTF8(all.str());
  std::u16string text;
  while (text.size() < length) text += words->view();
  text.resize(length);
  std::replace(text.begin(), text.end(), u'\n', u' ');
  return text;
}

}  // namespace

int main() {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSans"), 12, nullptr));
  const auto attributes = PLDictionary::Make({{kQLFontAttributeName, font}});
  for (const size_t length : {1'000, 10'000, 100'000}) {
    const auto text = PLMake<PLAttributedString>(PLString::Make(TextOfLength(length)), attributes);
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
    const auto forEachLine = [&](const auto& work) {
      for (PLIndex start = 0, count; start < PLIndex(length); start += count) {
        count = QLTypesetterSuggestLineBreak(typesetter, start, 400);
        work(PLRange{start, count});
      }
    };
    Measure("characters in suggested lines", long(length),
            [&] { forEachLine([](PLRange line) { Use(line); }); });
    Measure("characters in lines that are cut", long(length),
            [&] { forEachLine([&](PLRange line) { PLRelease(QLTypesetterCreateLine(typesetter, line)); }); });
  }
}
