// Coverage, class and glyph definition tables, and the quick sets made from them.
#include <gmock/gmock.h>

#include "faces/tables/GDEF.h"
#include "faces/tables/MergeTable.h"
#include "support/TableWriter.h"

using namespace OTL;
using testing::ElementsAre;

namespace {

// Writes a coverage table of format 1, a plain list of glyphs. The count is taken from the list,
// so it cannot disagree with it; tests that need a wrong count write the table by hand.
TableWriter GlyphCoverage(std::initializer_list<int> glyphs) {
  return TableWriter().u16({1, int(glyphs.size())}).u16(glyphs);
}

}  // namespace

TEST(Coverage, GivesTheIndexOfAGlyphHoweverItIsStored) {
  struct Case {
    TableWriter table;
    const char* why;
  };
  // All four tables begin with the glyphs 10, 20, 21 and 30, so one list of expectations serves
  // them all. Long and short tables are both there because a search may take another way through
  // each, and the answers must not differ.
  const Case cases[] = {
      {GlyphCoverage({10, 20, 21, 30}), "few glyphs"},
      {GlyphCoverage({10, 20, 21, 30, 40, 41, 50}), "many glyphs"},
      {TableWriter().u16({2, 3, 10, 10, 0, 20, 21, 1, 30, 30, 3}), "few ranges"},
      {TableWriter()
           .u16({2, 9, 10, 10, 0, 20, 21, 1, 30, 30, 3})
           .u16({40, 40, 4, 41, 41, 5, 50, 50, 6})
           .u16({60, 60, 7, 70, 70, 8, 80, 80, 9}),
       "many ranges"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.why);
    const auto bytes = c.table.bytes();
    const Coverage coverage{TableView(bytes)};
    // Search counts from 1 and keeps 0 for a glyph that is not covered. In the range 20 to 21,
    // which starts at index 1, glyph 21 gives 1 + (21 - 20) + 1 = 3.
    const std::pair<int, uint32_t> expected[] = {{0, 0},  {10, 1}, {11, 0}, {20, 2},
                                                 {21, 3}, {22, 0}, {30, 4}, {0xFFFF, 0}};
    for (const auto& [glyph, index] : expected) EXPECT_EQ(coverage.Search(uint16_t(glyph)), index) << glyph;
    EXPECT_TRUE(coverage.Filters().MayHave(21));
    // A filter may say yes to a glyph that is not in the table, since many glyphs share a bit, but
    // it must not say no to one that is. That 11 is refused holds for these glyphs and these
    // hashes; other values could collide.
    EXPECT_FALSE(coverage.Filters().MayHave(11));
  }
}

TEST(Coverage, ReadsWhatIsLeftOfADamagedTable) {
  auto bytes = TableWriter().u16({1, 10, 7, 5, 9}).bytes();  // says 10 glyphs, has 3
  const Coverage cut{TableView(bytes)};
  EXPECT_EQ(cut.RecordCount(), 3u);
  // The glyphs are not in rising order either; 5 stands in second place and so gives 2.
  EXPECT_EQ(cut.Search(5), 2u);

  bytes = TableWriter().u16({2, 2, 20, 10, 0, 30, 31, 0}).bytes();  // the first range ends before it begins
  const Coverage turned{TableView(bytes)};
  // Glyph 15 lies between the swapped ends 20 and 10 and must not count as covered, nor leave bits
  // in the filters. The range after it still works: 31 gives 0 + (31 - 30) + 1 = 2.
  EXPECT_EQ(turned.Search(15), 0u);
  EXPECT_EQ(turned.Search(31), 2u);
  EXPECT_FALSE(turned.Filters().MayHave(15));

  bytes = TableWriter().u16({3, 1, 5}).bytes();
  // Coverage tables have the formats 1 and 2, so for format 3 Iterate gives false, although the
  // callback itself only returns true.
  EXPECT_FALSE(Coverage{TableView(bytes)}.Iterate([](int, int, int) { return true; }));
}

TEST(GlyphFilters, RangesSetTheBitsOfEachGlyph) {
  GlyphFilters range, single;
  // The range ends at the largest 16-bit glyph, where a 16-bit counter would wrap to 0 and never
  // get past the end. The loop below counts in int for the same need.
  range.AddRange(65530, 65535);
  for (int glyph = 65530; glyph <= 65535; ++glyph) single.Add(uint16_t(glyph));
  EXPECT_EQ(range, single);
  // Bits 55 and 14, by the two hashes.
  GlyphFilters one;
  one.Add(0x9E37);
  // Pins the hashes themselves. Comparing two filters made by the same functions, as above, would
  // not notice if the hashes changed.
  EXPECT_EQ(one, GlyphFilters({uint64_t(1) << 55, uint64_t(1) << 14}));
}

TEST(GlyphBits, RangesFillWordsAndStopAtTheEnd) {
  std::array<uint64_t, 3> bits{};
  // Three words hold glyphs 0 to 191. The first range takes the last two bits of word 0, all of
  // word 1 and two bits of word 2: 2 + 64 + 2 = 68 glyphs. Of the second only 190 and 191 fit.
  AddGlyphs(bits, 62, 129);
  AddGlyphs(bits, 190, 70000);
  std::vector<int> glyphs;
  ForEachGlyph(bits, [&](int glyph) { glyphs.push_back(glyph); });
  // Must stop the test when it fails, because glyphs[67] below would otherwise read outside the
  // vector.
  ASSERT_EQ(glyphs.size(), 68u + 2);
  EXPECT_EQ(glyphs.front(), 62);
  EXPECT_EQ(glyphs[67], 129);
  EXPECT_EQ(glyphs.back(), 191);
  EXPECT_FALSE(HasGlyph(bits, 192));
}

TEST(ClassDefTable, ClassesComeFromBothFormats) {
  // The same classes twice: format 1 starts at glyph 10 and lists 1, 0, 2, while format 2 has a
  // range for 10 and one for 12. Glyph 11 is of class 0 in both, once written out and once left
  // out.
  const auto list = TableWriter().u16({1, 10, 3, 1, 0, 2}).bytes();
  const auto ranges = TableWriter().u16({2, 2, 10, 10, 1, 12, 12, 2}).bytes();
  for (const auto& bytes : {list, ranges}) {
    const ClassDefTable classes{TableView(bytes)};
    const int expected[][2] = {{9, 0}, {10, 1}, {11, 0}, {12, 2}, {13, 0}, {0, 0}, {0xFFFF, 0}};
    for (const auto& [glyph, value] : expected) EXPECT_EQ(classes.ClassOf(uint16_t(glyph)), value) << glyph;
  }
  auto cut = list;
  // Half of the last class is missing now, and the whole table is refused, unlike a coverage
  // table, which gives what is left of it.
  cut.pop_back();
  EXPECT_FALSE(ClassDefTable(TableView(cut)));
}

namespace {

// Glyphs 1 to 3 are a base, a ligature and a component; 10 to 13 are marks, of which 10 and 11 attach
// above (class 1), 12 and 13 below (class 2). Mark set 0 has 10 and 12.
std::vector<std::byte> MakeGDEF(int minorVersion) {
  TableWriter table;
  table.u16({1, minorVersion});
  table.offset16(TableWriter().u16(
      {2, 4, 1, 1, kBaseGlyph, 2, 2, kLigatureGlyph, 3, 3, kComponentGlyph, 10, 13, kMarkGlyph}));
  // These zeros fill the places of the attachment and caret lists, which this table does without.
  // The fields must be written in the order of the header.
  table.u16({0, 0});
  table.offset16(TableWriter().u16({2, 2, 10, 11, 1, 12, 13, 2}));
  if (minorVersion >= 2) table.offset16(TableWriter().u16({1, 1}).offset32(GlyphCoverage({10, 12})));
  return table.bytes();
}

std::vector<int> Ignored(const std::vector<std::byte>& gdef, int flag, int markSet = 0) {
  // The mark set follows right after the count of subtables, which is 0. It is written for each
  // lookup, but matters only when the flag asks for a set.
  const auto lookup = TableWriter().u16({1, flag, 0, markSet}).bytes();
  std::vector<int> glyphs;
  GDEF(TableView(gdef)).IterateGlyphsIgnoredByLookupTable(LookupTable(TableView(lookup)), [&](int g) {
    glyphs.push_back(g);
  });
  return glyphs;
}

}  // namespace

TEST(GDEF, LookupsPassOverTheGlyphsOfTheirFlags) {
  struct Case {
    int flag;
    std::vector<int> glyphs;
    const char* why;
  };
  // The high byte of a flag names the attachment class to keep: 0x0100 keeps class 1, so the marks
  // 12 and 13 are passed over. Mark set 0 keeps 10 and 12, which leaves 11 and 13.
  const Case cases[] = {
      {kRightToLeft, {}, "no glyph has to do with it"},
      {kIgnoreBaseGlyphs | kIgnoreLigatures, {1, 2}, "by class"},
      {kIgnoreMarks, {10, 11, 12, 13}, "all marks"},
      {0x0100, {12, 13}, "marks of another attachment class"},
      {kUseMarkFilteringSet, {11, 13}, "marks outside the set"},
      {kUseMarkFilteringSet | 0x0100, {11, 13}, "the set goes before the attachment class"},
      {kUseMarkFilteringSet | kIgnoreMarks, {10, 11, 12, 13}, "no set is read"},
  };
  const auto gdef = MakeGDEF(2);
  for (const Case& c : cases) EXPECT_EQ(Ignored(gdef, c.flag), c.glyphs) << c.why;
  EXPECT_THAT(Ignored(gdef, kUseMarkFilteringSet, 1), ElementsAre(10, 11, 12, 13))
      << "a set that is missing covers nothing";
  EXPECT_THAT(Ignored(MakeGDEF(0), kUseMarkFilteringSet), ElementsAre()) << "version 1.0 has no sets";
}

TEST(GDEF, IsInvalidWhenItsHeaderIsCut) {
  // Four bytes of version and four 16-bit offsets make 12; version 1.2 adds a 16-bit offset for
  // 14, and 1.3 a 32-bit one for 18. One byte less must make the table invalid.
  const int sizes[][2] = {{0, 12}, {2, 14}, {3, 18}};
  for (const auto& [minorVersion, size] : sizes) {
    std::vector<std::byte> header = TableWriter().u16({1, minorVersion}).bytes();
    header.resize(size_t(size));
    EXPECT_TRUE(GDEF(TableView(header))) << minorVersion;
    header.pop_back();
    EXPECT_FALSE(GDEF(TableView(header))) << minorVersion;
  }
}

TEST(MergeTable, TellsHowNeighboursOfTwoClassesArePainted) {
  // A glyph of class 0 merges with a following one of class 1.
  const auto makeTable = [](int classCount) {
    const auto classes = TableWriter().u16({2, 1, 20, 29, 1});
    // Entries are bytes in rows by the first class, so with two classes the entry for (0, 1) is
    // byte 1, the 3 of 0x0003. Twenty classes would need 400 bytes, far more than are written.
    return TableWriter()
        .u16({0, classCount})
        .offset16(TableWriter().u16({0x0003, 0x0000}))
        .u16({1, 10})
        .offset16(classes);
  };
  const MergeTable table(PLMake<PLData>(makeTable(2).bytes()));
  EXPECT_EQ(table.MergeClassForGlyph(25), 1);
  EXPECT_EQ(table.MergeClassForGlyph(30), 0);
  EXPECT_EQ(table.MergeEntry(0, 1), 3);
  EXPECT_EQ(table.MergeEntry(1, 0), 0);
  // With two classes there is no class 2; asking for it gives 0, which means no merging, and must
  // not read past the entries.
  EXPECT_EQ(table.MergeEntry(2, 0), 0);
  EXPECT_FALSE(MergeTable(PLMake<PLData>(makeTable(20).bytes()))) << "more classes than the table holds";
  EXPECT_FALSE(MergeTable(nullptr));
}
