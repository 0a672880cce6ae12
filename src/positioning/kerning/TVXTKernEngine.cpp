#include "positioning/kerning/TVXTKernEngine.h"

#include "faces/TBaseFont.h"

TVXTKernEngine::TVXTKernEngine(TRunGlue& glyphs, const PLData& table)
    : TKerningEngineImplementation(glyphs), fTable(&table) {
  if (HasTable()) return;
  const TBaseFont& face = *fFont.GetBaseFont();
  if (PLEqual(face.GetPostScriptName(), PLSTR("Bauhaus93"))) {  // known to be damaged, and widespread
    face.InvalidateTable(Tag("kern"));
  } else {
    Invalidate(Tag("kern"), "'kern' Table");
  }
}

bool TVXTKernEngine::KernRuns(SyncState& sync, KerningStatus& status) {
  const bool isKerningOn = std::exchange(status, KerningStatus::Done) != KerningStatus::Off;
  if (fLength == 0) return true;
  for (size_t number = 0, offset = 0; number < fTable.SubtableCount(); ++number) {
    const auto subtable = fTable.SubtableAt(offset);
    const bool applies = subtable && SelectSubtable(*subtable, isKerningOn);
    if (!subtable || (applies && !subtable->HoldsFormatHeader())) {
      Invalidate(Tag("kern"), "'kern' Subtable");
      return false;
    }
    if (applies) ApplySubtable(*subtable, number);
    if (subtable->length == 0) break;
    offset += subtable->length;
  }
  return MergeDeltas(sync);
}

// Whether it applies. If so, its values count by its rules from now on.
bool TVXTKernEngine::SelectSubtable(const KernSubtable& subtable, bool isKerningOn) {
  const bool isCrossStream = subtable.coverage & KernSubtable::kCrossStream;
  if (subtable.hasMinimumValues || !SuitsView(subtable.coverage & KernSubtable::kVertical, isCrossStream))
    return false;
  if (!isKerningOn && !isCrossStream) return false;
  fRules = {isCrossStream, bool(subtable.coverage & KernSubtable::kOverride)};
  if (subtable.coverage & KernSubtable::kVariation) {
    if (const FRFont* const parser = DRFontGetParserFont(fFont.GetBaseFont()->GetInitializedGraphicsFont()))
      fRules.multiplier = FRFontGetVariationScalar(parser, subtable.tupleIndex);
  }
  return fRules.multiplier != 0;
}

void TVXTKernEngine::ApplySubtable(const KernSubtable& subtable, size_t number) {
  switch (subtable.GetFormat()) {
    case KernSubtable::kOrderedList: {
      KerningPairs pairs = subtable.OrderedPairs();
      IndexPairs(pairs, 2 * number);  // the odd numbers are those of 'kerx'
      return KernPairs([&](uint16_t left, uint16_t right) {
        const auto* const pair = pairs.Find(left, right);
        return pair ? int16_t(pair->value) : int16_t(0);
      });
    }
    case KernSubtable::kStateTable:
      return ProcessStateTable(KernStateTable(subtable));
    case KernSubtable::kClassTable:
      return KernPairs(std::bind_front(&KernClassTable::ValueFor, KernClassTable(subtable)));
    case KernSubtable::kCompactClasses:
      return KernPairs(std::bind_front(&KernCompactClasses::ValueFor, KernCompactClasses(subtable)));
  }
}

void TVXTKernEngine::ProcessStateTable(const KernStateTable& table) {
  KerningStack stack;
  RunStateMachine(table, false, [&](const KernStateTable::Entry& entry, PLIndex index) {
    if (entry.flags & KernStateTable::kPush) stack.Push(index);
    if (stack.empty()) return true;
    size_t depth = 0;
    for (const int16_t stored : table.ValuesFrom(entry).first(KerningStack::kMostValues)) {
      const PLIndex glyph = stack.BelowTop(depth++);
      if (const auto value = int16_t(stored & ~KernStateTable::kLastValue)) HandleKern(glyph, value);
      if (stored & KernStateTable::kLastValue) break;
    }
    return true;
  });
}
