// One act of drawing: cairo set up from the context's state.
#pragma once

#include "platform/tracery/DRContext.h"

// A matrix that cairo would take as an error, after which it would never draw again, is not usable.
bool DRIsUsable(const DRAffineTransform& matrix);

inline cairo_matrix_t DRCairoMatrix(const DRAffineTransform& m) { return {m.a, m.b, m.c, m.d, m.tx, m.ty}; }

class DRPainting {
 public:
  // What is drawn with a shadow becomes a layer, so that it throws one shadow as a whole.
  explicit DRPainting(DRContext& context);
  ~DRPainting();
  DRPainting(const DRPainting&) = delete;
  DRPainting& operator=(const DRPainting&) = delete;

  operator cairo_t*() const { return fCairo; }  // null when nothing can be drawn
  void setColor(const DRColor& color);

 private:
  DRContext& fContext;
  cairo_t* fCairo = nullptr;
  bool fLayered = false;
};
