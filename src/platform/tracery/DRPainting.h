// One drawing operation: cairo set up from the context's state.
#pragma once

#include <cmath>

#include "platform/tracery/DRContext.h"

// A matrix that cairo would take as an error, after which it would never draw again, is not usable.
bool DRIsUsable(const DRAffineTransform& matrix);

inline cairo_matrix_t DRCairoMatrix(const DRAffineTransform& m) { return {m.a, m.b, m.c, m.d, m.tx, m.ty}; }

// Cairo's coordinates end at 2^23 pixels, and it computes with their differences.
constexpr DRFloat kFarthestPixel = 1 << 22;

inline DRFloat DRScaleOf(const DRAffineTransform& m) { return std::sqrt(std::abs(m.a * m.d - m.b * m.c)); }

// A path with a coordinate that is no number becomes an empty one.
void DRSetCairoPath(cairo_t* cr, const DRPath& path, const DRAffineTransform& toPixels);

class DRPainting {
 public:
  // What is drawn with a shadow becomes a layer, so that it throws one shadow as a whole.
  explicit DRPainting(DRContext& context);
  ~DRPainting();
  DRPainting(const DRPainting&) = delete;
  DRPainting& operator=(const DRPainting&) = delete;

  operator cairo_t*() const {
    return fAccess ? static_cast<cairo_t*>(*fAccess) : nullptr;
  }  // null: nothing can be drawn
  const DRContext::Access* operator->() const { return &*fAccess; }
  void setColor(const DRColor& color) const;
  void mask(const CoverageBuffer& coverage, const DRColor& color) const;

 private:
  DRContext& fContext;
  std::optional<DRContext::Access> fAccess;
  bool fLayered = false;
};
