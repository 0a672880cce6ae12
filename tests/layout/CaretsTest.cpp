// Carets, hit tests and selections, in cells of 10 points and in DejaVu Sans.
#include <gmock/gmock.h>
#include <quillet/QLRubyAnnotation.h>

#include <cmath>

#include "core/TCharStreamUTF16.h"
#include "platform/system/Program.h"
#include "platform/tracery/DRPath.h"
#include "support/InstalledFonts.h"
#include "support/Runs.h"

namespace {

// The carets from the left: "0:0( 10:0) 10:1( ..." with ( for the edge before a character and ) for that
// behind.
std::string CaretsOf(QLLineRef line) {
  std::string text;
  QLLineEnumerateCaretOffsets(line, [&](double offset, PLIndex character, bool isLeadingEdge, bool*) {
    text += (text.empty() ? "" : " ") + std::to_string(std::lround(offset)) + ":" +
            std::to_string(character) + (isLeadingEdge ? "(" : ")");
  });
  return text;
}

TEST(CaretsTest, StandAtBothEdgesOfEachCharacter) {
  const struct {
    std::u16string text;
    const char* carets;
  } kCases[] = {
      {u"ab", "0:0( 10:0) 10:1( 20:1)"},
      {u"\u05D0\u05D1", "0:1) 10:1( 10:0) 20:0("},
      {u"a\u05D0\u05D1", "0:0( 10:0) 10:2) 20:2( 20:1) 30:1("},
      {u"\u05D0ab", "0:1( 10:1) 10:2( 20:2) 20:0) 30:0("},
      {u"e\u0301b", "0:0( 10:1) 10:2( 20:2)"},
      {u"", "0:0( 0:-1)"},
      {u"a\nb", "0:0( 10:0) 10:1( 10:1) 10:2( 20:2)"},
      {u"\u05D0ab\n", "0:3) 0:3( 0:1( 10:1) 10:2( 20:2) 20:0) 30:0("},
  };
  for (const auto& [text, carets] : kCases)
    EXPECT_EQ(CaretsOf(LineOf(Cells(text))), carets) << PLString::Make(text)->utf8();
  EXPECT_EQ(CaretsOf(LineOf(TextIn("NotoSans-Regular", u"\u200D"))), "0:0( 0:0)") << "an invisible one";
  int visited = 0;
  QLLineEnumerateCaretOffsets(LineOf(Cells(u"ab")),
                              [&](double, PLIndex, bool, bool* stop) { *stop = ++visited == 2; });
  EXPECT_EQ(visited, 2);
}

std::string CaretsOfRun(const std::u16string& text, TPLRef<QLRun> run) {
  const auto length = PLIndex(text.size());
  const auto line = TPLBase_NEW<QLLine>(std::make_shared<TCharStreamUTF16>(text.data(), length));
  line->object.AppendRun(std::move(run));
  line->object.SetStringRange({0, length});
  line->object.LinkRuns();
  return CaretsOf(line);
}

// In a line of one run whose glyphs are written down.
std::string CaretsOfGlyphs(const std::u16string& text, const char* glyphs, uint8_t level = 0) {
  return CaretsOfRun(text,
                     RunOf(GlyphsOf(glyphs), {0, PLIndex(text.size())}, TRun::GlyphOrder::Plain, level));
}

TEST(CaretsTest, StandBetweenTheLettersOfLigatures) {
  EXPECT_EQ(CaretsOfGlyphs(u"fix", "0 1x 2"), "0:0( 3:0) 3:1( 6:1) 6:2( 12:2)");
  EXPECT_EQ(CaretsOfGlyphs(u"ffi", "0 1x 2x"), "0:0( 2:0) 2:1( 4:1) 4:2( 6:2)");
  EXPECT_EQ(CaretsOfGlyphs(u"\u0644\u0627", "1x 0", 1), "0:1) 3:1( 3:0) 6:0(");
  EXPECT_EQ(CaretsOfGlyphs(u"\u0915\u0937", "0 1x"), "0:0( 6:1)") << "letters on top of each other";
  EXPECT_EQ(CaretsOfGlyphs(u"\u182A\u1820", "0 1x"), "0:0( 3:0) 3:1( 6:1)") << "a Mongolian word";
  const auto lamAlef = RunOf(GlyphsOf("1 0"), {0, 2}, TRun::GlyphOrder::Plain, 1);
  lamAlef->run().storageRange.SetAdvance(0, {0, 0});
  EXPECT_EQ(CaretsOfRun(u"\u0644\u0627", lamAlef), "0:1) 3:1( 3:0) 6:0(") << "of two glyphs";
}

// Kerned in right-to-left text: a letter is moved, and its advance is shorter by as much.
TEST(CaretsTest, StandBesideLettersThatKerningMoved) {
  const auto run = RunOf(GlyphsOf("2 1 0"), {0, 3}, TRun::GlyphOrder::Plain, 1);
  run->run().storageRange.SetAdvance(1, {4, 0});
  run->run().storageRange.SetOrigin(1, {-2, 0});
  EXPECT_EQ(CaretsOfRun(u"\u05D0\u05D1\u05D2", run), "0:2) 5:2( 5:1) 10:1( 10:0) 16:0(");
}

TEST(CaretsTest, StandBehindAllOfTheLastPunctuationWhereWanted) {
  const auto run = RunOf(GlyphsOf("0 1"), {0, 2});
  run->run().storageRange.SetOriginalFinalAdvanceWidth(12);
  EXPECT_EQ(CaretsOfRun(u"a\u3002", run), "0:0( 6:0) 6:1( 12:1)");
  SetFeatureEnabled("FullWidthFinalCJKPunctuation", true);
  EXPECT_EQ(CaretsOfRun(u"a\u3002", run), "0:0( 6:0) 6:1( 18:1)");
  SetFeatureEnabled("FullWidthFinalCJKPunctuation", false);
}

TEST(CaretsTest, AreTwoWhereTheDirectionChanges) {
  const struct {
    std::u16string text;
    PLIndex index;
    double primary, secondary;
  } kCases[] = {
      {u"ab\u05D0\u05D1", 0, 0, 0},
      {u"ab\u05D0\u05D1", 1, 10, 10},
      {u"ab\u05D0\u05D1", 2, 20, 40},
      {u"ab\u05D0\u05D1", 3, 30, 30},
      {u"ab\u05D0\u05D1", 4, 20, 40},
      {u"\u05D0\u05D1ab", 2, 0, 20},
      {u"12\u05D0", 0, 10, 30},  // at the start of the line
      {u"ab\u05D0\u05D1 12", 7, 40, 70},
      {u"ab", -5, 0, 0},
      {u"ab", 7, 20, 20},
      {u"be\u0301", 2, 20, 20},  // between a letter and its accent at the end
      {u"", 0, 0, 0},
  };
  for (const auto& [text, index, primary, secondary] : kCases) {
    const auto line = LineOf(Cells(text));
    double other = -1;
    EXPECT_EQ(QLLineGetOffsetForStringIndex(line, index, &other), primary) << index;
    EXPECT_EQ(other, secondary) << index;
  }
  const auto colored = Cells(u"ab\u05D0\u05D1");
  colored->setAttribute({3, 1}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  double behindLast = 0;
  EXPECT_EQ(QLLineGetOffsetForStringIndex(LineOf(colored), 4, &behindLast), 20);
  EXPECT_EQ(behindLast, 40) << "not where the last word changes its colour";

  const auto line = LineOf(Cells(u"ab\u05D0\u05D1"));
  const double ascent = line->object.Ascent(), descent = line->object.Descent();
  const auto path = PLAdopt(QLLineCopyCaretPathForStringIndex(line, 2));
  EXPECT_EQ(path->bounds(), (DRRect{{20, -descent}, {21, ascent + descent}}));
  EXPECT_TRUE(path->contains({20.5, ascent - 0.1}, false));
  EXPECT_FALSE(path->contains({40.5, ascent - 0.1}, false));
  EXPECT_EQ(QLLineCopyCaretPathForStringIndex(LineOf(Cells(u"")), 0), nullptr);
}

TEST(CaretsTest, AreFoundBesideTheLine) {
  const auto latin = LineOf(Cells(u"ab")), hebrew = LineOf(Cells(u"\u05D0\u05D1"));
  EXPECT_EQ(QLLineGetStringIndexForPosition(latin, {-1, 0}), 0);
  EXPECT_EQ(QLLineGetStringIndexForPosition(latin, {99, 0}), 2);
  EXPECT_EQ(QLLineGetStringIndexForPosition(hebrew, {-1, 0}), 2);
  EXPECT_EQ(QLLineGetStringIndexForPosition(hebrew, {99, 0}), 0);
  EXPECT_EQ(QLLineGetStringIndexForPosition(LineOf(Cells(u"")), {0, 0}), -1);
  EXPECT_EQ(QLLineGetStringIndexForPosition(nullptr, {0, 0}), -1);
  double secondary = 7, ascent = 7;
  EXPECT_EQ(QLLineGetOffsetForStringIndex(nullptr, 0, &secondary) + secondary, 0);
  EXPECT_EQ(QLLineGetTypographicBounds(nullptr, &ascent, nullptr, nullptr) + ascent, 0);
}

TEST(CaretsTest, TellTheGlyphsOfACharacter) {
  const auto line = LineOf(Cells(u"xe\u0301\u05D0\u05B8"));
  PLArrayRef glyphs = nullptr;
  DRPathRef path = nullptr;
  EXPECT_EQ(QLLineGetRangeOfCharacterClusterAtIndex(line, 2, &glyphs, &path), (PLRange{1, 2}));
  EXPECT_EQ(Text(glyphs),
            Text(PLArray::Make({PLArray::Make({PLNumber::Make(0).get(), PLNumber::Make(1).get()}).get(),
                                PLArray::Make({PLNumber::Make(0).get(), PLNumber::Make(2).get()}).get()})));
  PLRelease(glyphs);
  PLRelease(path);
  EXPECT_EQ(QLLineGetRangeOfCharacterClusterAtIndex(line, 3, &glyphs, nullptr), (PLRange{3, 2}));
  EXPECT_EQ(glyphs->count(), 2);
  PLRelease(glyphs);
  EXPECT_EQ(QLLineGetRangeOfCharacterClusterAtIndex(line, 5, &glyphs, &path), (PLRange{-1, 0}));
  EXPECT_EQ(glyphs, nullptr);
  EXPECT_EQ(path, nullptr);
}

// --- The same place for all who ask

void ExpectAgreement(const QLLine* line) {
  const PLRange text = QLLineGetStringRange(line);
  DRRect all = DRRectNull;
  for (PLIndex index = text.location; index < text.end();) {
    const PLRange characters = QLLineGetRangeOfCharacterClusterAtIndex(line, index, nullptr, nullptr);
    ASSERT_TRUE(characters.contains(index)) << index;
    const auto path = PLAdopt(QLLineCopyHighlightPathForStringRange(line, characters));
    ASSERT_TRUE(path) << index;
    const DRRect box = path->bounds();
    all = DRRectUnion(all, box);
    const double left = box.origin.x, right = left + box.size.width;
    const PLIndex run = line->object.FindRunWithCharIndex(index);
    const bool isRightToLeft = line->object.RunAt(run).IsRightToLeft();

    double secondary;
    const double primary = QLLineGetOffsetForStringIndex(line, characters.location, &secondary);
    const double edge = isRightToLeft ? right : left;
    constexpr double kKerning = 0.5;  // a caret stands halfway between letters that move together
    EXPECT_LT(std::min(std::abs(primary - edge), std::abs(secondary - edge)), kKerning) << index;

    if (right - left > 1e-6) {
      const PLIndex atLeft = isRightToLeft ? characters.end() : characters.location;
      const PLIndex atRight = isRightToLeft ? characters.location : characters.end();
      EXPECT_EQ(QLLineGetStringIndexForPosition(line, {left + 0.2 * (right - left), 0}), atLeft) << index;
      EXPECT_EQ(QLLineGetStringIndexForPosition(line, {left + 0.8 * (right - left), 0}), atRight) << index;
    }
    index = characters.end();
  }
  EXPECT_NEAR(all.size.width, QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr), 1e-6);
}

TEST(CaretsTest, AgreeWithHitTestsAndSelectionsInLinesOfAnyWidth) {
  const std::u16string kTexts[] = {
      u"The quick (brown) fox, na\u0308ive as ever, jumps over 12 lazy dogs.",
      u"\u0627\u0644\u062B\u0639\u0644\u0628 \u0627\u0644\u0628\u0646\u064A "
      u"\u0627\u0644\u0633\u0631\u064A\u0639 "
      u"\u064A\u0642\u0641\u0632 \u0641\u0648\u0642 15 \u0643\u064E\u0644\u0628\u0627.",
      u"\u05D4\u05E9\u05D5\u05E2\u05DC \u05D4\u05D7\u05D5\u05DD (\u05D4\u05DE\u05D4\u05D9\u05E8) "
      u"\u05E7\u05D5\u05E4\u05E5 \u05DE\u05E2\u05DC 7 \u05DB\u05DC\u05D1\u05D9\u05DD: dogs\n",
      u"One \u05D0\u05D7\u05D3, two (\u05E9\u05E0\u05D9\u05D9\u05DD) 3.5 \u05D5\u05E2\u05D5\u05D3 "
      u"\u062B\u0644\u0627\u062B\u0629 more \U0001D54F.",
  };
  const auto attributes = InFont(DejaVuSans(12));
  for (const std::u16string& text : kTexts) {
    const auto length = PLIndex(text.size());
    const auto string = PLMake<PLAttributedString>(PLString::Make(text).get(), attributes.get());
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(string));
    const auto whole = PLAdopt(QLTypesetterCreateLine(typesetter, {0, 0}));
    for (int step = 1; step <= 80; ++step) {
      const double width = QLLineGetTypographicBounds(whole, nullptr, nullptr, nullptr) * step / 80;
      SCOPED_TRACE(text.empty() ? "" : PLString::Make(text)->utf8() + " in " + std::to_string(width));
      for (PLIndex start = 0; start < length;) {
        const PLIndex count = QLTypesetterSuggestLineBreak(typesetter, start, width);
        ASSERT_GT(count, 0);
        const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {start, count}));
        ASSERT_EQ(QLLineGetStringRange(line), (PLRange{start, count}));
        ExpectAgreement(line);
        const PLRange first = QLLineGetRangeOfCharacterClusterAtIndex(line, start, nullptr, nullptr);
        const TRun::Whitespace space = line->object.GetTrailingWhitespace();
        const double visible = QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr) - space.width;
        EXPECT_TRUE(visible <= width + 0.0002 || first.end() >= start + count - space.characters) << start;
        start += count;
      }
    }
  }
}

// --- For those who join marks with their bases

TEST(CaretsTest, FindMarksThatHaveNoBaseYet) {
  const std::u16string text(12, u'x');
  TLine line(std::make_shared<TCharStreamUTF16>(text.data(), 12));
  line.AppendRun(RunOf(GlyphsOf("0 1m 2m 3 4"), {0, 5}));
  line.AppendRun(RunOf(GlyphsOf("7m 6m 5m"), {5, 3}, TRun::GlyphOrder::Plain, 1));
  line.AppendRun(RunOf(GlyphsOf("8m 9 10 11x"), {8, 4}));
  line.SetStringRange({0, 12});
  line.LinkRuns();
  const struct {
    PLIndex from;
    PLRange found;
    bool hasBase;
  } kCases[] = {
      {0, {0, 3}, true}, {1, {1, 2}, false}, {3, {4, 5}, true}, {5, {5, 4}, false}, {9, {12, 0}, false},
  };
  for (const auto& [from, found, hasBase] : kCases) {
    bool has;
    int direction;
    EXPECT_EQ(line.GetNextUncombinedCharRange(from, &has, &direction), found) << from;
    EXPECT_EQ(has, hasBase) << from;
  }
  TInlineVector<PLIndex, 30> mapped;
  EXPECT_TRUE(line.GetMappedCharsInRange({3, 9}, mapped));
  EXPECT_THAT(std::vector(mapped.begin(), mapped.end()), testing::ElementsAre(3, 4, 7, 6, 5, 8, 9, 10));
}

TEST(CaretsTest, StandBetweenClustersThatCrossRuns) {
  const struct {
    std::u16string text;
    std::vector<PLIndex> starts;
    const char* why;
  } kCases[] = {
      {u"a\u0E49ภาษา", {0, 2, 3, 4, 5}, "a mark of another script"},
      {u"漢\u0332字", {0, 2}, "a mark of another font"},
      {u"א\u0903कमल", {0, 1, 2, 3, 4}, "a mark of the other direction stands alone"},
  };
  for (const auto& [text, starts, why] : kCases) {
    const auto line = LineOf(TextIn("DejaVuSans", text));
    std::vector<PLIndex> found;
    QLLineEnumerateCaretOffsets(line, [&](double, PLIndex character, bool isLeadingEdge, bool*) {
      if (isLeadingEdge) found.push_back(character);
    });
    EXPECT_THAT(found, testing::UnorderedElementsAreArray(starts)) << why;
  }
}

// Neither a colour nor the letter that is asked for changes what belongs together.
TEST(CaretsTest, KeepSyllablesWhole) {
  for (const auto& [font, text] : {std::pair("NotoSansTamil-Regular", u"தந்தை எல்லோரும்"),
                                   {"NotoSansKhmer-Regular", u"កើតមានរូប ស្រុក"},
                                   {"NotoSansKannada-Regular", u"ಮತ್ತು ವೈಯಕ್ತಿಕ ಹಕ್ಕು"}}) {
    const auto plain = LineOf(TextIn(font, text));
    const PLRange all = QLLineGetStringRange(plain);
    std::vector<PLIndex> ends;  // of the clusters
    for (PLIndex start = 0; start < all.length; start = ends.back()) {
      const PLRange cluster = QLLineGetRangeOfCharacterClusterAtIndex(plain, start, nullptr, nullptr);
      ends.push_back(cluster.end());
      for (PLIndex i = start; i < cluster.end(); ++i)
        EXPECT_EQ(QLLineGetRangeOfCharacterClusterAtIndex(plain, i, nullptr, nullptr), cluster) << font << i;
    }
    for (size_t first = 0; first < ends.size(); ++first) {
      const PLIndex start = first ? ends[first - 1] : 0;
      const auto colored = TextIn(font, text);
      colored->setAttribute({start, ends[first] - start}, kQLForegroundColorAttributeName, PLNumber::Make(1));
      const auto line = LineOf(colored);
      const auto hasBorderAt = [&](PLIndex index) {
        const PLArray* const runs = QLLineGetGlyphRuns(line);
        for (PLIndex i = 0; i < runs->count(); ++i)
          if (QLRunGetStringRange(runs->at<QLRun>(i)).location == index) return true;
        return index == all.length;
      };
      EXPECT_TRUE(hasBorderAt(start) && hasBorderAt(ends[first])) << font << start;
      for (PLIndex index = 0; index <= all.length; ++index) {
        double secondary;
        EXPECT_NEAR(QLLineGetOffsetForStringIndex(line, index, &secondary),
                    QLLineGetOffsetForStringIndex(plain, index, nullptr), 0.01)
            << font << " at " << index << " with another colour from " << start;
        EXPECT_NEAR(QLLineGetOffsetForStringIndex(line, index, nullptr), secondary, 0.01);
      }
    }
  }
}

TEST(CaretsTest, FindTheSyllableWhereTheColorChangesWithinIt) {
  constexpr PLRange kSyllable{1, 4};
  for (const std::u16string_view word : {u"មក្រុម", u"នជ្រើក"}) {
    for (PLIndex start = 1; start < kSyllable.end(); ++start) {
      for (PLIndex end = start + 1; end <= kSyllable.end(); ++end) {
        const auto text = TextIn("NotoSansKhmer-Regular", word);
        text->setAttribute({start, end - start}, kQLForegroundColorAttributeName, PLNumber::Make(1));
        const auto line = LineOf(text);
        PLIndex characters = 0;
        for (PLIndex i = 0; i < QLLineGetRunCount(line); ++i)
          characters += QLRunGetStringRange(QLLineGetRunAtIndex(line, i)).length;
        EXPECT_EQ(characters, text->length()) << start << "-" << end;
        for (PLIndex i = kSyllable.location; i < kSyllable.end(); ++i)
          EXPECT_EQ(QLLineGetRangeOfCharacterClusterAtIndex(line, i, nullptr, nullptr), kSyllable)
              << i << " in " << start << "-" << end;
      }
    }
  }
}

TEST(CaretsTest, FindEachCharacterInOneRunWhereRubyCutsASyllable) {
  PLStringRef texts[] = {PLSTR("a"), nullptr, nullptr, nullptr};
  const auto ruby = PLAdopt(QLRubyAnnotationCreate(QLRubyAlignment::Auto, QLRubyOverhang::Neither, 1, texts));
  const auto text = TextIn("NotoSansTamil-Regular", u"ஒ்வொ");
  text->setAttribute({2, 2}, kQLRubyAnnotationAttributeName, ruby);
  const auto line = LineOf(text);
  ASSERT_EQ(QLLineGetRunCount(line), 2);
  EXPECT_EQ(QLRunGetStringRange(QLLineGetRunAtIndex(line, 0)), (PLRange{0, 2}));
  EXPECT_EQ(QLRunGetStringRange(QLLineGetRunAtIndex(line, 1)), (PLRange{2, 2}));
}

// Joined letters take up tracking by kashidas, so no space lies between them.
TEST(CaretsTest, StandBetweenTrackedArabicLetters) {
  const auto text = TextIn("DejaVuSans", u"محمد");
  text->setAttribute({0, 4}, kQLTrackingAttributeName, PLNumber::Make(3));
  const auto line = LineOf(text);
  const TStorageRange& glyphs = line->object.RunAt(0).storageRange;
  for (PLIndex character = 0; character < 4; ++character) {
    double left = 0;
    for (PLIndex i = 0; i < glyphs.Length() && glyphs.StringIndexAt(i) > character; ++i)
      left += glyphs.AdvanceWidthAt(i);
    EXPECT_NEAR(QLLineGetOffsetForStringIndex(line, character + 1, nullptr), left, 1e-6) << character;
  }
}

TEST(CaretsTest, StandInTheMiddleOfLetterSpacing) {
  const auto text = TextIn("DejaVuSans", u"a b");
  text->setAttribute({0, 3}, kQLTrackingAttributeName, PLNumber::Make(4));
  const auto line = LineOf(text);
  double right = 0;
  for (PLIndex i = 0; i < 2; ++i) {
    right += line->object.RunAt(0).storageRange.AdvanceWidthAt(i);
    EXPECT_NEAR(QLLineGetOffsetForStringIndex(line, i + 1, nullptr), right - 2, 1e-6);
  }
}

TEST(CaretsTest, BoundSelections) {
  PLStringRef texts[] = {PLSTR("abcdefgh"), nullptr, nullptr, nullptr};
  const auto ruby = PLAdopt(QLRubyAnnotationCreate(QLRubyAlignment::Auto, QLRubyOverhang::Neither, 1, texts));
  const struct {
    std::u16string text;
    TPLRef<PLDictionary> attributes;  // of the fourth and fifth character
    const char* why;
  } kCases[] = {
      {u"office", PLDictionary::Make({}), "within a ligature"},
      {u"\u0633\u0644\u0627\u0645", PLDictionary::Make({}), "within a ligature of Arabic"},
      {u"ab cd ef", PLDictionary::Make({{kQLRubyAnnotationAttributeName, ruby}}), "no gap before ruby"},
      {u"ab cd ef", PLDictionary::Make({{kQLTextEncapsulationAttributeName, PLDictionary::Make({}).get()}}),
       "nor before a platter"},
      {u"ab cd ef", PLDictionary::Make({{kQLTrackingAttributeName, PLNumber::Make(3).get()}}),
       "letters share the space between them"},
  };
  for (const auto& [text, attributes, why] : kCases) {
    const auto string = TextIn("DejaVuSans", text);
    for (const PLDictionary::Entry& entry : attributes->entries())
      string->setAttribute({3, 2}, PLCast<PLString>(entry.key), entry.value);
    const auto line = LineOf(string);
    const double width = QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr);
    const bool isRightToLeft = QLLineIsRightToLeft(line);
    for (PLIndex end = 1; end < string->length(); ++end) {
      const DRRect box = PLAdopt(QLLineCopyHighlightPathForStringRange(line, {0, end}))->bounds();
      const double caret = QLLineGetOffsetForStringIndex(line, end, nullptr);
      EXPECT_NEAR(box.origin.x, isRightToLeft ? caret : 0, 1e-6) << why << end;
      EXPECT_NEAR(box.origin.x + box.size.width, isRightToLeft ? width : caret, 1e-6) << why << end;
    }
  }
}

// As a search does that finds a part of a conjunct, of an emoji or of an accented letter.
TEST(CaretsTest, SelectClustersWhole) {
  const struct {
    const char* font;
    std::u16string_view text;
    PLRange cluster;
  } kCases[] = {
      {"NotoSansDevanagari-Regular", u"नमस्ते", {2, 4}},
      {"NotoSansKhmer-Regular", u"មក្រុម", {1, 4}},
      {"DejaVuSans", u"xe\u0301\u0323y", {1, 3}},
      {"DejaVuSans", u"א\u05B8\u05BCב", {0, 3}},
  };
  for (const auto& [font, text, cluster] : kCases) {
    const auto line = LineOf(TextIn(font, text));
    const auto boundsOf = [&](PLRange range) {
      return PLAdopt(QLLineCopyHighlightPathForStringRange(line, range))->bounds();
    };
    EXPECT_GT(boundsOf(cluster).size.width, 1) << font;
    for (PLIndex i = cluster.location; i < cluster.end(); ++i)
      EXPECT_EQ(boundsOf({i, 1}), boundsOf(cluster)) << font << " at " << i;
  }
}

TEST(CaretsTest, SelectARectangleForEachPieceOnTheScreen) {
  const auto line = LineOf(TextIn("DejaVuSans", u"ab אב cd"));
  const auto countPieces = [&](PLRange range) {
    int pieces = 0;
    DRPathApply(PLAdopt(QLLineCopyHighlightPathForStringRange(line, range)),
                [&](const DRPathElement& element) { pieces += element.kind == DRPathElementKind::Move; });
    return pieces;
  };
  EXPECT_EQ(countPieces({0, 8}), 1);
  EXPECT_EQ(countPieces({1, 3}), 2);
}

TEST(CaretsTest, FindAClusterForEveryCharacter) {
  const auto text = TextIn("DejaVuSans", u"\u200B\U000E0001र्क्षिো\u200Bর্কো");
  for (PLIndex colored = 0; colored < text->length(); colored += 3) {
    text->setAttribute({colored, 1}, kQLForegroundColorAttributeName, PLNumber::Make(1));
    const auto line = LineOf(text);
    for (PLIndex i = 0; i < text->length(); ++i)
      EXPECT_TRUE(QLLineGetRangeOfCharacterClusterAtIndex(line, i, nullptr, nullptr).contains(i)) << i;
  }
}

}  // namespace
