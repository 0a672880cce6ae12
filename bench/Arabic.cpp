// The way of Arabic text from characters to a finished line: letters that join, and ligatures.
#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>

#include "Bench.h"
#include "Texts.h"

int main() {
  const auto attributes = PLDictionary::Make({{kQLFontAttributeName, DejaVuSans(12)}});
  std::vector<TPLRef<PLString>> lines;
  long characters = 0;
  for (const std::u16string& line : LinesOf("arabic.txt")) {
    lines.push_back(PLString::Make(line));
    characters += std::ssize(line);
  }
  Measure("characters in long lines", characters, [&] {
    for (const auto& line : lines) PLRelease(QLLineCreateWithString(line, attributes));
  });
}
