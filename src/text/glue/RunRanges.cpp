// Which runs of a line a view covers, and stepping from one run to the next.
//
// Before a line is finished its runs are in logical order, while each right-to-left one has its glyphs in
// visual order already. So that a view has one direction, it walks such runs from the last one.
#include <algorithm>

#include "faces/TBaseFont.h"
#include "text/glue/TRunGlue.h"

TRunGlue::TRunGlue(TLine& line)
    : defersAdvances(false),
      fLine(&line),
      fRunCount(line.RunCount()),
      fGlyphCount(line.GlyphCount()),
      fCharRange(line.StringRange()) {
  InitGroup();
}

// The first run tells how all of them are looked at.
void TRunGlue::InitGroup() {
  const TRun& first = fLine->RunAt(fFirstRun);
  fDirection = first.IsRightToLeft() ? -1 : 1;
  InitLevelRange();
  fFontHandle = nullptr;
  SelectFirstRun();
  if (defersAdvances) defersAdvances = BaseFont().HasVariations();
  InitOrientationAndScale();
}

void TRunGlue::InitOrientationAndScale() {
  fIsVertical = fRun->attributes.verticalForms;
  InitScale();
}

void TRunGlue::InitLevelRange() {
  PLIndex end = fLine->RunCount();
  if (fLevelRange.contains(fFirstRun)) {
    end = fLevelRange.end();
  } else if (fLine->Has(TLine::kLineBidi)) {
    const uint8_t level = fLine->RunAt(fFirstRun).storageRange.Level();
    for (end = fFirstRun + 1; end < fLine->RunCount() && fLine->RunAt(end).storageRange.Level() == level;) {
      ++end;
    }
  }
  fLevelRange = {fFirstRun, end - fFirstRun};
}

PLIndex TRunGlue::PhysicalRunIndexFromLogical(PLIndex run) {
  if (fDirection > 0) return run;
  const PLIndex first = std::max(fFirstRun, fLevelRange.location);
  const PLIndex end = std::min(fFirstRun + fRunCount, fLevelRange.end());
  return run >= first && run < end ? first + end - 1 - run : run;
}

void TRunGlue::SetRunRange(PLRange runs) {
  fFirstRun = runs.location;
  fRunCount = runs.length;
  fGlyphCount = -1;
  fCharRange = {-1, 0};
  SelectFirstRun();
  InitOrientationAndScale();  // in right-to-left text the group may begin with another font now
}

// From the first run on. Not known when runs left the order of the text: then all of them are looked at,
// which a line of many runs could not bear for each of them.
PLRange TRunGlue::RestOfText() const {
  if (fLine->Has(TLine::kLineOutOfStringOrder)) return {-1, 0};
  const PLIndex start = fLine->RunAt(fFirstRun).stringRange.location;
  return {start, fLine->StringRange().end() - start};
}

bool TRunGlue::NextRunRange(PLIndex runs) {
  const PLIndex count = fLine->RunCount();
  const bool isLeft = fFirstRun + runs < count;
  if (count <= 1) return isLeft;
  fFirstRun = isLeft ? fFirstRun + runs : 0;
  fRunCount = count - fFirstRun;
  fGlyphCount = -1;
  fCharRange = RestOfText();
  fAdvancesAreStale = false;
  ForgetCoverage();
  InitGroup();
  return isLeft;
}

void TRunGlue::ComputeEndIndex() {
  if (!fLine) return;
  fGlyphCount = 0;
  PLIndex start = PLIndex(-1), end = 0;
  for (PLIndex i = fFirstRun; i < fFirstRun + fRunCount; ++i) {
    const TRun& run = fLine->RunAt(i);
    fGlyphCount += GlyphCountOf(run);
    start = start < 0 ? run.stringRange.location : std::min(start, run.stringRange.location);
    end = std::max(end, run.stringRange.end());
  }
  fCharRange = start < 0 ? PLRange{-1, 0} : PLRange{start, end - start};
}

// --- The current run

void TRunGlue::SelectFirstRun() { EnterRun(fFirstRun, 0); }

// An index beyond the last run leaves an empty window behind the last glyph.
void TRunGlue::EnterRun(PLIndex run, PLIndex start) {
  fRunIndex = run;
  fRunStart = fRunEnd = fWindowStart = fWindowEnd = start;
  fShift = -start;
  if (run >= fFirstRun + fRunCount) return;
  fRun = &fLine->RunAt(PhysicalRunIndexFromLogical(run));
  fRunEnd = fWindowEnd = start + GlyphCountOf(*fRun);
  if (fRun == fGap.run) fWindowEnd = start + fGap.slots.location;
  UpdateForCurrentRealRun();
}

void TRunGlue::UpdateForCurrentRealRun() {
  const QLFont* const font = fRun->attributes.FontObject();
  if (font != fFontHandle) InitFont(font);
  const TStorageRange& glyphs = fRun->storageRange;
  fGlyphs = glyphs.Storage()->_glyphs + glyphs.Start();
  fProps.words = glyphs.Storage()->_props + glyphs.Start();
  fStringIndices = glyphs.Storage()->_stringIndices + glyphs.Start();
}

void TRunGlue::SelectRunForIndex(PLIndex index) {
  if (!fLine) return;
  if (index < fRunStart - index) SelectFirstRun();  // nearer: each lookup begins there again
  while (index < fRunStart && fRunIndex > fFirstRun) {
    const TRun& before = fLine->RunAt(PhysicalRunIndexFromLogical(fRunIndex - 1));
    EnterRun(fRunIndex - 1, fRunStart - GlyphCountOf(before));
  }
  while (index >= fRunEnd && fRunIndex < fFirstRun + fRunCount) EnterRun(fRunIndex + 1, fRunEnd);
  if (fRun == fGap.run && index < fRunEnd) SelectSideOfGap(index);
}

PLIndex TRunGlue::FocusOnIndex(PLIndex index) {
  if (!fLine) return -1;
  Slot(index);
  return fRunIndex;
}

PLIndex TRunGlue::PhysicalRunIndexWithGlyphIndex(PLIndex index, PLIndex* local) {
  if (!fLine || index < 0 || index >= length()) return -1;
  CloseGap();
  *local = Slot(index);
  return PhysicalRunIndexFromLogical(fRunIndex);
}

TRun* TRunGlue::EditRun(PLIndex* index) {
  const PLIndex run = PhysicalRunIndexWithGlyphIndex(*index, index);
  return run < 0 ? nullptr : fRun;
}

// The first part stays current.
void TRunGlue::UpdateForSplitRun(PLIndex added) {
  fRunCount += added;
  fLevelRange.length += added;
  fDetachedRun = nullptr;  // the parts share its storage
  EnterRun(fRunIndex, fRunStart);
}

// For a view of the whole line. Nothing is counted anew, since texts may have thousands of such runs.
void TRunGlue::UpdateForRunsOfLine(PLIndex run, PLIndex added) {
  fRunCount += added;
  if (fLevelRange.contains(run)) fLevelRange.length += added;
  fDetachedRun = nullptr;
  SelectFirstRun();
}

void TRunGlue::InsertedGlyphs(PLIndex count) {
  if (fLine) {
    fLine->InsertedGlyphs(count);
    UpdateForCurrentRealRun();
  }
  fRunEnd += count;
  fWindowEnd += count;
  if (fGlyphCount >= 0) fGlyphCount += count;
}
