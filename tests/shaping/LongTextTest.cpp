// Long text takes shorter ways than a word does, and must come out the same.
#include <gtest/gtest.h>
#include <plinth/PLAttributedString.h>
#include <quillet/QLTypesetter.h>

#include <thread>

#include "support/Lines.h"
#include "support/TextGlyphs.h"

namespace {

struct Words {
  const char* font;
  std::u16string_view text;  // glyphs are inserted into each, and most have some reordered
};
const Words kWords[] = {
    {"NotoSansTamil", u"\u0B95\u0BCA\u0B9F\u0BC1 \u0BAA\u0BCB\u0BA9 "},
    {"NotoSansThai", u"\u0E19\u0E49\u0E33 "},
    {"NotoSansSinhala", u"\u0D9A\u0DDC \u0DCF \u0D9A\u0DDD "},
    {"NotoSansMyanmar", u"\u1000\u103C\u1031\u1040\u102D "},
    {"NotoNastaliqUrdu", u"\u067E\u06CC\u0634 \u0628\u0686\u06C1 "},
};

// With their places and characters, counted from the start of the line.
std::string LaidOutGlyphs(const QLLine* line) {
  std::string text;
  const TLine& runs = line->object;
  for (PLIndex r = 0; r < runs.RunCount(); ++r) {
    const TStorageRange& glyphs = runs.RunAt(r).storageRange;
    for (PLIndex i = 0; i < glyphs.Length(); ++i) {
      for (const long value :
           {long(glyphs.GlyphAt(i)), glyphs.StringIndexAt(i) - runs.StringRange().location,
            std::lround(100 * glyphs.AdvanceWidthAt(i)), std::lround(100 * glyphs.OriginAt(i).x)})
        text += std::to_string(value) + ' ';
    }
  }
  return text;
}

// Without the bars between runs.
std::string GlyphNames(const QLLine* line) {
  std::string names = NamesOf(line->object);
  for (size_t bar; (bar = names.find(" |")) != names.npos;) names.erase(bar, 2);
  return names;
}

std::string Repeated(const std::string& names, int count) {
  std::string all = names;
  while (--count > 0) all += ' ' + names;
  return all;
}

}  // namespace

TEST(LongText, HasTheGlyphsOfItsWordsOnEveryThread) {
  constexpr int kCount = 300;
  for (const auto& [font, words] : kWords) {
    const auto attributes = InFont(NotoFont(std::string(font) + "-Regular"));
    std::u16string text;
    for (int i = 0; i < kCount; ++i) text += words;
    TPLRef<QLLine> lines[3];
    {
      std::vector<std::jthread> threads;  // the first ones to use the font
      for (auto& line : lines) threads.emplace_back([&] { line = LineOf(text, attributes); });
    }
    const auto alone = LineOf(words, attributes);
    for (const auto& line : lines) {
      EXPECT_TRUE(GlyphNames(line) == Repeated(GlyphNames(alone), kCount)) << font;
      EXPECT_NEAR(line->object.RunAt(0).storageRange.Width(),
                  line->object.RunAt(0).storageRange.GetWidth({0, line->object.RunAt(0).GlyphCount()}), 1e-6)
          << font;
    }
  }
}

TEST(LongText, IsCutIntoLinesThatAreAsIfShapedAlone) {
  const Words cases[] = {
      kWords[0],
      {"NotoSansDevanagari", u"\u0915\u093F \u0930\u094D\u0915\u093F 12, \u0915\u094D\u0937\u093F"},
      {"NotoSansBengali", u"\u0995\u09C7\u0995\u09C7 \u0995\u09CB"},
  };
  for (const auto& [font, text] : cases) {
    const auto attributes = InFont(NotoFont(std::string(font) + "-Regular"));
    const auto string = PLAdopt(PLAttributedStringCreate(PLString::Make(text), attributes));
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(string));
    for (size_t start = 0; start < text.size(); ++start) {
      for (size_t length = 1; start + length <= text.size(); ++length) {
        const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {PLIndex(start), PLIndex(length)}));
        EXPECT_EQ(LaidOutGlyphs(line), LaidOutGlyphs(LineOf(text.substr(start, length), attributes)))
            << font << " from " << start << ", " << length;
      }
    }
  }
}
