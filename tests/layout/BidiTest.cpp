// The order of text that runs in both directions.
#include <gmock/gmock.h>
#include <quillet/QLParagraphStyle.h>
#include <unicode/ubidi.h>

#include <numeric>

#include "support/Cells.h"
#include "support/InstalledFonts.h"

namespace {

using testing::ElementsAre;

// The characters of a line from left to right.
std::vector<int> OrderOf(const TLine& line) {
  std::vector<int> order;
  for (PLIndex r = 0; r < line.RunCount(); ++r)
    for (PLIndex i = 0; i < line.RunAt(r).GlyphCount(); ++i)
      order.push_back(int(line.RunAt(r).storageRange.StringIndexAt(i)));
  return order;
}

std::vector<int> OrderByICU(const std::u16string& text, UBiDiLevel base) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), ubidi_close);
  ubidi_setPara(bidi.get(), text.data(), int32_t(text.size()), base, nullptr, &status);
  std::vector<int> order(text.size());
  ubidi_getVisualMap(bidi.get(), order.data(), &status);
  return order;
}

TPLRef<QLParagraphStyle> StyleWith(QLWritingDirection direction) {
  const QLParagraphStyleSetting setting{QLParagraphStyleSpecifier::BaseWritingDirection, sizeof direction,
                                        &direction};
  return PLAdopt(const_cast<QLParagraphStyle*>(QLParagraphStyleCreate(&setting, 1)));
}

const std::u16string kTexts[] = {
    u"plain text",
    u"\u05D0\u05D1\u05D2 \u05D3",
    u"see \u05D0\u05D1\u05D2 there",
    u"\u05D0\u05D1 latin \u05D2\u05D3",
    u"\u05D0\u05D1 123 \u05D2\u05D3",
    u"price \u05D0\u05D1 12,50 \u05D2 (or 7) \u05D3",
    u"\u0627\u0644 12-34 \u0628 ab 5",
    u"a (\u05D0\u05D1) b",
    u"a (\u05D0 b) \u05D1",
    u"(a) \u05D0 [b] \u05D1!",
    u"\u05D0\u05B8\u05D1 e\u0301\u05D2\u05B8",
    u"\u0628\u064E\u0628 1\u064E",
    u"\u05D0 \"ab \u05D1 cd\" \u05D2",
    u"1 + 2 = \u05D0 - 3%",
    u"\u05D0\u05D1\nabc \u05D2\u05D3",
};

TEST(BidiTest, OrdersTextAsUnicodeSays) {
  for (const std::u16string& text : kTexts) {
    const std::pair<QLWritingDirection, UBiDiLevel> kDirections[] = {
        {QLWritingDirection::Natural, UBIDI_DEFAULT_LTR},
        {QLWritingDirection::LeftToRight, 0},
        {QLWritingDirection::RightToLeft, 1},
    };
    if (text.find(u'\n') != text.npos) continue;
    for (const auto& [direction, base] : kDirections) {
      const auto line = LineOf(Cells(text, {{kQLParagraphStyleAttributeName, StyleWith(direction)}}));
      EXPECT_EQ(OrderOf(line->object), OrderByICU(text, base))
          << PLString::Make(text)->utf8() << ", " << int(base);
    }
  }
}

TEST(BidiTest, OrdersTextFromProvidersToo) {
  struct Client {
    const PLAttributedString& text;
    PLIndex size;  // of a block
  };
  const auto provide = [](PLIndex index, PLIndex* count, PLDictionaryRef* given,
                          void* refCon) -> const char16_t* {
    const auto& [text, size] = *static_cast<const Client*>(refCon);
    PLRange stretch;
    *given = text.attributesAt(index, &stretch);
    *count = std::min(size, stretch.end() - index);
    return index < text.length() ? text.string()->units() + index : nullptr;
  };
  const auto string = Cells(u"\u05D0 b (1)\n+49 (0)30 12\n\u05D1 a b c");
  string->setAttribute({23, 5}, kQLWritingDirectionAttributeName, PLNumber::Make(1));
  const auto ordersOf = [](QLTypesetterRef typesetter) {
    std::vector<std::vector<int>> orders;
    for (const PLRange line : {PLRange{0, 8}, {8, 13}, {21, 7}})
      orders.push_back(OrderOf(PLAdopt(QLTypesetterCreateLine(typesetter, line))->object));
    return orders;
  };
  const auto expected = ordersOf(PLAdopt(QLTypesetterCreateWithAttributedString(string)));
  for (const PLIndex size : {1, 7, 100}) {
    Client client{*string, size};
    const auto typesetter = PLAdopt(QLTypesetterCreateWithUniCharProvider(provide, nullptr, &client));
    EXPECT_EQ(ordersOf(typesetter), expected) << "in blocks of " << size;
  }
}

TEST(BidiTest, FindsTheDirectionOfEachParagraph) {
  const auto text = Cells(u"\u05D0 b\n(1)\n\u05D1\u05D2 c\nd \u05D3");
  text->setAttribute({4, 4}, kQLFallbackWritingDirectionAttributeName, PLNumber::Make(1));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(text));
  const auto isRightToLeft = [&](PLRange range) {
    const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, range));
    return line->object.Has(TLine::kLineRightToLeftParagraph);
  };
  EXPECT_TRUE(isRightToLeft({0, 4}));
  EXPECT_TRUE(isRightToLeft({4, 4})) << "the fallback, for lack of letters";
  EXPECT_TRUE(isRightToLeft({8, 5}));
  EXPECT_FALSE(isRightToLeft({13, 3}));
  EXPECT_TRUE(isRightToLeft({10, 2})) << "the paragraph decides, not the line";

  const auto alone = Cells(u"(1)", {{kQLFallbackWritingDirectionAttributeName, PLNumber::Make(1)}});
  EXPECT_THAT(OrderOf(LineOf(alone)->object), ElementsAre(2, 1, 0)) << "no letter needs to ask for it";
}

TEST(BidiTest, TurnsBracketsRound) {
  const auto line = LineOf(Cells(u"\u05D0(\u05D1)"));
  const TStorageRange& glyphs = line->object.RunAt(0).storageRange;
  std::vector<int> found;
  for (PLIndex i = 0; i < glyphs.Length(); ++i) found.push_back(glyphs.GlyphAt(i));
  EXPECT_THAT(found, ElementsAre(kCellLeftBracket, kCellLetter, kCellRightBracket, kCellLetter));
}

TEST(BidiTest, EmbedsTextThatSaysSo) {
  const std::u16string text = u"\u05D0 1 b \u05D1";
  const struct {
    TPLRef<const PLObject> value;
    std::u16string marked;  // the same with characters for it
  } kCases[] = {
      {PLNumber::Make(1), u"x \u202B" + text + u"\u202C y"},
      {PLArray::Make({PLNumber::Make(1).get(), PLNumber::Make(0).get()}),
       u"x \u202B\u202A" + text + u"\u202C\u202C y"},
  };
  for (const auto& [value, marked] : kCases) {
    const auto string = Cells(u"x " + text + u" y");
    string->setAttribute({2, PLIndex(text.size())}, kQLWritingDirectionAttributeName, value);
    std::vector<int> expected;
    for (const int index : OrderByICU(marked, UBIDI_DEFAULT_LTR)) {
      if (marked[size_t(index)] >= 0x202A && marked[size_t(index)] <= 0x202C) continue;
      expected.push_back(int(std::count_if(marked.begin(), marked.begin() + index,
                                           [](char16_t c) { return c < 0x202A || c > 0x202C; })));
    }
    EXPECT_EQ(OrderOf(LineOf(string)->object), expected);
  }
}

TEST(BidiTest, ShapesAJoinerWithTheLetterBeforeIt) {
  const auto widthIn = [](QLWritingDirection direction) {
    const auto text = TextIn("NotoSansMalayalam-Regular", u"\u0D32\u0D4D\u200D");  // a chillu
    text->setAttribute({0, 3}, kQLParagraphStyleAttributeName, StyleWith(direction));
    return LineOf(text)->object.Width();
  };
  EXPECT_EQ(widthIn(QLWritingDirection::RightToLeft), widthIn(QLWritingDirection::LeftToRight));

  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(Cells(u"\u05D0\n\u200D\u05D0")));
  const auto second = PLAdopt(QLTypesetterCreateLine(typesetter, {2, 2}));
  EXPECT_EQ(QLLineGetOffsetForStringIndex(second, 2, nullptr), second->object.Width())
      << "but never with the line before";
}

TEST(BidiTest, TakesLevelsFromTheOptions) {
  const auto orderWith = [](PLStringRef option, PLTypeRef value, const char16_t* text = u"ab\u05D0\u05D1") {
    const auto options = PLDictionary::Make({{option, value}});
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(Cells(text), options));
    return OrderOf(PLAdopt(QLTypesetterCreateLine(typesetter, {0, 0}))->object);
  };
  int asked = 0;
  const auto levels = PLAdopt(PLObjectOf(QLBidiLevelsProviderCreate([&](PLIndex, PLIndex, int8_t*) {
    static constexpr uint8_t kLevels[] = {0, 1, 1, 0};
    ++asked;
    return kLevels;
  })));
  EXPECT_THAT(orderWith(kQLTypesetterOptionBidiLevelsProvider, levels), ElementsAre(0, 2, 1, 3));
  EXPECT_EQ(asked, 1);
  EXPECT_THAT(orderWith(kQLTypesetterOptionBidiLevelsProvider, levels, u"12 3"), ElementsAre(0, 2, 1, 3));
  EXPECT_THAT(orderWith(kQLTypesetterOptionForcedEmbeddingLevel, PLNumber::Make(1)), ElementsAre(3, 2, 1, 0));
  EXPECT_THAT(orderWith(kQLTypesetterOptionForcedEmbeddingLevel, PLNumber::Make(0)), ElementsAre(0, 1, 2, 3));
}

}  // namespace
