// What a font picker's list costs for each installed font.
#include <quillet/QLFontCollection.h>
#include <quillet/QLFontManager.h>

#include "Bench.h"
#include "fontdiscovery/TDescriptor.h"

namespace {

TPLRef<PLArray> ListWithNames() {
  const auto all = PLAdopt(QLFontCollectionCreateFromAvailableFonts(nullptr));
  const auto fonts = PLAdopt(QLFontCollectionCreateMatchingFontDescriptorsSortedWithCallback(
      all, QLFontManagerCompareFontDescriptors, nullptr));
  const auto names =
      PLSet::Make({kQLFontNameAttribute, kQLFontFamilyNameAttribute, kQLFontStyleNameAttribute});
  Use(PLAdopt(QLFontDescriptorsCopyAttributes(fonts, names, 0)));
  return fonts;
}

}  // namespace

int main() {
  const long count = PLAdopt(QLFontManagerCopyAvailableFontURLs())->count();
  TPLRef<PLArray> fonts;
  MeasureFirst("an installed font in a sorted collection with its names, for the first time", count,
               [&] { fonts = ListWithNames(); });
  Measure("an installed font in a sorted collection with its names", count, ListWithNames);

  long opened = 0;
  for (PLTypeRef font : *fonts)
    opened += BaseFontOf(PLCast<QLFontDescriptor>(font))->GetGraphicsFont() != nullptr;
  std::printf("%ld of %ld fonts were opened for the list\n", opened, fonts->count());
}
