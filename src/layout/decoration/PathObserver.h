// Finds where the shape that an outline encloses covers a horizontal band.
//
// Edges of the band are crossed on the way in and out, and both are looked at just above their height, so
// that what only touches them does not count. Crossings of the lower edge come in pairs: between those of a
// pair, the shape hangs through the band and covers all that is between its sides.
#pragma once

#include <functional>

#include "core/TInlineVector.h"
#include "platform/tracery/DRPath.h"

class PathObserver {
 public:
  PathObserver(double low, double high) : fLow(low), fHigh(high) {}

  void Observe(const DRPathElement& element);
  // Once the outline has ended. Spans come from the left.
  void ForEachSpan(const std::function<void(double start, double end)>& visit);

 private:
  enum class Kind : uint8_t { Down, Point, Up };  // a point lies inside the band
  struct Intersection {
    double x;
    Kind kind;
    uint32_t pair;  // 0: none
    auto operator<=>(const Intersection&) const = default;
  };

  void HandleIntersectionAt(double x, Kind kind, uint32_t pair) { fIntersections.push_back({x, kind, pair}); }
  void CleanUpAfterUnclosedSubpath();
  void CoverSubpathInBand();
  void ObserveMove(DRPoint to);
  void ObserveSegment(int degree, const DRPoint* points);
  void ObserveClose();
  uint32_t PairAtLowEdge();

  DRPoint fStart, fCurrent;
  const double fLow, fHigh;
  size_t fSubpath = 0;  // where its intersections begin
  uint32_t fLastPair = 0;
  uint32_t fOpenPair = 0;
  uint32_t fFirstPair = 0;  // of a subpath that began below the band
  TInlineVector<Intersection, 4> fIntersections;
};
