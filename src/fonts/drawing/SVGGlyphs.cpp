// Draws glyphs from the 'SVG ' table.
#include "fonts/drawing/ArtworkPlacement.h"
#include "fonts/drawing/GlyphStages.h"

const VecglyphTable* TFont::ensureSVGTableObject() const {
  return fSVGTable.get([this]() -> TPLRef<VecglyphTable> {
    auto table = fBaseFont->CopyTable(Tag("SVG "));
    if (!table) return nullptr;
    return PLMake<VecglyphTable>(std::move(table), PLShare(GetPaletteColors()),
                                 InitStrikeMetrics().unitsPerEm, fSize);
  });
}

void GlyphStages::DrawSVGGlyphs(const GlyphSpan& glyphs, const VecglyphTable& documents,
                                OtherGlyphs& others) const {
  TInlineVector<std::unique_ptr<VecglyphRecording>, 30> recordings;
  for (PLIndex i = 0; i < glyphs.count; ++i) {
    recordings.push_back(documents.createRecording(glyphs.glyphs[i]));
    if (!recordings.back()) others.Add(glyphs, i);
  }
  const ArtworkPlacement placement(fContext, fConfiguration);
  const DRAffineTransform matrix = DRContextGetCTM(fContext);
  ForEachInTextOrder(glyphs.count, [&](PLIndex i) {
    const VecglyphRecording* const recording = recordings[size_t(i)].get();
    if (!recording) return;
    DRContextSetCTM(fContext, placement.MatrixAt(glyphs.positions[i]));
    recording->play(fContext);
  });
  DRContextSetCTM(fContext, matrix);
}
