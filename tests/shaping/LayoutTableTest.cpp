// How a language system is chosen in GSUB and GPOS, and the lookups that features lead to.
#include <gmock/gmock.h>

#include <optional>

#include "shaping/otl/GPOS.h"
#include "shaping/otl/GSUB.h"
#include "support/TableWriter.h"

using namespace OTL;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// As the index of the required feature it means that there is none.
constexpr int kNone = 0xFFFF;

using Indices = std::initializer_list<int>;
// A language system: the index of a required feature, the number of other features and their
// indices in the feature list. Script puts it behind a language tag or takes it as the default.
TableWriter LangSys(Indices features, int required = kNone) {
  return TableWriter().u16({0, required, int(features.size())}).u16(features);
}
// A feature is little more than the indices of its lookups, written in the order given, so that a
// test can list them unsorted.
TableWriter Feature(Indices lookups) { return TableWriter().u16({0, int(lookups.size())}).u16(lookups); }

// The reference to an array of five admits only tags of four characters and their final zero.
struct Tagged {
  const char (&tag)[5];
  TableWriter table;
};
// Writes a count and then a tag and an offset for each record. Script lists and feature lists are
// both laid out like this. The records are not sorted, so the caller decides their order, which is
// also what feature indices refer to.
TableWriter List(std::initializer_list<Tagged> records) {
  TableWriter list;
  list.u16({int(records.size())});
  for (const Tagged& record : records) list.u32(Tag(record.tag)).offset16(record.table);
  return list;
}
// Without a default language system its offset is 0. Script({}) therefore has none, while
// Script(LangSys({})) has one that lists no features; the tests rely on that difference.
TableWriter Script(const std::optional<TableWriter>& defaultLangSys,
                   std::initializer_list<Tagged> languages = {}) {
  TableWriter script;
  defaultLangSys ? script.offset16(*defaultLangSys) : script.u16({0});
  script.u16({int(languages.size())});
  for (const Tagged& language : languages) script.u32(Tag(language.tag)).offset16(language.table);
  return script;
}
// Lookups that exist but have no subtables. They can be planned by index and cover no glyph.
TableWriter Lookups(int count) {
  TableWriter list;
  list.u16({count});
  for (int i = 0; i < count; ++i) list.offset16(TableWriter().u16({1, 0, 0}));
  return list;
}
// Puts the three lists behind a header of version 1.0. With the default of ten lookups, 0 to 9 are
// valid indices.
TableWriter Layout(const TableWriter& scripts, const TableWriter& features,
                   const TableWriter& lookups = Lookups(10)) {
  return TableWriter().u16({1, 0}).offset16(scripts).offset16(features).offset16(lookups);
}

// Used wherever the glyph definitions of a font play no part.
const GDEF kNoGDEF;

// Each script has a feature of its own, so that the features tell which one was taken.
TableWriter LayoutWithScripts(std::initializer_list<const char*> tags) {
  TableWriter scripts, features;
  scripts.u16({int(tags.size())});
  features.u16({int(tags.size())});
  int index = 0;
  for (const char* text : tags) {
    // Copied into an array because Tag is given five characters here and the list only holds
    // pointers.
    char tag[5] = {text[0], text[1], text[2], text[3], 0};
    // The script at position i lists feature i only, and that feature has the script's own tag.
    scripts.u32(Tag(tag)).offset16(Script(LangSys({index++})));
    features.u32(Tag(tag)).offset16(Feature({0}));
  }
  return Layout(scripts, features);
}

}  // namespace

TEST(LayoutTable, TakesTheNewestTableOfTheScript) {
  struct Case {
    std::initializer_list<const char*> scripts;
    uint32_t wanted;
    bool ignoresScripts;
    uint32_t taken, selected, versioned;
  };
  // Three answers are checked for each choice. With 'dev2', 'dev3' and 'deva' in the font, the
  // features come from 'dev3' even if 'deva' was asked for; ScriptTag still says 'deva', and
  // VersionedScriptTag says 'dev3'. It is 0 when no newer table was taken. If the script is
  // missing, 'DFLT' is used, and any other script only when scripts are ignored.
  const Case cases[] = {
      {{"DFLT", "dev2", "dev3", "deva"}, Tag("deva"), false, Tag("dev3"), Tag("deva"), Tag("dev3")},
      {{"DFLT", "dev2", "deva"}, Tag("dev3"), false, Tag("dev2"), Tag("deva"), Tag("dev2")},
      {{"DFLT", "deva"}, Tag("dev2"), false, Tag("deva"), Tag("deva"), 0},
      // 'grek' stands between the new and the old tag of Gujarati.
      {{"DFLT", "grek", "gujr"}, Tag("gujr"), false, Tag("gujr"), Tag("gujr"), 0},
      {{"DFLT", "cyrl"}, Tag("latn"), false, Tag("DFLT"), Tag("DFLT"), 0},
      {{"cyrl"}, Tag("latn"), true, Tag("cyrl"), Tag("cyrl"), 0},
      {{"cyrl"}, Tag("latn"), false, 0, 0, 0},
      {{"DFLT", "latn"}, 0, false, Tag("latn"), Tag("latn"), 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << std::hex << c.wanted << " in " << testing::PrintToString(c.scripts));
    const auto bytes = LayoutWithScripts(c.scripts).bytes();
    const GSUB gsub({.ignoresScriptAnalysis = c.ignoresScripts}, TableView(bytes), kNoGDEF, c.wanted, 0);
    EXPECT_EQ(c.taken != 0, bool(gsub.LangSys()));
    // One feature is proof enough, since no two scripts of the table share one.
    EXPECT_TRUE(!c.taken || gsub.HasFeature(c.taken));
    EXPECT_EQ(gsub.ScriptTag(), c.selected);
    EXPECT_EQ(gsub.VersionedScriptTag(), c.versioned);
  }
}

TEST(LayoutTable, TakesTheLanguageOrItsFallbackOrTheDefault) {
  const auto scripts =
      List({{"hani", Script(LangSys({0}), {{"JAN ", LangSys({1})}, {"ZHH ", LangSys({2})}})}});
  const auto features = List({{"dflt", Feature({0})}, {"jan ", Feature({0})}, {"zhh ", Feature({0})}});
  const auto bytes = Layout(scripts, features).bytes();
  struct Case {
    uint32_t language, feature;
    bool found;
  };
  // Korean is not in the table, so the default is used and FoundLanguage says no. Language 0 gets
  // the same default but counts as found, because no language was asked for.
  const Case cases[] = {
      {Tag("JAN "), Tag("jan "), true},
      {Tag("ZHTM"), Tag("zhh "), true},  // Macao reads what Hong Kong reads
      {Tag("KOR "), Tag("dflt"), false},
      {0, Tag("dflt"), true},
  };
  for (const Case& c : cases) {
    const GPOS gpos({}, TableView(bytes), kNoGDEF, Tag("hani"), c.language);
    EXPECT_THAT(gpos.GetFeatures(), ElementsAre(c.feature));
    EXPECT_EQ(gpos.FoundLanguage(), c.found);
  }
}

TEST(LayoutTable, VerticalTextTakesVerticalFormsFromAnyScript) {
  const auto scripts = List({{"kana", Script(LangSys({0}))}, {"latn", Script(LangSys({1}))}});
  // The kana script itself only has 'liga'; 'vert' belongs to 'latn'. Asking for kana finds it in
  // vertical text and not in horizontal text.
  const auto bytes = Layout(scripts, List({{"liga", Feature({0})}, {"vert", Feature({1})}})).bytes();
  EXPECT_TRUE(GSUB({.isVertical = true}, TableView(bytes), kNoGDEF, Tag("kana"), 0).HasFeature(Tag("vert")));
  EXPECT_FALSE(GSUB({}, TableView(bytes), kNoGDEF, Tag("kana"), 0).HasFeature(Tag("vert")));
}

TEST(LayoutTable, FeaturesLeadToLookupsInTheOrderOfTheFont) {
  // Features 0 to 3 are ordinary ones, and feature 4, 'rlig', is the required one.
  const auto scripts = List({{"latn", Script(LangSys({0, 1, 2, 3}, 4))}});
  const auto features = List({{"liga", Feature({7, 12, 2})},  // there is no lookup 12
                              {"salt", Feature({2, 5})},
                              {"salt", Feature({9})},
                              {"smcp", Feature({1})},
                              {"rlig", Feature({0})}});
  const auto bytes = Layout(scripts, features).bytes();
  // The two numbers of a PlannedLookup below are the lookup's index and the feature's value less
  // one, so 'salt' with the value 3 gives 2. The plan is sorted by index, whatever the order in a
  // feature: 'liga' lists 7, 12 and 2 and gives 2 and 7.
  const GSUB gsub({}, TableView(bytes), kNoGDEF, Tag("latn"), 0);
  const auto lookups = [&](const FeatureBuffer& wanted, bool required = false) {
    return gsub.GetLookups(wanted, required);
  };

  EXPECT_THAT(lookups({{Tag("liga"), 1}}), ElementsAre(PlannedLookup{2, 0}, PlannedLookup{7, 0}));
  // Lookup 9 is missing because only the first of the two 'salt' features counts.
  EXPECT_THAT(lookups({{Tag("liga"), 1}, {Tag("salt"), 1}}),
              ElementsAre(PlannedLookup{2, 0}, PlannedLookup{5, 0}, PlannedLookup{7, 0}))
      << "once, though two features have it";
  // Lookup 2 is planned twice here, since the two features want it with different values, 0 and 2.
  EXPECT_THAT(
      lookups({{Tag("liga"), 1}, {Tag("salt"), 3}}),
      ElementsAre(PlannedLookup{2, 0}, PlannedLookup{2, 2}, PlannedLookup{5, 2}, PlannedLookup{7, 0}));
  // A value of 0 turns a feature off, and a feature that the font lacks adds nothing.
  EXPECT_THAT(lookups({{Tag("liga"), 0}, {Tag("kern"), 1}}), IsEmpty());
  // Lookup 0 comes from the required feature, which nobody has to ask for by its tag.
  EXPECT_THAT(lookups({{Tag("smcp"), 1}}, true), ElementsAre(PlannedLookup{0, 0}, PlannedLookup{1, 0}));

  uint32_t tags[] = {Tag("smcp"), Tag("kern"), Tag("liga"), 0};
  // The list ends with a zero. 'kern' is not in the font, so 'liga' moves up to its place and the
  // end is filled with zeros.
  EXPECT_TRUE(gsub.GetFeatures().StripMissingFeaturesFrom(tags));
  EXPECT_THAT(tags, ElementsAre(Tag("smcp"), Tag("liga"), 0, 0));
}

TEST(LayoutTable, AnInvalidHeaderGivesNoLookups) {
  const auto good = LayoutWithScripts({"latn"}).bytes();
  const auto hasFeature = [](const std::vector<std::byte>& bytes) {
    return GSUB({}, TableView(bytes), kNoGDEF, Tag("latn"), 0).HasFeature(Tag("latn"));
  };
  // Shows first that the table is found when nothing is wrong with it, so the failures below are
  // due to the changes.
  EXPECT_TRUE(hasFeature(good));
  auto later = good;
  // Numbers are stored with the high byte first, so byte 1 is the low half of the version and
  // turns 1 into 2.
  later[1] = std::byte(2);  // major version
  EXPECT_FALSE(hasFeature(later));
  // The header has two version numbers and three offsets of two bytes each, ten in all. Nine bytes
  // cut the last offset in half.
  EXPECT_FALSE(hasFeature({good.begin(), good.begin() + 9}));
  EXPECT_FALSE(hasFeature({}));
}

namespace {

// An axis index and the range in which the condition holds.
TableWriter Condition(int axis, int from, int to) { return TableWriter().u16({1, axis, from, to}); }
// A set of conditions with a single member.
TableWriter Conditions(const TableWriter& condition) { return TableWriter().u16({1}).offset32(condition); }
// Each pair replaces the feature with that index by one that leads to the given lookup only.
TableWriter Substitutions(std::initializer_list<std::pair<int, int>> lookupByFeature) {
  TableWriter table;
  table.u16({1, 0, int(lookupByFeature.size())});
  for (const auto& [feature, lookup] : lookupByFeature) table.u16({feature}).offset32(Feature({lookup}));
  return table;
}

// Builds a table that has nothing but feature variations and returns the first lookup of each
// feature replaced at this coordinate. The font has a single axis, number 0.
std::map<int, int> SubstitutedLookups(const std::vector<std::pair<TableWriter, TableWriter>>& records,
                                      int16_t coordinate) {
  TableWriter variations;
  variations.u16({1, 0}).u32(uint32_t(records.size()));
  for (const auto& [conditions, substitutions] : records)
    variations.offset32(conditions).offset32(substitutions);
  // The minor version 1 is what adds the offset of the variations to the header. The three
  // ordinary lists are left out with offsets of 0.
  const auto bytes = TableWriter().u16({1, 1, 0, 0, 0}).offset32(variations).bytes();
  std::map<int, int> lookups;
  for (const auto& [feature, table] : FeatureTableSubstitutionsForFont(TableView(bytes), {&coordinate, 1})) {
    lookups[feature] = table.LookupIndices()[0];
  }
  return lookups;
}

}  // namespace

TEST(FeatureVariations, EveryRecordThatHoldsCountsAndTheFirstWins) {
  using Map = std::map<int, int>;
  // The ranges overlap from 150 to 200, and feature 5 is in both substitutions.
  const auto bold = Conditions(Condition(0, 100, 200)), wide = Conditions(Condition(0, 150, 300));
  const auto first = Substitutions({{3, 30}, {5, 50}}), second = Substitutions({{5, 51}, {7, 70}});
  // Both records hold at 150. Feature 5 gets lookup 50 from the first and not 51 from the second,
  // while 3 and 7 are replaced by one record each.
  EXPECT_EQ(SubstitutedLookups({{bold, first}, {wide, second}}, 150), (Map{{3, 30}, {5, 50}, {7, 70}}));
  // Both ends of a range belong to it: 100 still holds for the first record, 300 below for the
  // second, and 99 for neither.
  EXPECT_EQ(SubstitutedLookups({{bold, first}, {wide, second}}, 100), (Map{{3, 30}, {5, 50}}));
  EXPECT_EQ(SubstitutedLookups({{bold, first}, {wide, second}}, 300), (Map{{5, 51}, {7, 70}}));
  EXPECT_EQ(SubstitutedLookups({{bold, first}, {wide, second}}, 99), Map{});

  const auto otherAxis = Conditions(Condition(1, 0, 0)), laterKind = Conditions(TableWriter().u16({2, 1}));
  EXPECT_EQ(SubstitutedLookups({{bold, first}, {otherAxis, second}, {laterKind, second}}, 150),
            (Map{{3, 30}, {5, 50}}))
      << "a condition on an axis that the font lacks ends it";
  // The record with the unknown condition is passed over, and the search goes on to the next one.
  EXPECT_EQ(SubstitutedLookups({{laterKind, second}, {bold, first}}, 150), (Map{{3, 30}, {5, 50}}))
      << "a condition of an unknown kind does not hold";
}

TEST(IgnoreScriptAnalysis, OnlyWhenAllScriptsAreTreatedAlike) {
  struct Case {
    TableWriter scripts;
    bool ignored;
    const char* why;
  };
  const Case cases[] = {
      {List({}), true, "no scripts"},
      {List({{"latn", Script(LangSys({0}))}}), true, "one script"},
      {List({{"cyrl", Script(LangSys({0}))}, {"latn", Script(LangSys({1}))}}), true,
       "two features that do the same"},
      {List({{"cyrl", Script(LangSys({0}))}, {"latn", Script(LangSys({2}))}}), false, "another lookup"},
      {List({{"cyrl", Script(LangSys({0}))}, {"latn", Script(LangSys({}))}}), false, "fewer features"},
      {List({{"arab", Script(LangSys({0}))}}), false, "a script with an engine"},
      {List({{"latn", Script({})}}), false, "no language system"},
  };
  // Features 0 and 1 both lead to lookup 1 and feature 2 to lookup 2. Scripts that list 0 and 1
  // count as alike although the indices differ, so it is the lookups that are compared.
  const auto features = List({{"liga", Feature({1})}, {"liga", Feature({1})}, {"liga", Feature({2})}});
  for (const Case& c : cases) {
    const auto bytes = Layout(c.scripts, features).bytes();
    EXPECT_EQ(IgnoreScriptAnalysis(TableView(bytes)), c.ignored) << c.why;
  }
}

namespace {

// Substitutions of single glyphs; the first byte of the subtable does not matter here.
TableWriter SubtableFor(Indices glyphs) {
  // The glyphs are written as given, so they should be in ascending order, as coverage tables
  // require.
  return TableWriter().u16({1}).offset16(TableWriter().u16({1, int(glyphs.size())}).u16(glyphs)).u16({0});
}

struct ParsedLookup {
  // Wraps a single lookup in a complete table and opens it as lookup 0. The lists of scripts and
  // features are empty, because the lookup is fetched by its index and not through a feature.
  explicit ParsedLookup(const TableWriter& lookup)
      : bytes(Layout(List({}), List({}), TableWriter().u16({1}).offset16(lookup)).bytes()),
        gsub({}, TableView(bytes), kNoGDEF, 0, 0),
        lookup(gsub, gsub.LookupAt(0)) {}
  // The order of these members matters: they are initialized from top to bottom, the table from
  // the bytes and the lookup from the table.
  std::vector<std::byte> bytes;
  GSUB gsub;
  Lookup lookup;
};

}  // namespace

TEST(Lookup, CoversTheGlyphsOfAllSubtables) {
  // The second subtable has lower glyphs than the first, so the lookup's coverage must not depend
  // on the order of the subtables.
  const ParsedLookup parsed(
      TableWriter().u16({1, 0, 2}).offset16(SubtableFor({500})).offset16(SubtableFor({65, 66})));
  const Lookup& lookup = parsed.lookup;
  for (const int glyph : {65, 66, 500}) EXPECT_TRUE(lookup.CoversGlyph(uint16_t(glyph))) << glyph;
  // The neighbours of covered glyphs, and both ends of the range of glyph numbers.
  for (const int glyph : {0, 1, 64, 67, 499, 501, 0xFFFF})
    EXPECT_FALSE(lookup.CoversGlyph(uint16_t(glyph))) << glyph;

  for (const auto& [glyph, covered] : {std::pair(66, true), std::pair(67, false), std::pair(500, true)}) {
    PresentGlyphs text;
    GlyphFilters filters;
    text.Add(uint16_t(glyph));
    filters.Add(uint16_t(glyph));
    // Asks with the glyphs of the text and empty filters, then below with the filters alone and no
    // glyphs at all. For a single glyph both ways have to agree with CoversGlyph.
    EXPECT_EQ(lookup.CoversAny({}, &text), covered) << glyph;
    EXPECT_EQ(lookup.CoversAny(filters, nullptr), covered) << glyph << " by the filters";
  }
  // The table has one lookup, so index 1 is just past the end and gives nothing.
  EXPECT_FALSE(parsed.gsub.LookupAt(1));
}

TEST(Lookup, ExtensionsLeadToTheirSubtables) {
  const auto extension = [](int type, const TableWriter& target) {
    // An extension holds the type of the real subtable and a 32-bit offset to it.
    return TableWriter().u16({1, type}).offset32(target);
  };
  const ParsedLookup one(TableWriter().u16({kGSUBExtension, 0, 1}).offset16(extension(4, SubtableFor({7}))));
  // The lookup reports the type of its target, 4, and not that of the extension.
  EXPECT_EQ(one.lookup.Type(), 4);
  EXPECT_TRUE(one.lookup.CoversGlyph(7));

  // Here the target is said to be an extension again. It is not followed: the type stays as it is
  // and no glyph is covered.
  const ParsedLookup circle(
      TableWriter().u16({kGSUBExtension, 0, 1}).offset16(extension(7, SubtableFor({7}))));
  EXPECT_EQ(circle.lookup.Type(), kGSUBExtension);
  EXPECT_FALSE(circle.lookup.CoversGlyph(7));
}

TEST(Lookup, ContextsBeginWithTheirFirstInputGlyph) {
  const auto glyphs = [](int glyph) { return TableWriter().u16({1, 1, glyph}); };
  // Two input glyphs, 5 and then 6, and no actions. Only the first one decides where the rule can
  // start.
  const auto context = TableWriter().u16({3, 2, 0}).offset16(glyphs(5)).offset16(glyphs(6));
  // Glyph 4 has to stand before the input and 5 is the input itself. The lookup covers 5, although
  // 4 comes first in the table.
  const auto chained = TableWriter().u16({3, 1}).offset16(glyphs(4)).u16({1}).offset16(glyphs(5)).u16({0, 0});
  EXPECT_TRUE(ParsedLookup(TableWriter().u16({5, 0, 1}).offset16(context)).lookup.CoversGlyph(5));
  const ParsedLookup parsed(TableWriter().u16({6, 0, 1}).offset16(chained));
  EXPECT_TRUE(parsed.lookup.CoversGlyph(5));
  EXPECT_FALSE(parsed.lookup.CoversGlyph(4));
}
