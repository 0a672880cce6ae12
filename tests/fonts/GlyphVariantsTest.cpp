/*
 * Checks where the variants of a glyph are found: in the groups of a 'Zapf' table and in the
 * alternates of 'GSUB' features. The tables are written word by word, well formed, cut off or
 * built to repeat the same data very often. ZapfTable is tested on bare data first, then through a
 * font, where the glyph itself must be left out of its own variants.
 */
#include <gmock/gmock.h>
#include <quillet/QLFont.h>

#include "fonts/GlyphSubstitutes.h"
#include "fonts/GlyphVariants.h"
#include "fonts/TFont.h"
#include "support/Fonts.h"
#include "support/SfntFile.h"
#include "support/TableWriter.h"

namespace {

using Glyphs = std::vector<uint16_t>;

// Stands in an offset's place where a glyph has no info or no group.
constexpr uint32_t kNone = 0xFFFFFFFF;
// The first two are flags in the top bits of a group's count, which leaves 14 bits for the number
// itself. The third belongs to the word in front of a named list.
constexpr int kNamed = 0x8000, kOffsets = 0x4000, kPadded = 0x8000;

// A table for four glyphs: the first has the group that is given.
TPLRef<PLData> Zapf(const TableWriter& group) {
  // The header is 24 bytes long: two words, the offset of the groups and four offsets of infos.
  // Two infos of 10 bytes follow, so the groups start at 24 + 20 = 44.
  constexpr uint32_t kInfos = 24, kInfoLength = 10, kGroups = kInfos + 2 * kInfoLength;
  TableWriter table;
  // Glyphs 0 and 1 have infos and glyphs 2 and 3 have none. The info of glyph 1 names no group, so
  // both ways of having no variants are covered.
  table.u16({1, 0}).u32(kGroups).u32(kInfos).u32(kInfos + kInfoLength).u32(kNone).u32(kNone);
  table.u32(0).u16({0, 0, 0}).u32(kNone).u16({0, 0, 0});
  std::vector<std::byte> bytes = table.bytes(), tail = group.bytes();
  bytes.insert(bytes.end(), tail.begin(), tail.end());
  return PLMake<PLData>(std::move(bytes));
}

TEST(ZapfTable, GivesTheGlyphsOfAGroup) {
  struct Case {
    TableWriter group;
    Glyphs glyphs;
    const char* why;
  };
  // A group has a count, a word of flags and then lists, each led by its length. Named lists have
  // flags and a name before the length, and a padded one fills up to four bytes: 0xAAAA is
  // skipped. Offsets count from the start of the group, so 16 is just behind three of them. A list
  // that is cut off keeps those before it, but an offset outside the table discards the whole
  // group.
  const Case cases[] = {
      {TableWriter().u16({2, 0, 2, 0, 5, 1, 7}), {0, 5, 7}, "lists of glyphs"},
      {TableWriter().u16({1, 0, 3, 5, 0xFFFF, 7}), {5, 7}, "with a gap"},
      {TableWriter().u16({kNamed | 2, kPadded, 300, 2, 5, 6, 0, 301, 1, 7}),
       {5, 6, 7},
       "with names, aligned"},
      {TableWriter().u16({kNamed | 2, kPadded, 300, 1, 5, 0xAAAA, 0, 301, 1, 7}), {5, 7}, "padded"},
      {TableWriter().u16({kOffsets | 3, 0}).u32(16).u32(kNone).u32(24).u16({1, 0, 1, 5, 1, 0, 1, 7}),
       {5, 7},
       "of groups"},
      {TableWriter().u16({2, 0, 1, 5, 9, 7}), {5}, "the second list is cut off"},
      {TableWriter().u16({kOffsets | 2, 0}).u32(12).u32(0x7FFFFFF0).u16({1, 0, 1, 5}), {}, "a group outside"},
      {TableWriter(), {}, "no group at all"},
  };
  for (const Case& c : cases) {
    const ZapfTable table(Zapf(c.group), 4);
    EXPECT_EQ(table.VariantsForGlyph(0), c.glyphs) << c.why;
    EXPECT_EQ(table.VariantsForGlyph(1), Glyphs()) << c.why;
    EXPECT_EQ(table.VariantsForGlyph(2), Glyphs()) << c.why;
    EXPECT_EQ(table.VariantsForGlyph(3), Glyphs()) << c.why;
  }
}

TEST(ZapfTable, ReadsOnlyWhatIsThere) {
  const auto group = TableWriter().u16({1, 0, 1, 5});
  EXPECT_EQ(ZapfTable(Zapf(group), 4).VariantsForGlyph(0), Glyphs{5});
  // Offsets for 30 glyphs would need 120 bytes after the first 8, more than the table has, so even
  // glyph 0 gets nothing.
  EXPECT_EQ(ZapfTable(Zapf(group), 30).VariantsForGlyph(0), Glyphs()) << "the font has more glyphs";
  EXPECT_EQ(ZapfTable(nullptr, 4).VariantsForGlyph(0), Glyphs());

  // Thousands of groups that are all the same long one.
  constexpr int kGroups = 16383, kGlyphs = 30000;
  TableWriter overlapping;
  overlapping.u16({kOffsets | kGroups, 0});
  // Each offset leads to the same group right behind the offsets.
  for (int i = 0; i < kGroups; ++i) overlapping.u32(4 + 4 * kGroups);
  overlapping.u16({1, 0, kGlyphs});
  for (int i = 0; i < kGlyphs; ++i) overlapping.u16({i});
  // Following each offset would collect 16383 * 30000, or over 491 million glyphs. The bound shows
  // that the reader gives up after less than three lists.
  EXPECT_LT(ZapfTable(Zapf(overlapping), 4).VariantsForGlyph(0).size(), 3 * kGlyphs);
}

TEST(ZapfTable, FindsGroupsThroughALookupTable) {
  constexpr int kInfo = 18, kGroup = 28;
  TableWriter table;
  // Version 2 has a lookup table in place of the offsets. Its format 8 starts at glyph 4 with one
  // value, the offset of the info from the start of the table; the 0 fills up to byte 18.
  table.u16({2, 0}).u32(kGroup).u16({8, 4, 1, kInfo, 0});  // glyph 4 only
  table.u32(0).u16({0, 0, 0}).u16({1, 0, 1, 5});
  const ZapfTable zapf(PLMake<PLData>(table.bytes()), 10);
  EXPECT_EQ(zapf.VariantsForGlyph(4), Glyphs{5});
  EXPECT_EQ(zapf.VariantsForGlyph(5), Glyphs());
}

TEST(GlyphVariants, LeaveOutTheGlyphItself) {
  const auto table = Zapf(TableWriter().u16({1, 0, 3, 0, 1, 2}));
  const std::string bytes(reinterpret_cast<const char*>(table->bytes().data()), table->bytes().size());
  const auto data = PLMake<PLData>(FontWithTables("Identified.otf", {{Tag("Zapf"), bytes}}));
  const auto graphicsFont = DRFontCreateFontsFromData(data).at(0);
  const auto descriptor = TPLBase_NEW<QLFontDescriptor>(graphicsFont.get(), TDescriptor::in_memory_t());
  const auto font = TPLBase_NEW<QLFont>(descriptor.get(), 12, nullptr, nullptr);
  const auto variants = PLAdopt(QLFontCopyVariantsOfGlyph(font, 0));
  EXPECT_EQ(variants->count(), 2);
  for (int variant : {1, 2}) {
    // The dictionary has the glyphs as keys and arrays of features as values. These variants come
    // from the group and not from a feature, so the arrays are present but empty.
    const auto* features = variants->value<PLArray>(PLNumber::Make(variant));
    EXPECT_TRUE(features && features->count() == 0) << variant;
  }
  // A null font gives an empty dictionary, not null.
  EXPECT_EQ(PLAdopt(QLFontCopyVariantsOfGlyph(nullptr, 0))->count(), 0);
}

TEST(GlyphVariants, AreVisitedOnceForAFeatureAndNotWithoutEnd) {
  constexpr int kAlternates = 20000;
  TableWriter alternates;
  // The alternates are all glyph 1 itself, which makes it a matter of counting visits and not of
  // different glyphs.
  alternates.u16({kAlternates});
  for (int i = 0; i < kAlternates; ++i) alternates.u16({1});
  for (const int featureCount : {2, 500}) {
    // Every feature lists the same lookup three times, which is one for alternates of glyph 1.
    const auto feature = TableWriter().u16({0, 3, 0, 0, 0});
    TableWriter features;
    features.u16({featureCount});
    // The records have six bytes each, a tag and an offset, and all lead to the single feature
    // behind them: at byte 14 for two features, at 3002 for 500.
    const int offset = 2 + 6 * featureCount;
    for (int i = 0; i < featureCount; ++i) features.u32(Tag("a000") + uint32_t(i)).u16({offset});
    const auto subtable =
        TableWriter().u16({1}).offset16(TableWriter().u16({1, 1, 1})).u16({1}).offset16(alternates);
    const auto lookups = TableWriter().u16({1}).offset16(TableWriter().u16({3, 0, 1}).offset16(subtable));
    const std::string featureList = BytesOf(features) + BytesOf(feature);
    const std::string table =
        U16({1, 0, 0, 10, int(10 + featureList.size())}) + featureList + BytesOf(lookups);
    const auto font = FontOf(FixtureFace("Plain.ttf", {{Tag("GSUB"), table}}), 12);
    int visits = 0;
    AddVariantsOfGlyph(font->object, 1, [&](uint16_t, const PLObject*) { ++visits; });
    if (featureCount == 2) {
      // Once for each of the two features, though each names the lookup three times; otherwise
      // there would be 120000 visits.
      EXPECT_EQ(visits, 2 * kAlternates);
    } else {
      // 500 features would make ten million visits, so the work must be cut short before 400000.
      EXPECT_LT(visits, 20 * kAlternates);
    }
  }
}

}  // namespace
