// The passes after encoding: bidi reordering and shaping, then positioning.
#include "layout/typesetting/JoinerStandIns.h"
#include "layout/typesetting/SplitSyllables.h"
#include "layout/typesetting/TBidiEngine.h"
#include "layout/typesetting/TIntegerizationEngine.h"
#include "layout/typesetting/TTypesetter.h"
#include "positioning/baselines/TBaselineEngine.h"
#include "positioning/kerning/TKerningEngine.h"
#include "shaping/TShapingEngine.h"
#include "shaping/composition/TCompositionEngine.h"
#include "shaping/marks/TCombiningEngine.h"
#include "text/glue/TRunGlue.h"

void TTypesetter::FinishRuns(const TypesetterContext& context, TLine& line, uint32_t encodingFlags) {
  TRunGlue glyphs(line);
  const bool changed = FinishEncoding(context, glyphs, encodingFlags);
  FinishLayout(context, glyphs, encodingFlags, changed);
  for (PLIndex i = 0; i < line.RunCount(); ++i) line.RunAt(i).storageRange.TrimStorage();
}

// The view of the glyphs goes stale whenever runs are split or reordered. Marks that could not be resolved
// stay in the flags, for positioning.
bool TTypesetter::FinishEncoding(const TypesetterContext& context, TRunGlue& glyphs,
                                 uint32_t& encodingFlags) {
  TLine& line = glyphs.Line();
  bool changed = encodingFlags & kEncodingHasDeleted;
  if (line.Has(kLineVertical)) {
    if (ApplyVerticalLayout(line, context.text)) {
      encodingFlags |= kEncodingNeedsShaping;
      changed = true;
    }
    glyphs = TRunGlue(line);
  }
  const bool mayReorder = !(context.bidiOptions & kBidiOff);
  const bool hasGivenLevels = context.bidiOptions || (context.levelsSlot && *context.levelsSlot);
  if (mayReorder && (hasGivenLevels || encodingFlags & kEncodingHasRightToLeft)) {
    TBidiEngine(*GetLevelsProvider(context), context.text).ReorderGlyphs(line);
    glyphs = TRunGlue(line);
    changed = true;  // mirrored brackets may have another width
  }
  bool needsShaping = encodingFlags & kEncodingNeedsShaping;
  if (encodingFlags & kEncodingHasJamo) changed |= TCombiningEngine(glyphs, context.text).ComposeSyllables();
  if (encodingFlags & kEncodingHasMarks) {
    const auto marks = TCombiningEngine(glyphs, context.text).ResolveCombiningMarks();
    if (marks.resolvedAll) encodingFlags &= ~uint32_t(kEncodingHasMarks);
    changed |= marks.changed;
    needsShaping |= marks.needsShaping;
  }
  if (encodingFlags & kEncodingHasUnmapped && TCombiningEngine(glyphs, context.text).BuildMissingLetters()) {
    encodingFlags |= kEncodingHasMarks;
    needsShaping = changed = true;
  }
  if (needsShaping) {
    JoinerStandIns joiners;
    if (encodingFlags & kEncodingHasDeleted) joiners.Insert(glyphs, context.text);
    changed |= TShapingEngine::ShapeGlyphs(glyphs, context.text);
    joiners.Remove(glyphs);
    if (GatherSplitSyllables(line)) glyphs = TRunGlue(line);
  } else {
    TShapingEngine::NoteShapingTypes(line);
  }
  return changed;
}

void TTypesetter::FinishLayout(const TypesetterContext& context, TRunGlue& glyphs, uint32_t encodingFlags,
                               bool changed) {
  TLine& line = glyphs.Line();
  changed |= TKerningEngine::PositionGlyphs(glyphs, context.text, encodingFlags);
  changed |= TCompositionEngine::AdjustSpacing(line, context.text);
  changed |= TBaselineEngine::AlignBaselines(line, context.text);
  if (line.Has(kLineIntegerMetrics)) {
    TIntegerizationEngine(line).SnapToIntegerMetrics();
    changed = true;
  }
  if (changed || line.Has(kLineRuby)) line.SyncWithRuns();
}

// The runs of a client come encoded. Those whose glyphs do not fit their characters are not shaped.
void TTypesetter::FinishClientRuns(const TypesetterContext& context, TLine& line) {
  // Those of another line have been laid out there. They leave their glyphs to it, and are measured anew.
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    TRun& run = line.RunAt(i);
    if (!(run.shapingBits & (TRun::kShapedWithOpenType | TRun::kShapedWithMorph))) continue;
    run.storageRange.DetachStorage();
    if (!run.attributes.Has(TAttributes::kHasRunDelegate))
      run.storageRange.ResetAdvances(run.Font(), run.attributes.GetRenderingStyle());
  }
  TRunGlue glyphs(line);
  uint32_t flags = 0;
  bool changed = false;
  if (DoAttachments(context, glyphs, flags, changed))
    changed |= TShapingEngine::ShapeGlyphs(glyphs, context.text);
  FinishLayout(context, glyphs, flags, changed);
  DoGlyphFixupsCheck(line);
}
