#include "layout/drawing/RunText.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

// In the order of reading, with glyphs in the same direction.
const TRun* Neighbour(const TRun& run, int direction) {
  const TLine& line = *run.line;
  const PLIndex index = line.FindRunWithCharIndex(run.stringRange.location);
  const PLIndex next = index + (run.IsRightToLeft() ? -direction : direction);
  if (next < 0 || next >= line.RunCount() || &line.RunAt(index) != &run) return nullptr;
  const TRun& other = line.RunAt(next);
  return other.GlyphCount() > 0 && other.IsRightToLeft() == run.IsRightToLeft() ? &other : nullptr;
}

// The cluster at the start or end of a run that has glyphs in its neighbour there too.
PLRange ClusterAcross(const TRun& run, int direction) {
  const TRun* const other = Neighbour(run, direction);
  if (!other) return {};
  const bool atRight = (direction > 0) != run.IsRightToLeft();
  const PLIndex character = run.storageRange.StringIndexAt(atRight ? run.GlyphCount() - 1 : 0);
  const PLIndex next = other->storageRange.StringIndexAt(atRight ? 0 : other->GlyphCount() - 1);
  constexpr auto kComposed = PLStringCharacterClusterType::ComposedCharacter;
  const PLRange cluster = PLRangeIntersection(
      run.line->Stream()->GetClusterRangeAtIndex(character, kComposed), run.line->StringRange());
  return cluster.contains(next) ? cluster : PLRange{};
}

double WidthBeyond(const TRun& run, PLRange cluster) {
  double width = 0;
  for (const TRun* next = Neighbour(run, 1); next; next = Neighbour(*next, 1)) {
    const TStorageRange& glyphs = next->storageRange;
    for (PLIndex i = 0; i < glyphs.Length(); ++i) {
      if (!cluster.contains(glyphs.StringIndexAt(i))) return width;
      width += glyphs.AdvanceWidthAt(i);
    }
  }
  return width;
}

bool IsWhitespace(const TRun& run) {
  const PLRange range = run.ShownStringRange();
  TCharStream::Buffer buffer;
  const char16_t* const units = run.line->Stream()->LazyCopyChars(range, buffer);
  return units && range.length > 0 &&
         std::all_of(units, units + range.length, [](char16_t c) { return u_isUWhiteSpace(c); });
}

}  // namespace

RunText::RunText(const TRun* run) {
  if (!run || !run->line || !run->line->Stream() || run->GlyphCount() == 0) return;
  if (run->ShownStringRange().length == 0) return;
  const TStorageRange& glyphs = run->storageRange;
  const PLIndex last = glyphs.Length() - 1;
  fRecord.runIndices = {glyphs.Storage()->_stringIndices + glyphs.Start(), size_t(glyphs.Length())};
  fRecord.rightToLeft = run->IsRightToLeft();
  fRecord.lastAdvance = glyphs.AdvanceWidthAt(last) - glyphs.OriginAt(last).x;
  const TRun* const next = Neighbour(*run, 1);
  fRecord.spaceFollows = next && IsWhitespace(*next);
  const PLRange characters =
      run->line->RunCount() > 1 ? CharactersInWholeClusters(*run) : run->ShownStringRange();
  fRecord.start = characters.location;
  if (const char16_t* const units = run->line->Stream()->LazyCopyChars(characters, fBuffer)) {
    fRecord.characters = {units, size_t(characters.length)};
  } else {
    fRecord.runIndices = {};
  }
}

const DRTextRecord* RunText::From(PLIndex firstGlyph) {
  if (IsEmpty()) return nullptr;
  fRecord.indices = fRecord.runIndices.data() + firstGlyph;
  return &fRecord;
}

// Where a colour parts the glyphs of a cluster, the run that is read first has all the characters, and the
// others have none: the glyphs may be in another order than these.
PLRange RunText::CharactersInWholeClusters(const TRun& run) {
  PLRange characters = run.ShownStringRange();
  if (const PLRange cluster = ClusterAcross(run, -1); cluster.length > 0) {
    Gather(cluster, cluster.end() - 1);
    characters = {cluster.end(), std::max(characters.end() - cluster.end(), PLIndex(0))};
    if (characters.length == 0) return characters;
  }
  if (const PLRange cluster = ClusterAcross(run, 1); cluster.length > 0) {
    Gather(cluster, cluster.location);
    characters = PLRangeUnion(characters, cluster);
    fRecord.lastAdvance += WidthBeyond(run, cluster);
  } else if (const TRun* const next = Neighbour(run, 1)) {
    // The next run takes all of a cluster that begins here without glyphs.
    const PLRange begun = ClusterAcross(*next, 1);
    if (begun.location >= characters.location && begun.contains(characters.end() - 1))
      characters.length = begun.location - characters.location;
  }
  return characters;
}

// Lets the glyphs of a cluster stand for what begins at one character.
void RunText::Gather(PLRange cluster, PLIndex character) {
  if (fIndices.empty()) fIndices.assign(fRecord.runIndices.begin(), fRecord.runIndices.end());
  for (PLIndex& index : fIndices)
    if (cluster.contains(index)) index = character;
  fRecord.runIndices = fIndices;
}
