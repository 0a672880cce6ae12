// The public functions for the underlines and strikethroughs of lines.
#include <quillet/QLLineDecoration.h>

#include <cmath>

#include "layout/decoration/TDecorationRun.h"
#include "layout/drawing/TLineDrawContext.h"
#include "layout/geometry/VisibleGlyphs.h"
#include "text/TLine.h"

struct QLLineDecorationRecord {
  QLLineDecorationRecordType type;
};

namespace {

struct SegmentRecord : QLLineDecorationRecord {
  QLLineDecorationSegment segment;
  PLTypeRef color;
};
struct FragmentRecord : QLLineDecorationRecord {
  QLLineDecorationFragment fragment;
};

template <class Record>
const Record* As(QLLineDecorationRecordRef record, QLLineDecorationRecordType type) {
  return record && record->type == type ? static_cast<const Record*>(record) : nullptr;
}
const SegmentRecord* AsSegment(QLLineDecorationRecordRef record) {
  return As<SegmentRecord>(record, QLLineDecorationRecordType::Segment);
}

class DecorationVisitor final : public TDecoratorObserver {
 public:
  explicit DecorationVisitor(const QLLineDecorationVisitor& visit) : fVisit(visit) {}

  void Observe(const TDecorationRun& run) const override {
    fVisit(run.type, run.width, run.thickness, run.color.get(), run.isMirrored, run.doubleLineOffset,
           run.style.word, {run.x, run.y}, run.runs);
  }

 private:
  const QLLineDecorationVisitor& fVisit;
};

class RecordVisitor final : public TDecoratorObserver {
 public:
  explicit RecordVisitor(const QLLineDecorationRecordVisitor& visit) : fVisit(visit) {}

  void Observe(const TDecorationRun& run) const override {
    const auto dashes = run.Dashes();
    const SegmentRecord record{
        {QLLineDecorationRecordType::Segment},
        {run.type, run.style.LineStyle(), run.style.Pattern(), run.width, run.thickness, run.doubleLineOffset,
         run.x, run.y, run.runs.location, run.runs.length, dashes.data(), PLIndex(dashes.size())},
        run.color.get()};
    fVisit(record.type, &record);
  }
  bool WantsPieces() const override { return true; }
  void ObservePiece(DRPoint start, DRPoint end) const override {
    const FragmentRecord record{{QLLineDecorationRecordType::Fragment}, {start, end}};
    fVisit(record.type, &record);
  }

 private:
  const QLLineDecorationRecordVisitor& fVisit;
};

}  // namespace

void QLRunDrawDecorations(QLRunRef run, DRContextRef context, PLRange range) {
  if (!run || !context || range.location < 0) return;
  const auto glyphs = VisibleGlyphs(run->run()).ToRun(range);
  if (!glyphs) return;
  const TLineDrawContext drawing(context);
  for (const auto type : {QLLineDecorationType::Underline, QLLineDecorationType::Strikethrough})
    TDecorator(type).DrawDecoration(drawing, run->run(), *glyphs);
}

void _QLLineEnumerateDecorations(QLLineRef line, DRContextRef context, const QLAttributeOverrides& overrides,
                                 const QLLineDecorationVisitor& visit) {
  if (!line || !visit) return;
  const DecorationVisitor observer(visit);
  line->object.DrawGlyphsWithAttributeOverrides(context ? TLineDrawContext(context) : TLineDrawContext(),
                                                overrides, &observer);
}

void QLLineDecorationApplyWithBlock(QLLineRef line, const QLAttributeOverrides& overrides,
                                    const QLLineDecorationRecordVisitor& visit, DRPoint position,
                                    DRAffineTransform transform, double scale) {
  if (!line || !visit) return;
  TLineDrawContext drawing;
  drawing.baseline = position.y;
  drawing.transform = transform;
  if (scale > 0 && std::isfinite(scale)) drawing.deviceScale = scale;
  const RecordVisitor observer(visit);
  line->object.DrawGlyphsWithAttributeOverrides(drawing, overrides, &observer);
}

QLLineDecorationRecordType QLLineDecorationGetType(QLLineDecorationRecordRef record) {
  return record ? record->type : QLLineDecorationRecordType::Segment;
}

const QLLineDecorationSegment* QLLineDecorationGetSegment(QLLineDecorationRecordRef record) {
  const auto* const found = AsSegment(record);
  return found ? &found->segment : nullptr;
}

PLTypeRef QLLineDecorationGetSegmentColor(QLLineDecorationRecordRef record) {
  const auto* const found = AsSegment(record);
  return found ? found->color : nullptr;
}

const QLLineDecorationFragment* QLLineDecorationGetFragment(QLLineDecorationRecordRef record) {
  const auto* const found = As<FragmentRecord>(record, QLLineDecorationRecordType::Fragment);
  return found ? &found->fragment : nullptr;
}
