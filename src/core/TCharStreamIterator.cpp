#include "core/TCharStreamIterator.h"

char16_t TCharStreamIterator::enterSegment(PLIndex index) {
  const TCharStream::Segment segment = fStream.GetSegment(index);
  if (!segment.units) return 0;
  fSegment = segment;
  return segment.units[index - segment.range.location];
}

char32_t TCharStreamIterator::joinSurrogates(char16_t unit, PLIndex& index, PLRange* range) {
  PLRange found{index, 1};
  char32_t character = unit;
  if (PLIsLowSurrogate(unit)) {
    if (const char16_t high = GetChar(index - 1); PLIsHighSurrogate(high)) {
      found = {index - 1, 2};
      character = PLCombineSurrogates(high, unit);
    }
  } else if (const char16_t low = GetChar(index + 1); PLIsLowSurrogate(low)) {
    found = {index++, 2};
    character = PLCombineSurrogates(unit, low);
  }
  if (range) *range = found;
  return character;
}
