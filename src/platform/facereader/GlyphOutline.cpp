/*
 * Lends out a glyph's cached FreeType outline, streams its segments to a sink, or measures the box
 * around them. Every request goes through UseCachedOutline, which checks the glyph number, locks
 * the face and runs a callback on the cache entry while the lock is held. Measuring is streaming
 * too: Bounds is a sink that transforms the points and keeps the extremes, and the box without a
 * transform is stored in the entry for the next call.
 */
#include "platform/facereader/GlyphOutline.h"

#include <ft2build.h>
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/facereader/FRFont.h"
#include "platform/facereader/FreeTypeFace.h"

namespace {

// Fractions of a unit that FreeType keeps, for points halfway between two others.
constexpr int kFractionBits = 6;

// Undoes the shift that kVisitors asks for. Between x = 1 and x = 2 the midpoint arrives as 96 and
// becomes 1.5; in whole units it would be cut to 1.
DRPoint PointOf(const FT_Vector* vector) {
  constexpr double scale = 1.0 / (1 << kFractionBits);
  return {double(vector->x) * scale, double(vector->y) * scale};
}

GlyphOutlineSink& SinkOf(void* context) { return *static_cast<GlyphOutlineSink*>(context); }

// Each visitor returns 0 because FreeType stops at any other value. The last two members are the
// shift of the coordinates and an offset, which isn't used.
constexpr FT_Outline_Funcs kVisitors = {
    [](const FT_Vector* to, void* sink) { return SinkOf(sink).move(PointOf(to)), 0; },
    [](const FT_Vector* to, void* sink) { return SinkOf(sink).line(PointOf(to)), 0; },
    [](const FT_Vector* control, const FT_Vector* to, void* sink) {
      return SinkOf(sink).quad(PointOf(control), PointOf(to)), 0;
    },
    [](const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* sink) {
      return SinkOf(sink).cubic(PointOf(control1), PointOf(control2), PointOf(to)), 0;
    },
    kFractionBits,
    0};

// Grows around points, and around curves where they bulge past their ends.
class Bounds final : public GlyphOutlineSink {
 public:
  explicit Bounds(const DRAffineTransform& transform) : fTransform(transform) {}

  void move(DRPoint to) override { include(fLast = mapped(to)); }
  void line(DRPoint to) override { include(fLast = mapped(to)); }

  // A coordinate turns back only if the control point lies beyond both ends, which is when both
  // differences have the same sign. For 0, 10, 0 they are -10 and -10, so t is 0.5 and the curve
  // reaches 5, not 10. Points are mapped first, since a rotation moves the extremes.
  void quad(DRPoint control, DRPoint to) override {
    const DRPoint from = fLast, c = mapped(control), end = mapped(to);
    const auto includeExtreme = [&](double a, double b, double d) {  // where one coordinate turns back
      const double before = a - b, after = d - b;
      if (!(before * after > 0)) return;
      const double t = before / (before + after), s = 1 - t;
      include({s * s * from.x + 2 * s * t * c.x + t * t * end.x,
               s * s * from.y + 2 * s * t * c.y + t * t * end.y});
    };
    includeExtreme(from.x, c.x, end.x);
    includeExtreme(from.y, c.y, end.y);
    include(fLast = end);
  }

  void cubic(DRPoint control1, DRPoint control2, DRPoint to) override {
    const DRPoint from = fLast, c1 = mapped(control1), c2 = mapped(control2), end = mapped(to);
    // Takes the root part / whole only if it lies strictly between 0 and 1. Comparing before
    // dividing also turns away a whole of 0.
    const auto includeAt = [&](double part, double whole) {
      if (!(part * whole > 0 && std::abs(part) < std::abs(whole))) return;
      const double t = part / whole, s = 1 - t;
      const double b0 = s * s * s, b1 = 3 * s * s * t, b2 = 3 * s * t * t, b3 = t * t * t;
      include({b0 * from.x + b1 * c1.x + b2 * c2.x + b3 * end.x,
               b0 * from.y + b1 * c1.y + b2 * c2.y + b3 * end.y});
    };
    const auto includeExtremes = [&](double p0, double p1, double p2, double p3) {
      // Coefficients of a third of the derivative, at² + bt + c. Its roots are q / a and c / q;
      // giving the square root the sign of b keeps q from losing digits by cancellation. For 0,
      // 10, 10, 0 they are 0, -20 and 10: q is 20, only c / q = 0.5 counts, and the curve reaches
      // 7.5.
      const double a = p3 - 3 * p2 + 3 * p1 - p0, b = 2 * (p2 - 2 * p1 + p0), c = p1 - p0;
      const double square = b * b - 4 * a * c;
      if (square < 0) return;
      const double q = -0.5 * (b + std::copysign(std::sqrt(square), b));  // exact for flat curves too
      includeAt(q, a);
      includeAt(c, q);
    };
    includeExtremes(from.x, c1.x, c2.x, end.x);
    includeExtremes(from.y, c1.y, c2.y, end.y);
    include(fLast = end);
  }

  DRRect rect() const {
    // The edges start at opposite infinities, so they are still crossed if no point came.
    if (fRight < fLeft) return {};
    return {{fLeft, fBottom}, {fRight - fLeft, fTop - fBottom}};
  }

 private:
  DRPoint mapped(DRPoint p) const {
    const DRAffineTransform& t = fTransform;
    return {t.a * p.x + t.c * p.y + t.tx, t.b * p.x + t.d * p.y + t.ty};
  }
  void include(DRPoint point) {
    fLeft = std::min(fLeft, point.x);
    fRight = std::max(fRight, point.x);
    fBottom = std::min(fBottom, point.y);
    fTop = std::max(fTop, point.y);
  }

  static constexpr double kFar = std::numeric_limits<double>::infinity();
  const DRAffineTransform fTransform;
  DRPoint fLast;
  double fLeft = kFar, fBottom = kFar, fRight = -kFar, fTop = -kFar;
};

// When this is false, the sink may already have received some of the segments.
bool Visit(FT_Outline& outline, GlyphOutlineSink& sink) {
  return FT_Outline_Decompose(&outline, &kVisitors, &sink) == 0;
}

// Returns whether use was called. The face stays locked until then, so use may also write to the
// entry, but must not keep it.
template <class Use>
bool UseCachedOutline(const FRFont& font, unsigned glyph, const Use& use) {
  if (glyph >= font.face.glyphCount) return false;
  const auto face = font.freeType->lock();
  OutlineCache::Entry* const entry = face ? face.outlines().get(face, glyph) : nullptr;
  if (entry) use(*entry);
  return entry;
}

}  // namespace

bool UseGlyphOutline(const FRFont& font, unsigned glyph, const std::function<void(FT_Outline_&)>& use) {
  return UseCachedOutline(font, glyph, [&](OutlineCache::Entry& entry) { use(entry.outline); });
}

bool VisitGlyphOutline(const FRFont& font, unsigned glyph, GlyphOutlineSink& sink) {
  // Stays false both when there is no outline and when decomposing fails.
  bool isWhole = false;
  UseCachedOutline(font, glyph, [&](OutlineCache::Entry& entry) { isWhole = Visit(entry.outline, sink); });
  return isWhole;
}

DRRect GlyphOutlineBounds(const FRFont& font, unsigned glyph, const DRAffineTransform& transform) {
  // Measured anew each time: transforming the cached box instead would give too large a one under
  // rotation.
  Bounds bounds(transform);
  return VisitGlyphOutline(font, glyph, bounds) ? bounds.rect() : DRRect{};
}

DRRect GlyphOutlineBounds(const FRFont& font, unsigned glyph) {
  DRRect box;
  UseCachedOutline(font, glyph, [&](OutlineCache::Entry& entry) {
    // An empty box is stored as well, so a glyph without a usable outline isn't measured again.
    if (!entry.bounds) {
      Bounds bounds({});
      entry.bounds = Visit(entry.outline, bounds) ? bounds.rect() : DRRect{};
    }
    box = *entry.bounds;
  });
  return box;
}
