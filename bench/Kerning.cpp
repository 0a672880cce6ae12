// Latin lines in a font that is kerned by 'GPOS', by its 'kern' table alone, and not at all.
#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>

#include "Bench.h"
#include "Texts.h"
#include "faces/TBaseFont.h"

int main() {
  constexpr long kLength = 2'000;
  const auto text = LatinText(kLength);
  const struct {
    const char* what;
    std::vector<uint32_t> without;
  } cases[] = {{"characters kerned by 'GPOS'", {}},
               {"characters kerned by 'kern'", {Tag("GPOS")}},
               {"characters without kerning", {Tag("GPOS"), Tag("kern")}}};
  for (const auto& [what, without] : cases) {
    const auto font = DejaVuSans(12);
    for (const uint32_t tag : without) font->object.GetBaseFont()->InvalidateTable(tag);
    const auto attributes = PLDictionary::Make({{kQLFontAttributeName, font}});
    Measure(what, kLength, [&] { PLRelease(QLLineCreateWithString(text, attributes)); });
  }
}
