// What clients read from runs.
#include <gmock/gmock.h>
#include <quillet/QLLine.h>

#include "core/TCharStreamPLString.h"
#include "platform/tracery/DRPath.h"
#include "support/Cells.h"
#include "support/Runs.h"

namespace {

using testing::ElementsAre;

// What a function copies for a range, into a buffer with room to spare.
template <class T>
std::vector<T> Copy(void (*get)(QLRunRef, PLRange, T*), QLRunRef run, PLRange range, T untouched = T{77}) {
  std::vector<T> buffer(10, untouched);
  get(run, range, buffer.data());
  while (!buffer.empty() && buffer.back() == untouched) buffer.pop_back();
  return buffer;
}

TEST(RunFunctionsTest, CopyRangesOfGlyphs) {
  constexpr PLIndex kHuge = std::numeric_limits<PLIndex>::max();
  const auto plain = RunOf(GlyphsOf("0 1 2 3 4"), {0, 5});
  const auto withDeleted = RunOf(GlyphsOf("0 1x 2 3 4"), {0, 5});
  using Indices = std::vector<PLIndex>;
  const struct {
    PLRange range;
    Indices ofPlain, ofVisible;
  } kCases[] = {
      {{0, 0}, {0, 1, 2, 3, 4}, {0, 2, 3, 4}},
      {{3, 0}, {3, 4}, {4}},
      {{1, 2}, {1, 2}, {2, 3}},
      {{3, 3}, {}, {4}},  // beyond the end: refused, or cut off where deleted glyphs make ranges hard to know
      {{-1, 2}, {}, {0, 2}},
      {{1, -1}, {}, {}},
      {{1, kHuge}, {}, {2, 3, 4}},
      {{5, 0}, {}, {}},
  };
  for (const auto& [range, ofPlain, ofVisible] : kCases) {
    EXPECT_EQ(Copy(QLRunGetStringIndices, plain.get(), range), ofPlain) << range.location;
    EXPECT_EQ(Copy(QLRunGetStringIndices, withDeleted.get(), range), ofVisible) << range.location;
  }
  EXPECT_EQ(QLRunGetGlyphCount(withDeleted), 4);
  EXPECT_THAT(Copy(QLRunGetGlyphs, withDeleted.get(), {0, 0}), ElementsAre(2, 2, 2, 2));
  EXPECT_EQ(Copy(QLRunGetStretchFactors, plain.get(), {3, 0}), std::vector<DRSize>(2, {1, 1}));
  EXPECT_EQ(Copy(QLRunGetPositions, plain.get(), {0, 0}), std::vector<DRPoint>()) << "it is in no line";

  withDeleted->run().keptDeletedGlyph = 1;
  EXPECT_EQ(QLRunGetGlyphCount(withDeleted), 5);
  EXPECT_THAT(Copy(QLRunGetGlyphs, withDeleted.get(), {1, 1}), ElementsAre(kNoGlyph));

  EXPECT_EQ(QLRunGetStringIndicesPtr(plain)[4], 4);
  EXPECT_EQ(QLRunGetGlyphsPtr(withDeleted), nullptr);
  EXPECT_EQ(QLRunGetStringIndicesPtr(withDeleted), nullptr);
  EXPECT_EQ(QLRunGetAttachmentCountsPtr(withDeleted), nullptr);
  EXPECT_EQ(QLRunGetAdvancesPtr(plain), nullptr) << "only widths are kept";
  EXPECT_EQ(QLRunGetPropertiesPtr(withDeleted)[1], uint32_t(kGlyphDeleted));
}

TEST(RunFunctionsTest, LeadFromEachPositionToTheNext) {
  auto glyphs = GlyphsOf("0 1 2 3");
  glyphs[0].origin = {1, 2};
  glyphs[2].origin = {-3, 5};
  glyphs[3].advance = {6, 1};
  const auto line = TPLBase_NEW<QLLine>(std::make_shared<TCharStreamPLString>(PLSTR("abcd"), nullptr));
  const auto run = RunOf(glyphs, {0, 4});
  run->run().AdvanceInitialAdvance({4, 0});
  line->object.AppendRun(run);
  line->object.SetStringRange({0, 4});

  const auto positions = Copy(QLRunGetPositions, run.get(), {0, 0});
  const auto advances = Copy(QLRunGetAdvances, run.get(), {0, 0});
  ASSERT_EQ(positions.size(), 4u);
  const DRSize initial = QLRunGetInitialAdvance(run);
  EXPECT_EQ(positions[0], (DRPoint{initial.width, initial.height}));
  for (size_t i = 0; i < 3; ++i) {
    EXPECT_EQ(advances[i].width, positions[i + 1].x - positions[i].x);
    EXPECT_EQ(advances[i].height, positions[i + 1].y - positions[i].y);
  }
  DRSize advance;
  DRPoint origin;
  QLRunGetBaseAdvancesAndOrigins(run, {2, 1}, &advance, &origin);
  EXPECT_EQ(advance, (DRSize{6, 0}));
  EXPECT_EQ(origin, (DRPoint{-3, 5}));
  EXPECT_EQ(QLRunGetInitialBaseAdvance(run), (DRSize{4, 0}));
  EXPECT_EQ(QLRunGetStatus(run), uint32_t(kQLRunStatusHasOrigins));
}

TEST(RunFunctionsTest, MeasurePartsOfRuns) {
  const auto run = RunOf(GlyphsOf("0 1x 2 3"), {0, 4});
  run->run().storageRange.SyncWithStorage();
  run->run().AdvanceInitialAdvance({4, 0});
  const auto widthOf = [&](PLRange range) {
    return QLRunGetTypographicBounds(run, range, nullptr, nullptr, nullptr);
  };
  EXPECT_THAT(
      (std::vector{widthOf({0, 0}), widthOf({0, 3}), widthOf({0, 1}), widthOf({1, 9}), widthOf({5, 1})}),
      ElementsAre(22, 22, 6, 12, 0));
  double ascent = -1;
  const auto plain = RunOf(GlyphsOf("0 1"), {0, 2});
  EXPECT_EQ(QLRunGetTypographicBounds(plain, {1, 2}, &ascent, nullptr, nullptr), 0);
  EXPECT_EQ(ascent, plain->run().GetAscent()) << "known whatever the range";
}

// Bounds of a run lie where they do in those of the line, and follow a context.
TEST(RunFunctionsTest, MeasureInk) {
  const auto text = PLMake<PLMutableAttributedString>(PLSTR("ab cd"), InFont(DejaVuSans(20)).get());
  text->setAttribute({3, 2}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  const auto line = LineOf(text);
  const auto whole = QLLineGetImageBounds(line, nullptr);
  const auto partsIn = [&](DRContextRef context) {
    return DRRectUnion(QLRunGetImageBounds(QLLineGetRunAtIndex(line, 0), context, {0, 0}),
                       QLRunGetImageBounds(QLLineGetRunAtIndex(line, 1), context, {0, 0}));
  };
  EXPECT_EQ(whole, partsIn(nullptr));
  const auto path = line->object.CopyPath();
  EXPECT_NEAR(path->bounds().origin.x, whole.origin.x, 0.05);
  EXPECT_NEAR(path->bounds().size.width, whole.size.width, 0.1);

  const auto context = PLAdopt(DRBitmapContextCreate(10, 10));
  DRContextSetTextPosition(context, 3, 4);
  EXPECT_EQ(QLLineGetImageBounds(line, context), DRRectOffset(whole, 3, 4));
  constexpr DRAffineTransform kFlipped{1, 0, 0, -1, 3, 4};  // where y points down
  DRContextSetTextMatrix(context, kFlipped);
  EXPECT_EQ(QLLineGetImageBounds(line, context), DRRectApplyAffineTransform(whole, kFlipped));
  DRContextSetTextMatrix(context, {2, 0, 0, 2, 3, 4});  // larger glyphs, as far apart as before
  EXPECT_EQ(QLLineGetImageBounds(line, context), partsIn(context));
  EXPECT_TRUE(DRRectIsNull(QLRunGetImageBounds(QLLineGetRunAtIndex(line, 0), nullptr, {2, 7})));
}

TEST(RunFunctionsTest, AnswerForNoRun) {
  EXPECT_EQ(QLRunGetTextMatrix(nullptr), DRAffineTransformIdentity);
  EXPECT_EQ(QLRunGetStringRange(nullptr), PLRange());
  EXPECT_TRUE(DRRectIsNull(QLRunGetImageBounds(nullptr, nullptr, {0, 0})));
  double ascent = 7;
  EXPECT_EQ(QLRunGetTypographicBounds(nullptr, {0, 0}, &ascent, nullptr, nullptr) + ascent, 0);
  uint16_t glyph = 7;
  QLRunGetGlyphs(nullptr, {0, 0}, &glyph);
  EXPECT_EQ(glyph, 7);
}

}  // namespace
