#include "frames/LineHeights.h"

#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>

#include <algorithm>
#include <cmath>

namespace {

double Round(double value) { return std::floor(value + 0.5); }

// The extra height that tall scripts among the paragraph's languages need.
LineHeights LanguageHeights(const TLine& line, uint64_t options) {
  const DRRect text = line.GetBounds(options | kQLLineBoundsNoLeading);
  const DRRect all = line.GetBounds(options & ~uint64_t(kQLLineBoundsNoLeading));
  LineHeights heights;
  heights.ascent = text.origin.y + text.size.height;
  heights.descent = heights.fitDescent = std::abs(text.origin.y);
  heights.leading = std::max(0.0, std::abs(all.origin.y) - std::abs(text.origin.y));
  heights.leading += std::min(0.0, line.Leading());
  return heights;
}

void IncludeFont(const TFont& font, double baselineOffset, LineHeights& heights) {
  double ascent, descent, leading;
  font.GetDefaultMetrics(ascent, descent, leading);
  heights.ascent = std::max(heights.ascent, ascent + baselineOffset);
  heights.descent = std::max(heights.descent, descent - baselineOffset);
  heights.leading = std::max(heights.leading, leading);
}

void IncludeFonts(const TRun& run, LineHeights& heights) {
  const TAttributes& attributes = run.attributes;
  const double offset = attributes.BaselineOffset();
  if (attributes.Has(TAttributes::kSystemUIFont))
    IncludeFont(attributes.OriginalFont()->object, offset, heights);
  IncludeFont(run.FontForHeights(), offset, heights);
}

// Sideways text stands in the middle of a column of upright letters.
void IncludeLetters(const TRun& run, bool isVertical, LetterHeights& letters) {
  TPLRef<QLFont> font = run.attributes.OriginalFont();
  if (isVertical && !font->object.IsVertical()) font = TAttributes::VerticalCopyOf(font);
  double ascent, descent, leading;
  font->object.GetDefaultMetrics(ascent, descent, leading);
  letters = {std::max(letters.ascent, ascent), std::max(letters.descent, descent)};
}

bool HasLimits(const TAttributes* attributes) {
  const auto* const style = attributes && attributes->paragraphStyle ? &*attributes->paragraphStyle : nullptr;
  return style && (style->GetMaximumLineHeight() > 0 || style->GetMinimumLineHeight() > 0);
}

double HeightWithinLimits(const TParagraphStyle& style, double height) {
  const double most = style.GetMaximumLineHeight(), least = style.GetMinimumLineHeight();
  if (most > 0) height = std::min(height, most);
  return least > 0 ? std::max(height, least) : height;
}

// All that a line gains is above its letters.
double MultipliedAscent(const TParagraphStyle& style, double ascent, double descent) {
  const double multiple = style.GetLineHeightMultiple();
  return multiple > 0 ? ascent + (multiple - 1) * (ascent + descent) : ascent;
}

// False when the line is not at its limits. Otherwise half of what it gains or loses is above the baseline,
// but neither side gets less room than in a line of letters alone.
bool LimitHeight(const TParagraphStyle& style, bool integerMetrics, LetterHeights letters,
                 LineHeights& heights) {
  const double height = HeightWithinLimits(style, heights.ascent + heights.descent);
  if (height != style.GetMaximumLineHeight() && height != style.GetMinimumLineHeight()) return false;
  if (integerMetrics) letters = {Round(letters.ascent), Round(letters.descent)};
  letters.ascent = MultipliedAscent(style, letters.ascent, letters.descent);
  const auto divide = [&](double limit, double ascent, double descent) -> LetterHeights {
    const double excess = (ascent + descent - limit) * 0.5;
    ascent -= integerMetrics ? Round(excess) : excess;
    return {ascent, limit - ascent};
  };
  const LetterHeights least =
      divide(HeightWithinLimits(style, letters.ascent + letters.descent), letters.ascent, letters.descent);
  const double ascent = divide(height, heights.ascent, heights.descent).ascent;
  heights.ascent = std::max(least.ascent, std::min(ascent, height - least.descent));
  heights.descent = heights.fitDescent = height - heights.ascent;
  return true;
}

}  // namespace

void ApplyParagraphStyleSettings(const TAttributes* attributes, const LinePlace& place,
                                 const LetterHeights& letters, LineHeights& heights, TLine* line) {
  if (place.integerMetrics) {
    heights.ascent = Round(heights.ascent);
    heights.descent = Round(heights.descent);
    if (heights.leading > 0) heights.leading = Round(heights.leading);
  }
  const double leadingOfFont = heights.leading;
  TLine::BackgroundHeights backgrounds{heights.ascent, heights.descent};
  const TParagraphStyle* const style =
      attributes && attributes->paragraphStyle ? &*attributes->paragraphStyle : nullptr;
  if (style) {
    heights.leading += style->GetLineSpacingAdjustment();
    if (const double least = style->GetMinimumLineSpacing(); least != 0)
      heights.leading = std::max(heights.leading, least);
    heights.leading = std::min(heights.leading, style->GetMaximumLineSpacing());
    heights.ascent = MultipliedAscent(*style, heights.ascent, heights.descent);
  }
  if (HasLimits(attributes) && LimitHeight(*style, place.integerMetrics, letters, heights)) {
    if (line) line->SetHeights(heights.ascent, heights.descent);
    backgrounds = {heights.ascent, heights.descent};
  } else if (line && heights.fitDescent != heights.descent) {
    line->SetHeights(line->Ascent(), heights.fitDescent);
  }
  // Those of neighbouring lines meet, unless their paragraph wants more space between them.
  (place.isForward ? backgrounds.ascent : backgrounds.descent) += std::min(leadingOfFont, heights.leading);
  if (line) line->SetBackgroundHeights(backgrounds);
  if (!style) return;
  if (place.startsParagraph && !place.isFirstLine)
    heights.spaceBefore = std::max(0.0, style->GetParagraphSpacingBefore());
  if (place.endsParagraph) heights.spaceAfter = std::max(0.0, style->GetParagraphSpacing());
}

LineHeights GetLineMetrics(TLine& line, const LinePlace& place) {
  LineHeights heights{line.Ascent(), line.Descent(), line.Leading(), 0, 0, line.Descent()};
  if (line.RunCount() == 0) return heights;
  const TAttributes& attributes = line.RunAt(0).attributes;
  const uint64_t options = attributes.paragraphStyle ? attributes.paragraphStyle->GetLineBoundsOptions() : 0;
  LetterHeights letters;
  if (options & kQLLineBoundsLanguageHeights) {
    heights = LanguageHeights(line, options);
    letters = {heights.ascent, heights.descent};
  } else {
    for (PLIndex i = 0; i < line.RunCount(); ++i) {
      IncludeFonts(line.RunAt(i), heights);
      if (HasLimits(&attributes)) IncludeLetters(line.RunAt(i), line.Has(TLine::kLineVertical), letters);
    }
  }
  ApplyParagraphStyleSettings(&attributes, place, letters, heights, &line);
  return heights;
}

LineHeights GetCharMetricsForLine(const TLine& text, PLIndex start, PLIndex character, LinePlace place) {
  const PLIndex index = text.RunCount() == 0 ? 0 : text.FindRunWithCharIndex(character);
  if (index >= text.RunCount()) return {};
  const TRun& run = text.RunAt(index);
  const double offset = run.attributes.BaselineOffset();
  LineHeights heights{run.GetAscent() + offset, run.GetDescent() - offset, run.GetLeading()};
  IncludeFonts(run, heights);
  const TAttributes* const style = text.GetAttributesAtCharIndex(start);
  LetterHeights letters;
  if (HasLimits(style)) IncludeLetters(run, text.Has(TLine::kLineVertical), letters);
  place.endsParagraph = false;
  ApplyParagraphStyleSettings(style, place, letters, heights, nullptr);
  return heights;
}
