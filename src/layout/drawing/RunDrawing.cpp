// Not built yet: drawing runs.
#include "layout/model/TRun.h"

void TRun::DrawGlyphs(DRContext*, PLRange) const {}
void TRun::DrawGlyphsAtPositions(DRContext*, PLRange, const DRPoint*,
                                 const DrawGlyphsAtPositionsConfiguration&) const {}
DRRect TRun::GetBackgroundRect() const { return {}; }
