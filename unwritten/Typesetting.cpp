// Functions of layout that are declared but not written yet: each answers "none". They are weak, so the real
// ones take their place as they come. When all have come, this file goes.
#include "layout/typesetting/TBidiEngine.h"
#include "layout/typesetting/TIntegerizationEngine.h"
#include "layout/typesetting/TRunReorder.h"
#include "layout/typesetting/TTabEngine.h"
#include "layout/typesetting/TTypesetter.h"

#define UNWRITTEN [[gnu::weak]]

UNWRITTEN QLWritingDirection GetDefaultWritingDirection() { return QLWritingDirection::Natural; }
UNWRITTEN std::shared_ptr<TBidiLevelsProvider> TTypesetter::GetLevelsProvider(
    const TypesetterContext& context) {
  if (context.levelsSlot && *context.levelsSlot) return *context.levelsSlot;
  return std::make_shared<TForcedBidiLevelsProvider>(context.forcedLevel);
}
UNWRITTEN void TBidiEngine::ReorderGlyphs(TLine&) {}
UNWRITTEN void TRunReorder::ReorderRuns(TBidiLevelsProvider&, TLine&) {}
UNWRITTEN void TRunReorder::ReorderRuns(TLine&) {}
UNWRITTEN TTabEngine::Result TTabEngine::ApplyTabs(double, double) { return {}; }
UNWRITTEN void TIntegerizationEngine::SnapToIntegerMetrics() {}
