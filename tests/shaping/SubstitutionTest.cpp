// What the lookups of a font make of glyphs. In these fonts small letters are bases, capitals are ligatures
// and figures are marks.
#include <gmock/gmock.h>
#include <pthread.h>

#include "core/TCharStreamPLString.h"
#include "core/ThreadStack.h"
#include "support/Runs.h"
#include "support/Shaper.h"

using namespace OTL;
using testing::ElementsAre;

namespace {

struct Case {
  char feature[5];
  const char* text;
  const char* glyphs;
  const char* why;
};

}  // namespace

TEST(Substitution, DoesWhatTheLookupsSayInBothDirections) {
  const Case cases[] = {
      {"delt", "abx", "bcx", "single, by a distance"},
      {"sngl", "abx", "xax", "single, by a list"},
      {"mult", "amza", "arn.a", "one by two, and one by none"},
      {"mult", "zzm", "..rn", "deleted glyphs before stay"},
      {"liga", "ffix", "F..x", "the longest ligature comes first in the table"},
      {"liga", "ffx", "G.x", "a shorter one"},
      {"liga", "f1f2i", "F1.2.", "marks are passed over"},
      {"liga", "fxfi", "fxH.", "only neighbours join"},
      {"mark", "123", "3.3", "marks that join"},
      {"flgb", "1ab2", "3ab.", "passes over bases"},
      {"flgb", "1F2", "1F2", "but not over ligatures"},
      {"flgl", "aFb", "cF.", "passes over ligatures"},
      {"flgl", "a1b", "a1b", "but not over marks"},
      {"flga", "a2b", "C2.", "passes over marks of another class"},
      {"flga", "a1b", "a1b", "but not over those of its class"},
      {"flgf", "a2b", "C2.", "passes over marks that are not in the set"},
      {"flgf", "a1b", "a1b", "but not over those in it"},
      {"back", "xaab", "xbcb", "from the end of the text, so that a sees what its neighbour became"},
  };
  for (const Case& c : cases) {
    for (const int format : {1, 3}) {
      const Shaper& shaper = FontWithContextFormat(format);
      char tag[5];
      std::copy_n(c.feature, 5, tag);
      EXPECT_EQ(shaper.Apply(shaper.Plan(tag), c.text), c.glyphs) << c.why;
      EXPECT_EQ(shaper.Apply(shaper.Plan(tag), c.text, true), c.glyphs) << c.why << ", from right to left";
    }
  }
}

// So that it gets a place on its letter where the font has none.
TEST(Substitution, AnotherFormOfAMarkIsAMark) {
  const Shaper unclassified(FixtureFace("Substitutions1.ttf", {{Tag("GDEF"), ""}}));
  for (const Shaper* shaper : {&FontWithContextFormat(1), &unclassified}) {
    GlyphText glyphs(shaper->font, "12");
    for (PLIndex i = 0; i < 2; ++i) glyphs.view().OrGlyphProps(i, kGlyphCombiningMark);
    SyncState sync;
    OTL::GlyphLookups plan = shaper->Plan("sngl");
    shaper->gsub.ApplyLookups(glyphs.view(), 1, plan, sync);
    EXPECT_EQ(glyphs.text(), "2a");
    const auto isMark = [&](PLIndex i) { return bool(glyphs.view().GetGlyphProps(i) & kGlyphCombiningMark); };
    EXPECT_TRUE(isMark(0));
    EXPECT_EQ(isMark(1), shaper == &unclassified) << "but no glyph that the font calls a letter";
  }
}

TEST(Substitution, ContextualRulesApplyLookupsToTheirGlyphs) {
  const Case cases[] = {
      {"rule", "abab", "bcbc", "each glyph of the rule"},
      {"rule", "ac", "ac", "the rule does not fit"},
      {"rule", "ma", "rna", "the second glyph is now one that the first became"},
      {"rule", "zab", ".ac", "a deleted glyph is not counted any more"},
      {"rule", "aebc", "E.bd", "nor are those that went into a ligature"},
      {"rule", "pq", "pq", "a rule that does nothing keeps later ones away"},
      {"rule", "pa", "pa", "a lookup that does not cover its glyph"},
      {"chan", "xyabx", "xybcx", "between other glyphs"},
      {"chan", "xyaby", "xyaby", "with the wrong one behind"},
      {"chan", "yxabx", "yxbbx", "with the nearest one before"},
      {"chan", "xaa", "xba", "what was before is looked at as it is now"},
      {"skip", "1x2a3b1y", "1x2b3c1y", "marks are passed over on all sides"},
      {"skip", "x1y2a3c1d", "x1y2b3c1d", "also for a later rule"},
      {"skip", "y2a3c1d", "y2a3c1d", "the text begins too late"},
  };
  for (const Case& c : cases) {
    for (const int format : {1, 2, 3}) {
      const Shaper& shaper = FontWithContextFormat(format);
      char tag[5];
      std::copy_n(c.feature, 5, tag);
      EXPECT_EQ(shaper.Apply(shaper.Plan(tag), c.text), c.glyphs) << c.why << ", format " << format;
      EXPECT_EQ(shaper.Apply(shaper.Plan(tag), c.text, true), c.glyphs)
          << c.why << ", format " << format << ", from right to left";
    }
  }
}

// Shorthand of many strokes has as many glyphs between its letters that their rules pass over.
TEST(Substitution, ContextualRulesPassOverManyMarks) {
  const Shaper& shaper = FontWithContextFormat(1);
  const std::string marks(1000, '1');
  EXPECT_EQ(shaper.Apply(shaper.Plan("skip"), "x" + marks + "a3b1y"), "x" + marks + "b3c1y");
}

TEST(Substitution, TakesTheAlternateThatWasAskedFor) {
  const Shaper& shaper = FontWithContextFormat(1);
  EXPECT_EQ(shaper.Apply(shaper.Plan("altn", 1), "ab"), "xb");
  EXPECT_EQ(shaper.Apply(shaper.Plan("altn", 3), "ab"), "zb");
  EXPECT_EQ(shaper.Apply(shaper.Plan("altn", 4), "ab"), "ab") << "there are three";
}

TEST(Substitution, FollowsTheVariationsOfTheFont) {
  const auto face = FixtureFace("Substitutions1.ttf");
  const Shaper regular(face, {0}), bold(face, {0x4000});
  EXPECT_EQ(regular.Apply(regular.Plan("rvrn"), "ax"), "ay");
  EXPECT_EQ(bold.Apply(bold.Plan("rvrn"), "ax"), "az");
}

TEST(Substitution, ChangesOnlyThePlannedGlyphs) {
  const Shaper& shaper = FontWithContextFormat(1);
  EXPECT_EQ(shaper.Apply(shaper.Plan("delt", 1, {1, 2}), "aaaa"), "abba");
  EXPECT_EQ(shaper.Apply(shaper.Plan("liga", 1, {0, 2}), "ffi"), "G.i") << "the i is out of reach";
  EXPECT_EQ(shaper.Apply(shaper.Plan("chan", 1, {1, 1}), "xa"), "xb") << "but what stands before is seen";
  GlyphLookups bySyllable;
  bySyllable.SetLookupsInRange(shaper.gsub.GetLookups({{Tag("chan"), 1}}), {1, 1}, {1, 1});
  EXPECT_EQ(shaper.Apply(bySyllable, "xa"), "xa") << "unless it is in another syllable";

  // Later lookups find their glyphs where earlier ones have moved them.
  GlyphLookups plan = shaper.Plan("mult");
  plan.SetLookupsInRange(shaper.gsub.GetLookups({{Tag("delt"), 1}}), {2, 1});
  EXPECT_EQ(shaper.Apply(plan, "maaa"), "rnaba");
}

TEST(Substitution, NewGlyphsTakeThePlacesOfDeletedOnes) {
  const Shaper& shaper = FontWithContextFormat(1);
  GlyphLookups plan = shaper.Plan("mult", 1, {1, 1});
  plan.SetLookupsInRange(OTL::PlannedLookups{plan[0].lookup}, {0, 3});
  EXPECT_EQ(shaper.Apply(plan, "mza"), "rna");
}

TEST(Substitution, TellsWhatItReplaced) {
  const Shaper& shaper = FontWithContextFormat(1);
  GlyphLookups plan = shaper.Plan("mult");
  GlyphText glyphs(shaper.font, "am");
  SyncState sync;
  std::vector<std::pair<PLRange, PLIndex>> changes;
  shaper.gsub.ApplyLookups(glyphs.view(), 1, plan, sync,
                           [&](PLRange replaced, PLIndex count) { changes.emplace_back(replaced, count); });
  EXPECT_THAT(changes, ElementsAre(std::pair(PLRange{1, 1}, 2)));
}

TEST(Substitution, StopsWhereTheTextCannotGrow) {
  const Shaper& shaper = FontWithContextFormat(1);
  SyncState sync;
  GlyphText fixed(shaper.font, "ammb");
  fixed.view().resizeCallback = nullptr;
  GlyphLookups plan = shaper.Plan("mult");
  EXPECT_FALSE(shaper.gsub.ApplyLookups(fixed.view(), 1, plan, sync));
  EXPECT_EQ(fixed.text(), "armb");

  // Each time the text becomes ten times as long. More than 128 times is too much.
  GlyphText endless(shaper.font, "w");
  GlyphLookups growing;
  const PlannedLookup grow = shaper.Plan("grow")[0].lookup;
  for (uint16_t i = 0; i < 5; ++i) growing.SetLookupsInRange(OTL::PlannedLookups{{grow.lookup, i}}, {0, -1});
  EXPECT_FALSE(shaper.gsub.ApplyLookups(endless.view(), 1, growing, sync));
  EXPECT_EQ(endless.view().length(), 100 + 4 * 9);
}

namespace {

// For each glyph that is left: the number of its ligature, how many letters it stands for if it is one, and
// else the letter that it belongs to.
std::string Components(TRunGlue& glyphs) {
  std::string text;
  for (PLIndex i = 0; i < glyphs.length(); ++i) {
    const uint32_t props = glyphs.GetGlyphProps(i);
    if (props & kGlyphDeleted) continue;
    text += (text.empty() ? "" : " ") + std::to_string(props >> kGlyphLigatureShift) +
            (props & kGlyphInLigature ? "of" : ":") +
            std::to_string((props & kGlyphComponentMask) >> kGlyphComponentShift);
  }
  return text;
}

}  // namespace

TEST(Substitution, MarksRememberTheirPartOfALigature) {
  struct Case {
    const char *text, *components, *why;
  };
  const Case cases[] = {
      {"f1i2", "1of2 1:1 0:0", "the last letter's mark is known by its place"},
      {"f1f2i", "1of3 1:1 1:2", "three letters"},
      {"fifixfi", "1of2 2of2 0:0 3of2", "each ligature has its own number"},
      {"fifififififififi", "1of2 2of2 3of2 4of2 5of2 6of2 7of2 1of2", "of which there are seven"},
  };
  const Shaper& shaper = FontWithContextFormat(1);
  for (const Case& c : cases) {
    for (const bool isRightToLeft : {false, true}) {
      GlyphText glyphs(shaper.font, c.text, isRightToLeft);
      GlyphLookups plan = shaper.Plan("liga");
      SyncState sync;
      shaper.gsub.ApplyLookups(glyphs.view(), glyphs.view().Direction(), plan, sync);
      if (isRightToLeft) glyphs.view().ReorderGlyphs();
      EXPECT_EQ(Components(glyphs.view()), c.components) << c.text << ": " << c.why;
    }
  }

  GlyphText marks(shaper.font, "a12");
  GlyphLookups plan = shaper.Plan("mark");
  SyncState sync;
  shaper.gsub.ApplyLookups(marks.view(), 1, plan, sync);
  EXPECT_EQ(Components(marks.view()), "0:0 0:0") << "marks that join make no ligature";
}

// Like the letters that stand below others in Khmer.
TEST(Substitution, MarksThatAreLigaturesBelongToTheirPartToo) {
  const Shaper& shaper = FontWithContextFormat(1);
  GlyphText glyphs(shaper.font, "f1i");
  glyphs.view().SetGlyphProps(1, ++glyphs.view().ligatureCounter << kGlyphLigatureShift | kGlyphInLigature |
                                     2 << kGlyphComponentShift);
  GlyphLookups plan = shaper.Plan("liga");
  SyncState sync;
  shaper.gsub.ApplyLookups(glyphs.view(), 1, plan, sync);
  EXPECT_EQ(Components(glyphs.view()), "2of2 2:1");
}

TEST(Substitution, MarksOfAnEarlierLigatureMoveIntoTheNewOne) {
  const Shaper& shaper = FontWithContextFormat(1);
  GlyphText glyphs(shaper.font, "f1f2i3i1");
  SyncState sync;
  for (int i = 0; i < 2; ++i) {  // ffi becomes F, and F with i becomes I
    GlyphLookups plan = shaper.Plan("liga");
    shaper.gsub.ApplyLookups(glyphs.view(), 1, plan, sync);
  }
  EXPECT_EQ(glyphs.text(), "I1.2.3.1");
  EXPECT_EQ(Components(glyphs.view()), "2of4 2:1 2:2 2:3 0:0");
}

// Where text has no marks, rules about them need not be tried at each letter.
TEST(Substitution, KnowsWhichTextHasNothingForItsRules) {
  const Shaper plain(FaceWithLookups(TableWriter().u16({0})));
  const auto glyph = [&](char character) { return GlyphText(plain.font, {character}).view().GetGlyphID(0); };
  const auto covered = [&](char character) { return TableWriter().u16({1, 1, glyph(character)}); };
  const auto letterBeforeMark =
      TableWriter().u16({3, 0, 1}).offset16(covered('a')).u16({1}).offset16(covered('1')).u16({0});
  const auto markBehindLetter =
      TableWriter().u16({3, 1}).offset16(covered('b')).u16({1}).offset16(covered('2')).u16({0, 0});
  // Each glyph that the table of classes does not name has class 0.
  const auto noClasses = TableWriter().u16({2, 0});
  const auto rules = TableWriter().u16({1}).offset16(TableWriter().u16({0, 1, 1, 0, 0}));
  const auto letterBeforeAny = TableWriter()
                                   .u16({2})
                                   .offset16(covered('c'))
                                   .u16({0})
                                   .offset16(noClasses)
                                   .offset16(noClasses)
                                   .u16({1})
                                   .offset16(rules);
  const Shaper shaper(FaceWithLookups(TableWriter().u16({1}).offset16(TableWriter()
                                                                          .u16({6, 0, 3})
                                                                          .offset16(letterBeforeMark)
                                                                          .offset16(markBehindLetter)
                                                                          .offset16(letterBeforeAny))));
  const Lookup& lookup = *shaper.gsub.NthLookup(0);
  const std::pair<const char*, bool> cases[] = {
      {"abx", false}, {"ab3", false}, {"a1", true}, {"b2", true}, {"cx", true}};
  for (const auto& [text, mayApply] : cases) {
    GlyphText glyphs(shaper.font, text);
    EXPECT_EQ(lookup.MayFindContext(shaper.gdef, glyphs.view().Coverage()), mayApply) << text;
  }
}

// Each application asks for two more, so that a limit of depth alone would not end in a lifetime.
TEST(Substitution, RulesThatApplyThemselvesComeToAnEnd) {
  const auto coverage = TableWriter().u16({1, 1, 1});
  const auto rule = TableWriter().u16({3, 1, 2}).offset16(coverage).u16({0, 0, 0, 0});
  const auto lookups = TableWriter().u16({1}).offset16(TableWriter().u16({5, 0, 1}).offset16(rule));
  const Shaper shaper(FaceWithLookups(lookups));
  GlyphLookups plan;
  plan.SetLookupsInRange(OTL::PlannedLookups{{0, 0}}, {0, -1});
  GlyphText glyphs(shaper.font, "aaa");
  SyncState sync;
  EXPECT_FALSE(shaper.gsub.ApplyLookups(glyphs.view(), 1, plan, sync));

  const Lookup* const lookup = shaper.gsub.NthLookup(0);
  ASSERT_TRUE(lookup);
  const uint16_t text[] = {1, 1, 1};
  EXPECT_FALSE(shaper.gsub.WouldSubstituteSubtable(*lookup, lookup->Subtables()[0], 1, text));
}

namespace {

// Whether a call stays within so much of the stack.
bool FitsIntoStack(size_t bytes, const std::function<void()>& call) {
  constexpr size_t kSize = 1 << 21, kBelow = 1 << 18;
  const std::unique_ptr<char, void (*)(void*)> memory(static_cast<char*>(std::aligned_alloc(4096, kSize)),
                                                      std::free);
  std::fill_n(memory.get(), kBelow, 'x');
  struct Job {
    size_t bytes;
    const std::function<void()>& call;
    void Run() {
      volatile char room[1024];
      room[0] = 0;
      StackHasAvailable(bytes) ? Run() : call();
      room[1] = room[0];
    }
  } job{bytes, call};
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstack(&attributes, memory.get() + kBelow, kSize - kBelow);
  pthread_t thread;
  const auto run = [](void* j) -> void* { return static_cast<Job*>(j)->Run(), nullptr; };
  EXPECT_EQ(pthread_create(&thread, &attributes, run, &job), 0);
  pthread_join(thread, nullptr);
  pthread_attr_destroy(&attributes);
  return std::count(memory.get(), memory.get() + kBelow, 'x') == kBelow;
}

}  // namespace

// 62 rules apply each other, and the last one applies a substitution.
TEST(Substitution, RulesReachNoDeeperThanTheStack) {
  constexpr int kRules = 62;
  const auto coverage = TableWriter().u16({1, 1, 1});
  TableWriter lookups;
  lookups.u16({kRules + 1});
  for (int i = 1; i <= kRules; ++i) {
    const auto rule = TableWriter().u16({3, 1, 1}).offset16(coverage).u16({0, i});
    lookups.offset16(TableWriter().u16({5, 0, 1}).offset16(rule));
  }
  const auto substitution = TableWriter().u16({1}).offset16(coverage).u16({1});
  lookups.offset16(TableWriter().u16({1, 0, 1}).offset16(substitution));
  const Shaper shaper(FaceWithLookups(lookups));
  GlyphLookups plan;
  plan.SetLookupsInRange(OTL::PlannedLookups{{0, 0}}, {0, -1});
  EXPECT_EQ(shaper.Apply(plan, "a"), "b");

  GlyphText glyphs(shaper.font, "a");
  SyncState sync;
  EXPECT_TRUE(FitsIntoStack(24'000, [&] { shaper.gsub.ApplyLookups(glyphs.view(), 1, plan, sync); }));
}

// A table of 8 KB could ask for a million subtables in memory.
TEST(Substitution, LookupsThatAllShareTheirPartsAreNotAllKept) {
  constexpr int kCount = 2000;
  TableWriter lookups;
  lookups.u16({kCount});
  for (int i = 0; i < kCount; ++i) lookups.u16({2 + 2 * kCount});
  lookups.u16({1, 0, kCount});
  for (int i = 0; i < kCount; ++i) lookups.u16({6 + 2 * kCount});
  lookups.u16({1, 6, 1, 1, 1, 1});
  const Shaper shaper(FaceWithLookups(lookups));
  EXPECT_EQ(shaper.gsub.NthLookup(0)->Subtables().size(), size_t(kCount));
  size_t kept = 0;
  for (size_t i = 0; i < kCount; ++i) kept += shaper.gsub.NthLookup(i) != nullptr;
  EXPECT_LT(kept, 100u);
}

// The rule is "x a" with a lookup on the a; here the x is whitespace.
TEST(Substitution, WhitespaceLearnsThatARuleReachedAcrossIt) {
  const Shaper& shaper = FontWithContextFormat(1);
  const uint16_t a = 1, x = 24;
  TLine line(std::make_shared<TCharStreamPLString>(PLSTR("xax"), nullptr));
  line.AppendRun(
      RunOf({{x, {}, kGlyphWhitespace, 0, 0, {}}, {a, {}, 0, 1, 0, {}}, {x, {}, kGlyphWhitespace, 2, 0, {}}},
            {0, 3}));
  line.SetStringRange({0, 3});
  line.LinkRuns();
  TRunGlue glyphs(line);
  glyphs.DetermineCoverage(nullptr);
  SyncState sync;
  shaper.gsub.ApplyLookups(glyphs, 1, shaper.Plan("chan"), sync);
  EXPECT_TRUE(glyphs.GetGlyphProps(0) & kGlyphInContextWithNext);
  EXPECT_FALSE(glyphs.GetGlyphProps(2) & kGlyphInContextWithNext);
}

TEST(Substitution, LinesLearnWhereTheyCannotBeCut) {
  const Shaper& shaper = FontWithContextFormat(1);
  const auto run = [](uint16_t first, uint16_t second, PLIndex start) {
    return RunOf({{first, {}, 0, start, 0, {}}, {second, {}, 0, start + 1, 0, {}}}, {start, 2});
  };
  const uint16_t a = 1, b = 2, x = 24, y = 25;
  TLine line(std::make_shared<TCharStreamPLString>(PLSTR("xyabxa"), nullptr));
  line.AppendRun(run(x, y, 0));
  line.AppendRun(run(a, b, 2));
  line.AppendRun(run(x, a, 4));
  line.SetStringRange({0, 6});
  line.LinkRuns();
  line.SyncWithRuns();

  TRunGlue glyphs(line);
  OTL::PresentGlyphs coverage;
  glyphs.DetermineCoverage(&coverage);
  GlyphLookups plan = shaper.Plan("chan");
  SyncState sync;
  shaper.gsub.ApplyLookups(glyphs, 1, plan, sync);
  EXPECT_EQ(Text(line.RunAt(0).storageRange), "0u 1u");
  EXPECT_EQ(Text(line.RunAt(1).storageRange), "2u 3u") << "the x behind it belongs to the rule too";
  EXPECT_EQ(Text(line.RunAt(2).storageRange), "4u 5");
}
