// Real tables with random damage are read to their ends. The sanitizers tell of any step outside.
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <random>

#include "shaping/otl/GPOS.h"
#include "shaping/otl/GSUB.h"

using namespace OTL;

namespace {

using Bytes = std::vector<std::byte>;

Bytes ReadTable(const char* file, uint32_t tag) {
  std::ifstream stream(file);
  const std::string content((std::istreambuf_iterator<char>(stream)), {});
  const TableView font(std::as_bytes(std::span(content)));
  for (size_t record = 12; record < 12 + 16 * size_t(font.u16(4)); record += 16) {
    if (font.u32(record) != tag) continue;
    const auto table = font.part(font.u32(record + 8), font.u32(record + 12)).bytes();
    return {table.begin(), table.end()};
  }
  return {};
}

// Answers how many lookups there were, so that a test knows that it read something.
template <class Layout>
size_t ReadEverything(const Bytes& table, const GDEF& gdef) {
  const int16_t coordinates[] = {0x2000, -0x1000};
  const auto substitutions = FeatureTableSubstitutionsForFont(TableView(table), coordinates);
  const Layout layout({.isVertical = true, .substitutions = &substitutions}, TableView(table), gdef,
                      Tag("arab"), Tag("URD "));
  IgnoreScriptAnalysis(TableView(table));
  IterateScriptTables(TableView(table), [&](uint32_t, const ScriptTable& script, bool&) {
    return IterateLangSysTables(script, [&](uint32_t, const LangSysTable& langSys, bool&) {
      return IterateFeatureTables(TableView(table), langSys,
                                  [](uint32_t, const FeatureTable&, bool&) { return true; });
    });
  });
  const FeatureList tags = layout.GetFeatures();
  layout.GetLookups(FeatureBuffer(tags.begin(), tags.end()), true);
  FeatureParamsForTag<CharacterVariantFeatureParams>(TableView(table), Tag("cv01"));

  size_t count = 0;
  for (; const LookupTable lookup = layout.LookupAt(count); ++count) {
    const Lookup parsed(layout, lookup);
    parsed.Ignored(gdef);
    for (const Lookup::Subtable& subtable : parsed.Subtables())
      subtable.coverage.Search(uint16_t(count * 97));
  }
  return count;
}

}  // namespace

TEST(DamagedLayout, IsReadWithoutAStepOutside) {
  const char* font = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
  const Bytes gsub = ReadTable(font, Tag("GSUB")), gpos = ReadTable(font, Tag("GPOS")),
              gdef = ReadTable(font, Tag("GDEF"));
  ASSERT_GT(ReadEverything<GSUB>(gsub, GDEF(TableView(gdef))), 10u);
  ASSERT_GT(ReadEverything<GPOS>(gpos, GDEF(TableView(gdef))), 5u);

  std::mt19937 random(1);
  const auto damage = [&](Bytes table) {
    for (int i = 0; i < 8; ++i)
      table[random() % std::min<size_t>(table.size(), i % 2 ? 400 : table.size())] = std::byte(random());
    // A copy, so that no memory follows the table.
    return Bytes(table.begin(), table.end() - (random() % 4 ? 0 : long(random() % table.size())));
  };
  for (int round = 0; round < 500; ++round) {
    const Bytes definitions = damage(gdef);
    const GDEF damaged{TableView(definitions)};
    ReadEverything<GSUB>(damage(gsub), damaged);
    ReadEverything<GPOS>(damage(gpos), damaged);
  }
}
