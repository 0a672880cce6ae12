/*
 * Tests what a face answers from its font tables. FaceWithTables lays a map of tags to bytes over
 * a fixture font, and the tests then ask the resulting face for a table, or for something worked
 * out from its tables: the format, cursive attachment, optical bounds, the merging of glyphs.
 * Short readable text stands in where only the identity of a table counts, and packed bytes where
 * a table is parsed. Invalidating a table or setting converted ones changes the face, so the
 * expectations after such a step depend on its place in the test.
 */
#include <gmock/gmock.h>

#include "faces/FontAttributes.h"
#include "faces/ParsedTables.h"
#include "support/Faces.h"

namespace {

using Tables = std::map<uint32_t, std::string>;

TPLRef<PLData> Data(std::string_view text) { return PLData::Copy(std::as_bytes(std::span(text))); }
// A null table reads as "none", so a lookup that fails shows up as a plain mismatch of strings
// instead of a crash.
std::string Text(const PLData* data) {
  return data ? std::string(reinterpret_cast<const char*>(data->bytes().data()), data->bytes().size())
              : "none";
}

TEST(FontTables, AreThoseOfTheFileUntilTheyProveInvalid) {
  const auto face = FaceWithTables({{Tag("GSUB"), "substitutions"}, {Tag("opbd"), "bounds"}});
  EXPECT_EQ(Text(face->CopyTable(Tag("opbd"))), "bounds");
  EXPECT_EQ(Text(face->GetCommonTable(Tag("GSUB"))), "substitutions");
  EXPECT_TRUE(face->HasTable(Tag("GSUB")));
  EXPECT_FALSE(face->HasTable(Tag("GPOS")));
  EXPECT_EQ(face->GetCommonTable(Tag("GPOS")), nullptr);
  EXPECT_EQ(face->CopyTable(0), nullptr);

  // The count has to be taken before the tables are invalidated. Two tags are then struck out but
  // only GSUB goes, since cmap is kept, hence the count - 1 below.
  const PLIndex count = face->CopyAvailableTables()->count();
  face->InvalidateTable(Tag("GSUB"));
  face->InvalidateTable(Tag("cmap"));
  EXPECT_FALSE(face->HasTable(Tag("GSUB")));
  EXPECT_EQ(face->CopyTable(Tag("GSUB")), nullptr);
  EXPECT_TRUE(face->CopyTable(Tag("cmap"))) << "no face can do without it";
  EXPECT_EQ(face->CopyAvailableTables()->count(), count - 1);
}

TEST(FontTables, GiveConvertedOnesByNamesOfTheirOwn) {
  const auto own = FaceWithTables({{Tag("morx"), "own"}});
  uint32_t realTag = 0;
  // The bytes of the face's own morx serve a request for amor as well, and realTag tells the
  // caller under which tag they were found.
  EXPECT_EQ(Text(own->GetCommonTable(Tag("amor"), &realTag)), "own");
  EXPECT_EQ(realTag, Tag("morx"));
  EXPECT_EQ(Text(own->GetCommonTable(Tag("morx"))), "own");

  const auto face = FaceWithTables({});
  EXPECT_EQ(face->GetCommonTable(Tag("morx")), nullptr);
  face->SetConvertedTables(Data("converted"), Data("languages"));
  // The first pair of converted tables wins. A second call changes nothing, so pointers handed out
  // after the first stay good for their content.
  face->SetConvertedTables(Data("too late"), nullptr);
  EXPECT_EQ(Text(face->GetCommonTable(Tag("amor"))), "converted");
  EXPECT_EQ(Text(face->GetCommonTable(Tag("alta"))), "languages");
  // Converted tables answer only to amor and alta, and only through GetCommonTable. Asking for
  // morx, or using CopyTable, still tells what the file itself has.
  EXPECT_EQ(face->GetCommonTable(Tag("morx")), nullptr);
  EXPECT_EQ(face->CopyTable(Tag("amor")), nullptr);
  EXPECT_EQ(face->GetCommonTable(Tag("aker")), nullptr);
  EXPECT_TRUE(PLIsTrue(face->CopyAttribute(kIDMorxConversionResult)));
}

TEST(FontTables, TellTheFormat) {
  struct Case {
    const char* fixture;
    Tables changes;
    int format;
    const char* why;
  };
  // The added DSIG and GPOS are a single "x", which cannot be parsed, so the format has to follow
  // from which tables there are and not from what they say.
  const Case cases[] = {
      {"Plain.ttf", {}, 3, "TrueType outlines"},
      {"Plain.ttf", {{Tag("DSIG"), "x"}}, 2, "a signature makes it OpenType"},
      {"Upright.otf", {}, 4, "PostScript outlines"},
      {"Upright.otf", {{Tag("GPOS"), "x"}}, 1, "layout tables make it OpenType"},
      {"Plain.ttf",
       {{Tag("glyf"), ""}, {Tag("loca"), ""}, {Tag("bdat"), "x"}, {Tag("bloc"), "x"}},
       5,
       "bitmaps"},
  };
  for (const Case& test : cases) {
    const auto face = FaceWithTables(test.changes, test.fixture);
    ASSERT_TRUE(face) << test.why;
    EXPECT_EQ(face->GetFormat(), test.format) << test.why;
  }
}

// A table whose feature list has one feature.
std::string TableWithFeature(const char* tag) {
  // Both lengths are spelled out because a string made from a bare literal would end at its first
  // zero byte. The escape \12 is octal for 10, the position of the count \0\1; the tag follows at
  // 12 and the whole is 18 bytes long.
  return std::string(
             "\0\1\0\0"
             "\0\0"
             "\0\12"
             "\0\0"
             "\0\1",
             12) +
         tag + std::string("\0\0", 2);
}

TEST(FontTables, TellWhetherLettersJoin) {
  EXPECT_TRUE(FaceWithTables({{Tag("GPOS"), TableWithFeature("curs")}})->HasCursiveAttachment());
  EXPECT_FALSE(FaceWithTables({{Tag("GPOS"), TableWithFeature("kern")}})->HasCursiveAttachment());
  // Fourteen bytes keep the count of one feature but only the "cu" of its tag, so the reader must
  // notice that the record runs past the end.
  EXPECT_FALSE(
      FaceWithTables({{Tag("GPOS"), TableWithFeature("curs").substr(0, 14)}})->HasCursiveAttachment());
  EXPECT_TRUE(FaceWithTables({{Tag("GPOS"), TableWithFeature("lfbd")}})->HasOpticalBoundsInGPOS());
}

TEST(FontTables, TellWhichGlyphsMerge) {
  // Version, one class, its entry at 10, no class definitions.
  const auto mergeTable = [](char entry) {
    // Ten bytes come before the entry, so it lands at position 10, where the table says it is.
    // Cutting the text to 10 bytes, as below, leaves that position pointing just past the end.
    return std::string(
               "\0\0"
               "\0\1"
               "\0\12"
               "\0\0"
               "\0\0",
               10) +
           entry;
  };
  EXPECT_TRUE(GetMergeTable(*FaceWithTables({{Tag("MERG"), mergeTable(1)}})));
  EXPECT_FALSE(GetMergeTable(*FaceWithTables({{Tag("MERG"), mergeTable(0)}}))) << "it merges nothing";
  EXPECT_FALSE(GetMergeTable(*FaceWithTables({{Tag("MERG"), mergeTable(1).substr(0, 10)}})));
  EXPECT_FALSE(GetMergeTable(*FaceWithTables({})));
}

}  // namespace
