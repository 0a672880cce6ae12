// Long text takes shorter ways than a word does, and must come out the same.
#include <gtest/gtest.h>
#include <plinth/PLAttributedString.h>
#include <quillet/QLStringAttributes.h>
#include <quillet/QLTypesetter.h>
#include <tracery/DRContext.h>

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
      // Nothing is reordered in these: their syllables and the font's rules reach across the cuts.
      {"NotoSansKhmer", u"\u1780\u17D2\u1793\u17BB\u1784\u1789\u17D2\u1789"},
      {"NotoSansMyanmar", u"\u1010\u103A\u101B\u103E\u102F\u1019\u102F\u1037\u101A\u103D"},
      {"NotoSerifTibetan", u"\u0F54\u0F7C\u0F60\u0F72\u0F0B\u0F66\u0F9F\u0F7C"},
      // Glyphs are reordered within syllables, and lines are cut between these without a space.
      {"NotoSansKhmer", u"\u1780\u17D2\u179A\u17BB\u1798\u1781\u17C2\u1798\u17C4\u178F\u17D2\u179A\u17BC"},
      {"NotoSansMyanmar", u"\u1000\u103C\u1031\u102C\u1004\u103A\u1037\u1019\u103C\u1014\u1031"},
      {"NotoSansJavanese", u"\uA9A7\uA9BA\uA9B1\uA9BF\uA9A4\uA9BA\uA9B4"},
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

TEST(LongText, KeepsSyllablesWholeInLinesWhereTheirColourChanges) {
  const Words cases[] = {
      {"NotoSansDevanagari", u"\u0915\u093F\u0924\u093E\u092C\u0947\u0902 "},
      {"NotoSansKhmer", u"\u178F\u17D2\u179A\u17BC\u179C\u17C1 "},
      kWords[0],
  };
  const auto red = PLAdopt(DRColorCreateSRGB(1, 0, 0, 1));
  for (const auto& [font, words] : cases) {
    const auto attributes = InFont(NotoFont(std::string(font) + "-Regular"));
    const auto length = std::ssize(words);
    const auto text = PLString::Make(std::u16string(words).append(words).append(words));
    for (PLIndex change = length + 1; change < 2 * length; ++change) {
      const auto string = PLAdopt(PLAttributedStringCreateMutable(text, attributes));
      PLAttributedStringSetAttribute(string, {0, change}, kQLForegroundColorAttributeName, red);
      const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(string));
      const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {length, length}));
      EXPECT_EQ(GlyphNames(line), GlyphNames(LineOf(words, attributes))) << font << " at " << change;
    }
  }
}
