/*
 * Opens damaged, cut and inflated font files and expects a sane answer or a refusal, then checks
 * how open files are shared between fonts and threads. Question is the common probe: it runs one
 * font through many readers and adds up the answers. The damage test throws that sum away, since
 * only getting through matters there, while the thread test compares it with a sum taken
 * beforehand. Damage comes from a fixed seed, so a failing case can be repeated.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/facereader/FRNameTable.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/DRPath.h"
#include "support/Bytes.h"
#include "support/DamagedFonts.h"
#include "support/SfntFile.h"
#include "support/TableWriter.h"

namespace {

// CutFilesAreRefused tells the formats apart by the .bdf ending: a further fixture without tables
// needs that ending or a change there.
constexpr const char* kFixtures[] = {"Plain.ttf",    "Upright.otf", "Variants.ttf",   "Formats.ttf",
                                     "Variable.ttf", "Unnamed.ttf", "Collection.ttc", "Pixels.bdf"};

// A file that can't be opened gives an empty vector and no error of its own.
std::vector<std::byte> BytesOf(const std::string& name) {
  std::ifstream file(TEST_FONTS "/" + name, std::ios::binary);
  const std::vector<char> bytes(std::istreambuf_iterator<char>(file), {});
  const auto* first = reinterpret_cast<const std::byte*>(bytes.data());
  return {first, first + bytes.size()};
}

// Asks a font for all that it can be asked, and returns something of every answer.
double Question(const DRFont* font) {
  const FRFont* parser = font->parserFont;
  double sum = FRFontGetFormat(parser) + FRFontIsNamedInstance(parser);
  for (const uint32_t tag : DRFontCopyTableTags(font))
    sum += double(DRFontCopyTableForTag(font, tag) != nullptr);
  const FRNameTable names(parser);
  sum += double(names.locales()->count());
  // Names may be absent after damage, so a null one adds 0.
  for (uint16_t id = 0; id < 30; ++id) sum += names.name(id) ? double(names.name(id)->length()) : 0;
  sum += DRFontCopyFullName(font) != nullptr;

  // The x is followed by a variation selector, then come a surrogate pair (U+1F600), another
  // selector and a high surrogate with no partner. std::size counts the closing zero as well, so
  // ten units are mapped and the lone surrogate is followed by 0 and not by the end of the buffer.
  const char16_t text[] = u"AB x\xFE00\xD83D\xDE00\xFE0F\xDB40";
  uint16_t mapped[std::size(text)];
  sum += double(FRFontGetGlyphsForCharacters(parser, text, mapped, std::size(text)));
  sum += double(DRFontCopyCharacterSet(font)->count());
  // DRFontGetUnicharsForGlyph is given this buffer without its length, so it has to hold the most
  // that the font says it may write.
  std::vector<char16_t> units(size_t(DRFontGetMaxUnichars(font)) + 1);

  sum += DRFontGetFontBBox(font).size.width + DRFontGetCapHeight(font) + DRFontGetXHeight(font);
  sum += DRFontGetHMetrics(font).value_or(DRLineMetrics{}).ascent +
         DRFontGetVMetrics(font).value_or(DRLineMetrics{}).ascent;
  sum += DRFontGetUnderlinePosition(font) + FRFontGetTypoMetrics(parser).value_or(FRTypoMetrics{}).ascender;
  // Glyphs 0 to 7 are asked for without a look at the glyph count, so a font with fewer gets
  // numbers past its end.
  for (uint16_t glyph = 0; glyph < 8; ++glyph) {
    double width = 0;
    int32_t height = 0;
    FRFontGetGlyphIdealAdvanceWidths(parser, &glyph, &width, 1);
    DRFontGetGlyphVerticalAdvances(font, &glyph, 1, &height);
    sum += width + height + FRFontGetGlyphIdealVerticalBounds(parser, glyph).size.width;
    sum += double(DRFontGetUnicharsForGlyph(font, glyph, units.data()));
    // With no buffer and a capacity of 0 the call only counts the points.
    sum += double(FRFontGetControlPoints(parser, glyph, nullptr, 0));
    sum += DRFontCreateGlyphPath(font, glyph, nullptr) != nullptr;
    sum += DRFontCopyGlyphNameForGlyph(font, glyph) != nullptr;
    sum += DRFontGetGlyphForCID(font, glyph).value_or(0);
  }
  double scalars[4];
  FRFontGetVariationScalars(parser, 4, scalars);
  return sum + scalars[0];
}

TEST(FontDamage, AnswersSomethingOrNothingButNeverReadsOutside) {
  int opened = 0;
  for (const char* fixture : kFixtures) {
    const std::vector<std::byte> bytes = BytesOf(fixture);
    // Seeded anew for every fixture, so its 2000 damages stay the same when other fixtures are
    // added or removed. The fixture and the number in the trace name the case.
    std::mt19937 random(20);
    for (int i = 0; i < 2000; ++i) {
      SCOPED_TRACE(testing::Message() << fixture << ", damage " << i);
      const auto data = PLMake<PLData>(Damaged(bytes, random));
      for (const auto& font : DRFontCreateFontsFromData(data)) {
        ++opened;
        Question(font);
        const auto instances = FRFontGetNamedInstances(font->parserFont);
        if (instances.empty()) continue;
        // The last named instance is opened from the same file and face at its own coordinates,
        // which sends the damaged variation data through the readers too.
        Question(DRFontCreateWithParserFont(PLMake<FRFont>(
            font->parserFont->file, font->parserFont->faceIndex, instances.back().coordinates)));
      }
      // The stricter way of opening gets the same bytes. It may accept or refuse them, as long as
      // it returns.
      FRFontCreateMemorySafeFontsFromData(data);
    }
  }
  // Counts fonts and not files, so a collection can add more than one for a single damage. Without
  // this the test would also pass if all files were refused at once.
  EXPECT_GT(opened, 2000) << "most damages should get past the door";
}

TEST(FontDamage, CutFilesAreRefused) {
  for (const char* fixture : kFixtures) {
    std::vector<std::byte> bytes = BytesOf(fixture);
    const bool hasTables =
        !std::string_view(fixture).ends_with(".bdf");  // other formats can't be vouched for
    // The whole file is opened first, so that the refusal below is known to come from the cut.
    // Cutting keeps the first third of the bytes.
    EXPECT_EQ(!FRFontCreateMemorySafeFontsFromData(PLData::Copy(bytes)).empty(), hasTables) << fixture;
    bytes.resize(bytes.size() / 3);
    EXPECT_TRUE(FRFontCreateFontsWithData(PLData::Copy(bytes)).empty()) << fixture;
  }
  // A device that never ends, a folder and a text file: none may hang or yield a font.
  EXPECT_TRUE(FRFontCreateFontsWithPath("/dev/zero").empty());
  EXPECT_TRUE(FRFontCreateFontsWithPath(TEST_FONTS).empty());
  EXPECT_TRUE(FRFontCreateFontsWithPath(TEST_FONTS "/make-fonts.py").empty());
}

TEST(FontDamage, TablesThatReachPastTheEndAreLeftOut) {
  const struct {
    uint32_t tag;
    bool isOpened;
  } cases[] = {{Tag("post"), true}, {Tag("name"), true}, {Tag("glyf"), false}, {Tag("head"), false}};
  for (const auto& [tag, isOpened] : cases) {
    std::vector<std::byte> bytes = BytesOf("Plain.ttf");
    // The table directory starts at byte 12 with 16 bytes a record. The table count is a
    // big-endian 16-bit number at byte 4, so its low byte at 5 is enough for fewer than 256
    // tables.
    for (size_t record = 12; record < 12 + 16 * std::to_integer<size_t>(bytes[5]); record += 16) {
      // The length is big-endian, so this sets its highest byte and claims at least 0x7F000000
      // bytes, about 2 GB, far past the end of the file.
      if (TableView(bytes).u32(record) == tag) bytes[record + 12] = std::byte(0x7F);  // its length
    }
    const auto font = FRFontCreateWithData(PLData::Copy(bytes));
    ASSERT_EQ(font != nullptr, isOpened) << tag;
    if (!font) continue;
    // A font that opened without its post or name table must still map a letter and have an
    // outline for it.
    const char16_t letter = u'A';
    uint16_t glyph = 0;
    EXPECT_TRUE(FRFontGetGlyphsForCharacters(font, &letter, &glyph, 1));
    EXPECT_GT(FRFontGetControlPoints(font, glyph, nullptr, 0), 0u);
  }
}

// The font as all faces of a collection, with further room in the file.
std::vector<std::byte> CollectionOf(const std::vector<std::byte>& font, uint32_t faceCount, size_t room) {
  TableWriter header;
  header.u32(Tag("ttcf")).u32(0x10000).u32(faceCount);
  // The header is 12 bytes and an offset of 4 bytes for each face. With two faces the font starts
  // at byte 20, and both offsets say 20, so the faces share one copy.
  const auto start = uint32_t(12 + 4 * faceCount);
  for (uint32_t i = 0; i < faceCount; ++i) header.u32(start);
  std::vector<std::byte> file = header.bytes();
  file.insert(file.end(), font.begin(), font.end());
  const TableView view(font);
  // Table offsets count from the start of the file, not of the font, so each grows by the length
  // of the header. The records are read from the original font and written over their copies,
  // which begin 12 bytes into the moved font.
  for (size_t at = start + 12; const TableRecord& record : view.array<TableRecord>(12, view.u16(4))) {
    TableRecord moved = record;
    moved.offset = record.offset + start;
    std::memcpy(&file[at], &moved, sizeof moved);
    at += sizeof moved;
  }
  file.resize(file.size() + room);
  return file;
}

TEST(FontDamage, SmallFilesCannotClaimMuch) {
  const std::vector<std::byte> font = BytesOf("Plain.ttf");
  const struct {
    uint32_t faceCount;
    size_t room;
    bool opens;
    const char* why;
  } collections[] = {{2, 0, true, "two faces"},
                     {1000, 1 << 20, true, "a large file"},
                     {1000, 0, false, "more tables than the file has room for"},
                     {5000, 1 << 20, false, "more faces than any collection"}};
  // 1000 faces pass or fail by the size of the file alone, and 5000 fail with the same room that
  // lets 1000 pass.
  for (const auto& [faceCount, room, opens, why] : collections) {
    const auto data = PLMake<PLData>(CollectionOf(font, faceCount, room));
    EXPECT_EQ(FRFontCreateMemorySafeFontsFromData(data).size(), opens ? faceCount : 0) << why;
  }

  constexpr int kLength = 60000;
  for (const int nameCount : {10, 1000}) {
    TableWriter names;  // all are the same long text
    names.u16({0, nameCount, 6 + 12 * nameCount});
    // All records point at offset 0 of the same 60000 letters. Ten names thus claim 600,000 bytes
    // and are accepted; a thousand claim 60,000,000 from a table of 72,006 bytes, and the font is
    // refused.
    for (int i = 0; i < nameCount; ++i) names.u16({3, 1, 0x409, i, kLength, 0});
    std::vector<std::byte> table = names.bytes();
    table.resize(table.size() + kLength, std::byte('a'));
    const auto named = FontWithTables("Plain.ttf", {{Tag("name"), StringOf(table)}});
    EXPECT_EQ(FRFontCreateFontsWithData(PLData::Copy(named)).size(), nameCount == 10)
        << nameCount << " names";
  }
}

TEST(FontFiles, AreSharedUntilTheyChange) {
  const std::string path = testing::TempDir() + "changing.ttf";
  const auto write = [&](const char* fixture) {  // as installers do: a new file takes the name
    // Renaming puts a new file under the old name and leaves the old file's bytes alone, which the
    // font that is still open relies on.
    const auto next = path + ".new";
    std::filesystem::copy_file(TEST_FONTS "/" + std::string(fixture), next);
    std::filesystem::rename(next, path);
  };
  write("Plain.ttf");
  const auto first = FRFontCreateFontsWithPath(path)[0];
  EXPECT_EQ(FRFontCreateFontsWithPath(path)[0]->file, first->file);
  write("Variable.ttf");
  const auto second = FRFontCreateFontsWithPath(path)[0];
  EXPECT_EQ(second->axes.size(), 2u);
  EXPECT_TRUE(first->axes.empty()) << "a live font keeps its bytes";
  // The file hasn't changed since the second font was opened, so only the purge can make the next
  // opening give another file object.
  FRFontPurgeCaches(&path);
  EXPECT_NE(FRFontCreateFontsWithPath(path)[0]->file, second->file);
  std::filesystem::remove(path);
}

TEST(FontThreads, ShareFacesAndFiles) {
  const auto shared = DRFontCreateFontsWithURL(PLURL::MakeWithPath(TEST_FONTS "/Variable.ttf"))[0];
  const FRAxisValue heavy{Tag("wght"), 800};
  const auto instance = DRFontCreateWithVariations(shared, {&heavy, 1});
  // The heavy answer is taken from a separate font with the same variation. The shared instance is
  // therefore questioned for the first time inside the threads, where anything it works out late
  // is worked out under contention.
  const double expected = Question(shared),
               expectedHeavy = Question(DRFontCreateWithVariations(shared, {&heavy, 1}));
  // The threads only count mismatches; the one expectation runs after they have joined.
  std::atomic<int> wrong{0};
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([&] {
      for (int i = 0; i < 50; ++i) {
        wrong += Question(shared) != expected;
        wrong += Question(instance) != expectedHeavy;
        const auto own = DRFontCreateWithPathAndName(TEST_FONTS "/Variable.ttf", PLSTR("Variable-Bold"));
        wrong += !own || DRFontCreateFontsWithURL(own->url).size() != 1;
        // Each thread empties the caches in five of its 50 rounds, while the others are opening
        // and measuring fonts from the same file.
        if (i % 10 == 0) FRFontPurgeCaches(nullptr);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(wrong, 0);
}

}  // namespace
