// A frame: a path and the lines that fill it.
#pragma once

#include <quillet/QLFrame.h>

#include <atomic>
#include <vector>

#include "core/Containers.h"
#include "core/TPLBase.h"
#include "platform/tracery/DRPath.h"
#include "text/TLine.h"

// Lines with their origins.
struct PlacedLines {
  TPLMutableArray lines;         // of QLLine
  std::vector<DRPoint> origins;  // one a line, from the corner of the frame's rectangle
  std::vector<bool> clipped;     // lines that the path may cut off; none behind its end

  const QLLine* GetLineAtIndex(PLIndex index) const { return lines->at<QLLine>(index); }
  void MarkLastAsClipped();
  void Append(const PlacedLines& more);
  void CutTo(size_t count);
};

class TFrame {
 public:
  TFrame(const DRPath* path, const PLDictionary* attributes);

  PLRange StringRange() const { return fStringRange; }
  PLRange VisibleStringRange() const { return fVisibleStringRange; }
  const DRPath* Path() const { return fPath; }
  const PLDictionary* Attributes() const { return fAttributes; }
  const PLArray* Lines() const { return fPlaced.lines; }
  const std::vector<DRPoint>& LineOrigins() const { return fPlaced.origins; }
  const QLLine* GetLineAtIndex(PLIndex index) const { return fPlaced.GetLineAtIndex(index); }

  // Drawing goes by the origins, which the text position of the context follows (FrameDrawing.cpp).
  void DrawFrame(DRContext* context) const;

  TPLRef<PLString> CopyVisibleString() const;
  bool operator==(const TFrame& other) const;
  TPLRef<PLString> DebugDescription() const;
  TPLRef<PLDictionary> CopyDescriptionDictionary(uint32_t options) const;

 private:
  friend class TFramesetter;  // fills it

  void ReadAttributes();
  double GetLargestReach() const;
  bool IsHorizontal() const { return fProgression == kQLFrameProgressionTopToBottom; }

  PLRange fStringRange;
  PLRange fVisibleStringRange;
  bool fIsRect = false;  // a plain rectangle, which is filled without a look at its outline
  int32_t fFillRule = kQLFramePathFillEvenOdd;
  double fPathWidth = 0;
  DRRect fFrameRect;  // around the path
  TPLRef<DRPath> fPath;
  TPLRef<PLDictionary> fAttributes;
  TPLRef<PLArray> fClippingPaths;
  PlacedLines fPlaced;
  int32_t fProgression = kQLFrameProgressionTopToBottom;
  int64_t fMaximumNumberOfLines = -1;  // of rectangles only, as are the next two
  bool fHangingDescenders = false;
  bool fHangingLeading = true;
  bool fIntegerLineMetrics;
  bool fForceNonRectPath = false;
  mutable std::atomic<double> fLargestReach{-1};  // not known yet
};

template <>
struct TPLTraits<TFrame> {
  static constexpr PLType kType{"QLFrame"};
  static constexpr TPLForwards kForwards{.equality = true, .hash = false, .description = true};
};
struct QLFrame final : TPLBase<TFrame> {
  using TPLBase::TPLBase;
};
