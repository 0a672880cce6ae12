// The stages that glyphs go through when they are drawn. Each takes what it can draw and leaves the rest.
#pragma once

#include "fonts/drawing/GlyphDrawing.h"

// Glyphs that are still to be drawn.
struct GlyphSpan {
  const uint16_t* glyphs;
  const DRPoint* positions;   // in text space
  const PLIndex* characters;  // null when nobody asks for them
  PLIndex count;

  GlyphSpan part(PLRange range) const {
    const PLIndex first = range.location;
    return {glyphs + first, positions + first, characters ? characters + first : nullptr, range.length};
  }
};

class GlyphStages {
 public:
  GlyphStages(const TFont& font, DRContext* context, const DrawGlyphsConfiguration& configuration)
      : fFont(font), fContext(context), fConfiguration(configuration) {}

  void Draw(const GlyphSpan& glyphs) const;

 private:
  void DrawOutlines(const GlyphSpan& glyphs) const;

  void Show(const GlyphSpan& glyphs) const;
  void DrawVisibleGlyph(const GlyphSpan& glyphs, PLIndex index) const;

  int Direction() const { return fConfiguration.run.isRightToLeft ? -1 : 1; }

  const TFont& fFont;
  DRContext* const fContext;
  const DrawGlyphsConfiguration& fConfiguration;
};
