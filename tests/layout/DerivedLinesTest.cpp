// Lines made of other lines, in cells of 10 points.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <quillet/QLTextTab.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "platform/plinth/PLPropertyList.h"
#include "support/InstalledFonts.h"

namespace {

TPLRef<QLLine> PartOf(const QLLine* line, PLIndex location, PLIndex length) {
  return PLAdopt(QLLineCreateFromLineWithOffset(line, location, length, 0));
}

TEST(DerivedLinesTest, AreCutFromLines) {
  constexpr PLIndex kHuge = std::numeric_limits<PLIndex>::max();
  const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(Cells(u"xxab \u05D0\u05D1 c")));
  const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {2, 0}));
  const struct {
    PLRange asked;
    bool exists;
    PLRange found;
    double width;
  } kCases[] = {
      {{2, 0}, true, {2, 7}, 70}, {{3, 3}, true, {3, 3}, 30}, {{7, 0}, true, {7, 2}, 20},
      {{9, 0}, true, {0, 0}, 0},  {{1, 2}, false, {}, 0},     {{4, 6}, false, {}, 0},
      {{4, -1}, false, {}, 0},    {{4, kHuge}, false, {}, 0}, {{10, 0}, false, {}, 0},
  };
  for (const auto& [asked, exists, found, width] : kCases) {
    const auto part = PartOf(line, asked.location, asked.length);
    ASSERT_EQ(bool(part), exists) << asked.location;
    EXPECT_EQ(QLLineGetWidthForStringRangeWithOffset(line, asked, 0), width) << asked.location;
    if (!exists) continue;
    EXPECT_EQ(QLLineGetStringRange(part), found);
    EXPECT_EQ(QLLineGetTypographicBounds(part, nullptr, nullptr, nullptr), width);
  }
  // A tab reaches to the same stop from wherever the line begins.
  const auto tabbed = LineOf(Cells(u"a\tb"));
  EXPECT_EQ(QLLineGetWidthForStringRangeWithOffset(tabbed, {0, 3}, 0), 38);
  EXPECT_EQ(QLLineGetWidthForStringRangeWithOffset(tabbed, {0, 3}, 5), 33);
}

TEST(DerivedLinesTest, KeepWhatBelongsToTheCharacterBeforeIt) {
  const auto typesetterOf = [](const char16_t* text) {
    return PLAdopt(QLTypesetterCreateWithAttributedString(TextIn("NotoSans-Regular", text)));
  };
  const auto afterSpace = PLAdopt(QLTypesetterCreateLine(typesetterOf(u"a \uFE0Fb"), {2, 2}));
  EXPECT_NE(afterSpace->object.RunAt(0).storageRange.GlyphAt(0), 0) << "a selector is no box";
  const auto typesetter = typesetterOf(u"a b\u0489");
  const double width = PLAdopt(QLTypesetterCreateLine(typesetter, {}))->object.Width();
  EXPECT_EQ(QLTypesetterSuggestLineBreak(typesetter, 0, width), 4) << "a Cyrillic mark around a Latin letter";
}

TEST(DerivedLinesTest, GetHyphens) {
  const auto source = LineOf(Cells(u"ab\tcd\u00ADef \u05D0\u05D1\u05D2"));
  const struct {
    PLRange asked, found;
    PLIndex hyphen;  // its place among the runs
    double width;
    const char* why;
  } kCases[] = {
      {{0, 5}, {0, 6}, 1, 58, "for a soft hyphen; the tab keeps its width"},
      {{6, 1}, {6, 1}, 1, 20, "for no character"},
      {{9, 2}, {9, 2}, 0, 30, "left of right-to-left text"},
  };
  for (const auto& [asked, found, hyphen, width, why] : kCases) {
    const auto line =
        PLAdopt(QLLineCreateHyphenatedLineWithOffset(source, asked.location, asked.length, PLSTR("-"), 0));
    EXPECT_EQ(QLLineGetStringRange(line), found) << why;
    EXPECT_EQ(QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr), width) << why;
    const TRun& run = line->object.RunAt(hyphen);
    EXPECT_EQ(&run, line->object.LastRun()) << why;
    EXPECT_EQ(run.stringRange, (PLRange{asked.end(), found.end() - asked.end()})) << why;
    EXPECT_EQ(run.line, &line->object);
  }
  const auto hebrew = PLAdopt(
      QLLineCreateHyphenatedLineWithOffset(LineOf(Cells(u"\u05D0\u05D1\u00AD\u05D2")), 0, 2, PLSTR("-"), 0));
  EXPECT_EQ(PartOf(hebrew, 1, 0)->object.RunAt(0).stringRange, (PLRange{2, 1})) << "still left of its text";
  for (const std::u16string_view text : {u"abcd", u"\u05D0\u05D1\u05D2\u05D3"}) {
    const auto line = PLAdopt(QLLineCreateHyphenatedLineWithOffset(LineOf(Cells(text)), 0, 2, PLSTR("-"), 0));
    EXPECT_EQ(QLLineGetGlyphCount(PartOf(line, 1, 0)), 2) << "a part with the end has the hyphen";
    EXPECT_EQ(QLLineGetGlyphCount(PartOf(line, 0, 1)), 1);
  }
  const auto affix = PLAdopt(
      QLLineCreateHyphenatedLineWithOffset(LineOf(u"affix", InFont(DejaVuSans(10))), 0, 0, PLSTR("-"), 0));
  EXPECT_EQ(NamesOf(PartOf(affix, 2, 0)->object), "fi x | hyphen") << "also when a ligature is cut";
  EXPECT_FALSE(PLAdopt(QLLineCreateHyphenatedLineWithOffset(source, 12, 0, PLSTR("-"), 0)))
      << "nothing before it";
  EXPECT_FALSE(PLAdopt(QLLineCreateHyphenatedLineWithOffset(source, 0, 0, nullptr, 0)));
  EXPECT_EQ(QLLineGetGlyphCount(source), 11) << "the source stays";
}

// The options of the typesetter hold for whatever is made of its lines.
TEST(DerivedLinesTest, AreLaidOutAsTheirSource) {
  static const uint8_t kLevels[] = {1, 1, 1, 1, 2, 2, 2, 2, 1, 1};
  const auto levels = PLAdopt(PLObjectOf(QLBidiLevelsProviderCreate([](PLIndex, PLIndex, int8_t* direction) {
    *direction = 1;
    return kLevels;
  })));
  const auto one = PLNumber::Make(1);
  const struct {
    const PLString* option;
    PLTypeRef value;
  } kCases[] = {
      {kQLTypesetterOptionVerticalLayout, kPLBooleanTrue},
      {kQLTypesetterOptionDisableBidiProcessing, kPLBooleanTrue},
      {kQLTypesetterOptionForcedEmbeddingLevel, one},
      {kQLTypesetterOptionBidiLevelsProvider, levels},
  };
  const auto red = PLDictionary::Make({{kQLForegroundColorAttributeName, PLNumber::Make(1).get()}});
  const auto paint = [&](PLIndex, PLRange* range) -> PLDictionaryRef {
    *range = {3, 3};
    return red;
  };
  const auto placesOf = [](const QLLine* line) {
    std::map<PLIndex, DRPoint> places;
    for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
      const TRun& run = line->object.RunAt(i);
      for (PLIndex glyph = 0; glyph < run.GlyphCount(); ++glyph)
        places[run.storageRange.StringIndexAt(glyph)] = run.GetPositions()->points[size_t(glyph)];
    }
    return places;
  };
  for (const auto& [option, value] : kCases) {
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(
        TextIn("NotoSansCJKjp-Regular", u"漢字 ab \u05D0\u05D1 c"), PLDictionary::Make({{option, value}})));
    const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {0, 0}));
    const auto painted = PLAdopt(QLLineCreateCopyWithAttributeOverrides(line, paint));
    EXPECT_EQ(placesOf(painted), placesOf(line)) << option->utf8();
    EXPECT_EQ(QLLineIsRightToLeft(painted), QLLineIsRightToLeft(line)) << option->utf8();
    const auto again = PLAdopt(QLLineCreateCopyWithAttributeOverrides(PartOf(painted, 3, 5), paint));
    EXPECT_EQ(placesOf(again), placesOf(PLAdopt(QLTypesetterCreateLine(typesetter, {3, 5}))))
        << option->utf8();
  }
}

TEST(DerivedLinesTest, HaveHyphensAsIfTheyWereTyped) {
  for (const bool isVertical : {false, true}) {
    const auto options = PLDictionary::Make(
        {{kQLTypesetterOptionVerticalLayout, isVertical ? kPLBooleanTrue : kPLBooleanFalse}});
    const auto lineOf = [&](std::u16string_view text) {
      const auto typesetter =
          PLAdopt(QLTypesetterCreateWithAttributedStringAndOptions(TextIn("Roboto-Regular", text), options));
      return PLAdopt(QLTypesetterCreateLine(typesetter, {0, 0}));
    };
    const auto typed = lineOf(u"VT-");
    const auto hyphenated =
        PLAdopt(QLLineCreateHyphenatedLineWithOffset(lineOf(u"VTV"), 0, 2, PLSTR("-"), 0));
    EXPECT_DOUBLE_EQ(hyphenated->object.Width(), typed->object.Width());
    EXPECT_DOUBLE_EQ(hyphenated->object.Ascent(), typed->object.Ascent());
    EXPECT_DOUBLE_EQ(hyphenated->object.Descent(), typed->object.Descent());
  }
}

TEST(DerivedLinesTest, TakeOtherAttributes) {
  const auto source = LineOf(Cells(u"abc\u00ADde"));
  const auto hyphenated = PLAdopt(QLLineCreateHyphenatedLineWithOffset(source, 0, 3, PLSTR("-"), 0));
  const auto large = PLDictionary::Make({{kQLFontAttributeName, CellFont(20)}});
  std::vector<PLIndex> asked;
  const auto enlargeSecond = [&](PLIndex index, PLRange* range) -> PLDictionaryRef {
    asked.push_back(index);
    if (index > 1) *range = {0, 1};  // which leads nowhere
    return index == 1 ? large.get() : nullptr;
  };
  const auto copy = PLAdopt(QLLineCreateCopyWithAttributeOverrides(hyphenated, enlargeSecond));
  EXPECT_THAT(asked, testing::ElementsAre(0, 1, 2, 3));
  EXPECT_EQ(QLLineGetStringRange(copy), QLLineGetStringRange(hyphenated));
  EXPECT_EQ(QLLineGetTypographicBounds(copy, nullptr, nullptr, nullptr), 50);
  EXPECT_EQ(copy->object.LastRun()->stringRange, (PLRange{3, 1}));

  const auto changeNothing = [](PLIndex, PLRange*) -> PLDictionaryRef { return nullptr; };
  EXPECT_EQ(PLAdopt(QLLineCreateCopyWithAttributeOverrides(hyphenated, changeNothing)), hyphenated);

  const auto justified = PLAdopt(QLLineCreateJustifiedLine(LineOf(Cells(u"a b")), 1, 44));
  const auto fitted = PLAdopt(QLLineCreateCopyWithAttributeOverrides(justified, enlargeSecond));
  EXPECT_EQ(QLLineGetTypographicBounds(fitted, nullptr, nullptr, nullptr), 44);

  const auto tracked = LineOf(Cells(u"abc", {{kQLTrackingAttributeName, PLNumber::Make(3)}}));
  const auto without = PLDictionary::Make({{kQLTrackingAttributeName, kPLNull}});
  asked.clear();
  const auto remove = [&](PLIndex index, PLRange* range) -> PLDictionaryRef {
    asked.push_back(index);
    *range = {1, std::numeric_limits<PLIndex>::max()};
    return without;
  };
  const auto plain = PLAdopt(QLLineCreateCopyWithAttributeOverrides(tracked, remove));
  EXPECT_THAT(asked, testing::ElementsAre(0, 1));
  EXPECT_FALSE(plain->object.RunAt(0).attributes.GetDictionary()->contains(kQLTrackingAttributeName));
}

TEST(DerivedLinesTest, TakeRunsFromLinesThatStayAsTheyAre) {
  auto text = Cells(u"abcd");
  text->setAttribute({2, 2}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  const auto first = LineOf(text), second = LineOf(Cells(u"ef"));
  const auto placeOf = [](const QLLine* line, PLIndex run) {
    DRPoint place;
    QLRunGetPositions(QLLineGetRunAtIndex(line, run), {0, 1}, &place);
    return place.x;
  };
  const auto runs = PLArray::Make({QLLineGetRunAtIndex(first, 1), QLLineGetRunAtIndex(second, 0)});
  for (int times = 0; times < 2; ++times) {
    const auto line = PLAdopt(QLLineCreateWithRunArray(runs));
    EXPECT_EQ(QLLineGetTypographicBounds(line, nullptr, nullptr, nullptr), 40);
    EXPECT_EQ(line->object.Stream(), first->object.Stream());
    EXPECT_EQ(placeOf(line, 0), 0);
    EXPECT_EQ(placeOf(line, 1), 20);
    EXPECT_EQ(placeOf(first, 1), 20) << "asked after the new line, and the second time before it";
  }
  EXPECT_EQ(QLLineCreateWithRunArray(PLArray::Make({})), nullptr);
  EXPECT_EQ(QLLineCreateWithRunArray(PLArray::Make({PLSTR("ab")})), nullptr);
  EXPECT_EQ(QLLineGetRunAtIndex(first, 2), nullptr);
  EXPECT_EQ(QLLineGetRunAtIndex(first, -1), nullptr);
}

TEST(DerivedLinesTest, RunsInVisualOrderCoverTheirText) {
  const auto source = LineOf(Cells(u"\u05D0\u05D1 ab \u05D2"));
  const auto line = PLAdopt(QLLineCreateWithRunArray(QLLineGetGlyphRuns(source)));
  EXPECT_EQ(QLLineGetStringRange(line), (PLRange{0, 7}));
}

TEST(DerivedLinesTest, DescribeThemselves) {
  const auto line = LineOf(Cells(u"a\u05D0"));
  const std::string path = testing::TempDir() + "line.plist";
  QLWriteDescriptionDictionaryToFile(line, kQLDescriptionMetrics, path.c_str());
  const auto written = PLPropertyListReadFile(path);
  std::remove(path.c_str());
  const auto description = PLAdopt(QLCopyDescriptionDictionary(line, kQLDescriptionMetrics));
  EXPECT_TRUE(PLEqual(written, description));
  EXPECT_EQ(PLIntegerOf(description->value(PLSTR("numRuns"))), 2);
  const auto run = PLAdopt(QLCopyDescriptionDictionary(QLLineGetRunAtIndex(line, 0), kQLDescriptionMetrics));
  EXPECT_TRUE(PLEqual(run, description->value<PLArray>(PLSTR("runs"))->at(0)));
  EXPECT_EQ(QLCopyDescriptionDictionary(CellFont(), 0), nullptr);
}

TEST(DerivedLinesTest, WriteTheirDescriptionIntoWhatThePathNames) {
  std::string folder = testing::TempDir() + "quillet-XXXXXX";
  ASSERT_TRUE(mkdtemp(folder.data()));
  const std::string pipe = folder + "/pipe", link = folder + "/link";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  std::filesystem::create_symlink(pipe, link);
  const int reader = open(pipe.c_str(), O_RDONLY | O_NONBLOCK);
  QLWriteDescriptionDictionaryToFile(LineOf(Cells(u"a")), 0, link.c_str());
  char start[6] = {};
  EXPECT_EQ(read(reader, start, 5), 5);
  EXPECT_STREQ(start, "<?xml");
  EXPECT_TRUE(std::filesystem::is_symlink(link) && std::filesystem::is_fifo(pipe));
  close(reader);
  std::filesystem::remove_all(folder);
}

TEST(DerivedLinesTest, KeepIntegerMetricsWithAHyphen) {
  const auto font = CellFont(10.3);
  const auto line = LineOf(
      Cells(u"abcd", {{kQLFontAttributeName, font.get()}, {kQLIntegerMetricsAttributeName, kPLBooleanTrue}}));
  EXPECT_EQ(PLAdopt(QLLineCreateHyphenatedLineWithOffset(line, 0, 2, PLSTR("-"), 0))->object.Width(), 30);
}

}  // namespace
