// A glyph's outline, in font units and with y up.
#pragma once

#include <tracery/DRGeometry.h>

#include <functional>

struct FRFont;

class GlyphOutlineSink {
 public:
  virtual void move(DRPoint to) = 0;
  virtual void line(DRPoint to) = 0;
  virtual void quad(DRPoint control, DRPoint to) = 0;
  virtual void cubic(DRPoint control1, DRPoint control2, DRPoint to) = 0;

 protected:
  ~GlyphOutlineSink() = default;
};

// Contours are closed: each begins with a move. False when the glyph has none or is damaged.
bool VisitGlyphOutline(const FRFont& font, unsigned glyph, GlyphOutlineSink& sink);

// The same as FreeType has it. Valid during the call only.
bool UseGlyphOutline(const FRFont& font, unsigned glyph, const std::function<void(struct FT_Outline_&)>& use);

// The smallest box around the curves themselves, after the transform; the empty one without contours.
DRRect GlyphOutlineBounds(const FRFont& font, unsigned glyph, const DRAffineTransform& transform);
// The same without one, which takes no time again.
DRRect GlyphOutlineBounds(const FRFont& font, unsigned glyph);
