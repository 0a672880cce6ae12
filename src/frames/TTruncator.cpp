#include "frames/TTruncator.h"

#include <algorithm>

#include "core/ThreadSettings.h"
#include "layout/model/Ranges.h"
#include "layout/typesetting/TRunReorder.h"

namespace {

double WidthOf(const TRun& run) { return run.storageRange.Width() + run.InitialAdvance().width; }

// The letter spacing after the last glyph, which separates nothing.
double SpaceAfterLastGlyph(const TRun& run) {
  const PLIndex last = run.IsRightToLeft() ? 0 : run.GlyphCount() - 1;
  return run.GlyphCount() > 0 ? run.storageRange.GetInterGlyphsExtraSpace(last) : 0;
}

bool Fits(double width, double room) { return width - room <= LineBreakEpsilon(); }

}  // namespace

TTruncator::TTruncator(const QLLine& source, TLine& result)
    : fSource(source),
      fRange(source.object.StringRange()),
      fTrailingSpace(source.object.GetTrailingWhitespace().width),
      fResult(result) {
  const TLine& line = source.object;
  for (PLIndex i = 0; i < line.RunCount(); ++i) fRuns.push_back(line.RunObjectAt(i));
  std::stable_sort(fRuns.begin(), fRuns.end(), [](const QLRun* a, const QLRun* b) {
    return a->run().stringRange.location < b->run().stringRange.location;
  });
  fResult.SetStringRange(fRange);
  fResult.SetFlag(TLine::kLineVertical, line.Has(TLine::kLineVertical));
  fResult.SetFlag(TLine::kLineGlyphFixups, line.Has(TLine::kLineGlyphFixups));
}

void TTruncator::Truncate(double width, QLLineTruncationType type, const QLLine* token,
                          const TLine::TokenHandler& handler) {
  if (fRuns.empty()) return;
  if (width + fTrailingSpace >= fSource.object.Width()) {
    Append({CopyText(fRange.location, EndBeforeSpace(fRange.end())), {}, {}, 0}, {});
  } else if (token) {
    TruncateWithToken(width, type, token->object);
  } else {
    TruncateWithTokenHandler(width, type, handler);
  }
}

// White space at the line's end has its own room, outside the width.
void TTruncator::TruncateWithToken(double width, QLLineTruncationType type, const TLine& token) {
  double room = width - token.Width();
  if (type == QLLineTruncationType::Middle) room /= 2;
  const bool keepsEnd = type == QLLineTruncationType::Start || type == QLLineTruncationType::Middle;
  Pieces pieces = DropAll();
  if (type != QLLineTruncationType::Start) {
    KeepBeginning(pieces, fRange.end(), room);
    pieces.level = LevelAt(pieces.dropped.location);
  }
  if (keepsEnd) {
    KeepEnd(pieces, fRange.location, room + fTrailingSpace);
    pieces.level = std::max(pieces.level, LevelAt(pieces.dropped.end() - 1));
  }

  RunSequence copy;
  for (PLIndex i = 0; i < token.RunCount(); ++i) copy.Append(token.RunObjectAt(i)->CloneEntire());
  Append(std::move(pieces), std::move(copy));
}

// How wide the token is shows only when the cut is known, and the cut depends on the token's width. So the
// text is given all the room at first, and then less of it until both fit.
void TTruncator::TruncateWithTokenHandler(double width, QLLineTruncationType type,
                                          const TLine::TokenHandler& handler) {
  const bool keepsBeginning = type != QLLineTruncationType::Start;
  const bool keepsEnd = type == QLLineTruncationType::Start || type == QLLineTruncationType::Middle;
  double beginning = !keepsBeginning ? 0 : keepsEnd ? width / 2 : width;
  double end = width - beginning + fTrailingSpace;
  PLRange wanted{fRange.end(), -fRange.length};  // by the handler; nothing yet
  for (;;) {
    Pieces pieces = DropAll();
    if (keepsBeginning) KeepBeginning(pieces, wanted.location, beginning);
    if (keepsEnd) KeepEnd(pieces, wanted.end(), beginning - pieces.beginning.width + end);
    if (keepsBeginning ? pieces.beginning.IsEmpty() : pieces.end.IsEmpty())
      return AppendTokenIfItFits(DropAll(), width, handler);
    pieces.level = LevelAt(pieces.dropped.location);
    if (keepsEnd && pieces.end.IsEmpty()) return AppendTokenIfItFits(std::move(pieces), width, handler);

    PLRange range = pieces.dropped;
    RunSequence token = CreateToken(range, handler);
    const double endWidth = pieces.end.IsEmpty() ? 0 : pieces.end.width - fTrailingSpace;
    const double text = pieces.beginning.width + endWidth;
    const double overhang =
        keepsEnd || token.IsEmpty() ? 0 : token.runs.back()->run().GetTrailingWhitespace().width;
    const double tokenWidth = token.width - overhang;
    if (!(tokenWidth > 0)) return Append(std::move(pieces), {});

    const double excess = text + tokenWidth - width;
    if (excess > std::max(LineBreakEpsilon(), 0.0)) {
      if (!(text > 0)) return;  // the token alone is too wide
      // Glyphs that shaping reordered may stay with the text however little room it is given.
      if (!((keepsBeginning ? beginning : end) >= 0)) return AppendTokenIfItFits(DropAll(), width, handler);
      const double less = std::max(tokenWidth, excess) / text;
      beginning -= less * pieces.beginning.width;
      end -= less * endWidth;
    } else if (range != pieces.dropped) {
      wanted = range;
    } else {
      return Append(std::move(pieces), std::move(token));
    }
  }
}

void TTruncator::AppendToken(PLRange range, double width) {
  if (fRuns.empty()) return;
  Pieces pieces = DropAll();
  KeepBeginning(pieces, range.location, width);
  if (pieces.beginning.IsEmpty()) return AppendTokenIfItFits(DropAll(), width, {});
  pieces.level = LevelAt(pieces.dropped.location);
  pieces.dropped.length = range.end() - pieces.dropped.location;
  Append(std::move(pieces), CreateEllipsis(RunAt(range.location)));
}

// --- What stays

TTruncator::Pieces TTruncator::DropAll() const {
  const bool isRightToLeft = fSource.object.Has(TLine::kLineRightToLeftParagraph);
  return {{}, {}, fRange, uint8_t(isRightToLeft ? 1 : 0)};
}

void TTruncator::KeepBeginning(Pieces& pieces, PLIndex limit, double width) const {
  PLIndex end = fRange.location;
  for (const QLRun* object : fRuns) {
    const TRun& run = object->run();
    const PLRange range = run.stringRange;
    if (range.location >= limit) break;
    if (range.end() > limit || !Fits(WidthOf(run) - SpaceAfterLastGlyph(run), width)) {
      width -= run.IsRightToLeft() ? 0 : run.InitialAdvance().width;
      end = range.location + run.CountCharsInWidth({range.location, limit - range.location}, width, 1);
      break;
    }
    end = range.end();
    width -= WidthOf(run);
  }
  end = EndBeforeSpace(end);
  pieces.beginning = CopyText(fRange.location, end);
  pieces.dropped = {end, pieces.dropped.end() - end};
}

void TTruncator::KeepEnd(Pieces& pieces, PLIndex limit, double width) const {
  limit = std::max(limit, pieces.dropped.location);
  PLIndex start = fRange.end();
  for (size_t i = fRuns.size(); i-- > 0;) {
    const TRun& run = fRuns[i]->run();
    const PLRange range = run.stringRange;
    if (range.end() <= limit && range.length > 0) break;
    if (range.location < limit || !Fits(WidthOf(run), width)) {
      start = range.end();
      if (!run.IsIndivisible()) start -= run.CountCharsInWidth({limit, range.end() - limit}, width, -1);
      break;
    }
    start = range.location;
    width -= WidthOf(run);
  }
  start = StartAfterSpace(start);
  // A hyphen stands behind the last character.
  if (start < fRange.end()) pieces.end = CopyText(start, fRange.end() + 1);
  pieces.dropped.length = start - pieces.dropped.location;
}

PLIndex TTruncator::EndBeforeSpace(PLIndex end) const {
  while (end > fRange.location) {
    const auto last = GetCharacter(end - 1);
    PLIndex better = end;
    if (last && last->isSpace) {
      better = last->start;
    } else if (end < fRange.end()) {
      better = ClusterAt(end).location;
    }
    if (better >= end) break;
    end = std::max(better, fRange.location);
  }
  return end;
}

PLIndex TTruncator::StartAfterSpace(PLIndex start) const {
  while (start > fRange.location && start < fRange.end()) {
    const auto first = GetCharacter(start);
    PLIndex better = start;
    if (first && first->isSpace) {
      better = first->end;
    } else if (const PLRange cluster = ClusterAt(start); cluster.location < start) {
      better = cluster.end();
    }
    if (better <= start) break;
    start = std::min(better, fRange.end());
  }
  return start;
}

RunSequence TTruncator::CopyText(PLIndex start, PLIndex end) const {
  RunSequence copy;
  for (const QLRun* run : fRuns) {
    const PLRange range = run->run().stringRange;
    if (range.location >= end) break;
    if (range.end() <= start && range.length > 0) continue;
    const PLRange part = PLRangeIntersection(range, {start, end - start});
    TPLRef<QLRun> piece = run->CloneEntire();
    if (part.length < range.length) {
      piece->run().TruncateUnorderedEnd(part, part.location == range.location, *fSource.object.Stream(),
                                        PLStringCharacterClusterType::ComposedCharacter);
      if (piece->run().GlyphCount() == 0) continue;
    }
    copy.Append(std::move(piece));
  }
  return copy;
}

// --- The text, by its characters

const TRun& TTruncator::RunAt(PLIndex index) const {
  const auto after = std::upper_bound(fRuns.begin() + 1, fRuns.end(), index, [](PLIndex i, const QLRun* run) {
    return i < run->run().stringRange.location;
  });
  return after[-1]->run();
}

std::optional<TTruncator::Character> TTruncator::GetCharacter(PLIndex index) const {
  const TRun& run = RunAt(index);
  if (!run.stringRange.contains(index) || run.GlyphCount() == 0) return {};
  const TStorageRange& glyphs = run.storageRange;
  const PLIndex glyph = run.GetGlyphIndexForCharIndex<false>(index), start = glyphs.StringIndexAt(glyph);
  const bool isSpace = glyphs.IsDeleted(glyph) || (glyphs.PropsAt(glyph) & kGlyphWhitespace);
  return Character{std::min(start, index), std::max(start + glyphs.AttachmentCountAt(glyph), index) + 1,
                   isSpace};
}

// A base with ruby stays or goes as a whole, too.
PLRange TTruncator::ClusterAt(PLIndex index) const {
  if (const PLRange whole = fSource.object.GetIndivisibleRange(index); whole.length > 1) return whole;
  const PLRange cluster =
      fSource.object.Stream()->GetClusterRangeAtIndex(index, PLStringCharacterClusterType::ComposedCharacter);
  return cluster.contains(index) ? cluster : PLRange{index, 1};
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

void TTruncator::AppendTokenIfItFits(Pieces pieces, double width, const TLine::TokenHandler& handler) {
  PLRange range = pieces.dropped;
  RunSequence token = CreateToken(range, handler);
  if (!Fits(pieces.beginning.width + token.width, width)) token = {};
  Append(std::move(pieces), std::move(token));
}

void TTruncator::Append(Pieces pieces, RunSequence token) {
  if (!token.IsEmpty()) {
    PutTokenInPlace(token, pieces.dropped, pieces.level);
  } else if (!pieces.beginning.IsEmpty() && pieces.dropped.length > 0) {
    TRun& last = pieces.beginning.runs.back()->run();
    last.storageRange.DetachStorage();
    last.IncrementAttachCountForChar(last.stringRange.end() - 1, pieces.dropped.length);
    last.stringRange.length += pieces.dropped.length;
  }
  for (RunSequence* sequence : {&pieces.beginning, &token, &pieces.end})
    for (TPLRef<QLRun>& run : sequence->runs) fResult.AppendRun(std::move(run));
  fResult.LinkRuns();
  if (!fResult.Has(TLine::kLineBidi)) return;
  if (fSource.object.Has(TLine::kLineRightToLeftParagraph)) fResult.SetFlag(TLine::kLineRightToLeftParagraph);
  TRunReorder::ReorderRuns(fResult);
}
