// A cursor with random access to the characters of a stream, as cheap as an array.
#pragma once

#include "core/TCharStream.h"
#include "platform/plinth/PLUnicode.h"

class TCharStreamIterator {
 public:
  explicit TCharStreamIterator(const TCharStream& stream) : fStream(stream) {}

  // The unit at the index; 0 outside the text.
  char16_t GetChar(PLIndex index) {
    const auto offset = size_t(index - fSegment.range.location);
    if (offset < size_t(fSegment.range.length)) [[likely]] {
      return fSegment.units[offset];
    }
    return enterSegment(index);
  }

  // The character that the unit at the index belongs to, and its range. The index moves to the second
  // unit of a pair, so that one more is the next character.
  char32_t GetFullChar(PLIndex& index, PLRange* range = nullptr) {
    const char16_t unit = GetChar(index);
    if ((unit & 0xF800) == 0xD800) [[unlikely]] {
      return joinSurrogates(unit, index, range);
    }
    if (range) *range = {index, 1};
    return unit;
  }

  bool Contains(PLRange range, char16_t unit) {
    for (PLIndex index = range.location; index < range.end();) {
      const std::u16string_view piece = GetPiece(index).substr(0, size_t(range.end() - index));
      if (piece.find(unit) != piece.npos) return true;
      index += std::max(std::ssize(piece), PLIndex(1));
    }
    return false;
  }

  // What can be read at once from the index on.
  std::u16string_view GetPiece(PLIndex index) {
    GetChar(index);
    if (!fSegment.range.contains(index)) return {};
    return {fSegment.units + (index - fSegment.range.location), size_t(fSegment.range.end() - index)};
  }

 private:
  char16_t enterSegment(PLIndex index);
  char32_t joinSurrogates(char16_t unit, PLIndex& index, PLRange* range);

  const TCharStream& fStream;
  TCharStream::Segment fSegment;
};
