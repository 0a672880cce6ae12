#include <quillet/QLFontImages.h>

#include "fonts/images/TDRImageData.h"

// --- Images of strikes

DRImageRef QLFontCopyImageForGlyph(QLFontRef font, uint16_t glyph, DRPoint* origin, DRSize* size,
                                   double scale) {
  const TFont* const own = FontWithFace(font);
  const TGlyphImages* const images = own ? own->GetGlyphImages() : nullptr;
  if (!images) return nullptr;
  const TDRImageData data(*own, glyph, *images, scale, own->GetGlyphTranslate());
  if (!data.Image()) return nullptr;
  if (origin) *origin = data.RectAt({}).origin;
  if (size) *size = data.RectAt({}).size;
  return TPLRef(data.Image()).detach();
}

DRSize QLFontGetSbixImageSizeForGlyphAndContentsScale(QLFontRef font, uint16_t glyph, double scale) {
  DRSize size;
  PLRelease(QLFontCopyImageForGlyph(font, glyph, nullptr, &size, scale));
  return size;
}

DRSize QLFontGetSbixImageSizeForGlyph(QLFontRef font, uint16_t glyph, DRContextRef context) {
  return context ? QLFontGetSbixImageSizeForGlyphAndContentsScale(font, glyph, GetContentsScale(context))
                 : DRSize();
}

// --- Images of providers

DRRect QLFontGetTypographicBoundsForAdaptiveImageProvider(QLFontRef font, PLTypeRef) {
  const TFont* const emoji = FontWithFace(EmojiFontForFont(font));
  if (!emoji) return {{}, {font ? font->object.GetSize() : 0, 0}};
  const uint16_t space = emoji->GetBaseFont()->GetCachedSpaceAndJoinerGlyphs().space;
  DRSize advance;
  emoji->GetUnsummedAdvancesForGlyphs(&space, &advance.width, AdvanceStride::Sizes, 1,
                                      kQLFontOrientationDefault);
  return {{0, -emoji->GetDescent()}, {advance.width, emoji->GetAscent() + emoji->GetDescent()}};
}

DRImageRef QLFontCopyImageFromAdaptiveImageProvider(QLFontRef font, PLTypeRef provider, DRRect* rect,
                                                    double scale) {
  const TDRImageData data(font, provider, scale);
  if (rect) *rect = data.RectAt({});
  return TPLRef(data.Image()).detach();
}

void QLFontDrawImageFromAdaptiveImageProviderAtPoint(QLFontRef font, PLTypeRef provider, DRContextRef context,
                                                     DRPoint point) {
  if (context) TDRImageData(font, provider, GetContentsScale(context)).DrawAtPoint(context, point);
}

double QLFontGetTypographicBoundsForEmojiImageProvider(QLFontRef font, PLTypeRef provider, double* ascent,
                                                       double* descent) {
  const auto [origin, size] = QLFontGetTypographicBoundsForAdaptiveImageProvider(font, provider);
  if (ascent) *ascent = origin.y + size.height;
  if (descent) *descent = -origin.y;
  return origin.x + size.width;
}

DRImageRef QLFontCopyImageFromEmojiImageProvider(QLFontRef font, PLTypeRef provider, DRPoint* origin,
                                                 DRSize* size, double scale) {
  DRRect rect;
  const DRImageRef image = QLFontCopyImageFromAdaptiveImageProvider(font, provider, &rect, scale);
  if (origin) *origin = rect.origin;
  if (size) *size = rect.size;
  return image;
}

void QLFontDrawImageFromEmojiImageProviderAtPoint(QLFontRef font, PLTypeRef provider, DRContextRef context,
                                                  DRPoint point) {
  QLFontDrawImageFromAdaptiveImageProviderAtPoint(font, provider, context, point);
}
