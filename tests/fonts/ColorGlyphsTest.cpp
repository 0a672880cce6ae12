// Glyphs with colours of their own. The fixture's letters are boxes from 1 to 9 and up to 7 at 10 points: "A"
// has a lower half in the first colour of the palette and an upper one in that of the text, "S" is a
// document, and "P" is plain.
#include <gtest/gtest.h>
#include <quillet/QLFontDrawing.h>
#include <tracery/DRCairo.h>

#include "faces/FontAttributes.h"
#include "faces/tables/COLR.h"
#include "faces/tables/CPAL.h"
#include "fonts/drawing/GlyphDrawing.h"
#include "support/Canvas.h"
#include "support/Documents.h"
#include "support/Lines.h"

namespace {

constexpr uint16_t kLayered = 2, kUpper = 4, kPlain = 5, kDocument = 6;
constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;

TPLRef<QLFont> Colored(double size, std::initializer_list<PLDictionary::Pair> attributes = {}) {
  return FontOf(FixtureFace("Colored.ttf"), size, nullptr, attributes);
}

// Draws one glyph at (10, 10) in blue. The given function runs after the colour is set and before
// the glyph is drawn, and what it changes stays in force for later drawing. The box lies from 11
// to 19 and from 10 to 17; the two pixels read are in its lower and upper half.
struct Drawn : Canvas {
  Drawn(const QLFont* font, uint16_t glyph, const std::function<void(DRContextRef)>& prepare = {})
      : Canvas(40, 40) {
    color(kBlue);
    if (prepare) prepare(context);
    const DRPoint position{10, 10};
    QLFontDrawGlyphsAtPositions(font, &glyph, &position, 1, context);
  }
  uint32_t lower() const { return (*this)(15, 12); }
  uint32_t upper() const { return (*this)(15, 15); }
};

// An 'SVG ' table with the inside of a document for that glyph.
std::string DocumentTable(const std::string& inside) {
  // What starts with the first byte of a gzip stream goes in as it is, since it would not be
  // recognised inside a wrapper.
  const std::string document =
      inside[0] == '\x1F' ? inside : "<svg xmlns=\"http://www.w3.org/2000/svg\">" + inside + "</svg>";
  TableWriter table;
  // 10 bytes of header lead to the list, and its count of 2 bytes and one entry of 12 put the
  // document at 14 from the start of the list.
  table.u16({0}).u32(10).u32(0).u16({1, kDocument, kDocument}).u32(14).u32(uint32_t(document.size()));
  return BytesOf(table) + document;
}

TEST(ColorGlyphs, HaveLayersInColoursOfThePaletteAndTheText) {
  const auto number = [](int64_t value) { return PLNumber::Make(value); };
  const auto white = PLMake<DRColor>(1, 1, 1, 1);
  // Replaces entry 0 of the palette, the colour of the lower half. The upper half is in the colour
  // of the text and so blue in each case.
  const auto changes = PLDictionary::Make({{number(0), white}});
  const struct {
    const char* what;
    TPLRef<QLFont> font;
    uint32_t lower;
  } cases[] = {
      {"the first palette", Colored(10), kRed},
      {"the second one", Colored(10, {{kQLFontPaletteAttribute, number(1)}}), kBlue},
      {"one for dark backgrounds", Colored(10, {{kQLFontPaletteAttribute, number(-2)}}), kBlue},
      {"one that is not there", Colored(10, {{kQLFontPaletteAttribute, number(7)}}), kRed},
      {"a colour of one's own", Colored(10, {{kQLFontPaletteColorsAttribute, changes}}), kWhite},
  };
  for (const auto& [what, font, lower] : cases) {
    const Drawn drawn(font, kLayered);
    EXPECT_EQ(drawn.lower(), lower) << what;
    EXPECT_EQ(drawn.upper(), kBlue) << what;
  }
  EXPECT_EQ(Drawn(Colored(10), kPlain).lower(), kBlue);
  EXPECT_EQ(PLArrayRef(_QLFontGetPaletteColors(nullptr))->count(), 0);
}

TEST(ColorGlyphs, HaveNoThousandsOfLayers) {
  constexpr int kLayers = 20000;  // which any number of glyphs may share
  TableWriter colr;
  // The header has 14 bytes and the one glyph record 6, so the layers begin at 20. All 80000 bytes
  // of them are there, so a smaller count below is a limit and not a lack of data.
  colr.u16({0, 1}).u32(14).u32(20).u16({kLayers, kLayered, 0, kLayers});
  for (int i = 0; i < kLayers; ++i) colr.u16({kUpper, 0});
  const std::vector<std::byte> table = colr.bytes();
  const size_t count = LayerRecordsForGlyph(std::span(table), kLayered).size();
  EXPECT_TRUE(count > 500 && count < 5000) << count;
}

TEST(ColorGlyphs, AreOnePictureWithOneShadow) {
  // The shadow falls 4 lower. A separate one of the upper half would darken (15, 12), which lies 4
  // below (15, 16). The point (15, 7) lies 4 below (15, 11) in the lower half and has to be black.
  const Drawn shadow(Colored(10), kLayered, [](DRContextRef context) {
    DRContextSetShadow(context, {0, -4}, 0, PLMake<DRColor>(0, 0, 0, 1));
  });
  EXPECT_EQ(shadow.lower(), kRed) << "no shadow of the upper half";
  EXPECT_EQ(shadow(15, 7), kBlack);
}

TEST(ColorGlyphs, FollowTheTextMatrix) {
  const Drawn turned(Colored(10), kLayered, [](DRContextRef context) {
    DRContextSetTextMatrix(context, {0, 1, -1, 0, 35, 5});  // to where (10, 10) is (25, 15)
  });
  // The matrix takes (x, y) to (35 - y, x + 5), so the lower (15, 12) is at (23, 20) and the upper
  // (15, 15) at (20, 20).
  EXPECT_EQ(turned(23, 20), kRed);
  EXPECT_EQ(turned(20, 20), kBlue);
}

// Twice as large: from 2 to 18 and up to 14.
TEST(ColorGlyphs, TakeTheMatrixOfTheirFont) {
  const DRAffineTransform twice{2, 0, 0, 2, 0, 0};
  const auto font = FontOf(FixtureFace("Colored.ttf"), 10, &twice);
  const uint16_t glyphs[] = {kPlain, kLayered, kDocument};
  const DRPoint positions[] = {{0, 5}, {20, 5}, {40, 5}};
  Canvas glyphwise(60, 30), inLine(60, 30);
  QLFontDrawGlyphs(font, glyphs, positions, 3, glyphwise.context);
  DRContextSetTextPosition(inLine.context, 0, 5);
  QLLineDraw(LineOf(u"PAS", InFont(font)), inLine.context);
  const std::string box = ".." + std::string(16, '#') + "..";
  for (const Canvas* canvas : {&glyphwise, &inLine}) {
    // From a baseline at 5, a height of 14 reaches up to 19, so 18 is the last row with ink.
    EXPECT_EQ(canvas->row(18), box + box + box);
    EXPECT_EQ(canvas->row(19), std::string(60, '.'));
  }
}

TEST(ColorGlyphs, CanBeDocuments) {
  const Drawn drawn(Colored(10), kDocument);
  EXPECT_EQ(drawn.upper(), kGreen) << "the second colour of the palette";
  EXPECT_EQ(drawn.lower(), kRed) << "what the document says when there is no such colour";
  EXPECT_EQ(drawn(15, 17), kNothing);
  EXPECT_EQ(drawn(10, 15), kNothing);
}

// Of a document that many glyphs share, one glyph is drawn with all that counts for it.
TEST(ColorGlyphs, ShareDocuments) {
  std::string others;
  for (int i = 7; i < 30'000; ++i) others += "<g id='glyph" + std::to_string(i) + "'/>";
  // The glyph leads to its box through two references, one of them to an element further down, and
  // takes its colour from a gradient and a style rule outside it. The tag in the comment and the
  // "a>b" must not upset the search. The box is 400 high and moved up by 700, so it covers 3 to 7
  // points above the baseline: the upper pixel is green and the lower one empty.
  const auto table = DocumentTable(others + R"-(<!-- <g> --><style>.lime { stop-color: lime }</style>
      <linearGradient id = "lime"><stop class="lime"/></linearGradient><defs><g id="box"><use href="#half"/></g><g id="other"/></defs>
      <g transform="translate(0 -700)"><text id="a>b"/><g id="glyph6" fill="url(&quot;#lime&quot;)"><use href="#box"/></g></g>
      <rect id="half" width="900" height="400"/>)-");
  const Drawn drawn(FontOf(FixtureFace("Colored.ttf", {{Tag("SVG "), table}}), 10), kDocument);
  EXPECT_EQ(drawn.upper(), kGreen);
  EXPECT_EQ(drawn.lower(), kNothing);
}

// The box lies on itself when it is turned or mirrored about its middle.
TEST(ColorGlyphs, MayHaveTranslucentParts) {
  // The box reaches from 7 points above the baseline to 2 below. Were the rectangles made
  // translucent one by one, black would show through the red; as a group they give red with 0x80
  // in both channels.
  const auto table = DocumentTable(R"(<g id="glyph6" opacity="0.5"><rect y="-700" width="900" height="900"/>
      <rect y="-700" width="900" height="900" fill="red"/></g>)");
  const auto font = FontOf(FixtureFace("Colored.ttf", {{Tag("SVG "), table}}), 10);
  // The box covers 10 to 19 by 8 to 17. The second matrix takes (x, y) to (27 - y, x - 2) and the
  // third takes x to 29 - x, so both map it onto itself.
  for (const DRAffineTransform& turn :
       {DRAffineTransformIdentity, {0, 1, -1, 0, 27, -2}, {-1, 0, 0, 1, 29, 0}}) {
    Drawn drawn(font, kDocument, [&](DRContextRef context) { DRContextConcatCTM(context, turn); });
    EXPECT_EQ(drawn.upper(), 0x80800000) << "as one picture, not cut off at the baseline";
    EXPECT_EQ(drawn(15, 9), 0x80800000);
    // Large enough to reach (35, 35) under each of the three matrices, which are still in force. A
    // clip left behind by the glyph would keep the green out.
    drawn.fill(kGreen, {{-50, -50}, {100, 100}});
    EXPECT_EQ(drawn(35, 35), kGreen) << "the page goes on";
  }
}

TEST(ColorGlyphs, EndNoPageWhereTheyAreTiny) {
  const auto table = DocumentTable(
      R"-(<linearGradient id="a" gradientUnits="userSpaceOnUse" x2="900"><stop stop-color="red"/><stop offset="1"/>
      </linearGradient><rect id="glyph6" y="-700" width="900" height="700" fill="url(#a)"/>)-");
  const auto font = FontOf(FixtureFace("Colored.ttf", {{Tag("SVG "), table}}), 10);
  for (const double height : {1.0, 0.001}) {
    Drawn drawn(font, kDocument, [&](DRContextRef context) { DRContextScaleCTM(context, 0.001, height); });
    // A million units are still 1000 pixels at this scale, so the fill covers the canvas unless
    // the glyph has left cairo in an error state, in which it draws nothing.
    drawn.fill(kGreen, {{}, {1e6, 1e6}});
    EXPECT_EQ(drawn(5, 5), kGreen);
  }
}

// Cairo leaves the plain letters of such fonts out of its recordings.
TEST(ColorGlyphs, AndPlainOnesShowInRecordings) {
  const CairoSurface recording(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, nullptr));
  {
    const CairoContext cr(cairo_create(recording.get()));
    const auto context = PLAdopt(DRCairoContextCreate(cr.get(), 20));
    QLLineDraw(LineOf(u"PA", InFont(Colored(10))), context);
  }
  const CairoSurface image(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 20, 20));
  const CairoContext cr(cairo_create(image.get()));
  cairo_set_source_surface(cr.get(), recording.get(), 0, 0);
  cairo_paint(cr.get());
  cairo_surface_flush(image.get());
  // Cairo's rows run from the top, so 17 of 20 is 2 above the baseline, in the lower half of the
  // "A". Column 5 is in the "P" and 15 in the "A". The flush has to come before the pixels are
  // read directly.
  const auto* const row =
      reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(image.get())) + 17 * 20;
  EXPECT_EQ(std::tuple(row[5], row[15]), std::tuple(kBlack, kRed));
}

// Glyphs with a document are as large as that, and those with layers as these are.
TEST(ColorGlyphs, HaveTheBoundsOfTheirPictures) {
  constexpr uint16_t kSpace = 1, kLower = 3;
  TableWriter layers;
  // Gives the space two layers, the lower and the upper half, so its bounds have to be those of
  // the whole box.
  layers.u16({0, 1}).u32(14).u32(20).u16({2, kSpace, 0, 2, kLower, 0, kUpper, 0});
  const auto documents = [](const char* opacity) {
    // At 10 points 100 units are one point. The document counts y downwards and the bounds
    // upwards, so a rectangle from -900 to 100 has its origin at -1 and a height of 10.
    return DocumentTable("<g id=\"glyph6\" opacity=\"" + std::string(opacity) +
                         "\"><rect x=\"-100\" y=\"-900\" width=\"500\" height=\"1000\"/></g>");
  };
  const struct {
    std::map<uint32_t, std::string> tables;
    uint16_t glyph;
    DRRect bounds;
  } cases[] = {{{{Tag("SVG "), documents("1")}}, kDocument, {{-1, -1}, {5, 10}}},
               {{{Tag("SVG "), documents("0.5")}}, kDocument, {{-1, -1}, {5, 10}}},
               {{{Tag("COLR"), BytesOf(layers)}}, kSpace, {{1, 0}, {8, 7}}}};
  for (const auto& [tables, glyph, bounds] : cases) {
    const auto font = FontOf(FixtureFace("Colored.ttf", tables), 10);
    for (const uint32_t style : {0u, 1u})
      EXPECT_EQ(QLFontGetTransformedBoundingRectsForGlyphsAndStyle(font, kQLFontOrientationDefault, style,
                                                                   nullptr, &glyph, nullptr, 1),
                bounds);
    EXPECT_EQ(QLFontGetBoundingRectsForGlyphs(font, kQLFontOrientationDefault, &glyph, nullptr, 1), bounds);
    constexpr DRAffineTransform kWide = {2, 0, 0, 1, 0, 0};
    const auto wide = FontOf(font->object.GetBaseFont(), 10, &kWide);
    EXPECT_EQ(QLFontGetBoundingRectsForGlyphs(wide, kQLFontOrientationDefault, &glyph, nullptr, 1),
              DRRectApplyAffineTransform(bounds, kWide));
  }
}

// A compressed document, one that is none, one without the glyph, and one with more than any glyph needs.
TEST(ColorGlyphs, HaveOutlinesWhereTheirDocumentsAreDamaged) {
  const std::string whole = R"(<g id="glyph6"><rect y="-700" width="900" height="700" fill="lime"/></g>)";
  std::string crowded = R"(<g id="glyph6">)";
  for (int i = 0; i < 30'000; ++i) crowded += "<g/>";
  crowded += whole + "</g>";
  for (const std::string& document : {crowded, std::string("<g"), std::string("\x1F\x8B\x08nothing"),
                                      whole.substr(0, 30), std::string(R"(<g id="glyph7"/>)")})
    EXPECT_EQ(
        Drawn(FontOf(FixtureFace("Colored.ttf", {{Tag("SVG "), DocumentTable(document)}}), 10), kDocument)
            .lower(),
        kBlue);
  std::string table = DocumentTable(whole);
  // The same document is drawn while it is whole, so the blue below comes from the absent last
  // byte alone: the entry then claims more than the table has.
  EXPECT_EQ(Drawn(FontOf(FixtureFace("Colored.ttf", {{Tag("SVG "), table}}), 10), kDocument).lower(), kGreen);
  table.pop_back();
  EXPECT_EQ(Drawn(FontOf(FixtureFace("Colored.ttf", {{Tag("SVG "), table}}), 10), kDocument).lower(), kBlue);
}

// Glyphs that are drawn another way keep their order, and later ones lie on top.
TEST(ColorGlyphs, StandAmongPlainOnes) {
  const auto font = Colored(10);
  const uint16_t glyphs[] = {kPlain, kDocument, kLayered};
  const DRPoint positions[] = {{0, 0}, {10, 0}, {14, 0}};
  for (const bool isRightToLeft : {false, true}) {
    Canvas canvas(40, 20);
    font->object.SetInContext(canvas.context);
    DrawGlyphsAtPositions(font->object, glyphs, positions, 3, canvas.context,
                          {.run = {isRightToLeft, nullptr}, .textEffects = nullptr});
    EXPECT_EQ(canvas(5, 2), kBlack);
    EXPECT_EQ(canvas(12, 5), kGreen);
    EXPECT_EQ(canvas(20, 2), kRed);
  }
}

// Whatever a glyph is drawn as, and however narrow it is.
TEST(ColorGlyphs, KeepTheirWordsInDocuments) {
  for (const int advance : {500, 250}) {
    TableWriter metrics;
    // At 20 points an advance of 500 is 10 points and 250 is 5, while the boxes are 16 wide. The
    // glyphs overlap, so gaps between them cannot tell the words apart.
    for (int glyph = 0; glyph < 7; ++glyph) metrics.u16({advance, 0});
    const auto font = FontOf(FixtureFace("Colored.ttf", {{Tag("hmtx"), BytesOf(metrics)}}), 20);
    {
      const auto context = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 400, 40));
      const DRPoint outside{0, -100};  // a glyph without text comes before
      QLFontDrawGlyphs(font, &kLayered, &outside, 1, context);
      DRContextSetTextPosition(context, 10, 10);
      QLLineDraw(LineOf(u"PASS SAP", InFont(font)), context);
    }
    EXPECT_EQ(TextOfDocument(PathOfDocument()), "PASS SAP") << advance;
  }
}

TEST(ColorGlyphs, AreToldFromPlainOnes) {
  const auto coverage = PLAdopt(QLFontCopyColorGlyphCoverage(Colored(10)));
  std::vector<uint16_t> colored;
  // A layer such as kUpper does not count as coloured, nor does the plain glyph. A font without
  // colours gives null and not an empty vector.
  for (PLIndex i = 0; i < PLBitVectorGetCount(coverage); ++i) {
    if (PLBitVectorGetBitAtIndex(coverage, i)) colored.push_back(uint16_t(i));
  }
  EXPECT_EQ(colored, (std::vector<uint16_t>{kLayered, kDocument}));
  EXPECT_EQ(QLFontCopyColorGlyphCoverage(FontOf(FixtureFace("Plain.ttf"), 10)), nullptr);
}

// --- Damaged tables

TEST(ColorTables, GiveWhatFits) {
  const auto face = FixtureFace("Colored.ttf");
  const auto colr = face->CopyTable(Tag("COLR"));
  const auto bytes = colr->bytes();
  const auto layersIn = [&](size_t length) {
    return LayerRecordsForGlyph(TableView(bytes.first(length)), kLayered).size();
  };
  EXPECT_EQ(layersIn(bytes.size()), 2u);
  // One byte less cuts into the last layer record, and the one before it stays usable. The 19
  // bytes below are one short of the 14 for the header and 6 for the first glyph record.
  EXPECT_EQ(layersIn(bytes.size() - 1), 1u) << "the layer that fits";
  EXPECT_EQ(layersIn(19), 0u) << "glyph records that run past the end";
  EXPECT_EQ(LayerRecordsForGlyph({}, kLayered).size(), 0u);
  EXPECT_EQ(LayerRecordsForGlyph(colr.get(), kUpper).size(), 0u);

  const auto cpal = face->CopyTable(Tag("CPAL"));
  for (size_t length = 0; length < cpal->bytes().size(); ++length) {
    const ColorPaletteTable table(PLData::Copy(cpal->bytes().first(length)));
    const ColorPaletteTable::Palette palette(table, table.IndexOfFirstPaletteWithFlags(2, 2));
    // Goes one past the last entry, where there must be no colour. Where the table is cut so short
    // that the count is 0, that is the only one asked for.
    for (size_t i = 0; i <= palette.EntryCount(); ++i)
      EXPECT_EQ(bool(palette.ColorForPaletteEntry(i)), i < palette.EntryCount());
  }
}

}  // namespace
