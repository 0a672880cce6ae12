// Glyphs that are images. The fixture's glyphs 2 to 6 have boxes as outlines, from 1 to 9 and up to 7 at 10
// points.
#include <gtest/gtest.h>
#include <quillet/Quillet.h>

#include <fstream>
#include <sstream>

#include "platform/pixelmill/ImageCodecs.h"
#include "platform/plinth/PLBitVector.h"
#include "platform/plinth/PLLog.h"
#include "support/Bytes.h"
#include "support/Documents.h"
#include "support/Images.h"
#include "support/Lines.h"

namespace {

// The fixture has the glyphs 0 to 6, so kGlyphCount doubles as a number just past the last one.
constexpr uint16_t kPicture = 2, kOther = 3, kThird = 4, kOutline = 5, kGlyphCount = 7;
constexpr int kImages = 1, kOutlinesToo = 2;

std::string PNG(PLIndex side, uint32_t left = kRed) {
  return StringOf(DRImageEncodePNG(*Halves(side, side, left, kGreen))->bytes());
}
// The offsets are in pixels of the strike and may be negative. The type has to have four
// characters, hence the blank in "png ".
std::string SbixRecord(const char* type, const std::string& data, int x = 0, int y = 0) {
  return U16({x, y}) + type + data;
}

struct Strike {
  int ppem;
  std::map<uint16_t, std::string> records;
  int ppi = 72;
};

// Offsets of strikes count from the start of the table: a header of 8 bytes, 4 for each strike,
// then the strikes before it. A single strike thus begins at 12.
std::string Sbix(const std::vector<Strike>& strikes, int flags = kImages) {
  std::string header = U16({1, flags}) + U32(strikes.size()), all;
  // A copy, because looking up a glyph without a record adds an empty one to the map.
  for (auto [ppem, records, ppi] : strikes) {
    header += U32(8 + 4 * strikes.size() + all.size());
    all += U16({ppem, ppi});
    std::string data;
    // One offset more than there are glyphs, since a record ends where the next begins and equal
    // offsets mean no picture. The data grows after the offset is written: 4 bytes of sizes and 8
    // offsets of 4 make 36, so with 50 bytes for glyph 2 alone the offsets are 36, 36, 36 and then
    // 86 to the end.
    for (uint16_t glyph = 0; glyph <= kGlyphCount; data += records[glyph++])
      all += U32(4 + 4 * (kGlyphCount + 1) + data.size());
    all += data;
  }
  return header + all;
}

// The fixture's own colour tables are blanked, over whatever the caller gave for them, so that
// colours can come only from the tables under test.
TPLRef<TBaseFont> FaceWith(std::map<uint32_t, std::string> tables) {
  tables[Tag("COLR")] = tables[Tag("SVG ")] = "";
  return FixtureFace("Colored.ttf", tables);
}
TPLRef<TBaseFont> SbixFace(const std::string& sbix) { return FaceWith({{Tag("sbix"), sbix}}); }

// Passes the graphics font of another face off as the emoji font, so that what is reserved for
// that font can be tried with a fixture.
struct SbixEmojiFace final : TBaseFont {
  explicit SbixEmojiFace(const TBaseFont* face)
      : TBaseFont(face->CopyGraphicsFont().get(), is_unregistered_t()) {}
  bool IsKestrelColorEmoji() const override { return true; }
  void destroy() const override { delete this; }
};

TPLRef<DRImage> ImageOf(const QLFont* font, uint16_t glyph, double scale = 1) {
  return PLAdopt(QLFontCopyImageForGlyph(font, glyph, nullptr, nullptr, scale));
}

TEST(BitmapGlyphs, ComeFromTheFirstStrikeThatIsLargeEnough) {
  const auto png = [](int side) { return SbixRecord("png ", PNG(side), side / 10, -side / 5); };
  const auto face = SbixFace(Sbix({{20, {{kPicture, png(20)}, {kOther, png(20)}}},
                                   {20, {{kPicture, png(40)}}, 144},
                                   {60, {{kPicture, png(60)}, {kOther, png(60)}}}}));
  // The second strike has 20 pixels to the em at 144 per inch and so counts as 40. A size of 20.4
  // is still served by 20, but 20.5 is not; 21 at a scale of 2 needs 42, which 60 covers, and 500
  // gets the largest there is. The other glyph has no picture of 40 and goes on to 60. An outline,
  // or a number past the last glyph, gives no image.
  const struct {
    uint16_t glyph;
    double size, scale;
    PLIndex pixels;
  } cases[] = {{kPicture, 20.4, 1, 20}, {kPicture, 20.5, 1, 40}, {kPicture, 21, 2, 60},
               {kPicture, 500, 1, 60},  {kOther, 30, 1, 60},     {kOutline, 20, 1, 0},
               {kGlyphCount, 20, 1, 0}};
  for (const auto& [glyph, size, scale, pixels] : cases)
    EXPECT_EQ(DRImageGetWidth(ImageOf(FontOf(face, size), glyph, scale)), pixels) << size << " x " << scale;
  const auto falling = SbixFace(Sbix({{40, {{kPicture, png(40)}}}, {20, {{kPicture, png(20)}}}}));
  EXPECT_EQ(DRImageGetWidth(ImageOf(FontOf(falling, 30), kPicture)), 40) << "in whichever order they are";

  const auto font = FontOf(face, 10);
  DRRect rect;
  // A scale of 4 picks the 40 pixels, yet the place is in points: an offset of 4 and -8 pixels at
  // 40 to the em is 1 and -2 at 10 points.
  PLRelease(QLFontCopyImageForGlyph(font, kPicture, &rect.origin, &rect.size, 4));
  EXPECT_EQ(rect, (DRRect{{1, -2}, {10, 10}}));
  EXPECT_EQ(QLFontGetSbixImageSizeForGlyph(font, kPicture, Canvas(1, 1).context), (DRSize{10, 10}));
  EXPECT_FALSE(PLAdopt(QLFontCreatePathForGlyph(font, kPicture, nullptr)));
  EXPECT_TRUE(PLAdopt(QLFontCreatePathForGlyph(font, kOutline, nullptr)));
  const auto colored = PLAdopt(QLFontCopyColorGlyphCoverage(font));
  EXPECT_TRUE(colored->bit(kOther) && !colored->bit(kOutline));
}

TEST(BitmapGlyphs, AreDecodedOnceForAFaceAndMirroredApart) {
  const auto face = SbixFace(Sbix({{10,
                                    {{kPicture, SbixRecord("png ", PNG(10))},
                                     {kOther, SbixRecord("dupe", U16({kPicture}))},
                                     {kThird, SbixRecord("flip", U16({kPicture}))}}}}));
  const auto font = FontOf(face, 10);
  const auto image = ImageOf(font, kPicture);
  EXPECT_EQ(PixelOf(image, 0, 0), (std::vector{255, 0, 0, 255}));
  EXPECT_EQ(PixelOf(ImageOf(font, kThird), 0, 0), (std::vector{0, 255, 0, 255}));
  // Another size, and another glyph that refers to this one, still give the same object: the
  // decoded picture is shared through the face.
  EXPECT_EQ(ImageOf(FontOf(face, 30), kOther).get(), image.get());
  EXPECT_NE(
      ImageOf(FontOf(face, 10, nullptr, {{kQLFontCacheGlyphImagesAttribute, kPLBooleanFalse}}), kPicture)
          .get(),
      image.get());
}

TEST(BitmapGlyphs, KeepFewerPixelsOfLargePicturesForSmallSizes) {
  const auto face = SbixFace(Sbix({{600, {{kPicture, SbixRecord("png ", PNG(600))}}}}));
  const auto font = FontOf(face, 20.4);
  const auto image = ImageOf(font, kPicture);
  // The font asks for about 20 of the 600 pixels, so a smaller version is made. It is kept and
  // serves a scale of 2 as well. A scale of 100 needs 2040 and brings the whole picture, which
  // does not replace the smaller one.
  EXPECT_EQ(image->width(), 512);
  EXPECT_EQ(PixelOf(image, 0, 0), (std::vector{255, 0, 0, 255}));
  EXPECT_EQ(ImageOf(font, kPicture).get(), image.get());
  EXPECT_EQ(ImageOf(font, kPicture, 2).get(), image.get());
  EXPECT_EQ(QLFontGetSbixImageSizeForGlyphAndContentsScale(font, kPicture, 1), (DRSize{20, 20}));
  EXPECT_EQ(ImageOf(font, kPicture, 100)->width(), 600);
  EXPECT_EQ(ImageOf(font, kPicture).get(), image.get());
}

TEST(BitmapGlyphs, HaveSeveralFormats) {
  const auto file = [](const char* name) {
    std::error_code error;
    return StringOf(ReadFile(TEST_FONTS "/" + std::string(name), error));
  };
  const std::string emjc =
      FromHex("656d6a31000101a101000100010000006276782d08000000ff00c8000008000062767824");
  // Gives the first pixel, or an empty vector where there is no image. The temporary emoji face
  // lives to the end of the return statement, long enough for the decoding.
  const auto firstPixel = [](const char* type, const std::string& data, bool isEmoji = true,
                             int flags = kImages) {
    const auto face = SbixFace(Sbix({{10, {{kPicture, SbixRecord(type, data)}}}}, flags));
    return PixelOf(ImageOf(FontOf(isEmoji ? PLMake<SbixEmojiFace>(face).get() : face.get(), 10), kPicture), 0,
                   0);
  };
  EXPECT_PRED2(IsNear, firstPixel("jpg ", file("Glyph.jpg")), (std::vector{0, 0, 255, 255}));
  EXPECT_PRED2(IsNear, firstPixel("tiff", file("Glyph.tiff")), (std::vector{0, 255, 0, 128}));
  EXPECT_EQ(firstPixel("emjc", emjc), (std::vector{100, 100, 100, 255}));
  EXPECT_TRUE(firstPixel("emjc", emjc, false).empty()) << "only for the emoji font";
  EXPECT_TRUE(firstPixel("pdf ", PNG(10)).empty());
  EXPECT_TRUE(firstPixel("png ", PNG(10), true, 0).empty()) << "the table allows no images";
  EXPECT_TRUE(firstPixel("png ", PNG(10).substr(0, 50)).empty());
  EXPECT_TRUE(firstPixel("dupe", "").empty()) << "the table ends before the glyph's number";
  std::string huge = file("Glyph.jpg");
  // Behind the two bytes of the marker stand two of length and one of precision, so height and
  // width begin 5 bytes from its start. Both become 20000, which makes 400 million pixels of a
  // small file.
  huge.replace(huge.find(FromHex("ffc0")) + 5, 4, U16({20000, 20000}));
  EXPECT_TRUE(firstPixel("jpg ", huge).empty());
  EXPECT_FALSE(firstPixel("png ", PNG(1000)).empty());
  EXPECT_TRUE(firstPixel("png ", PNG(4000)).empty()) << "millions of pixels from some thousand bytes";
  for (const auto& [type, name] : {std::pair("jpg ", "Glyph.jpg"), {"tiff", "Glyph.tiff"}})
    ForEachDamagedCopy(file(name), 40, [&](const std::string& data) { firstPixel(type, data); });
}

TEST(BitmapGlyphs, HaveTheBoundsOfTheirImages) {
  constexpr uint16_t kSpace = 1;  // without an outline
  constexpr DRAffineTransform kWide = {2, 0, 0, 1, 0, 0};
  const auto face = SbixFace(Sbix({{10, {{kSpace, SbixRecord("png ", PNG(10), 2, 3)}}}}));
  const std::pair<const DRAffineTransform*, DRRect> cases[] = {{nullptr, {{2, 3}, {10, 10}}},
                                                               {&kWide, {{4, 3}, {20, 10}}}};
  for (const auto& [matrix, bounds] : cases) {
    EXPECT_EQ(QLFontGetBoundingRectsForGlyphs(FontOf(face, 10, matrix), kQLFontOrientationDefault, &kSpace,
                                              nullptr, 1),
              bounds);
  }
}

TEST(BitmapGlyphs, TellWhenTheEmojiFontCannotBeUpscaled) {
  const auto face = PLMake<SbixEmojiFace>(SbixFace(Sbix({{160, {{kPicture, SbixRecord("png ", PNG(4))}}}})));
  const auto font =
      FontOf(face, 100, nullptr, {{kQLFontEmojiMLUpscalingTimeoutAttribute, PLNumber::Make(1.0)}});
  std::string log;
  PLLogSetSink([&](PLLogLevel, const std::string& message) { log += message; });
  // 100 points at 1.6 need 160 pixels, just what the strike has, and at 2 they need 200. The
  // message comes from the latter alone; the font without the attribute says nothing at the same
  // scale.
  for (const double scale : {1.6, 2.0}) ImageOf(font, kPicture, scale);
  ImageOf(FontOf(face, 100), kPicture, 2);
  PLLogSetSink({});
  EXPECT_EQ(log, "Quillet: Emoji upscaling requested but not available");
}

TEST(BitmapGlyphs, AreDrawnOnWholePixelsFromTheCornerOfTheirOutlines) {
  // Draws one glyph and returns the second row of pixels from the bottom. At 10 points the 8
  // pixels of the picture shrink to 4 and its offset of 20 to 10. The outline begins at 1 and the
  // picture is placed from there, hence at 11.
  const auto row = [](int flags, uint16_t glyph, double textScale, bool byAdvances, uint32_t color = kBlue) {
    const auto font =
        FontOf(SbixFace(Sbix({{20, {{kPicture, SbixRecord("png ", PNG(8), 20, 0)}}}}, flags)), 10);
    Canvas canvas(18, 20);
    canvas.color(color);
    DRContextSetTextMatrix(canvas.context, {textScale, 0, 0, textScale, 0, 0});
    // The fraction shows that a picture goes to a whole pixel. Outlines are drawn at 0, where
    // their edges do not blur.
    const DRPoint position{glyph == kPicture && flags == kImages ? 0.3 : 0, 0};
    const DRSize advance{10, 0};
    byAdvances ? QLFontDrawGlyphsWithAdvances(font, &glyph, &advance, 1, canvas.context)
               : QLFontDrawGlyphs(font, &glyph, &position, 1, canvas.context);
    return canvas.row(1);
  };
  EXPECT_EQ(row(kImages, kPicture, 1, false), "...........####...");
  EXPECT_EQ(row(kImages, kPicture, 1, true), "...........####...");
  EXPECT_EQ(row(kImages, kPicture, 1, false, kNothing), "..................");
  EXPECT_EQ(row(kImages, kOutline, 1, false), ".########.........");
  EXPECT_EQ(row(kImages | kOutlinesToo, kPicture, 1, false), ".########..####...");
  EXPECT_EQ(row(kImages, kPicture, 2, false), ".............####.") << "not enlarged";
  EXPECT_EQ(row(kImages, kPicture, 0.5, false), "......##..........") << "but shrunk";
  EXPECT_EQ(row(kImages, kPicture, 0.5, true), "...........####...") << "unless drawn by advances";
}

TEST(BitmapGlyphs, StandBetweenThePointsOfADocument) {
  const auto font = FontOf(SbixFace(Sbix({{20, {{kPicture, SbixRecord("png ", PNG(8))}}}})), 10);
  const auto inkAt = [&](double x) {
    // Both documents go to the same path, so the ink is read before the next call writes over it.
    const auto document = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 20, 20));
    const DRPoint position{x, 0};
    QLFontDrawGlyphs(font, &kPicture, &position, 1, document);
    EXPECT_TRUE(DRPDFContextClose(document));
    return InkOfDocument(PathOfDocument());
  };
  EXPECT_NE(inkAt(4.4), inkAt(4));
}

// One strike of 20 pixels to the em, with one index subtable for the glyphs 2 and 3.
std::string CBLC(int indexFormat, int imageFormat, const std::string& index) {
  // The sums follow the layout: 8 bytes of header and 48 for the one strike put its index at 56.
  // The index is 16 bytes longer than what the caller passes, 8 for the entry with the range of
  // glyphs and 8 for the head of the subtable. The last 4 skips the version at the start of CBDT.
  return U16({3, 0}) + U32(1) + U32(56) + U32(16 + index.size()) + U32(1) + std::string(28, '\0') +
         U16({2, 3}) + FromHex("14142001") + U16({2, 3}) + U32(8) + U16({indexFormat, imageFormat}) + U32(4) +
         index;
}

TEST(BitmapGlyphs, ComeFromEveryFormatOfCBDT) {
  const std::string small = FromHex("0808020614"), big = small + FromHex("000014"),
                    png = U32(PNG(8).size()) + PNG(8);
  const int length = int(png.size());
  // In each case glyph 3 has the picture and glyph 2 has none. Formats 1 and 3 say so with equal
  // offsets, in 32 and 16 bits. Format 2 gives both glyphs the same length, so 2 is a stretch of
  // zeros. Formats 4 and 5 list the glyphs they have. Metrics of 5 or 8 bytes stand before the
  // picture, except with image format 19, where the index holds them.
  const struct {
    std::string locations, data;
  } cases[] = {{CBLC(1, 17, U32(0) + U32(0) + U32(length + 5)), small + png},
               {CBLC(2, 19, U32(length) + big), std::string(length, '\0') + png},
               {CBLC(3, 18, U16({0, 0, length + 8})), big + png},
               {CBLC(4, 17, U32(1) + U16({3, 0, 0, length + 5})), small + png},
               {CBLC(5, 19, U32(length) + big + U32(1) + U16({3})), png}};
  for (const auto& [locations, data] : cases) {
    const auto fontWith = [&](const std::string& cblc) {
      return FontOf(FaceWith({{Tag("CBLC"), cblc}, {Tag("CBDT"), U16({3, 0}) + data}}), 10);
    };
    const auto font = fontWith(locations);
    DRRect rect;
    PLRelease(QLFontCopyImageForGlyph(font, kOther, &rect.origin, &rect.size, 1));
    EXPECT_EQ(rect, (DRRect{{1, -1}, {4, 4}}));
    EXPECT_EQ(QLFontGetBoundingRectsForGlyphs(font, kQLFontOrientationDefault, &kOther, nullptr, 1), rect);
    EXPECT_FALSE(ImageOf(font, kPicture) || ImageOf(font, kThird));
    // The pictures stay whole while their index is damaged, so offsets and lengths may point
    // anywhere.
    ForEachDamagedCopy(locations, 100, [&](const std::string& cblc) { ImageOf(fontWith(cblc), kOther); });
  }
}

TEST(BitmapGlyphs, OfAFontWithOutlinesAreNotLeftToCairo) {
  const std::string record = FromHex("0808020614") + U32(PNG(8).size()) + PNG(8);
  const auto font = FontOf(FaceWith({{Tag("CBLC"), CBLC(1, 17, U32(0) + U32(0) + U32(record.size()))},
                                     {Tag("CBDT"), U16({3, 0}) + record}}),
                           20);
  const auto context = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 100, 40));
  const uint16_t glyphs[] = {kOutline, kPicture, kOther};
  QLFontDrawGlyphsAtPoint(font, glyphs, 3, {5, 10}, context);
  QLFontDrawGlyphsAtPoint(FontOf(FixtureFace("Colored.ttf"), 20), glyphs, 3, {5, 10}, context);  // 'SVG '
  ASSERT_TRUE(DRPDFContextClose(context));
  std::error_code error;
  const std::string file = StringOf(ReadFile(PathOfDocument(), error));
  EXPECT_EQ(file.find("/FontFile"), file.npos) << "cairo would load the colour glyphs of an embedded font";
}

TEST(BitmapGlyphs, OfDamagedStrikesLeaveTheContextUsable) {
  const std::string sbix = Sbix({{10, {{kPicture, SbixRecord("png ", PNG(2))}}},
                                 {20, {{kOther, SbixRecord("flip", U16({kPicture}))}}}});
  Canvas canvas(20, 20);
  ForEachDamagedCopy(sbix, 500, [&](const std::string& table) {
    const uint16_t glyphs[] = {kPicture, kOther};
    QLFontDrawGlyphsAtPoint(FontOf(SbixFace(table), 15), glyphs, 2, {}, canvas.context);
    // Puts the text position back, so that each copy is drawn from the same place.
    DRContextSetTextPosition(canvas.context, 0, 0);
  });
  // A cairo context that once got into an error state draws nothing more, and this pixel would
  // stay empty.
  canvas.fill(kBlue, {{0, 0}, {1, 1}});
  EXPECT_EQ(canvas(0, 0), kBlue);
}

// --- The installed emoji font

TEST(InstalledEmoji, AreTheEmojiFontUnderTheirOwnName) {
  const auto font = PLAdopt(QLFontCreateWithName(PLSTR("NotoColorEmoji"), 12, nullptr));
  EXPECT_EQ(Text(PLAdopt(QLFontCopyPostScriptName(font))), "NotoColorEmoji");
  EXPECT_TRUE(QLFontIsKestrelColorEmoji(font));
}

TEST(InstalledEmoji, AreOneGlyphWithInkAndOneCaretStep) {
  const auto attributes = InFont(PLAdopt(QLFontCreateWithName(PLSTR("NotoSans-Regular"), 12, nullptr)));
  std::ifstream list("/usr/share/unicode/emoji/emoji-test.txt");
  int count = 0;
  for (std::string entry; std::getline(list, entry);) {
    if (entry.find("; fully-qualified") == entry.npos) continue;
    PLMutableString text;
    std::istringstream codePoints(entry);
    // Reading stops at the semicolon after the code points, as it is no hexadecimal number.
    for (uint32_t c; codePoints >> std::hex >> c;) text.appendCodePoint(c);
    const auto line = LineOf(text.view(), attributes);
    int glyphsWithImages = 0, carets = 0;
    for (PLIndex i = 0; i < line->object.RunCount(); ++i) {
      const TRun& run = line->object.RunAt(i);
      for (PLIndex g = 0; g < run.GlyphCount(); ++g)
        glyphsWithImages += bool(ImageOf(run.attributes.FontObject(), run.storageRange.GlyphAt(g)));
    }
    QLLineEnumerateCaretOffsets(line, [&](auto...) { ++carets; });
    // A sequence of several code points must become one glyph, and the caret may stand before and
    // after it but not inside.
    EXPECT_EQ(glyphsWithImages, 1) << entry;
    EXPECT_EQ(carets, 2) << entry;
    ++count;
  }
  // If the list could not be opened, the loop would not run and the checks in it would pass for
  // nothing.
  EXPECT_GE(count, 3655);
}

// Those of this font are 1.245 em wide as they are.
TEST(InstalledEmoji, AreEnlargedOnlyByWhatTheyLack) {
  // 12 times 1.245 is 14.94 and becomes 15, 100 times 1.245 is 124.5 and becomes 125; each width
  // is 1.25 times the size.
  for (const auto& [size, width] : {std::pair(12, 15), {16, 20}, {20, 25}, {100, 125}})
    EXPECT_EQ(LineOf(u"🥳", InFont(DejaVuSans(size)))->object.Width(), width);
}

TEST(InstalledEmoji, StayInsideTheirLine) {
  const auto line = LineOf(u"🟥", nullptr);
  const DRRect room = QLLineGetBoundsWithOptions(line, 0), ink = QLLineGetImageBounds(line, nullptr);
  EXPECT_NEAR(ink.origin.y, room.origin.y, 0.2);
  EXPECT_NEAR(ink.size.height, room.size.height, 0.2);
  Canvas canvas(30, 30);
  DRContextSetTextPosition(canvas.context, 0, 10);
  QLLineDraw(line, canvas.context);
  // The baseline is at 10, so these look 9 pixels above it and 5 below.
  EXPECT_EQ(canvas(7, 19) >> 24, 0xFFu);
  EXPECT_EQ(canvas(7, 5), kNothing);
}

// Their pixels hang on where they stand on the device, not on how they came there.
TEST(InstalledEmoji, StandStillWhereOtherTextIsDrawnAnotherWay) {
  const auto line = LineOf(u"  🎉", InFont(DejaVuSans(16)));
  for (const DRPoint place : {DRPoint{5.3, 10.4}, {5.6, 10.1}, {5.9, 10.8}}) {
    Canvas plain(50, 40), moved(50, 40), overridden(50, 40);
    // The scale puts the places between pixels of the device: 5.3 becomes 6.625.
    for (const Canvas* canvas : {&plain, &moved, &overridden}) DRContextScaleCTM(canvas->context, 1.25, 1.25);
    DRContextSetTextPosition(plain.context, place.x, place.y);
    QLLineDraw(line, plain.context);
    DRContextTranslateCTM(moved.context, place.x, place.y);
    QLLineDraw(line, moved.context);
    DRContextSetTextPosition(overridden.context, place.x, place.y);
    QLLineDrawWithAttributeOverrides(line, overridden.context, {});
    EXPECT_EQ(AlphaOf(moved), AlphaOf(plain));
    EXPECT_EQ(AlphaOf(overridden), AlphaOf(plain));
  }
}

TEST(InstalledEmoji, AreTextInADocumentThatHasEachImageOnce) {
  const std::string text = "a👋🏽👨‍👩‍👧🇯🇵1️⃣👋🏽👋🏽b";
  {
    // The document is finished when the context is released at the end of this block, before it is
    // read.
    const auto context = PLAdopt(DRPDFContextCreate(PathOfDocument().c_str(), 200, 40));
    DRContextSetTextPosition(context, 5, 10);
    QLLineDraw(LineOf(String(text)->view(), nullptr), context);
  }
  std::string read = TextOfDocument(PathOfDocument());
  std::erase(read, ' ');
  EXPECT_EQ(read, text);
  std::error_code error;
  const std::string file = StringOf(ReadFile(PathOfDocument(), error));
  int images = 0;
  // Counts images with a mask: there the number of an object follows, whereas a name such as
  // "/None" begins with a slash and is passed over. The waving hand is drawn three times but
  // counts once, beside the family, the flag and the keycap.
  for (size_t at = 0; (at = file.find("/SMask ", at + 1)) != file.npos;) images += file[at + 7] != '/';
  EXPECT_EQ(images, 4);
}

}  // namespace
