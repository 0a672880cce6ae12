/*
 * Collects values for glyphs and writes them as a binary lookup table in the smallest of three
 * formats. LKTAddRange fills an ordered map, FindTightRanges groups its glyphs into runs, and
 * LookupSerializer compares the sizes before it writes. The order of the map matters throughout,
 * since segments and arrays are written in ascending order of glyphs. Handles are owned by the
 * caller until DisposeLKTHandle.
 */
#include "fonts/tables/LookupTableWriter.h"

#include <algorithm>
#include <bit>
#include <map>
#include <utility>

// Sparse, because justification writes a table of a few glyphs for each run.
struct LKTBuilder {
  int64_t glyphCount;
  uint16_t defaultValue;
  std::map<uint16_t, uint16_t> values;
};

// Null when there is no memory, which the other functions accept.
LKTHandle NewLKTHandle(int64_t glyphCount, uint16_t defaultValue) {
  return new (std::nothrow) LKTBuilder{glyphCount, defaultValue, {}};
}

void DisposeLKTHandle(LKTHandle handle) { delete handle; }

// A range with an end past the glyph count is refused as a whole. Later values replace earlier
// ones.
bool LKTAddRange(LKTHandle handle, uint16_t first, uint16_t last, uint16_t value) {
  if (!handle || first >= handle->glyphCount || last >= handle->glyphCount) return false;
  // The counter is wider than a glyph, or a range up to 0xFFFF would not end.
  for (uint32_t glyph = first; glyph <= last; ++glyph) handle->values[uint16_t(glyph)] = value;
  return true;
}

uint32_t LKTGetValue(LKTHandle handle, uint16_t glyph) {
  if (!handle) return 0;
  const auto found = handle->values.find(glyph);
  // The flag tells a stored value of 0 from a glyph that has none.
  return found != handle->values.end() ? kLKTPresent | found->second : 0;
}

// Glyphs 5, 6 and 7 with the values 1, 1 and 2 give 5-6 and 7 when split on changes, and otherwise
// 5-7.
std::vector<LKTRange> FindTightRanges(LKTHandle handle, bool splitOnValueChange) {
  std::vector<LKTRange> ranges;
  if (!handle) return ranges;
  ranges.reserve(handle->values.size());
  uint16_t previous = 0;
  for (const auto& [glyph, value] : handle->values) {
    if (!ranges.empty() && ranges.back().last + 1 == glyph && !(splitOnValueChange && value != previous)) {
      ranges.back().last = glyph;
    } else {
      ranges.push_back({glyph, glyph});
    }
    previous = value;
  }
  return ranges;
}

namespace {

class LookupSerializer {
 public:
  explicit LookupSerializer(LKTHandle handle) : fHandle(handle), fValues(handle->values) {}

  std::vector<std::byte> Write() && {
    if (fValues.empty()) {
      // Without values there are no ranges, and front() and back() below would be undefined.
      Append({kTrimmedArray, kEndGlyph, 0});
      return std::move(fBytes);
    }
    const auto singles = FindTightRanges(fHandle, true), arrays = FindTightRanges(fHandle, false);
    const LKTRange all{arrays.front().first, arrays.back().last};
    // For ten glyphs in a row with ten different values, single segments take 12 + 6 * 11 = 78
    // bytes, arrays 12 + 6 * 2 + 20 = 44 and the trimmed array 6 + 20 = 26, so the last is chosen.
    const size_t ofSingles = SizeOfSegments(singles);
    const size_t ofTrimmed = kTrimmedHeaderSize + SizeOfValues(all);
    size_t ofArrays = SizeOfSegments(arrays) + sizeof(uint16_t) * fValues.size();
    // The last array has the largest offset, which is the total size less that array. If it does
    // not fit, this format is ruled out.
    if (ofArrays - SizeOfValues(arrays.back()) > UINT16_MAX) ofArrays = SIZE_MAX;  // offsets have 16 bits

    fBytes.reserve(std::min({ofSingles, ofArrays, ofTrimmed}));
    if (ofTrimmed < std::min(ofSingles, ofArrays)) {
      WriteTrimmedArray(all);
    } else if (ofArrays < ofSingles) {
      WriteSegmentArrays(arrays);
    } else {
      // Ranges were split where values change, so the first glyph's value holds for the whole
      // range.
      WriteSegments(kSegmentSingle, singles, [this](LKTRange range) { return fValues.at(range.first); });
    }
    return std::move(fBytes);
  }

 private:
  enum Format : uint16_t { kSegmentSingle = 2, kSegmentArray = 4, kTrimmedArray = 8 };
  static constexpr size_t kSegmentsHeaderSize = 12, kSegmentSize = 6, kTrimmedHeaderSize = 6;
  static constexpr uint16_t kEndGlyph = 0xFFFF;

  static size_t CountOf(LKTRange range) { return size_t(range.last - range.first) + 1; }
  static size_t SizeOfValues(LKTRange range) { return sizeof(uint16_t) * CountOf(range); }
  static size_t SizeOfSegments(const std::vector<LKTRange>& ranges) {
    // One more than the ranges, for the segment that ends the list.
    return kSegmentsHeaderSize + kSegmentSize * (ranges.size() + 1);
  }

  void Append(std::initializer_list<size_t> words) {
    for (const size_t word : words) Append2_BE(fBytes, uint16_t(word));
  }

  void WriteTrimmedArray(LKTRange all) {
    Append({kTrimmedArray, all.first, CountOf(all)});
    // The failing test also steps next past the glyph itself. With values for 3 and 5, a single
    // default is written between them, for 4.
    size_t next = all.first;
    for (const auto& [glyph, value] : fValues) {
      while (next++ < glyph) Append({fHandle->defaultValue});
      Append({value});
    }
  }

  template <class WordOf>
  void WriteSegments(Format format, const std::vector<LKTRange>& ranges, const WordOf& wordOf) {
    // The header has numbers for a binary search. Five ranges give a power of 4, thus 24, 2 and 6
    // * (5 - 4) = 6.
    const size_t count = ranges.size(), power = std::bit_floor(count);
    const size_t searchRange = kSegmentSize * power, entrySelector = size_t(std::countr_zero(power));
    Append({format, kSegmentSize, count, searchRange, entrySelector, kSegmentSize * (count - power)});
    for (const LKTRange range : ranges) Append({range.last, range.first, wordOf(range)});
    Append({kEndGlyph, kEndGlyph, fHandle->defaultValue});
  }

  void WriteSegmentArrays(const std::vector<LKTRange>& ranges) {
    // Arrays begin behind the segments. With two ranges that is 12 + 6 * 3 = 30, and if the first
    // has three glyphs the second array is at 36.
    size_t offset = SizeOfSegments(ranges);
    WriteSegments(kSegmentArray, ranges,
                  [&](LKTRange range) { return std::exchange(offset, offset + SizeOfValues(range)); });
    for (const auto& entry : fValues) Append({entry.second});
  }

  const LKTHandle fHandle;
  const std::map<uint16_t, uint16_t>& fValues;
  std::vector<std::byte> fBytes;
};

}  // namespace

TPLRef<PLData> LKTCreateLookupTable(LKTHandle handle) {
  return handle ? PLMake<PLData>(LookupSerializer(handle).Write()) : nullptr;
}
