// Where the lookups of a font put glyphs. In this font small letters are bases, capitals are ligatures and
// figures are marks. Letters are 500 units wide and figures 200.
#include <gmock/gmock.h>
#include <quillet/QLRun.h>

#include "core/Containers.h"
#include "faces/TInstanceFont.h"
#include "shaping/TOpenTypePositioningEngine.h"
#include "support/DamagedFonts.h"
#include "support/FontNames.h"
#include "support/GlyphText.h"
#include "support/InstalledFonts.h"
#include "support/Lines.h"

using namespace OTL;

namespace {

struct Positioner {
  explicit Positioner(const TPLRef<TBaseFont>& face)
      : font(FontOf(face, 1000)),
        gdef(TableView(face->GetCommonTable(Tag("GDEF")))),
        gpos({.face = face.get()}, TableView(face->GetCommonTable(Tag("GPOS"))), gdef, 0, 0) {}

  // The place of each glyph on the line, in the order of the text, and where the pen ends.
  std::string Apply(const std::string& text, std::initializer_list<const char*> features,
                    bool isRightToLeft = false) const {
    GlyphText glyphs(font, text, isRightToLeft);
    TRunGlue& view = glyphs.view();
    SyncState sync;
    for (const char* const name : features) {
      const uint32_t tag = Tag({name[0], name[1], name[2], name[3], 0});
      gpos.ApplyLookups(view, gpos.GetLookups({{tag, 1}}), sync);
    }
    view.PlaceAttachedMarks();
    std::vector<std::string> places;
    double pen = 0;
    for (PLIndex i = 0; i < view.length(); ++i) {
      const DRPoint origin = view.GetOrigin(i);
      places.push_back(std::string(1, glyphs.CharacterOf(view.GetGlyphID(i))) + " " +
                       std::to_string(std::lround(pen + origin.x)) + "," +
                       std::to_string(std::lround(origin.y)));
      pen += view.GetAdvance(i).width;
    }
    if (isRightToLeft) std::reverse(places.begin(), places.end());
    std::string result;
    for (const std::string& place : places) result += place + "  ";
    return result + std::to_string(std::lround(pen));
  }

  TPLRef<QLFont> font;
  GDEF gdef;
  GPOS gpos;
};

struct Case {
  std::initializer_list<const char*> features;
  const char* text;
  const char* places;
  const char* why;
};

const Positioner& Fixture() {
  static const Positioner& fixture = *new Positioner(FixtureFace("Positions.ttf"));
  return fixture;
}

// Some fonts attach consonants below a base as marks, and class them as bases so that they don't overlap.
TEST(Positioning, FindsABaseOnlyAcrossGlyphsThatAreClassedAsMarks) {
  const auto allBases = TableWriter().u16({1, 0, 12, 0, 0, 0}).u16({2, 1, 1, 100, kBaseGlyph});
  const Positioner positioner(FixtureFace("Positions.ttf", {{Tag("GDEF"), BytesOf(allBases)}}));
  EXPECT_EQ(positioner.Apply("a13", {"mark"}), "a 0,0  1 150,700  3 700,0  900");
}

TEST(Positioning, PutsGlyphsWhereTheLookupsSay) {
  const Case cases[] = {
      {{"sngl"}, "abx", "a 10,20  b 530,5  x 1030,0  1530", "single glyphs"},
      {{"pair"}, "abac", "a 1,2  b 470,0  a 977,0  c 1427,0  1927", "both glyphs of a pair"},
      {{"kern"}, "abcx", "a 0,0  b 450,0  c 890,0  x 1390,0  1890", "pairs of glyphs"},
      {{"kern"},
       "xdxd",
       "x 0,0  d 420,0  x 920,0  d 1340,0  1840",
       "pairs of classes, and again from memory"},
      {{"kern"}, "baba", "b 5,0  a 480,0  b 935,0  a 1410,0  1910", "pairs that also move a glyph"},
      {{"kern"}, "a", "a 0,0  500", "nothing beside it"},
      {{"mark"}, "a1", "a 0,0  1 150,700  700", "a mark above"},
      {{"mark"}, "a13", "a 0,0  1 150,700  3 200,-10  900", "one above and one below"},
      {{"mark"}, "x1", "x 0,0  1 500,0  700", "a letter without a place for it"},
      {{"mark"}, "1a", "1 0,0  a 200,0  700", "a mark on nothing"},
      {{"mark"}, "F1", "F 0,0  1 300,800  700", "on the last part of a ligature"},
      {{"mark", "mkmk"}, "a12", "a 0,0  1 150,700  2 150,850  900", "a mark on a mark"},
      {{"mkmk", "mark"}, "a12", "a 0,0  1 150,700  2 150,850  900", "whichever lookup is first"},
      {{"mkmk", "side"},
       "a12",
       "a 0,0  1 500,0  2 300,700  900",
       "or beside it, where a context asks for that"},
      {{"mark", "mkcl"},
       "a132",
       "a 0,0  1 150,700  3 200,-10  2 150,850  1100",
       "and past one of a class that the lookup leaves out"},
      {{"mark", "mkmk", "dist"},
       "a12c",
       "a -30,0  1 120,700  2 120,850  c 860,0  1360",
       "marks go along with a letter that is kerned later"},
      {{"curl"}, "pqp", "p 0,0  q 490,150  p 970,110  1470", "letters that lean on the one before"},
      {{"join"},
       "rst",
       "r 0,-150  s 500,-100  t 1000,0  1500",
       "one that leans on both, by different lookups"},
      {{"ctxt"}, "xabyab", "x 0,0  a 500,0  b 1040,5  y 1540,0  a 2040,0  b 2540,0  3040", "between others"},
  };
  for (const Case& c : cases) EXPECT_EQ(Fixture().Apply(c.text, c.features), c.places) << c.why;
}

TEST(Positioning, WorksFromRightToLeft) {
  const Case cases[] = {
      {{"mark"},
       "a1",
       "a 200,0  1 350,700  700",
       "the mark is drawn first, and stands on its letter all the same"},
      {{"mark"}, "a13", "a 400,0  1 550,700  3 600,-10  900", "two of them"},
      {{"mark", "mkmk", "dist"}, "a12c", "a 870,0  1 1020,700  2 1020,850  c 0,0  1360", "kerned later"},
      {{"curs"}, "pqp", "p 970,110  q 490,150  p 0,0  1470", "letters that lean on the next one"},
  };
  for (const Case& c : cases) EXPECT_EQ(Fixture().Apply(c.text, c.features, true), c.places) << c.why;
}

// Wherever kerning has put one of them before.
TEST(Positioning, JoinsLettersWithoutAGap) {
  for (const bool isRightToLeft : {false, true}) {
    for (const PLIndex kerned : {0, 1}) {
      GlyphText glyphs(Fixture().font, "pq", isRightToLeft);
      TRunGlue& view = glyphs.view();
      TRunGlue::TGlyph(view, kerned).AdjustXPositionBy(-50);
      SyncState sync;
      Fixture().gpos.ApplyLookups(
          view, Fixture().gpos.GetLookups({{isRightToLeft ? Tag("curs") : Tag("curl"), 1}}), sync);
      const double distance = view.GetAdvance(0).width + view.GetOrigin(1).x - view.GetOrigin(0).x;
      EXPECT_DOUBLE_EQ(distance, isRightToLeft ? 480 : 490) << isRightToLeft << kerned;
    }
  }
}

// Positions are told as if the font were upright.
TEST(Positioning, IsTheSameInASlantedFont) {
  const struct {
    const char* font;
    const char16_t* text;
    const char* why;
  } cases[] = {
      {"NotoNastaliqUrdu-Regular", u"محبّت", "letters that join, and a mark"},
      {"NotoSansThai-Regular", u"ที่", "a mark on a mark"},
      {"NotoSans-Regular", u"AVA", "kerning"},
      {"DejaVuSans", u"\u0254\u0303\u0301", "marks that the font puts on each other"},
      {"DejaVuMathTeXGyre-Regular", u"x\u0302\u0323", "marks that it puts nowhere"},
  };
  const DRAffineTransform slant{1, 0, 0.3, 1, 0, 0};
  for (const auto& [font, text, why] : cases) {
    const auto named = FontNamed(font);
    const auto positionsIn = [&](const DRAffineTransform* matrix) {
      const auto line = LineOf(text, InFont(FontOf(named->object.GetBaseFont(), 20, matrix)));
      const QLRunRef run = QLLineGetRunAtIndex(line, 0);
      std::vector<DRPoint> positions(size_t(QLRunGetGlyphCount(run)));
      QLRunGetPositions(run, {0, 0}, positions.data());
      return positions;
    };
    const std::vector<DRPoint> upright = positionsIn(nullptr), slanted = positionsIn(&slant);
    ASSERT_EQ(upright.size(), slanted.size());
    for (size_t i = 0; i < upright.size(); ++i) {
      EXPECT_NEAR(slanted[i].x, upright[i].x, 0.02) << why;
      EXPECT_NEAR(slanted[i].y, upright[i].y, 0.02) << why;
    }
  }
}

TEST(Positioning, AttachesMarksToTheirPartOfALigature) {
  GlyphText glyphs(Fixture().font, "F12");
  TRunGlue& view = glyphs.view();
  constexpr uint32_t kLigature = 1u << kGlyphLigatureShift;
  view.SetGlyphProps(0, kLigature | kGlyphInLigature | 2 << kGlyphComponentShift);
  view.SetGlyphProps(1, kLigature | 1 << kGlyphComponentShift);
  view.SetGlyphProps(2, kLigature | 2 << kGlyphComponentShift);
  SyncState sync;
  Fixture().gpos.ApplyLookups(view, Fixture().gpos.GetLookups({{Tag("mark"), 1}}), sync);
  view.PlaceAttachedMarks();
  EXPECT_EQ(view.GetOrigin(1), (DRPoint{0 - 500, 800}));
  EXPECT_EQ(view.GetOrigin(2), (DRPoint{300 - 700, 800}));
  Fixture().gpos.ApplyLookups(view, Fixture().gpos.GetLookups({{Tag("mkmk"), 1}}), sync);
  view.PlaceAttachedMarks();
  EXPECT_EQ(view.GetOrigin(2), (DRPoint{300 - 700, 800})) << "not on the mark of the other part";
}

TEST(Positioning, KernsAndAttachesMarksAcrossJoiners) {
  const char16_t characters[] = u"ab12x";
  uint16_t ids[5];
  Fixture().font->object.GetBaseFont()->GetGlyphsForCharacters(characters, ids, 5);
  const std::map<char32_t, uint16_t> map{
      {U'a', ids[0]}, {U'b', ids[1]}, {U'1', ids[2]}, {U'2', ids[3]}, {0x200D, ids[4]}};
  const auto font = FontOf(FixtureFace("Positions.ttf", {{Tag("cmap"), CharacterMapTable(map)}}), 1000);
  EXPECT_EQ(QLLineGetTypographicBounds(LineOf(u"a\u200Db", InFont(font)), nullptr, nullptr, nullptr), 950);
  TextGlyphs glyphs(font, u"a\u200D1\u200D2");
  EXPECT_TRUE(glyphs.view().FilterJoiners());
  PLRange all{0, 5};
  SyncState sync;
  KerningStatus kerning = KerningStatus::Open;
  EXPECT_TRUE(TOpenTypePositioningEngine(glyphs.view(), nullptr, {}, all).PositionRuns(sync, kerning));
  EXPECT_EQ(glyphs.view().GetOrigin(2), (DRPoint{150 - 500, 700})) << "from the pen behind the letter";
  EXPECT_EQ(glyphs.view().GetOrigin(4), (DRPoint{150 - 500, 850}));
}

// Each looks for its letter, which must not take longer from mark to mark.
TEST(Positioning, BearsManyMarks) {
  for (const char* const letter : {"", "a"}) {
    GlyphText glyphs(Fixture().font, letter + std::string(300'000, '1'));
    TRunGlue& view = glyphs.view();
    SyncState sync;
    Fixture().gpos.ApplyLookups(view, Fixture().gpos.GetLookups({{Tag("mark"), 1}}), sync);
    view.PlaceAttachedMarks();
    EXPECT_EQ(sync.changed, *letter == 'a');
    EXPECT_EQ(view.GetOrigin(300'000 - 1).x, *letter ? 150 - 500 - 200.0 * (300'000 - 2) : 0);
  }
}

TEST(Positioning, FollowsTheVariationsOfTheFont) {
  const auto weight = PLNumber::Make(int64_t(Tag("wght"))), heavy = PLNumber::Make(900.0);
  const auto face = FixtureFace("Positions.ttf");
  const auto instance = PLMake<TInstanceFont>(*face, PLDictionary::Make({{weight.get(), heavy.get()}}));
  for (const auto& [font, width] : {std::pair(FontOf(face, 1000), 400), {FontOf(instance, 1000), 200}}) {
    GlyphText glyphs(font, "y");
    SyncState sync;
    Fixture().gpos.ApplyLookups(glyphs.view(), Fixture().gpos.GetLookups({{Tag("vari"), 1}}), sync);
    EXPECT_EQ(glyphs.view().GetAdvance(0).width, width);
  }
}

TEST(Positioning, MovesAnchorsWithTheVariationsOfTheFont) {
  const auto face = FixtureFace("Positions.ttf");
  const auto placeOfMark = [&](double weight) {
    const auto variation =
        PLDictionary::Make({{PLNumber::Make(int64_t(Tag("wght"))).get(), PLNumber::Make(weight).get()}});
    const auto line = LineOf(u"z1", InFont(FontOf(PLMake<TInstanceFont>(*face, variation), 1000)));
    DRPoint place;
    QLRunGetPositions(QLLineGetRunAtIndex(line, 0), {1, 1}, &place);
    return place;
  };
  EXPECT_EQ(placeOfMark(400), (DRPoint{150, 700}));
  EXPECT_EQ(placeOfMark(900), (DRPoint{250, 760}));
}

// What marks lose of their widths the marks after them get back.
TEST(Positioning, LeavesThePenBehindTheLetter) {
  for (const bool isRightToLeft : {false, true}) {
    GlyphText glyphs(Fixture().font, "a13x", isRightToLeft);
    TRunGlue& view = glyphs.view();
    PLRange all{0, 4};
    TOpenTypePositioningEngine engine(view, nullptr, {}, all);
    SyncState sync;
    KerningStatus kerning = KerningStatus::Open;
    EXPECT_TRUE(engine.PositionRuns(sync, kerning));
    EXPECT_EQ(kerning, KerningStatus::Done);
    std::vector<int> places;
    double pen = 0;
    for (PLIndex i = 0; i < 4; ++i) {
      places.push_back(int(pen + view.GetOrigin(i).x));
      pen += view.GetAdvance(i).width;
    }
    EXPECT_EQ(pen, 1000);
    EXPECT_THAT(places, isRightToLeft ? testing::ElementsAre(0, 500 + 200, 500 + 150, 500)
                                      : testing::ElementsAre(0, 150, 200, 500));
  }
}

// One font has a 'GPOS' table for it, the other one a 'kern' table.
TEST(Positioning, KernsNothingWithTheEndOfALine) {
  for (const char* font : {"Roboto-Regular", "LiberationSans"}) {
    const auto typesetter = PLAdopt(QLTypesetterCreateWithAttributedString(TextIn(font, u"VA\nT")));
    const auto line = PLAdopt(QLTypesetterCreateLine(typesetter, {0, 3}));
    EXPECT_DOUBLE_EQ(line->object.Width(), LineOf(TextIn(font, u"VA"))->object.Width()) << font;
  }
}

// The line runs down the page, and each glyph hangs from it by a point of its own.
TEST(Positioning, PutsMarksOnTheirLettersInVerticalLines) {
  const auto font = FontOf(FixtureFace("Positions.ttf"), 1000, nullptr,
                           {{kQLFontOrientationAttribute, PLNumber::Make(int64_t(2)).get()}});
  GlyphText glyphs(font, "xa13x");
  TRunGlue& view = glyphs.view();
  PLRange all{0, 5};
  SyncState sync;
  KerningStatus kerning = KerningStatus::Open;
  EXPECT_TRUE(TOpenTypePositioningEngine(view, nullptr, {}, all).PositionRuns(sync, kerning));
  std::vector<DRPoint> places;  // on the page
  double pen = 0;
  for (PLIndex i = 0; i < 5; ++i) {
    const uint16_t glyph = view.GetGlyphID(i);
    DRSize hanging;
    font->object.GetVerticalTranslationsForGlyphs(&glyph, &hanging, 1);
    const DRPoint origin = view.GetOrigin(i);
    places.push_back({origin.y + hanging.width, -(pen + origin.x) + hanging.height});
    pen += view.GetAdvance(i).width;
  }
  EXPECT_EQ(places[2], (DRPoint{places[1].x + 150, places[1].y + 700}));
  EXPECT_EQ(places[3], (DRPoint{places[1].x + 200, places[1].y - 10}));
}

TEST(Positioning, ReadsDamagedTablesSafely) {
  const auto bytesOf = [](const TBaseFont& face, uint32_t tag) {
    const auto bytes = TableView(face.GetCommonTable(tag)).bytes();
    return std::vector(bytes.begin(), bytes.end());
  };
  std::mt19937 random(1);
  size_t changedTexts = 0;
  for (int round = 0; round < 3000; ++round) {
    const auto face = FixtureFace("Positions.ttf");
    const auto definitions = Damaged(bytesOf(*face, Tag("GDEF")), random);
    const auto table = Damaged(bytesOf(*face, Tag("GPOS")), random);
    const GDEF gdef{TableView(definitions)};
    const GPOS gpos({.face = face.get()}, TableView(table), gdef, 0, 0);
    PlannedLookups all;
    for (uint16_t lookup = 0; gpos.LookupAt(lookup); ++lookup) all.push_back({lookup, 0});
    GlyphText glyphs(FontOf(face, 10), "abacxda13F1312pqpxabyF3312", random() % 2);
    SyncState sync;
    gpos.ApplyLookups(glyphs.view(), all, sync);
    changedTexts += sync.changed;
    gpos.GetSinglePosAdjustments(all, 1, {});
  }
  EXPECT_GT(changedTexts, 2000u) << "so that something was tried";
}

}  // namespace

// The font has tables of rules, but none for Thai, and tells of no glyph that it is a mark.
TEST(Positioning, PutsThaiMarksOfTypewriterFontsOverTheirLetter) {
  const std::map<char32_t, uint16_t> characters = {
      {0x0E01, 2}, {0x0E32, 2}, {0x0E33, 2}, {0x0E4D, 4}, {0x0E48, 5}};
  TableWriter metrics;
  for (int glyph = 0; glyph < 6; ++glyph) metrics.u16({600, 0});
  const auto script = TableWriter().offset16(TableWriter().u16({0, 0xFFFF, 0})).u16({0});
  const auto rules = TableWriter()
                         .u16({1, 0})
                         .offset16(TableWriter().u16({1}).u32(Tag("thai")).offset16(script))
                         .offset16(TableWriter().u16({0}))
                         .offset16(TableWriter().u16({0}));
  const auto face = FixtureFace("Plain.ttf", {{Tag("cmap"), CharacterMapTable(characters)},
                                              {Tag("hmtx"), BytesOf(metrics)},
                                              {Tag("GSUB"), BytesOf(rules)},
                                              {Tag("GPOS"), BytesOf(rules)}});
  const auto line = LineOf(u"\u0E01\u0E48\u0E33\u0E01\u0E48", InFont(FontOf(face, 1000)));
  DRPoint places[6];
  QLRunGetPositions(line->object.RunObjectAt(0), {0, 6}, places);
  std::vector<double> cells;
  for (const DRPoint place : places) cells.push_back(place.x / 600);
  EXPECT_THAT(cells, testing::ElementsAre(0, 0, 0, 1, 2, 2)) << "letter, ring, tone, vowel; letter, tone";
}
