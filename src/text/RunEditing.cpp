// Changing the glyphs of a run.
//
// Every character stays represented by exactly one glyph. What a deleted glyph stood for goes to the glyph of
// the character before it; at the line's start, where there is none, to the glyph of the character after it.
#include <algorithm>

#include "core/TCharStream.h"
#include "text/TRun.h"

PLIndex TRun::DeleteChars(PLIndex lineStart, PLIndex count, const PLIndex* characters) {
  TInlineVector<PLIndex, 30> glyphs;
  for (PLIndex i = 0; i < count; ++i) {
    const PLIndex glyph = GetGlyphIndexForCharIndex<true>(characters[i]);
    if (HasGlyph(glyph) && storageRange.StringIndexAt(glyph) == characters[i]) glyphs.push_back(glyph);
  }
  if (!std::is_sorted(glyphs.begin(), glyphs.end())) std::sort(glyphs.begin(), glyphs.end());
  return DeleteGlyphs(lineStart, PLIndex(glyphs.size()), glyphs.data());
}

PLIndex TRun::DeleteGlyphs(PLIndex lineStart, PLIndex count, const PLIndex* glyphs) {
  if (count < 1) return 0;
  TInlineVector<PLIndex, 30> inTextOrder(glyphs, glyphs + count);
  if (!IsInTextOrder()) {
    std::stable_sort(inTextOrder.begin(), inTextOrder.end(), [&](PLIndex a, PLIndex b) {
      return storageRange.StringIndexAt(a) < storageRange.StringIndexAt(b);
    });
  } else if (IsRightToLeft()) {
    std::reverse(inTextOrder.begin(), inTextOrder.end());
  }
  // From the last one on, so that glyphs that go too pass on what they are given.
  const std::span<const PLIndex> deleted(glyphs, size_t(count));
  PLIndex represented = -1;  // asked once for all the kashidas of a letter
  for (size_t i = inTextOrder.size(); --i > 0;) {
    const PLIndex glyph = inTextOrder[i], character = storageRange.StringIndexAt(glyph);
    if (character == represented || StaysRepresented(glyph, deleted)) {
      represented = character;
      continue;
    }
    const bool isFirst = character <= stringRange.location;
    const PLIndex heir = isFirst ? inTextOrder[0] : GetGlyphIndexForCharIndex<true>(character - 1);
    ExtendGlyph(heir, EndOfGlyph(glyph));
  }
  const PLIndex left =
      StaysRepresented(inTextOrder[0], deleted) ? 0 : BequeathFirst(inTextOrder[0], lineStart);

  if (rareData && !rareData->stretchFactors.empty()) {
    for (PLIndex i = count; i-- > 0;)
      rareData->stretchFactors.erase(rareData->stretchFactors.begin() + glyphs[i]);
  }
  storageRange.DeleteGlyphs(count, glyphs);
  return left;
}

void TRun::ExtendGlyph(PLIndex glyph, PLIndex end) {
  if (EndOfGlyph(glyph) < end)
    storageRange.SetAttachmentCount(glyph, end - storageRange.StringIndexAt(glyph) - 1);
}

// Whether another glyph of the same character stays: some are inserted beside the character's own.
bool TRun::StaysRepresented(PLIndex glyph, std::span<const PLIndex> deleted) const {
  const bool isInserted = storageRange.PropsAt(glyph) & kGlyphInsertionGroup;
  if (glyphOrder == GlyphOrder::Plain || !(isInserted || glyphOrder == GlyphOrder::Repeats)) return false;
  const PLIndex character = storageRange.StringIndexAt(glyph);
  const auto stays = [&](PLIndex other) {
    return storageRange.StringIndexAt(other) == character && IsVisible(other) &&
           !std::binary_search(deleted.begin(), deleted.end(), other);
  };
  for (const int step : {-1, 1}) {
    for (PLIndex other = glyph + step; HasGlyph(other); other += step) {
      if (stays(other)) return true;
      if (std::abs(storageRange.StringIndexAt(other) - character) > (IsInTextOrder() ? 0 : kLongestSyllable))
        break;
    }
  }
  return false;
}

// The characters of the first glyph to go. Answers how many the run before this one must take.
PLIndex TRun::BequeathFirst(PLIndex glyph, PLIndex lineStart) {
  const PLIndex character = storageRange.StringIndexAt(glyph), end = EndOfGlyph(glyph);
  if (character > lineStart) {
    if (character <= stringRange.location) return end - character;
    ExtendGlyph(GetGlyphIndexForCharIndex<true>(character - 1), end);
    return 0;
  }
  if (end >= stringRange.end()) return end - character;
  const PLIndex next = GetGlyphIndexForCharIndex<true>(end);
  const PLIndex nextEnd = EndOfGlyph(next);
  storageRange.SetStringIndex(next, character);
  storageRange.SetAttachmentCount(next, nextEnd - character - 1);
  return 0;
}

// The character is the last one that its glyph stands for.
void TRun::IncrementAttachCountForChar(PLIndex character, PLIndex by) {
  if (GlyphCount() > 0) ExtendGlyph(GetGlyphIndexForCharIndex<true>(character), character + 1 + by);
}

// --- Cutting off

void TRun::TruncateStorageRange(PLRange glyphs) {
  storageRange.SetStorageSubRange(glyphs);
  if (rareData) *rareData = rareData->OfGlyphs(glyphs);
}

void TRun::TruncateBeginToChar(PLIndex character) {
  const PLIndex end = stringRange.end();
  PLIndex glyph = GetGlyphIndexForCharIndex<false>(character);
  if (HasGlyph(glyph) && storageRange.StringIndexAt(glyph) < character)
    character = GetNextChar(character, &glyph);
  TruncateStorageRange(IsRightToLeft() ? PLRange{0, glyph + 1} : PLRange{glyph, GlyphCount() - glyph});
  stringRange = {character, end - character};
}

void TRun::TruncateUnorderedEnd(PLRange range, bool keepsStart, const TCharStream& stream,
                                PLStringCharacterClusterType clusters) {
  while (range.length > 0) {
    const PLIndex edge = keepsStart ? range.end() - 1 : range.location;
    const PLRange cluster = stream.GetClusterRangeAtIndex(edge, clusters);
    if (keepsStart ? cluster.end() <= range.end() : cluster.location >= range.location) break;
    if (keepsStart) {
      range.length = cluster.location - range.location;
    } else {
      PLIndex glyph = GetGlyphIndexForCharIndex<false>(range.location);
      const PLIndex next = std::max(GetNextChar(range.location, &glyph), range.location + 1);
      range = {next, range.end() - next};
    }
  }
  if (range.length <= 0 || GlyphCount() == 0) {
    stringRange.length = 0;
    TruncateStorageRange({0, 0});
    return;
  }
  stringRange = range;
  const PLIndex count = GlyphCount();
  const bool fromFirstGlyph = keepsStart != IsRightToLeft();
  const auto glyphAt = [&](PLIndex i) { return fromFirstGlyph ? i : count - 1 - i; };
  PLIndex kept = 1;
  while (kept < count && range.contains(storageRange.StringIndexAt(glyphAt(kept)))) ++kept;
  TruncateStorageRange({fromFirstGlyph ? 0 : count - kept, kept});
}

// --- Joining and reversing

bool TRun::AbsorbFollowingRun(const TRun& following) {
  if (!storageRange.AbsorbFollowing(following.storageRange)) return false;
  shapingBits |= following.shapingBits;
  return true;
}

void TRun::ReverseGlyphs() {
  for (PLIndex i = 0, j = GlyphCount() - 1; i < j; ++i, --j) storageRange.SwapGlyphs(i, j);
}
