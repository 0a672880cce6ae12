#include <gmock/gmock.h>
#include <quillet/QLLine.h>

#include <algorithm>
#include <random>

#include "core/TCharStreamUTF16.h"
#include "support/Runs.h"

namespace {

using Order = TRun::GlyphOrder;
using Style = TRun::SubrangingStyle;

constexpr bool kRightToLeft = true;

// A text of clusters, each with one glyph: some of several characters, some without a glyph to see. Shaping
// may have moved glyphs a little.
struct RandomRun {
  RandomRun(unsigned seed, int clusters, Order order, bool rightToLeft) {
    std::mt19937 random(seed);
    std::vector<GlyphEntry> glyphs;
    PLIndex end = 100;
    for (int i = 0; i < clusters; ++i) {
      const PLIndex length = random() % 4 ? 1 : 1 + PLIndex(random() % 3);
      const bool isDeleted = i > 0 && random() % 6 == 0;
      glyphs.push_back({isDeleted ? kNoGlyph : uint16_t(2), {1, 0}, 0, end, length - 1, {}});
      if (!isDeleted) starts.push_back(end);
      for (PLIndex c = 0; c < length; ++c) firstOfCluster.push_back(end);
      end += length;
    }
    if (order == Order::NonMonotonic)
      for (size_t i = 0; i + 4 < glyphs.size(); i += 1 + random() % 6)
        std::swap(glyphs[i], glyphs[i + random() % 4]);
    if (rightToLeft) std::reverse(glyphs.begin(), glyphs.end());
    run = RunOf(glyphs, {100, end - 100}, order, rightToLeft);
  }
  TPLRef<QLRun> run;
  std::vector<PLIndex> firstOfCluster;  // of each character
  std::vector<PLIndex> starts;          // of the clusters that can be seen
};

std::vector<PLIndex> CharactersOf(const TRun& run) {
  std::vector<PLIndex> characters;
  for (PLIndex i = 0; i < run.GlyphCount(); ++i) {
    const PLIndex first = run.storageRange.StringIndexAt(i);
    for (PLIndex c = first; c <= first + run.storageRange.AttachmentCountAt(i); ++c) characters.push_back(c);
  }
  std::sort(characters.begin(), characters.end());
  return characters;
}

std::vector<PLIndex> Sequence(PLRange range) {
  std::vector<PLIndex> all;
  for (PLIndex i = range.location; i < range.end(); ++i) all.push_back(i);
  return all;
}

TEST(Runs, FindTheGlyphOfEveryCharacter) {
  for (unsigned seed = 0; seed < 40; ++seed) {
    SCOPED_TRACE(seed);
    const RandomRun random(seed, 300, seed & 1 ? Order::NonMonotonic : Order::Plain, seed & 2);
    const TRun& run = random.run->run();
    for (PLIndex c = run.stringRange.location; c < run.stringRange.end(); ++c) {
      const PLIndex first = random.firstOfCluster[size_t(c - 100)];
      EXPECT_EQ(run.storageRange.StringIndexAt(run.GetGlyphIndexForCharIndex<true>(c)), first);
      // What can't be seen belongs to the cluster before it.
      const PLIndex seen = *--std::upper_bound(random.starts.begin(), random.starts.end(), c);
      EXPECT_EQ(run.ResolveCharIndex(c).first, seen);
      EXPECT_EQ(run.storageRange.StringIndexAt(run.FindGlyphIndex(c, 1)), seen);
    }

    std::vector<PLIndex> forward, backward;
    PLIndex glyph = run.GetGlyphIndexForCharIndex<false>(100);
    for (PLIndex c = 100; c < run.stringRange.end(); c = run.GetNextChar(c, &glyph)) forward.push_back(c);
    EXPECT_EQ(forward, random.starts);
    for (PLIndex c = run.GetPrevChar(run.stringRange.end(), &glyph); c >= 100; c = run.GetPrevChar(c, &glyph))
      backward.insert(backward.begin(), c);
    EXPECT_EQ(backward, random.starts);
  }
}

TEST(Runs, LoseGlyphsButNoCharacters) {
  for (unsigned seed = 0; seed < 40; ++seed) {
    SCOPED_TRACE(seed);
    const RandomRun random(seed, 30, seed & 1 ? Order::NonMonotonic : Order::Plain, seed & 2);
    TRun& run = random.run->run();
    const PLIndex lineStart = seed & 4 ? 100 : 50;
    std::mt19937 choice(seed);
    std::vector<PLIndex> deleted;
    for (PLIndex i = 0; i < run.GlyphCount(); ++i)
      if (choice() % 3 == 0) deleted.push_back(i);
    const PLIndex count = run.GlyphCount() - PLIndex(deleted.size());
    const PLIndex left = run.DeleteGlyphs(lineStart, PLIndex(deleted.size()), deleted.data());
    EXPECT_EQ(run.GlyphCount(), count);
    EXPECT_EQ(CharactersOf(run), Sequence({100 + left, run.stringRange.length - left}));
    EXPECT_TRUE(lineStart == 50 || left == 0);
    EXPECT_EQ(run.storageRange.Width(), run.storageRange.GetWidth({0, count}));
  }
}

TEST(Runs, DeleteGlyphsAndCharacters) {
  struct Case {
    const char* glyphs;
    bool rightToLeft;
    Order order;
    std::vector<PLIndex> characters;
    const char* expected;
    PLIndex left;
    const char* why;
  };
  const Case cases[] = {
      {"5 6 7", false, Order::Plain, {6}, "5+1 7", 0, "the glyph before stands for it too"},
      {"7 6 5", kRightToLeft, Order::Plain, {6}, "7 5+1", 0, "which comes after it in right-to-left text"},
      {"5 6 7 8", false, Order::Plain, {6, 7}, "5+2 8", 0, "one passes on what it got from the other"},
      {"5+1 7", false, Order::Plain, {5}, "7", 2, "the run before must take the first ones"},
      {"5+1 7", false, Order::Plain, {6}, "5+1 7", 0, "no glyph is the character's own"},
      {"5b 5i 6", false, Order::NonMonotonic, {5}, "5i 6", 0, "an inserted glyph still stands for it"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.why);
    const auto run = RunOf(GlyphsOf(c.glyphs), {5, 3}, c.order, c.rightToLeft);
    EXPECT_EQ(run->run().DeleteChars(0, PLIndex(c.characters.size()), c.characters.data()), c.left);
    EXPECT_EQ(Text(run->run().storageRange), c.expected);
  }
  const auto first = RunOf(GlyphsOf("0 1 2"), {0, 3});
  const PLIndex both[] = {0, 1};
  EXPECT_EQ(first->run().DeleteGlyphs(0, 2, both), 0);
  EXPECT_EQ(Text(first->run().storageRange), "0+2") << "nothing stands before it in the line";
}

TEST(Runs, AreCutBetweenClusters) {
  struct Case {
    const char* glyphs;
    bool rightToLeft;
    Order order;
    PLRange range;
    Style style;
    const char* expected;
    Order expectedOrder;
  };
  const Case cases[] = {
      {"0 1 2 3", false, Order::Plain, {1, 2}, Style::Window, "1 2", Order::Plain},
      {"3 2 1 0", kRightToLeft, Order::Plain, {0, 2}, Style::Window, "1 0", Order::Plain},
      {"0 1 2m 3", false, Order::Plain, {0, 2}, Style::BetweenClusters, "0 1", Order::Broken},
      {"0 1 2m 3", false, Order::Plain, {1, 2}, Style::BetweenClusters, "1 2m", Order::Plain},
      {"0+1 2 3", false, Order::Plain, {0, 1}, Style::BetweenClusters, "0+1", Order::Broken},
      {"0+1 2 3", false, Order::Plain, {1, 3}, Style::BetweenClusters, "0+1 2 3", Order::Broken},
      {"0+1 2 3", false, Order::Plain, {2, 2}, Style::BetweenClusters, "2 3", Order::Plain},
      {"0 1u 2 3", false, Order::Plain, {2, 2}, Style::BetweenClusters, "2 3", Order::Broken},
      {"0 1 1 2+1", false, Order::Repeats, {1, 1}, Style::Window, "1 1", Order::Repeats},
      {"0 2 1 3", false, Order::NonMonotonic, {0, 3}, Style::Window, "0 2 1 3", Order::Broken},
      {"0 2 1 3",
       false,
       Order::NonMonotonic,
       {0, 3},
       Style::AllGlyphsUnchecked,
       "0 2 1",
       Order::NonMonotonic},
      {"1 0 2 3", false, Order::NonMonotonic, {0, 2}, Style::AllGlyphs, "1 0", Order::NonMonotonic},
      {"0 1 3 2", false, Order::NonMonotonic, {0, 2}, Style::AllGlyphs, "0 1 3 2", Order::Broken},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.glyphs << " to " << c.range.location << ", " << c.range.length);
    const auto run = RunOf(GlyphsOf(c.glyphs), {0, 4}, c.order, c.rightToLeft);
    const auto part = run->CloneRange(c.range, c.style);
    EXPECT_EQ(Text(part->run().storageRange), c.expected);
    EXPECT_EQ(part->run().glyphOrder, c.expectedOrder);
    EXPECT_EQ(part->run().stringRange, c.range);
  }
}

TEST(Runs, BeginAtTheNextClusterWhenCut) {
  const auto run = RunOf(GlyphsOf("0 1+2 4"), {0, 5});
  run->run().AdvanceInitialAdvance({3, 0});
  run->run().TruncateBeginToChar(2);
  EXPECT_EQ(run->run().stringRange, (PLRange{4, 1}));
  EXPECT_EQ(Text(run->run().storageRange), "4");
  EXPECT_EQ(run->run().InitialAdvance(), DRSize());

  // Characters 1 and 2 are one cluster of the text, whatever glyphs they have.
  const TCharStreamUTF16 text(u"ae\u0301bc", 5);
  for (const bool keepsStart : {true, false}) {
    const auto unordered = RunOf(GlyphsOf("0 2 1 4 3"), {0, 5}, Order::NonMonotonic);
    unordered->run().TruncateUnorderedEnd(keepsStart ? PLRange{0, 2} : PLRange{2, 3}, keepsStart, text,
                                          PLStringCharacterClusterType::ComposedCharacter);
    EXPECT_EQ(unordered->run().stringRange, keepsStart ? (PLRange{0, 1}) : (PLRange{3, 2}));
    EXPECT_EQ(Text(unordered->run().storageRange), keepsStart ? "0" : "4 3");
  }
}

TEST(Runs, KnowTheirCharacters) {
  const auto run = RunOf(GlyphsOf("0 1 2m 3x 4i"), {0, 5});
  EXPECT_EQ(run->run().GetTrailingBaseChar(), 1);
  EXPECT_EQ(run->run().GetNonDeletedGlyphCount(), 4);
  run->run().keptDeletedGlyph = 3;
  EXPECT_EQ(run->run().GetNonDeletedGlyphCount(), 5);

  const auto storage = _QLNativeGlyphStorage::newWithCount(2, 2);
  storage->setStringIndex(7, 0);
  storage->setStringIndex(8, 1);
  storage->setAttachmentCount(2, 1);
  EXPECT_EQ(TRun(storage, {0, 2}, PlainAttributes()).stringRange, (PLRange{7, 4}));
}

TEST(Runs, DescribeThemselves) {
  const auto run = RunOf(GlyphsOf("0 1x"), {0, 2});
  EXPECT_TRUE(PLEqual(run, run->CloneEntire()));
  EXPECT_FALSE(PLEqual(run, run->CloneRange({0, 1}, Style::Window)));
  const auto description =
      run->run().CopyDescriptionDictionary(kQLDescriptionGlyphNames | kQLDescriptionMetrics);
  EXPECT_EQ(Text(description->value(PLSTR("glyphNames"))), "(A, DELETED)");
  EXPECT_EQ(Text(description->value(PLSTR("width"))), "6");
  EXPECT_EQ(Text(description->value(PLSTR("fontSize"))), "10");
  EXPECT_THAT(Text(run), testing::HasSubstr("width = 6, glyphs = (\n\t{ 0: glyph = 2 [A], string index = 0, "
                                            "origin = { 0, 0 }, base advance = { 6, 0 } },\n)}"));
}

}  // namespace
