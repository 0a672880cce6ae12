// The bitmap strikes of a face, 'sbix' or 'CBDT', and the images that were decoded from them. Safe to use
// from several threads.
#pragma once

#include "faces/tables/CBDTStrikes.h"
#include "faces/tables/TsbixContext.h"
#include "platform/bedrock/KXCache.h"
#include "platform/tracery/DRImage.h"

class TBaseFont;

class TGlyphImages final : public PLTyped<TGlyphImages> {
 public:
  static constexpr PLType kType{"TGlyphImages"};

  static TPLRef<TGlyphImages> OfFace(const TBaseFont& face);  // kept with it; null without strikes

  bool DrawsOutlines() const { return fSbix.DrawsOutlines(); }
  // 'CBDT' has bearings and sizes for its images, where 'sbix' leaves these to the glyphs' outlines.
  bool HasBearings() const { return !fSbixTable; }
  std::optional<DRRect> BoundsOfGlyph(uint16_t glyph, double size) const;  // only with bearings

  uint16_t GlyphToShow(uint16_t glyph) const;  // another where the region forbids the glyph
  std::optional<ColorBitmap> FindColorBitmapForGlyph(uint16_t glyph, double targetSize) const;

  struct Picture final : PLTyped<Picture> {
    static constexpr PLType kType{"TGlyphImages::Picture"};
    Picture(TPLRef<DRImage> image, DRSize size) : image(std::move(image)), size(size) {}

    const TPLRef<DRImage> image;
    const DRSize size;  // in pixels of the strike, of which the image may have fewer
  };
  enum class Caching { Off, On };
  // Null when there is none. Of a large picture, the cache keeps fewer pixels for small sizes.
  TPLRef<const Picture> CopyPicture(const ColorBitmap& bitmap, double targetSize, Caching caching) const;
  void ForgetPictures() const { fCache.removeAll(); }

 private:
  TGlyphImages(const TBaseFont& face, TPLRef<PLData> sbix, TPLRef<PLData> cblc);
  TPLRef<DRImage> Decode(const ColorBitmap& bitmap) const;

  const TPLRef<PLData> fSbixTable, fCBLCTable, fCBDTTable;
  const TsbixContext fSbix;
  const CBDTStrikes fCBDT;
  const long fGlyphCount;
  const bool fIsEmojiFace;
  const uint16_t fRestrictedFlag, fHiddenGlyph;  // 0 when the face has none
  mutable KXCache fCache;
};
