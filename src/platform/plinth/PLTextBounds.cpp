// Grapheme cluster boundaries (UAX #29) and paragraph boundaries.
#include <unicode/ubrk.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <optional>

#include "platform/plinth/PLPerThread.h"
#include "platform/plinth/PLText.h"

namespace {

constexpr char16_t kNonJoiner = 0x200C;
constexpr PLIndex kFarthest = 0x1000;  // no cluster that means anything is longer

// Callers ask for one character after the other, and the iterator keeps the boundaries that it has found.
class ClusterFinder {
 public:
  ~ClusterFinder() { ubrk_close(fIterator); }

  PLRange Find(std::u16string_view text, PLIndex index) {
    if (U_FAILURE(fStatus) || !std::ranges::equal(text, fText)) {  // by memcmp, which == does not use
      fText = text;
      fStatus = U_ZERO_ERROR;
      if (!fIterator) fIterator = ubrk_open(UBRK_CHARACTER, "", nullptr, 0, &fStatus);
      if (fIterator) ubrk_setText(fIterator, fText.data(), int32_t(fText.size()), &fStatus);
    }
    if (U_FAILURE(fStatus)) return {index, 1};
    const PLIndex end = ubrk_following(fIterator, int32_t(index));
    const PLIndex start = ubrk_previous(fIterator);
    return {start, end - start};
  }

 private:
  std::u16string fText;
  UErrorCode fStatus = U_ZERO_ERROR;  // short of memory, the next question tries again
  UBreakIterator* fIterator = nullptr;
};

bool IsPlainLetter(char16_t unit) {
  return !U16_IS_SURROGATE(unit) && u_getIntPropertyValue(unit, UCHAR_GRAPHEME_CLUSTER_BREAK) == U_GCB_OTHER;
}

// Whether a unit joins no neighbour, except as CR LF.
bool StandsAlone(char16_t unit) {
  constexpr char16_t kFirstCombining = 0x300;
  return unit < kFirstCombining || IsPlainLetter(unit);
}

// Most text is answered so, ten times faster than by ICU's iterator.
bool IsAmongUnitsThatStandAlone(const PLString& string, PLIndex index) {
  return StandsAlone(string[index]) && (index == 0 || StandsAlone(string[index - 1])) &&
         (index + 1 == string.length() || StandsAlone(string[index + 1]));
}

PLRange UnitOrLineEnd(const PLString& string, PLIndex index) {
  const auto isLineEnd = [&](PLIndex at) {
    return at >= 0 && at + 1 < string.length() && string[at] == '\r' && string[at + 1] == '\n';
  };
  if (isLineEnd(index)) return {index, 2};
  return isLineEnd(index - 1) ? PLRange{index - 1, 2} : PLRange{index, 1};
}

// The first unit from here on that is no mark. It has to be a plain letter, or lie outside the string.
// Nothing where more rules of UAX #29 may apply: a virama can link consonants.
std::optional<PLIndex> PassMarks(const PLString& string, PLIndex from, int step) {
  constexpr int kMostMarks = 8, kViramaClass = 9;
  for (PLIndex at = from; at != from + step * kMostMarks; at += step) {
    if (at < 0 || at >= string.length()) return at;
    if (U16_IS_SURROGATE(string[at])) break;
    const int32_t kind = u_getIntPropertyValue(string[at], UCHAR_GRAPHEME_CLUSTER_BREAK);
    if (kind == U_GCB_OTHER) return at;
    if (kind != U_GCB_EXTEND && kind != U_GCB_SPACING_MARK) break;
    if (u_getCombiningClass(string[at]) == kViramaClass) break;
  }
  return std::nullopt;
}

// A letter and its marks, between two others of that kind.
std::optional<PLRange> LetterWithMarks(const PLString& string, PLIndex index) {
  const auto letter = PassMarks(string, index, -1);
  if (!letter || *letter < 0 || !PassMarks(string, *letter - 1, -1)) return std::nullopt;
  const auto end = PassMarks(string, index + 1, 1);
  return end ? std::optional(PLRange{*letter, *end - *letter}) : std::nullopt;
}

// A boundary that no context changes, if there is one nearby: an end of the string, or a plain letter that
// follows another one and its marks.
std::optional<PLIndex> CertainBoundary(const PLString& string, PLIndex from, int step) {
  constexpr int kNear = 12;
  for (PLIndex at = from; at != from + step * kNear; at += step) {
    if (at == 0 || at == string.length()) return at;
    if (IsPlainLetter(string[at]) && PassMarks(string, at - 1, -1)) return at;
  }
  return std::nullopt;
}

bool IsHalfOfFlag(const PLString& string, PLIndex index) {
  return index + 1 < string.length() && string[index] == 0xD83C && string[index + 1] >= 0xDDE6 &&
         string[index + 1] <= 0xDDFF;
}

// Where to begin to look for a cluster, mostly the same place for neighbours. Flags are pairs of letters, so
// that it must not be between the two of them; where there are only such letters, all indices see the same
// pairs.
PLIndex StartOfContext(const PLString& string, PLIndex index) {
  PLIndex start = (index / kFarthest - 1) * kFarthest;
  if (start <= 0) return 0;
  if (U16_IS_TRAIL(string[start]) && U16_IS_LEAD(string[start - 1])) ++start;
  while (start < index && IsHalfOfFlag(string, start)) start += 2;
  if (start < index) return start;
  const PLIndex letter = IsHalfOfFlag(string, index) ? index : start - 2;
  return letter - letter % 4 / 2 * 2;
}

PLRange GraphemeCluster(const PLString& string, PLIndex index) {
  if (const auto simple = LetterWithMarks(string, index)) return *simple;
  // ICU looks for several boundaries on both sides of the one that is asked for, so it gets little text.
  const auto nearStart = CertainBoundary(string, index, -1);
  const PLIndex start = nearStart ? *nearStart : StartOfContext(string, index);
  const PLIndex end = CertainBoundary(string, index + 1, 1)
                          .value_or(std::min(string.length(), (index / kFarthest + 2) * kFarthest));
  const PLRange cluster = PLPerThread<ClusterFinder>().Find(
      string.view().substr(size_t(start), size_t(end - start)), index - start);
  return {start + cluster.location, cluster.length};
}

// The cursor stops at each non-joiner, which graphemes take in.
PLRange BetweenNonJoiners(const PLString& string, PLIndex index, PLRange cluster) {
  PLIndex start = index, end = index + 1;
  while (start > cluster.location && string[start] != kNonJoiner) --start;
  while (end < cluster.end() && string[end] != kNonJoiner) ++end;
  return {start, end - start};
}

bool IsParagraphSeparator(char16_t unit) { return unit == '\n' || unit == '\r' || unit == 0x2029; }

}  // namespace

PLRange PLStringGetRangeOfCharacterClusterAtIndex(const PLString* string, PLIndex index,
                                                  PLStringCharacterClusterType type) {
  if (!string || index < 0 || index >= string->length()) return {kPLNotFound, 0};
  if (IsAmongUnitsThatStandAlone(*string, index)) return UnitOrLineEnd(*string, index);
  const PLRange cluster = GraphemeCluster(*string, index);
  const bool isForCursor = type == PLStringCharacterClusterType::CursorMovement ||
                           type == PLStringCharacterClusterType::BackwardDeletion;
  return isForCursor ? BetweenNonJoiners(*string, index, cluster) : cluster;
}

PLParagraphBounds PLStringGetParagraphBounds(const PLString* string, PLRange range) {
  if (!string || !range.isWithin(string->length())) return {0, 0, 0};
  const std::u16string_view text = string->view();
  const auto isInsideLineEnd = [&](size_t at) {
    return at > 0 && at < text.size() && text[at] == '\n' && text[at - 1] == '\r';
  };

  size_t start = size_t(range.location);
  while (start > 0 && (!IsParagraphSeparator(text[start - 1]) || isInsideLineEnd(start))) --start;

  size_t endOfContents = size_t(range.length > 0 ? range.end() - 1 : range.location);
  if (isInsideLineEnd(endOfContents)) --endOfContents;
  while (endOfContents < text.size() && !IsParagraphSeparator(text[endOfContents])) ++endOfContents;

  size_t end = std::min(endOfContents + 1, text.size());
  if (isInsideLineEnd(end)) ++end;
  return {PLIndex(start), PLIndex(end), PLIndex(endOfContents)};
}
