// Intersection, union and limits of character and glyph ranges.
#pragma once

#include <plinth/PLBase.h>

#include <algorithm>
#include <limits>

constexpr double kUnlimited = std::numeric_limits<double>::max();  // as a width or a height

// Its end, for any values at all.
inline PLIndex PLRangeLimitedEnd(PLRange range) {
  PLIndex end;
  if (!__builtin_add_overflow(range.location, range.length, &end)) return end;
  return range.length > 0 ? std::numeric_limits<PLIndex>::max() : std::numeric_limits<PLIndex>::min();
}

// What both have in common; (0, 0) when that is nothing.
inline PLRange PLRangeIntersection(PLRange a, PLRange b) {
  const PLIndex start = std::max(a.location, b.location);
  const PLIndex end = std::min(PLRangeLimitedEnd(a), PLRangeLimitedEnd(b));
  return start < end ? PLRange{start, end - start} : PLRange();
}

// From the start of the first to the end of the last.
inline PLRange PLRangeUnion(PLRange a, PLRange b) {
  const PLIndex start = std::min(a.location, b.location);
  return {start, std::max(a.end(), b.end()) - start};
}

inline bool PLRangesOverlap(PLRange a, PLRange b) { return PLRangeIntersection(a, b).length > 0; }
