// The view on glyphs through which text is shaped: over clients' arrays, and over runs in either direction.
#include <gmock/gmock.h>

#include <random>

#include "core/TCharStreamPLString.h"
#include "support/Runs.h"
#include "text/glue/TRunGlue.h"

namespace {

using testing::ElementsAre;

// A client's arrays, which move whenever they grow.
struct Buffer {
  explicit Buffer(PLIndex count) : glyphs(size_t(count), 2), advances(size_t(count), DRSize{6, 0}) {
    for (PLIndex i = 0; i < count; ++i) stringIndices.push_back(i);
    view.emplace(font.get(), glyphs.data(), advances.data(), count, 0, nullptr, stringIndices.data());
    view->resizeCallback = [this](PLRange change, uint16_t*& g, DRSize*& a, DRPoint*&, PLIndex*& s) {
      const auto resize = [&](auto& values, auto*& pointer) {
        auto moved = values;
        if (change.length > 0) {
          moved.insert(moved.begin() + change.location, size_t(change.length), {});
        } else {
          moved.resize(moved.size() + size_t(change.length));
        }
        values = std::move(moved);
        pointer = values.data();
      };
      resize(glyphs, g);
      resize(advances, a);
      resize(stringIndices, s);
      return true;
    };
  }

  TPLRef<QLFont> font = FontOf(FixtureFace("Plain.ttf"), 10);
  std::vector<uint16_t> glyphs;
  std::vector<DRSize> advances;
  std::vector<PLIndex> stringIndices;
  std::optional<TRunGlue> view;
};

// Runs of these lengths in the order of their text, as they are before a line is finished.
struct Line {
  Line(std::initializer_list<PLIndex> lengths, uint8_t level)
      : line(std::make_shared<TCharStreamPLString>(PLSTR(""), nullptr)) {
    PLIndex start = 0;
    for (const PLIndex length : lengths) {
      std::vector<GlyphEntry> glyphs;
      for (PLIndex i = 0; i < length; ++i)
        glyphs.push_back({2, {6, 0}, 0, start + (level & 1 ? length - 1 - i : i), 0, {}});
      line.AppendRun(RunOf(glyphs, {start, length}, TRun::GlyphOrder::Plain, level));
      start += length;
    }
    line.SetStringRange({0, start});
    if (level) line.SetFlag(TLine::kLineBidi);
    line.LinkRuns();
    line.SyncWithRuns();
  }

  TLine line;
};

std::vector<PLIndex> CharactersOf(TRunGlue& view) {
  std::vector<PLIndex> characters;
  for (PLIndex i = 0; i < view.length(); ++i) characters.push_back(view.GetStringIndex(i));
  return characters;
}

TEST(RunGlueTest, ShowsGlyphsFromLeftToRight) {
  Line plain({2, 3}, 0), rightToLeft({2, 3}, 1);
  TRunGlue view(plain.line);
  EXPECT_THAT(CharactersOf(view), ElementsAre(0, 1, 2, 3, 4));
  EXPECT_EQ(view.Direction(), 1);
  EXPECT_TRUE(view.NextRunRange(1));
  EXPECT_THAT(CharactersOf(view), ElementsAre(2, 3, 4));
  EXPECT_FALSE(view.NextRunRange(1)) << "then all runs are there again";
  EXPECT_THAT(CharactersOf(view), ElementsAre(0, 1, 2, 3, 4));
  view = TRunGlue(rightToLeft.line);
  EXPECT_THAT(CharactersOf(view), ElementsAre(4, 3, 2, 1, 0));
  EXPECT_EQ(view.Direction(), -1);
}

// What a view shows after any edits is what a plain list shows after the same ones.
void EditAtRandom(TRunGlue& view, unsigned seed) {
  struct Glyph {
    uint16_t glyph;
    PLIndex character;
    bool operator==(const Glyph&) const = default;
  };
  std::vector<Glyph> expected;
  for (PLIndex i = 0; i < view.length(); ++i)
    expected.push_back({view.GetGlyphID(i), view.GetStringIndex(i)});
  std::mt19937 random(seed);
  const auto below = [&](PLIndex end) { return PLIndex(random() % size_t(end)); };
  for (int step = 0; step < 40; ++step) {
    const PLIndex index = below(view.length());
    const size_t at = size_t(index);
    const auto glyph = uint16_t(1 + below(4));
    switch (below(4)) {
      case 0:
        if (view.IsDeleted(index)) break;
        view.SetGlyphID(index, glyph);
        expected[at].glyph = glyph;
        break;
      case 1:
        view.Delete(index);
        expected[at].glyph = kNoGlyph;
        break;
      case 2: {
        const uint16_t added[] = {glyph, 1};
        const bool before = below(2);
        ASSERT_TRUE(view.DoGlyphInsertion(added, 2, {.at = index, .source = index, .before = before}));
        const PLIndex character = expected[at].character;
        expected.insert(expected.begin() + index + !before, {{glyph, character}, {1, character}});
        break;
      }
      default: {
        const PLIndex middle = index + below(view.length() - index),
                      end = middle + 1 + below(view.length() - middle);
        view.Rotate(index, middle, end, nullptr);
        std::rotate(expected.begin() + index, expected.begin() + middle, expected.begin() + end);
      }
    }
    ASSERT_EQ(view.length(), PLIndex(expected.size()));
    for (size_t i = 0; i < expected.size(); ++i) {
      const auto place = PLIndex(i);
      ASSERT_EQ((Glyph{view.GetGlyphID(place), view.GetStringIndex(place)}), expected[i])
          << step << " at " << i;
      ASSERT_EQ(view.IsDeleted(place), expected[i].glyph == kNoGlyph);
      ASSERT_EQ(view.GetAdvance(place).width > 0, expected[i].glyph != kNoGlyph);
    }
  }
}

TEST(RunGlueTest, EditsGlyphsWhereverTheyAre) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    SCOPED_TRACE(seed);
    Buffer buffer(7);
    EditAtRandom(*buffer.view, seed);
    for (const uint8_t level : {0, 1}) {
      Line one({7}, level), several({1, 4, 2}, level);
      TRunGlue view(one.line);
      EditAtRandom(view, seed);
      view = TRunGlue(several.line);
      EditAtRandom(view, seed);
    }
  }
}

TEST(RunGlueTest, NumbersInsertedGlyphsInTheOrderOfTheText) {
  for (const uint8_t level : {0, 1}) {
    Line text({3}, level);
    TRunGlue view(text.line);
    const uint16_t glyphs[] = {2, 2, 2};
    ASSERT_TRUE(view.DoGlyphInsertion(glyphs, 3, {.at = 1, .source = 1}));
    const auto component = [&](PLIndex i) { return view.GetGlyphProps(i) >> kGlyphComponentShift; };
    EXPECT_THAT((std::vector{component(2), component(3), component(4)}),
                level ? ElementsAre(3, 2, 1) : ElementsAre(1, 2, 3));
    EXPECT_TRUE(view.GetGlyphProps(1) & kGlyphBesideInsertion);
  }
}

TEST(RunGlueTest, GivesRotatedCharactersRunsOfTheirOwn) {
  Line text({2, 2}, 0);
  TRunGlue view(text.line);
  view.Rotate(1, 2, 3, nullptr);
  EXPECT_THAT(CharactersOf(view), ElementsAre(0, 2, 1, 3));
  for (PLIndex i = 0; i < text.line.RunCount(); ++i)
    EXPECT_EQ(text.line.RunAt(i).stringRange.length, text.line.RunAt(i).GlyphCount());
}

TEST(RunGlueTest, KeepsToTheClientsGlyphs) {
  Buffer buffer(5);
  buffer.view->SetCharRange({1, 3});
  EXPECT_THAT(CharactersOf(*buffer.view), ElementsAre(1, 2, 3));
  buffer.view->Delete(0);
  TRunGlue copy = *buffer.view;
  copy.OrGlyphProps(1, kGlyphCombiningMark);
  copy.SetGlyphID(1, 3);
  EXPECT_TRUE(copy.IsDeleted(0));
  EXPECT_EQ(copy.GetGlyphProps(1), uint32_t(kGlyphFormerMark));
  EXPECT_EQ(buffer.view->GetGlyphProps(1), 0u) << "a copy has its own notes";
  EXPECT_THAT(buffer.glyphs, ElementsAre(2, kNoGlyph, 3, 2, 2));
}

// One glyph goes with each character of two units, in a buffer as in a line.
TEST(RunGlueTest, DropsSecondHalvesOfCharacters) {
  const TCharStreamPLString text(PLString::Make(u"a\U00010300b\U00010301"), nullptr);
  Buffer buffer(6);
  EXPECT_TRUE(buffer.view->FilterSurrogates(text, nullptr));
  EXPECT_THAT(buffer.stringIndices, ElementsAre(0, 1, 3, 4));
  Line line({3, 3}, 0);
  TRunGlue view(line.line);
  EXPECT_TRUE(view.FilterSurrogates(text, nullptr));
  EXPECT_THAT(CharactersOf(view), ElementsAre(0, 1, 3, 4));
}

}  // namespace
