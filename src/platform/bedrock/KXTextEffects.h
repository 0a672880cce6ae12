// Text effects: a program's own drawing of glyphs.
#pragma once

#include <quillet/QLStringAttributes.h>

#include "platform/plinth/PLObject.h"

struct KXTextEffects final : PLTyped<KXTextEffects> {
  static constexpr PLType kType{"KXTextEffects"};

  explicit KXTextEffects(const KXGlyphDrawing& draw) : drawGlyphs(draw) {}

  const KXGlyphDrawing drawGlyphs;
};
