/*
 * Builds small two-coloured bitmaps, packs them as strikes into an emoji image asset, encodes the
 * asset and makes adaptive image glyphs of the data, then checks what comes back out. The helpers
 * form a chain in that order. As a rule, glyphs with the same content identifier share one storage
 * while one of them lives, and the helpers use the same identifier unless told otherwise. So a
 * test that wants its data read afresh has to let go of earlier glyphs first. The last test reads
 * EXIF and XMP blocks directly, without a glyph.
 */
#include <gtest/gtest.h>
#include <quillet/Quillet.h>

#include <thread>

#include "platform/kindtags/Kindtags.h"
#include "platform/pixelmill/DRImageDestination.h"
#include "platform/pixelmill/ImageCodecs.h"
#include "platform/pixelmill/ImageMetadata.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLPreferences.h"
#include "support/Bytes.h"
#include "support/Images.h"
#include "support/Objects.h"

namespace {

// The left half is opaque red and the right half blue at an alpha of 0x80, so one pixel from each
// side shows whether colour and transparency survived.
TPLRef<QLEmojiImageStrike> StrikeOf(PLIndex width, PLIndex height, DRSize inset = {},
                                    const PLDictionary* provenance = nullptr) {
  return PLAdopt(QLEmojiImageStrikeCreate(Halves(width, height, kRed, 0x800000FF), inset, provenance));
}

TPLRef<QLEmojiImageAsset> AssetOf(std::initializer_list<PLTypeRef> strikes, const char* identifier = "ball") {
  return PLAdopt(QLEmojiImageAssetCreate(String(identifier), String("Ein Bäll"), PLArray::Make(strikes)));
}

TPLRef<PLData> ContentOf(std::initializer_list<PLTypeRef> strikes, const char* identifier = "ball") {
  return PLAdopt(QLEmojiImageAssetCopyImageData(AssetOf(strikes, identifier)));
}

TPLRef<QLAdaptiveImageGlyph> GlyphOf(const PLData* content) {
  return PLAdopt(QLAdaptiveImageGlyphCreateWithImageContent(content));
}

// Borrowed from the array and not retained, so the array has to stay in a variable while the
// strike is in use.
QLEmojiImageStrikeRef StrikeAt(const PLArray* strikes, PLIndex index) {
  return static_cast<QLEmojiImageStrikeRef>(const_cast<void*>(strikes->at(index)));
}

TEST(EmojiImageAsset, KeepsPixelsAndMetadataOfItsStrikes) {
  const auto whole = PLDictionary::Make({{kDRImagePropertyIPTCCredit, String("A & \"B\" <é>")},
                                         {kDRImagePropertyIPTCExtDigitalSourceType, String("drawn")}});
  // Has a credit but no digital source type. Such a provenance is not kept: the first strike reads
  // back with an empty dictionary.
  const auto half = PLDictionary::Make({{kDRImagePropertyIPTCCredit, String("A")}});
  const auto properties = PLDictionary::Make({{kDRImagePropertyIPTCDictionary, whole}});
  const auto glyph = GlyphOf(ContentOf(
      {StrikeOf(40, 40, {1.5, -3}, half),
       PLAdopt(QLEmojiImageStrikeCreateWithImageProperties(Halves(6, 5, kGreen, kGreen), properties))}));
  ASSERT_TRUE(glyph);
  EXPECT_EQ(Text(QLAdaptiveImageGlyphGetContentIdentifier(glyph)), "ball");
  EXPECT_EQ(Text(QLAdaptiveImageGlyphGetContentDescription(glyph)), "Ein Bäll");
  const auto strikes = PLAdopt(QLAdaptiveImageGlyphCopyStrikes(glyph));
  ASSERT_EQ(strikes->count(), 2);
  const auto first = StrikeAt(strikes, 0), second = StrikeAt(strikes, 1);
  EXPECT_PRED2(IsNear, PixelOf(QLEmojiImageStrikeGetImage(first), 5, 5), (std::vector{255, 0, 0, 255}));
  EXPECT_PRED2(IsNear, PixelOf(QLEmojiImageStrikeGetImage(first), 35, 5), (std::vector{0, 0, 255, 128}));
  EXPECT_EQ(QLEmojiImageStrikeGetAlignmentInset(first), (DRSize{1.5, -3}));
  EXPECT_EQ(PLAdopt(QLEmojiImageStrikeCopyProvenance(first))->count(), 0);
  EXPECT_EQ(DRImageGetHeight(QLEmojiImageStrikeGetImage(second)), 5);
  EXPECT_TRUE(PLEqual(PLAdopt(QLEmojiImageStrikeCopyProvenance(second)), whole));
}

TEST(EmojiImageAsset, IsEncodedOnceAndAgainAfterAFailure) {
  // A string in place of a strike makes the encoding fail. The failure is not remembered: with a
  // proper strike set, the same asset gives data.
  const auto asset = AssetOf({String("no strike")}, "../a");
  EXPECT_FALSE(PLAdopt(QLEmojiImageAssetCopyImageData(asset)));
  QLEmojiImageAssetSetStrikes(asset, PLArray::Make({StrikeOf(16, 16)}));
  const auto data = PLAdopt(QLEmojiImageAssetCopyImageData(asset));
  ASSERT_TRUE(data);
  // A new identifier does not discard data that is already encoded. Even a copy of the asset
  // returns the very same object, which is why the pointers are compared.
  QLEmojiImageAssetSetContentIdentifier(asset, String("../b"));
  EXPECT_EQ(PLAdopt(QLEmojiImageAssetCopyImageData(PLAdopt(QLEmojiImageAssetCreateCopy(asset)))).get(),
            data.get());
  QLEmojiImageAssetSetHEICData(asset, nullptr);
  EXPECT_EQ(
      Text(QLAdaptiveImageGlyphGetContentIdentifier(GlyphOf(PLAdopt(QLEmojiImageAssetCopyImageData(asset))))),
      "../b");
  EXPECT_EQ(Text(PLAdopt(QLEmojiImageAssetCopyPreferredFilenameForData(asset))), ".._b.heic");

  std::string log;
  PLLogSetSink([&](PLLogLevel, const std::string& message) { log += message + ";"; });
  // The second asset is made only because the first is null, so both messages appear, in this
  // order. The sink is taken away right after, since it refers to a local string.
  EXPECT_FALSE(AssetOf({StrikeOf(2, 2)}, "") || AssetOf({}));
  PLLogSetSink({});
  EXPECT_EQ(log, "Invalid identifier ;Empty images;");
}

TEST(AdaptiveImageGlyph, ChoosesTheLowestImageThatIsEnough) {
  const auto glyph = GlyphOf(ContentOf({StrikeOf(96, 96), StrikeOf(40, 40, {4, 6}),
                                        StrikeOf(80, 160, {16, 0}), StrikeOf(64, 64), StrikeOf(128, 64)}));
  // At 20 points a scale of 2 asks for 40 pixels of height and 3 for 60, which 64 covers. A scale
  // of 3.21 asks for 64.2, so 96 is taken. Nothing has the 200 of the last case, so the tallest
  // serves: 160 pixels on 20 points are 8 to the point, which makes it 10 points wide. In the
  // first case 2 pixels make a point, so the inset of 4 and 6 moves the image by 2 and -3.
  const struct {
    double scale;
    PLIndex width;
    DRRect place;
  } cases[] = {{2, 40, {{2, -3}, {20, 20}}},
               {3, 64, {{0, 0}, {20, 20}}},
               {3.21, 96, {{0, 0}, {20, 20}}},
               {10, 80, {{6, 0}, {10, 20}}}};
  for (const auto& [scale, width, place] : cases) {
    DRRect rect;
    EXPECT_EQ(DRImageGetWidth(PLAdopt(
                  QLAdaptiveImageGlyphCopyImageForPointSize(glyph, 20, scale, &rect.origin, &rect.size))),
              width);
    EXPECT_EQ(rect, place) << scale;
  }
  const auto emoji = PLAdopt(QLFontCreateWithName(_QLGetEmojiFontName(false), 12, nullptr));
  EXPECT_DOUBLE_EQ(_QLAdaptiveImageGlyphGetImageSizeForAttributes(glyph, nullptr).height,
                   QLFontGetAscent(emoji) + QLFontGetDescent(emoji));
}

TEST(AdaptiveImageGlyph, SharesContentByIdentifierWhileItLives) {
  const auto content = ContentOf({StrikeOf(16, 16)}), other = ContentOf({StrikeOf(32, 32)});
  const auto known = [] { return PLAdopt(QLAdaptiveImageGlyphCreateWithContentIdentifier(String("ball"))); };
  auto glyph = GlyphOf(content);
  // The identifiers are equal, so the new glyph takes the content of the living one and not the
  // data it was given.
  EXPECT_EQ(QLAdaptiveImageGlyphGetImageContent(GlyphOf(other)), content.get());
  int attachments = 0;
  for (const auto& each : {glyph, known()})
    _QLAdaptiveImageGlyphGetNominalTextAttachment(each,
                                                  [&] { return PLNumber::Make(++attachments).detach(); });
  EXPECT_EQ(attachments, 1);
  QLAdaptiveImageGlyphSetPrefersTextAttachment(false);
  EXPECT_TRUE(known());
  // Turning the preference on makes the lookup by identifier fail, although the glyph still lives
  // and keeps its content.
  QLAdaptiveImageGlyphSetPrefersTextAttachment(true);
  EXPECT_FALSE(known());
  EXPECT_EQ(QLAdaptiveImageGlyphGetImageContent(PLAdopt(QLAdaptiveImageGlyphCreateCopy(glyph))),
            content.get());
  // The new glyph is made before the assignment releases the old one. When the old storage goes,
  // it must not remove the entry, which by then belongs to another storage of the same identifier.
  glyph = GlyphOf(other);
  EXPECT_TRUE(known()) << "the storage that was flushed takes no other with it";
  glyph = nullptr;
  EXPECT_FALSE(known());

  // Glyphs of one identifier are made, decoded and dropped on four threads at once. The threads
  // are declared after the content and join when they are destroyed, hence before it goes.
  std::jthread threads[4];
  for (auto& thread : threads) {
    thread = std::jthread([&] {
      for (int i = 0; i < 20; ++i)
        EXPECT_TRUE(
            PLAdopt(QLAdaptiveImageGlyphCopyImageForPointSize(GlyphOf(content), 9, 1, nullptr, nullptr)));
    });
  }
}

TEST(AdaptiveImageGlyph, ReadsItsSwitchesFromTheSettings) {
  PLPreferencesSetValue(PLSTR("_KXAdaptiveImageGlyphPrefersEmojiImageTextAttachment"), kPLBooleanTrue);
  PLPreferencesSetValue(PLSTR("_KXAdaptiveImageGlyphDisableUnarchivingFromDocumentFormats"), kPLBooleanTrue);
  EXPECT_TRUE(QLAdaptiveImageGlyphPrefersEmojiImageTextAttachment());
  EXPECT_TRUE(_QLAdaptiveImageGlyphReadsFromDocumentFormats())
      << "disabling counts only beside the key that allows";
}

TEST(AdaptiveImageGlyph, GoesIntoArchivesAndFiles) {
  const auto content =
      ContentOf({StrikeOf(40, 40), StrikeOf(96, 96), StrikeOf(64, 64), StrikeOf(48, 96)}, "a/b");
  // The glyph made here is gone at the end of the statement, so the content has to come from the
  // archive and not from a living glyph.
  const auto archive = PLAdopt(QLAdaptiveImageGlyphCreateArchive(GlyphOf(content)));
  auto glyph = PLAdopt(QLAdaptiveImageGlyphCreateWithArchive(archive));
  EXPECT_TRUE(PLEqual(QLAdaptiveImageGlyphGetImageContent(glyph), content));

  const auto fallback = PLAdopt(_QLAdaptiveImageGlyphCreateFallbackFileWrapper(glyph));
  EXPECT_EQ(Text(KXFileWrapperGetPreferredFilename(fallback)), "Attachment.png");
  EXPECT_EQ(DRImageGetWidth(DRImageDecode(KXFileWrapperGetContents(fallback)->bytes(), kKTTypePNG)), 48);
  EXPECT_TRUE(PLEqual(
      KXFileWrapperGetContents(PLAdopt(_QLAdaptiveImageGlyphCreateConfiguredFileWrapper(glyph, nullptr))),
      content));
  // With a dictionary instead of null, even an empty one, the strikes are stored in another order:
  // the one of 64 pixels moves to the front and the others follow as they were.
  const auto document =
      PLAdopt(_QLAdaptiveImageGlyphCreateConfiguredFileWrapper(glyph, PLMake<PLDictionary>()));
  EXPECT_EQ(Text(KXFileWrapperGetPreferredFilename(document)), "AdaptiveImageGlyph-a_b.heic");
  // Otherwise the glyph from the file would share the living content, and the order in the file
  // would go unseen.
  glyph = nullptr;
  const auto strikes =
      PLAdopt(QLAdaptiveImageGlyphCopyStrikes(PLAdopt(QLAdaptiveImageGlyphCreateWithFileWrapper(document))));
  std::vector<PLIndex> widths;
  for (PLIndex i = 0; i < strikes->count(); ++i)
    widths.push_back(DRImageGetWidth(QLEmojiImageStrikeGetImage(StrikeAt(strikes, i))));
  EXPECT_EQ(widths, (std::vector<PLIndex>{64, 40, 96, 48}));
  EXPECT_FALSE(
      QLAdaptiveImageGlyphCreateWithFileWrapper(PLAdopt(KXFileWrapperCreate(String("a.png"), content))));
}

TEST(AdaptiveImageGlyph, IsAValueToo) {
  const auto content = ContentOf({StrikeOf(16, 16)});
  const auto value = AdaptiveImageGlyph::From(content.get());
  ASSERT_TRUE(value);
  const auto container = PLMake<PLMutableDictionary>(value->encode().get());
  // Equal bytes at another address, so equality and hash have to come from the bytes and not from
  // the pointer.
  container->set(String("imageContent"), PLData::Copy(content->bytes()));
  const auto same = AdaptiveImageGlyph::Decode(container);
  ASSERT_EQ(same, value);
  EXPECT_EQ(same->hash(), value->hash());
  EXPECT_EQ(AdaptiveImageGlyph::From(same->object().get()), value);
  container->set(String("contentDescription"), String("another"));
  EXPECT_NE(AdaptiveImageGlyph::Decode(container), value);
  container->set(String("contentIdentifier"), content);
  const char* failedKey = "";
  EXPECT_FALSE(AdaptiveImageGlyph::Decode(container, &failedKey));
  EXPECT_STREQ(failedKey, "contentIdentifier");
}

TEST(AdaptiveImageGlyph, IsNotMadeOfDamagedContent) {
  // A proper image that carries no identifier. Its encoding is asserted first, so that a null
  // glyph cannot come from null data.
  DRImageDestination nameless(nullptr);
  nameless.add(Halves(16, 16, kRed, kRed), *PLMake<PLDictionary>());
  const auto withoutName = nameless.finalize();
  ASSERT_TRUE(withoutName);
  EXPECT_FALSE(GlyphOf(withoutName));

  const auto content = ContentOf({StrikeOf(16, 16)});
  // The results are released unseen; what counts is that reading returns. No glyph is held
  // meanwhile, so a copy is read and not found by its identifier.
  ForEachDamagedCopy(StringOf(content->bytes()), 300, [](const std::string& file) {
    PLRelease(QLAdaptiveImageGlyphCopyStrikes(GlyphOf(PLData::Copy(SpanOf(file)))));
  });
  const auto archive = PLAdopt(QLAdaptiveImageGlyphCreateArchive(GlyphOf(content)));
  ForEachDamagedCopy(StringOf(archive->bytes()), 300, [](const std::string& file) {
    PLRelease(QLAdaptiveImageGlyphCreateWithArchive(PLData::Copy(SpanOf(file))));
  });
}

TEST(ImageMetadata, IsReadAsOtherProgramsWriteIt) {
  PLMutableDictionary properties;
  // Little-endian, with a name inside its field and an unsigned position of 5 / 2.
  const std::string exif = FromHex(
      "49492a00080000000200"
      "0d0102000300000069640000"
      "1e0105000100000026000000"
      "00000000"
      "0500000002000000");
  ReadExifBlock(SpanOf(exif), properties);
  const auto* tiff = properties.value<PLDictionary>(kDRImagePropertyTIFFDictionary);
  EXPECT_EQ(Text(tiff->value(kDRImagePropertyTIFFDocumentName)), "id");
  EXPECT_EQ(PLDoubleOf(tiff->value(kDRImagePropertyTIFFXPosition)), 2.5);
  const std::string xmp =
      "<a "
      "xmlns:i='http://iptc.org/std/Iptc4xmpExt/2008-02-29/'><i:DigitalSourceType>scan</"
      "i:DigitalSourceType></a>";
  // The prefix is not the customary one, so the element has to be recognised by its namespace.
  // Both readers add to the same dictionary, each under a key of its own.
  ReadXMPPacket(SpanOf(xmp), properties);
  EXPECT_EQ(Text(properties.value<PLDictionary>(kDRImagePropertyIPTCDictionary)
                     ->value(kDRImagePropertyIPTCExtDigitalSourceType)),
            "scan");
}

}  // namespace
