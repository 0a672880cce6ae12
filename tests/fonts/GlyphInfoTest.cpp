/*
 * Checks the objects that stand for a chosen glyph in place of some text. They are made from a
 * glyph, a glyph's name or a character identifier (CID) in a collection, and are then asked for
 * the glyph to use with a given font and text. The answer is empty unless the text is the same and
 * the font fits.
 */
#include <gmock/gmock.h>

#include "fonts/QLGlyphInfo.h"
#include "support/Objects.h"

namespace {

using testing::Optional;

// Each call makes a new face, descriptor and font, so two calls with the same file give fonts that
// are equal but not identical.
TPLRef<QLFont> Font(const std::string& file, double size = 12) {
  const auto face = PLMake<TBaseFont>(URL("file://" TEST_FONTS "/" + file), nullptr, nullptr);
  const auto descriptor = TPLBase_NEW<QLFontDescriptor>(face.get());
  return TPLBase_NEW<QLFont>(descriptor.get(), size, nullptr, nullptr);
}

// The text is the same "x" for each CID, so lookups must pass "x" too. The result is null where
// the info is refused.
TPLRef<QLGlyphInfo> WithCID(uint16_t cid, QLCharacterCollection collection) {
  return PLAdopt(QLGlyphInfoCreateWithCharacterIdentifier(cid, collection, PLSTR("x")));
}

// Takes an object of whatever type, because the lookup itself must cope with one that is no glyph
// info.
std::optional<uint16_t> Glyph(PLTypeRef info, const QLFont* font, const PLString* text) {
  return TGlyphInfo(info).GetGlyphForFont(font->object, text);
}

TEST(GlyphInfo, GivesTheGlyphForExactlyItsTextInItsFont) {
  const auto font = Font("Plain.ttf");
  const uint16_t kB = 3;
  const auto byGlyph = PLAdopt(QLGlyphInfoCreateWithGlyph(kB, font, PLSTR("ss")));
  const auto byName = PLAdopt(QLGlyphInfoCreateWithGlyphName(PLSTR("B"), font, PLSTR("ss")));
  for (const QLGlyphInfo* info : {byGlyph.get(), byName.get()}) {
    ASSERT_TRUE(info);
    EXPECT_THAT(Glyph(info, font, PLSTR("ss")), Optional(kB));
    EXPECT_THAT(Glyph(info, Font("Plain.ttf"), PLSTR("ss")), Optional(kB)) << "an equal font";
    // The text must match as a whole: a part of "ss" is not enough.
    EXPECT_EQ(Glyph(info, font, PLSTR("s")), std::nullopt);
    EXPECT_EQ(Glyph(info, Font("Upright.otf"), PLSTR("ss")), std::nullopt);
    EXPECT_EQ(_QLGlyphInfoGetFont(info), font);
    EXPECT_EQ(Text(_QLGlyphInfoGetBaseString(info)), "ss");
  }
  EXPECT_EQ(QLGlyphInfoGetGlyph(byGlyph), kB);
  // An info made from a name reports glyph 0 here, although the lookup above finds glyph 3 through
  // the name.
  EXPECT_EQ(QLGlyphInfoGetGlyph(byName), 0);
  EXPECT_EQ(Text(QLGlyphInfoGetGlyphName(byName)), "B");
  // Both lead to the same glyph for the same text, yet they differ, as one holds a glyph and the
  // other a name.
  EXPECT_FALSE(PLEqual(byGlyph, byName));
  EXPECT_TRUE(PLEqual(byName, PLAdopt(QLGlyphInfoCreateWithGlyphName(PLSTR("B"), font, PLSTR("ss")))));
  EXPECT_EQ(Glyph(PLSTR("no glyph info"), font, PLSTR("ss")), std::nullopt);
}

TEST(GlyphInfo, FindsCIDsInFontsOfTheirCollection) {
  const auto japanese = Font("Identified.otf"), plain = Font("Plain.ttf");
  const auto letter = WithCID(34, QLCharacterCollection::Japan1);
  // CID 34 is glyph 2 in this font, so the number goes through the font's own character set and is
  // not taken as a glyph.
  EXPECT_THAT(Glyph(letter, japanese, PLSTR("x")), Optional(2));
  EXPECT_EQ(Glyph(letter, plain, PLSTR("x")), std::nullopt);
  EXPECT_EQ(Glyph(WithCID(33, QLCharacterCollection::Japan1), japanese, PLSTR("x")), std::nullopt);
  EXPECT_EQ(Glyph(WithCID(34, QLCharacterCollection::Korea1), japanese, PLSTR("x")), std::nullopt);
  // With the identity mapping the CID is the glyph itself, and the font needs no collection. The
  // font has glyphs 0 to 5, so 6 finds nothing.
  EXPECT_THAT(Glyph(WithCID(2, QLCharacterCollection::IdentityMapping), plain, PLSTR("x")), Optional(2));
  EXPECT_EQ(Glyph(WithCID(6, QLCharacterCollection::IdentityMapping), plain, PLSTR("x")), std::nullopt);
  EXPECT_EQ(QLGlyphInfoGetCharacterIdentifier(letter), 34);
  EXPECT_EQ(QLGlyphInfoGetCharacterCollection(letter), QLCharacterCollection::Japan1);
}

TEST(GlyphInfo, IsNotMadeForWhatCannotBe) {
  const auto font = Font("Plain.ttf");
  EXPECT_EQ(QLGlyphInfoCreateWithGlyph(6, font, PLSTR("x")), nullptr);
  EXPECT_EQ(QLGlyphInfoCreateWithGlyph(1, nullptr, PLSTR("x")), nullptr);
  EXPECT_EQ(QLGlyphInfoCreateWithGlyph(1, font, nullptr), nullptr);
  EXPECT_EQ(QLGlyphInfoCreateWithGlyphName(PLSTR("missing"), font, PLSTR("x")), nullptr);
  EXPECT_EQ(QLGlyphInfoCreateWithGlyphName(nullptr, font, PLSTR("x")), nullptr);
  // 65535 is also the answer for a null info, at the end of this test, so it cannot serve as a
  // CID. The next lower number is accepted, since no font is involved until the lookup.
  EXPECT_EQ(WithCID(65535, QLCharacterCollection::Japan1), nullptr);
  EXPECT_EQ(WithCID(1, QLCharacterCollection(6)), nullptr);
  EXPECT_NE(WithCID(65534, QLCharacterCollection::IdentityMapping), nullptr);
  EXPECT_EQ(QLGlyphInfoCreateWithCharacterIdentifier(1, QLCharacterCollection::Japan1, nullptr), nullptr);
  EXPECT_EQ(QLGlyphInfoGetCharacterIdentifier(nullptr), 65535);
}

}  // namespace
