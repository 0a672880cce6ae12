// Fonts in PDF files: sound ones are embedded, and cairo's subsetters see no others.
#include <gtest/gtest.h>

#include <numeric>

#include "platform/tracery/DRContextText.h"
#include "platform/tracery/DRFont.h"
#include "platform/tracery/EmbeddingCheck.h"
#include "support/Bytes.h"
#include "support/CairoLeaks.h"
#include "support/DamagedFonts.h"
#include "support/Documents.h"
#include "support/SfntFile.h"

namespace {

// Whether the file is complete.
bool WriteGlyphs(const DRFont* font, std::span<const uint16_t> glyphs) {
  // The text starts at x 5 and each glyph advances by 12, so the six glyphs of the longest call
  // end at 77, well within the page width of 200.
  const auto context = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 200, 40));
  DRContextSetFont(context, font);
  DRContextSetFontSize(context, 20);
  DRContextSetTextPosition(context, 5, 10);
  const std::vector<DRSize> advances(glyphs.size(), {12, 0});
  DRContextShowGlyphsWithAdvances(context, glyphs.data(), advances.data(), PLIndex(glyphs.size()));
  // The verdict comes from closing, after all glyphs have been handed over; callers read the
  // document back only once this has returned true.
  return DRPDFContextClose(context);
}

TEST(Embedding, EveryGlyphOfRealFontsPasses) {
  for (const char* path : {"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", TEST_FONTS "/Upright.otf",
                           "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc"}) {
    const auto font = FRFontCreateFontsWithPath(path).at(0);
    const EmbeddingCheck check(*font);
    for (unsigned glyph = 0; glyph < font->face.glyphCount; ++glyph)
      ASSERT_TRUE(check.isSound(glyph)) << path << glyph;
  }
}

TEST(Embedding, AFontThatFailsIsDrawnAsOutlinesAndKeepsItsText) {
  std::error_code error;
  const auto sound = ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", error);
  // Both tables contain zero bytes, so their lengths are passed along; without them the strings
  // would end at the first zero and be empty.
  const std::string endlessNames("\0\0\xFF\xFF\0\6", 6);
  const std::string distantFamily("\0\0\0\1\0\x12\0\1\0\0\0\0\0\1\0\4\xFF\0", 18);
  std::vector<int> ink;
  for (const auto& bytes : {sound, FontWithTables(sound, {{Tag("name"), endlessNames}}),
                            FontWithTables(sound, {{Tag("name"), distantFamily}})}) {
    const auto font = DRFontCreateFontsFromData(PLData::Copy(bytes)).at(0);
    // The list of ink is empty only in the first round, so the untouched font has to pass the
    // check and both altered ones have to fail it.
    EXPECT_EQ(EmbeddingCheck(*font->parserFont).isSound(0), ink.empty());
    uint16_t glyphs[3];
    DRFontGetGlyphsForUnichars(font, u"bée", glyphs, 3);
    ASSERT_TRUE(WriteGlyphs(font, glyphs));
    EXPECT_EQ(TextOfDocument(PathOfDocument()), "bée");
    const auto points = InkOfDocument(PathOfDocument());
    ink.push_back(std::accumulate(points.begin(), points.end(), 0));
  }
  // The sound font in front sets the measure: with an ink of 400 the others may lie between 300
  // and 500. Outlines and embedded glyphs need not match exactly, but missing text would show.
  for (const int other : ink) EXPECT_NEAR(other, ink[0], ink[0] / 4);
}

// At other operators without operands cairo 1.18 loses the document.
TEST(Embedding, OnlyArraysInCFFMayBeEmpty) {
  const auto font = FRFontCreateFontsWithPath(TEST_FONTS "/Upright.otf").at(0);
  const std::string sound = StringOf(font->table(Tag("CFF ")).bytes());
  constexpr char kBlueValues = 6, kDefaultWidthX = 20;
  for (const char key : {kBlueValues, kDefaultWidthX}) {
    std::string table = sound;
    const std::string fullName = "\xF8\x1C\x02";  // 392 FullName
    // Three bytes give way to three, so no offset in the table moves. The key takes the place
    // where the operand began and thus has none of its own. If the entry were not found, replace
    // would throw.
    table.replace(table.find(fullName), 3, {key, '\x8B', '\x02'});
    EXPECT_EQ(bool(CFFCheck(TableView(SpanOf(table)), font->face.glyphCount)), key == kBlueValues);
  }
}

// Programs may open it for each page.
TEST(Embedding, AFontThatIsMadeAnewIsEmbeddedOnce) {
  const KnownCairoLeak leak;  // of the axes of each variable font
  std::error_code error;
  const auto bytes = ReadFile(TEST_FONTS "/Variable.ttf", error);
  const auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 200, 40));
  // Each round builds its font from a fresh copy of the bytes, so equal weights can't be
  // recognised by the object. Four fonts with two distinct weights must leave two in the document.
  for (const double weight : {400, 650, 400, 650}) {
    const FRAxisValue value{Tag("wght"), weight};
    const auto font =
        DRFontCreateWithVariations(DRFontCreateFontsFromData(PLData::Copy(bytes)).at(0), {&value, 1});
    DRContextSetFont(document, font);
    DRContextSetFontSize(document, 20);
    uint16_t glyph;
    DRFontGetGlyphsForUnichars(font, u"A", &glyph, 1);
    const DRSize advance{12, 0};
    DRContextShowGlyphsWithAdvances(document, &glyph, &advance, 1);
  }
  ASSERT_TRUE(DRPDFContextClose(document));
  EXPECT_EQ(CountOfFontsInDocument(PathOfDocument()), 2);
}

TEST(Embedding, DamagedFontsLeaveDocumentsWhole) {
  const KnownCairoLeak leak;  // where a subsetter gives up
  // The fixed seed gives the same damage in every run, so the fixture and round printed on failure
  // can be reproduced. The generator runs on across the fixtures.
  std::mt19937 random(1);
  constexpr uint16_t kGlyphs[] = {0, 1, 2, 3, 4, 5};
  for (const char* fixture : {"Plain.ttf", "Upright.otf", "Identified.otf"}) {
    std::error_code error;
    const auto sound = ReadFile(TEST_FONTS "/" + std::string(fixture), error);
    for (int i = 0; i < 400; ++i) {
      // Damage may leave no font at all; then this loop has no rounds and the copy counts as
      // passed. What still opens must give a complete document.
      for (const auto& font : DRFontCreateFontsFromData(PLData::Copy(Damaged(sound, random))))
        ASSERT_TRUE(WriteGlyphs(font, kGlyphs)) << fixture << i;
    }
  }
}

}  // namespace
