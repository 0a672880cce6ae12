// Justification with fonts that have no 'just' table.
#include <quillet/QLRunDelegate.h>

#include <cmath>

#include "platform/plinth/PLLocale.h"
#include "support/ClientGlyphs.h"
#include "support/Documents.h"
#include "support/FontNames.h"
#include "support/Frames.h"
#include "support/Spacing.h"

namespace {

using Specifier = QLParagraphStyleSpecifier;
using Kashidas = std::map<PLIndex, double>;

double WidthOf(const QLLine* line) { return line->object.Width(); }

// At 10 points a space grows by 5 on a side and a letter by 1.445; both shrink by 0.43.
TEST(Justification, SharesOutTheGapByPriorities) {
  constexpr uint64_t kLimited = kQLLineJustificationLimitsCompression,
                     kOver = kQLLineJustificationAllowsOverflow;
  const struct {
    const char16_t* text;
    double width;
    const char* advances;
    const char* why;
    uint64_t options = 0;
    double factor = 1;
  } cases[] = {
      {u"ab cd", 54, "10 10 14 10 10", "spaces first, and on their right only"},
      {u"ab cd", 58, "11.2 10 15.6 11.2 10", "then letters, but not before a space or at the ends"},
      {u"ab cd", 80, "12.89 10 34.22 12.89 10", "spaces take what is beyond all limits"},
      {u"abc", 40, "15 15 10", "or letters, when there is no space"},
      {u"ሀ፡ሀ", 60, "6.18 47.64 6.18", "the colon of Ethiopic is a space"},
      {u"漢字 a", 43.945, "11.45 10 12.5 10", "ideographs at once with spaces"},
      {u"ab cd", 54, "10 10 12 10 10", "half of the gap", 0, 0.5},
      {u"ab cd", 54, "10 10 10 10 10", "a factor that is no number", 0, std::nan("")},
      {u"ab cd ", 50.0001, "10 10 10 10 10 10", "too small a gap"},
      {u"a  b", 44, "10 12 12 10", "each of two spaces"},
      {u"a\u2009b\u00A0c", 54, "10 10 10 14 10", "no thin space, but one that only forbids a break"},
      {u"\u2009\u2009ab c", 80, "10 10 12.89 10 27.11 10", "nor what stands beside one"},
      {u"a……——b", 66, "12 10 12 10 12 10", "an ellipsis of six dots, and a long dash"},
      {u"a b  ", 34, "10 14 10 0 0", "white space at the end loses its width"},
      {u"אב ג ", 44, "0 10 14 10 10", "which is on the left here"},
      {u"a\u0301b", 22, "10 2 10", "a mark stays on its base"},
      {u"אב\u05B8ג", 34, "12 0 12 10", "also from right to left"},
      {u"a b\tc d", 90, "10 10 10 26 10 14 10", "only behind the last tab"},
      {u"a b\t", 90, "10 10 10 26", "where there may be nothing"},
      {u"a", 30, "10", "nothing to space out"},
      {u"ab cd", 49.8, "10 10 9.8 10 10", "spaces shrink first"},
      {u"abc", 26, "8 8 10", "beyond the limits"},
      {u"abc", 26, "null", "unless that is forbidden", kLimited},
      {u"abc", 26, "9.7 9.7 10", "3 % of the size at most", kLimited | kOver},
      {u"a", 5, "null", "nothing to shrink"},
  };
  for (const auto& c : cases) {
    const auto line = LineOf(Cells(c.text));
    const std::string before = AdvancesOf(line);
    EXPECT_EQ(AdvancesOf(Justified(line, c.width, c.options, c.factor)), c.advances) << c.why;
    EXPECT_EQ(AdvancesOf(line), before) << c.why;
  }
}

TEST(Justification, KeepsCaretsAtTheLettersOfWords) {
  for (const auto* const text : {u"ab cd", u"\u05D0\u05D1 \u05D2\u05D3"}) {
    const auto line = Justified(LineOf(Cells(text)), 54);
    const bool isRightToLeft = text[0] > 'a';
    const auto offsetOf = [&](PLIndex index) {
      const double offset = QLLineGetOffsetForStringIndex(line, index, nullptr);
      return isRightToLeft ? 54 - offset : offset;
    };
    EXPECT_EQ(offsetOf(2), 20);
    EXPECT_EQ(offsetOf(3), 34);
  }
}

TEST(Justification, TakesLigaturesApartWhereItMovesLetters) {
  const auto namesWith = [](double gap, PLDictionaryRef attributes) {
    const auto line =
        PLAdopt(QLLineCreateHyphenatedLineWithOffset(LineOf(u"a fix", attributes), 0, 0, PLSTR("-"), 0));
    const auto wider = Justified(line, WidthOf(line) + gap);
    EXPECT_NEAR(WidthOf(wider), WidthOf(line) + gap, 1e-9);
    return NamesOf(wider->object);
  };
  const auto plain = InFont(DejaVuSans(10));
  EXPECT_EQ(namesWith(4, plain), "a space fi x | hyphen") << "the space takes it all";
  EXPECT_EQ(namesWith(9, plain), "a space f i x | hyphen");
  EXPECT_EQ(namesWith(-0.1, plain), "a space fi x | hyphen") << "letters move together";
  EXPECT_EQ(NamesOf(Justified(LineOf(u"fi\tab", plain), 90)->object), "fi space a b") << "before a tab";
  const auto asked =
      With({{kQLFontAttributeName, DejaVuSans(10)}, {kQLLigatureAttributeName, PLNumber::Make(1)}});
  EXPECT_EQ(namesWith(9, asked), "a space fi x | hyphen") << "unless the text asks for them";

  const auto tifinagh = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansTifinagh-Regular"), 10, nullptr));
  const auto line = LineOf(u"ⵏ⵿ⴾⵎ⵿ⵜ", InFont(tifinagh));
  EXPECT_EQ(Justified(line, WidthOf(line) + 9)->object.GlyphCount(), line->object.GlyphCount())
      << "nor in a script that needs them";
}

// A ligature may be two glyphs, of which the second one has its own form beside the first one.
TEST(Justification, TakesApartWhatJoinsLettersOfTwoGlyphs) {
  constexpr uint16_t kF = 2, kI = 3, kJoinedI = 4;
  const auto coverage = [](int glyph) { return TableWriter().u16({1, 1, glyph}); };
  const auto lookup = [](int type, const TableWriter& subtable) {
    return TableWriter().u16({type, 0, 1}).offset16(subtable);
  };
  const auto context = TableWriter().u16({3, 2, 1}).offset16(coverage(kF)).offset16(coverage(kI)).u16({1, 1});
  const auto change = TableWriter().u16({1}).offset16(coverage(kI)).u16({kJoinedI - kI});
  const auto lookups = TableWriter().u16({2}).offset16(lookup(5, context)).offset16(lookup(1, change));
  const auto features = TableWriter().u16({1}).u32(Tag("liga")).offset16(TableWriter().u16({0, 1, 0}));
  const auto script = TableWriter().offset16(TableWriter().u16({0, 0xFFFF, 1, 0})).u16({0});
  const auto scripts = TableWriter().u16({1}).u32(Tag("DFLT")).offset16(script);
  const auto gsub = TableWriter().u16({1, 0}).offset16(scripts).offset16(features).offset16(lookups);
  const auto face = FixtureFace("Plain.ttf", {{Tag("cmap"), CharacterMapTable({{U'f', kF}, {U'i', kI}})},
                                              {Tag("GSUB"), BytesOf(gsub)}});
  const auto secondGlyph = [](const TPLRef<QLLine>& line) {
    return line->object.RunAt(0).storageRange.GlyphAt(1);
  };
  const auto line = LineOf(u"fif", InFont(FontOf(face, 10)));
  EXPECT_EQ(secondGlyph(line), kJoinedI);
  EXPECT_EQ(secondGlyph(Justified(line, WidthOf(line) + 9)), kI);
}

TEST(Justification, ReachesAcrossRuns) {
  const auto colored = Cells(u"ab\u0301c");
  colored->setAttribute({2, 1}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  EXPECT_EQ(AdvancesOf(Justified(LineOf(colored), 34)), "12 10 2 10") << "a mark of another colour";
  const auto ellipsis = Cells(u"a……b");
  ellipsis->setAttribute({2, 1}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  EXPECT_EQ(AdvancesOf(Justified(LineOf(ellipsis), 44)), "12 10 12 10");

  QLRunDelegateCallbacks callbacks{};
  callbacks.getWidth = [](void*) { return 10.0; };
  for (const PLIndex place : {0, 1}) {
    const auto text = Cells(u"abcd");
    text->setAttribute({place, 1}, kQLRunDelegateAttributeName,
                       PLAdopt(QLRunDelegateCreate(&callbacks, nullptr)));
    const auto line = Justified(LineOf(text), 50);
    EXPECT_NEAR(WidthOf(line), 50, 1e-9);
    EXPECT_EQ(line->object.RunAt(place).storageRange.Width(), 10);
    if (place == 0) continue;
    EXPECT_EQ(line->object.RunAt(0).Width(), 12.5);
    EXPECT_EQ(line->object.RunAt(2).InitialAdvance().width, 2.5) << "as much on both sides";
  }
  const auto text = Cells(u"ab c d");
  text->setAttribute({3, 1}, kQLRunDelegateAttributeName, PLAdopt(QLRunDelegateCreate(&callbacks, nullptr)));
  EXPECT_EQ(AdvancesOf(Justified(LineOf(text), 66)), "10 10 13 10 13 10") << "spaces on both sides";
}

TEST(Justification, MovesNoJoinedLettersApart) {
  const std::pair<const char16_t*, const char16_t*> texts[] = {
      {u"NotoSansSyriac-Regular", u"ܫܠܡ. ܥܠ"},
      {u"NotoSansMongolian-Regular", u"ᠮᠣᠩ ᠮᠣ"},
      {u"NotoSansNKo-Regular", u"ߒߞߏ ߒߞ"},
      {u"NotoSansAdlam-Regular", u"𞤀𞤁 𞤀𞤁"},
      {u"NotoSansDevanagari-Regular", u"अधिक है"},  // nor those under a headline
      {u"NotoNastaliqUrdu-Regular", u"بێت نے"},    // the font lacks the second letter
      {u"NotoNastaliqUrdu-Regular", u"Microsoft نے"},
  };
  for (const auto& [name, text] : texts) {
    const auto line = LineOf(text, InFont(PLAdopt(QLFontCreateWithName(PLString::Make(name), 10, nullptr))));
    const auto wider = Justified(line, WidthOf(line) + 40);
    for (PLIndex run = 0; run < line->object.RunCount(); ++run) {
      const TStorageRange &before = line->object.RunAt(run).storageRange,
                          &after = wider->object.RunAt(run).storageRange;
      ASSERT_EQ(after.Length(), before.Length()) << PLEncodeUTF8(text);
      for (PLIndex i = 0; i < before.Length(); ++i) {
        const double space = before.PropsAt(i) & kGlyphWhitespace ? 40 : 0;
        EXPECT_NEAR(after.AdvanceWidthAt(i) - before.AdvanceWidthAt(i), space, 1e-6) << PLEncodeUTF8(text);
      }
    }
  }
}

// In Dhivehi, whose letters do not join. The comma comes from another font than they do.
TEST(Justification, MovesLettersApartBesideAnArabicComma) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("DejaVuSans"), 10, nullptr));
  const auto line = LineOf(u"ދިވެހި، ދިވެހި", InFont(font)), wider = Justified(line, WidthOf(line) + 20);
  const auto widthOfTwoLetters = [](const QLLine* of) {
    return WidthOf(of) - QLLineGetOffsetForStringIndex(of, 4, nullptr);
  };
  EXPECT_GT(widthOfTwoLetters(wider), widthOfTwoLetters(line) + 0.1);
}

TEST(Justification, KeepsPunctuationAtWordsThatAreWrittenWithoutSpaces) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoSansMyanmar-Regular"), 10, nullptr));
  const auto line = LineOf(u"စာ၊စာ", InFont(font)), wider = Justified(line, WidthOf(line) + 6);
  const auto caretAt = [](const QLLine* of, PLIndex index) {
    return QLLineGetOffsetForStringIndex(of, index, nullptr);
  };
  EXPECT_NEAR(caretAt(wider, 2), caretAt(line, 2), 0.01);
  EXPECT_GT(caretAt(wider, 3), caretAt(line, 3) + 1);
}

TEST(Justification, KeepsKoreanBracketsAtTheirWord) {
  const auto line =
      LineOf(u"『책』 책", InFont(PLAdopt(QLFontCreateUIFontForLanguage(kQLUIFontSystem, 10, nullptr))));
  const auto wider = Justified(line, WidthOf(line) + 4);
  EXPECT_NEAR(QLLineGetOffsetForStringIndex(wider, 3, nullptr),
              QLLineGetOffsetForStringIndex(line, 3, nullptr), 1e-6);
}

TEST(Justification, LetsPunctuationHang) {
  const uint64_t options = kQLLineBoundsHangingPunctuation;
  const QLParagraphStyleSetting setting{Specifier::LineBoundsOptions, sizeof options, &options};
  const auto style = PLAdopt(QLParagraphStyleCreate(&setting, 1));
  const auto line =
      Justified(LineOf(Cells(u"\u2018ab,\u2019", {{kQLParagraphStyleAttributeName, style}})), 50);
  EXPECT_EQ(line->object.GetLeftHangingWidth(), 10);
  EXPECT_EQ(AdvancesOf(line), "10 40 10 10 10") << "a and b stand at the margins";
}

// At 10 points a preferred place takes 8 before any other takes anything.
TEST(Justification, LengthensArabicWordsByKashidas) {
  const struct {
    const char16_t* text;
    double gap;
    Kashidas kashidas;
    const char* why;
  } cases[] = {
      {u"سلم", 6, {{1, 6}}, "after an initial seen"},
      {u"بحسن", 6, {{1, 6}}, "before the marked letter, once the word has ended"},
      {u"سلم", 13, {{1, 8}, {2, 5}}, "then at all other joins"},
      {u"بب بب", 42, {{1, 16}, {4, 16}}, "beyond its limit, the gap is shared with the space"},
      {u"بَب", 6, {{2, 6}}, "behind a vowel sign"},
      {u" بب بلا", 6, {{2, 3}, {5, 3}}, "a space at the start and a lam-alef at the end"},
      {u"a بب b", 6, {{3, 6}}, "Latin text waits on both sides"},
      {u"ab سلم", 10, {{4, 8}, {5, 2}}, "also for the joins that come second"},
      {u"بڵاو", 6, {{1, 6}}, "not inside the lam-alef of Kurdish"},
      {u"ۏد ۏب", 6, {}, "nor behind a letter that only Kurdish has"},
      {u"بیک", 6, {{1, 6}}, "the yeh and kaf of Persian are known too"},
      {u"نییە لە", 6, {{1, 6}}, "a vowel that ends most words takes none itself"},
      {u"دار دار", 6, {}, "letters that don't join leave it to the spaces"},
  };
  const auto font = DejaVuSans(10);
  for (const auto& c : cases) {
    const auto line = LineOf(c.text, InFont(font));
    const auto wider = Justified(line, WidthOf(line) + c.gap);
    EXPECT_EQ(KashidasOf(wider), c.kashidas) << c.why;
    EXPECT_NEAR(WidthOf(wider), WidthOf(line) + c.gap, 1e-9) << c.why;
    EXPECT_EQ(KashidasOf(Justified(line, WidthOf(line) - 1, kQLLineJustificationAllowsOverflow)), Kashidas());
  }
}

TEST(Justification, LengthensWordsOfSeveralColours) {
  for (const std::u16string_view text : {u"محمد هنا", u"مُحَمَّد هنا", u"هُ النَّاسِ"}) {
    const auto lineWith = [&](double tracking, PLRange colored) {
      const auto string = PLMake<PLMutableAttributedString>(PLString::Make(text), InFont(DejaVuSans(10)));
      string->setAttribute({0, string->length()}, kQLTrackingAttributeName, PLNumber::Make(tracking));
      string->setAttribute(colored, kQLForegroundColorAttributeName, PLNumber::Make(1));
      return LineOf(string);
    };
    const auto tracked = lineWith(3, {}), plain = lineWith(0, {});
    const Kashidas justified = KashidasOf(Justified(plain, WidthOf(plain) + 12));
    EXPECT_EQ(justified.size(), 2u);
    for (PLIndex i = 0; i < PLIndex(text.size()); ++i) {
      EXPECT_EQ(KashidasOf(lineWith(3, {i, 1})), KashidasOf(tracked)) << i;
      EXPECT_EQ(KashidasOf(Justified(lineWith(0, {i, 1}), WidthOf(plain) + 12)), justified) << i;
    }
  }
}

TEST(Justification, LengthensTheGlyphsOfAClient) {
  auto string = PLString::Make(u"سلم بب");
  const auto attributes = InFont(DejaVuSans(10));
  const auto own = LineOf(string->view(), attributes);
  std::vector<GlyphEntry> entries;
  const TStorageRange& glyphs = own->object.RunAt(0).storageRange;
  for (PLIndex i = glyphs.Length(); i-- > 0;) entries.push_back(glyphs.GetGlyphEntry(i));
  ClientGlyphs client(entries);
  const auto copy = [](PLIndex start, PLIndex length, void* text) {
    return PLStringRef(PLString::Make(static_cast<PLString*>(text)->view({start, length})).detach());
  };
  const auto levels = [](PLIndex, PLIndex, void*) -> const uint8_t* {
    static constexpr uint8_t kLevels[] = {1, 1, 1, 1, 1, 1};
    return kLevels;
  };
  const auto run = PLAdopt(static_cast<const PLObject*>(QLRunCreateMutableRunsWithStorageAndOptions(
      client.storage(), {}, attributes, kQLRunReordersGlyphs | kQLRunRightToLeft, copy, levels,
      const_cast<PLString*>(string.get()))));
  const auto typesetter =
      PLAdopt(QLTypesetterCreateWithRunArray(PLArray::Make({run.get()}), string, nullptr, nullptr));
  const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {}));
  EXPECT_EQ(AdvancesOf(Justified(line, 70), true), AdvancesOf(Justified(own, 70), true));
  EXPECT_EQ(AdvancesOf(line, true), AdvancesOf(own, true));
}

TEST(Justification, KnowsTextThatKashidasSuit) {
  const auto suits = [](std::u16string_view text) {
    return QLStringIsSuitableForArabicJustification(PLString::Make(text));
  };
  EXPECT_TRUE(suits(u"سلام، 12 (عليكم)"));
  for (const auto* text : {u"", u"سلام a", u"سلام\nعليكم", u"دار", u"12"}) EXPECT_FALSE(suits(text));
  EXPECT_FALSE(QLStringIsSuitableForArabicJustification(nullptr));
  PLLocaleSetPreferredLanguages(PLArray::Make({PLSTR("ur")}));
  EXPECT_FALSE(suits(u"سلام"));
}

// --- Real text

constexpr std::u16string_view kArabic = u"يولد جميع الناس أحرارا متساوين في الكرامة والحقوق بلا تمييز";

// A click beside a caret finds the place in the text that has this caret.
void ExpectCaretsAgreeWithHits(const QLLine* line) {
  const auto& carets = line->object.GetCarets();
  for (size_t i = 0; i + 1 < carets.size(); ++i) {
    const auto &left = carets[i], &right = carets[i + 1];
    if (left.isRightEdge || right.offset - left.offset < 0.5) continue;
    for (const auto& [caret, inward] : {std::pair(left, 0.1), {right, -0.1}}) {
      const PLIndex index = QLLineGetStringIndexForPosition(line, {caret.offset + inward, 0});
      ASSERT_EQ(index, caret.character + !caret.isLeadingEdge);
      double secondary;
      const double primary = QLLineGetOffsetForStringIndex(line, index, &secondary);
      ASSERT_THAT(caret.offset,
                  testing::AnyOf(testing::DoubleNear(primary, 1e-9), testing::DoubleNear(secondary, 1e-9)))
          << index;
    }
  }
}

// A letter of 10 points takes at most 2.89 with the next one.
TEST(Justification, SpacesOutNoSingleWordsOfColumns) {
  const auto alignment = QLTextAlignment::Justified;
  const QLParagraphStyleSetting setting{Specifier::Alignment, sizeof alignment, &alignment};
  const auto style = PLAdopt(QLParagraphStyleCreate(&setting, 1));
  const auto text = Cells(u"abc abcdefgh", {{kQLParagraphStyleAttributeName, style}});
  const auto firstLineIn = [&](double width) {
    return AdvancesOf(FrameOf(text, DRSize{width, 1e4})->object.GetLineAtIndex(0));
  };
  EXPECT_EQ(firstLineIn(35), "12.5 12.5 10 0");
  EXPECT_EQ(firstLineIn(80), "10 10 10 0");
}

TEST(Justification, FillsColumnsOfAnyWidth) {
  const struct {
    const char* font;
    std::u16string_view text;
  } cases[] = {
      {"DejaVuSans", u"The first office staff find fluffy waffles, naïve cafe\u0301s and AVATARS difficult"},
      {"DejaVuSans", kArabic},
      {"NotoNaskhArabic-Regular", u"بِسْمِ اللَّهِ الرَّحْمَٰنِ الرَّحِيمِ 123 and Latin الحمد لله رب العالمين، لا إله"},
      {"NotoSans-Regular", u"כל בני אדם נולדו בני חורין and equal ושווים בערכם ובזכויותיהם"},
      {"NotoSans-Regular", u"सभी मनुष्यों को गौरव और अधिकारों के मामले में जन्मजात स्वतन्त्रता प्राप्त है"},
      {"NotoSansCJKjp-Regular",
       u"すべての人間は、生まれながらにして自由であり、かつ、「尊厳」と権利とについて平等である。"},
  };
  const auto alignment = QLTextAlignment::Justified;
  const QLParagraphStyleSetting setting{Specifier::Alignment, sizeof alignment, &alignment};
  const auto style = PLAdopt(QLParagraphStyleCreate(&setting, 1));
  for (const auto& [font, sentence] : cases) {
    const auto string = PLString::Make(std::u16string(sentence) + u" " + std::u16string(sentence));
    const auto attributes =
        With({{kQLFontAttributeName, FontNamed(font)}, {kQLParagraphStyleAttributeName, style}});
    const auto text = PLMake<PLAttributedString>(string.get(), attributes.get());
    for (int step = 0; step < 200; ++step) {
      const double width = 100 + 1.13 * step;
      SCOPED_TRACE(PLEncodeUTF8(sentence) + " in " + std::to_string(width));
      const auto frame = FrameOf(text, DRSize{width, 1e4});
      const auto count = std::ssize(frame->object.LineOrigins());
      ASSERT_GT(count, 1);
      for (PLIndex i = 0; i + 1 < count; ++i) {
        const QLLine* const line = frame->object.GetLineAtIndex(i);
        ASSERT_NO_FATAL_FAILURE(ExpectCaretsAgreeWithHits(line)) << "line " << i;
        const double reached = WidthOf(line) - line->object.GetHangingWidth();
        const auto words = string->view(line->object.StringRange());
        const bool isOneWord = words.find(u' ') >= words.size() - 1;
        if (isOneWord && reached < width) continue;
        ASSERT_NEAR(reached, width, 0.001) << "line " << i;
        ASSERT_EQ(frame->object.LineOrigins()[size_t(i)].x, 0);
      }
    }
  }
}

TEST(Justification, KeepsSyllablesOfSeveralColoursTogether) {
  const std::pair<const char*, std::u16string_view> words[] = {{"NotoSansDevanagari-Regular", u"अधिक"},
                                                               {"NotoSansTamil-Regular", u"பற்றிய"},
                                                               {"NotoSansTelugu-Regular", u"వ్యక్తి"}};
  for (const auto& [font, word] : words) {
    const auto advancesWith = [&](PLRange colored) {
      const auto text = PLMake<PLMutableAttributedString>(PLString::Make(word), InFont(FontNamed(font)));
      text->setAttribute(colored, kQLForegroundColorAttributeName, PLNumber::Make(1));
      const std::string justified = AdvancesOf(Justified(LineOf(text), 90));
      text->setAttribute({0, text->length()}, kQLKernAttributeName, PLNumber::Make(3));
      return std::pair(AdvancesOf(LineOf(text)), justified);
    };
    const auto plain = advancesWith({});
    for (PLIndex i = 0; i < std::ssize(word); ++i) EXPECT_EQ(advancesWith({i, 1}), plain) << font << i;
  }
}

TEST(Justification, SpacesOutVerticalLines) {
  const auto text = PLMake<PLMutableAttributedString>(PLString::Make(u"平成12年"),
                                                      InFont(FontNamed("NotoSansCJKjp-Regular")));
  text->setAttribute({2, 2}, kQLHorizontalInVerticalFormsAttributeName, PLNumber::Make(2));
  const auto options = With({{kQLTypesetterOptionVerticalLayout, kPLBooleanTrue}});
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(text, options));
  const auto line = Justified(PLAdopt(QLTypesetterCreateLine(typesetter, {})), 57);
  EXPECT_EQ(AdvancesOf(line), "15 15 6 9 12") << "but not between digits that stand side by side";
}

TEST(Justification, KeepsEveryCaretOfArabicText) {
  const auto line = LineOf(kArabic, InFont(DejaVuSans(12)));
  const auto wider = Justified(line, 2 * WidthOf(line));
  for (PLIndex i = 0; i < std::ssize(kArabic); ++i)
    EXPECT_GT(QLLineGetOffsetForStringIndex(wider, i, nullptr),
              QLLineGetOffsetForStringIndex(wider, i + 1, nullptr))
        << i;
}

// Work by the square of their number would take minutes.
TEST(Justification, CanBeUndoneAfterManyKashidas) {
  std::u16string words;
  for (int i = 0; i < 40; ++i) words += u"بب ";
  const auto line = LineOf(words, InFont(DejaVuSans(10)));
  const auto wide = Justified(line, 3e6);
  ASSERT_GT(QLLineGetGlyphCount(wide), 500'000);
  EXPECT_EQ(KashidasOf(PLAdopt(QLLineCreateHyphenatedLineWithOffset(wide, 0, 0, PLSTR("-"), 0))), Kashidas());
}

TEST(Justification, LeavesKashidasOutOfTheTextOfDocuments) {
  for (const char* const font : {"DejaVuSans", "NotoNaskhArabic-Regular"}) {
    const auto line = Justified(LineOf(kArabic, InFont(FontNamed(font))), 560);
    ASSERT_GT(KashidasOf(line).size(), 10u);
    auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 600, 60));
    DRContextSetTextPosition(document, 20, 20);
    QLLineDraw(line, document);
    document = nullptr;
    EXPECT_EQ(TextOfDocument(PathOfDocument()), PLEncodeUTF8(kArabic)) << font;
    EXPECT_FALSE(HasGlyphsFor("0640", PathOfDocument())) << font;
  }
}

}  // namespace
