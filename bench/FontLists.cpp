// What a font picker's list costs for each installed font.
#include <quillet/QLFontCollection.h>
#include <quillet/QLFontManager.h>

#include "Bench.h"
#include "discovery/TDescriptor.h"

namespace {

auto AllFonts() { return PLAdopt(QLFontCollectionCreateFromAvailableFonts(nullptr)); }

void ListNames(PLArrayRef fonts) {
  const auto names =
      PLSet::Make({kQLFontNameAttribute, kQLFontFamilyNameAttribute, kQLFontStyleNameAttribute});
  Use(PLAdopt(QLFontDescriptorsCopyAttributes(fonts, names, 0)));
}

// Names alone, which the registry knows.
int CompareFamilies(PLTypeRef a, PLTypeRef b, void*) {
  const auto family = [](PLTypeRef font) {
    return PLAdopt(QLFontDescriptorCopyName(QLFontDescriptorRef(font), kQLFontFamilyNameKey));
  };
  return QLFontManagerCompareFontFamilyNames(family(a), family(b), nullptr);
}

void MeasureList(const std::string& order, QLFontCollectionSortCallback compare) {
  const long count = PLAdopt(QLFontManagerCopyAvailableFontURLs())->count();
  TPLRef<PLArray> fonts;
  const auto list = [&] {
    fonts = PLAdopt(
        QLFontCollectionCreateMatchingFontDescriptorsSortedWithCallback(AllFonts(), compare, nullptr));
    ListNames(fonts);
  };
  const std::string what = "an installed font with its names, sorted by " + order;
  MeasureFirst((what + ", for the first time").c_str(), count, list);
  Measure(what.c_str(), count, list);

  long opened = 0;
  for (PLTypeRef font : *fonts)
    opened += BaseFontOf(PLCast<QLFontDescriptor>(font))->GetGraphicsFont() != nullptr;
  std::printf("sorted by %s: %ld of %ld fonts were opened\n", order.c_str(), opened, count);
}

}  // namespace

int main() {
  MeasureList("family", CompareFamilies);
  MeasureList("family and traits", QLFontManagerCompareFontDescriptors);
}
