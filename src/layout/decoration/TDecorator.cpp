#include "layout/decoration/TDecorator.h"

// Not built yet: decorations.
void TDecorator::DrawDecoration(const TLineDrawContext&, const TLine&, const DecorationOverrides*) const {}
void TDecorator::DrawDecoration(const TLineDrawContext&, const TRun&, PLRange, DRPoint) const {}
