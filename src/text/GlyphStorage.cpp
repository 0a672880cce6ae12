#include "text/GlyphStorage.h"

#include <algorithm>

bool _QLGlyphStorage::equal(const PLObject& object) const {
  const auto& other = static_cast<const _QLGlyphStorage&>(object);
  if (this == &other) return true;
  if (isNative() != other.isNative() || _count != other._count) return false;
  for (PLIndex i = 0; i < _count; ++i)
    if (advanceAt(i) != other.advanceAt(i)) return false;
  return std::equal(_glyphs, _glyphs + _count, other._glyphs);
}
