#include "positioning/kerning/TVXTKerxEngine.h"

#include <cmath>

#include "faces/TBaseFont.h"

TVXTKerxEngine::TVXTKerxEngine(TRunGlue& glyphs, const PLData& table)
    : TKerningEngineImplementation(glyphs), fTable(&table, size_t(glyphs.FontGlyphCount())) {
  if (!HasTable()) Invalidate(Tag("kerx"), "'kerx' Table");
}

bool TVXTKerxEngine::KernRuns(SyncState& sync, KerningStatus& status) {
  const bool isKerningOn = std::exchange(status, KerningStatus::Done) != KerningStatus::Off;
  if (fLength == 0) return true;
  for (size_t number = 0, offset = 0; number < fTable.SubtableCount(); ++number) {
    const auto subtable = fTable.SubtableAt(offset);
    const bool applies = subtable && Applies(*subtable, number, isKerningOn);
    if (!subtable || (applies && !subtable->HoldsFormatHeader())) {
      Invalidate(Tag("kerx"), "'kerx' Subtable");
      return false;
    }
    if (applies) ApplySubtable(*subtable, number, sync);
    offset += subtable->length;
  }
  return MergeDeltas(sync);
}

bool TVXTKerxEngine::Applies(const KerxSubtable& subtable, size_t number, bool isKerningOn) {
  const bool isCrossStream = subtable.coverage & KerxSubtable::kCrossStream;
  const bool attaches = subtable.GetFormat() == KerxSubtable::kAttachment;
  if (!SuitsView(subtable.coverage & KerxSubtable::kVertical, isCrossStream)) return false;
  if (!isKerningOn && !isCrossStream && !attaches) return false;
  if (fLength == 1 && !attaches && subtable.GetFormat() != KerxSubtable::kContextual) return false;
  const TableView bitmap = fTable.GlyphBitmap(number);
  return !bitmap || fGlyphs.CoveredByBitmap(bitmap, {fGlyphs.FirstRun(), fGlyphs.RunCount()});
}

void TVXTKerxEngine::ApplySubtable(const KerxSubtable& subtable, size_t number, SyncState& sync) {
  fRules = {.isCrossStream = bool(subtable.coverage & KerxSubtable::kCrossStream)};
  const bool isDescending = subtable.coverage & KerxSubtable::kDescending;
  switch (subtable.GetFormat()) {
    case KerxSubtable::kOrderedList:
      return ProcessOrderedList(subtable, number);
    case KerxSubtable::kContextual:
      return ProcessContextual(KerxStateTable(subtable), isDescending);
    case KerxSubtable::kClassArray:
      return KernPairs(std::bind_front(&KerxClassArray::ValueFor, KerxClassArray(subtable)));
    case KerxSubtable::kAttachment:
      return ProcessAttachments(KerxStateTable(subtable), isDescending, sync);
    case KerxSubtable::kIndexArray:
      return ProcessIndexArray(subtable);
  }
}

// --- Pairs, and their variations

void TVXTKerxEngine::ProcessOrderedList(const KerxSubtable& subtable, size_t number) {
  KerningPairs pairs = subtable.OrderedPairs();
  IndexPairs(pairs, 2 * number + 1);  // the even numbers are those of 'kern'
  KernPairs([&](uint16_t left, uint16_t right) -> std::optional<int16_t> {
    const auto* const pair = pairs.Find(left, right);
    if (!pair) return 0;
    if (subtable.tupleCount == 0) return pair->value;
    return SumOfDeltas(subtable.data.array<BEI16>(uint16_t(pair->value), subtable.tupleCount));
  });
}

void TVXTKerxEngine::ProcessIndexArray(const KerxSubtable& subtable) {
  const KerxIndexArray table(subtable);
  if (table.empty()) return;
  KernPairs([&](uint16_t left, uint16_t right) -> std::optional<int16_t> {
    const size_t index = table.IndexFor(left, right);
    if (index == 0) return 0;
    const auto element = table.ElementAt(index);
    if (!element) return std::nullopt;
    if (subtable.tupleCount == 0) return int16_t(*element);
    return SumOfDeltas(table.KerningVector().array<BEI16>(*element, subtable.tupleCount));
  });
}

// The first is that of the default instance; the others belong to the shared tuples of 'gvar'.
std::span<const double> TVXTKerxEngine::GetTupleScalars(size_t count) {
  if (fScalars.size() < count) {
    fScalars.resize(count);
    fScalars[0] = 1;
    FRFontGetVariationScalars(DRFontGetParserFont(fFont.GetBaseFont()->GetInitializedGraphicsFont()),
                              count - 1, fScalars.data() + 1);
  }
  return {fScalars.data(), count};
}

// None for deltas that did not fit into the table.
std::optional<int16_t> TVXTKerxEngine::SumOfDeltas(Array<BEI16> deltas) {
  if (deltas.empty()) return std::nullopt;
  const std::span<const double> scalars = GetTupleScalars(deltas.size());
  long sum = 0;
  for (size_t i = 0; i < deltas.size(); ++i) sum += std::lround(deltas[i] * scalars[i]);
  return int16_t(sum);
}

// --- Contextual kerning

void TVXTKerxEngine::ProcessContextual(const KerxStateTable& table, bool isDescending) {
  KerningStack stack;
  RunStateMachine(table, isDescending, [&](const KerxStateTable::Entry& entry, PLIndex index) {
    if (entry.flags & KerxStateTable::kPush) stack.Push(index);
    if (entry.flags & KerxStateTable::kResetCrossStream) HandleCrossStreamReset(index);
    if (entry.actionIndex == KerxStateTable::kNoAction || stack.empty()) return true;
    size_t depth = 0;
    for (const int16_t value : table.ValuesFrom(entry).first(KerningStack::kMostValues)) {
      if (value == KerxStateTable::kEndOfValues) return true;
      if (value) HandleKern(stack.BelowTop(depth), value);
      ++depth;
    }
    return false;
  });
}

// --- Attachment

namespace {

// The glyph that others attach to, and how far the pen has gone from it.
class MarkedGlyph {
 public:
  MarkedGlyph(TRunGlue& glyphs, PLIndex index) : fGlyphs(glyphs), fIndex(index), fPen(index) {}

  uint16_t glyphID() const { return fGlyphs.GetGlyphID(fIndex); }

  // The glyphs come in the order of the pass. Those up to the attached one count as placed, so that they are
  // not placed again as combining marks.
  void Attach(PLIndex glyph, DRPoint offset) {
    while (fPen < glyph) Pass(fPen++, 1);
    while (fPen > glyph) Pass(--fPen, -1);
    const DRPoint origin = fGlyphs.GetOrigin(fIndex);
    fGlyphs.ClearGlyphCombiningMark(glyph);
    fGlyphs.SetOrigin(glyph, {origin.x + offset.x - fDistance.width, origin.y + offset.y - fDistance.height});
  }

 private:
  void Pass(PLIndex glyph, int direction) {
    const DRSize advance = fGlyphs.GetAdvance(glyph);
    fDistance = {fDistance.width + direction * advance.width, fDistance.height + direction * advance.height};
    fGlyphs.ClearGlyphCombiningMark(glyph);
  }

  TRunGlue& fGlyphs;
  PLIndex fIndex, fPen;
  DRSize fDistance;
};

}  // namespace

// An entry acts before it marks, so that a glyph can attach to the last one and carry the next.
void TVXTKerxEngine::ProcessAttachments(const KerxStateTable& table, bool isDescending, SyncState& sync) {
  std::optional<MarkedGlyph> marked;
  RunStateMachine(table, isDescending, [&](const KerxStateTable::Entry& entry, PLIndex index) {
    if (!IsGlyph(index)) return true;
    if (marked && entry.actionIndex != KerxStateTable::kNoAction) {
      const auto offset = AttachmentOffset(table, entry, marked->glyphID(), fGlyphs.GetGlyphID(index));
      if (!offset) return false;
      marked->Attach(index, fScale(*offset));
      sync.changed = true;
    }
    if (entry.flags & KerxStateTable::kMark) marked.emplace(fGlyphs, index);
    return true;
  });
}

// From the marked glyph to the current one, in font units. None for an action that cannot be read.
std::optional<DRPoint> TVXTKerxEngine::AttachmentOffset(const KerxStateTable& table,
                                                        const KerxStateTable::Entry& entry, uint16_t mark,
                                                        uint16_t current) {
  const auto betweenPoints = [&](const auto& points) -> std::optional<DRPoint> {
    const auto* const action = table.ActionOf<KerxStateTable::PointAction>(entry);
    if (!action) return std::nullopt;
    const DRPoint to = points.GetControlPointCoordinates(mark, action->mark);
    const DRPoint from = points.GetControlPointCoordinates(current, action->current);
    const auto whole = [](double units) {
      return std::clamp<double>(std::trunc(units), INT16_MIN, INT16_MAX);
    };
    return DRPoint{whole(to.x - from.x), whole(to.y - from.y)};
  };
  switch (table.GetActionType()) {
    case KerxStateTable::ActionType::ControlPoints:
      return betweenPoints(ControlPoints());
    case KerxStateTable::ActionType::AnchorPoints:
      return betweenPoints(Anchors());
    case KerxStateTable::ActionType::Coordinates:
      if (const auto* const action = table.ActionOf<KerxStateTable::CoordinateAction>(entry)) {
        return DRPoint{double(int16_t(action->markX - action->currentX)),
                       double(int16_t(action->markY - action->currentY))};
      }
      break;
    case KerxStateTable::ActionType::None:
      break;
  }
  return std::nullopt;
}

const TVXTAnkrTable& TVXTKerxEngine::Anchors() {
  if (!fAnchors && fAnchors.emplace(fFont.GetBaseFont()->CopyTable(Tag("ankr"))).IsDamaged())
    Invalidate(Tag("ankr"), "'ankr' Table");
  return *fAnchors;
}

const TVXTControlPointAccess& TVXTKerxEngine::ControlPoints() {
  return fControlPoints ? *fControlPoints : fControlPoints.emplace(*fFont.GetBaseFont());
}
