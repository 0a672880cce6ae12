// The way of Latin text from characters to a finished line, with ligatures and kerning.
#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>

#include "Bench.h"
#include "Texts.h"

int main() {
  const auto attributes = PLDictionary::Make({{kQLFontAttributeName, DejaVuSans(12)}});
  std::vector<TPLRef<PLString>> lines;
  long characters = 0;
  for (const std::u16string& line : LatinLines()) {
    lines.push_back(PLString::Make(line));
    characters += std::ssize(line);
  }
  Measure("characters in lines of some 110", characters, [&] {
    for (const auto& line : lines) PLRelease(QLLineCreateWithString(line, attributes));
  });

  constexpr long kLength = 10'000;
  const auto text = LatinText(kLength);
  Measure("characters in one long line", kLength,
          [&] { PLRelease(QLLineCreateWithString(text, attributes)); });
}
