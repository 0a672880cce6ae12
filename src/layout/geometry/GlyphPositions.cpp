// The glyph positions of a line. They are computed when they are first asked for, and kept.
#include <algorithm>

#include "platform/tracery/DRPath.h"
#include "text/TLine.h"

void TLine::CachePositions() const {
  const auto hasPositions = [](const QLRun* run) { return run->run().positions.isPublished(); };
  if (std::all_of(fRuns.begin(), fRuns.end(), hasPositions)) return;
  double x = -GetLeftHangingWidth(), y = 0;
  for (const QLRun* run : fRuns) run->run().CacheGlyphPositions(x, y);
}

namespace {

// Drawing applies the text matrix to glyph positions, so these go through its inverse beforehand.
class TextSpace {
 public:
  explicit TextSpace(const TRun& run)
      : fRun(run),
        fMatrix(run.attributes.textMatrix.value_or(DRAffineTransformIdentity)),
        fInverse(DRAffineTransformInvert(fMatrix)) {
    fInverse.ty = -fInverse.ty;
  }

  // Glyphs of vertical fonts are offset from the pen, by their vertical origin.
  void GetTranslations(PLIndex first, PLIndex count, DRSize* translations) const {
    const TStorageRange& glyphs = fRun.storageRange;
    const uint16_t* const ids = glyphs.Storage()->_glyphs + glyphs.Start() + first;
    const TFont& font = fRun.Font();
    if (!font.IsVertical() || !font.GetUnscaledVerticalTranslationsForGlyphs(ids, translations, count)) {
      std::fill_n(translations, count, DRSize());
      return;
    }
    for (PLIndex i = 0; i < count; ++i)
      translations[i] = DRSizeApplyAffineTransform(translations[i], fMatrix);
  }
  DRPoint ToText(DRPoint point) const { return DRTransformed(point, fInverse); }

 private:
  const TRun& fRun;
  DRAffineTransform fMatrix;
  DRAffineTransform fInverse;
};

void TransformPositions(const TRun& run, std::vector<DRPoint>& points) {
  constexpr PLIndex kChunk = 64;
  const TextSpace space(run);
  DRSize translations[kChunk];
  for (PLIndex first = 0; first < PLIndex(points.size()); first += kChunk) {
    const PLIndex count = std::min(kChunk, PLIndex(points.size()) - first);
    space.GetTranslations(first, count, translations);
    for (PLIndex i = 0; i < count; ++i) {
      DRPoint& point = points[size_t(first + i)];
      point = space.ToText({point.x + translations[i].width, point.y + translations[i].height});
    }
  }
}

}  // namespace

void TRun::CacheGlyphPositions(double& x, double& y) const {
  auto made = std::make_unique<Positions>();
  made->offset = {x, y};
  if (line) made->text = line->SharedStream();
  made->points.resize(size_t(GlyphCount()));
  const double baseline = attributes.BaselineOffset();
  DRPoint pen{x + InitialAdvance().width, y + InitialAdvance().height + baseline};
  for (PLIndex i = 0; i < GlyphCount(); ++i) {
    const DRPoint origin = storageRange.OriginAt(i);
    const DRSize advance = storageRange.AdvanceAt(i);
    made->points[size_t(i)] = {pen.x + origin.x, pen.y + origin.y};
    pen = {pen.x + advance.width, pen.y + advance.height};
  }
  if (attributes.verticalForms || attributes.textMatrix) TransformPositions(*this, made->points);
  positions.publish(std::move(made));
  x = pen.x;
  y = pen.y - baseline;
}
