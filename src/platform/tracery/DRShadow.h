// The shadow under a drawing.
#pragma once

#include "platform/tracery/Cairo.h"
#include "platform/tracery/DRColor.h"

// Offset and blur are in device pixels, y up, whatever the matrix.
struct DRShadow {
  DRSize offset;
  DRFloat blur = 0;
  TPLRef<DRColor> color;  // null: no shadow

  DRFloat reach() const;  // how far from a drawing there can be shadow
};

// Paints the shadow of a recorded drawing. `finest` is the most pixels of the shadow for one of the target.
void DRDrawShadow(cairo_t* target, cairo_surface_t* recording, const cairo_rectangle_t& ink,
                  const DRShadow& shadow, DRFloat alpha, int finest);
