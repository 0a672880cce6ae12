// What a font tells about its substitutions without applying them.
#include <gmock/gmock.h>

#include "support/Shaper.h"

using namespace OTL;
using testing::ElementsAre;

namespace {

// Asks without changing the text. Each character becomes a glyph, and a subtable is tried only if
// it covers the first one, so the text may not be empty. An index of 0 means not covered.
bool WouldSubstitute(const Shaper& shaper, const char (&feature)[5], const std::string& text,
                     GSUB::Context context = GSUB::Context::Granted) {
  GlyphText glyphs(shaper.font, text);
  std::vector<uint16_t> ids;
  for (size_t i = 0; i < text.size(); ++i) ids.push_back(glyphs.view().GetGlyphID(PLIndex(i)));
  for (const PlannedLookup& planned : shaper.gsub.GetLookups({{Tag(feature), 1}})) {
    const Lookup& lookup = *shaper.gsub.NthLookup(planned.lookup);
    for (const Lookup::Subtable& subtable : lookup.Subtables()) {
      const uint32_t index = subtable.coverage.Search(ids[0]);
      if (index && shaper.gsub.WouldSubstituteSubtable(lookup, subtable, index, ids, context)) return true;
    }
  }
  return false;
}

// The glyphs that are visited, in their order.
std::string Visited(const Shaper& shaper, const char (&feature)[5],
                    bool (GSUB::*add)(const PlannedLookups&, const GSUB::VisitGlyphs&) const) {
  // Both queries report ranges that include their last glyph, spelt out here as characters. The
  // "a" is only there to make a GlyphText, whose CharacterOf is needed.
  std::string text;
  GlyphText glyphs(shaper.font, "a");
  EXPECT_TRUE(
      (shaper.gsub.*add)(shaper.gsub.GetLookups({{Tag(feature), 1}}), [&](uint16_t first, uint16_t last) {
        for (uint16_t glyph = first; glyph <= last; ++glyph) text += glyphs.CharacterOf(glyph);
      }));
  return text;
}

}  // namespace

TEST(SubstitutionQueries, WouldSubstituteAsksOnlyForTheGlyphsOfTheRule) {
  // The same questions go to a font for each of the three formats of contextual subtables, and the
  // answers must not depend on the format.
  for (const int format : {1, 2, 3}) {
    const Shaper& shaper = FontWithContextFormat(format);
    EXPECT_TRUE(WouldSubstitute(shaper, "liga", "fi"));
    EXPECT_FALSE(WouldSubstitute(shaper, "liga", "f"));
    EXPECT_FALSE(WouldSubstitute(shaper, "liga", "f1i")) << "without text no mark is passed over";
    EXPECT_FALSE(WouldSubstitute(shaper, "delt", "a")) << "a single glyph makes no form";
    EXPECT_TRUE(WouldSubstitute(shaper, "rule", "aebc"));
    EXPECT_FALSE(WouldSubstitute(shaper, "rule", "aeb"));
    // The rule wants q before it, and names d for the lookup that joins a and e.
    EXPECT_TRUE(WouldSubstitute(shaper, "chan", "dae"));
    // The q is not among the glyphs given. Granted takes it as present and Missing does not, while
    // "rule" needs nothing around it and holds either way.
    EXPECT_FALSE(WouldSubstitute(shaper, "chan", "dae", GSUB::Context::Missing));
    EXPECT_TRUE(WouldSubstitute(shaper, "rule", "aebc", GSUB::Context::Missing));
  }
}

TEST(SubstitutionQueries, SingleSubstitutionsAreFoundBehindExtensions) {
  const FeatureBuffer features{{Tag("rule"), 1}, {Tag("delt"), 1}, {Tag("liga"), 1}};
  for (const int format : {1, 3}) {
    const Shaper& shaper = FontWithContextFormat(format);
    // All three features are asked for, but only the lookup of delt replaces single glyphs, so
    // those for contexts and ligatures must be left out.
    EXPECT_THAT(shaper.gsub.GetSingleSubstLookups(features), ElementsAre(shaper.Plan("delt")[0].lookup));
  }
}

TEST(SubstitutionQueries, GlyphsWithoutWhichNothingChanges) {
  const Shaper& shaper = FontWithContextFormat(1);
  // For ligatures one query gives the second letters and the other the first, which are the
  // covered ones. A single substitution has no second letter, so its covered glyphs count. A glyph
  // may be visited more than once, as f and i are.
  EXPECT_EQ(Visited(shaper, "liga", &GSUB::AddShapingGlyphs), "ffii") << "the second of each ligature";
  EXPECT_EQ(Visited(shaper, "liga", &GSUB::AddCoveredGlyphs), "fF");
  EXPECT_EQ(Visited(shaper, "delt", &GSUB::AddShapingGlyphs), "abc");
}

TEST(SubstitutionQueries, TablesThatCannotBeReadAreAFailure) {
  // Coverage tables have only formats 1 and 2, so this 3 cannot be read. The other subtable has
  // good coverage but claims 500 sets of ligatures that do not follow.
  const auto unknownCoverage = TableWriter().u16({1}).offset16(TableWriter().u16({3, 1, 1})).u16({1});
  const auto tooManyLigatures = TableWriter().u16({1}).offset16(TableWriter().u16({1, 1, 1})).u16({500});
  for (const auto& [type, subtable] : {std::pair(1, unknownCoverage), {4, tooManyLigatures}}) {
    const auto lookups = TableWriter().u16({1}).offset16(TableWriter().u16({type, 0, 1}).offset16(subtable));
    const Shaper shaper(FaceWithLookups(lookups));
    EXPECT_FALSE(shaper.gsub.AddShapingGlyphs({{0, 0}}, [](uint16_t, uint16_t) {})) << "type " << type;
    // Covered glyphs need only the coverage table, so the wrong count of ligatures does no harm
    // here.
    EXPECT_EQ(shaper.gsub.AddCoveredGlyphs({{0, 0}}, [](uint16_t, uint16_t) {}), type == 4);
  }
}
