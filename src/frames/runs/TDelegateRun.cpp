#include "frames/runs/TDelegateRun.h"

#include <quillet/QLStringAttributes.h>

TDelegateRun::TDelegateRun(const TRun& run)
    : TSpecialWidthRun(run),
      fDelegate(attributes.ParsedDictionary()->value<QLRunDelegate>(kQLRunDelegateAttributeName)),
      fAscent(fDelegate->object.GetAscent()),
      fDescent(fDelegate->object.GetDescent()),
      fWidth(fDelegate->object.GetWidth(0)) {
  SetAdvances(fWidth);
}

TDelegateRun::TDelegateRun(const TDelegateRun& other, PLRange range, SubrangingStyle style)
    : TSpecialWidthRun(other, range, style),
      fDelegate(other.fDelegate),
      fAscent(other.fAscent),
      fDescent(other.fDescent),
      fWidth(other.fWidth) {}

void TDelegateRun::SetAdvances(double width) {
  for (PLIndex i = 0; i < GlyphCount(); ++i) storageRange.SetAdvance(i, {width, 0});
  storageRange.SetWidth(double(GlyphCount()) * width);
}

double TDelegateRun::UpdateWidth(TLine*, PLIndex, double position) {
  const double width = fDelegate->object.GetWidth(position);
  const double change = double(GlyphCount()) * width - storageRange.Width();
  if (change != 0) SetAdvances(width);
  return change;
}

void TDelegateRun::DrawGlyphs(DRContext* context, PLRange range) const {
  fWidth != 0 ? TRun::DrawGlyphs(context, range) : PassGlyphs(context, range);
}

void TDelegateRun::DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                                         const DrawGlyphsAtPositionsConfiguration& configuration) const {
  if (fWidth != 0) TRun::DrawGlyphsAtPositions(context, range, positions, configuration);
}
