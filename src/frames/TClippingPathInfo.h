// The clipping paths of a frame: exclusions that its text flows around.
#pragma once

#include "core/TInlineVector.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/tracery/DRPath.h"

// How the edge of a path counts: its border is the path's, and there may be holes.
struct PathEdge {
  double width = 0;
  bool evenOdd = true;
};
PathEdge GetPathWidthAndFillRule(const PLDictionary* attributes);  // null: as usual

class TClippingPathInfo {
 public:
  struct Entry {
    Entry(TPLRef<DRPath> path, PathEdge edge);
    bool Meets(double bottom, double top) const { return !(fTop < bottom || fBottom > top); }

    TPLRef<DRPath> path;
    PathEdge edge;

   private:
    double fBottom, fTop;  // with the border
  };

  // Of an array as frame attributes have it, or null. For vertical lines the paths are rotated to horizontal.
  TClippingPathInfo(const PLArray* paths, bool vertical);

  auto begin() const { return fEntries.begin(); }
  auto end() const { return fEntries.end(); }

 private:
  TInlineVector<Entry, 5> fEntries;
};
