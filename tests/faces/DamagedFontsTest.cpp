/*
 * Damages fixture fonts in a repeatable way and asks each font that still opens nearly everything
 * a client could ask. Most answers are thrown away, since any answer will do as long as the call
 * returns and stays inside its tables. AskFace puts the questions that need no size and AskFont
 * those that do, and a variable font is asked a second time as an instance. The last test builds
 * one sound table with an odd entry instead and checks the exact result.
 */
#include <gtest/gtest.h>
#include <quillet/QLFont.h>

#include <cmath>

#include "faces/ParsedTables.h"
#include "faces/TBMPDataCache.h"
#include "faces/TInstanceFont.h"
#include "support/DamagedFonts.h"
#include "support/Fonts.h"

namespace {

constexpr QLFontOrientation kOrientations[] = {kQLFontOrientationHorizontal, kQLFontOrientationVertical};

void AskFace(const TBaseFont& face) {
  // The numbers are simply tried in turn, whether or not an attribute belongs to them. The second
  // call also asks for the language, which may take another path.
  for (unsigned long attribute = 0; attribute < 70; ++attribute) {
    face.CopyAttribute(attribute);
    TPLRef<PLString> language;
    face.CopyAttribute(attribute, &language);
  }
  face.CreateDescriptorAttributes();
  face.CopyAvailableTables();
  GetMergeTable(face);
  face.CopyVariationAxesExternal();
  face.CreateStrikeMetricsDictionaryRepresentation();
  face.CalculateFontMetrics(true, 0);
  face.HasCursiveAttachment();
  face.HasOpticalBoundsInGPOS();
  face.HasScriptSpecificMetrics();
  face.SupportsConnectedLanguage();
  TBMPDataCache::Iterator characters(face.AcquireBMPDataCache());
  for (const char32_t character : {U'A', U'\xFE00', U'\U0001F600'}) characters.GetDataForCharacter(character);
}

void AskFont(QLFontRef font) {
  // The text mixes letters, spaces, selectors and a whole pair, and ends with the first half of a
  // pair. std::size counts the closing zero too, so that half is followed by something that cannot
  // complete it.
  const char16_t text[] = u"AB x\xA0\xFE00\xD83D\xDE00\xFE0F\xDB40";
  constexpr size_t kCount = std::size(text);
  uint16_t glyphs[kCount];
  DRSize advances[kCount];
  DRRect boxes[kCount];
  double carets[4], width, height, gap;
  QLFontGetGlyphsForCharacters(font, text, glyphs, kCount);
  // This has to come after the mapping, which would overwrite it. The glyph number then goes to
  // all the calls below, which must cope with one far past the end of their tables.
  glyphs[0] = 0xFFFE;  // which no fixture has
  for (const QLFontOrientation orientation : kOrientations) {
    QLFontGetAdvancesForGlyphs(font, orientation, glyphs, advances, kCount);
    QLFontGetBoundingRectsForGlyphs(font, orientation, glyphs, boxes, kCount);
  }
  QLFontGetVerticalTranslationsForGlyphs(font, glyphs, advances, kCount);
  QLFontGetOpticalBoundsForGlyphs(font, glyphs, boxes, kCount, 0);
  for (const uint16_t glyph : glyphs) {
    QLFontGetLigatureCaretPositions(font, glyph, carets, std::size(carets));
    // The result is adopted only so that it is released again.
    PLAdopt(QLFontCopyVariantsOfGlyph(font, glyph));
    PLAdopt(QLFontCopyStringForGlyph(font, glyph));
    PLAdopt(QLFontCopyNameForGlyph(font, glyph));
  }
  QLFontInitializeShapingGlyphs(font);
  QLFontGetTypographicMetrics(font, &width, &height, &gap, nullptr);
  // A sum is NaN as soon as one of its parts is, so one check covers all three values.
  EXPECT_FALSE(std::isnan(QLFontGetDefaultAscent(font) + QLFontGetDescent(font) + QLFontGetLeading(font)));
  EXPECT_FALSE(std::isnan(QLFontGetUnderlinePosition(font) + QLFontGetXHeight(font)));
  PLAdopt(QLFontCopyFontDescriptor(font));
}

// Under the sanitizers this also tells that nothing reads outside its table.
TEST(DamagedFonts, AnswerSomethingOrNothing) {
  const auto weight = PLDictionary::Make({{&kWeightAxis, PLNumber::Make(650.0).get()}});
  int opened = 0;
  for (const char* fixture : {"Plain.ttf", "Upright.otf", "Variants.ttf", "Formats.ttf", "Variable.ttf",
                              "Optical.ttf", "Identified.otf", "Collection.ttc", "Pixels.bdf"}) {
    std::error_code error;
    const std::vector<std::byte> sound = ReadFile(std::string(TEST_FONTS "/") + fixture, error);
    // The generator starts anew for each fixture, so the damages of one do not depend on which
    // fixtures came before it, and the fixture and number in the trace are enough to find a
    // failure again.
    std::mt19937 random(3);
    for (int i = 0; i < 400; ++i) {
      SCOPED_TRACE(testing::Message() << fixture << ", damage " << i);
      // Each damage is done to the sound bytes, so damages do not add up. If the result no longer
      // opens as a font, the loop has nothing to do.
      for (const auto& font : DRFontCreateFontsFromData(PLMake<PLData>(Damaged(sound, random)))) {
        ++opened;
        const auto face = PLMake<TBaseFont>(font, TBaseFont::is_unregistered_t());
        AskFace(*face);
        AskFont(FontOf(face, 12));
        if (face->CopyVariationAxes()) AskFont(FontOf(PLMake<TInstanceFont>(*face, weight.get()), 12));
      }
    }
  }
  // Nine fixtures with 400 damages each make 3600 attempts. Without this check the test would also
  // pass if no damaged font ever opened.
  EXPECT_GT(opened, 2000) << "most damages should get past the door";
}

TEST(DamagedFonts, ListNoFeatureWithoutATag) {
  // Two features are listed, the first with a tag of zero and the second with "abcd". Both point
  // to lookup 0, so they differ in nothing but the tag.
  const auto features = TableWriter()
                            .u16({2})
                            .u32(0)
                            .offset16(TableWriter().u16({0, 1, 0}))
                            .u32(Tag("abcd"))
                            .offset16(TableWriter().u16({0, 1, 0}));
  // The lookup is a real one, which replaces glyph 2 by 2 + 1 = 3, so neither feature can be left
  // out for having no effect.
  const auto single = TableWriter().u16({1}).offset16(TableWriter().u16({1, 1, 2})).u16({1});
  const auto lookups = TableWriter().u16({1}).offset16(TableWriter().u16({1, 0, 1}).offset16(single));
  const auto table =
      TableWriter().u16({1, 0}).offset16(TableWriter().u16({0})).offset16(features).offset16(lookups);
  const auto font = FontOf(FixtureFace("Plain.ttf", {{Tag("GSUB"), BytesOf(table)}}), 10);
  const auto listed = PLAdopt(QLFontCopyFeatures(font));
  std::string tags;
  for (const PLTypeRef feature : *listed)
    if (const PLTypeRef tag = PLCast<PLDictionary>(feature)->value(kQLFontOpenTypeFeatureTag))
      tags += Text(tag);
  EXPECT_EQ(tags, "abcd");
}

}  // namespace
