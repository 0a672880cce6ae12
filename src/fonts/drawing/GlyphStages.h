// The stages of glyph drawing: SVG, bitmap strikes, colour layers, outlines. Each takes the glyphs that it
// can draw and leaves the rest.
#pragma once

#include "fonts/drawing/GlyphDrawing.h"
#include "platform/vecglyph/VecglyphTable.h"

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

// Those that a stage has left, in their order.
class OtherGlyphs {
 public:
  void Add(const GlyphSpan& all, PLIndex index) {
    fGlyphs.push_back(all.glyphs[index]);
    fPositions.push_back(all.positions[index]);
  }
  GlyphSpan Span() const { return {fGlyphs.data(), fPositions.data(), nullptr, PLIndex(fGlyphs.size())}; }

 private:
  TInlineVector<uint16_t, 30> fGlyphs;
  TInlineVector<DRPoint, 30> fPositions;
};

class GlyphStages {
 public:
  GlyphStages(const TFont& font, DRContext* context, const DrawGlyphsConfiguration& configuration)
      : fFont(font), fContext(context), fConfiguration(configuration) {}

  void Draw(const GlyphSpan& glyphs) const;

 private:
  void DrawStages(const GlyphSpan& glyphs) const;
  void DrawSVGGlyphs(const GlyphSpan& glyphs, const VecglyphTable& documents, OtherGlyphs& others) const;
  void DrawBitmapGlyphs(const GlyphSpan& glyphs, const TGlyphImages& images) const;
  void MoveTextPositionToBitmapGlyphs() const;
  void DrawColorLayers(const GlyphSpan& glyphs, const PLData* colr, const PLArray& palette) const;
  void DrawOutlines(const GlyphSpan& glyphs) const;
  void Show(const GlyphSpan& glyphs) const;

  int Direction() const { return fConfiguration.run.isRightToLeft ? -1 : 1; }
  // In logical order, so that later glyphs lie over earlier ones.
  template <class Draw>
  void ForEachInTextOrder(PLIndex count, const Draw& draw) const {
    for (PLIndex i = 0; i < count; ++i) draw(fConfiguration.run.isRightToLeft ? count - 1 - i : i);
  }

  const TFont& fFont;
  DRContext* const fContext;
  const DrawGlyphsConfiguration& fConfiguration;
};
