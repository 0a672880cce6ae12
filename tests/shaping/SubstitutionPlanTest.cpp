/*
 * Checks the bookkeeping around substitution without a font: in which order planned lookups are
 * kept with their ranges of glyphs, and how indices are translated to and fro while glyphs are
 * being inserted.
 */
#include <gmock/gmock.h>

#include <random>

#include "shaping/otl/GlyphLookups.h"
#include "text/glue/GlyphGrowth.h"

using namespace OTL;

TEST(GlyphLookups, ALookupKeepsItsPlaceAndIsNotPlannedTwiceInARow) {
  GlyphLookups plan;
  const std::pair<uint16_t, PLRange> planned[] = {
      {7, {2, 3}}, {4, {2, -1}}, {7, {5, 3}}, {7, {5, 3}}, {4, {9, 1}}};
  for (const auto& [lookup, glyphs] : planned) plan.SetLookupsInRange(PlannedLookups{{lookup, 0}}, glyphs);
  const auto steps = [&] {
    std::string text;
    for (size_t i = 0; i < plan.size(); ++i) {
      for (const auto& span : plan.SpansOf(plan[i]))
        text += std::to_string(plan[i].lookup.lookup) + "@" + std::to_string(span.glyphs.location) + " ";
    }
    return text;
  };
  // The repeated 7@5 is dropped, and 4@9 adds nothing after 4@2. Lookup 7 leads until the sorting
  // because it was planned first.
  EXPECT_EQ(steps(), "7@2 7@5 4@2 ");
  plan.SortLookups();
  EXPECT_EQ(steps(), "4@2 7@2 7@5 ");
}

TEST(GlyphGrowth, TranslatesIndicesWhateverTheOrderOfInsertions) {
  std::mt19937 random(1);
  std::vector<PLIndex> originals = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};  // of each glyph
  GlyphGrowth growth;
  for (int round = 0; round < 200; ++round) {
    const size_t grown = random() % originals.size(), added = random() % 3;
    // Copies go beside their original, so the list stays sorted for lower_bound. If glyph 2 first
    // grows by 2, Original(4) is 2 and Moved(3) is 5.
    originals.insert(originals.begin() + grown, added, PLIndex(originals[grown]));
    growth.Note(PLIndex(grown), PLIndex(added));

    const size_t asked = random() % originals.size();
    ASSERT_EQ(growth.Original(PLIndex(asked)), originals[asked]);
    const auto place = PLIndex(random() % 11);
    ASSERT_EQ(growth.Moved(place), std::ranges::lower_bound(originals, place) - originals.begin());
  }
}
