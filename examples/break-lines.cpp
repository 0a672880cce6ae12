/*
 * Breaks a paragraph of mixed writing directions into lines for a width of 160 points and prints
 * the size of each. One typesetter, made from the whole attributed text, serves all lines: the
 * loop asks it how many characters fit, makes a line of them and goes on behind them.
 */
#include <quillet/Quillet.h>

#include <cstdio>

int main() {
  const auto name = PLAdopt(PLStringCreateWithUTF8("DejaVuSans"));
  const auto font = PLAdopt(QLFontCreateWithName(name, 14, nullptr));
  const auto string =
      PLAdopt(PLStringCreateWithUTF8("A paragraph may hold עברית and العربية beside Latin words."));
  const auto text = PLAdopt(PLAttributedStringCreateMutable(string, nullptr));
  const PLRange all{0, PLAttributedStringGetLength(text)};
  PLAttributedStringSetAttribute(text, all, kQLFontAttributeName, font);

  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  for (PLIndex start = 0; start < all.end();) {
    const PLIndex count = QLTypesetterSuggestLineBreak(typesetter, start, 160);
    const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {start, count}));
    std::printf("%2ld characters in %ld runs, %.1f points wide\n", count, QLLineGetRunCount(line),
                QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr));
    // A count of zero would keep the loop at the same place.
    start += count;
  }
}
