// Room that letters of tall scripts need outside a font's own metrics.
#include <quillet/QLFont.h>

#include "fonts/sized/TFont.h"

bool QLFontGetLanguageAwareOutsetsForLanguage(QLFontRef font, double* left, double* top, double* right,
                                              double* bottom, PLStringRef language) {
  const TFont* const own = FontWithFace(font);
  if (!own || own->IsVertical()) return false;
  const double size = own->GetSize();
  double outsets[4];
  if (!own->GetBaseFont()->GetLanguageAwareOutsets(size, outsets[1], outsets[3], outsets[0], outsets[2],
                                                   language))
    return false;
  double* const out[] = {left, top, right, bottom};
  for (int i = 0; i < 4; ++i)
    if (out[i]) *out[i] = outsets[i] * size;
  return true;
}

bool QLFontGetLanguageAwareOutsets(QLFontRef font, double* left, double* top, double* right, double* bottom) {
  return QLFontGetLanguageAwareOutsetsForLanguage(font, left, top, right, bottom, nullptr);
}
