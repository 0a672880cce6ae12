// How much it takes to find fonts: for the first time in a process, and again.
#include <quillet/QLFontManager.h>

#include "Bench.h"
#include "discovery/DescriptorSorting.h"
#include "platform/plinth/PLString.h"

namespace {

void FindFont(const PLString* name) {
  const auto descriptor = PLAdopt(QLFontDescriptorCreateWithNameAndSize(name, 12));
  const TBaseFont* font = descriptor->object.GetBaseFont();
  Use(font ? font->CopyGraphicsFont() : nullptr);
}

}  // namespace

int main() {
  constexpr long kRounds = 1000;
  MeasureFirst("a font by its name, in a fresh process", 1, [] { FindFont(PLSTR("DejaVuSans-Bold")); });
  Measure("a font by its name", kRounds, [] {
    for (long i = 0; i < kRounds; ++i) FindFont(PLSTR("DejaVuSans-Bold"));
  });
  Measure("a name that no font has", kRounds, [] {
    for (long i = 0; i < kRounds; ++i) FindFont(PLSTR("Nowhere"));
  });

  const TDescriptorSource source;
  const auto findFamily = [&] {
    Use(source.CopyMatchingDescriptorsForFamily(PLSTR("DejaVu Sans"), 0,
                                                CompareDescriptorsByTraitsAndPrecedence));
  };
  MeasureFirst("a family, for the first time", 1, findFamily);
  Measure("a family", 1, findFamily);
  const long count = source.CopyAllDescriptorsSorted(0)->count();
  Measure("an installed font, listed and sorted", count,
          [&] { Use(source.CopyAllDescriptorsInternal(0, CompareDescriptorsByTraitsAndPrecedence)); });
}
