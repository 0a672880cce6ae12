// Slices a path into the horizontal spans that have room for a line.
#pragma once

#include <span>

#include "frames/TClippingPathInfo.h"

// A horizontal band is cut through the path. Wherever an outline crosses it there is no room; of the gaps
// between, those count that lie inside the path and outside all exclusions.
class TPathProcessor {
 public:
  struct Span {
    double start, end;
    double length() const { return end - start; }
  };

  TPathProcessor(const DRPath* path, PathEdge edge, const TClippingPathInfo& clipping)
      : fPath(path), fEdge(edge), fClipping(clipping) {}

  // From the left. They stay until the next band is cut.
  std::span<const Span> SlicePathH(double y0, double y1);

  // Whoever cuts band after band stops here: some paths are made to keep a program busy. Bands that were of
  // use don't count.
  bool IsExhausted() const { return fWork > kMostWork; }
  void ForgetWork() { fWork = 0; }

 private:
  static constexpr PLIndex kMostWork = 20'000'000, kWorkOfBand = 100;

  void Exclude(const Span& span);
  void ExcludePath(const DRPath& path);
  void ExcludeCurve(DRPoint from, DRPoint control1, DRPoint control2, DRPoint to, int halvings);
  void ExcludeStroke(DRPoint from, DRPoint to);
  void ExcludeRoundPen(DRPoint point);
  void IncludeEdge(DRPoint a, DRPoint b, Span& extent) const;
  void MergeRanges();
  bool IsFree(const Span& span);

  const DRPath* fPath;
  const PathEdge fEdge;
  const TClippingPathInfo& fClipping;
  double fBottom = 0;  // of the band
  double fTop = 0;
  double fPenWidth = 0;             // of the path that is walked
  PLIndex fWork = 0;                // the lines that were cut or tested, and more for each band
  TInlineVector<Span, 30> fRanges;  // without room, and then the free spans
};
