// Lines that are cut to a width, in cells of 10 points.
#include <gtest/gtest.h>
#include <quillet/QLFontImages.h>
#include <quillet/QLRunDelegate.h>

#include <cmath>

#include "frames/LineTruncation.h"
#include "frames/TruncationToken.h"
#include "support/Cells.h"
#include "support/InstalledFonts.h"

namespace {

using enum QLLineTruncationType;

// What a reader sees, from the left.
std::string Seen(const QLLine* line, std::u16string_view text) {
  if (!line) return "nothing";
  std::u16string seen;
  for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
    const TStorageRange& glyphs = line->object.RunAt(i).storageRange;
    for (PLIndex glyph = 0; glyph < glyphs.Length(); ++glyph)
      seen += glyphs.GlyphAt(glyph) == kCellEllipsis ? u'…' : text[size_t(glyphs.StringIndexAt(glyph))];
  }
  return PLEncodeUTF8(seen);
}

TPLRef<QLLine> WithEllipsis(const QLLine* line, double width, QLLineTruncationType type) {
  return PLAdopt(QLLineCreateTruncatedLineWithTokenHandler(line, width, type, {}));
}

TEST(LineTruncationTest, PutsAnEllipsisInPlaceOfText) {
  const struct {
    std::u16string_view text;
    QLLineTruncationType type;
    double width;
    const char* seen;
    const char* why;
  } kCases[] = {
      {u"abcdefgh", End, 55, "abcd…", "as much as fits"},
      {u"abcdefgh", Start, 55, "…efgh", ""},
      {u"abcdefgh", Middle, 55, "ab…gh", ""},
      {u"abcdefgh", Middle, 65, "ab…fgh", "the end gets what the beginning leaves"},
      {u"abcdefgh", QLLineTruncationType(7), 55, "abcd…", "other types are the end"},
      {u"ab  efgh", End, 50, "ab…", "no space before it"},
      {u"ab  efgh", Start, 65, "…efgh", "nor after it"},
      {u"abcdefgh  ", End, 80, "abcdefgh", "the space at the end needs no room"},
      {u"abcdefgh  ", Start, 80, "abcdefgh", ""},
      {u"          ", End, 15, "…", "but there must be something to see"},
      {u"abcdefgh  ", Start, 55, "…efgh  ", ""},
      {u"abcdefgh  ", Middle, 55, "ab…gh  ", ""},
      {u"abcde\u0301fgh", End, 55, "abcd…", ""},
      {u"abcde\u0301fgh", End, 65, "abcde\u0301…", "accents stay with their letters"},
      {u"abcd\u0301efgh", Start, 45, "…fgh", ""},
      {u"abcd\u200Befgh", End, 55, "abcd…", "nothing needs room for what is invisible"},
      {u"abcdefgh", End, 10, "…", "nothing else fits"},
      {u"abcdefgh", Middle, 19, "…", ""},
      {u"abcdefgh", Middle, 29, "a…", "the room of an empty half goes to the other one"},
      {u"abcdefgh", End, 9, "nothing", ""},
      {u"abcdefgh", End, 0, "nothing", ""},
      {u"abcdefgh", End, std::nan(""), "nothing", ""},
      {u"אבגדהו", End, 45, "…גבא", "right-to-left text ends on the left"},
      {u"אבגדהו", Start, 45, "והד…", ""},
      {u"אבגדהו", Middle, 45, "וה…א", ""},
      {u"ab אבגד", End, 65, "ab בא…", "the token stands at the end of the line, not at that of the word"},
      {u"אב abcd", End, 65, "…ab בא", ""},
      {u"ab אבגד", Start, 35, "…דג", "where the line begins"},
      {u"אב abcd הו", Middle, 75, "וה d…בא", "between the two"},
      {u"א abcd הוזח", Middle, 85, "חזוה…a א", "where a word goes to its end, too"},
      {u"a אב \u200Eגד הו", End, 85, "a בא \u200Eדג…",
       "words stay where they are, as the mark between them wants it"},
  };
  for (const auto& [text, type, width, seen, why] : kCases)
    EXPECT_EQ(Seen(WithEllipsis(LineOf(Cells(text)), width, type), text), seen)
        << PLEncodeUTF8(text) << " at " << width << ": " << why;
}

TEST(LineTruncationTest, GivesSpaceAtTheEndNoRoom) {
  for (const char16_t* const text : {u"abcdefgh", u"abcdefgh ", u"abcdefgh\t", u"abc\tefgh\t "}) {
    for (const QLLineTruncationType type : {Start, Middle}) {
      const auto cut = WithEllipsis(LineOf(Cells(text)), 55, type);
      EXPECT_EQ(cut->object.Width(), 50) << PLEncodeUTF8(text);
      EXPECT_EQ(QLLineGetPenOffsetForFlush(cut, 1, 55), 5) << PLEncodeUTF8(text);
    }
  }
}

// Each part of the text has an ellipsis of its own size.
TEST(LineTruncationTest, TakesAllThatFitsBesideTheEllipsisThere) {
  const std::u16string_view text = u"abcdefgh";
  const auto cells = Cells(text);
  cells->setAttribute({4, 4}, kQLFontAttributeName, CellFont(20));
  const auto line = LineOf(cells);
  for (const double width : {55, 40}) EXPECT_EQ(Seen(WithEllipsis(line, width, End), text), "abc…") << width;
}

TEST(LineTruncationTest, CutsOrTakesATokenLine) {
  const std::u16string_view text = u"abcdefgh  ";
  const auto line = LineOf(Cells(text)), dots = LineOf(Cells(u"……")), none = TPLRef<QLLine>();
  const struct {
    const TPLRef<QLLine>& token;
    QLLineTruncationType type;
    double width;
    const char* seen;
  } kCases[] = {
      {none, End, 55, "abcde"},    {none, Start, 55, "defgh  "},   {none, Middle, 55, "abgh  "},
      {dots, End, 55, "abc……"},    {dots, Start, 55, "……fgh  "},   {dots, Middle, 65, "ab……gh  "},
      {dots, End, 75, "abcde……"},  {dots, End, 20, "……"},          {dots, End, 19, "nothing"},
      {none, End, 85, "abcdefgh"}, {none, End, 100, "abcdefgh  "},
  };
  for (const auto& [token, type, width, seen] : kCases) {
    const auto cut = PLAdopt(QLLineCreateTruncatedLine(line, width, type, token));
    EXPECT_EQ(Seen(cut, text), seen) << width;
    EXPECT_EQ(cut == line, width == 100);
  }
  EXPECT_EQ(dots->object.RunAt(0).StringRange(), (PLRange{0, 2})) << "the token itself stays as it was";
  EXPECT_EQ(QLLineCreateTruncatedLine(nullptr, 10, End, nullptr), nullptr);
}

// A token is embedded in the text as a whole, with its own direction and order.
TEST(LineTruncationTest, LeavesTokensReadable) {
  const std::u16string_view text = u"אבגדהו";
  auto words = Cells(u"()…");
  words->setAttributes({1, 2}, PLDictionary::Make({{kQLFontAttributeName, CellFont()}}));
  const auto token = LineOf(words);
  ASSERT_EQ(token->object.RunCount(), 2);
  const auto cut = PLAdopt(QLLineCreateTruncatedLine(LineOf(Cells(text)), 50, End, token));
  std::vector<uint16_t> glyphs;
  for (PLIndex i = 0; i < cut->object.RunCount(); ++i)
    for (PLIndex glyph = 0; glyph < cut->object.RunAt(i).GlyphCount(); ++glyph)
      glyphs.push_back(cut->object.RunAt(i).storageRange.GlyphAt(glyph));
  EXPECT_EQ(glyphs, (std::vector<uint16_t>{kCellLeftBracket, kCellRightBracket, kCellEllipsis, kCellLetter,
                                           kCellLetter}));
}

TEST(LineTruncationTest, MakesTheEllipsisLikeTheTextThere) {
  const auto vertical = LineOf(Cells(u"a", {{kQLVerticalFormsAttributeName, kPLBooleanTrue}}));
  const RunSequence turned = CreateEllipsis(vertical->object.RunAt(0));
  ASSERT_EQ(turned.runs.size(), 1);
  EXPECT_EQ(turned.runs[0]->run().storageRange.GlyphAt(0), kCellVerticalEllipsis);

  const QLRunDelegateCallbacks callbacks{};
  const auto delegate = PLAdopt(QLRunDelegateCreate(&callbacks, nullptr));
  const auto delegated = LineOf(Cells(u"a", {{kQLRunDelegateAttributeName, delegate}}));
  const RunSequence plain = CreateEllipsis(delegated->object.RunAt(0));
  ASSERT_EQ(plain.runs.size(), 1);
  EXPECT_FALSE(plain.runs[0]->run().attributes.Has(TAttributes::kHasRunDelegate));

  const auto picture = PLAdopt(QLImageProviderCreate({}));
  for (const auto& other :
       {Cells(u"\uFFFC", {{kQLAdaptiveImageProviderAttributeName, picture}}), Cells(u"\u0E01")}) {
    const RunSequence own = CreateEllipsis(LineOf(other)->object.RunAt(0));
    ASSERT_EQ(own.runs.size(), 1);
    EXPECT_EQ(own.runs[0]->run().storageRange.GlyphAt(0), kCellEllipsis) << "in the text's own font";
  }
}

TEST(LineTruncationTest, AsksAHandlerForTheToken) {
  const std::u16string_view text = u"abcdefgh";
  const auto line = LineOf(Cells(text)), dots = LineOf(Cells(u"……"));
  std::vector<PLRange> asked;
  const auto takeWords = [&](QLLineRef source, PLRange* range, PLDictionaryRef attributes) {
    EXPECT_EQ(source, line.get());
    EXPECT_TRUE(attributes->value(kQLFontAttributeName));
    asked.push_back(*range);
    if (range->location > 2) *range = {2, 100};  // beyond the line too
    return PLShare(dots->object.RunObjectAt(0)).detach();
  };
  const auto cut = PLAdopt(QLLineCreateTruncatedLineWithTokenHandler(line, 65, End, takeWords));
  EXPECT_EQ(Seen(cut, text), "ab……");
  EXPECT_EQ(asked, (std::vector<PLRange>{{6, 2}, {4, 4}, {2, 6}}));
  EXPECT_EQ(dots->object.RunAt(0).StringRange(), (PLRange{0, 2})) << "the run's own line stays as it was";

  const auto none = [](QLLineRef, PLRange*, PLDictionaryRef) -> QLRunRef { return nullptr; };
  EXPECT_EQ(Seen(PLAdopt(QLLineCreateTruncatedLineWithTokenHandler(line, 65, End, none)), text), "abcdef");

  const auto callback = [](QLLineRef, PLIndex location, PLIndex length, PLDictionaryRef,
                           void* refCon) -> QLRunRef {
    *static_cast<PLRange*>(refCon) = {location, length};
    return nullptr;
  };
  PLRange told;
  EXPECT_TRUE(PLAdopt(QLLineCreateTruncatedLineWithTokenCallback(line, 65, Start, callback, &told)));
  EXPECT_EQ(told, (PLRange{0, 2}));
  EXPECT_EQ(
      Seen(PLAdopt(QLLineCreateTruncatedLineWithTokenCallback(line, 65, Start, nullptr, nullptr)), text),
      "…defgh");
}

TEST(LineTruncationTest, CanPutAnEllipsisBehindAllText) {
  const std::u16string_view text = u"abcd \nefgh";
  const auto line = LineOf(Cells(text));
  EXPECT_EQ(Seen(CreateLineWithEllipsis(line, {5, 5}, 50), text), "abcd…");
  EXPECT_EQ(Seen(CreateLineWithEllipsis(line, {5, 5}, 40), text), "abc…");
  EXPECT_EQ(Seen(CreateLineWithEllipsis(line, {5, 5}, 5), text), "nothing");
}

// Whatever the text and the width, the line fits and its runs cover the text.
TEST(LineTruncationTest, FitsAtAnyWidth) {
  const auto dots = LineOf(Cells(u"……"));
  for (const auto& [text, tracking] : {std::pair(std::u16string_view(u"Hello wide  world  "), 0),
                                       {u"Hello wide  world", 4},
                                       {u"שלום עולם רחב  ", 0},
                                       {u"one שתיים three ארבע 5", 0},
                                       {u"שתיים one 12 ארבע two ", 0},
                                       {u"e\u0301e\u0301 e\u0301 e\u0301e\u0301e\u0301", 0},
                                       {u"\tab\tcd\tef", 0}}) {
    auto attributed = Cells(text, {{kQLTrackingAttributeName, PLNumber::Make(tracking)}});
    attributed->setAttributes({3, 4}, PLDictionary::Make({{kQLFontAttributeName, CellFont(7)}}));
    const auto line = LineOf(attributed);
    for (const auto type : {Start, End, Middle}) {
      for (double width = 0; width <= line->object.Width() + 3; width += 1.5) {
        const TPLRef<QLLine> all[] = {WithEllipsis(line, width, type),
                                      PLAdopt(QLLineCreateTruncatedLine(line, width, type, nullptr)),
                                      PLAdopt(QLLineCreateTruncatedLine(line, width, type, dots))};
        for (const TPLRef<QLLine>& cut : all) {
          EXPECT_TRUE(cut || width < dots->object.Width() || &cut == &all[1]) << "a token has room";
          if (!cut) continue;
          const TLine& result = cut->object;
          const std::string where = PLEncodeUTF8(text) + " at " + std::to_string(width) + ", " +
                                    std::to_string(int(type)) + ": " + Seen(cut, text);
          EXPECT_LE(result.Width(), width + 0.001) << where;
          EXPECT_EQ(result.StringRange(), line->object.StringRange());
          PLIndex covered = result.FirstRun()->StringRange().location;
          EXPECT_TRUE(covered == 0 || &cut == &all[1]) << where;  // without a token nothing stands for it
          for (const TRun* run = result.FirstRun(); run; run = run->next) {
            EXPECT_EQ(run->StringRange().location, covered) << where;
            EXPECT_EQ(run->line, &result);
            covered = run->StringRange().end();
          }
          EXPECT_EQ(covered, PLIndex(text.size())) << where;
        }
      }
    }
  }
}

// In Nastaliq the tail of a yeh barree runs far below the letters before it.
TEST(LineTruncationTest, ShowsTheEllipsisBesideLongTails) {
  for (const char* font : {"NotoNastaliqUrdu-Regular", "NotoNastaliqUrdu-Bold"}) {
    const auto line = LineOf(TextIn(font, u"کراچی سے لاہور جانے والے لأن"));
    for (const auto type : {Start, Middle}) {
      for (double width = 30; width < line->object.Width(); width += 3) {
        const auto cut = WithEllipsis(line, width, type);
        ASSERT_TRUE(cut) << width;
        for (PLIndex i = 1; i < QLLineGetRunCount(cut); ++i) {
          QLRunRef run = QLLineGetRunAtIndex(cut, i);
          const bool isEllipsis = QLRunGetGlyphCount(run) == 1 && QLRunGetStringRange(run).length > 1;
          if (!isEllipsis) continue;
          const DRRect dots = QLRunGetImageBounds(run, nullptr, {});
          const DRRect after = QLRunGetImageBounds(QLLineGetRunAtIndex(cut, i - 1), nullptr, {});
          EXPECT_LT(after.origin.x + after.size.width, dots.origin.x + dots.size.width / 2) << width;
        }
      }
    }
  }
}

// The upper stroke of a kaf.
TEST(LineTruncationTest, KeepsALetterThatLeansOverTheEllipsis) {
  const auto lineOf = [](std::u16string_view text) {
    return LineOf(TextIn("NotoNastaliqUrdu-Regular", text));
  };
  const double width = lineOf(u"کی")->object.Width() + lineOf(u"…")->object.Width();
  const auto cut = WithEllipsis(lineOf(u"سب کی"), width, Start);
  EXPECT_EQ(QLRunGetStringRange(QLLineGetRunAtIndex(cut, 0)).location, 3);
}

// The foot of a slanted letter stands out to the left, or its top to the right, but the ellipsis gets out of
// its way as letters do.
TEST(LineTruncationTest, KeepsAsMuchOfSlantedTextAsOfUpright) {
  const auto glyphsKept = [](const char16_t* text, DRFloat slant) {
    const DRAffineTransform matrix{1, 0, slant, 1, 0, 0};
    const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Regular"), 10, &matrix));
    return QLLineGetGlyphCount(WithEllipsis(LineOf(text, InFont(font)), 30, Start));
  };
  for (const char16_t* text : {u"jjjjjjjjjjjjjjjj", u"ליליליליליליליליליל"})
    EXPECT_EQ(glyphsKept(text, 1), glyphsKept(text, 0)) << PLEncodeUTF8(text);
}

// Each part fits by the epsilon, and both together do not.
TEST(LineTruncationTest, EndsAtWidthsThatAreHardlyMissed) {
  const auto text = Cells(u"abcdefgh", {{kQLFontAttributeName, CellFont(10.8)}});
  text->setAttribute({4, 4}, kQLFontAttributeName, CellFont(8));
  const auto line = LineOf(text);
  double width = 56.3998;
  for (int i = 0; i < 6; ++i) width = std::nextafter(width, 0);
  for (int i = 0; i < 12; ++i, width = std::nextafter(width, 60))
    EXPECT_LE(WithEllipsis(line, width, Middle)->object.Width(), width + 0.001);
}

// The line goes on up to the ellipsis as it did, glyph by glyph, and what is left out does not fit.
TEST(LineTruncationTest, KeepsAllClustersThatFit) {
  const struct {
    const char* font;
    std::u16string_view text;
    PLRange colored;
    const char* why;
  } kCases[] = {
      {"DejaVuSans", u"Office waffles", {}, "ligatures"},
      {"NotoSansTamil-Regular", u"உறுப்பு கொடுக்க", {0, 3}, "letters that share glyphs"},
      {"NotoSansTamil-Regular", u"வணக்கம் பொருள்", {8, 1}, "a vowel around its consonant"},
      {"NotoSansDevanagari-Regular", u"कितने किताब", {0, 2}, "a vowel before its consonant"},
      {"NotoSansKannada-Regular", u"ಮತ್ತು ವೈಯಕ್ತಿಕ", {}, "subscripts"},
      {"NotoSansKhmer-Regular", u"អ្នកស្រុកខ្មែរ", {}, "subscripts"},
  };
  for (const auto& [font, characters, colored, why] : kCases) {
    const auto text = TextIn(font, characters);
    if (colored.length) text->setAttribute(colored, kQLForegroundColorAttributeName, PLNumber::Make(1));
    const auto line = LineOf(text);
    const auto glyphsOf = [](const QLLine* of) {
      std::vector<uint16_t> glyphs;
      for (PLIndex i = 0; i < of->object.RunCount(); ++i) {
        const TStorageRange& run = of->object.RunAt(i).storageRange;
        for (PLIndex glyph = 0; glyph < run.Length(); ++glyph)
          if (!run.IsDeleted(glyph)) glyphs.push_back(run.GlyphAt(glyph));
      }
      return glyphs;
    };
    const std::vector<uint16_t> all = glyphsOf(line);
    const double ellipsis = CreateEllipsis(line->object.RunAt(0)).width;
    for (PLIndex end = 0; end < text->length();) {
      const PLRange cluster = QLLineGetRangeOfCharacterClusterAtIndex(line, end, nullptr, nullptr);
      const bool isSpace = characters[size_t(end)] == ' ';
      end = cluster.end();
      const double width = QLLineGetOffsetForStringIndex(line, end, nullptr) + ellipsis + 0.3;
      if (isSpace || width > line->object.Width()) continue;
      const auto cut = WithEllipsis(line, width, End);
      EXPECT_EQ(cut->object.LastRun()->StringRange().location, end) << why;
      const std::vector<uint16_t> kept = glyphsOf(cut);
      EXPECT_TRUE(std::equal(kept.begin(), kept.end() - 1, all.begin())) << why << " up to " << end;
    }
  }
}

// The font has ligatures for LV and NL, where the text has the pairs LL and VN.
TEST(LineTruncationTest, GoesThroughALongClusterOnce) {
  std::u16string flags;
  for (int i = 0; i < 2000; ++i) flags += u"\U0001F1F1\U0001F1F1\U0001F1FB\U0001F1F3";
  const auto line = LineOf(TextIn("NotoColorEmoji", flags));
  const auto cut = WithEllipsis(line, 1000, Middle);
  EXPECT_EQ(cut->object.GlyphCount(), 1) << "only the ellipsis";
}

TEST(LineTruncationTest, EndsWhenNoPartOfASyllableFits) {
  const auto line = LineOf(TextIn("NotoSansMyanmar-Regular", u"င်္ကြေ"));
  for (double width = 0; width < line->object.Width(); ++width) {
    const auto cut =
        PLAdopt(QLLineCreateTruncatedLineWithTokenHandler(line, width, QLLineTruncationType::End, nullptr));
    EXPECT_LE(cut ? cut->object.Width() : 0, width + 0.001);
  }
}

}  // namespace
