// Glyphs that are images: those in a font's bitmap strikes ('sbix', 'CBDT'), and those that a provider gives
// to stand in text like emoji. A scale counts device pixels to a point; places are in points from the pen.
// Pointers to results may be null.
#pragma once

#include <quillet/QLFont.h>
#include <tracery/DRContext.h>

#include <functional>

// A provider is a QLAdaptiveImageGlyph or an object of QLImageProviderCreate.
using QLImageProviderRef = const struct QLImageProvider*;

// The first function that is set is asked, on any thread that draws or measures. It writes the place of the
// image and returns it retained, or null. The same image for the same size is scaled and embedded only once.
struct QLImageRequests {
  std::function<DRImageRef(DRSize proposedSize, double scale, DRPoint* offset, DRSize* size)>
      copyImageForProposedSize{};
  std::function<DRImageRef(double pointSize, double scale, DRPoint* offset, DRSize* size)>
      copyImageForPointSize{};
};

extern "C" {
// From the strike that fits the font's size at the scale. Null, and nothing is written, without an image.
PL_EXPORT DRImageRef QLFontCopyImageForGlyph(QLFontRef font, uint16_t glyph, DRPoint* origin, DRSize* size,
                                             double scale);
// The size of that image, or (0, 0).
PL_EXPORT DRSize QLFontGetSbixImageSizeForGlyphAndContentsScale(QLFontRef font, uint16_t glyph, double scale);
PL_EXPORT DRSize QLFontGetSbixImageSizeForGlyph(QLFontRef font, uint16_t glyph, DRContextRef context);

PL_EXPORT QLImageProviderRef QLImageProviderCreate(const QLImageRequests& requests);

// The room of an emoji in text of the font, whatever the provider.
PL_EXPORT DRRect QLFontGetTypographicBoundsForAdaptiveImageProvider(QLFontRef font, PLTypeRef provider);
// As large as a colour emoji; one em where no font for these is installed.
PL_EXPORT DRImageRef QLFontCopyImageFromAdaptiveImageProvider(QLFontRef font, PLTypeRef provider,
                                                              DRRect* rect, double scale);
PL_EXPORT void QLFontDrawImageFromAdaptiveImageProviderAtPoint(QLFontRef font, PLTypeRef provider,
                                                               DRContextRef context, DRPoint point);

// Older forms of the three. The first returns the width.
PL_EXPORT double QLFontGetTypographicBoundsForEmojiImageProvider(QLFontRef font, PLTypeRef provider,
                                                                 double* ascent, double* descent);
PL_EXPORT DRImageRef QLFontCopyImageFromEmojiImageProvider(QLFontRef font, PLTypeRef provider,
                                                           DRPoint* origin, DRSize* size, double scale);
PL_EXPORT void QLFontDrawImageFromEmojiImageProviderAtPoint(QLFontRef font, PLTypeRef provider,
                                                            DRContextRef context, DRPoint point);
}
