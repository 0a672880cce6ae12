// Chains of 'morx' with their features and languages, what is known of them without a text, and damage.
#include <gmock/gmock.h>

#include "faces/features/QLFeatureSetting.h"
#include "platform/plinth/PLBitVector.h"
#include "shaping/TShapingEngine.h"
#include "support/DamagedFonts.h"
#include "support/MorphTables.h"

namespace {

using namespace morx;
using testing::ElementsAre;
using testing::StartsWith;

// Checks text shaping by 'morx' tables. The first two tests shape Khmer with an installed font;
// the later ones write small tables in memory, put them into a face, and compare the shaped
// glyphs, spelled as letters, with an expected string in which a dot stands for a deleted glyph.
// FaceWithFeatures supplies the face shared by the tests of features, runs, marks and languages.
// The last part feeds in malformed, endless and randomly damaged tables, and expects shaping to
// end within its bounds and lines to keep their characters.
TPLRef<QLFont> Mondulkiri() {
  const auto url = URL("file:///usr/share/fonts/opentype/mondulkiri/Mondulkiri-R.ttf");
  return FontOf(PLMake<TBaseFont>(url, nullptr, TBaseFont::is_unregistered_t()), 20);
}

// Each expectation is the character range and then one entry per character, so "0-4: 1473 1 x x"
// is four characters of which two keep a glyph. The numbers belong to this font file; another
// build of it may number its glyphs differently.
TEST(MorphTable, ShapesKhmer) {
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"\u1780\u17C1", "0-2: 1198 x"},
      {u"\u1780\u17BE", "0-2: 1198 588"},
      {u"\u1780\u17D2\u179A\u17C1", "0-4: 1473 1 x x"},
      {u"\u1798\u17D2\u1793\u17BB", "0-4: 517 774 x 607"},
      {u"\u1781\u17D2\u1798\u17C2\u179A", "0-5: 1258 2533 x x 523"},
  };
  const auto attributes = InFont(Mondulkiri());
  for (const auto& [text, glyphs] : cases) EXPECT_EQ(GlyphsOf(LineOf(text, attributes)->object), glyphs);
}

// The colour starts at the third of four characters, so the attribute boundary falls inside the
// cluster. The lambda holds the text by reference and builds a new line at each call, so the
// second width sees the colour.
TEST(MorphTable, KeepsVowelsOnLigaturesThatColoursDivide) {
  const auto text = PLAdopt(PLAttributedStringCreateMutable(PLString::Make(u"ប្បី"), InFont(Mondulkiri())));
  const auto width = [&] { return PLAdopt(QLLineCreateWithAttributedString(text))->object.Width(); };
  const double plain = width();
  PLAttributedStringSetAttribute(text, {2, 2}, kQLForegroundColorAttributeName, PLNumber::Make(1));
  EXPECT_DOUBLE_EQ(width(), plain);
}

// State 0 pushes the first letter (0x8000) and goes to state 2; there the second is pushed and the
// actions start at index 0 (0xA000). The two actions pop both letters, the latter one first, and
// the top bit of the second action ends the list.
Subtable LigatureOf(char first, char second, char ligature) {
  return Ligatures({{0, {first}, 2, 0x8000}, {2, {second}, 0, 0xA000, 0}}, {0, 0x80000000}, {},
                   {&ligature, 1});
}

// Common ligatures "fi" are on, small capitals are off; "tr" and "zh-Hant" have forms of their own.
TPLRef<TBaseFont> FaceWithFeatures() {
  TableWriter feat;
  feat.u32(0x00010000).u16({2, 0}).u32(0);
  feat.u16({1, 1}).offset32(TableWriter().u16({2, 300})).u16({0, 301});
  // Feature 37 has two settings, 0 and 1, and the flag 0x8000 makes them exclude each other.
  feat.u16({37, 2}).offset32(TableWriter().u16({0, 302, 1, 303})).u16({0x8000, 304});
  // Pairs of offset and length, counted from the start of the table. The header and six pairs take
  // 12 + 6 * 4 = 36 bytes, so 36 is "tur", 39 "zh-Hant", 46 "tr", and 48 both "de-CH" and "de".
  // The second pair, at 900, lies outside the table.
  const std::string ltag =
      BytesOf(TableWriter().u32(1).u32(0).u32(6).u16({36, 3, 900, 2, 39, 7, 46, 2, 48, 5, 48, 2})) +
      "turzh-Hanttrde-CH";
  // Under() names the flag that a subtable needs, and each feature entry sets or clears flags: {1,
  // 3, 0, ~1u} clears flag 1 and so turns "fi" off. For feature 39 the setting is the place in
  // 'ltag' counted from one, so {39, 3, 8} turns on "zZ" for "zh-Hant".
  const auto first = Chain(
      {LigatureOf('f', 'i', 'L'), Noncontextual("sS").Under(2), Noncontextual("tT").Under(4),
       Noncontextual("zZ").Under(8), Noncontextual("dD").Under(16)},
      {{1, 2, 1}, {1, 3, 0, ~1u}, {37, 1, 2}, {39, 1, 4}, {39, 3, 8}, {39, 5, 4}, {39, 6, 8}, {27, 1, 16}});
  // This chain lists only setting 0 of feature 1, so setting 3, which turns "fi" off, leaves "ab"
  // alone.
  return FaceWith(Table({first, Chain({Noncontextual("SQ"), LigatureOf('a', 'b', 'M')}, {{1, 0, 1}})}),
                  {{Tag("feat"), BytesOf(feat)}, {Tag("ltag"), ltag}});
}

TPLRef<QLFont> WithSetting(const TBaseFont* face, uint16_t type, uint16_t selector) {
  const auto settings = PLArray::Make({QLFeatureSetting::MakeVXT(type, selector).get()});
  return FontOf(face, 1000, nullptr, {{kQLFontFeatureSettingsAttribute, settings}});
}

TEST(MorphTable, FollowsFeatureSettings) {
  const auto face = FaceWithFeatures();
  EXPECT_EQ(Shaped(TextIn(FontOf(face, 1000), "fis")), "L.s");
  EXPECT_EQ(Shaped(TextIn(WithSetting(face, 1, 3), "fisab")), "fisM.");
  // Small capitals make "s" into "S" in the first chain, and the second chain makes that "S" into
  // "Q".
  EXPECT_EQ(Shaped(TextIn(WithSetting(face, 37, 1), "fis")), "L.Q")
      << "the second chain sees the first one's glyphs";

  // Attributes that differ within one text: the first "fi" has ligatures off, the second still
  // joins, and only the last "s" has small capitals.
  const auto text = TextIn(FontOf(face, 1000), "fifiss");
  text->setAttribute({0, 2}, kQLLigatureAttributeName, PLNumber::Make(0));
  text->setAttribute({5, 1}, kQLFontAttributeName, WithSetting(face, 37, 1));
  EXPECT_EQ(Shaped(text), "fiL.sQ");
}

// Each letter gets a run of its own. "fi" hangs on setting 2 of feature 1 and stays apart, while
// "ab" hangs on setting 0 and joins across the boundary.
TEST(MorphTable, FormsOnlyRequiredLigaturesAcrossRuns) {
  const auto text = TextIn(FontOf(FaceWithFeatures(), 1000), "fiab");
  SplitIntoRuns(*text, 1);
  EXPECT_EQ(Shaped(text), "fiM");
}

TEST(MorphTable, TurnsCompositionOffForTextWithoutMarks) {
  const auto font = FontOf(FaceWithFeatures(), 1000);
  EXPECT_EQ(Shaped(TextIn(font, "d")), "D");
  const auto line = LineOf(u"d1", InFont(font));
  // Without marks, setting 1 of feature 27 is on and "d" becomes "D". The line has already been
  // shaped that way, so the glyph is set back to "d" to give the second pass something to change;
  // with the bit set it must report no change.
  line->object.RunAt(0).shapingBits |= TRun::kHasCombiningMarks;
  TRunGlue glyphs(line->object);
  glyphs.SetGlyphID(0, Glyph('d'));
  EXPECT_FALSE(TShapingEngine::ShapeGlyphs(glyphs, *line->object.SharedStream()));
}

// A language without a tag of its own falls back to a shorter one: "de-AT" takes "de", and
// "de-CH-1996" takes "de-CH" rather than "de". "tr" is matched through the tag "tur", the one that
// the chain refers to. "zh-Hans" must not take the forms of "zh-Hant".
TEST(MorphTable, FollowsTheLanguage) {
  const auto font = FontOf(FaceWithFeatures(), 1000);
  const std::pair<const char*, const char*> cases[] = {
      {"tr", "Tz"}, {"tr-CY", "Tz"}, {"zh-Hant", "tZ"},   {"zh-Hans", "tz"},
      {"en", "tz"}, {"de-AT", "tZ"}, {"de-CH-1996", "Tz"}};
  for (const auto& [language, glyphs] : cases) {
    const auto text = TextIn(font, "tz");
    text->setAttribute({0, 2}, kQLLanguageAttributeName, String(language));
    EXPECT_EQ(Shaped(text), glyphs) << language;
    SplitIntoRuns(*text, 1);
    EXPECT_EQ(Shaped(text), glyphs) << language;
    EXPECT_EQ(ShapedForClient(font, "tz", false, String(language)), glyphs) << language;
  }
  EXPECT_EQ(Shaped(TextIn(font, "tz")), "tz");
  // "tur" and "tr" count as one language, and the tag outside the table adds nothing.
  EXPECT_TRUE(PLEqual(PLAdopt(QLFontCopyShapingLanguages(font)),
                      PLSet::Make({PLSTR("tr"), PLSTR("zh-Hant"), PLSTR("de-CH"), PLSTR("de")})));
}

// Asks about one glyph at a time, so a letter is listed only if it can start a change by itself:
// "f" is, but "i", which needs an "f" before it, is not. InitShapingGlyphs comes before the
// questions.
std::string ShapingLetters(const QLFont* font) {
  font->object.InitShapingGlyphs();
  std::string letters;
  for (char letter = 'a'; letter <= 'z'; ++letter) {
    const uint16_t glyph = Glyph(letter);
    if (font->object.NeedsShapingForGlyphs(&glyph, 1, nullptr)) letters += letter;
  }
  return letters;
}

TEST(MorphTable, KnowsTheGlyphsThatItCanChange) {
  const auto face = FaceWithFeatures();
  // "t" and "z" are listed though no language is set, since a language in the text can turn them
  // on. "s" waits for the font's own setting.
  EXPECT_EQ(ShapingLetters(FontOf(face, 10)), "adftz");
  EXPECT_EQ(ShapingLetters(WithSetting(face, 37, 1)), "adfstz");
  // Left out are "a", which maps to itself, "b", which maps to "?", "v", whose subtable is for
  // vertical text, "s", whose state 3 is never reached, and "j", which inserts zero glyphs.
  EXPECT_EQ(
      ShapingLetters(FontWith({Noncontextual("aab?cC"), Noncontextual("vV").With(kVertical),
                               Rearrangement({{0, "*", 2, 0}, {2, "r", 0, 0x8000}, {3, "s", 0, 0x8000}}),
                               Insertion({{0, "i", 0, 1 << 5, 0}, {0, "j", 0, 0, 0}}, "X")})),
      "cir");

  // The font itself has small capitals off; coverage is asked for the setting given, not for those
  // in force.
  const auto covered =
      PLAdopt(QLFontCopyGlyphCoverageForFeature(FontOf(face, 10), QLFeatureSetting::MakeVXT(37, 1)));
  EXPECT_TRUE(PLBitVectorGetBitAtIndex(covered, Glyph('s')));
  EXPECT_FALSE(PLBitVectorGetBitAtIndex(covered, Glyph('f')));
}

TEST(MorphTable, SkipsSubtablesByTheirBitmaps) {
  // One bit per glyph, lowest bit first, with the size rounded up to whole bytes.
  std::string onlyB(size_t(FixtureFace(kFixture)->GetGlyphCount() + 7) / 8, '\0');
  onlyB[Glyph('b') / 8] = char(1 << Glyph('b') % 8);
  // The two offsets take 8 bytes, so the first subtable's bitmap starts right after them. "ac" has
  // no "b", so that subtable is skipped; "ab" has one, so all of it runs and "a" changes. Version
  // 2 has no bitmaps. From offset 9 the bitmap would end one byte past the data.
  const auto shaped = [&](int version, uint32_t secondOffset, const char* text) {
    const auto chain = Chain({Noncontextual("aA"), Noncontextual("cC")}, {},
                             BytesOf(TableWriter().u32(8).u32(secondOffset)) + onlyB);
    return Shaped(TextIn(FontOf(FaceWith(Table({chain}, version)), 1000), text));
  };
  EXPECT_EQ(shaped(3, 0xFFFFFFFF, "ac"), "aC");
  EXPECT_EQ(shaped(3, 0, "ab"), "Ab");
  EXPECT_EQ(shaped(2, 0, "ac"), "AC");
  EXPECT_EQ(shaped(3, 9, "ac"), "AC") << "one does not fit, so none counts";
}

TEST(MorphTable, GivesVerticalForms) {
  const auto font = FontWith({Noncontextual("aAb.").With(kVertical), Noncontextual("cC")});
  uint16_t glyphs[2];
  EXPECT_TRUE(QLFontGetVerticalGlyphsForCharacters(font, u"ac", glyphs, 2));
  EXPECT_THAT(glyphs, ElementsAre(Glyph('A'), Glyph('c')));
  // The vertical subtable deletes "b", which the client sees as glyph 0 and a result of false.
  EXPECT_FALSE(QLFontGetVerticalGlyphsForCharacters(font, u"ab", glyphs, 2));
  EXPECT_THAT(glyphs, ElementsAre(Glyph('A'), 0));
}

TEST(MorphTable, StopsForAClientWithoutRoom) {
  const Messages messages;
  const auto font = FontWith({Insertion({{0, "a", 0, 1 << 5, 0}}, "X")});
  uint16_t glyph = Glyph('a');
  DRSize advance;
  // The client's array holds one glyph and the insertion needs two, so the call fails. A line can
  // grow, and gets both.
  EXPECT_FALSE(QLFontTransformGlyphs(font, &glyph, &advance, 1, 0));
  EXPECT_EQ(Shaped(TextIn(font, "a")), "aX");
  EXPECT_THAT(messages, testing::IsEmpty());
}

// --- Damage

std::string Patched(std::string table, size_t offset, uint32_t value) {
  return table.replace(offset, 4, BytesOf(TableWriter().u32(value)));
}

// The machine stays on "a", and then reads the "a" that it has inserted.
Subtable EndlessInsertion() { return Insertion({{0, "a", 2, 1 << 5 | kDontAdvance, 0}}, "a"); }

TEST(MorphTable, IsGivenUpWhenItIsDamaged) {
  const Subtable good = Noncontextual("bB");
  const std::string table = Table({Chain({good})});
  // Offsets for a table with one chain and no features: the subtable, which begins with its
  // length, follows the chain's header directly at 24.
  constexpr size_t kChains = 4, kChainLength = 12, kFeatures = 16, kSubtables = 20, kSubtableLength = 24;
  // The good subtable comes first, so a leading "B" shows that it took effect before the damage
  // was met.
  const auto after = [&](const Subtable& damaged) { return Table({Chain({good, damaged})}); };
  // Counts of ~0u with a length of 0 would keep a reader in place for billions of rounds.
  // 0x40000000 features of 12 bytes make 3 * 2^32 bytes, which wraps to 0 in 32 bits.
  const struct {
    std::string table;
    const char *part, *first;
  } cases[] = {
      {table.substr(0, 3), "Table", "b"},
      {table.substr(0, 6), "Table", "b"},
      {Patched(table, kChains, 2), "Chain", "B"},
      {Patched(table, kChainLength, 9999), "Chain", "b"},
      {Patched(Patched(table, kChains, ~0u), kChainLength, 0), "Chain", "B"},
      {Patched(table, kFeatures, 0x40000000), "Subtable", "b"},
      {Patched(table, kSubtables, 2), "Subtable", "B"},
      {Patched(Patched(table, kSubtables, ~0u), kSubtableLength, 0), "Subtable", "b"},
      {after({3, good.body}), "Subtable", "B"},
      {after({0x15, good.body}), "Subtable", "B"},
      {after({4, TableWriter().u16({8, 1, 2, 5})}), "Subtable", "B"},
      {after({2, TableWriter().u32(4).u32(16).u32(0).u32(0).u16({0})}), "Subtable", "B"},
      {after({0, TableWriter().u32(4).u32(99).u32(0).u32(0)}), "Subtable", "B"},
      {after(EndlessInsertion()), "Subtable", "B"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const Messages messages;
    const auto font = FontOf(FaceWith(c.table), 1000);
    const std::string glyphs = Letters(LineOf(u"ba", InFont(font)));
    EXPECT_THAT(glyphs, StartsWith(c.first));
    EXPECT_LE(glyphs.size(), 2 * 128u);
    // After the first failure the font no longer applies the table, even its good part, so a
    // second line stays "ba" and adds no second message.
    EXPECT_EQ(Letters(LineOf(u"ba", InFont(font))), "ba");
    EXPECT_THAT(messages, ElementsAre(StartsWith(std::string("Quillet: Invalid 'morx' ") + c.part + " In ")));
  }
}

TEST(MorphTable, PassesOverInvalidSubtablesInAGroupOfRuns) {
  const Messages messages;
  const auto text = TextIn(
      FontWith({{3, {}}, EndlessInsertion(), EndlessInsertion(), EndlessInsertion(), Noncontextual("bB")}),
      "ba");
  SplitIntoRuns(*text, 1);
  // Unlike in a single run, the last subtable still takes effect after the invalid ones. The
  // endless insertions stop at 128 glyphs for each of the two characters, 256 in all.
  EXPECT_EQ(Shaped(text), "B" + std::string(255, 'a'));
  EXPECT_THAT(messages, testing::IsEmpty());
}

// The work on a text is bounded by its length: here each glyph passes over all before it, and there the
// machine stays on it for hundreds of steps.
TEST(MorphTable, StopsMachinesThatWouldKeepItBusy) {
  // Each "b" is moved before everything ahead of it, at least 4000 glyphs. A "b" at both ends
  // shows that some were moved and that the work stopped before the last.
  const auto toTheFront = FontWith({Rearrangement({{0, "b", 0, 0x2000 | 2}})});
  const auto moved = Shaped(TextIn(toTheFront, std::string(4000, 'a') + std::string(200, 'b')));
  EXPECT_TRUE(moved.starts_with('b') && moved.ends_with('b'));

  // State 0, states 2 to 199 and state 200 make 200 steps for each letter, and only the last step
  // replaces it and advances.
  Rules stays{{0, "a", 2, kDontAdvance}};
  for (int state = 2; state < 200; ++state) stays.push_back({state, "a", state + 1, kDontAdvance});
  stays.push_back({200, "a", 0, 0, kNone, 0});
  const auto replaced = Shaped(TextIn(FontWith({Contextual(stays, {"aA"})}), std::string(3000, 'a')));
  EXPECT_TRUE(replaced.starts_with('A') && replaced.ends_with('a'));

  constexpr int kPush = 0x8000, kAct = 0x2000;
  Rules ligates{{0, "a", 2, kPush | kDontAdvance}};
  for (int state = 2; state < 50; ++state) ligates.push_back({state, "a", state + 1, kAct | kDontAdvance, 0});
  constexpr uint32_t kStore = 0x40000000, kLast = 0x80000000, kNextComponent = 1;
  // The list that starts at index 0 is 127 actions long, 126 stores and one kLast; the one at
  // index 127 is a single action. States 2 to 49 start the long list 48 times without advancing.
  std::vector<uint32_t> actions(126, kStore);
  actions.insert(actions.end(), {kLast, kLast | kNextComponent});
  ligates.push_back({50, "a", 0, kAct, 127});
  const auto ligated =
      Shaped(TextIn(FontWith({Ligatures(ligates, actions, {{'b', 1}}, "aA")}), std::string(1000, 'a')));
  EXPECT_TRUE(ligated.ends_with('a')) << "the machine takes each letter for a component of all later ones";
}

// Whatever the subtables make of the runs, the lines that are cut from them hold all characters.
TEST(MorphTable, SurvivesRandomDamage) {
  // One subtable of each kind, so that damage can reach every machine. The 20 zero bytes are the
  // bitmap offsets of version 3, four bytes for each of the five subtables.
  const std::string table =
      Table({Chain({Rearrangement({{0, "a", 0, 0x8000}, {0, "d", 0, 0x2000 | 13}}),
                    Insertion({{0, "b", 0, 0x8000 | 2 << 5, 0}, {0, "e", 0, 2, kNone, 1}}, "Xab"),
                    LigatureOf('f', 'i', 'L'),
                    Contextual({{0, "c", 2, 0x8000}, {2, "d", 0, 0, 0, 0}}, {"cCd."}).With(kDescending),
                    Noncontextual("eEx.")},
                   {{1, 2, 1}, {39, 1, 2}}, std::string(20, '\0'))},
            3);
  const auto bytes = std::as_bytes(std::span(table));
  const Messages messages;
  // The fixed seed makes a failing round repeatable. Another draw from it anywhere in the loop
  // changes all later rounds.
  std::mt19937 random(13);
  for (int round = 0; round < 1500; ++round) {
    SCOPED_TRACE(round);
    const auto damaged = Damaged({bytes.begin(), bytes.end()}, random);
    const auto font = FontOf(FaceWith({reinterpret_cast<const char*>(damaged.data()), damaged.size()}), 1000);
    std::string letters;
    for (int i = 0; i < 12; ++i) letters += "abcdefix"[random() % 8];
    const bool isRightToLeft = round % 2;
    const auto text = TextIn(font, letters);
    // The remainders vary the layout: whole text or runs of one or two characters, both
    // directions, and in every fifth round a width that takes the whole text in one line.
    if (round % 3) SplitIntoRuns(*text, round % 3);
    const auto typesetter = TypesetterOf(text, isRightToLeft);
    for (PLIndex start = 0, length; start < 12; start += length) {
      length = QLTypesetterSuggestLineBreak(typesetter, start, round % 5 ? 400 : 1e9);
      // A length of 0 would keep the loop at the same start for ever, so this must end the test.
      ASSERT_GT(length, 0) << start << " in "
                           << GlyphsOf(PLAdopt(QLLineCreateWithAttributedString(text))->object);
      const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {start, length}));
      ASSERT_EQ(QLLineGetStringRange(line), (PLRange{start, length})) << letters;
      // The results don't matter here; the calls only have to survive whatever glyphs the damaged
      // table left.
      QLLineGetOffsetForStringIndex(line, start + length / 2, nullptr);
      QLLineGetStringIndexForPosition(line, {150, 0});
    }
    EXPECT_LE(ShapedForClient(font, letters, isRightToLeft).size(), 12 * 128u);
  }
}

}  // namespace
