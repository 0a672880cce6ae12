// Kerning with 'kern' and 'kerx': every subtable format, for lines in both directions and for clients.
#include <gmock/gmock.h>

#include "core/Containers.h"
#include "positioning/kerning/TVXTKernEngine.h"
#include "support/DamagedFonts.h"
#include "support/MorphTables.h"

namespace {

using morx::Glyph;
using morx::kDontAdvance;
using morx::Messages;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

using Tables = std::map<uint32_t, std::string>;
using Pairs = std::map<std::string, int>;  // of small letters, whose glyph IDs ascend
constexpr int kPush = 0x8000, kMark = 0x8000, kReset = 0x8000, kEnd = 0xFFFF;

std::string PairRecords(const Pairs& pairs) {
  std::string records;
  for (const auto& [pair, value] : pairs) records += U16({Glyph(pair[0]), Glyph(pair[1]), value});
  return records;
}

// --- 'kern'

std::string KernPairs(const Pairs& pairs) { return U16({int(pairs.size()), 0, 0, 0}) + PairRecords(pairs); }
std::string Version0(int coverage, const std::string& body) {
  return U16({0, int(6 + body.size()), coverage}) + body;
}
std::string Version1(int coverage, const std::string& body, int tuple = 0) {
  return U32(8 + body.size()) + U16({coverage, tuple}) + body;
}
Tables Kern0(const std::string& subtables, int count = 1) {
  return {{Tag("kern"), U16({0, count}) + subtables}};
}
Tables Kern1(const std::string& subtables, uint32_t count = 1) {
  return {{Tag("kern"), U16({1, 0}) + U32(count) + subtables}};
}

// Pushes a and b; c is pushed and takes the values.
std::string KernStates(std::initializer_list<int> values, int flagsOfC = 0) {
  return U16({6, 10, 18, 24, 36}) + U16({Glyph('a'), 3, 0x0404, 0x0500}) + U16({0, 0, 0x0102}) +
         U16({18, 0, 18, kPush, 18, kPush | flagsOfC | 36}) + U16(values);
}
// Rows for a and b, where that of c is missing; a column for b.
std::string KernClasses(int header) {
  const int array = header + 24;
  return U16({4, header + 8, header + 18, array}) + U16({Glyph('a'), 3, array + 4, array + 8, 0}) +
         U16({Glyph('b'), 1, 2}) + U16({0, 5, 0, -20, 7, 0});
}
// For the glyphs up to b. Glyph 0 is in the classes of a.
const std::string kKernCompact =
    U16({3, 0x0302, 0x0200, 0, -30, 40}) + U16({0, 0x0100, 0x0001}) + U16({0x0001, 0x0200});

// --- 'kerx'

constexpr uint32_t kDescending = 0x10000000, kCrossStream = 0x40000000, kVertical = 0x80000000;

std::string Extended(uint32_t coverage, const std::string& body, uint32_t tuples = 0) {
  return U32(12 + body.size()) + U32(coverage) + U32(tuples) + body;
}
Tables Kerx(const std::string& subtables, uint32_t count = 1, int version = 2) {
  return {{Tag("kerx"), U16({version, 0}) + U32(count) + subtables}};
}
Tables With(Tables tables, Tables more) {
  tables.merge(more);
  return tables;
}

std::string KerxPairs(const Pairs& pairs) {
  return U32(pairs.size()) + std::string(12, 0) + PairRecords(pairs);
}
std::string KerxStates(const morx::Rules& rules, std::initializer_list<int> actions, int actionType = 0) {
  std::string body = BytesOf(morx::StateTable(rules, 1).offset32(TableWriter().u16(actions)));
  body[16] = char(actionType << 6);
  return body;
}
// Both have one row for a and one column for b.
const std::string kKerxClasses =
    U16({0, 4, 0, 28, 0, 36, 0, 44}) + U16({8, 1, 1, 4}) + U16({8, 2, 1, 2}) + U16({0, 5, 0, -20});
std::string KerxIndices(int flags, const std::string& elements, const std::string& vector = {}) {
  return U16({0, flags, 2, 2, 0, 36, 0, 48, 0, 56, 0, 56 + int(elements.size())}) + U16({10, 4, 1, 1, 0, 2}) +
         U16({8, 2, 1, 1}) + elements + vector;
}
// b attaches to the a or b before it.
const morx::Rules kStacking = {{0, "a", 0, kMark}, {0, "b", 0, kMark, 1}};

// --- What is seen

TPLRef<TBaseFont> FaceWith(const Tables& tables) {
  return FixtureFace(morx::kFixture, With(tables, {{Tag("GSUB"), ""}, {Tag("GDEF"), ""}}));
}

// Glyphs from the left, with how far they are from their unkerned places: "a b-20 c-20^5".
class Shifts {
 public:
  explicit Shifts(const QLFont* font) : fFont(font) {}
  void Add(uint16_t glyph, DRPoint position) {
    if (glyph == kNoGlyph) return;
    const long x = std::lround(position.x - fPen), y = std::lround(position.y);
    text += (text.empty() ? "" : " ") + std::string(1, morx::Letter(glyph));
    if (x) text += (x > 0 ? "+" : "") + std::to_string(x);
    if (y) text += "^" + std::to_string(y);
    fPen += QLFontGetAdvancesForGlyphs(fFont, kQLFontOrientationDefault, &glyph, nullptr, 1);
  }
  std::string text;

 private:
  const QLFont* fFont;
  double fPen = 0;
};

std::string InLine(const QLFont* font, const PLAttributedString* text, bool isRightToLeft = false) {
  const auto line = PLAdopt(QLTypesetterCreateLine(morx::TypesetterOf(text, isRightToLeft), {0, 0}));
  Shifts shifts(font);
  for (PLIndex index = 0; index < line->object.RunCount(); ++index) {
    const QLRun* const run = line->object.RunObjectAt(index);
    for (PLIndex i = 0; i < QLRunGetGlyphCount(run); ++i) {
      uint16_t glyph;
      DRPoint position;
      QLRunGetGlyphs(run, {i, 1}, &glyph);
      QLRunGetPositions(run, {i, 1}, &position);
      shifts.Add(glyph, position);
    }
  }
  return shifts.text;
}
std::string InLine(const TBaseFont* face, const std::string& text) {
  const auto font = FontOf(face, 1000);
  return InLine(font, morx::TextIn(font, text));
}

std::string ForClient(const QLFont* font, const std::string& text) {
  auto [characters, glyphs, indices, advances, origins] = morx::ClientText(text);
  QLFontGetAdvancesForGlyphs(font, kQLFontOrientationDefault, glyphs.data(), advances.data(),
                             std::ssize(text));
  DRSize pen = QLFontShapeGlyphs(font, glyphs.data(), advances.data(), origins.data(), indices.data(),
                                 characters.data(), std::ssize(text), kQLFontShapingAppliesKerning, nullptr,
                                 [](auto...) {});
  Shifts shifts(font);
  for (size_t i = 0; i < text.size(); ++i) {
    shifts.Add(glyphs[i], {pen.width + origins[i].x, pen.height + origins[i].y});
    pen = {pen.width + advances[i].width, pen.height + advances[i].height};
  }
  return shifts.text;
}

struct Case {
  const char* why;
  Tables tables;
  std::string glyphs, shifts;
};

// Advances are a 10, b 20, c 30.
std::vector<Case> Cases() {
  const std::string ab = KernPairs({{"ab", -50}}), extendedAB = KerxPairs({{"ab", -80}});
  const morx::Rules pushes = {{0, "ab", 0, kPush}, {0, "c", 0, kPush, 1}};
  const Tables anchors = {{Tag("ankr"), U16({0, 0, 0, 12, 0, 22}) + U16({8, 1, 2, 0, 12}) +
                                            U16({0, 2, 9, 9, 4, 100}) + U16({0, 1, 1, -10})}};
  const Tables deletesD = {{Tag("morx"), morx::Table({morx::Chain({morx::Noncontextual("d.")})})}};
  return {
      {"pairs", Kern0(Version0(1, KernPairs({{"aa", 1}, {"ab", -50}, {"ad", 3}, {"bc", 8}}))), "abcac",
       "a b-50 c-42 a-42 c-42"},
      {"subtables add up", Kern1(Version1(0, ab) + Version1(0, ab), 2), "ab", "a b-100"},
      {"override",
       Kern0(Version0(1, KernPairs({{"ab", -50}, {"bc", 1}})) + Version0(9, KernPairs({{"ab", -80}})), 2),
       "abc", "a b-80 c-79"},
      {"vertical and minimum values", Kern0(Version0(0, ab) + Version0(3, ab), 2), "ab", "a b"},
      {"cross-stream", Kern0(Version0(5, KernPairs({{"ab", 100}, {"bc", 5}, {"cd", kReset}}))), "abcde",
       "a b^100 c^105 d e"},
      {"cross-stream override", Kern0(Version0(5, ab) + Version0(13, KernPairs({{"ab", 7}})), 2), "ab",
       "a b^7"},
      {"a length that says nothing", Kern1(U32(0xFFFFFFF0) + U16({0, 0}) + ab, 0x7FFFFFFF), "ab", "a b-50"},
      {"state table", Kern1(Version1(1, KernStates({10, -4, 7, 99}))), "adbc", "a+6 d+6 b+2 c+12"},
      {"a machine that stays", Kern1(Version1(1, KernStates({11}, kDontAdvance))), "dc", "d c+20"},
      {"classes", Kern1(Version1(2, KernClasses(8))), "abacb", "a b-20 a-13 c-13 b-13"},
      {"the first row for glyphs without one", Kern0(Version0(0x0201, KernClasses(6))), "db", "d b+5"},
      {"compact classes", Kern1(Version1(3, kKernCompact)), "abazb", "a b-30 a+10 z+10 b-20"},
      {"deleted glyphs", With(Kern0(Version0(1, ab)), deletesD), "addbc", "a b-50 c-50"},
      {"a deleted first glyph", With(Kern1(Version1(1, KernStates({11}))), deletesD), "dca", "c+10 a+10"},
      {"floating glyphs", With(Kern0(Version0(1, ab)), {{Tag("prop"), U16({3, 0, 1, 0, 8, 2, 1, 0x8000})}}),
       "ab", "a b"},

      {"'kerx' comes first", With(Kerx(Extended(0, extendedAB)), Kern0(Version0(1, ab))), "ab", "a b-80"},
      {"formats without meaning", Kerx(Extended(3, "") + Extended(7, "") + Extended(0, extendedAB), 3), "ab",
       "a b-80"},
      {"contextual", Kerx(Extended(1, KerxStates(pushes, {99, 1, 0, 30, kEnd, 99}))), "abc",
       "a+30 b+30 c+31"},
      {"descending", Kerx(Extended(1 | kDescending, KerxStates(pushes, {99, 1, 0, 30, kEnd}))), "cba",
       "c+1 b+1 a+31"},
      {"surplus values", Kerx(Extended(1, KerxStates(pushes, {99, 1, 30, kEnd}))), "ddc", "d+30 d+30 c+31"},
      {"the end of the text",
       Kerx(Extended(1, KerxStates({{0, "a", 2, kPush}, {2, "$", 0, kPush, 0}}, {99, 5, kEnd}))), "aba",
       "a b a+5"},
      {"reset by flag",
       Kerx(Extended(1 | kCrossStream, KerxStates({{0, "a", 0, kPush, 0}, {0, "c", 0, 0x2000}}, {9, kEnd}))),
       "abacd", "a^9 b^9 a^18 c d"},
      {"class array", Kerx(Extended(2, kKerxClasses)), "abdb", "a b-20 d-20 b-15"},
      {"index array", Kerx(Extended(6, KerxIndices(0, U16({99, 5, 0, -20})))), "abdb", "a b-20 d-20 b-15"},
      {"long elements", Kerx(Extended(6, KerxIndices(1, U16({0, 99, 0, 5, 0, 0, -1, -20})))), "abdb",
       "a b-20 d-20 b-15"},
      {"coordinates", Kerx(Extended(4, KerxStates(kStacking, {0, 0, 0, 0, 5, 100, 2, 10}, 2))), "acbbd",
       "a c b-37^90 b-54^180 d"},
      {"coordinates, descending",
       Kerx(Extended(4 | kDescending, KerxStates(kStacking, {0, 0, 0, 0, 5, 100, 2, 10}, 2))), "bbca",
       "b+76^180 b+53^90 c a"},
      {"anchors", With(Kerx(Extended(4, KerxStates(kStacking, {0, 0, 1, 0}, 1))), anchors), "bab",
       "b a b-7^110"},
      {"an anchor too many", With(Kerx(Extended(4, KerxStates(kStacking, {0, 0, 2, 0}, 1))), anchors), "ab",
       "a b-11^10"},
      {"no type of action", Kerx(Extended(4, KerxStates(kStacking, {0, 0, 1, 0}, 3))), "ab", "a b"},
      {"bitmaps",
       Kerx(Extended(0, extendedAB) + Extended(0, KerxPairs({{"ab", 1}})) + U32(8) + U32(15) +
                std::string(7, 0) + '\2' + std::string(6, 0),
            2, 3),
       "ab", "a b+1"},
      {"a bitmap that is cut off", Kerx(Extended(0, extendedAB) + U32(4) + U32(0), 1, 3), "ab", "a b-80"},
      {"more tuples than fit", Kerx(Extended(0, KerxPairs({{"ab", 0}}), 0xFFFFFFFF), 1, 4), "ab", "a b"},
  };
}

TEST(KerningTables, MoveGlyphsAlikeInEveryKindOfView) {
  const Messages messages;
  for (const auto& [why, tables, glyphs, shifts] : Cases()) {
    SCOPED_TRACE(why);
    const auto font = FontOf(FaceWith(tables), 1000);
    EXPECT_EQ(ForClient(font, glyphs), shifts);
    for (const bool isRightToLeft : {false, true}) {
      const auto text =
          morx::TextIn(font, isRightToLeft ? std::string(glyphs.rbegin(), glyphs.rend()) : glyphs);
      EXPECT_EQ(InLine(font, text, isRightToLeft), shifts) << "right to left: " << isRightToLeft;
      morx::SplitIntoRuns(*text, 1);
      EXPECT_EQ(InLine(font, text, isRightToLeft), shifts) << "in runs; right to left: " << isRightToLeft;
    }
  }
  EXPECT_THAT(messages, IsEmpty());
}

TEST(KerningTables, KernDejaVuSansWithoutGPOS) {
  std::error_code error;
  const auto file = ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", error);
  const auto data = PLMake<PLData>(FontWithTables(file, {{Tag("GPOS"), ""}}));
  const auto font =
      FontOf(PLMake<TBaseFont>(DRFontCreateFontsFromData(data).at(0), TBaseFont::is_unregistered_t()), 2048);
  const auto width = [](const QLFont* in, std::u16string_view text) {
    return QLLineGetTypographicBounds(LineOf(text, InFont(in)), nullptr, nullptr, nullptr);
  };
  EXPECT_EQ(width(font, u"AV"), width(font, u"A") + width(font, u"V") - 131);
  for (const auto text : {u"To Vary, AWAY: Yves. “Type”", u"A\u200DV"})
    EXPECT_EQ(width(font, text), width(DejaVuSans(2048), text))
        << "its two tables agree, and only one counts";
}

// The length of the first overflows, as does the count of the second.
TEST(KerningTables, HoldManyPairs) {
  const auto filled = [](size_t count) {
    std::string records;
    for (size_t i = 1; i < count; ++i) records += U16({int(i >> 16), int(i), 0});
    return records + PairRecords({{"bc", -5}});
  };
  const std::string large = Version0(1, U16({11'000, 0, 0, 0}) + filled(11'000));
  EXPECT_EQ(InLine(FaceWith(Kern0(large + Version0(1, KernPairs({{"bc", -1}})), 2)), "bc"), "b c-6");
  const std::string larger = U32(80'000) + std::string(12, 0) + filled(70'000);
  EXPECT_EQ(InLine(FaceWith(Kerx(Extended(0, larger))), "bc"), "b c-5");
}

TEST(KerningTables, OnlyAttachAndRaiseWithKerningOff) {
  const std::string attachment = Extended(4, KerxStates(kStacking, {0, 0, 0, 0, 5, 0, 0, 0}, 2));
  const std::pair<Tables, const char*> cases[] = {
      {Kerx(Extended(0, KerxPairs({{"bc", 1}})) + Extended(kCrossStream, KerxPairs({{"bc", 2}})) + attachment,
            3),
       "a b-5 c^2"},
      {Kern0(Version0(1, KernPairs({{"bc", 1}})) + Version0(5, KernPairs({{"bc", 2}})), 2), "a b c^2"},
  };
  for (const auto& [tables, shifts] : cases) {
    const auto font = FontOf(FaceWith(tables), 1000);
    const auto text = morx::TextIn(font, "abc");
    text->setAttribute({0, 3}, kQLKernAttributeName, PLNumber::Make(0));
    EXPECT_EQ(InLine(font, text), shifts);
  }
}

TEST(KerningTables, AddToTrackingOnce) {
  const auto font = FontOf(FaceWith(Kern0(Version0(1, KernPairs({{"bc", -8}})))), 1000);
  const auto text = morx::TextIn(font, "bcd");
  text->setAttribute({0, 3}, kQLTrackingAttributeName, PLNumber::Make(3));
  EXPECT_EQ(InLine(font, text), "b c-5 d-2");
}

TEST(KerningTables, HaveSubtablesForVerticalText) {
  const auto widthWith = [](const Tables& tables) {
    const auto attributes = PLDictionary::Make({{kQLFontAttributeName, FontOf(FaceWith(tables), 500).get()},
                                                {kQLVerticalFormsAttributeName, kPLBooleanTrue}});
    return QLLineGetTypographicBounds(LineOf(u"ab", attributes), nullptr, nullptr, nullptr);
  };
  const double unkerned = widthWith({});
  EXPECT_EQ(widthWith(Kern0(Version0(0, KernPairs({{"ab", -8}})) + Version0(1, KernPairs({{"ab", 2}})), 2)),
            unkerned - 4);
  EXPECT_EQ(
      widthWith(Kerx(Extended(kVertical, KerxPairs({{"ab", -6}})) + Extended(0, KerxPairs({{"ab", 2}})), 2)),
      unkerned - 3);
}

// The fixture's first shared tuple is the heaviest weight, the second the lightest. Glyphs 2 and 3 are A and
// B.
TEST(KerningTables, VaryWithTheFont) {
  const auto kerning = [](const Tables& tables, double weight) {
    const auto axis = PLNumber::Make(int64_t(Tag("wght")));
    const auto variation = PLDictionary::Make({{axis.get(), PLNumber::Make(weight).get()}});
    const auto instance = PLAdopt(QLFontDescriptorCreateWithAttributes(
        PLDictionary::Make({{kQLFontVariationAttribute, variation.get()}})));
    const auto font = PLAdopt(QLFontCreateWithGraphicsFont(
        FixtureFace("Variable.ttf", tables)->CopyGraphicsFont(), 1000, nullptr, instance));
    uint16_t glyphs[] = {2, 3};
    DRSize advances[2];
    EXPECT_TRUE(QLFontTransformGlyphs(font, glyphs, advances, 2, kQLFontTransformApplyPositioning));
    return advances[0].width;
  };
  const std::string deltas = U16({-10, -100, 41});
  const Tables pairs = Kerx(Extended(0, U32(1) + std::string(12, 0) + U16({2, 3, 34}) + deltas, 3), 1, 4);
  EXPECT_EQ(kerning(pairs, 400), -10);
  EXPECT_EQ(kerning(pairs, 900), -110);
  EXPECT_EQ(kerning(pairs, 250), 11);
  std::string indices = KerxIndices(0, U16({0, 0, 0, 2}), U16({99}) + deltas);
  indices.replace(28, 2, U16({2})).replace(38, 2, U16({3}));
  EXPECT_EQ(kerning(Kerx(Extended(6, indices, 3), 1, 4), 250), 11);

  const Tables scaled = Kern1(Version1(0x2000, U16({1, 0, 0, 0, 2, 3, -81}), 1));
  EXPECT_EQ(kerning(scaled, 250), -40);
  EXPECT_EQ(kerning(scaled, 900), 0);
}

// Point 2 of A is (580, 700), and point 3 of x, which stands for the accent, is (470, 0).
TEST(KerningTables, AttachCombiningMarksByControlPoints) {
  const auto face = FixtureFace(
      "Plain.ttf", With(Kerx(Extended(4, KerxStates({{0, "b", 0, kMark}, {0, "d", 0, 0, 0}}, {2, 3}))),
                        {{Tag("cmap"), CharacterMapTable({{'Q', 2}, {0x301, 4}})}}));
  const auto line = LineOf(u"Q\u0301", InFont(FontOf(face, 100)));
  DRPoint position;
  QLRunGetPositions(line->object.RunObjectAt(0), {1, 1}, &position);
  EXPECT_NEAR(position.x, 11, 1e-6);
  EXPECT_NEAR(position.y, 70, 1e-6);
}

TEST(KerningTables, MoveAMarkAloneWhenTheNextGlyphTakesItsDeltaBack) {
  const auto font = FontOf(FaceWith(Kern0(Version0(1, KernPairs({{"ab", -7}, {"bc", 7}})))), 1000);
  uint16_t glyphs[] = {Glyph('a'), Glyph('b'), kNoGlyph, Glyph('c')};
  DRSize advances[4];
  DRPoint origins[4];
  TRunGlue view(font, glyphs, advances, 4, 0, origins, nullptr);
  view.SetGlyphProps(1, kGlyphCombiningMark);
  SyncState sync;
  KerningStatus status = KerningStatus::Open;
  EXPECT_TRUE(TVXTKernEngine(view, *view.BaseFont().GetCommonTable(Tag("kern"))).KernRuns(sync, status));
  EXPECT_THAT(advances, testing::Each(DRSize()));
  EXPECT_EQ(origins[1].x, -7);
}

TEST(KerningTables, TellClientsWithoutPositionsOfTheFirstGlyph) {
  const auto font = FontOf(FaceWith(Kern1(Version1(1, KernStates({11})))), 1000);
  uint16_t glyph = Glyph('c');
  DRSize advance;
  constexpr uint32_t options = kQLFontTransformApplyPositioning;
  EXPECT_EQ(QLFontTransformGlyphsWithLanguage(font, &glyph, &advance, 1, options, nullptr, {}),
            DRSize(10, 0));
  EXPECT_FALSE(QLFontTransformGlyphs(font, &glyph, &advance, 1, options));
}

TEST(KerningTables, AreReportedOnceWhenDamaged) {
  const Tables kern = Kern0(Version0(1, KernPairs({{"ab", -50}})));
  const std::string good = Extended(0, KerxPairs({{"ab", -80}}));
  const struct {
    Tables tables;
    std::string what;
    const char *first, *later;
  } cases[] = {
      {With(Kerx(good, 1, 5), kern), "'kerx' Table", "a b-50", "a b-50"},
      {Kerx(good + std::string(12, 0), 0xFFFFFFFF, 3), "'kerx' Table", "a b", "a b"},
      {With(Kerx(good + std::string(12, 0), 0xFFFFFFFF), kern), "'kerx' Subtable", "a b", "a b-50"},
      {Kerx(good + Extended(6, std::string(23, 0)), 2), "'kerx' Subtable", "a b", "a b"},
      {{{Tag("kern"), U16({2, 0, 0, 0})}}, "'kern' Table", "a b", "a b"},
      {Kern0(Version0(1, KernPairs({{"ab", -50}})), 2), "'kern' Subtable", "a b", "a b"},
      {Kern1(Version1(1, U16({4, 900, 0, 0, 0}))), "'kern' Subtable", "a b", "a b"},
      {With(Kerx(Extended(4, KerxStates(kStacking, {0, 0, 0, 0}, 1))),
            {{Tag("ankr"), U16({1, 0, 0, 0, 0, 0})}}),
       "'ankr' Table", "a b-10", "a b-10"},
  };
  for (const auto& [tables, what, first, later] : cases) {
    const Messages messages;
    const auto face = FaceWith(tables);
    EXPECT_EQ(InLine(face, "ab"), first) << what;
    EXPECT_EQ(InLine(face, "ab"), later) << what;
    EXPECT_THAT(messages, ElementsAre(StartsWith("Quillet: Invalid " + what + " In ")));
  }
}

TEST(KerningTables, SurviveAnyDamage) {
  const Messages messages;
  std::mt19937 random(1);
  for (const Case& sound : Cases()) {
    for (int round = 0; round < 40; ++round) {
      Tables tables = sound.tables;
      tables.erase(Tag("morx"));
      for (auto& [tag, table] : tables) {
        const auto bytes = std::as_bytes(std::span(table));
        const auto damaged = Damaged({bytes.begin(), bytes.end()}, random);
        table.assign(reinterpret_cast<const char*>(damaged.data()), damaged.size());
      }
      EXPECT_EQ(size_t(std::ranges::count(InLine(FaceWith(tables), sound.glyphs), ' ')),
                sound.glyphs.size() - 1);
    }
  }
}

}  // namespace
