// Owning pointers to the objects of cairo and pixman.
#pragma once

#include <cairo.h>
#include <pixman.h>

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
using PixmanImage = std::unique_ptr<pixman_image_t, CairoDestroy<pixman_image_unref>>;
