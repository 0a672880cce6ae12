// The bytes of written tables, worked out by hand.
#include <gtest/gtest.h>

#include "conversion/MorxContextualSubtableBuilder.h"
#include "conversion/MorxLigatureSubtableBuilder.h"
#include "conversion/MorxTableBuilder.h"

namespace {

using Words = std::vector<int>;

// Asks for more values than a table can have and so gets as many big-endian 16-bit ones as fit.
Words WordsOf(const PLData* data) {
  const auto words = TableView(data).arrayThatFits<BE16>(0, SIZE_MAX);
  return {words.begin(), words.end()};
}
// Lets the expected words stand in one row for each part of a table, so that a difference can be
// traced to its part.
Words Joined(std::initializer_list<Words> parts) {
  Words all;
  for (const Words& part : parts) all.insert(all.end(), part.begin(), part.end());
  return all;
}

// The third rule repeats the components of the first and must leave no trace: 100 and 101 are the
// only ligatures written. The limit of 110 glyphs also sets the size of the bitmap, 14 bytes.
TEST(MorxWriter, WritesAChainWithLigatures) {
  ConversionLimits limits(110);
  MorxLigatureSubtableBuilder ligatures;
  const LigInputs inputs{{{10, 20}, 100}, {{10, 30}, 101}, {{10, 20}, 102}};
  ASSERT_TRUE(ligatures.FromLigInputs(limits, {MorxSubtable::kAnyOrientation, 1}, {}, inputs, {}));
  MorxChainBuilder chain;
  chain.defaultFlags = 1;
  chain.features.push_back({37, 1, 1, 0xFFFFFFFF});
  // The feature that sets bit 0 gets a counterpart, setting 0 of the same type, whose mask
  // 0xFFFFFFFE clears that bit again.
  chain.AddNoEffectExclusiveFeatures(std::array<uint16_t, 1>{37});
  ASSERT_TRUE(chain.Append(ligatures, limits));
  MorxTableBuilder table;
  table.Append(chain);

  // The two start states are alike. Class 4, glyph 10, leads to entry 2, which keeps the glyph and
  // goes to state 2. There glyphs 20 and 30 reach entry 4, which runs the actions: the first adds
  // -20 to the glyph, so 20 finds component 0 and 30 finds component 10, which holds 1. Glyph 10
  // adds component 11, which is 0. The sums 0 and 1 choose ligatures 100 and 101.
  const Words start{0, 0, 0, 0, 2, 0, 0};
  EXPECT_EQ(WordsOf(table.CreateTableData(110)),
            Joined({
                {3, 0, 0, 1},                                                                  // the table
                {0, 1, 0, 256, 0, 3, 0, 1},                                                    // its chain
                {37, 0, 0, 0, 0xFFFF, 0xFFFE, 37, 1, 0, 1, 0xFFFF, 0xFFFF, 0, 1, 0, 0, 0, 0},  // features
                {0, 184, 0x2000, 2, 0, 1},                                                     // the subtable
                {0, 7, 0, 28, 0, 64, 0, 106, 0, 136, 0, 144, 0, 168},
                {2, 6, 3, 12, 1, 6, 10, 10, 4, 20, 20, 5, 30, 30, 6, 0xFFFF, 0xFFFF, 1},  // classes
                start,
                start,
                {1, 1, 3, 1, 1, 4, 4},
                {0, 0, 0, 0, 0x4000, 0, 2, 0x8000, 0, 2, 0, 0, 0, 0xA000, 0},  // entries
                {0x3FFF, 0xFFEC, 0x8000, 1},                                   // actions
                {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0},                          // components
                {100, 101},
                {0, 4, 0x0004, 0x1040, 0, 0, 0, 0, 0},  // the bitmap of glyphs 10, 20 and 30
                {0},                                    // padding
            }));
}

TEST(MorxWriter, WritesAContextualSubtable) {
  ConversionLimits limits(8);
  // Glyph 2 becomes 7 between a 1 and a 1 or 3. State 2 has seen the 1; the 2 is then marked and
  // changed only when the glyph after it is known. As a following 1 leads back to state 2, the
  // glyphs 1 2 1 2 3 become 1 7 1 7 3.
  const ContextRule rule{{{1}}, {2}, {{1, 3}}, 0, {{2, 7}}};
  MorxContextualSubtableBuilder builder;
  ASSERT_TRUE(builder.FromRules(limits, {0, 2}, {&rule, 1}, false, {}));
  const Words start{0, 0, 0, 0, 2, 0, 0};
  constexpr int kNone = 0xFFFF;
  EXPECT_EQ(WordsOf(builder.CreateSubtableData()),
            Joined({
                {0, 168, 0, 1, 0, 2},
                {0, 7, 0, 20, 0, 32, 0, 88, 0, 144},
                {8, 1, 3, 4, 5, 6},  // glyph 1 has one class for both its places
                start,
                start,
                {1, 0, 2, 1, 2, 3, 0},
                {1, 0, 4, 1, 5, 0, 6},
                {0, 0, kNone, kNone, 0, 0x4000, kNone, kNone, 2, 0, kNone, kNone},
                {3, 0x8000, kNone, kNone, 3, 0, kNone, kNone},
                {2, 0, 0, kNone, 0, 0, 0, kNone},  // the glyph after it may be the one before the next
                {0, 4, 8, 2, 1, 7},
            }));
  // Only the bit of glyph 1 is set, although glyph 2 is the one that changes: without a 1 before
  // it nothing can match.
  EXPECT_EQ(builder.Bitmap().Bytes(), TableBytes{std::byte(0b10)});
}

// 255 times 256 pairs are 65280 and fit in 16 bits, 257 times 256 are 65792 and do not. The rules
// count one by one, though all of them give glyph 999.
TEST(MorxWriter, RefusesMoreLigaturesThanSixteenBitsCount) {
  const auto builds = [](uint16_t firstComponents) {
    ConversionLimits limits(1000);
    LigInputs inputs;
    for (uint16_t first = 0; first < firstComponents; ++first) {
      for (uint16_t second = 0; second < 256; ++second) inputs.push_back({{first, second}, 999});
    }
    return MorxLigatureSubtableBuilder().FromLigInputs(limits, {0, 1}, {}, inputs, {});
  };
  EXPECT_TRUE(builds(255));
  EXPECT_FALSE(builds(257));
}

}  // namespace
