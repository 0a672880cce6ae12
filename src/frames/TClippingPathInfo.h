// What the text of a frame flows around.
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
    TPLRef<DRPath> path;
    PathEdge edge;
  };

  // Of an array as frame attributes have it, or null. For lines that run down the page, the paths are turned
  // level.
  TClippingPathInfo(const PLArray* paths, bool vertical);

  auto begin() const { return fEntries.begin(); }
  auto end() const { return fEntries.end(); }

 private:
  TInlineVector<Entry, 5> fEntries;
};
