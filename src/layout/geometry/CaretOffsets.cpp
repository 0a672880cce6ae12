// From string indices to caret offsets, and hit testing from positions to string indices.
#include <algorithm>
#include <numeric>

#include "text/LineText.h"

namespace {

// The caret at the leading or the trailing edge of the character.
double FindCaret(const TLine& line, PLIndex character, bool isBefore) {
  const PLIndex end = line.StringRange().end();
  const TLine::CaretInfo* next = nullptr;
  for (const TLine::CaretInfo& caret : line.GetCarets()) {
    if (caret.isLeadingEdge != isBefore) continue;
    if (caret.character == character) return caret.offset;
    const bool isLater = caret.character > character && caret.character < end;
    if (isLater && (!next || caret.character < next->character)) next = &caret;
  }
  if (next) return next->offset;
  // Inside the last cluster there is no caret but that behind it.
  return isBefore ? FindCaret(line, end - 1, false) : 0;
}

// Whether one run follows the other directly, in reading order. Shaping may have put the runs of a syllable
// in another one.
bool IsFollowedBy(const TLine& line, PLIndex run, PLIndex next) {
  const bool isRightToLeft = line.RunAt(run).IsRightToLeft();
  if (isRightToLeft == line.RunAt(next).IsRightToLeft() && next == (isRightToLeft ? run - 1 : run + 1))
    return true;
  const uint8_t level = line.RunAt(run).storageRange.Level();
  for (PLIndex i = std::min(run, next); i <= std::max(run, next); ++i)
    if (line.RunAt(i).storageRange.Level() != level) return false;
  return !isRightToLeft && line.Has(TLine::kLineOutOfStringOrder);
}

// The left edge of a run, or the end of the line. Where the direction changes it is the caret that the two
// characters share, which stands in the middle of any space that was added between them.
double EdgeBeforeRun(const TLine& line, PLIndex index) {
  if (index > 0 && index < line.RunCount() &&
      line.RunAt(index - 1).storageRange.Level() != line.RunAt(index).storageRange.Level()) {
    const TRun& run = line.RunAt(index);
    const PLIndex leftmost = run.IsRightToLeft() ? run.stringRange.end() - 1 : run.stringRange.location;
    for (const TLine::CaretInfo& caret : line.GetCarets())
      if (caret.character == leftmost && !caret.isRightEdge) return caret.offset;
  }
  return line.GetWidthOfRuns(index) - line.GetLeftHangingWidth();
}

}  // namespace

// At either end of the text, the other offset is that end of the line: text in the other direction, or
// embedded in that, begins and ends elsewhere.
TLine::Offsets TLine::CharIndexToOffsets(PLIndex character) const {
  if (fRuns.empty() || fStringRange.length <= 0 || !HasText(*this)) return {0, 0};
  const PLIndex start = fStringRange.location, end = fStringRange.end();
  const bool isAtStart = character <= start, isAtEnd = character >= end;
  character = std::clamp(character, start, end - 1);
  const PLIndex after = FindRunWithCharIndex(character);
  if (!Holds(after, character)) return {0, 0};

  const bool isRightToLeft = Has(kLineRightToLeftParagraph);
  PLIndex before = after;
  bool turns = false;
  if (isAtStart || isAtEnd) {
    turns = RunAt(after).storageRange.Level() != (isRightToLeft ? 1 : 0);
  } else {
    before = FindRunWithCharIndex(character - 1);
    turns = before != after && !IsFollowedBy(*this, before, after);
  }
  const double offset = FindCaret(*this, character, !isAtEnd);
  if (!turns) return {offset, offset};
  if (isAtStart) return {offset, EdgeBeforeRun(*this, isRightToLeft ? RunCount() : 0)};
  const double behind = EdgeBeforeRun(*this, before + !RunAt(before).IsRightToLeft());
  // Behind the last character the line goes on at its far edge, however many runs stand before that.
  const PLIndex edge = isRightToLeft ? 0 : RunCount();
  const double ahead = EdgeBeforeRun(*this, isAtEnd ? edge : after + RunAt(after).IsRightToLeft());
  return isRightToLeft ? Offsets{ahead, behind} : Offsets{behind, ahead};
}

PLIndex TLine::PositionToCharIndex(DRPoint position) const {
  if (fRuns.empty() || !HasText(*this)) return kPLNotFound;
  PLIndex left = fStringRange.location, right = fStringRange.end();
  if (Has(kLineRightToLeftParagraph)) std::swap(left, right);
  const std::vector<CaretInfo>& carets = GetCarets();
  if (!carets.empty() && position.x < carets.front().offset) return left;

  const CaretInfo* nearest = nullptr;  // of those left of the position
  for (const CaretInfo& caret : carets) {
    if (!caret.isRightEdge) {
      if (caret.offset <= position.x) nearest = &caret;
    } else if (caret.offset >= position.x) {
      const bool isNearerToLeft = nearest && position.x < std::midpoint(nearest->offset, caret.offset);
      const CaretInfo& found = isNearerToLeft ? *nearest : caret;
      return found.character + !found.isLeadingEdge;
    }
  }
  return right;
}
