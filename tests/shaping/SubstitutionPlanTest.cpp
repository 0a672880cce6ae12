#include <gmock/gmock.h>

#include "shaping/otl/GlyphLookups.h"

using namespace OTL;
using testing::ElementsAre;

TEST(GlyphLookups, RangesOfALookupAreJoinedWhereThisIsWanted) {
  struct Case {
    PLRange added;
    std::vector<PLRange> merged;
    const char* why;
  };
  const Case cases[] = {
      {{5, 3}, {{2, 6}}, "begins at the end"},
      {{0, 2}, {{0, 5}}, "ends at the start"},
      {{4, 3}, {{2, 5}}, "overlaps"},
      {{2, 3}, {{2, 3}}, "the same"},
      {{9, 1}, {{2, 3}, {9, 1}}, "lies beyond"},
      {{0, 1}, {{2, 3}, {0, 1}}, "lies before"},
      {{4, -1}, {{2, -1}}, "reaches to the end"},
      {{6, -1}, {{2, 3}, {6, -1}}, "from further on to the end"},
  };
  const auto rangesAfter = [](auto... ranges) {
    GlyphLookups plan;
    (plan.SetLookupInRange<true>({7, 0}, ranges), ...);
    return std::vector(plan[0].ranges.begin(), plan[0].ranges.end());
  };
  for (const Case& c : cases) EXPECT_EQ(rangesAfter(PLRange{2, 3}, c.added), c.merged) << c.why;
  EXPECT_EQ(rangesAfter(PLRange{2, -1}, PLRange{9, 1}), (std::vector<PLRange>{{2, -1}}));

  GlyphLookups separate;
  for (const PLRange range : {PLRange{2, 3}, {5, 3}, {5, 3}}) separate.SetLookupInRange<false>({7, 0}, range);
  EXPECT_THAT(separate[0].ranges, ElementsAre(PLRange{2, 3}, PLRange{5, 3}));
}

TEST(GlyphLookups, RangesFollowTheirGlyphs) {
  GlyphLookups plan;
  for (const PLRange range : {PLRange{0, 2}, {2, 4}, {7, 1}, {3, -1}, {0, -1}, {6, -1}})
    plan.SetLookupInRange<false>({uint16_t(plan.size()), 0}, range);
  plan.Substituted({3, 1}, 3);
  const PLRange expected[] = {{0, 2}, {2, 6}, {9, 1}, {3, -1}, {0, -1}, {8, -1}};
  for (size_t i = 0; i < plan.size(); ++i) EXPECT_EQ(plan[i].ranges[0], expected[i]) << i;
}
