#include "fonts/images/TDRImageData.h"

#include <algorithm>
#include <cmath>

#include "fonts/images/ImageProviders.h"
#include "fonts/images/TGlyphImages.h"
#include "platform/plinth/PLLog.h"
#include "platform/tracery/DRContext.h"

double GetContentsScale(DRContext* context) {
  constexpr double kForPrint = 300;
  if (DRContextGetType(context) != DRContextType::Bitmap) return kForPrint;
  const DRAffineTransform device = DRContextGetUserSpaceToDeviceSpaceTransform(context);
  return std::hypot(device.c, device.d);
}

const QLFont* EmojiFontForFont(const QLFont* font) {
  if (!font || QLFontIsKestrelColorEmoji(font)) return font;
  return font->object.copies.emoji.get([=] {
    const auto emoji = PLAdopt(QLFontCreateEmojiFontForFont(font));
    return QLFontIsKestrelColorEmoji(emoji) ? emoji : nullptr;
  });
}

TDRImageData::TDRImageData(const TFont& font, uint16_t glyph, const TGlyphImages& images,
                           double contentsScale, DRPoint translate)
    : fTranslate(translate) {
  constexpr double kLargestEmojiStrike = 160;
  const double target = std::round(font.GetEffectiveSize() * contentsScale);
  const auto bitmap = images.FindColorBitmapForGlyph(images.GlyphToShow(glyph), target);
  if (!bitmap) return;
  if (bitmap->strikeSize == kLargestEmojiStrike && target > kLargestEmojiStrike &&
      font.GetBaseFont()->IsKestrelColorEmoji() && font.GetEmojiMLUpscalingTimeout())
    PLLog(PLLogLevel::Warning, "Quillet: Emoji upscaling requested but not available");

  const double pixelsPerPoint = contentsScale * bitmap->strikeSize / target;
  if (!(pixelsPerPoint > 0)) return;
  const bool isCached = !(font.GetFlags() & kFontKeepsNoGlyphImages);
  const auto picture =
      images.CopyPicture(*bitmap, target, isCached ? TGlyphImages::Caching::On : TGlyphImages::Caching::Off);
  if (!picture) return;
  fImage = picture->image;
  fOrigin = {bitmap->origin.x / pixelsPerPoint, bitmap->origin.y / pixelsPerPoint};
  fSize = {picture->size.width / pixelsPerPoint, picture->size.height / pixelsPerPoint};
}

TDRImageData::TDRImageData(const QLFont* font, PLTypeRef provider, double contentsScale) {
  const TFont* const emoji = FontWithFace(EmojiFontForFont(font));
  const TFont* const measure = emoji ? emoji : FontWithFace(font);
  if (!measure) return;
  const double proposed = measure->GetSize() + (emoji ? EmojiEnlargement(emoji->GetSize()) : 0);
  // As large as the emoji of the font, which may be wider than one em.
  const double size =
      emoji ? std::max(proposed, emoji->GetSize() * EmojiWidthInEms(*emoji->GetBaseFont())) : proposed;
  const ProvidedImage provided = AskImageProvider(provider, size, contentsScale);
  if (!provided.image) return;
  bool isCentered = !emoji;
  if (emoji) {
    fTranslate = emoji->GetColorBitmapFontTranslate();
    fTranslate.y -= (size - proposed) / 2;
    // In a column nothing lowers it, but emoji with bearings reach below the baseline there too.
    const TGlyphImages* const images = emoji->GetGlyphImages();
    isCentered = emoji->IsVertical() && images && images->HasBearings();
  }
  if (isCentered) {
    const auto [ascent, descent] = measure->GetHorizontalAscentDescent();
    fTranslate.y = (ascent - descent - size) / 2;
  }
  fImage = provided.image;
  fOrigin = provided.offset;
  fSize = provided.size;
}

void TDRImageData::DrawAtPoint(DRContext* context, DRPoint point) const {
  if (!fImage) return;
  const DRAffineTransform device = DRContextGetUserSpaceToDeviceSpaceTransform(context);
  constexpr double kPrintedPixels = 20;  // for a point of a document
  const double ofDevice = DRContextGetType(context) == DRContextType::PDF ? kPrintedPixels : 1;
  constexpr double kTolerance = 1e-6;  // a half turn has a sine
  const bool isAligned = std::abs(device.a * device.b) + std::abs(device.c * device.d) < kTolerance;
  const auto onPixel = [=](double value, double x, double y) {
    const double pixels = std::hypot(x, y) * ofDevice;
    return isAligned && pixels > 0 ? std::round(value * pixels) / pixels : value;
  };
  const DRPoint corner = RectAt(point).origin;
  const DRPoint edge = DRTransformed({}, DRAffineTransformInvert(device));  // of a pixel
  const DRRect rect{{edge.x + onPixel(corner.x - edge.x, device.a, device.b),
                     edge.y + onPixel(corner.y - edge.y, device.c, device.d)},
                    {onPixel(fSize.width, device.a, device.b), onPixel(fSize.height, device.c, device.d)}};
  DRContextDrawImage(context, rect, fImage);
}
