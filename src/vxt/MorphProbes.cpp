/*
 * Gives storage to the semaphores the header declares, and renders glyphs as text for the probes'
 * arguments.
 */
#include "vxt/MorphProbes.h"

#ifdef FOR_EACH_MORPH_PROBE
#define DEFINE_MORPH_SEMAPHORE(name) \
  __attribute__((section(".probes"), used)) volatile unsigned short Quillet_##name##_semaphore = 0;
FOR_EACH_MORPH_PROBE(DEFINE_MORPH_SEMAPHORE)
#endif

std::string GlyphName(const TFont& font, uint16_t glyph) {
  if (glyph == kNoGlyph) return "DEL";
  // An index past the font's last glyph is not looked up, and prints as its bare number.
  const auto name = glyph < font.GetGlyphCount() ? font.CopyNameForGlyph(glyph) : nullptr;
  return std::to_string(glyph) + (name ? "/" + name->utf8() : "");
}

std::string GlyphNames(TRunGlue& glyphs) {
  std::string names;
  for (PLIndex i = 0; i < glyphs.length(); ++i) {
    const uint16_t glyph = glyphs.GetGlyphID(i);
    names += '\t' + GlyphName(glyphs.Font(), glyph) + "\t\n";
  }
  return names;
}
