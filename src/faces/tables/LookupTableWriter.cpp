/*
 * Gathers 16-bit values by glyph in a sparse array of pages and serializes them as a big-endian
 * lookup table. LKTAddRange fills the pages and widens the bounds `lowest` and `highest`, which
 * the readers use to stay within the pages. FindTightRanges turns the pages into stretches of
 * glyphs, and LookupSerializer compares the sizes that these give in each format before it writes
 * one. Writing leaves the builder as it was, so it can be extended and written again until it is
 * disposed of.
 */
#include "faces/tables/LookupTableWriter.h"

#include <algorithm>
#include <array>
#include <bit>
#include <utility>

// An array by glyph, in pages that are made when they are needed: justification writes a table of a few
// glyphs for each run.
struct LKTBuilder {
  static constexpr size_t kPageSize = 256;
  using Page = std::array<uint32_t, kPageSize>;  // as LKTGetValue answers

  int64_t glyphCount;
  uint16_t defaultValue;
  // While `lowest` is above `highest` the builder is empty. These start values let the first range
  // set both bounds through min and max, and make LKTGetValue answer 0 before it touches a page.
  uint16_t lowest = 0xFFFF, highest = 0;
  std::vector<std::unique_ptr<Page>> pages = {};
};

LKTHandle NewLKTHandle(int64_t glyphCount, uint16_t defaultValue) {
  return new (std::nothrow) LKTBuilder{glyphCount, defaultValue};
}

void DisposeLKTHandle(LKTHandle handle) { delete handle; }

bool LKTAddRange(LKTHandle handle, uint16_t first, uint16_t last, uint16_t value) {
  if (!handle || first >= handle->glyphCount || last >= handle->glyphCount) return false;
  // A reversed range must leave before the bounds change, or an empty builder could seem to hold
  // glyphs.
  if (first > last) return true;
  handle->lowest = std::min(handle->lowest, first);
  handle->highest = std::max(handle->highest, last);
  // `highest` never falls, so this never drops a page. A highest glyph of 600 needs 600 / 256 + 1
  // = 3 pages, which stay null until a glyph in them is set.
  handle->pages.resize(handle->highest / LKTBuilder::kPageSize + 1);
  // The counter is wider than a glyph: with 16 bits it would wrap after 0xFFFF and the loop would
  // not end.
  for (size_t glyph = first; glyph <= last; ++glyph) {
    auto& page = handle->pages[glyph / LKTBuilder::kPageSize];
    // A new page is all zeros, which means no value. kLKTPresent keeps a stored value of 0 apart
    // from that.
    if (!page) page = std::make_unique<LKTBuilder::Page>();
    (*page)[glyph % LKTBuilder::kPageSize] = kLKTPresent | value;
  }
  return true;
}

uint32_t LKTGetValue(LKTHandle handle, uint16_t glyph) {
  if (!handle || glyph < handle->lowest || glyph > handle->highest) return 0;
  const auto& page = handle->pages[glyph / LKTBuilder::kPageSize];
  return page ? (*page)[glyph % LKTBuilder::kPageSize] : 0;
}

std::vector<LKTRange> FindTightRanges(LKTHandle handle, bool splitOnValueChange) {
  std::vector<LKTRange> ranges;
  if (!handle) return ranges;
  uint32_t previous = 0;
  for (size_t number = 0; number < handle->pages.size(); ++number) {
    const auto& page = handle->pages[number];
    if (!page) continue;
    const size_t start = number * LKTBuilder::kPageSize;
    const size_t last = std::min<size_t>(start + LKTBuilder::kPageSize - 1, handle->highest);
    for (size_t glyph = std::max<size_t>(start, handle->lowest); glyph <= last; ++glyph) {
      const uint32_t value = (*page)[glyph - start];
      if (!value) continue;
      // Stretches run on across page borders. If glyphs 5 and 6 have the value 1, and 7 and 9 the
      // value 2, splitting gives 5-6, 7 and 9, and not splitting gives 5-7 and 9.
      const bool follows = !ranges.empty() && ranges.back().last + 1u == glyph;
      if (!follows || (splitOnValueChange && value != previous)) ranges.push_back({uint16_t(glyph), 0});
      ranges.back().last = uint16_t(glyph);
      previous = value;
    }
  }
  return ranges;
}

namespace {

class LookupSerializer {
 public:
  explicit LookupSerializer(LKTHandle handle) : fHandle(handle) {}

  std::vector<std::byte> Write() && {
    // An empty builder has no ranges, so front() and back() below would be undefined. It becomes a
    // trimmed array with a count of 0.
    if (fHandle->lowest > fHandle->highest) {
      Append({kTrimmedArray, kEndGlyph, 0});
      return std::move(fBytes);
    }
    const auto singles = FindTightRanges(fHandle, true), arrays = FindTightRanges(fHandle, false);
    const LKTRange all{arrays.front().first, arrays.back().last};
    // Glyphs 10 to 13 with one shared value take 12 + 6 * 2 = 24 bytes as a single segment, 6 + 2
    // * 4 = 14 trimmed and 24 + 8 = 32 as a segment array, so the trimmed array wins. On a tie,
    // single segments are preferred to both others.
    const size_t ofSingles = SizeOfSegments(singles);
    const size_t ofTrimmed = kTrimmedHeaderSize + SizeOfValues(all);
    size_t ofArrays = SizeOfSegments(arrays);
    for (const LKTRange range : arrays) ofArrays += SizeOfValues(range);
    // The last array starts at the total less its own size, and that is the largest offset. If it
    // does not fit, SIZE_MAX takes this format out of the comparison.
    if (ofArrays - SizeOfValues(arrays.back()) > UINT16_MAX) ofArrays = SIZE_MAX;  // offsets have 16 bits

    fBytes.reserve(std::min({ofSingles, ofArrays, ofTrimmed}));
    if (ofTrimmed < std::min(ofSingles, ofArrays)) {
      WriteTrimmedArray(all);
    } else if (ofArrays < ofSingles) {
      WriteSegmentArrays(arrays);
    } else {
      // These ranges were split where the value changes, so the first glyph's value holds for the
      // whole range.
      WriteSegments(kSegmentSingle, singles, [this](LKTRange range) { return ValueOf(range.first); });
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
    // The extra segment is the closing one that WriteSegments appends.
    return kSegmentsHeaderSize + kSegmentSize * (ranges.size() + 1);
  }

  void Append(std::initializer_list<size_t> words) {
    for (const size_t word : words) Append2_BE(fBytes, uint16_t(word));
  }

  uint16_t ValueOf(uint16_t glyph) const {
    const uint32_t value = LKTGetValue(fHandle, glyph);
    // The cast drops the kLKTPresent bit.
    return value & kLKTPresent ? uint16_t(value) : fHandle->defaultValue;
  }
  void WriteValues(LKTRange range) {
    for (size_t glyph = range.first; glyph <= range.last; ++glyph) Append({ValueOf(uint16_t(glyph))});
  }

  void WriteTrimmedArray(LKTRange all) {
    Append({kTrimmedArray, all.first, CountOf(all)});
    WriteValues(all);
  }

  template <class WordOf>
  void WriteSegments(Format format, const std::vector<LKTRange>& ranges, const WordOf& wordOf) {
    // The header helps a binary search: 5 segments give a power of 4, a search range of 24, a
    // selector of 2 and a remainder of 6 * (5 - 4) = 6. The count must not be 0, which Write
    // ensures. It leaves out the closing segment.
    const size_t count = ranges.size(), power = std::bit_floor(count);
    const size_t searchRange = kSegmentSize * power, entrySelector = size_t(std::countr_zero(power));
    Append({format, kSegmentSize, count, searchRange, entrySelector, kSegmentSize * (count - power)});
    for (const LKTRange range : ranges) Append({range.last, range.first, wordOf(range)});
    Append({kEndGlyph, kEndGlyph, fHandle->defaultValue});
  }

  void WriteSegmentArrays(const std::vector<LKTRange>& ranges) {
    // Offsets count from the start of the table, and the first array follows the closing segment.
    // Ranges 10-12 and 20-21 get 30 and 36. This relies on WriteSegments asking once for each
    // range, in the order in which the values are written below.
    size_t offset = SizeOfSegments(ranges);
    WriteSegments(kSegmentArray, ranges,
                  [&](LKTRange range) { return std::exchange(offset, offset + SizeOfValues(range)); });
    for (const LKTRange range : ranges) WriteValues(range);
  }

  const LKTHandle fHandle;
  std::vector<std::byte> fBytes;
};

}  // namespace

TPLRef<PLData> LKTCreateLookupTable(LKTHandle handle) {
  return handle ? PLMake<PLData>(LookupSerializer(handle).Write()) : nullptr;
}
