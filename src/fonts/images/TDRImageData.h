// The image of one glyph with its place, in points from the pen. Made for each use.
#pragma once

#include "fonts/TFont.h"
#include "platform/tracery/DRImage.h"

// Device pixels to a point, by which strikes are chosen. A document gets the finest one.
double GetContentsScale(DRContext* context);

// The font that sizes the images of providers in text of this font, which keeps it. Null when there is none.
const QLFont* EmojiFontForFont(const QLFont* font);

class TDRImageData {
 public:
  TDRImageData(const TFont& font, uint16_t glyph, const TGlyphImages& images, double contentsScale,
               DRPoint translate);
  TDRImageData(const QLFont* font, PLTypeRef provider, double contentsScale);

  const TPLRef<DRImage>& Image() const { return fImage; }  // null when there is none
  DRRect RectAt(DRPoint pen) const {
    return {{fOrigin.x + fTranslate.x + pen.x, fOrigin.y + fTranslate.y + pen.y}, fSize};
  }
  void DrawAtPoint(DRContext* context, DRPoint point) const;  // on whole device pixels

 private:
  DRPoint fTranslate;
  TPLRef<DRImage> fImage;
  DRPoint fOrigin;
  DRSize fSize;
};
