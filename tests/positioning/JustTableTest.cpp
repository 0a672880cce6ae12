// Justification by a font's 'just' table.
#include "platform/plinth/PLLog.h"
#include "support/DamagedFonts.h"
#include "support/Frames.h"
#include "support/Spacing.h"

namespace {

// All are an em wide. "ab" forms the ligature, and beh has the glyph of "a".
enum : int { kSpace = 1, kA = 2, kB = 3, kLigature = 4, kFiller = 5 };
using Words = std::vector<int>;

// Words are written as 16 bits each, so one at index n lies at byte 2n.
std::string BytesOfWords(const Words& words) {
  TableWriter table;
  for (const int word : words) table.u16({word});
  return BytesOf(table);
}

std::string SubstitutionTable(uint32_t feature, int type, const TableWriter& subtable) {
  // Both scripts share one language system, which requires no feature and lists the single one
  // there is.
  const auto script = TableWriter().offset16(TableWriter().u16({0, 0xFFFF, 1, 0})).u16({0});
  const auto scripts =
      TableWriter().u16({2}).u32(Tag("DFLT")).offset16(script).u32(Tag("arab")).offset16(script);
  const auto features = TableWriter().u16({1}).u32(feature).offset16(TableWriter().u16({0, 1, 0}));
  const auto lookups = TableWriter().u16({1}).offset16(TableWriter().u16({type, 0, 1}).offset16(subtable));
  return BytesOf(TableWriter().u16({1, 0}).offset16(scripts).offset16(features).offset16(lookups));
}

TPLRef<QLFont> FontWith(std::map<uint32_t, std::string> tables) {
  const auto ligatures = TableWriter().u16({1}).offset16(TableWriter().u16({kLigature, 2, kB}));
  const auto subtable =
      TableWriter().u16({1}).offset16(TableWriter().u16({1, 1, kA})).u16({1}).offset16(ligatures);
  // emplace keeps a GSUB table that the caller brought, while the two tables below replace the
  // caller's. The ligature starts from "a" and needs "b" as its second component.
  tables.emplace(Tag("GSUB"), SubstitutionTable(Tag("liga"), 4, subtable));
  tables[Tag("cmap")] =
      CharacterMapTable({{' ', kSpace}, {'a', kA}, {'b', kB}, {0x628, kA}, {0x640, kFiller}});
  tables[Tag("hmtx")] = BytesOfWords({1000, 0, 1000, 0, 1000, 0, 1000, 0, 1000, 0, 1000, 0});
  return FontOf(FixtureFace("Plain.ttf", tables), 10);
}
TPLRef<QLFont> FontWithJust(const std::string& table) { return FontWith({{Tag("just"), table}}); }

// "a" and the ligature grow by half an em on their right, without limit, and shrink by a quarter on their
// left. In category 1 they grow on their left instead. The actions are theirs too.
std::string JustTable(const std::vector<Words>& actions = {}, const Words& states = {}) {
  // A lookup of ten words that gives one value to "a" and the ligature.
  const auto forBoth = [](int value) { return Words{6, 4, 2, 0, 0, 0, kA, value, kLigature, value}; };
  // The offset 10 leads to word 5, where three offsets follow: of the state machine, the limits
  // and the actions. Those left at 0 are absent.
  Words words{1, 0, 0, 10, 0, 0, 0, 0};
  const auto append = [&](const Words& more) { words.insert(words.end(), more.begin(), more.end()); };
  // Stores the present end of the table as a byte offset, so it must run before the part it points
  // to is appended.
  const auto begin = [&](size_t offsetAt) { words[offsetAt] = int(2 * words.size()); };
  append(forBoth(0));
  begin(6);
  append({0, 2});
  // After the category come pairs of words in 16.16 fixed point: growth and shrinking on the left,
  // then on the right. -1 with 0xC000 is -0.25, and 0x8000 alone is 0.5. The 0x1000 lifts the
  // limit on growth.
  append({0, 0, 0, 0, -1, 0xC000, 0, 0x8000, 0, 0, 0x1000, 0});
  append({0, 1, 0, 0x8000, 0, 0, 0, 0, 0, 0, 0x1000, 0});
  if (!states.empty()) begin(5);
  append(states);
  if (!actions.empty()) {
    begin(7);
    // The lookup is 20 bytes long, so its value points right behind it, to the count and the
    // actions.
    append(forBoth(20));
    append({0, int(actions.size())});
    for (const Words& action : actions) append(action);
  }
  return BytesOfWords(words);
}

Words Action(int type, Words data, int category = 0) {
  // The length covers the header of 8 bytes: two words of data make 12. It is worked out before
  // the insertion, while data holds nothing else.
  data.insert(data.begin(), {category, type, 0, int(8 + 2 * data.size())});
  return data;
}

// A machine of one state, which has "a" in class 4 and "b" in class 5.
Words States(int coverage, int flagsOfA, int flagsOfB) {
  // Offsets count from the fifth word, the 6. The classes are at 8, the state at 14 and its
  // entries at 20. The bytes of 0x0102 lead "a" to the second entry and "b" to the third, and each
  // entry goes back to 14, the same state.
  return {0, coverage, 0, 0, 6, 8, 14, 20, kA, 2, 0x0405, 0, 0, 0x0102, 14, 0, 14, flagsOfA, 14, flagsOfB};
}

// The gap is added to the natural width, so a negative one shrinks the line.
std::string Widened(const std::string& table, std::u16string_view text, double gap) {
  const auto line = LineOf(text, InFont(FontWithJust(table)));
  return AdvancesOf(Justified(line, line->object.Width() + gap), true);
}

TEST(JustTable, GivesTheLimits) {
  EXPECT_EQ(Widened(JustTable(), u"baa b", 30), "3:10 2:25 2:25 1:10 3:10");
  // Each "a" takes up to 2.5 from the glyph on its left, which makes 5 of the 6. The last 1 comes
  // off the second "a".
  EXPECT_EQ(Widened(JustTable(), u"baa b", -6), "3:7.5 2:7.5 2:9 1:10 3:10");
  EXPECT_EQ(Widened(JustTable(), u"b b", 1), "3:10.5 1:10.5 3:10") << "a space without an entry";
}

TEST(JustTable, AssignsCategoriesByItsStateMachine) {
  constexpr int kSetMark = 0x8000, kMarkedIsOne = 1 << 7, kDescending = 0x4000;
  // In category 1 both letters grow on their left, so the glyphs before them become wider.
  EXPECT_EQ(Widened(JustTable({}, States(0, 1, 0)), u"bba a", 4), "3:10 3:12 2:10 1:12 2:10");
  // The mark moves to the second "a" before the "b" puts it in category 1. The first grows on its
  // right and the second on its left, so all 4 falls between them.
  EXPECT_EQ(Widened(JustTable({}, States(0, kSetMark, kMarkedIsOne)), u"baa b", 4),
            "3:10 2:14 2:10 1:10 3:10");
  // Read from the end, the mark stays on the first "a", so the space opens on the outer sides, 2
  // each.
  EXPECT_EQ(Widened(JustTable({}, States(kDescending, kSetMark, kMarkedIsOne)), u"baa b", 4),
            "3:12 2:10 2:12 1:10 3:10");
}

TEST(JustTable, FillsTheSpaceByPostcompensation) {
  const Words repeated = Action(5, {0, kFiller});
  const Words decomposition = Action(0, {0, 0, 0, 0x4000, 0, 2, kA, kB});  // beyond a quarter of an em
  // A filler is 10 wide, so a gap of 25 takes three, each squeezed to 8.333. A gap of 14 is shared
  // by two letters and gives each one filler at 0.7. The decomposition starts above 2.5: with 2
  // the ligature is widened, with 4 it falls apart.
  const struct {
    std::vector<Words> actions;
    const char16_t* text;
    double gap;
    const char* glyphs;
    const char* why;
  } cases[] = {
      {{repeated}, u"aa", 25, "2:10 5:8.333*0.833 5:8.333*0.833 5:8.333*0.833 2:10", "as many as fill it"},
      {{repeated}, u"aaa", 14, "2:10 5:7*0.7 2:10 5:7*0.7 2:10", "or one"},
      {{repeated}, u"aa", -2, "2:8 2:10", "none when shrinking"},
      {{repeated}, u"aa", 400'000, "2:4e+05 2:10", "nor too many"},
      {{Action(5, {0, kFiller}, 1)}, u"aa", 5, "2:15 2:10", "for another category"},
      {{Action(4, {}), Action(9, {}), Action(1, {kFiller})}, u"aa", 25, "2:10 5:25*2.5 2:10", "exactly one"},
      {{Action(2, {1, 0, kFiller, kB})}, u"aa", 5, "2:10 5:5*0.5 2:10", "below the threshold"},
      {{Action(2, {1, 0, kFiller, kB})}, u"a a", 12, "3:16 1:16 2:10", "substituted, and justified anew"},
      {{Action(2, {1, 0, 0xFFFF, kA})}, u"aa", 12, "2:22 2:10", "a glyph that is its own substitute"},
      {{Action(3, {})}, u"aa", 5, "2:15*1.5 2:10", "stretched"},
      {{Action(3, {}), repeated}, u"aaa", 10, "2:10*1.5 5:5*0.5 2:10*1.5 5:5*0.5 2:10", "factors move along"},
      {{decomposition}, u"aba", 2, "4:12 2:10", "a ligature within its limits"},
      {{decomposition}, u"aba ", 4, "2:14 3:10 2:10 1:0", "and beyond them"},
      {{decomposition}, u"b\taba", 14, "3:10 1:18 2:14 3:10 2:10", "tabs stay in place"},
      {{Action(0, {0, 0, 0, 0, 0, 3, kA, kB, kB})}, u"aba", 4, "4:14 2:10", "more glyphs than characters"},
      {{{0, 4, 0, 0}, repeated}, u"aa", 5, "2:15 2:10", "a record without length is the last"},
  };
  for (const auto& c : cases) EXPECT_EQ(Widened(JustTable(c.actions), c.text, c.gap), c.glyphs) << c.why;
}

TEST(JustTable, DecomposesALigatureThatHasNoDeletedGlyphs) {
  const auto line = LineOf(u"aba", InFont(FontWithJust(JustTable({Action(0, {0, 0, 0, 0, 0, 2, kA, kB})}))));
  // Takes away the deleted glyph behind the ligature. The "b" then has no place waiting for it and
  // must be inserted, with the characters still covered.
  const PLIndex deleted = 1;
  const_cast<TLine&>(line->object).DeleteGlyphs(0, 1, &deleted);
  const auto wider = Justified(line, 30);
  EXPECT_EQ(GlyphsOf(wider->object), "0-3: 2 3 2");
  EXPECT_TRUE(CoversAllCharacters(wider->object, 3));
}

TEST(JustTable, StopsGlyphsThatSubstituteEachOtherForEver) {
  // With a threshold of 0 either action may apply at once, and each leads to a glyph that has
  // actions again. The test ends only if this is broken off, with the gap of 5 on the first glyph.
  const auto toLigature = Action(2, {0, 0, 0xFFFF, kLigature}), toA = Action(2, {0, 0, 0xFFFF, kA});
  const auto font = FontWithJust(JustTable({toLigature, toA}));
  EXPECT_EQ(AdvancesOf(Justified(LineOf(u"aa", InFont(font)), 25)), "15 10");
  EXPECT_EQ(AdvancesOf(LineOf(
                u"aa", With({{kQLFontAttributeName, font}, {kQLKernAttributeName, PLNumber::Make(2)}}))),
            "12 12");
}

TEST(JustTable, TracksToo) {
  const auto font = FontWithJust(JustTable({Action(5, {0, kFiller})}));
  const auto line =
      LineOf(u"ba bb", With({{kQLFontAttributeName, font}, {kQLKernAttributeName, PLNumber::Make(2)}}));
  // The kerning of the first "b" and of the "a" meets in one filler of 4, and the other three
  // glyphs keep their 2.
  EXPECT_EQ(AdvancesOf(line, true), "3:10 2:10 5:4*0.4 1:12 3:12 3:12");
}

TEST(Kashidas, BringLowConnections) {
  // Adds kB - kA to the glyph of beh. As the font brings its own GSUB, it has no ligature, and the
  // feature shows when the line is justified but not before.
  const auto single = TableWriter().u16({1}).offset16(TableWriter().u16({1, 1, kA})).u16({kB - kA});
  const auto line =
      LineOf(u"بب", InFont(FontWith({{Tag("GSUB"), SubstitutionTable(Tag("LOWC"), 1, single)}})));
  EXPECT_EQ(AdvancesOf(line, true), "2:10 2:10");
  EXPECT_EQ(AdvancesOf(Justified(line, 25), true), "3:10 5:5*0.5 3:10");
}

TEST(JustTable, IsReportedAndDroppedWhenItIsDamaged) {
  std::vector<std::string> messages;
  PLLogSetSink([&](PLLogLevel, const std::string& message) { messages.push_back(message); });
  std::string otherVersion = JustTable();
  // Byte 1 is the lower half of the first word, which holds the version.
  otherVersion[1] = 2;
  Words leavesTheTable = States(0, 0, 0);
  // Word 16 is the next state in the entry for "a", which the text "a a" is sure to reach. The
  // last table below stays on that letter without advancing, and would go on for ever.
  leavesTheTable[16] = 0x7000;
  constexpr int kDontAdvance = 0x4000;
  for (const std::string& table : {otherVersion, JustTable().substr(0, 30), JustTable({}, leavesTheTable),
                                   JustTable({}, States(0, kDontAdvance, 0))}) {
    messages.clear();
    const auto font = FontWithJust(table);
    // The space takes the 4 that are missing, as without a table, and the second round must not
    // report again.
    for (int round = 0; round < 2; ++round)
      EXPECT_EQ(AdvancesOf(Justified(LineOf(u"a a", InFont(font)), 34)), "10 14 10");
    EXPECT_THAT(messages, testing::ElementsAre(testing::StartsWith("Quillet: Invalid 'just' Table In ")));
    EXPECT_FALSE(font->object.GetBaseFont()->HasTable(Tag("just")));
  }
  // The sink refers to messages, so it must go before that does.
  PLLogSetSink({});
}

TEST(JustTable, DoesNoHarmHoweverItIsDamaged) {
  PLLogSetSink([](PLLogLevel, const std::string&) {});
  const std::string sound =
      JustTable({Action(0, {0, 0, 0, 0x4000, 0, 2, kA, kB}), Action(2, {1, 0, kFiller, kB}), Action(3, {}),
                 Action(5, {0, kFiller}, 1)},
                States(0, 0x8000, 0x80));
  const auto bytes = std::as_bytes(std::span(sound));
  // The fixed seed gives the same damage on each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 1500; ++round) {
    const auto table = Damaged({bytes.begin(), bytes.end()}, random);
    const auto font = FontWithJust({reinterpret_cast<const char*>(table.data()), table.size()});
    // Every other round adds kerning of 3, so tracking meets the damaged tables too.
    const auto kern = PLNumber::Make(round % 2 * 3);
    const auto line =
        LineOf(u"aab ba\taba بب ab", With({{kQLFontAttributeName, font}, {kQLKernAttributeName, kern}}));
    const auto justified = Justified(line, 100 + round % 300, kQLLineJustificationAllowsOverflow);
    ASSERT_TRUE(justified);
    // Bounds the fillers that a damaged width or count could ask for.
    EXPECT_LT(justified->object.GlyphCount(), 100'000);
    EXPECT_FALSE(justified->object.GetCarets().empty());
  }
  PLLogSetSink({});
}

}  // namespace
