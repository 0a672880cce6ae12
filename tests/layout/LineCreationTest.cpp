// The road from text to a line, with nothing shaped or kerned.
#include <gtest/gtest.h>
#include <quillet/QLTypesetter.h>

#include <cstdlib>

#include "layout/typesetting/TTypesetter.h"
#include "support/Cells.h"
#include "support/Lines.h"

namespace {

TPLRef<PLMutableAttributedString> StringOf(std::u16string_view text, const PLDictionary* attributes) {
  return PLMake<PLMutableAttributedString>(PLString::Make(text).get(), attributes);
}

TPLRef<QLLine> CutLine(QLTypesetterRef typesetter, PLRange range) {
  return PLAdopt(QLTypesetterCreateLine(typesetter, range));
}

TEST(LineCreation, MeasuresPlainText) {
  const auto object = LineOf(u"Hello, world", InFont(DejaVuSans(20)));
  const TLine& line = object->object;
  ASSERT_EQ(line.RunCount(), 1);
  EXPECT_EQ(line.GlyphCount(), 12);
  EXPECT_EQ(line.StringRange(), (PLRange{0, 12}));
  EXPECT_DOUBLE_EQ(line.Width(), 118.4765625);
  EXPECT_NEAR(line.Ascent(), 18.5645, 1e-4);
  EXPECT_NEAR(line.Descent(), 4.7168, 1e-4);
  EXPECT_EQ(line.Leading(), 0);
  EXPECT_EQ(line.LineFlags(), TLine::kLineMovable);
  EXPECT_FALSE(line.FillOffset());
}

TEST(LineCreation, TellsRunsApartByTheirDictionaries) {
  const auto font = DejaVuSans(20);
  const auto one = InFont(font), other = InFont(font);
  auto string = StringOf(u"Hello, world", one);
  string->setAttributes({5, 7}, one);
  EXPECT_EQ(LineOf(string)->object.RunCount(), 1);
  string->setAttributes({5, 7}, other);
  const auto line = LineOf(string);
  ASSERT_EQ(line->object.RunCount(), 2);
  EXPECT_EQ(line->object.RunAt(1).storageRange.Start(), 5);
  EXPECT_DOUBLE_EQ(line->object.Width(), 118.4765625);
}

TEST(LineCreation, PlacesTabsAndLeavesLineEndsWithoutWidth) {
  const auto line = LineOf(u"a\nb\tc", InFont(DejaVuSans(20)));
  EXPECT_NEAR(line->object.Width(), 38.996, 0.001);  // "c" stands at 28
  EXPECT_EQ(line->object.FillOffset(), 0);
}

TEST(LineCreation, LeavesEmptyTextEmpty) {
  const TTypesetterAttrString typesetter(StringOf(u"", nullptr));
  EXPECT_FALSE(typesetter.IsLayoutSkipped());
  const auto line = LineOf(StringOf(u"", nullptr));
  EXPECT_EQ(line->object.RunCount(), 0);
  EXPECT_EQ(line->object.Width(), 0);
  EXPECT_EQ(line->object.Leading(), 0);
  EXPECT_EQ(QLLineCreateWithAttributedString(nullptr), nullptr);
}

TEST(LineCreation, ReadsTextFromProviders) {
  struct Client {
    TPLRef<PLDictionary> attributes[2] = {InFont(DejaVuSans(20)), InFont(DejaVuSans(10))};
    int released = 0;
  } client;
  const auto provider = [](PLIndex index, PLIndex* count, PLDictionaryRef* attributes, void* refCon) {
    static const char16_t text[] = u"Hello, world";
    if (index >= 12) return static_cast<const char16_t*>(nullptr);
    *count = index < 7 ? 7 - index : 12 - index;
    *attributes = static_cast<Client*>(refCon)->attributes[index < 7 ? 0 : 1];
    return &text[index];
  };
  const auto release = [](const char16_t*, void* refCon) { ++static_cast<Client*>(refCon)->released; };
  auto line = PLAdopt(QLLineCreateWithUniCharProvider(provider, release, &client));
  ASSERT_EQ(line->object.RunCount(), 2);
  EXPECT_EQ(line->object.RunAt(1).StringRange(), (PLRange{7, 5}));
  EXPECT_DOUBLE_EQ(line->object.Width(), LineOf(u"Hello, ", client.attributes[0])->object.Width() +
                                             LineOf(u"world", client.attributes[1])->object.Width());
  line = nullptr;
  EXPECT_EQ(client.released, 2);
}

void CheckLimit() {
  setenv("QLDisallowUnboundedLayout", "", true);
  const auto attributes = InFont(DejaVuSans(20));
  const auto fits = StringOf(std::u16string(10'240, u'a'), attributes);
  const auto isTooLong = StringOf(std::u16string(10'241, u'a'), attributes);
  const auto create = [](const PLAttributedString* string, const PLDictionary* options) {
    return PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(string, options));
  };
  EXPECT_TRUE(create(fits, nullptr));
  EXPECT_FALSE(create(isTooLong, nullptr));
  EXPECT_TRUE(
      create(isTooLong, PLDictionary::Make({{kQLTypesetterOptionAllowUnboundedLayout, kPLBooleanTrue}})));
  const auto unshaped = PLAdopt(QLTypesetterCreateWithAttributedString(isTooLong));
  EXPECT_TRUE(unshaped->object.IsLayoutSkipped());
  EXPECT_EQ(CutLine(unshaped, {})->object.GlyphCount(), 10'241);
}

// In a process of its own, since the environment is read only once.
TEST(LineCreation, RefusesLongTextOnlyWhenAskedTo) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT((CheckLimit(), std::exit(testing::Test::HasFailure())), testing::ExitedWithCode(0), "");
}

TEST(LineCreation, CutsLinesFromATypesetter) {
  const auto font = DejaVuSans(20);
  auto string = StringOf(u"Hello, world", InFont(font));
  string->setAttributes({5, 3}, InFont(font));
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(string));
  const struct {
    PLRange asked, given;
  } cases[] = {
      {{0, 0}, {0, 12}},       {{3, 0}, {3, 9}},         {{3, 4}, {3, 4}},        {{12, 0}, {}},
      {{-5, 10}, {0, 5}},      {{-5, 3}, {0, 0}},        {{4, LONG_MAX}, {4, 8}}, {{LONG_MAX, 1}, {}},
      {{LONG_MIN, 5}, {0, 0}}, {{LONG_MIN, 0}, {0, 12}}, {{2, -1}, {}},
  };
  const double advances = LineOf(u"Hello, world", InFont(font))->object.Width();
  for (const auto& [asked, given] : cases) {
    const auto line = CutLine(typesetter, asked);
    EXPECT_EQ(line->object.StringRange(), given) << asked.location << ", " << asked.length;
    EXPECT_EQ(line->object.GlyphCount(), given.length);
    PLIndex covered = given.location;
    for (const TRun* run = line->object.FirstRun(); run; run = run->next) {
      EXPECT_EQ(run->StringRange().location, covered);
      EXPECT_EQ(run->line, &line->object);
      covered = run->StringRange().end();
    }
    EXPECT_EQ(covered, given.end());
  }
  EXPECT_DOUBLE_EQ(CutLine(typesetter, {0, 6})->object.Width() + CutLine(typesetter, {6, 6})->object.Width(),
                   advances);
  EXPECT_EQ(QLTypesetterCreateLine(nullptr, {}), nullptr);
}

TEST(LineCreation, LeavesRunsTheirPlacesWhenALineGoes) {
  auto line = LineOf(u"ab", InFont(DejaVuSans(20)));
  const TPLRef<QLRun> run = PLShare(line->object.RunObjectAt(0));
  line = nullptr;
  EXPECT_EQ(run->run().line, nullptr);
  const auto* const positions = run->run().GetPositions();
  ASSERT_TRUE(positions);
  EXPECT_DOUBLE_EQ(positions->points[1].x, run->run().storageRange.AdvanceWidthAt(0));
}

// The attributes made from a dictionary serve the next text with it.
TEST(LineCreation, KeepsTheLastAttributes) {
  const auto attributes = InFont(DejaVuSans(20));
  const auto first = LineOf(u"a", attributes);
  auto changing = PLMake<PLMutableDictionary>(attributes.get());
  const auto before = LineOf(u"a", changing);
  changing->set(kQLFontAttributeName, DejaVuSans(10));
  EXPECT_DOUBLE_EQ(LineOf(u"a", changing)->object.Width(), before->object.Width() / 2);

  const auto digits = PLDictionary::Make({{kQLFontAttributeName, DejaVuSans(20)},
                                          {kQLHorizontalInVerticalFormsAttributeName, PLNumber::Make(2)}});
  for (const auto& [text, count] : {std::pair(u"ab", 1), {u"12", 2}, {u"3", 1}}) {
    const auto line = LineOf(text, digits);
    EXPECT_EQ(line->object.RunAt(0).attributes.rareData->digitCount, count) << PLEncodeUTF8(text);
  }
}

}  // namespace
