// Fonts for characters that the text's font lacks.
#include <quillet/QLFont.h>

#include "Bench.h"
#include "fonts/fallback/TFontCascade.h"

int main() {
  const auto font = PLAdopt(QLFontCreateWithName(PLString::MakeASCII("DejaVuSans").get(), 12, nullptr));
  const std::u16string_view pieces[] = {u"漢", u"हि", u"😀", u"ꦗ"};
  const auto findAll = [&] {
    for (const std::u16string_view piece : pieces) {
      PLIndex covered;
      Use(PLAdopt(QLFontCreateForCharacters(font, piece.data(), PLIndex(piece.size()), &covered)));
    }
  };
  MeasureFirst("pieces of text asked about for the first time", std::size(pieces), findAll);
  Measure("pieces of text asked about again", std::size(pieces), findAll);

  TFontCascade cascade(font, nullptr);
  Measure("pieces of text asked about while they are laid out", std::size(pieces), [&] {
    for (const std::u16string_view piece : pieces)
      Use(cascade.CreateFallback(font->object, piece, kQLEmojiPolicyDefault));
  });
}
