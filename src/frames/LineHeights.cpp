#include "frames/LineHeights.h"

#include <quillet/QLLine.h>
#include <quillet/QLStringAttributes.h>

#include <algorithm>
#include <cmath>

#include "layout/model/TRunDelegate.h"
#include "platform/system/Program.h"

namespace {

double Round(double value) { return std::floor(value + 0.5); }

// Older programs keep their lines where they always were.
bool DividesHeightChanges() {
  constexpr uint32_t kRelease = 0x07E00901;
  return ProgramLinkedOnOrAfter(kRelease);
}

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

void IncludeFonts(const TLine& line, LineHeights& heights) {
  const TFont* last = nullptr;
  double lastOffset = 0;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TAttributes& attributes = line.RunAt(i).attributes;
    const double offset = attributes.BaselineOffset();
    const bool isSystemUI = attributes.Has(TAttributes::kSystemUIFontForShaping);
    if (!isSystemUI && &attributes.Font() == last && offset == lastOffset) continue;
    if (isSystemUI) IncludeFont(attributes.OriginalFont()->object, offset, heights);
    IncludeFont(attributes.Font(), offset, heights);
    last = &attributes.Font();
    lastOffset = offset;
  }
}

// What the height of the line must shrink by, or grow by below 0.
double ExcessHeight(const TParagraphStyle& style, double height) {
  const double most = std::max(0.0, style.GetMaximumLineHeight());
  const double least = std::max(0.0, style.GetMinimumLineHeight());
  if (least > 0 && height < least) return height - least;
  return most > 0 && height > most ? height - most : 0;
}

void LimitHeight(const TParagraphStyle* style, bool integerMetrics, LineHeights& heights, TLine* line) {
  const double excess = style ? ExcessHeight(*style, heights.ascent + heights.descent) : 0;
  if (!DividesHeightChanges()) {
    heights.ascent -= excess;
  } else if (excess != 0) {
    const double above = integerMetrics ? Round(excess * 0.5) : excess * 0.5;
    heights.ascent -= above;
    heights.descent -= excess - above;
    heights.fitDescent = heights.descent;
    if (line) line->SetHeights(heights.ascent, heights.descent);
  } else if (line && heights.fitDescent != heights.descent) {
    line->SetHeights(line->Ascent(), heights.fitDescent);
  }
}

}  // namespace

void ApplyParagraphStyleSettings(const TAttributes* attributes, const LinePlace& place, LineHeights& heights,
                                 TLine* line) {
  if (place.integerMetrics) {
    heights.ascent = Round(heights.ascent);
    heights.descent = Round(heights.descent);
    if (heights.leading > 0) heights.leading = Round(heights.leading);
    if (!DividesHeightChanges()) heights.fitDescent = heights.descent;
  }
  const TParagraphStyle* const style =
      attributes && attributes->paragraphStyle ? &*attributes->paragraphStyle : nullptr;
  if (style) {
    heights.leading += style->GetLineSpacingAdjustment();
    if (const double least = style->GetMinimumLineSpacing(); least != 0)
      heights.leading = std::max(heights.leading, least);
    heights.leading = std::min(heights.leading, style->GetMaximumLineSpacing());
    if (const double multiple = style->GetLineHeightMultiple(); multiple > 0) {
      const double height = heights.ascent + heights.descent;
      heights.ascent -= height - multiple * height;
    }
  }
  LimitHeight(style, place.integerMetrics, heights, line);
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
  if (options & kQLLineBoundsLanguageHeights) {
    heights = LanguageHeights(line, options);
  } else {
    IncludeFonts(line, heights);
  }
  ApplyParagraphStyleSettings(&attributes, place, heights, &line);
  return heights;
}

LineHeights GetCharMetricsForLine(const TLine& text, PLIndex start, PLIndex character, LinePlace place) {
  LineHeights heights;
  const TAttributes* const attributes = text.GetAttributesAtCharIndex(character);
  if (!attributes) return heights;
  if (attributes->Has(TAttributes::kHasRunDelegate)) {
    const TRunDelegate delegate(attributes->ParsedDictionary()->value(kQLRunDelegateAttributeName));
    heights.ascent = delegate.GetAscent();
    heights.descent = delegate.GetDescent();
  } else {
    attributes->Font().GetDefaultMetrics(heights.ascent, heights.descent, heights.leading);
  }
  place.endsParagraph = false;
  ApplyParagraphStyleSettings(text.GetAttributesAtCharIndex(start), place, heights, nullptr);
  return heights;
}
