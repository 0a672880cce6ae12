// Boundaries of graphemes (UAX #29), of the clusters that layout keeps whole, and of paragraphs.
#include <unicode/ubrk.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <optional>

#include "platform/plinth/PLLineEnds.h"
#include "platform/plinth/PLPerThread.h"
#include "platform/plinth/PLText.h"

namespace {

constexpr char16_t kNonJoiner = 0x200C;
constexpr PLIndex kFarthest = 0x1000;  // no cluster that means anything is longer

// A cursor passes graphemes. Layout keeps more together.
enum class Rules { Graphemes, Layout };

// A consonant with a killer (asat), or with the next one below it.
bool EndsBurmeseSyllable(std::u16string_view text, size_t index) {
  constexpr char16_t kDotBelow = 0x1037, kStacker = 0x1039, kKiller = 0x103A;
  const auto isBurmese = [](char16_t unit) { return unit >= 0x1000 && unit <= 0x109F; };
  if (!isBurmese(text[index]) || index == 0 || !isBurmese(text[index - 1])) return false;
  size_t sign = index + 1;
  if (sign < text.size() && text[sign] == kDotBelow) ++sign;
  return sign < text.size() && (text[sign] == kKiller || text[sign] == kStacker) &&
         u_charType(text[index]) == U_OTHER_LETTER;
}

// UAX #29 lets some vowels and tones stand alone, as U+102C in Burmese and U+1A61 in Lanna, so that a cursor
// stops before them. No line begins with one, and no space comes between it and its letter. The same goes for
// the last consonant of a Burmese syllable.
inline int32_t ClusterBreakOf(std::u16string_view text, size_t index, Rules rules) {
  constexpr UChar32 kFirst = 0x1000;
  UChar32 character;
  U16_GET(text, 0, index, text.size(), character);
  const int32_t kind = u_getIntPropertyValue(character, UCHAR_GRAPHEME_CLUSTER_BREAK);
  const bool belongsToLetter =
      kind == U_GCB_OTHER && character >= kFirst && rules == Rules::Layout &&
      (u_charType(character) == U_COMBINING_SPACING_MARK || EndsBurmeseSyllable(text, index));
  return belongsToLetter ? U_GCB_SPACING_MARK : kind;
}

// Whether layout joins two graphemes at their boundary: by a sign that belongs to the letter before it, or as
// a conjunct, of which ICU's graphemes keep those of six scripts. The viramas of Tamil and Sinhala are seen,
// and link letters only with a joiner.
bool IsJoinedInLayout(std::u16string_view text, size_t boundary) {
  constexpr UChar32 kJoiner = 0x200D, kTamilVirama = 0xBCD, kSinhalaVirama = 0xDCA;
  if (boundary == 0 || boundary == text.size()) return false;
  if (ClusterBreakOf(text, boundary, Rules::Layout) == U_GCB_SPACING_MARK)
    return ClusterBreakOf(text, boundary - 1, Rules::Layout) != U_GCB_CONTROL &&
           !PLEndsLine(text[boundary - 1]);
  UChar32 next, before;
  U16_GET(text, 0, boundary, text.size(), next);
  U16_PREV(text, 0, boundary, before);
  if (!(U_GET_GC_MASK(next) & U_GC_L_MASK)) return false;
  const bool hasJoiner = before == kJoiner && boundary > 0;
  if (hasJoiner) U16_PREV(text, 0, boundary, before);
  const int32_t kind = u_getIntPropertyValue(before, UCHAR_INDIC_SYLLABIC_CATEGORY);
  return kind == U_INSC_INVISIBLE_STACKER ||
         (kind == U_INSC_VIRAMA && (hasJoiner || (before != kTamilVirama && before != kSinhalaVirama)));
}

// A Malayalam chillu is a letter by itself, also where it is written with a virama and a joiner.
PLRange WithoutChillus(std::u16string_view text, PLRange cluster, PLIndex index) {
  constexpr char16_t kVirama = 0x0D4D, kJoiner = 0x200D;
  for (PLIndex end = cluster.location + 2; end < cluster.end(); ++end) {
    if (text[size_t(end) - 1] != kJoiner || text[size_t(end) - 2] != kVirama) continue;
    if (index < end) return {cluster.location, end - cluster.location};
    cluster = {end, cluster.end() - end};
  }
  return cluster;
}

// Callers ask for one character after the other, and the iterator keeps the boundaries that it has found.
class ClusterFinder {
 public:
  ~ClusterFinder() { ubrk_close(fIterator); }

  PLRange Find(std::u16string_view text, PLIndex index, Rules rules) {
    if (U_FAILURE(fStatus) || !std::ranges::equal(text, fText)) {  // by memcmp, which == does not use
      fText = text;
      fLast = {};
      fStatus = U_ZERO_ERROR;
      if (!fIterator) fIterator = ubrk_open(UBRK_CHARACTER, "", nullptr, 0, &fStatus);
      if (fIterator) ubrk_setText(fIterator, fText.data(), int32_t(fText.size()), &fStatus);
    }
    if (U_FAILURE(fStatus)) return {index, 1};
    if (!fLast.contains(index) || rules != fRules) {
      PLIndex end = ubrk_following(fIterator, int32_t(index)), start = ubrk_previous(fIterator);
      if (rules == Rules::Layout) {
        while (IsJoinedInLayout(fText, size_t(start))) start = ubrk_previous(fIterator);
        while (IsJoinedInLayout(fText, size_t(end))) end = ubrk_following(fIterator, int32_t(end));
      }
      fLast = {start, end - start};
      if (rules == Rules::Layout && fText[size_t(start)] >> 7 == 0x0D00 >> 7)
        fLast = WithoutChillus(fText, fLast, index);
      fRules = rules;
    }
    return fLast;
  }

 private:
  std::u16string fText;
  UErrorCode fStatus = U_ZERO_ERROR;  // short of memory, the next question tries again
  UBreakIterator* fIterator = nullptr;
  PLRange fLast;  // a cluster may be as long as the text
  Rules fRules = Rules::Graphemes;
};

bool IsPlainLetter(const PLString& string, PLIndex index, Rules rules) {
  return !U16_IS_SURROGATE(string[index]) &&
         ClusterBreakOf(string.view(), size_t(index), rules) == U_GCB_OTHER;
}

// Whether a unit joins no other one of this kind, except as CR LF. Hangul syllables join single jamo.
bool StandsAlone(const PLString& string, PLIndex index, Rules rules) {
  constexpr char16_t kFirstCombining = 0x300, kFirstIdeograph = 0x3400, kLastIdeograph = 0x9FFF;
  constexpr char16_t kFirstSyllable = 0xAC00, kLastSyllable = 0xD7A3;
  const char16_t unit = string[index];
  return unit < kFirstCombining || (unit >= kFirstIdeograph && unit <= kLastIdeograph) ||
         (unit >= kFirstSyllable && unit <= kLastSyllable) || IsPlainLetter(string, index, rules);
}

// Most text is answered so, ten times faster than by ICU's iterator.
bool IsAmongUnitsThatStandAlone(const PLString& string, PLIndex index, Rules rules) {
  return StandsAlone(string, index, rules) && (index == 0 || StandsAlone(string, index - 1, rules)) &&
         (index + 1 == string.length() || StandsAlone(string, index + 1, rules));
}

PLRange UnitOrLineEnd(const PLString& string, PLIndex index) {
  const auto isLineEnd = [&](PLIndex at) {
    return at >= 0 && at + 1 < string.length() && string[at] == '\r' && string[at + 1] == '\n';
  };
  if (isLineEnd(index)) return {index, 2};
  return isLineEnd(index - 1) ? PLRange{index - 1, 2} : PLRange{index, 1};
}

// The first unit from here on that is no mark. It has to be a plain letter, or lie outside the string.
// Nothing where more rules of UAX #29 may apply: a virama can link consonants, unlike the asat of Burmese.
std::optional<PLIndex> PassMarks(const PLString& string, PLIndex from, int step, Rules rules) {
  constexpr int kMostMarks = 8, kViramaClass = 9;
  for (PLIndex at = from; at != from + step * kMostMarks; at += step) {
    if (at < 0 || at >= string.length()) return at;
    if (U16_IS_SURROGATE(string[at])) break;
    const int32_t kind = ClusterBreakOf(string.view(), size_t(at), rules);
    if (kind == U_GCB_OTHER) return at;
    if (kind != U_GCB_EXTEND && kind != U_GCB_SPACING_MARK) break;
    if (u_getCombiningClass(string[at]) == kViramaClass &&
        u_getIntPropertyValue(string[at], UCHAR_INDIC_SYLLABIC_CATEGORY) != U_INSC_PURE_KILLER)
      break;
  }
  return std::nullopt;
}

// A letter and its marks, between two others of that kind.
std::optional<PLRange> LetterWithMarks(const PLString& string, PLIndex index, Rules rules) {
  const auto letter = PassMarks(string, index, -1, rules);
  if (!letter || *letter < 0 || !PassMarks(string, *letter - 1, -1, rules)) return std::nullopt;
  const auto end = PassMarks(string, index + 1, 1, rules);
  return end ? std::optional(PLRange{*letter, *end - *letter}) : std::nullopt;
}

// A boundary that no context changes, if there is one nearby: an end of the string, or a plain letter that
// follows another one and its marks.
std::optional<PLIndex> CertainBoundary(const PLString& string, PLIndex from, int step, Rules rules) {
  constexpr int kNear = 12;
  for (PLIndex at = from; at != from + step * kNear; at += step) {
    if (at == 0 || at == string.length()) return at;
    if (IsPlainLetter(string, at, rules) && PassMarks(string, at - 1, -1, rules)) return at;
  }
  return std::nullopt;
}

bool IsHalfOfFlag(const PLString& string, PLIndex index) {
  return index + 1 < string.length() && string[index] == 0xD83C && string[index + 1] >= 0xDDE6 &&
         string[index + 1] <= 0xDDFF;
}

// Text in which no boundary is certain is looked at in blocks of the longest cluster. No block cuts a
// surrogate pair.
PLIndex StartOfBlock(const PLString& string, PLIndex block) {
  const PLIndex start = std::clamp(block * kFarthest, 0L, string.length());
  const bool isInPair =
      start > 0 && start < string.length() && U16_IS_TRAIL(string[start]) && U16_IS_LEAD(string[start - 1]);
  return isInPair ? start + 1 : start;
}

// Where to begin to look for a cluster, mostly the same place for neighbours. Flags are pairs of letters, so
// that it must not be between the two of them; where there are only such letters, all indices see the same
// pairs.
PLIndex StartOfContext(const PLString& string, PLIndex index) {
  PLIndex start = StartOfBlock(string, index / kFarthest - 1);
  if (start == 0) return 0;
  while (start < index && IsHalfOfFlag(string, start)) start += 2;
  if (start < index) return start;
  const PLIndex letter = IsHalfOfFlag(string, index) ? index : start - 2;
  return letter - letter % 4 / 2 * 2;
}

PLRange FindCluster(const PLString& string, PLIndex index, Rules rules) {
  if (const auto simple = LetterWithMarks(string, index, rules)) return *simple;
  // ICU looks for several boundaries on both sides of the one that is asked for, so it gets little text.
  const auto nearStart = CertainBoundary(string, index, -1, rules);
  const PLIndex start = nearStart ? *nearStart : StartOfContext(string, index);
  const PLIndex end =
      CertainBoundary(string, index + 1, 1, rules).value_or(StartOfBlock(string, index / kFarthest + 2));
  PLRange cluster = PLPerThread<ClusterFinder>().Find(
      string.view().substr(size_t(start), size_t(end - start)), index - start, rules);
  cluster.location += start;
  if (cluster.length <= kFarthest) return cluster;
  // Only a part of it was seen, and another one from further on.
  const PLIndex block = index / kFarthest - (StartOfBlock(string, index / kFarthest) > index);
  const PLIndex first = std::max(cluster.location, StartOfBlock(string, block));
  return {first, std::min(cluster.end(), StartOfBlock(string, block + 1)) - first};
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
  const Rules rules =
      type == PLStringCharacterClusterType::ComposedCharacter ? Rules::Layout : Rules::Graphemes;
  if (IsAmongUnitsThatStandAlone(*string, index, rules)) return UnitOrLineEnd(*string, index);
  const PLRange cluster = FindCluster(*string, index, rules);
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
