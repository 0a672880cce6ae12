#include "shaping/MarkWidths.h"

#include "core/locale/Scripts.h"
#include "faces/TBaseFont.h"
#include "shaping/TLayoutTables.h"

namespace {

bool MayZeroMarks(const TRunGlue& glyphs) {
  const TBaseFont& face = glyphs.BaseFont();
  if (face.IgnoresScriptAnalysis() || face.GetCommonTable(Tag("amor")) || !face.GetCommonTable(Tag("GSUB")))
    return true;
  const uint32_t script =
      glyphs.HasLine() ? ScriptTagForScriptCode(glyphs.Line().RunAt(glyphs.FirstRun()).scriptCode) : 0;
  return TLayoutTables::Of(glyphs.Font()).GSUBFor(script, 0).ScriptTag() != 0;
}

}  // namespace

bool ZeroCombiningMarkWidths(TRunGlue& glyphs) {
  bool changed = false;
  for (PLIndex i = 0; i < glyphs.length(); ++i) {
    if (!(glyphs.GetGlyphProps(i) & (kGlyphCombiningMark | kGlyphFormerMark))) continue;
    if (glyphs.GetAdvance(i) == DRSize()) continue;
    glyphs.SetAdvance(i, {});
    changed = true;
  }
  return changed;
}

bool ZeroMarkWidths(TRunGlue& glyphs) {
  const TLayoutTables& tables = TLayoutTables::Of(glyphs.Font());
  if (!tables.GlyphDefinitions().GlyphClasses()) return ZeroCombiningMarkWidths(glyphs);
  const OTL::AllGlyphBits& marks = tables.Marks();
  const OTL::PresentGlyphs* const present = glyphs.Coverage();
  if ((present && !present->SharesAny({marks, 0})) || !MayZeroMarks(glyphs)) return false;

  bool changed = false;
  for (PLIndex i = 0; i < glyphs.length(); ++i) {
    const uint16_t glyph = glyphs.GetGlyphID(i);
    if (!OTL::HasGlyph(marks, glyph)) continue;
    if (glyph == kNoGlyph || glyphs.IsDeleted(i) || glyphs.GetAdvance(i) == DRSize()) continue;
    glyphs.SetAdvance(i, {});
    changed = true;
  }
  return changed;
}
