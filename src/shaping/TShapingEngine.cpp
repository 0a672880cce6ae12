#include "shaping/TShapingEngine.h"

#include "layout/model/TLine.h"

// Not built yet: substitution.
bool TShapingEngine::ShapeGlyphs(TRunGlue& glyphs, const TCharStream&) {
  NoteShapingTypes(glyphs.Line());
  return false;
}

void TShapingEngine::NoteShapingTypes(TLine& line) {
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    TRun& run = line.RunAt(i);
    run.shapingBits &= ~uint32_t(TRun::kShapedWithOpenType | TRun::kShapedWithMorph);
    const TBaseFont* const face = run.Font().GetBaseFont();
    const ShapingType type = face ? face->GetShapingType() : ShapingType::None;
    if (type == ShapingType::None) continue;
    run.shapingBits |= type == ShapingType::Morph ? TRun::kShapedWithMorph : TRun::kShapedWithOpenType;
  }
}
