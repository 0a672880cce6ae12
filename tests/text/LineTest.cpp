/*
 * Checks how a line keeps its runs while they are split, reversed, deleted, replaced and shared.
 * Runs are reached in two ways, by index and through a chain of links in text order, and edits
 * must keep both in step with the line's text range and glyph count. Most tests therefore fill a
 * line, change it, and then let one helper walk the chain. Random edits use fixed seeds, so a
 * failure can be repeated.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "core/TCharStreamUTF16.h"
#include "support/Runs.h"
#include "text/TLine.h"

namespace {

using testing::ElementsAre;
using Style = TRun::SubrangingStyle;

// Longer than the text of any line below, of which the longest has 150 runs of 3 characters.
// Character 999 thus exists in the stream but in no run.
const std::u16string kText(1000, u'x');

TLine NewLine() { return TLine(std::make_shared<TCharStreamUTF16>(kText.data(), PLIndex(kText.size()))); }

// Runs of these lengths, with a glyph for each character.
void Fill(TLine& line, const std::vector<PLIndex>& lengths) {
  // Runs follow each other without gaps: lengths 2 and 3 give the character ranges {0, 2} and {2,
  // 3}. Each glyph is 6 wide. The text range is set and the runs are linked after the last run has
  // been appended.
  PLIndex start = 0;
  for (const PLIndex length : lengths) {
    std::vector<GlyphEntry> glyphs;
    for (PLIndex c = start; c < start + length; ++c) glyphs.push_back({2, {6, 0}, 0, c, 0, {}});
    line.AppendRun(RunOf(glyphs, {start, length}));
    start += length;
  }
  line.SetStringRange({0, start});
  line.LinkRuns();
}

// Lists the runs by index, each as its glyphs' string indexes in storage order. A "+2" behind an
// index means that the glyph also stands for the next two characters, so "1+2" covers 1 to 3.
std::vector<std::string> RunsOf(const TLine& line) {
  std::vector<std::string> runs;
  for (PLIndex i = 0; i < line.RunCount(); ++i) runs.push_back(Text(line.RunAt(i).storageRange));
  return runs;
}

// The chain of runs covers the line's text, and its glyphs are counted.
void ExpectSound(const TLine& line) {
  // Starts at the line's first character and expects each run to begin where the one before ended.
  // This holds for reversed lines too, because the links follow the text and not the order by
  // index.
  PLIndex next = line.StringRange().location, glyphs = 0, runs = 0;
  const TRun* previous = nullptr;
  for (const TRun* run = line.FirstRun(); run; previous = run, run = run->next) {
    EXPECT_EQ(run->stringRange.location, next);
    EXPECT_EQ(run->previous, previous);
    // A run points back to its line, so the link must be renewed when runs move from one line to
    // another.
    EXPECT_EQ(run->line, &line);
    next = run->stringRange.end();
    glyphs += run->GlyphCount();
    ++runs;
  }
  EXPECT_EQ(next, line.StringRange().end());
  EXPECT_EQ(line.LastRun(), previous);
  EXPECT_EQ(line.GlyphCount(), glyphs);
  EXPECT_EQ(line.RunCount(), runs);
}

TEST(Lines, FindRunsByCharacter) {
  for (const size_t count : {2, 150}) {
    for (const bool isReordered : {false, true}) {
      TLine line = NewLine();
      Fill(line, std::vector<PLIndex>(count, 3));
      if (isReordered) {
        // Reverses the order by index while the character ranges stay as they are. The flag tells
        // the line that its runs are no longer in string order.
        line.ReverseRuns({0, PLIndex(count)});
        line.SetFlag(TLine::kLineOutOfStringOrder);
      }
      std::mt19937 random(1);
      for (int i = 0; i < 300; ++i) {
        const PLIndex character = PLIndex(random() % (3 * count));
        const PLIndex index = line.FindRunWithCharIndex(character);
        EXPECT_TRUE(line.RunAt(index).stringRange.contains(character));
      }
      // The fallback is the run with the first character, which in the reversed line is the last
      // by index.
      EXPECT_EQ(line.RunAt(line.FindRunWithCharIndex(999)).stringRange.location, 0) << "no run has it";
    }
  }
}

// As bidirectional text gives them, in any order and over the same characters again.
TEST(Lines, GiveLevelsToCharacters) {
  for (unsigned seed = 0; seed < 30; ++seed) {
    SCOPED_TRACE(seed);
    const Style style = seed & 1 ? Style::AllGlyphs : Style::Window;
    TLine line = NewLine();
    Fill(line, {7, 1, 12, 20});
    std::vector<int> levels(40);
    std::mt19937 random(seed);
    for (int step = 0; step < 12; ++step) {
      // The length is at least 1 and never reaches past character 40: a start of 38 allows 1 or 2.
      const PLIndex start = PLIndex(random() % 40), length = 1 + PLIndex(random() % size_t(40 - start));
      const uint8_t level = random() % 3;
      // Each glyph here has one character, so no range has to be widened and the result is 0.
      EXPECT_EQ(line.SetLevelRange({start, length}, level, style), 0);
      std::fill_n(levels.begin() + start, length, level);
      ExpectSound(line);
    }
    for (PLIndex c = 0; c < 40; ++c) {
      const TRun& run = line.RunAt(line.FindRunWithCharIndex(c));
      const PLIndex fromStart = c - run.stringRange.location;
      EXPECT_EQ(run.storageRange.Level(), levels[size_t(c)]);
      // At an odd level the glyphs are stored backwards. In a run with characters 3 to 6,
      // character 4 is 1 from the start and has glyph 4 - 1 - 1 = 2.
      EXPECT_EQ(run.storageRange.StringIndexAt(levels[size_t(c)] & 1 ? run.GlyphCount() - 1 - fromStart
                                                                     : fromStart),
                c);
    }
  }
}

TEST(Lines, GiveLevelsToWholeClusters) {
  TLine line = NewLine();
  line.AppendRun(RunOf(GlyphsOf("0 1+2 4 5"), {0, 6}));
  line.SetStringRange({0, 6});
  line.LinkRuns();
  // The request ends inside the glyph for characters 1 to 3, which can't be divided, so the range
  // grows from 2 to 4 characters and the surplus is returned. The odd level then puts that glyph
  // before the one for 0.
  EXPECT_EQ(line.SetLevelRange({0, 2}, 1, Style::Window), 2) << "characters 2 and 3 come with it";
  EXPECT_THAT(RunsOf(line), ElementsAre("1+2 0", "4 5"));
  ExpectSound(line);
}

// As at the end of a line in Hindi whose paragraph runs from right to left.
TEST(Lines, GiveLevelsToSpacesBehindReorderedText) {
  TLine line = NewLine();
  line.AppendRun(RunOf(GlyphsOf("1 0 2 3"), {0, 4}, TRun::GlyphOrder::NonMonotonic));
  line.SetStringRange({0, 4});
  line.LinkRuns();
  line.SetLevelRange({3, 1}, 1, Style::AllGlyphs);
  EXPECT_THAT(RunsOf(line), ElementsAre("1 0 2", "3"));
  ExpectSound(line);
}

TEST(Lines, StayWholeWhenTheyLoseGlyphs) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    SCOPED_TRACE(seed);
    TLine line = NewLine();
    Fill(line, {2, 1, 3, 1, 1, 4});
    std::mt19937 random(seed);
    // The two low bits of the seed choose between plain and partly reversed lines, and between
    // deleting by character and by glyph, so each combination gets 15 seeds.
    if (seed & 1) line.SetLevelRange({1, 6}, 1, Style::Window);
    std::vector<PLIndex> deleted;
    // The indexes come out ascending and without duplicates, about two out of three being chosen.
    // A list that would empty the line is skipped.
    for (PLIndex i = 0; i < 12; ++i)
      if (random() % 3) deleted.push_back(i);
    if (deleted.size() == 12) continue;
    if (seed & 2) {
      line.DeleteChars(PLIndex(deleted.size()), deleted.data());
    } else {
      line.DeleteGlyphs(0, PLIndex(deleted.size()), deleted.data());
    }
    EXPECT_EQ(line.GlyphCount(), PLIndex(12 - deleted.size()));
    ExpectSound(line);
  }
}

TEST(Lines, DeleteRunsButNotTheirCharacters) {
  TLine line = NewLine();
  Fill(line, {2, 1, 2});
  // The characters of a deleted run go to the glyph before it, so the one for 1 now stands for 2
  // as well.
  line.DeleteRun(1);
  EXPECT_THAT(RunsOf(line), ElementsAre("0 1+1", "3 4"));
  ExpectSound(line);
  // No run before this one could take its characters. The glyphs behind it keep their string
  // indexes, and line and chain must still begin at the same character.
  line.DeleteRun(0);
  EXPECT_THAT(RunsOf(line), ElementsAre("3 4"));
  ExpectSound(line);
}

TEST(Lines, DeleteRunsThatDoNotShow) {
  for (const bool isReversed : {false, true}) {
    TLine line = NewLine();
    Fill(line, {1, 1, 1, 1, 1, 1});
    for (const PLIndex hidden : {0, 1, 3, 4}) line.RunAt(hidden).storageRange.SetGlyphID(0, kNoGlyph);
    if (isReversed) line.ReverseRuns({0, 6});
    line.DeleteInvisibleRuns(*line.FirstRun());
    // The runs for 2 and 5 show. Characters 3 and 4 join the glyph for 2, but 0 and 1 have no
    // visible run before them, so a third run has to remain for the start of the text.
    EXPECT_EQ(line.RunCount(), 3);
    EXPECT_EQ(Text(line.RunAt(line.FindRunWithCharIndex(3)).storageRange), "2+2");
    ExpectSound(line);
  }
}

// Also where the run before has several glyphs for a character, or one that does not show at its end.
TEST(Lines, LeaveNoCharacterWithoutAGlyph) {
  TLine line = NewLine();
  line.AppendRun(RunOf(GlyphsOf("0 0i 1x"), {0, 2}, TRun::GlyphOrder::Repeats));
  line.AppendRun(RunOf(GlyphsOf("2x"), {2, 1}));
  line.AppendRun(RunOf(GlyphsOf("3 3i"), {3, 1}, TRun::GlyphOrder::Repeats));
  line.AppendRun(RunOf(GlyphsOf("4x"), {4, 1}));
  line.AppendRun(RunOf(GlyphsOf("5x"), {5, 1}));
  line.SetStringRange({0, 6});
  line.LinkRuns();
  // Indexes shift after each deletion: the first 3 removes the run for character 4, the second the
  // one for 5, and the 1 the one for 2.
  for (const PLIndex index : {3, 3, 1}) line.DeleteRun(index);
  ExpectSound(line);
  EXPECT_EQ(line.RunCount(), 2);
  for (PLIndex c = 0; c < 6; ++c) {
    const TStorageRange& glyphs = line.RunAt(line.FindRunWithCharIndex(c)).storageRange;
    bool hasGlyph = false;
    // A glyph covers its own character and as many more as its attachment count, hence the + 1.
    for (PLIndex i = 0; i < glyphs.Length(); ++i)
      hasGlyph |= PLRange{glyphs.StringIndexAt(i), glyphs.AttachmentCountAt(i) + 1}.contains(c);
    EXPECT_TRUE(hasGlyph) << c;
  }
}

TEST(Lines, SeparateAGlyph) {
  for (const uint8_t level : {0, 1}) {
    TLine line = NewLine();
    Fill(line, {1, 3, 1});
    line.SetLevelRange({1, 3}, level, Style::Window);
    PLIndex index = 1;
    // Splitting the middle glyph off a run of three adds two runs, and the index moves on to the
    // run that holds it. Character 2 is in the middle at either level. A run with a single glyph
    // needs no split, so the last call returns 0.
    EXPECT_EQ(line.SeparateCharWithGlyphIndex(&index, 1), 2);
    EXPECT_EQ(index, 2);
    EXPECT_THAT(RunsOf(line), ElementsAre("0", "1", "2", "3", "4"));
    ExpectSound(line);
    EXPECT_EQ(line.SeparateCharWithGlyphIndex(&index, 0), 0);
  }
}

// A line is changed without those that share its glyphs, and takes in the runs of another one.
TEST(Lines, ReplaceRuns) {
  TLine line = NewLine();
  Fill(line, {2, 3});
  // This second reference makes the run shared, so detaching must give the line a copy and leave
  // the old run without a line.
  const TPLRef<QLRun> shared = PLShare(line.RunObjectAt(0));
  line.DetachRuns();
  EXPECT_NE(line.RunObjectAt(0), shared);
  EXPECT_EQ(shared->run().line, nullptr);
  line.RunAt(0).storageRange.SetGlyphID(0, 9);
  EXPECT_EQ(shared->run().storageRange.GlyphAt(0), 2);

  {
    TLine other = NewLine();
    Fill(other, {1, 1});
    // The new runs cover the same two characters as the one they replace. The other line is gone
    // after this block, so they must point to the line that took them in.
    line.ReplaceRun(0, std::move(other));
  }
  EXPECT_THAT(RunsOf(line), ElementsAre("0", "1", "2 3 4"));
  ExpectSound(line);
  EXPECT_FALSE(line.AbsorbRunFollowing(0)) << "their glyphs lie apart";
}

TEST(Lines, AddUpTheirRuns) {
  TLine line = NewLine();
  Fill(line, {2, 3});
  TRun& run = line.RunAt(1);
  run.AdvanceInitialAdvance({4, 0});
  run.EnsureRareData().ascent = 50;
  // Level 2 is even, but anything above 0 is enough for the line to count as bidirectional.
  run.storageRange.SetLevel(2);
  run.storageRange.SetFlag(TStorageRange::kHasTabs);
  run.attributes.EnsureRareData().baselineOffset = -1;
  line.SetFlag(TLine::kLineVertical);
  line.SetFlag(TLine::kLineVisualOrder);
  line.SyncWithRuns();
  EXPECT_EQ(line.Width(), 5 * 6 + 4);
  // The offset of -1 lowers the run: its ascent of 50 counts as 49, and its descent grows by 1.
  EXPECT_EQ(line.Ascent(), 49);
  EXPECT_EQ(line.Descent(), run.Font().GetDescent() + 1);
  EXPECT_EQ(line.LineFlags(), TLine::kLineMovable | TLine::kLineVertical | TLine::kLineVisualOrder |
                                  TLine::kLineBidi | TLine::kLineTabs);

  line.ClearLine();
  EXPECT_EQ(line.LineFlags(), 0u);
  EXPECT_EQ(line.Leading(), 0);
}

// Clients may put the runs of a line into further ones.
TEST(Lines, LeaveTheRunsOfOthersAlone) {
  TLine line = NewLine();
  Fill(line, {2, 3, 1});
  {
    // Built on the same run objects, so a change made in place would show in the first line, whose
    // links are checked once the borrowing line is gone.
    TLine borrowing(line.GetRunPLArray());
    borrowing.DetachRun(1);
    borrowing.SimpleRunDelete(0);
  }
  ExpectSound(line);
}

TEST(Lines, LeaveTheirRunsToOthers) {
  TPLRef<QLRun> kept;
  {
    TLine line = NewLine();
    Fill(line, {2, 3});
    kept = PLShare(static_cast<const QLRun*>(line.GetRunPLArray()->at(1)));
  }
  // The run outlives its line, so its links must be cleared or they would point to freed memory.
  EXPECT_EQ(kept->run().line, nullptr);
  EXPECT_EQ(kept->run().previous, nullptr);
}

}  // namespace
