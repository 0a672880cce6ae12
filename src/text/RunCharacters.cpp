// Maps the characters of a run to its glyphs and back.
//
// Most glyphs stand where they would if every character had one, so that index is tried first. Otherwise
// monotonic string indices are bisected, and others are searched outward from where they should be.
#include <algorithm>

#include "text/TRun.h"

namespace {

constexpr PLIndex kReach = 16;  // how far shaping moves a glyph, but for rare cases

}  // namespace

// Positions count the glyphs in logical order: from the last one on when the run is right-to-left. The same
// function takes a position back to its glyph.
PLIndex TRun::PositionOfGlyph(PLIndex glyph) const {
  return IsRightToLeft() ? GlyphCount() - 1 - glyph : glyph;
}

// The first position that stands for the character or a later one. Where glyphs are not in the order of
// the text, it is one near that.
PLIndex TRun::FindPosition(PLIndex character) const {
  PLIndex first = 0;
  for (PLIndex count = GlyphCount(); count > 0;) {
    const PLIndex half = count / 2;
    if (CharacterAtPosition(first + half) < character) {
      first += half + 1;
      count -= half + 1;
    } else {
      count = half;
    }
  }
  return first;
}

// --- From a character to its glyph

template <bool withDeleted>
PLIndex TRun::GetGlyphIndexForCharIndex(PLIndex character) const {
  const PLIndex count = GlyphCount();
  if (count == 0) return 0;
  const PLIndex guess = PositionOfGlyph(std::clamp(character - stringRange.location, 0L, count - 1));
  const PLIndex found = storageRange.StringIndexAt(guess);
  if (found == character) return guess;
  if (!IsInTextOrder()) return FindUnorderedGlyph(character, 1, withDeleted);
  if (!withDeleted && found < character) {
    const bool isAttached = EndOfGlyph(guess) > character;
    return isAttached ? guess : FindGlyphIndex(character, 1);
  }
  PLIndex position = FindPosition(character);
  if (position == count || (position > 0 && CharacterAtPosition(position) > character)) --position;
  return PositionOfGlyph(position);
}
template PLIndex TRun::GetGlyphIndexForCharIndex<false>(PLIndex) const;
template PLIndex TRun::GetGlyphIndexForCharIndex<true>(PLIndex) const;

// The visible glyph that stands for the character. Of several it is the first one in the direction.
PLIndex TRun::FindGlyphIndex(PLIndex character, int direction) const {
  const PLIndex count = GlyphCount();
  if (count == 0) return 0;
  if (!IsInTextOrder()) return FindUnorderedGlyph(character, direction, false);
  PLIndex position = FindPosition(direction > 0 ? character : character + 1);
  if (direction > 0) {
    for (PLIndex p = position; p < count && CharacterAtPosition(p) == character; ++p)
      if (IsVisible(PositionOfGlyph(p))) return PositionOfGlyph(p);
  }
  while (--position >= 0)
    if (IsVisible(PositionOfGlyph(position))) return PositionOfGlyph(position);
  return PositionOfGlyph(0);
}

// The only glyph that stands for the character, when it is near the position. The nearest ones are asked
// first.
std::optional<PLIndex> TRun::FindNearbyGlyph(PLIndex character, PLIndex position) const {
  for (PLIndex step = 0; step <= 2 * kReach; ++step) {
    position += step % 2 ? step : -step;
    if (!HasGlyph(position)) continue;
    const PLIndex glyph = PositionOfGlyph(position), first = storageRange.StringIndexAt(glyph);
    if (first > character || (storageRange.PropsAt(glyph) & kGlyphInsertionGroup)) continue;
    if (first == character || EndOfGlyph(glyph) > character) return glyph;
  }
  return {};
}

// Among some positions, the glyph of the character or else of the nearest one before it.
std::optional<PLIndex> TRun::FindGlyphAmong(PLRange positions, PLIndex character, int direction,
                                            bool withDeleted) const {
  std::optional<PLIndex> best;
  PLIndex bestCharacter = -1;
  for (PLIndex i = 0; i < positions.length && bestCharacter != character; ++i) {
    const PLIndex glyph = PositionOfGlyph(direction > 0 ? positions.location + i : positions.end() - 1 - i);
    const PLIndex found = storageRange.StringIndexAt(glyph);
    if (found > character || found <= bestCharacter || !(withDeleted || IsVisible(glyph))) continue;
    best = glyph;
    bestCharacter = found;
  }
  return best;
}

PLIndex TRun::FindUnorderedGlyph(PLIndex character, int direction, bool withDeleted) const {
  const PLIndex position = FindPosition(character);
  for (PLIndex c = character; c >= stringRange.location;) {
    const std::optional<PLIndex> glyph = FindNearbyGlyph(c, position);
    if (!glyph) break;
    if (withDeleted || IsVisible(*glyph)) return *glyph;
    c = storageRange.StringIndexAt(*glyph) - 1;  // the visible glyph before a deleted one stands for it
  }
  // All of the run is searched only when the character's glyphs are not among those of its neighbours.
  PLIndex start = position, end = position;
  while (start > 0 && CharacterAtPosition(start - 1) >= character - kLongestSyllable) --start;
  while (end < GlyphCount() && CharacterAtPosition(end) <= character + kLongestSyllable) ++end;
  const PLRange near{start, end - start};
  std::optional<PLIndex> glyph = FindGlyphAmong(near, character, direction, true);
  if (glyph && EndOfGlyph(*glyph) <= character) glyph.reset();
  if (glyph && !withDeleted && !IsVisible(*glyph)) glyph = FindGlyphAmong(near, character, direction, false);
  if (!glyph) glyph = FindGlyphAmong({0, GlyphCount()}, character, direction, withDeleted);
  return glyph.value_or(PositionOfGlyph(0));
}

// --- From character to character

PLIndex TRun::GetNextChar(PLIndex character, PLIndex* glyph) const {
  const PLIndex from = character;
  do {
    if (IsInTextOrder()) {
      *glyph += IsRightToLeft() ? -1 : 1;
      character = HasGlyph(*glyph) ? storageRange.StringIndexAt(*glyph) : stringRange.end();
    } else {
      character = FindNextGlyphIndex(character, glyph);
    }
  } while (HasGlyph(*glyph) &&
           (!IsVisible(*glyph) || (character == from && glyphOrder != GlyphOrder::Plain)));
  return character;
}

PLIndex TRun::GetPrevChar(PLIndex character, PLIndex* glyph) const {
  const PLIndex from = character;
  do {
    if (IsInTextOrder()) {
      *glyph -= IsRightToLeft() ? -1 : 1;
      character = HasGlyph(*glyph) ? storageRange.StringIndexAt(*glyph) : stringRange.location - 1;
    } else {
      character = FindPrevGlyphIndex(character, glyph);
    }
  } while (HasGlyph(*glyph) &&
           (!IsVisible(*glyph) || (character == from && glyphOrder != GlyphOrder::Plain)));
  return character;
}

// A further glyph of the same character, when some were inserted there.
std::optional<PLIndex> TRun::FindInGroup(PLIndex character, PLIndex glyph, int direction) const {
  if (!HasGlyph(glyph) || !(storageRange.PropsAt(glyph) & kGlyphInsertionGroup)) return {};
  const int step = IsRightToLeft() ? -direction : direction;
  for (PLIndex g = glyph + step; HasGlyph(g); g += step) {
    const PLIndex distance = std::abs(storageRange.StringIndexAt(g) - character);
    if (distance == 0 && IsVisible(g)) return g;
    if (distance > kLongestSyllable) break;
  }
  return {};
}

PLIndex TRun::FindNextGlyphIndex(PLIndex character, PLIndex* glyph) const {
  if (const auto further = FindInGroup(character, *glyph, 1)) {
    *glyph = *further;
    return character;
  }
  PLIndex next = character + 1;
  if (HasGlyph(*glyph)) next = std::max(next, EndOfGlyph(*glyph));
  for (; next < stringRange.end() && GlyphCount() > 0; ++next) {
    const auto nearby = FindNearbyGlyph(next, PositionOfGlyph(*glyph) + 1);
    PLIndex found = nearby ? *nearby : GetGlyphIndexForCharIndex<true>(next);
    if (storageRange.PropsAt(found) & kGlyphInsertionGroup) found = FindGlyphIndex(next, 1);
    if (storageRange.StringIndexAt(found) != next || !IsVisible(found)) continue;
    *glyph = found;
    return next;
  }
  *glyph = PositionOfGlyph(GlyphCount());
  return std::max(stringRange.end(), next);
}

PLIndex TRun::FindPrevGlyphIndex(PLIndex character, PLIndex* glyph) const {
  if (const auto further = FindInGroup(character, *glyph, -1)) {
    *glyph = *further;
    return character;
  }
  for (PLIndex previous = character - 1; previous >= stringRange.location && GlyphCount() > 0;) {
    const PLIndex found = FindGlyphIndex(previous, -1), first = storageRange.StringIndexAt(found);
    if (first > previous || !IsVisible(found)) break;
    if (found != *glyph) {
      *glyph = found;
      return first;
    }
    previous = first - 1;
  }
  *glyph = PositionOfGlyph(-1);
  return stringRange.location - 1;
}

std::pair<PLIndex, PLIndex> TRun::ResolveCharIndex(PLIndex character) const {
  PLIndex glyph = GetGlyphIndexForCharIndex<false>(character);
  const PLIndex next = GetNextChar(character, &glyph);
  if (next >= stringRange.end()) {
    const PLIndex last = GetGlyphIndexForCharIndex<false>(stringRange.end() - 1);
    if (HasGlyph(last) && IsVisible(last)) return {storageRange.StringIndexAt(last), last};
  }
  const PLIndex first = GetPrevChar(next, &glyph);
  return {first, glyph};
}

// --- Stretches of characters

bool TRun::IsRangeMonotonic(PLRange range) const {
  if (IsInTextOrder() || range.length <= 0 || GlyphCount() == 0) return true;
  const PLIndex first = PositionOfGlyph(GetGlyphIndexForCharIndex<false>(range.location));
  const PLIndex last = PositionOfGlyph(GetGlyphIndexForCharIndex<false>(range.end() - 1));
  if (last < first) return false;
  PLIndex expected = CharacterAtPosition(first);
  for (PLIndex p = first; p <= last; ++p) {
    const PLIndex glyph = PositionOfGlyph(p);
    if (CharacterAtPosition(p) != expected || (storageRange.PropsAt(glyph) & kGlyphInsertionGroup))
      return false;
    expected += storageRange.AttachmentCountAt(glyph) + 1;
  }
  return true;
}

bool TRun::IsReorderedAcross(PLIndex character) const {
  if (glyphOrder != GlyphOrder::NonMonotonic || character <= stringRange.location ||
      character >= stringRange.end())
    return false;
  for (PLIndex p = 1; p < GlyphCount(); ++p)
    if (CharacterAtPosition(p) < character && CharacterAtPosition(p - 1) >= character) return true;
  return false;
}

// The range without a cluster that began before it. Its length with all of its last cluster goes to length.
PLRange TRun::NormalizeRange(PLRange range, PLIndex* length) const {
  *length = 0;
  if (range.length <= 0 || GlyphCount() == 0) return range;
  const PLIndex last = GetGlyphIndexForCharIndex<false>(std::min(range.end(), stringRange.end()) - 1);
  const PLIndex end = EndOfGlyph(last);
  if (range.location != stringRange.location) {
    while (range.location < end &&
           storageRange.StringIndexAt(GetGlyphIndexForCharIndex<false>(range.location)) != range.location) {
      ++range.location;
      --range.length;
    }
  }
  *length = end - range.location;
  return range;
}

PLIndex TRun::GetTrailingBaseChar() const {
  PLIndex glyph = PositionOfGlyph(GlyphCount()), character = stringRange.end();
  while ((character = GetPrevChar(character, &glyph)) >= stringRange.location && HasGlyph(glyph)) {
    const bool isInserted = storageRange.PropsAt(glyph) & (kGlyphInserted | kGlyphInsertedAsKashida);
    if (!IsMark(glyph) && !isInserted) return character;
  }
  return stringRange.location - 1;
}

PLRange TRun::GetNextUnmappedCharRange(PLIndex from) const {
  const PLRange glyphs = storageRange.GetNextUnmappedGlyphRange(GetGlyphIndexForCharIndex<false>(from));
  if (glyphs.length == 0) return {};
  const PLIndex first = storageRange.StringIndexAt(glyphs.location), last = glyphs.end() - 1;
  return {first, EndOfGlyph(last) - first};
}
