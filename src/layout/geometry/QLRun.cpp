// The public functions of runs: their metrics, glyphs, positions and string indices.
#include <quillet/QLRun.h>

#include "core/locale/Scripts.h"
#include "layout/geometry/VisibleGlyphs.h"
#include "text/ImageBounds.h"
#include "text/TLine.h"

namespace {

// Older programs expect a run's bounds from the start of the run; all programs here get them from that of the
// line.
DRRect ImageBoundsInLine(const TRun& run, DRContext* context, PLRange range) {
  const auto glyphs = VisibleGlyphs(run).ToRun(range);
  if (!glyphs) return DRRectNull;
  if (glyphs->length == 0) return {};
  if (!run.line) return DRRectNull;
  PLIndex index = 0;
  while (index < run.line->RunCount() && &run.line->RunAt(index) != &run) ++index;
  double x = run.InitialAdvance().width + run.line->GetWidthOfRuns(index) - run.line->GetLeftHangingWidth();
  double y = run.InitialAdvance().height;
  const DRRect bounds = GetInkBounds(run, context, *glyphs, x, y);
  return InkInContext(bounds, *run.line, context);
}

// The start of an array of the storage, moved to the run's first glyph.
template <class T>
const T* AtRun(const TRun& run, const T* array) {
  return array ? array + run.storageRange.Start() : nullptr;
}

}  // namespace

PLTypeID QLRunGetTypeID() { return TPLTraits<TRun>::kType.identifier(); }

PLIndex QLRunGetGlyphCount(QLRunRef run) { return run ? run->run().GetNonDeletedGlyphCount() : 0; }

PLRange QLRunGetStringRange(QLRunRef run) { return run ? run->run().stringRange : PLRange(); }

PLDictionaryRef QLRunGetAttributes(QLRunRef run) {
  return run ? run->run().attributes.GetDictionary() : nullptr;
}

QLFontRef QLRunGetFont(QLRunRef run) { return run ? run->run().attributes.FontObject() : nullptr; }

uint32_t QLRunGetScript(QLRunRef run) { return run ? ScriptTagForScriptCode(run->run().scriptCode) : 0; }

uint32_t QLRunGetStatus(QLRunRef object) {
  if (!object) return 0;
  const TRun& run = object->run();
  uint32_t status = 0;
  if (run.IsRightToLeft()) status |= kQLRunStatusRTL;
  if (run.glyphOrder == TRun::GlyphOrder::NonMonotonic) status |= kQLRunStatusUnorderedIndices;
  if (run.attributes.verticalForms || run.attributes.textMatrix) status |= kQLRunStatusTransformed;
  if (run.rareData && !run.rareData->stretchFactors.empty()) status |= kQLRunStatusStretched;
  if (run.storageRange.Has(TStorageRange::kHasOrigins)) status |= kQLRunStatusHasOrigins;
  return status;
}

DRAffineTransform QLRunGetTextMatrix(QLRunRef run) {
  return run ? run->run().attributes.textMatrix.value_or(DRAffineTransformIdentity)
             : DRAffineTransformIdentity;
}

// --- Metrics

void QLRunGetMetrics(QLRunRef run, double* ascent, double* descent, double* leading) {
  if (ascent) *ascent = run ? run->run().GetAscent() : 0;
  if (descent) *descent = run ? run->run().GetDescent() : 0;
  if (leading) *leading = run ? run->run().GetLeading() : 0;
}

double QLRunGetTypographicBounds(QLRunRef object, PLRange range, double* ascent, double* descent,
                                 double* leading) {
  QLRunGetMetrics(object, ascent, descent, leading);
  if (!object) return 0;
  const TRun& run = object->run();
  const auto glyphs = VisibleGlyphs(run).ToRun(range);
  if (!glyphs) return 0;
  const bool isWhole = *glyphs == PLRange{0, run.GlyphCount()};
  return isWhole ? run.storageRange.Width() + run.InitialAdvance().width : run.storageRange.GetWidth(*glyphs);
}

DRRect QLRunGetImageBounds(QLRunRef run, DRContextRef context, PLRange range) {
  return run ? ImageBoundsInLine(run->run(), context, range) : DRRectNull;
}

// --- Glyphs, copied

void QLRunGetGlyphs(QLRunRef run, PLRange range, uint16_t* buffer) {
  if (!run || !buffer) return;
  const TStorageRange& glyphs = run->run().storageRange;
  VisibleGlyphs(run->run()).ForEach(range, [&](PLIndex i) { *buffer++ = glyphs.GlyphAt(i); });
}

void QLRunGetPositions(QLRunRef run, PLRange range, DRPoint* buffer) {
  const TRun::Positions* const positions = run && buffer ? run->run().GetPositions() : nullptr;
  if (!positions) return;
  VisibleGlyphs(run->run()).ForEach(range, [&](PLIndex i) { *buffer++ = positions->points[size_t(i)]; });
}

void QLRunGetAdvances(QLRunRef run, PLRange range, DRSize* buffer) {
  if (!run || !buffer) return;
  const TStorageRange& glyphs = run->run().storageRange;
  const VisibleGlyphs visible(run->run());
  if (!glyphs.Has(TStorageRange::kHasOrigins))
    return visible.ForEach(range, [&](PLIndex i) { *buffer++ = glyphs.AdvanceAt(i); });

  // A glyph that is offset from the pen is as much nearer to the next one, and farther from the last one.
  DRSize* previous = nullptr;
  visible.ForEachClipped(range, [&](PLIndex i) {
    const DRPoint origin = glyphs.OriginAt(i);
    const DRSize advance = glyphs.AdvanceAt(i);
    if (previous) *previous = {previous->width + origin.x, previous->height + origin.y};
    *buffer = {advance.width - origin.x, advance.height - origin.y};
    previous = buffer++;
  });
}

DRSize QLRunGetInitialAdvance(QLRunRef run) {
  DRSize advance = QLRunGetInitialBaseAdvance(run);
  if (!run) return advance;
  VisibleGlyphs(run->run()).ForEachClipped({0, 1}, [&](PLIndex first) {
    const DRPoint origin = run->run().storageRange.OriginAt(first);
    advance = {advance.width + origin.x, advance.height + origin.y};
  });
  return advance;
}

void QLRunGetStringIndices(QLRunRef run, PLRange range, PLIndex* buffer) {
  if (!run || !buffer) return;
  const TStorageRange& glyphs = run->run().storageRange;
  VisibleGlyphs(run->run()).ForEach(range, [&](PLIndex i) { *buffer++ = glyphs.StringIndexAt(i); });
}

void QLRunGetAttachmentCounts(QLRunRef run, PLRange range, PLIndex* buffer) {
  if (!run || !buffer) return;
  const TStorageRange& glyphs = run->run().storageRange;
  VisibleGlyphs(run->run()).ForEach(range, [&](PLIndex i) { *buffer++ = glyphs.AttachmentCountAt(i); });
}

void QLRunGetStretchFactors(QLRunRef run, PLRange range, DRSize* buffer) {
  if (!run || !buffer) return;
  const auto& rare = run->run().rareData;
  const size_t stretched = rare ? rare->stretchFactors.size() : 0;
  VisibleGlyphs(run->run()).ForEach(range, [&](PLIndex i) {
    *buffer++ = size_t(i) < stretched ? rare->stretchFactors[size_t(i)] : DRSize{1, 1};
  });
}

void QLRunGetBaseAdvancesAndOrigins(QLRunRef run, PLRange range, DRSize* advances, DRPoint* origins) {
  if (!run) return;
  const TStorageRange& glyphs = run->run().storageRange;
  VisibleGlyphs(run->run()).ForEachClipped(range, [&](PLIndex i) {
    if (advances) *advances++ = glyphs.AdvanceAt(i);
    if (origins) *origins++ = glyphs.OriginAt(i);
  });
}

DRSize QLRunGetInitialBaseAdvance(QLRunRef run) { return run ? run->run().InitialAdvance() : DRSize(); }

// --- Glyphs, in place

const uint16_t* QLRunGetGlyphsPtr(QLRunRef run) {
  if (!run || !VisibleGlyphs(run->run()).AreAll()) return nullptr;
  return AtRun(run->run(), run->run().storageRange.Storage()->_glyphs);
}

const DRPoint* QLRunGetPositionsPtr(QLRunRef run) {
  if (!run || !VisibleGlyphs(run->run()).AreAll()) return nullptr;
  const TRun::Positions* const positions = run->run().GetPositions();
  return positions ? positions->points.data() : nullptr;
}

const DRSize* QLRunGetAdvancesPtr(QLRunRef run) {
  if (!run || !VisibleGlyphs(run->run()).AreAll()) return nullptr;
  const TStorageRange& glyphs = run->run().storageRange;
  return glyphs.Has(TStorageRange::kHasOrigins) ? nullptr : AtRun(run->run(), glyphs.Storage()->_advances);
}

const PLIndex* QLRunGetStringIndicesPtr(QLRunRef run) {
  if (!run || !VisibleGlyphs(run->run()).AreAll()) return nullptr;
  return AtRun(run->run(), run->run().storageRange.Storage()->_stringIndices);
}

const PLIndex* QLRunGetAttachmentCountsPtr(QLRunRef run) {
  if (!run || !VisibleGlyphs(run->run()).AreAll() || !run->run().storageRange.Has(TStorageRange::kNative))
    return nullptr;
  const auto* const storage = static_cast<const _QLNativeGlyphStorage*>(run->run().storageRange.Storage());
  return AtRun(run->run(), storage->attachmentCounts());
}

const uint32_t* QLRunGetPropertiesPtr(QLRunRef object) {
  if (!object) return nullptr;
  const TRun& run = object->run();
  const VisibleGlyphs visible(run);
  if (visible.AreAll()) return AtRun(run, run.storageRange.Storage()->_props);
  const auto* const props = run.visibleProps.get([&] {
    auto copy = std::make_unique<std::vector<uint32_t>>();
    visible.ForEach({0, 0}, [&](PLIndex i) { copy->push_back(run.storageRange.PropsAt(i)); });
    return copy;
  });
  return props->data();
}

// --- The storage

QLGlyphStorageRef QLRunGetGlyphStorage(QLRunRef run, PLRange* range) {
  if (!run) return nullptr;
  const TStorageRange& glyphs = run->run().storageRange;
  if (range) *range = {glyphs.Start(), glyphs.Length()};
  return glyphs.Storage();
}

void QLRunSyncWithStorage(QLRunRef run) {
  if (run) const_cast<QLRun*>(run)->run().storageRange.SyncWithStorage();
}
