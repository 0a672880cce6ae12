// The paths of carets and selection highlights.
#include "layout/model/LineText.h"
#include "layout/model/Ranges.h"
#include "platform/tracery/DRPath.h"

// At a bidi boundary the caret is split: there are two, each half as high as the line. The primary one is the
// upper.
TPLRef<DRPath> TLine::CopyCaretPath(PLIndex character) const {
  constexpr double kWidth = 1;
  if (!HasText(*this)) return nullptr;
  const auto [primary, secondary] = CharIndexToOffsets(character);
  const double height = fAscent + fDescent;
  auto path = PLMake<DRPath>();
  if (primary == secondary) {
    path->addRect({{primary, -fDescent}, {kWidth, height}});
  } else {
    path->addRect({{primary, height / 2 - fDescent}, {kWidth, height / 2}});
    path->addRect({{secondary, -fDescent}, {kWidth, height / 2}});
  }
  return path;
}

TPLRef<DRPath> TLine::CopyHighlightPath(PLRange characters) const {
  characters = PLRangeIntersection(characters, fStringRange);
  if (characters.length == 0 || fRuns.empty()) return nullptr;
  auto path = PLMake<DRPath>();
  double x = -GetLeftHangingWidth();
  for (const QLRun* object : fRuns) {
    const TRun& run = object->run();
    x += run.InitialAdvance().width;
    for (PLIndex i = 0; i < run.GlyphCount(); ++i) {
      const double width = run.storageRange.AdvanceWidthAt(i);
      if (characters.contains(run.storageRange.StringIndexAt(i)))
        path->addRect({{x, -fDescent}, {width, fAscent + fDescent}});
      x += width;
    }
  }
  return path;
}
