#include "frames/TTruncator.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <optional>
#include <utility>

#include "core/TCharStreamIterator.h"
#include "core/ThreadSettings.h"
#include "frames/runs/TTextEncapsulationRun.h"
#include "text/Ranges.h"

namespace {

// The letter spacing after the last glyph, which separates nothing.
double SpaceAfterLastGlyph(const TRun& run) {
  const PLIndex last = run.IsRightToLeft() ? 0 : run.GlyphCount() - 1;
  return run.GlyphCount() > 0 ? run.storageRange.GetInterGlyphsExtraSpace(last) : 0;
}

bool Fits(double width, double room) { return width - room <= LineBreakEpsilon(); }

// Whether the first letters of Arabic text cover what stands before them: the tail of a yeh barree in
// Nastaliq does, and an alef whose width is that of its lam. Letters that stand above the dots of an ellipsis
// do not, nor does the stroke of a kaf.
bool CoversTextBefore(const TRun& run) {
  constexpr PLIndex kLongestReach = 8;                         // letters
  constexpr double kOverhang = 0.2, kDots = 0.1, kTall = 0.6;  // ems
  if (!run.IsRightToLeft()) return false;
  const double em = run.Font().GetSize();
  for (PLIndex i = std::max<PLIndex>(0, run.GlyphCount() - kLongestReach); i < run.GlyphCount(); ++i) {
    double x = run.InitialAdvance().width, y = 0;
    const DRRect ink = run.TRun::GetImageBounds(nullptr, {i, 1}, x, y);
    const bool isTallLetter = ink.size.height > kTall * em && run.storageRange.AdvanceWidthAt(i) > 0;
    if (ink.origin.y < kDots * em && !isTallLetter &&
        ink.origin.x + ink.size.width - run.Width() > kOverhang * em)
      return true;
  }
  return false;
}

}  // namespace

TTruncator::TTruncator(const QLLine& source, TLine& result)
    : fSource(source),
      fRange(source.object.StringRange()),
      fTrailingSpace(source.object.GetTrailingWhitespace()),
      fResult(result) {
  const TLine& line = source.object;
  for (PLIndex i = 0; i < line.RunCount(); ++i) fRuns.push_back({line.RunObjectAt(i), i});
  const auto start = [](const SourceRun& run) { return run.object->run().stringRange.location; };
  if (!std::ranges::is_sorted(fRuns, {}, start)) std::ranges::stable_sort(fRuns, {}, start);
}

void TTruncator::Truncate(double width, QLLineTruncationType type, const QLLine* token,
                          const TLine::TokenHandler& handler) {
  if (fRuns.empty()) return;
  if (width + fTrailingSpace.width >= fSource.object.Width()) {
    const PLIndex end = EndBeforeSpace(fRange.end());
    if (end > fRange.location) {  // white space alone gives way to the token
      Text text = CopyText(fRange.location, end);
      if (!Fits(text.width, width)) CollapseTrailingSpace(text);
      return Append({std::move(text), {}, {end, fRange.end() - end}, 0}, {});
    }
  }
  if (token) {
    TruncateWithToken(width, type, token->object);
  } else {
    TruncateWithTokenHandler(width, type, handler);
  }
}

void TTruncator::TruncateWithToken(double width, QLLineTruncationType type, const TLine& token) {
  Pieces pieces = Keep(type, {}, width - token.Width(), RoomOfEnd::Half, token.RunCount() > 0);
  RunSequence copy;
  for (PLIndex i = 0; i < token.RunCount(); ++i) copy.Append(token.RunObjectAt(i)->CloneEntire());
  Append(std::move(pieces), std::move(copy));
}

// How wide the token is shows only when the cut is known, and the cut depends on the token's width. So the
// text is given all the room at first, and then less of it until both fit. Only the ellipsis of a single run
// is the same wherever that is cut. The characters that are wanted go in any case.
void TTruncator::TruncateWithTokenHandler(double width, QLLineTruncationType type,
                                          const TLine::TokenHandler& handler, PLRange wanted) {
  const auto widthOf = [](const RunSequence& token, bool isAtEnd) {
    return token.width -
           (isAtEnd && !token.IsEmpty() ? token.runs.back()->run().GetTrailingWhitespace().width : 0);
  };
  std::optional<std::pair<Pieces, RunSequence>> fitting;  // with an ellipsis that leaves room for more
  double room = width;
  RunSequence ellipsis;
  if (!handler && fRuns.size() == 1 && type != QLLineTruncationType::Middle) {
    ellipsis = CreateEllipsis(RunAt(fRange.location));
    room -= widthOf(ellipsis, type == QLLineTruncationType::End);
  }
  for (;;) {
    Pieces pieces = Keep(type, wanted, room, RoomOfEnd::AllThatIsLeft, true);
    if (pieces.beginning.IsEmpty() && pieces.end.IsEmpty()) return AppendTokenIfItFits(width, handler);

    PLRange range = pieces.dropped;
    RunSequence token = ellipsis.IsEmpty() ? CreateToken(range, handler) : std::exchange(ellipsis, {});
    const double tokenWidth = widthOf(token, pieces.end.IsEmpty());
    if (!(tokenWidth > 0)) return Append(std::move(pieces), {});
    const double excess = pieces.beginning.width + pieces.end.width + tokenWidth - width;
    if (!Fits(excess, 0)) {
      if (fitting) return Append(std::move(fitting->first), std::move(fitting->second));
      // Always less than before: each of two pieces may be too wide by the epsilon.
      room = std::min(width - tokenWidth, room - excess);
    } else if (range != pieces.dropped) {
      wanted = range;
    } else if (!handler && !fitting && !Fits(width - tokenWidth, room)) {
      room = width - tokenWidth;
      fitting.emplace(std::move(pieces), std::move(token));
    } else {
      return Append(std::move(pieces), std::move(token));
    }
  }
}

void TTruncator::AppendToken(PLRange range, double width) {
  if (!fRuns.empty()) TruncateWithTokenHandler(width, QLLineTruncationType::End, {}, range);
}

// --- What stays

TTruncator::Pieces TTruncator::DropAll() const {
  const bool isRightToLeft = fSource.object.Has(TLine::kLineRightToLeftParagraph);
  return {{}, {}, fRange, uint8_t(isRightToLeft ? 1 : 0)};
}

// The characters that are wanted go in any case. When the middle goes, what stays on one side of it gets the
// room that the other side has no use for.
TTruncator::Pieces TTruncator::Keep(QLLineTruncationType type, PLRange wanted, double room,
                                    RoomOfEnd roomOfEnd, bool hasToken) const {
  const PLIndex limit = wanted.length > 0 ? wanted.location : fRange.end();
  const bool isMiddle = type == QLLineTruncationType::Middle;
  Pieces pieces = DropAll();
  if (type != QLLineTruncationType::Start) {
    KeepBeginning(pieces, limit, isMiddle ? room / 2 : room, hasToken || isMiddle);
    if (!isMiddle) return pieces;
    if (pieces.beginning.IsEmpty()) KeepBeginning(pieces, limit, room, true);
  }
  const double rest = room - pieces.beginning.width;
  KeepEnd(pieces, wanted.end(), isMiddle && roomOfEnd == RoomOfEnd::Half ? std::min(rest, room / 2) : rest);
  if (!isMiddle) return pieces;
  if (pieces.end.IsEmpty() || roomOfEnd == RoomOfEnd::AllThatIsLeft) {
    const PLIndex end = pieces.dropped.end();
    KeepBeginning(pieces, std::min(limit, end), room - pieces.end.width, true);
    pieces.dropped.length = end - pieces.dropped.location;
  }
  if (!pieces.end.IsEmpty()) pieces.level = LevelBetween(pieces.dropped);
  return pieces;
}

// The runs tell how much fits, but for the space behind the last glyph: it counts only when more follows.
void TTruncator::KeepBeginning(Pieces& pieces, PLIndex limit, double room, bool goesOn) const {
  PLIndex end = fRange.location;
  double left = room;
  for (const auto& [object, place] : fRuns) {
    const TRun& run = object->run();
    const PLRange range = run.stringRange;
    if (range.location >= limit) break;
    if (range.end() > limit || !Fits(run.Width() - SpaceAfterLastGlyph(run), left)) {
      left -= run.IsRightToLeft() ? 0 : run.InitialAdvance().width;
      end = range.location + run.CountCharsInWidth({range.location, limit - range.location}, left, 1);
      break;
    }
    end = range.end();
    left -= run.Width();
  }
  for (;; end = ClusterAt(end - 1).location) {
    end = EndBeforeSpace(end);
    pieces.beginning = CopyText(fRange.location, end);
    pieces.dropped = {end, fRange.end() - end};
    if (pieces.beginning.IsEmpty()) break;
    const double space = goesOn ? 0 : SpaceAfterLastGlyph(pieces.beginning.parts.back().object->run());
    if (Fits(pieces.beginning.width - space, room)) break;
  }
}

void TTruncator::KeepEnd(Pieces& pieces, PLIndex limit, double room) const {
  limit = std::max(limit, pieces.dropped.location);
  PLIndex start = fRange.end();
  double left = room + fTrailingSpace.width;
  for (size_t i = fRuns.size(); i-- > 0;) {
    const TRun& run = fRuns[i].object->run();
    const PLRange range = run.stringRange;
    if (range.end() <= limit && range.length > 0) break;
    if (range.location < limit || !Fits(run.Width(), left)) {
      start = range.end() - run.CountCharsInWidth({limit, range.end() - limit}, left, -1);
      break;
    }
    start = range.location;
    left -= run.Width();
  }
  for (;; start = ClusterAt(start).end()) {
    start = StartAfterSpace(start);
    pieces.end = {};
    pieces.dropped.length = start - pieces.dropped.location;
    if (start >= fRange.end()) break;
    pieces.end = CopyText(start, fRange.end() + 1);  // with a hyphen, which stands behind the last character
    pieces.end.width -= fTrailingSpace.width;
    if (Fits(pieces.end.width, room) && !CoversTextBefore(pieces.end.parts.front().object->run())) break;
  }
  CollapseTrailingSpace(pieces.end);
}

// With the tracking behind the last letter, it would make the line wider than it may be. A tab there holds
// nothing in place, either, when the text before it has moved.
void TTruncator::CollapseTrailingSpace(Text& end) const {
  const PLIndex start = fRange.end() - fTrailingSpace.characters;
  for (const Text::Part& part : end.parts) {
    TRun& run = part.object->run();
    TStorageRange& glyphs = run.storageRange;
    if (run.stringRange.end() < start) continue;
    glyphs.DetachStorage();
    if (fTrailingSpace.width > 0 && glyphs.Level() == 0 && run.stringRange.contains(start - 1)) {
      const PLIndex letter = run.GetGlyphIndexForCharIndex<false>(start - 1);
      const DRSize advance = glyphs.AdvanceAt(letter);
      glyphs.SetAdvance(letter, {advance.width - run.GetTrackingAfter(letter), advance.height});
    }
    for (PLIndex i = 0; i < glyphs.Length(); ++i) {
      if (glyphs.StringIndexAt(i) < start || !(glyphs.PropsAt(i) & kGlyphWhitespace)) continue;
      glyphs.SetProps(i, glyphs.PropsAt(i) & ~uint32_t(kGlyphTab));
      glyphs.SetAdvance(i, {0, glyphs.AdvanceAt(i).height});
    }
  }
}

// Where invisible characters link the clusters of a whole line, those of its characters lie within one
// another. They are gone through in larger and larger steps.
PLIndex TTruncator::EndBeforeSpace(PLIndex end) const {
  for (PLIndex step = 1; end > fRange.location;) {
    const PLRange last = ClusterAt(std::max(end - step, fRange.location));
    const bool goesOn = last.end() > end;
    if (step == 1 && !goesOn && !IsBlank(last)) break;
    if (step == 1 || goesOn) end = std::max(last.location, fRange.location);
    step = goesOn ? 2 * step : 1;
  }
  return end;
}

PLIndex TTruncator::StartAfterSpace(PLIndex start) const {
  while (start < fRange.end()) {
    const PLRange first = ClusterAt(start);
    if (first.location >= start && !IsBlank(first)) break;
    start = std::min(first.end(), fRange.end());
  }
  return start;
}

TTruncator::Text TTruncator::CopyText(PLIndex start, PLIndex end) const {
  Text copy;
  for (const auto& [object, place] : fRuns) {
    const PLRange range = object->run().stringRange;
    if (range.location >= end) break;
    if (range.end() <= start && range.length > 0) continue;
    const PLRange part = PLRangeIntersection(range, {start, end - start});
    TPLRef<QLRun> piece = object->CloneEntire();
    if (part.length < range.length) {
      piece->run().TruncateUnorderedEnd(part, part.location == range.location, *fSource.object.Stream(),
                                        PLStringCharacterClusterType::ComposedCharacter);
      if (piece->run().GlyphCount() == 0) continue;
    }
    copy.width += piece->run().Width();
    copy.parts.push_back({std::move(piece), place});
  }
  if (!copy.IsEmpty() && start > fRange.location) ClosePlatter(copy, copy.parts.front(), true);
  if (!copy.IsEmpty() && end < fRange.end()) ClosePlatter(copy, copy.parts.back(), false);
  return copy;
}

void TTruncator::ClosePlatter(Text& text, Text::Part& part, bool isAtStart) const {
  auto* const run = dynamic_cast<TTextEncapsulationRun*>(&part.object->run());
  if (!run) return;
  using enum TTextEncapsulationRun::Side;
  const PLRange whole = fSource.object.RunAt(part.place).stringRange, kept = run->stringRange;
  const bool isCut = isAtStart ? kept.location > whole.location : kept.end() < whole.end();
  const double before = run->Width();
  run->ClosePlatter(isAtStart != run->IsRightToLeft() ? Left : Right, isCut);
  text.width += run->Width() - before;
}

// --- The text, by its characters

const TRun& TTruncator::RunAt(PLIndex index) const {
  const auto after = std::upper_bound(
      fRuns.begin() + 1, fRuns.end(), index,
      [](PLIndex i, const SourceRun& run) { return i < run.object->run().stringRange.location; });
  return after[-1].object->run();
}

// What stands in place of the characters parts the text on both sides of them, so it stays outside of words
// that run the other way.
uint8_t TTruncator::LevelBetween(PLRange dropped) const {
  uint8_t lowest = RunAt(dropped.location).storageRange.Level();
  for (const auto& [object, place] : fRuns) {
    const TRun& run = object->run();
    if (run.stringRange.location <= dropped.end() && run.stringRange.end() >= dropped.location)
      lowest = std::min(lowest, run.storageRange.Level());
  }
  return lowest;
}

// A base with ruby stays or goes as a whole, too. Invisible characters share a glyph with the text before
// them, but that can go without them: a zero width space stands between words.
PLRange TTruncator::ClusterAt(PLIndex index) const {
  const TLine& line = fSource.object;
  if (const PLRange whole = line.GetIndivisibleRange(index); whole.length > 1) return whole;
  constexpr auto kType = PLStringCharacterClusterType::ComposedCharacter;
  PLRange cluster = line.GetClusterRange(*line.Stream(), index, kType).characters;
  if (!cluster.contains(index)) return {index, 1};
  TCharStreamIterator characters(*line.Stream());
  for (PLIndex last = cluster.end() - 1; last > index; --last) {
    const bool isInvisible =
        u_hasBinaryProperty(characters.GetChar(last), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
    if (!isInvisible || line.Stream()->GetClusterRangeAtIndex(last, kType).location != last) break;
    cluster.length = last - cluster.location;
  }
  return cluster;
}

// White space, or invisible characters.
bool TTruncator::IsBlank(PLRange cluster) const {
  for (PLIndex index = cluster.location; index < cluster.end(); ++index) {
    const TRun& run = RunAt(index);
    if (!run.stringRange.contains(index) || run.GlyphCount() == 0) continue;
    const PLIndex glyph = run.GetGlyphIndexForCharIndex<true>(index);
    if (!run.storageRange.IsDeleted(glyph) && !(run.storageRange.PropsAt(glyph) & kGlyphWhitespace))
      return false;
  }
  return true;
}

// --- The truncation token

// The handler may widen the truncated range, but the token must still cover all that was dropped.
RunSequence TTruncator::CreateToken(PLRange& dropped, const TLine::TokenHandler& handler) const {
  const TRun& replaced = RunAt(dropped.location);
  if (!handler) return CreateEllipsis(replaced);
  PLRange asked = dropped;
  const auto run = PLAdopt(handler(&fSource, &asked, replaced.attributes.GetDictionary()));
  asked = PLRangeIntersection(asked, fRange);
  if (asked.length > 0) dropped = PLRangeUnion(asked, dropped);
  RunSequence token;
  if (run) token.Append(run->CloneEntire());
  return token;
}

// In place of all the text.
void TTruncator::AppendTokenIfItFits(double width, const TLine::TokenHandler& handler) {
  PLRange range = fRange;
  RunSequence token = CreateToken(range, handler);
  if (Fits(token.width, width)) Append(DropAll(), std::move(token));
}

// The text keeps the order that it has in the source. The token goes among it by its bidi level (UAX #9, L2):
// with that of the paragraph it stands outermost.
void TTruncator::Append(Pieces pieces, RunSequence token) {
  Text &beginning = pieces.beginning, &end = pieces.end;
  if (!token.IsEmpty()) {
    PutTokenInPlace(token, pieces.dropped, pieces.level);
  } else if (!beginning.IsEmpty() && pieces.dropped.length > 0) {
    TRun& last = beginning.parts.back().object->run();
    last.storageRange.DetachStorage();
    last.IncrementAttachCountForChar(last.stringRange.end() - 1, pieces.dropped.length);
    last.EnsureRareData().truncatedFrom = last.ShownStringRange().end();
    last.stringRange.length += pieces.dropped.length;
  }

  const auto levelOf = [](const Text::Part& part) { return part.object->run().storageRange.Level(); };
  size_t leftOfToken = 0;
  uint8_t level = pieces.level;
  for (size_t i = beginning.parts.size(); i-- > 0;) {
    level = std::min(level, levelOf(beginning.parts[i]));
    leftOfToken += !(level & 1);
  }
  level = pieces.level;
  for (const Text::Part& part : end.parts) {
    level = std::min(level, levelOf(part));
    leftOfToken += level & 1;
  }

  auto& parts = beginning.parts;
  parts.insert(parts.end(), end.parts.begin(), end.parts.end());
  std::ranges::sort(parts, {}, [](const Text::Part& part) {
    const TRun& run = part.object->run();  // one may have lost its middle
    return std::pair(part.place, run.IsRightToLeft() ? -run.stringRange.location : run.stringRange.location);
  });
  for (size_t i = 0; i <= parts.size(); ++i) {
    if (i == leftOfToken)
      for (TPLRef<QLRun>& run : token.runs) fResult.AppendRun(std::move(run));
    if (i < parts.size()) fResult.AppendRun(std::move(parts[i].object));
  }
  fResult.SetStringRange(fRange);
  fResult.LinkRunsAsIn(fSource.object);
}
