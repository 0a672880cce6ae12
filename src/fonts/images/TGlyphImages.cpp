#include "fonts/images/TGlyphImages.h"

#include <algorithm>
#include <cmath>

#include "core/locale/LocaleData.h"
#include "fonts/TFont.h"
#include "fonts/images/EmojiCompression.h"
#include "platform/kindtags/Kindtags.h"
#include "platform/pixelmill/ImageCodecs.h"
#include "platform/tracery/DRContext.h"

namespace {

constexpr size_t kCachedPixels = 8 << 20;  // some 480 emoji of 136 x 128
constexpr double kReducedSize = 512;       // of large pictures, in pixels for an em

TPLRef<DRImage> CopyEmojiImage(uint32_t graphicType, TableView image) {
  switch (graphicType) {
    case Tag("png "):
      return DRImageDecode(image.bytes(), kKTTypePNG);
    case Tag("jpg "):
      return DRImageDecode(image.bytes(), kKTTypeJPEG);
    case Tag("tiff"):
      return DRImageDecode(image.bytes(), kKTTypeTIFF);
    case Tag("emjc"):
      return DecodeCompressedEmoji(image.bytes());
  }
  return nullptr;
}

TPLRef<DRImage> CreateHorizontallyFlippedCopyOfImage(const DRImage& image) {
  const auto context = PLAdopt(DRBitmapContextCreate(image.width(), image.height()));
  const DRSize size{double(image.width()), double(image.height())};
  DRContextConcatCTM(context, {-1, 0, 0, 1, size.width, 0});
  DRContextDrawImage(context, {{}, size}, &image);
  return PLAdopt(DRBitmapContextCreateImage(context));
}

struct ImagesOfFace final : FaceCache {
  TPublished<TPLRef<TGlyphImages>> images;
};

}  // namespace

TPLRef<TGlyphImages> TGlyphImages::OfFace(const TBaseFont& face) {
  auto sbix = face.CopyTable(Tag("sbix"));
  auto cblc = sbix ? nullptr : face.CopyTable(Tag("CBLC"));
  if (!sbix && !cblc) return nullptr;
  return PLShare(face.Cache<ImagesOfFace>(FaceCache::kGlyphImages).images.get([&] {
    return PLAdopt(new TGlyphImages(face, std::move(sbix), std::move(cblc)));
  }));
}

TGlyphImages::TGlyphImages(const TBaseFont& face, TPLRef<PLData> sbix, TPLRef<PLData> cblc)
    : fSbixTable(std::move(sbix)),
      fCBLCTable(std::move(cblc)),
      fCBDTTable(fCBLCTable ? face.CopyTable(Tag("CBDT")) : nullptr),
      fSbix(fSbixTable.get()),
      fCBDT(fCBLCTable.get(), fCBDTTable.get()),
      fGlyphCount(face.GetGlyphCount()),
      fIsEmojiFace(face.IsKestrelColorEmoji()),
      fRestrictedFlag(DRFontGetGlyphWithGlyphName(face.CopyGraphicsFont(), PLSTR("u1F1F9_u1F1FC"))),
      fHiddenGlyph(DRFontGetGlyphWithGlyphName(face.CopyGraphicsFont(), PLSTR("hiddenglyph"))),
      fCache("kestrelhq.Quillet.GlyphImages", kCachedPixels) {}

uint16_t TGlyphImages::GlyphToShow(uint16_t glyph) const {
  const bool isRestricted = glyph != 0 && glyph == fRestrictedFlag;
  return isRestricted && (IsGB18030ComplianceRequired() || CurrentLocaleIsChina()) ? fHiddenGlyph : glyph;
}

std::optional<ColorBitmap> TGlyphImages::FindColorBitmapForGlyph(uint16_t glyph, double targetSize) const {
  if (glyph >= fGlyphCount) return {};
  return fSbixTable ? fSbix.Find(glyph, targetSize) : fCBDT.Find(glyph, targetSize);
}

std::optional<DRRect> TGlyphImages::BoundsOfGlyph(uint16_t glyph, double size) const {
  const auto bitmap = fCBDT.Find(glyph, size);
  if (!bitmap) return {};
  const double scale = size / bitmap->strikeSize;
  return DRRectApplyAffineTransform({bitmap->origin, bitmap->size}, {scale, 0, 0, scale, 0, 0});
}

TPLRef<DRImage> TGlyphImages::Decode(const ColorBitmap& bitmap) const {
  if ((fSbixTable && !fSbix.AllowsImages()) || (bitmap.graphicType == Tag("emjc") && !fIsEmojiFace))
    return nullptr;
  const auto image = CopyEmojiImage(bitmap.graphicType, bitmap.image);
  return image && bitmap.isFlipped ? CreateHorizontallyFlippedCopyOfImage(*image) : image;
}

// A record that yielded nothing is tried again: memory may have been short.
TPLRef<const TGlyphImages::Picture> TGlyphImages::CopyPicture(const ColorBitmap& bitmap, double targetSize,
                                                              Caching caching) const {
  // Twice what the size asks for, since a matrix may enlarge them further.
  const bool isReduced =
      caching == Caching::On && bitmap.strikeSize > kReducedSize && 2 * targetSize <= kReducedSize;
  const int64_t whole = bitmap.isFlipped ? ~bitmap.offset : bitmap.offset;
  const PLNumber key(PLNumber::Kind::Int64, whole | int64_t(isReduced) << 32);
  if (const auto known = caching == Caching::On ? fCache.value(&key) : nullptr)
    return PLShare(PLCast<Picture>(known));
  auto image = Decode(bitmap);
  if (!image) return nullptr;
  const DRSize size{double(image->width()), double(image->height())};
  if (isReduced) {
    const auto pixels = [&](double side) {
      return PLIndex(std::max(std::round(side * kReducedSize / bitmap.strikeSize), 1.0));
    };
    image = image->reduced(pixels(size.width), pixels(size.height));
  }
  const auto picture = PLMake<Picture>(image, size);
  if (image && caching == Caching::On) {
    const size_t cost = size_t(image->width() * image->height());
    fCache.set(PLNumber::Make(whole | int64_t(isReduced) << 32), picture, cost);
  }
  return picture;
}

// --- The images of a font

const TGlyphImages* TFont::GetGlyphImages() const {
  return fGlyphImages.get([this] { return TGlyphImages::OfFace(*fBaseFont); });
}

bool TFont::HasColorBitmapForGlyph(uint16_t glyph) const {
  const TGlyphImages* const images = GetGlyphImages();
  return images && images->FindColorBitmapForGlyph(glyph, std::round(GetEffectiveSize()));
}

// The translation lowers emoji that stand on the baseline. Those with bearings reach down to the descent as
// they are: lowered once more they would hang into the next line.
DRPoint TFont::GetGlyphTranslate() const {
  const DRPoint translate = GetColorBitmapFontTranslate();
  const TGlyphImages* const images = GetGlyphImages();
  return images && images->HasBearings() ? DRPoint() : translate;
}

std::optional<double> TFont::GetEmojiMLUpscalingTimeout() const {
  return PLDoubleOf(fExtras ? fExtras->value(kQLFontEmojiMLUpscalingTimeoutAttribute) : nullptr);
}
