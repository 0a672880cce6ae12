// Owning pointers to cairo's objects.
#pragma once

#include <cairo.h>

#include <memory>

template <auto Destroy>
struct CairoDestroy {
  template <class T>
  void operator()(T* object) const {
    Destroy(object);
  }
};

using CairoContext = std::unique_ptr<cairo_t, CairoDestroy<cairo_destroy>>;
using CairoSurface = std::unique_ptr<cairo_surface_t, CairoDestroy<cairo_surface_destroy>>;
using CairoFontFace = std::unique_ptr<cairo_font_face_t, CairoDestroy<cairo_font_face_destroy>>;
using CairoScaledFont = std::unique_ptr<cairo_scaled_font_t, CairoDestroy<cairo_scaled_font_destroy>>;
