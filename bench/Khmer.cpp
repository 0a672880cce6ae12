// The way of Khmer text from characters to a finished line, in a font whose 'morx' has some 50 subtables on.
#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>
#include <quillet/QLTypesetter.h>

#include "Bench.h"
#include "Texts.h"
#include "platform/plinth/PLAttributedString.h"

int main() {
  const auto font = FontInFile("/usr/share/fonts/opentype/mondulkiri/Mondulkiri-R.ttf", 12);
  const auto attributes = PLDictionary::Make({{kQLFontAttributeName, font}});
  const std::u16string_view sentences[] = {u"មនុស្សទាំងអស់ កើតមកមានសេរីភាព និងសមភាព ក្នុងផ្នែកសេចក្ដីថ្លៃថ្នូរនិងសិទ្ធិ។",
                                           u"មនុស្ស មានវិចារណញ្ញាណនិងសតិសម្បជញ្ញៈជាប់ពីកំណើត",
                                           u"ហើយគប្បីប្រព្រឹត្ដចំពោះគ្នាទៅវិញទៅមក ក្នុងស្មារតីភាតរភាពជាបងប្អូន។"};
  long characters = 0;
  for (const auto sentence : sentences) characters += std::ssize(sentence);
  Measure("characters in lines of some 60", characters, [&] {
    for (const auto sentence : sentences)
      PLRelease(QLLineCreateWithString(PLString::Make(sentence), attributes));
  });

  // Shaped by 'GSUB': lines end between syllables whose glyphs are reordered.
  const auto noto = FontInFile("/usr/share/fonts/truetype/noto/NotoSansKhmer-Regular.ttf", 12);
  std::u16string paragraph;
  for (const auto sentence : sentences) paragraph += sentence;
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(PLMake<PLAttributedString>(
      PLString::Make(paragraph).get(), PLDictionary::Make({{kQLFontAttributeName, noto}}).get())));
  Measure("characters broken into lines of 100 points", characters, [&] {
    for (PLIndex start = 0; start < characters;) {
      const PLIndex count = QLTypesetterSuggestLineBreak(typesetter, start, 100);
      PLRelease(QLTypesetterCreateLine(typesetter, {start, count}));
      start += count;
    }
  });
}
