// How GoogleTest shows ranges and geometry in its messages.
#pragma once

#include <plinth/PLBase.h>
#include <tracery/DRGeometry.h>

#include <ostream>

inline void PrintTo(const PLRange& range, std::ostream* out) {
  *out << "{" << range.location << ", " << range.length << "}";
}
inline void PrintTo(const DRPoint& point, std::ostream* out) {
  *out << "{" << point.x << ", " << point.y << "}";
}
inline void PrintTo(const DRSize& size, std::ostream* out) {
  *out << "{" << size.width << ", " << size.height << "}";
}
inline void PrintTo(const DRRect& rect, std::ostream* out) {
  PrintTo(rect.origin, out);
  PrintTo(rect.size, out);
}
