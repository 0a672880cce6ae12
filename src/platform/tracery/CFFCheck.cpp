#include <algorithm>
#include <map>
#include <utility>

#include "platform/tracery/EmbeddingCheck.h"

namespace {

constexpr int kEscape = 12;
enum DictOperator : int {
  kFontBBox = 5,
  kCharset = 15,
  kCharStrings = 17,
  kPrivate = 18,
  kSubrs = 19,
  kDefaultWidthX = 20,
  kNominalWidthX = 21,
  kROS = kEscape << 8 | 30,
  kFDArray = kEscape << 8 | 36,
  kFDSelect = kEscape << 8 | 37,
};
// Their operand is a SID: version, Notice, FullName, FamilyName, Weight, Copyright, PostScript, BaseFontName
// and FontName.
constexpr int kStringOperators[] = {
    0, 1, 2, 3, 4, kEscape << 8, kEscape << 8 | 21, kEscape << 8 | 22, kEscape << 8 | 38};
// Their operands are arrays, which may be empty: BlueValues, OtherBlues, FamilyBlues, FamilyOtherBlues,
// StemSnapH and StemSnapV.
constexpr int kArrayOperators[] = {6, 7, 8, 9, kEscape << 8 | 12, kEscape << 8 | 13};
enum CharstringOperator {
  kHStem = 1,
  kVStem = 3,
  kCallSubr = 10,
  kReturn = 11,
  kEndChar = 14,
  kHStemHM = 18,
  kHintMask = 19,
  kCntrMask = 20,
  kVStemHM = 23,
  kCallGSubr = 29,
  kFirstFlex = 34,  // behind the escape
  kLastFlex = 37,
};

// The integer encodings that DICTs and charstrings share. Advances behind the number.
std::optional<int32_t> ReadCFFInteger(TableView data, size_t& at) {
  const int first = data.u8(at), second = data.u8(at + 1);
  if (first == 28) return at += 3, data.i16(at - 2);
  if (first < 32 || first == 255) return {};
  if (first <= 246) return at += 1, first - 139;
  at += 2;
  return first <= 250 ? (first - 247) * 256 + second + 108 : -(first - 251) * 256 - second - 108;
}

}  // namespace

class CFFCheck::Dict {
 public:
  Dict(TableView data, size_t stringCount) : fIsSound(read(data) && namesOnlyStringsBelow(stringCount)) {}

  explicit operator bool() const { return fIsSound; }
  bool has(DictOperator key) const { return fEntries.contains(key); }
  bool lacksOrHas(DictOperator key, size_t operands) const {
    return !has(key) || fEntries.at(key).size() == operands;
  }
  // An offset or a size; beyond every table when there is none.
  size_t get(DictOperator key, size_t operand = 0, size_t operands = 1) const {
    const bool isThere = has(key) && lacksOrHas(key, operands) && fEntries.at(key)[operand] >= 0;
    return isThere ? size_t(fEntries.at(key)[operand]) : UINT32_MAX;
  }

 private:
  bool namesOnlyStringsBelow(size_t count) const {
    constexpr size_t kStandardStrings = 391;
    return std::ranges::all_of(kStringOperators, [&](int key) {
      return !has(DictOperator(key)) || get(DictOperator(key)) < kStandardStrings + count;
    });
  }

  bool read(TableView data) {
    constexpr int kLastOperator = 21, kLongInteger = 29, kReal = 30;
    constexpr size_t kLongestReal = 16;
    std::vector<int32_t> operands;  // -1 for a real number
    size_t at = 0;
    while (at < data.size()) {
      const int first = data.u8(at);
      if (const auto number = ReadCFFInteger(data, at)) {
        operands.push_back(*number);
      } else if (first == kLongInteger) {
        operands.push_back(data.i32(at + 1));
        at += 5;
      } else if (first == kReal) {
        const size_t start = at++;
        while (at < data.size() && (data.u8(at) & 0xF) != 0xF) ++at;
        if (++at - start > kLongestReal) return false;
        operands.push_back(-1);
      } else {
        const int key = first == kEscape ? kEscape << 8 | data.u8(++at) : first;
        ++at;
        if (first > kLastOperator) return false;
        if (operands.empty() && !std::ranges::count(kArrayOperators, key)) return false;
        if (!fEntries.emplace(key, std::move(operands)).second) return false;
        operands.clear();
      }
    }
    return at == data.size() && operands.empty();
  }

  std::map<int, std::vector<int32_t>> fEntries;
  const bool fIsSound;
};

size_t CFFCheck::Index::offset(size_t item) const {
  size_t value = 0;
  for (size_t i = 0; i < offsetSize; ++i) value = value << 8 | offsets.u8(item * offsetSize + i);
  return value - 1;
}

CFFCheck::Index CFFCheck::readIndex(size_t at) const {
  constexpr size_t kCountSize = 2, kOffsetsAt = 3;
  Index index;
  if (!fTable.holds(at, kCountSize)) return {};
  index.count = fTable.u16(at);
  index.end = at + kCountSize;
  if (index.count == 0) return index;
  index.offsetSize = fTable.u8(at + kCountSize);
  index.offsets = fTable.part(at + kOffsetsAt, (index.count + 1) * index.offsetSize);
  if (index.offsetSize > 4 || !index.offsets || index.offset(0) != 0) return {};
  size_t size = 0;
  for (size_t item = 1; item <= index.count; ++item) {
    if (const size_t before = std::exchange(size, index.offset(item)); size < before) return {};
  }
  const size_t dataAt = at + kOffsetsAt + index.offsets.size();
  if (!fTable.holds(dataAt, size)) return {};
  index.data = fTable.part(dataAt, size);
  index.end = dataAt + size;
  return index;
}

CFFCheck::CFFCheck(TableView table, unsigned glyphCount) : fTable(table), fIsSound(read(glyphCount)) {}

bool CFFCheck::read(unsigned glyphCount) {
  constexpr size_t kMajorAt = 0, kHeaderSizeAt = 2;
  if (fTable.u8(kMajorAt) != 1 || fTable.u8(kHeaderSizeAt) < 4) return false;
  const Index names = readIndex(fTable.u8(kHeaderSizeAt));
  if (names.count != 1 || !names[0] || names[0].size() > 127) return false;
  if (!std::ranges::all_of(names[0].bytes(), [](std::byte c) { return int(c) > ' ' && int(c) <= '~'; }))
    return false;
  const Index tops = readIndex(names.end);
  if (tops.count != 1) return false;
  const Index strings = readIndex(tops.end);
  if (!strings.end) return false;
  fStringCount = strings.count;
  fGlobalSubrs = readIndex(strings.end);
  const Dict top(tops[0], fStringCount);
  if (!fGlobalSubrs.end || !top || !top.lacksOrHas(kFontBBox, 4)) return false;
  fCharstrings = readIndex(top.get(kCharStrings));
  if (fCharstrings.count != glyphCount) return false;
  return top.has(kROS) ? readFontDicts(top) : readPrivate(top);
}

bool CFFCheck::readPrivate(const Dict& owner) {
  const size_t size = owner.get(kPrivate, 0, 2), offset = owner.get(kPrivate, 1, 2);
  if (!fTable.holds(offset, size)) return false;
  const Dict dict(fTable.part(offset, size), fStringCount);
  if (!dict || !dict.lacksOrHas(kDefaultWidthX, 1) || !dict.lacksOrHas(kNominalWidthX, 1)) return false;
  fLocalSubrs.push_back(dict.has(kSubrs) ? readIndex(offset + dict.get(kSubrs)) : Index());
  return !dict.has(kSubrs) || fLocalSubrs.back().end;
}

bool CFFCheck::readFontDicts(const Dict& top) {
  const Index dicts = readIndex(top.get(kFDArray));
  if (dicts.count == 0 || dicts.count > 256) return false;
  for (size_t i = 0; i < dicts.count; ++i) {
    const Dict dict(dicts[i], fStringCount);
    if (!dict || !readPrivate(dict)) return false;
  }
  return hasCharset(top.get(kCharset)) && readFDSelect(top.get(kFDSelect));
}

bool CFFCheck::readFDSelect(size_t offset) {
  struct Range3 {
    BE16 first;
    uint8_t fd;
  };
  const TableView select = fTable.from(offset);
  const size_t glyphCount = fCharstrings.count;
  const int format = select.u8(0);
  if (format == 0) {
    const auto fds = select.array<uint8_t>(1, glyphCount);
    fFDSelect.assign(fds.begin(), fds.end());
  } else if (format == 3) {
    constexpr size_t kCountAt = 1, kRangesAt = 3;
    const auto ranges = select.array<Range3>(kRangesAt, select.u16(kCountAt));
    for (size_t i = 0; i < ranges.size(); ++i) {
      const size_t end = select.u16(kRangesAt + (i + 1) * sizeof(Range3));  // the next range or the sentinel
      if (ranges[i].first != fFDSelect.size() || end < fFDSelect.size()) return false;
      fFDSelect.resize(end, ranges[i].fd);
    }
  }
  return fFDSelect.size() == glyphCount && std::ranges::max(fFDSelect) < fLocalSubrs.size();
}

// Whether a charset of the font's own covers all glyphs.
bool CFFCheck::hasCharset(size_t offset) const {
  constexpr size_t kLastPredefined = 2;
  const TableView charset = fTable.from(offset);
  const size_t format = charset.u8(0);
  if (offset <= kLastPredefined || !charset || format > 2) return false;
  size_t at = 1;
  for (size_t covered = 1; covered < fCharstrings.count; at += sizeof(BE16) + format)
    covered += 1 + (format == 0 ? 0 : format == 1 ? charset.u8(at + 2) : charset.u16(at + 2));
  return at <= charset.size();
}

// --- Charstrings

struct CFFCheck::Walk {
  const Index& localSubrs;
  size_t operands = 0;
  std::optional<int32_t> top = {};  // the last operand, if it is an integer
  size_t stems = 0;
  bool hasMask = false;  // no stems may follow one
  bool hasEnded = false;
  int stepsLeft = 100'000;
};

bool CFFCheck::isSound(unsigned glyph) const {
  if (glyph >= fCharstrings.count) return false;
  Walk state{fLocalSubrs[fFDSelect.empty() ? 0 : fFDSelect[glyph]]};
  return walk(fCharstrings[glyph], 0, state) && state.hasEnded;
}

// Arithmetic and the accented characters of endchar are refused.
bool CFFCheck::walk(TableView charstring, int depth, Walk& state) const {
  constexpr size_t kMostOperands = 48, kFixedSize = 5;
  constexpr int kDeepest = 10, kFixed = 255;
  if (depth > kDeepest) return false;
  size_t at = 0;
  while (at < charstring.size() && !state.hasEnded) {
    if (--state.stepsLeft < 0) return false;
    const int first = charstring.u8(at);
    const auto number = ReadCFFInteger(charstring, at);
    const auto top = std::exchange(state.top, number);
    if (number || first == kFixed) {
      if (!number) at += kFixedSize;
      if (++state.operands > kMostOperands) return false;
      continue;
    }
    ++at;
    switch (first) {
      case kCallSubr:
      case kCallGSubr: {
        const Index& subrs = first == kCallSubr ? state.localSubrs : fGlobalSubrs;
        const int bias = subrs.count < 1240 ? 107 : subrs.count < 33900 ? 1131 : 32768;
        if (!top || size_t(*top + bias) >= subrs.count) return false;
        --state.operands;
        if (!walk(subrs[size_t(*top + bias)], depth + 1, state)) return false;
        continue;
      }
      case kReturn:
        return depth > 0 && at == charstring.size();
      case kEndChar:
        if (state.operands > 1) return false;
        state.hasEnded = true;
        break;
      case kHStem:
      case kVStem:
      case kHStemHM:
      case kVStemHM:
        if (state.hasMask) return false;
        state.stems += state.operands / 2;
        break;
      case kHintMask:
      case kCntrMask:
        if (std::exchange(state.hasMask, true) && state.operands > 0) return false;
        state.stems += state.operands / 2;
        at += (state.stems + 7) / 8;
        break;
      case kEscape:
        if (const int second = charstring.u8(at++); second < kFirstFlex || second > kLastFlex) return false;
        break;
    }
    state.operands = 0;
  }
  return at == charstring.size();
}
