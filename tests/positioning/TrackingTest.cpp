// The kern and tracking attributes, and the 'trak' table.
#include <cfloat>

#include "faces/tables/TVXTTrakTable.h"
#include "support/Frames.h"
#include "support/Spacing.h"

namespace {

TPLRef<QLLine> Spaced(std::u16string_view text, PLStringRef attribute, double amount) {
  return LineOf(text, With({{kQLFontAttributeName, DejaVuSans(10)}, {attribute, PLNumber::Make(amount)}}));
}

// Letters and spaces in these lines are 10 wide and the mark is 0, so an amount of 2 gives 12, and
// -15 stops at 0 instead of -5. A cluster gets its amount once: on the mark from left to right (10
// 2), on the base from right to left, where the mark stays at 0.
TEST(Tracking, AddsToEachCluster) {
  const struct {
    const char16_t* text;
    double amount;
    const char* advances;
    const char* why;
  } cases[] = {
      {u"a b", 2, "12 12 12", "spaces and the last letter too"},
      {u"ab", -3, "7 7", "tighter"},
      {u"ab", -15, "0 0", "never below 0"},
      {u"a\u0301b c", 2, "10 2 12 12 12", "behind a mark"},
      {u"א\u05B8ב", 2, "12 0 12", "and on the right of its base from right to left"},
  };
  for (const auto& c : cases) {
    for (const PLStringRef attribute : {kQLKernAttributeName, kQLTrackingAttributeName})
      EXPECT_EQ(AdvancesOf(LineOf(Cells(c.text, {{attribute, PLNumber::Make(c.amount)}}))), c.advances)
          << c.why;
  }
  // Kerning of 1 covers a, c and d, and tracking of 4 covers d as well. The last advance is 14 and
  // not 15, because tracking replaces kerning where both are set.
  const auto parts = Cells(u"abcd");
  parts->setAttribute({0, 1}, kQLKernAttributeName, PLNumber::Make(1));
  parts->setAttribute({2, 2}, kQLKernAttributeName, PLNumber::Make(1));
  parts->setAttribute({3, 1}, kQLTrackingAttributeName, PLNumber::Make(4));
  EXPECT_EQ(AdvancesOf(LineOf(parts)), "11 10 11 14");

  for (const auto& [text, advances] : {std::pair(u"a\u0301bc", "10 2 12 12"), {u"א\u05B8ב", "12 0 12"}}) {
    // Length 1 colours the mark alone, length 2 the next letter too. Either way an attribute
    // boundary falls inside the cluster, and the advances must be those of uncoloured text.
    for (const PLIndex length : {1, 2}) {
      const auto colored = Cells(text, {{kQLKernAttributeName, PLNumber::Make(2)}});
      colored->setAttribute({1, length}, kQLForegroundColorAttributeName, PLNumber::Make(1));
      EXPECT_EQ(AdvancesOf(LineOf(colored)), advances) << "a mark of another colour";
    }
  }
}

TEST(Tracking, KeepsTogetherWhatIsReadAsOne) {
  // The number in spaces is how often the amount is added over the whole text. In the Arabic row
  // it is 6, for two spaces and four digits; the three letters get none, though they do not join
  // each other.
  const struct {
    const char16_t* font;
    const char16_t* text;
    double spaces;
    const char* why;
  } cases[] = {
      {u"NotoSansThai-Regular", u"ทำงาน", 4, "a vowel of two glyphs"},
      {u"NotoSansTamil-Regular", u"கோ", 1, "a vowel around its consonant"},
      {u"NotoSansBengali-Regular", u"কো", 1, "another one"},
      {u"NotoSansKannada-Regular", u"ಕರ್ನಾ", 2, "a repha behind the next consonant"},
      {u"NotoSansKannada-Regular", u"ಏರ್ಪ", 2, "which is all of its syllable"},
      {u"NotoSansKhmer-Regular", u"ក្រុម", 2, "a subscript before its consonant"},
      {u"NotoSansMyanmar-Regular", u"ပညာရေး", 3, "signs at which a cursor stops"},
      {u"NotoSansSyriac-Regular", u"ܫܠܡ ܥܠ", 1, "letters that join"},
      {u"NotoSansMongolian-Regular", u"ᠮᠣᠩ ᠮᠣ", 1, "from left to right too"},
      {u"NotoSansMongolian-Regular", u"ᠮᠣᠩ᠂ ᠮᠣ", 2, "which punctuation does not"},
      {u"NotoNaskhArabic-Regular", u"دار 12 ۱۲", 6, "nor do digits"},
      {u"NotoSans-Regular", u"་དོ", 2, "a vowel of a fallback font, behind a sign"},
  };
  for (const auto& [name, text, spaces, why] : cases) {
    const auto font = PLAdopt(QLFontCreateWithName(PLString::Make(name), 10, nullptr));
    // Both widths of a comparison use the same colouring, so that their difference comes from
    // tracking alone.
    const auto widthWith = [&](double tracking, PLIndex colored) {
      const auto string = PLMake<PLMutableAttributedString>(PLString::Make(text), InFont(font));
      string->setAttribute({0, string->length()}, kQLTrackingAttributeName, PLNumber::Make(tracking));
      string->setAttribute({0, colored}, kQLForegroundColorAttributeName, PLNumber::Make(1));
      return LineOf(string)->object.Width();
    };
    // The coloured part grows by one code unit at a time, which moves the boundary through every
    // position, also inside clusters. Four spaces at a tracking of 3 must add 12 wherever it
    // falls.
    for (PLIndex colored = 0; text[colored]; ++colored)
      EXPECT_NEAR(widthWith(3, colored) - widthWith(0, colored), 3 * spaces, 1e-6) << why;
  }
}

TEST(Tracking, CountsALigatureOnceOrTakesItApart) {
  const auto widthOf = [](auto... arguments) { return Spaced(arguments...)->object.Width(); };
  // Kerning of 2 adds 6, for A, V and one fi glyph. Four separate letters would add 8.
  EXPECT_NEAR(widthOf(u"AVfi", kQLKernAttributeName, 2), widthOf(u"AVfi", kQLTrackingAttributeName, 0) + 6,
              1e-9);
  EXPECT_EQ(NamesOf(Spaced(u"fi", kQLTrackingAttributeName, 2)->object), "f i");
}

TEST(Tracking, KeepsArabicLettersJoined) {
  using Kashidas = std::map<PLIndex, double>;
  // The first word has three letters, so its 3 * 2 goes into one kashida at index 1. The second
  // has two letters and a mark that does not count, which makes 4 at index 6. With 2 for the space
  // the line grows by 12.
  const auto line = Spaced(u"سلم بَب", kQLTrackingAttributeName, 2);
  const Kashidas kashidas{{1, 6}, {6, 4}};
  EXPECT_EQ(KashidasOf(line), kashidas);
  EXPECT_NEAR(line->object.Width(), Spaced(u"سلم بَب", kQLTrackingAttributeName, 0)->object.Width() + 12,
              1e-9);
  // A kashida can only lengthen a word, so negative tracking makes none.
  EXPECT_EQ(KashidasOf(Spaced(u"سلم", kQLTrackingAttributeName, -1)), Kashidas());

  // The part of the line that holds the second word still reports index 6, counted from the start
  // of the whole string.
  EXPECT_EQ(KashidasOf(PLAdopt(QLLineCreateFromLineWithOffset(line, 4, 3, 0))), (Kashidas{{6, 4}}));
  EXPECT_EQ(KashidasOf(PLAdopt(QLLineCreateHyphenatedLineWithOffset(line, 0, 0, PLSTR("-"), 0))), kashidas)
      << "a line that is measured again is not tracked twice";
  // The 2 points of extra width are shared by the two kashidas, 1 each, and the space between the
  // words takes none.
  EXPECT_EQ(KashidasOf(Justified(line, line->object.Width() + 2)), (Kashidas{{1, 7}, {6, 5}}))
      << "no room is left at its end";

  auto hyphenated = line;
  // The second pass starts from the line that already has a hyphen. One letter is kept, so the
  // glyph counts are 2 and then 3.
  for (const PLIndex hyphens : {1, 2}) {
    hyphenated = PLAdopt(QLLineCreateHyphenatedLineWithOffset(hyphenated, 0, 1, PLSTR("-"), 0));
    EXPECT_EQ(QLLineGetGlyphCount(hyphenated), 1 + hyphens) << "also behind another hyphen";
  }
}

TEST(Tracking, SpacesSignsInAnotherFontThanTheWord) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Regular"), 17, nullptr));
  const auto advanceOfSign = [&](double tracking) {
    const auto attributes = PLDictionary::Make(
        {{kQLFontAttributeName, font}, {kQLTrackingAttributeName, PLNumber::Make(tracking)}});
    // The line runs from right to left, so its first run from the left is the exclamation mark. It
    // must shrink by the full amount, although the joined letters beside it come from another
    // font.
    const auto line = LineOf(u"\u0628\u0628\u0628!", attributes);
    return line->object.RunAt(0).storageRange.AdvanceWidthAt(0);
  };
  EXPECT_NEAR(advanceOfSign(-1), advanceOfSign(0) - 1, 1e-6);
}

TEST(Tracking, HangsOverTheMarginOfFlushLines) {
  const auto line = LineOf(Cells(u"abc", {{kQLTrackingAttributeName, PLNumber::Make(5)}}));
  // Each letter advances 15, so the last one starts at 30 and its own 10 end at 40. The 5 behind
  // it hang over the margin, which puts the pen at 60.
  const double lastLetter = 30;
  EXPECT_EQ(QLLineGetPenOffsetForFlush(line, 1, 100) + lastLetter + 10, 100);
  // The two gaps share the 60 points that are left, 15 + 30 = 45 each. The last 5 lie outside, so
  // the advances add up to 105.
  EXPECT_EQ(AdvancesOf(Justified(line, 100)), "45 45 15");
}

// Tracks -1 and 0, at 12 and 24 points; nothing for vertical text.
TableWriter TrakTable() {
  TableWriter table;
  // Offsets count from the start of the table. The horizontal data begins at 12, its two tracks at
  // 20, the sizes at 36 and the amounts at 44 and 48, so a value put in between shifts them all.
  table.u16({1, 0, 0, 12, 0, 0}).u16({2, 2}).u32(36);
  table.u16({-1, 0, 256, 44}).u16({0, 0, 257, 48}).u16({12, 0, 24, 0});
  return table.u16({-50, -80}).u16({-10, -20});
}

TEST(TrakTable, InterpolatesBetweenSizesAndTracks) {
  const auto bytes = TrakTable().bytes();
  const TVXTTrakTable table{TableView(bytes)};
  // Sizes and tracks outside the table take the nearest edge. At 18 points track -1 gives -65 and
  // track 0 gives -15, so track -0.5 gives -40.
  const struct {
    double size, track, amount;
  } cases[] = {{12, 0, -10}, {18, 0, -15},    {8, 0, -10},         {36, 0, -20},
               {12, 3, -10}, {18, -0.5, -40}, {24, -DBL_MAX, -80}, {DBL_MAX, -1, -80}};
  for (const auto& [size, track, amount] : cases)
    EXPECT_EQ(table.UnscaledTrackAmountForSize(size, false, track), amount) << size << ", " << track;
  EXPECT_EQ(table.UnscaledTrackAmountForSize(12, true, 0), 0);
  // A table cut at any length counts as none. With 50 bytes the -10 for 12 points is still there,
  // yet the result is 0.
  for (size_t length = 0; length < bytes.size(); ++length)
    EXPECT_EQ(TVXTTrakTable(TableView(bytes).part(0, length)).UnscaledTrackAmountForSize(12, false, 0), 0);
}

TEST(TrakTable, TracksTheFontAndLimitsCompression) {
  const auto face = FixtureFace("Plain.ttf", {{Tag("trak"), BytesOf(TrakTable())}});
  const auto font = FontOf(face, 24, nullptr, {{kQLFontOpticalSizeAttribute, PLNumber::Make(24.0)}});
  EXPECT_EQ(font->object.GetUnscaledTrackAmount(), -20);
  // The tightest track has -80 at this size and the font already uses -20, which leaves -60 units.
  // A unit is 0.024 points at 24 points, so the floor is -1.44.
  EXPECT_DOUBLE_EQ(QLFontGetTrackingFloor(font), -60 * 0.024);

  // A width of 0 cannot be reached, so the two gaps between the three letters shrink to the floor
  // and the line stays wider than asked.
  const auto line = LineOf(u"AAA", InFont(font));
  const auto tight =
      Justified(line, 0, kQLLineJustificationLimitsCompression | kQLLineJustificationAllowsOverflow);
  EXPECT_NEAR(tight->object.Width() - line->object.Width(), 2 * -60 * 0.024, 1e-9);
}

}  // namespace
