#include "frames/LinePlacement.h"

#include <cmath>
#include <limits>

#include "core/ThreadSettings.h"
#include "frames/LineTruncation.h"
#include "layout/typesetting/TTypesetter.h"
#include "positioning/justification/TJustEngine.h"
#include "text/Ranges.h"

namespace {

// The alignment of a paragraph's line. The last one is never justified.
QLTextAlignment ResolveAlignment(const LineInParagraph& line) {
  // Styles may have this value, which has no name: trailing alignment.
  constexpr auto kTrailing = QLTextAlignment(5);
  const auto& style = line.attributes->paragraphStyle;
  QLTextAlignment alignment = style ? style->GetAlignment() : QLTextAlignment::Natural;
  if (alignment == QLTextAlignment::Justified && line.endsParagraph) alignment = QLTextAlignment::Natural;
  if (alignment == QLTextAlignment::Natural || alignment == kTrailing) {
    const bool isRight = line.IsRightToLeft() == (alignment == QLTextAlignment::Natural);
    return isRight ? QLTextAlignment::Right : QLTextAlignment::Left;
  }
  return alignment;
}

// Answers how far the line begins from the start of its room.
double Align(LineInParagraph& line, double width) {
  QLTextAlignment alignment = ResolveAlignment(line);
  if (alignment == QLTextAlignment::Justified) {
    auto justified =
        PLAdopt(QLLineCreateJustifiedLineWithOptions(line.line, TJustEngine::kLimitsLetterSpacing, 1, width));
    if (justified) {
      justified->object.CopyHeights(line.line->object);
      line.line = std::move(justified);
    }
    // Where nothing can grow, a line is shorter and stands at its own side.
    alignment = line.IsRightToLeft() ? QLTextAlignment::Right : QLTextAlignment::Left;
  }
  if (alignment != QLTextAlignment::Right && alignment != QLTextAlignment::Center) return 0;
  const double factor = alignment == QLTextAlignment::Right ? 1 : 0.5;
  const double offset = line.line->object.GetPenOffsetForFlush(factor, width);
  if (std::abs(offset) < LineBreakEpsilon()) return 0;  // it fills its room
  return line.attributes->HasRare(TAttributes::kIntegerMetrics) ? std::floor(offset) : offset;
}

QLLineTruncationType TruncationTypeOf(QLLineBreakMode mode) {
  switch (mode) {
    case QLLineBreakMode::TruncatingHead:
      return QLLineTruncationType::Start;
    case QLLineBreakMode::TruncatingMiddle:
      return QLLineTruncationType::Middle;
    default:
      return QLLineTruncationType::End;
  }
}

}  // namespace

void Truncate(LineInParagraph& line, double width) {
  if (TruncatesLines(line.mode))
    line.line = CreateTruncatedLine(line.line, width, TruncationTypeOf(line.mode), nullptr, {});
}

bool AppendLine(LineInParagraph line, const LineSlot& slot, PlacedLines& lines) {
  const double offset = line.attributes ? Align(line, slot.width) : 0;
  const auto [along, across] = slot.position;
  const DRPoint origin =
      slot.isHorizontal ? DRPoint{along + offset, across} : DRPoint{across, along - offset};
  if (!std::isfinite(origin.x) || !std::isfinite(origin.y)) return false;
  lines.lines->append(line.line.get());
  lines.origins.push_back(origin);
  if (line.mode == QLLineBreakMode::Clipping) lines.MarkLastAsClipped();
  return true;
}

// --- What the style of a paragraph says

QLLineBreakMode GetLineBreakMode(const TAttributes* attributes) {
  return attributes && attributes->paragraphStyle ? attributes->paragraphStyle->GetLineBreakMode()
                                                  : QLLineBreakMode::WordWrapping;
}

double GetHeadIndent(const TAttributes* attributes, bool atParagraphStart) {
  if (!attributes || !attributes->paragraphStyle) return 0;
  const TParagraphStyle& style = *attributes->paragraphStyle;
  return atParagraphStart ? style.GetFirstLineHeadIndent() : style.GetHeadIndent();
}

double GetTailIndent(const TAttributes* attributes) {
  return attributes && attributes->paragraphStyle ? attributes->paragraphStyle->GetTailIndent() : 0;
}

// --- Where paragraphs begin and end

bool ParagraphStartsAt(const TCharStream& text, PLIndex index) {
  return index <= text.start() || text.IsParagraphSeparator(index - 1);
}

// A separator that stands for something else, as a client's glyph, ends no paragraph.
bool ParagraphEndsWith(const TLine& line) {
  const PLIndex end = line.StringRange().end();
  if (end == line.Stream()->end()) return true;
  if (line.RunCount() == 0 || !line.Stream()->IsParagraphSeparator(end - 1)) return false;
  const TRun& run = line.RunAt(line.FindRunWithCharIndex(end - 1));
  const PLIndex glyph = run.GetGlyphIndexForCharIndex<true>(end - 1);
  return glyph < run.GlyphCount() && (run.storageRange.PropsAt(glyph) & kGlyphLineBreak);
}

// --- From the typesetter

Break SuggestBreak(const TTypesetter& typesetter, QLLineBreakMode mode, PLIndex start, double width,
                   double offset, const BreakAcceptance& accepts) {
  if (mode == QLLineBreakMode::CharWrapping)
    return typesetter.SuggestClusterBreak(start, width, offset, accepts);
  return typesetter.SuggestLineBreak(start, WrapsLines(mode) ? width : kUnlimited, offset, accepts);
}

TPLRef<QLLine> CreateFilledLine(const TTypesetter& typesetter, PLRange range, double width, double offset) {
  auto line = TPLBase_NEW<QLLine>(typesetter.SharedStream());
  if (line) typesetter.FillLine(line->object, range, width, offset);
  return ExternalizeLine(std::move(line));
}
