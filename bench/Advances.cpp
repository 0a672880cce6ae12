// From Latin text to glyphs and how wide they are, the road that all text takes.
#include <quillet/QLFont.h>

#include <vector>

#include "Bench.h"
#include "Texts.h"
#include "faces/TBMPDataCache.h"
#include "fonts/TFont.h"
#include "platform/plinth/PLURL.h"

int main() {
  const auto lines = LinesOf("latin.txt");
  long units = 0;
  size_t longest = 0;
  for (const auto& line : lines) {
    units += long(line.size());
    longest = std::max(longest, line.size());
  }
  const auto url = PLURL::MakeWithPath("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const auto face = PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t());
  const auto font =
      TPLBase_NEW<QLFont>(TPLBase_NEW<QLFontDescriptor>(face.get()).get(), 12.0, nullptr, nullptr);
  std::vector<uint16_t> glyphs(longest);
  std::vector<DRSize> advances(longest);

  const auto forEachLine = [&](const auto& work) {
    for (const auto& line : lines) work(line.data(), long(line.size()));
  };
  Measure("characters mapped to glyphs", units, [&] {
    forEachLine([&](const char16_t* text, long count) {
      Use(QLFontGetGlyphsForCharacters(font, text, glyphs.data(), count));
    });
  });
  Measure("characters mapped and measured", units, [&] {
    forEachLine([&](const char16_t* text, long count) {
      QLFontGetGlyphsForCharacters(font, text, glyphs.data(), count);
      Use(QLFontGetAdvancesForGlyphs(font, kQLFontOrientationDefault, glyphs.data(), advances.data(), count));
    });
  });
  Measure("characters looked up in the face's cache", units, [&] {
    forEachLine([&](const char16_t* text, long count) {
      TBMPDataCache::Iterator cache(face->AcquireBMPDataCache());
      double width = 0;
      for (long i = 0; i < count; ++i) width += cache.GetDataForCharacter(text[i]).advance;
      Use(width);
    });
  });
}
