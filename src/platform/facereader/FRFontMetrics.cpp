// Line metrics of the 'OS/2' table, and advance widths.
#include <algorithm>

#include "platform/facereader/FRFont.h"
#include "platform/facereader/FreeTypeFace.h"
#include "platform/facereader/GlyphMetrics.h"
#include "platform/facereader/OS2.h"

namespace {

// A null font is treated like one without the table. The functions below depend on that: once they
// hold a table, they use the font without another check.
std::optional<OS2> LineTable(const FRFont* font) {
  const OS2 table(font ? font->table(Tag("OS/2")) : TableView());
  return table.isWhole() && table.version != 0xFFFF ? std::optional(table) : std::nullopt;
}

// Formats without tables: as FreeType scales them.
double AdvanceWithoutTables(const FRFont& font, FT_Face face, uint16_t glyph) {
  if (FT_IS_SCALABLE(face)) {
    // Unscaled loading gives font units directly; an error from FreeType counts as a width of 0.
    return FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_IGNORE_TRANSFORM)
               ? 0
               : double(face->glyph->metrics.horiAdvance);
  }
  // Bitmaps have widths in pixels, in 64ths, at the face's current size. An advance of 640 is 10
  // pixels; at 20 pixels per em and 1000 units per em that makes 500 units.
  const unsigned pixelsPerEm = face->size->metrics.y_ppem;
  if (pixelsPerEm == 0 || FT_Load_Glyph(face, glyph, FT_LOAD_DEFAULT)) return 0;
  return double(face->glyph->metrics.horiAdvance) / 64 * font.face.unitsPerEm / pixelsPerEm;
}

}  // namespace

std::optional<FRTypoMetrics> FRFontGetTypoMetrics(const FRFont* font) {
  const auto table = LineTable(font);
  if (!table) return {};
  const GlyphMetrics& metrics = font->metrics();
  // The deltas move the table's values to the font's coordinates. Their fractions are cut off, so
  // 2.7 adds 2.
  return FRTypoMetrics{table->typoAscender + int(metrics.delta(Tag("hasc"))),
                       table->typoDescender + int(metrics.delta(Tag("hdsc"))),
                       table->typoLineGap + int(metrics.delta(Tag("hlgp")))};
}

std::optional<FRWinMetrics> FRFontGetWinMetrics(const FRFont* font) {
  const auto table = LineTable(font);
  if (!table) return {};
  const GlyphMetrics& metrics = font->metrics();
  return FRWinMetrics{table->winAscent + int(metrics.delta(Tag("hcla"))),
                      table->winDescent + int(metrics.delta(Tag("hcld")))};
}

std::optional<FRStrikeout> FRFontGetStrikeout(const FRFont* font) {
  const auto table = LineTable(font);
  if (!table) return {};
  const GlyphMetrics& metrics = font->metrics();
  return FRStrikeout{table->strikeoutSize + int(metrics.delta(Tag("strs"))),
                     table->strikeoutPosition + int(metrics.delta(Tag("stro")))};
}

void FRFontGetUnicodeRanges(const FRFont* font, uint32_t ranges[4]) {
  const auto table = LineTable(font);
  // All four are written even without a table, so the caller's array needs no preparation.
  for (int i = 0; i < 4; ++i) ranges[i] = table ? uint32_t(table->unicodeRanges[i]) : 0;
}

void FRFontGetGlyphIdealAdvanceWidths(const FRFont* font, const uint16_t* glyphs, double* widths,
                                      PLIndex count) {
  // Here the widths stay untouched, which is why FRFontGetVerticalOffset sets its own to 0 before
  // the call.
  if (!font || !glyphs || !widths || count <= 0) return;
  const AdvanceTable& advances = font->metrics().horizontal;
  const unsigned glyphCount = font->face.glyphCount;
  // Without 'HVAR' the widths of an instance hang on the points of its outlines.
  if (!advances.empty() && (advances.varies() || font->isAtStandard())) {
    for (PLIndex i = 0; i < count; ++i) widths[i] = glyphs[i] < glyphCount ? advances.advance(glyphs[i]) : 0;
    return;
  }
  // One lock serves the whole run of glyphs. Instances whose advances don't vary in the tables
  // come here as well as formats without tables. If there is no face, the widths are 0.
  const auto face = font->freeType->lock();
  for (PLIndex i = 0; i < count; ++i) {
    widths[i] = face && glyphs[i] < glyphCount ? AdvanceWithoutTables(*font, face, glyphs[i]) : 0;
  }
}
