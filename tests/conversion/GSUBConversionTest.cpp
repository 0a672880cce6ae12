// A font's GSUB table and the morph table made from it give the same glyphs.
#include "conversion/GSUBWriter.h"
#include "conversion/MorxConversion.h"
#include "faces/features/QLFeatureSetting.h"
#include "faces/tables/MorxTable.h"
#include "support/DamagedFonts.h"

namespace {

using namespace gsub;
using Setting = std::pair<uint16_t, uint16_t>;
constexpr int kIgnoreMarks = 8;

// Letters of two right-to-left scripts share the glyphs of Latin ones.
TPLRef<TBaseFont> FaceOf(std::map<uint32_t, std::string> tables, const std::u32string& drawnAsTatweel = {}) {
  std::map<char32_t, uint16_t> characters;
  for (char letter = 'a'; letter <= 'z'; ++letter) characters[char32_t(letter)] = Glyph(letter);
  const std::u32string others = U"1\u05D0\u05D1\u05D2\u05D3\u0627\u0628\u062F\u0644\u0640\u064E";
  for (size_t i = 0; i < others.size(); ++i) characters[others[i]] = Glyph("1abcdabdlt1"[i]);
  for (const char32_t character : drawnAsTatweel) characters[character] = Glyph('t');
  tables[Tag("cmap")] = CharacterMapTable(characters);
  return FixtureFace(morx::kFixture, tables);
}

TPLRef<PLDictionary> Converted(const std::string& table) {
  return PLAdopt(QLFontCopyConvertedTables(FontOf(FaceOf({{Tag("GSUB"), table}}), 10)));
}
std::string TableOf(const PLDictionary* tables, const PLString* key) {
  const auto* const data = tables->value<PLData>(key);
  return data ? std::string(reinterpret_cast<const char*>(data->bytes().data()), data->bytes().size()) : "";
}

// Settings count only when the font names them.
std::string FeatTable() {
  constexpr int kExclusive = 0x8000;
  const std::vector<std::tuple<int, int, std::vector<int>>> types = {{1, 0, {2, 4}},
                                                                     {17, kExclusive, {0, 1, 2, 3}},
                                                                     {35, 0, {2, 4, 6, 40}},
                                                                     {36, 0, {0}},
                                                                     {37, kExclusive, {0, 1, 2}}};
  TableWriter feat = TableWriter().u32(0x00010000).u16({int(types.size()), 0}).u32(0);
  for (const auto& [type, flags, selectors] : types) {
    TableWriter names;
    for (const int selector : selectors) names.u16({selector, 300});
    feat.u16({type, int(selectors.size())}).offset32(names).u16({flags, 300});
  }
  return BytesOf(feat);
}

struct RoundTrip {
  const char* what;
  std::string table;
  std::u16string alphabet;
  std::vector<std::vector<Setting>> settings = {};  // besides none; each must make a difference
  std::vector<const char*> languages = {};          // the same
};

std::vector<std::string> ShapeAll(const TBaseFont* face, const std::vector<std::u16string>& texts,
                                  const std::vector<Setting>& settings, const char* language) {
  const auto list = PLMake<PLMutableArray>();
  for (const auto& [type, selector] : settings) list->append(QLFeatureSetting::MakeVXT(type, selector));
  const auto font = FontOf(face, 10, nullptr, {{kQLFontFeatureSettingsAttribute, list.get()}});
  const auto attributes = PLDictionary::Make(
      {{kQLFontAttributeName, font.get()}, {kQLLanguageAttributeName, String(language).get()}});
  std::vector<std::string> names;
  for (const std::u16string& text : texts) names.push_back(NamesOf(LineOf(text, attributes)->object));
  return names;
}

void Check(const RoundTrip& trip) {
  SCOPED_TRACE(trip.what);
  const auto tables = Converted(trip.table);
  ASSERT_NE(TableOf(tables, PLSTR("amor")), "");
  const auto original = FaceOf({{Tag("GSUB"), trip.table}});
  // A font's own morph table can have settings, but it composes only text with marks. 'ccmp' is for all text.
  const auto morphed = FaceOf({{Tag("GSUB"), ""},
                               {Tag("morx"), trip.settings.empty() ? "" : TableOf(tables, PLSTR("amor"))},
                               {Tag("feat"), FeatTable()}});
  if (trip.settings.empty())
    morphed->SetConvertedTables(tables->value<PLData>(PLSTR("amor")), tables->value<PLData>(PLSTR("ltag")));
  std::mt19937 random(1);
  std::vector<std::u16string> texts(600);
  for (std::u16string& text : texts) {
    text = trip.alphabet[random() % 2];  // no mark comes first
    for (size_t i = random() % 12; i > 0; --i) text += trip.alphabet[random() % trip.alphabet.size()];
  }

  std::set<std::vector<std::string>> results;
  const auto compare = [&](const std::vector<Setting>& settings, const char* language) {
    const auto expected = ShapeAll(original, texts, settings, language);
    const auto got = ShapeAll(morphed, texts, settings, language);
    const auto [a, b] = std::ranges::mismatch(expected, got);
    if (a != expected.end()) {
      ADD_FAILURE() << PLEncodeUTF8(texts[size_t(a - expected.begin())]) << ": " << *b << " instead of " << *a
                    << " with " << testing::PrintToString(settings) << " in " << language;
    }
    EXPECT_TRUE(results.insert(expected).second) << testing::PrintToString(settings) << " in " << language;
  };
  results.insert(ShapeAll(FaceOf({{Tag("GSUB"), ""}}), texts, {}, "en"));
  compare({}, "en");
  for (const auto& settings : trip.settings) compare(settings, "en");
  for (const char* language : trip.languages) compare({}, language);
}

TEST(GSUBConversion, KeepsWhatEachKindOfLookupDoes) {
  const RoundTrip trips[] = {
      {"ligatures that overlap, over marks",
       Table({{"liga", {0}}},
             {Ligatures({{"ffi", "A"}, {"ff", "B"}, {"fi", "C"}, {"fl", "D"}}, kIgnoreMarks)}),
       u"fil1"},
      {"a ligature that begins inside a match that fails",
       Table({{"liga", {0}}}, {Ligatures({{"aab", "A"}, {"abcd", "B"}, {"bca", "C"}, {"cc", "D"}})}),
       u"abcd"},
      {"short ligatures that longer ones begin with, and one that hides them",
       Table({{"liga", {0}}},
             {Ligatures({{"abc", "A"}, {"ab", "B"}, {"bc", "C"}, {"bca", "D"}, {"cab", "E"}, {"ccb", "F"}})}),
       u"abc"},
      {"multiple", Table({{"ccmp", {0}}}, {Multiple({{"a", "XYZ"}, {"b", "B"}, {"c", "Qc"}})}), u"abcd"},
      {"right to left",
       Table({{"ccmp", {0}}, {"liga", {1}}, {"calt", {2}}},
             {Multiple({{"a", "XYZ"}}), Ligatures({{"bc", "L"}}), Chain({{{"d"}, {"b"}, {}, 3}}),
              Single("b", "B")},
             {"DFLT", "hebr"}),
       u"\u05D0\u05D1\u05D2\u05D3"},
      {"backtrack, with a gap in the table of substitutes",
       Table({{"calt", {0}}}, {Chain({{{"b"}, {"ac"}, {}, 1}}, kIgnoreMarks), Single("acd", "ACD")}),
       u"abcd1"},
      {"matches that overlap, and see what was replaced",
       Table({{"calt", {0, 2, 4}}},
             {Chain({{{"a"}, {"ab"}, {"a"}, 1}}), Single("ab", "AB"), Chain({{{"b", "A"}, {"c"}, {"cd"}, 3}}),
              Single("c", "C"), Chain({{{}, {"d"}, {"c", "d"}, 5}}), Single("d", "D")}),
       u"abcd"},
      {"a rule that keeps the next one away, and one that passes over glyphs",
       Table({{"calt", {0, 2}}}, {Chain({{{"a"}, {"b"}, {"c"}, -1}, {{}, {"ab"}, {"bc"}, 1}}),
                                  Single("ab", "AB"), Chain({{{"c"}, {"c", "c"}, {}, 3}}), Single("c", "C")}),
       u"abc"},
      {"both sides", Table({{"calt", {0}}}, {Chain({{{"b", "a"}, {"c"}, {"d"}, 1}}), Single("c", "C")}),
       u"abcd"},
      {"lookahead after a longer input",
       Table({{"calt", {0}}}, {Chain({{{}, {"a", "b"}, {"cd"}, 1}}), Single("a", "A")}), u"abcd"},
      {"two rules whose lookups have the same substitutes",
       Table({{"calt", {0}}},
             {Chain({{{"a"}, {"b"}, {}, 1}, {{"c"}, {"d"}, {}, 2}}), Single("b", "X"), Single("d", "X")}),
       u"abcd"},
      {"a match that cannot begin within the one before it",
       Table({{"calt", {0}}}, {Chain({{{}, {"a", "a"}, {}, 1}}), Single("a", "A")}), u"ab"},
      {"ligatures longer than the input of their rule",
       Table({{"calt", {0}}},
             {Chain({{{"c"}, {"a", "ab"}, {}, 1}}), Ligatures({{"aabd", "L"}, {"ab", "M"}})}),
       u"abcd"},
      {"ligatures in context",
       Table({{"calt", {0, 1}}}, {Chain({{{"bcL"}, {"a", "b"}, {}, 2}}), Chain({{{}, {"b", "a"}, {"bd"}, 2}}),
                                  Ligatures({{"ab", "L"}, {"ba", "M"}})}),
       u"abcd"},
      {"a script of any direction, from right to left",
       Table({{"liga", {0}}, {"calt", {1}}},
             {Ligatures({{"ab", "L"}}), Chain({{{"c"}, {"d"}, {}, 2}}), Single("d", "D")}, {"DFLT"}),
       u"\u05D0\u05D1\u05D2\u05D3"},
      {"text from left to right in a font for right to left",
       Table({{"liga", {0}}}, {Ligatures({{"ab", "L"}, {"bc", "M"}})}, {"DFLT", "hebr"}), u"abc"},
      {"Arabic with two lookups for a form, forms that letters share, and ligatures before them",
       Table({{"liga", {0}}, {"init", {1, 2}}, {"medi", {3}}, {"fina", {4, 5}}, {"isol", {6}}},
             {Ligatures({{"IA", "X"}, {"MA", "Y"}}), Single("l", "I"), Single("bl", "JS"), Single("bl", "NM"),
              Single("abl", "AFF"), Single("d", "G"), Single("ad", "PQ")},
             {"arab"}),
       u"\u0628\u0644\u0627\u062F\u0640\u064E"},
      {"Arabic, with a letter that is replaced before it joins",
       Table({{"ccmp", {0}},
              {"init", {1}},
              {"medi", {2}},
              {"fina", {3}},
              {"isol", {4}},
              {"calt", {5}},
              {"rlig", {6}}},
             {Single("b", "c"), Single("cl", "IJ"), Single("cl", "MN"), Single("acdl", "AFDG"),
              Single("c", "S"), Single("J", "K"), Ligatures({{"JA", "X"}, {"NA", "Y"}}, kIgnoreMarks)},
             {"arab"}),
       u"\u0628\u0644\u0627\u062F\u0640\u064E"},
  };
  for (const RoundTrip& trip : trips) Check(trip);
}

TEST(GSUBConversion, KeepsFeaturesAndLanguagesApart) {
  Check({"features",
         Table({{"aalt", {0}},
                {"liga", {1}},
                {"dlig", {1, 2}},
                {"smcp", {3}},
                {"pcap", {4}},
                {"ss01", {0}},
                {"calt", {5}}},
               {Alternates({{"a", "PQR"}, {"b", "S"}}), Ligatures({{"cd", "L"}}), Ligatures({{"dd", "M"}}),
                Single("ac", "AC"), Single("ad", "XY"), Single("e", "E")}),
         u"abcde",
         {{{1, 3}},
          {{1, 4}},
          {{37, 1}},
          {{37, 2}},
          {{17, 1}},
          {{17, 2}},
          {{17, 3}},
          {{35, 2}, {1, 3}},
          {{36, 1}},
          {{1, 3}, {1, 4}, {36, 1}}}});
  Check({"languages that share some of their lookups",
         Table({{"locl", {1}, "AZE "}, {"locl", {0, 1, 2}, "TRK "}, {"liga", {3}}},
               {Single("a", "A"), Single("i", "I"), Single("b", "B"), Ligatures({{"fi", "L"}})}),
         u"fiab",
         {},
         {"tr", "az"}});
}

TEST(GSUBConversion, OpensASecondChainForTheThirtyThirdSetting) {
  std::vector<Feature> features{{"aalt", {0}}, {"liga", {1}}, {"ss20", {2}}};
  const std::string table = Table(
      features, {Alternates({{"a", std::string(32, 'A')}}), Ligatures({{"bc", "L"}}), Single("b", "B")});
  Check({"two chains", table, u"abc", {{{35, 40}}, {{17, 3}}}});
  const MorxTable morph(Converted(table)->value<PLData>(PLSTR("amor")), size_t(FaceOf({})->GetGlyphCount()));
  ASSERT_EQ(morph.Chains().size(), 2u);
  EXPECT_EQ(morph.Chains()[0].subtables.back().subFeatureFlags, 0x80000000u);
  EXPECT_EQ(morph.Chains()[1].defaultFlags, 1u);
}

TEST(GSUBConversion, NamesLanguagesInLtag) {
  const std::vector lookups{Single("a", "A"), Single("i", "I")};
  EXPECT_EQ(TableOf(Converted(Table({{"locl", {0}, "TRK "}, {"locl", {1}, "DEU "}}, lookups)), PLSTR("ltag")),
            BytesOf(TableWriter().u32(1).u32(0).u32(2).u16({20, 3, 23, 3})) + "turdeu");
  EXPECT_EQ(Converted(Table({{"liga", {0}}}, lookups))->value(PLSTR("ltag")), nullptr);
  Check({"languages that share a language system, and codes",
         Table({{"locl", {0}, "SRB "},
                {"locl", {1}, "ZHH "},
                {"locl", {2}, "ZHS "},
                {"locl", {3}, "NOR "},
                {"locl", {4}, "BOS "},
                {"liga", {5}}},
               {Single("a", "A"), Single("a", "B"), Single("a", "C"), Single("a", "D"), Single("a", "E"),
                Ligatures({{"bb", "L"}})}),
         u"ab",
         {},
         {"sr", "zh-HK", "zh-Hans", "nb", "bs"}});
}

TEST(GSUBConversion, LeavesOutWhatVXTHasNoFeatureFor) {
  const Lookup one = Single("a", "A");
  const auto tables =
      Converted(Table({{"locl", {0}}, {"rclt", {0}}, {"vert", {0}}, {"vrt2", {1}}}, {one, one}));
  const MorxTable morph(tables->value<PLData>(PLSTR("amor")), 60);
  ASSERT_EQ(morph.Chains().at(0).subtables.size(), 2u);
  for (const MorxSubtable& subtable : morph.Chains()[0].subtables)
    EXPECT_EQ(subtable.coverage, 0x80000004u) << "vertical only";
}

TEST(GSUBConversion, RefusesWhatAMorphTableCannotDo) {
  const Lookup one = Single("a", "A"), ligature = Ligatures({{"la", "L"}});
  const auto alone = [&](const Lookup& lookup) { return Table({{"liga", {0}}}, {lookup, one, ligature}); };
  const auto arabic = [&](const Lookup& before) {
    return Table({{"ccmp", {0}}, {"init", {1}}, {"medi", {1}}, {"fina", {1}}}, {before, one}, {"arab"});
  };
  ASSERT_EQ(Converted(alone(one))->count(), 1);
  ASSERT_EQ(Converted(arabic(one))->count(), 1);
  const std::pair<const char*, std::string> cases[] = {
      {"version 2", std::string("\0\2", 2) + alone(one).substr(2)},
      {"a script with an engine", Table({{"liga", {0}}}, {one}, {"deva", "latn"})},
      {"both directions", Table({{"liga", {0}}}, {one}, {"arab", "latn"})},
      {"a required feature", Table({{"liga", {0}}}, {one}, {"latn"}, 0)},
      {"rvrn", Table({{"rvrn", {}}}, {one})},
      {"a feature of an engine", Table({{"abvs", {0}}}, {one})},
      {"no such lookup", Table({{"liga", {1}}}, {one})},
      {"a language with other ligatures", Table({{"liga", {0}}, {"liga", {0, 1}, "TRK "}}, {one, one})},
      {"a lookup of a language and a feature", Table({{"liga", {0}}, {"locl", {0}, "TRK "}}, {one})},
      {"two subtables", alone({1, {one.subtables[0], one.subtables[0]}})},
      {"type 5", alone({5, one.subtables})},
      {"chaining format 2", alone({6, one.subtables})},
      {"a ligature between contexts", alone(Chain({{{"b"}, {"l", "a"}, {"b"}, 2}}))},
      {"rules of different lengths", alone(Chain({{{"b"}, {"a"}, {}, 1}, {{"b"}, {"a"}, {"c"}, 1}}))},
      {"two glyphs that wait at once", alone(Chain({{{"aA"}, {"a"}, {"a", "a"}, 1}}))},
      {"a context that is a component too", alone(Chain({{{"b", "a"}, {"l", "a"}, {}, 2}}))},
      {"a component that the font lacks", alone(Ligatures({{"a.", "L"}}))},
      {"32 insertions", alone(Multiple({{"a", std::string(33, 'B')}}))},
      {"an inserted glyph that would be replaced", alone(Multiple({{"a", "ab"}}))},
      {"no medial forms", Table({{"init", {0}}, {"fina", {0}}}, {one}, {"arab"})},
      {"joining outside Arabic", Table({{"init", {0}}, {"medi", {0}}, {"fina", {0}}}, {one})},
      {"lam-alef before joining", arabic(ligature)},
      {"a letter taken apart before joining", arabic(Multiple({{"b", "XY"}}))},
  };
  for (const auto& [why, table] : cases) EXPECT_EQ(Converted(table)->count(), 0) << why;
  const auto joinsAtZWNJ = FontOf(FaceOf({{Tag("GSUB"), arabic(one)}}, U"\u200C"), 10);
  EXPECT_EQ(PLAdopt(QLFontCopyConvertedTables(joinsAtZWNJ))->count(), 0);
}

TEST(GSUBConversion, GivesUpOnACoverageThatNamesAllGlyphsAgainAndAgain) {
  TableWriter coverage = TableWriter().u16({2, 10'000});
  for (int i = 0; i < 10'000; ++i) coverage.u16({0, 0xFFFF, 0});
  const Lookup lookup{1, {TableWriter().u16({1}).offset16(coverage).u16({1})}};
  EXPECT_EQ(Converted(Table({{"liga", {0}}}, {lookup}))->count(), 0);
}

TEST(GSUBConversion, WritesSoundTablesFromDamagedOnes) {
  const std::string table =
      Table({{"ccmp", {0}},
             {"init", {1}},
             {"medi", {1}},
             {"fina", {1}},
             {"liga", {2, 3, 4}},
             {"aalt", {5}},
             {"locl", {6}, "URD "}},
            {Multiple({{"x", "XY"}}), Single("bl", "BL"),
             Ligatures({{"ffi", "A"}, {"ff", "B"}}, kIgnoreMarks), Chain({{{"b"}, {"l"}, {"cd"}, 1}}),
             Chain({{{"b"}, {"f", "f"}, {}, 2}}), Alternates({{"a", "PQR"}}), Single("a", "A")},
            {"arab"});
  const auto face = FaceOf({});
  const auto bytes = std::as_bytes(std::span(table));
  const morx::Messages messages;
  std::mt19937 random(2);
  int converted = 0;
  for (int i = 0; i < 3000; ++i) {
    TPLRef<PLData> ltag;
    const auto damaged = PLMake<PLData>(Damaged({bytes.begin(), bytes.end()}, random));
    const auto data = CopyConvertedMorxFromGSUB(*face, damaged, &ltag);
    if (!data) continue;
    ++converted;
    const auto morphed = PLMake<TBaseFont>(*face);
    morphed->SetConvertedTables(data, ltag);
    LineOf(u"xffiffdblc\u0628\u0644\u0627", InFont(FontOf(morphed, 10)));
  }
  EXPECT_GT(converted, 300);
  EXPECT_LT(converted, 2700);
  EXPECT_EQ(messages.size(), 0u) << messages.front();
}

}  // namespace
