// The bounds of a line, and its pen offset for flush alignment.
#include <quillet/QLLine.h>

#include <algorithm>

#include "platform/tracery/DRPath.h"
#include "text/TLine.h"
#include "text/TParagraphStyle.h"

namespace {

constexpr uint64_t kHanging =
    kQLLineBoundsHangingPunctuation | kQLLineBoundsGlyphInk | kQLLineBoundsOpticalEdges;

struct Heights {
  double ascent = 0;
  double descent = 0;
  double leading = 0;

  void Include(const Heights& other) {
    ascent = std::max(ascent, other.ascent);
    descent = std::max(descent, other.descent);
    leading = std::max(leading, other.leading);
  }
};

// How far glyphs of tall scripts reach beyond the line.
struct Outsets {
  double left = 0;
  double top = 0;
  double right = 0;
  double bottom = 0;

  void Include(const TRun& run) {
    const TPLRef<QLFont> font = run.attributes.OriginalFont();
    double fontLeft, fontTop, fontRight, fontBottom;
    if (QLFontGetLanguageAwareOutsetsForLanguage(font, &fontLeft, &fontTop, &fontRight, &fontBottom,
                                                 nullptr)) {
      top = std::max(top, font->object.GetAscent() + fontTop);
      bottom = std::max(bottom, font->object.GetDescent() + fontBottom);
      left = std::max(left, fontLeft);
      right = std::max(right, fontRight);
    }
    double ascent, descent;
    if (run.Font().GetWinMetrics(&ascent, &descent)) {
      top = std::max(top, ascent);
      bottom = std::max(bottom, descent);
    }
  }
  DRRect Around(DRRect line) const {
    return {{line.origin.x - left, -bottom}, {left + line.size.width + right, bottom + top}};
  }
};

Heights HeightsOf(const TRun& run, bool withShifts, bool withRuby) {
  Heights heights;
  run.FontForHeights().GetDefaultMetrics(heights.ascent, heights.descent, heights.leading);
  if (withShifts && run.rareData) {
    heights.ascent += run.rareData->crossStreamMaximum;
    heights.descent -= run.rareData->crossStreamMinimum;
  }
  if (withRuby) heights.ascent = run.GetAscent();
  return heights;
}

// Tracking also stands after the last glyph.
double TrailingTrackingOf(const TLine& line) {
  if (line.RunCount() == 0) return 0;
  const TFont& font = line.RunAt(line.RunCount() - 1).Font();
  return font.GetUnscaledTrackAmount() * font.InitStrikeMetrics().scale.x;
}

// Takes what does not count off the ends of a line.
void TrimEnds(const TLine& line, uint64_t options, DRRect& bounds) {
  if (options & (kQLLineBoundsHangingPunctuation | kQLLineBoundsOpticalEdges)) {
    const double left = line.GetLeftHangersGlyphCountAndWidth(&options).second;
    bounds.origin.x += left;
    bounds.size.width -= left + line.GetRightHangersGlyphCountAndWidth(&options).second;
  } else if (options & (kQLLineBoundsNoTrailingWhitespace | kQLLineBoundsLanguageHeights)) {
    const double space = line.GetTrailingWhitespace().width;
    bounds.size.width -= space;
    if (line.Has(TLine::kLineRightToLeftParagraph)) {
      bounds.origin.x += space;
    } else if (!(options & kQLLineBoundsLanguageHeights)) {
      bounds.size.width -= TrailingTrackingOf(line);
    }
  }
}

DRRect InkBounds(const TLine& line, uint64_t options) {
  PLRange glyphs{0, line.GlyphCount()};
  if (options & kQLLineBoundsHangingPunctuation) {
    constexpr uint64_t kPunctuation = kQLLineBoundsHangingPunctuation;
    glyphs.location = line.GetLeftHangersGlyphCountAndWidth(&kPunctuation).first;
    glyphs.length -= glyphs.location + line.GetRightHangersGlyphCountAndWidth(&kPunctuation).first;
  }
  return line.GetImageBounds(nullptr, glyphs);
}

}  // namespace

DRRect TLine::GetBounds(uint64_t options) const {
  if ((options & kQLLineBoundsParagraphOptions) && !fRuns.empty()) {
    const auto& style = RunAt(0).attributes.paragraphStyle;
    options = (options & ~kHanging) | (style ? style->GetLineBoundsOptions() & kHanging : 0);
  }
  if ((options & (kQLLineBoundsGlyphInk | kQLLineBoundsOpticalEdges)) == kQLLineBoundsGlyphInk)
    return InkBounds(*this, options);

  const bool forLanguages = options & kQLLineBoundsLanguageHeights;
  const bool withShifts = !forLanguages && !(options & kQLLineBoundsNoShifts);
  Heights heights;
  Outsets outsets;
  DRRect frames = DRRectNull;  // around encapsulated text
  for (const QLRun* object : fRuns) {
    const TRun& run = object->run();
    heights.Include(HeightsOf(run, withShifts, Has(kLineRuby)));
    if (!forLanguages) continue;
    outsets.Include(run);
    if (const auto frame = run.CopyEncapsulationPath()) frames = DRRectUnion(frames, frame->bounds());
  }
  const double below = heights.descent + (options & kQLLineBoundsNoLeading ? 0 : heights.leading);
  DRRect bounds{{-GetLeftHangingWidth(), -below}, {fWidth, below + heights.ascent}};
  TrimEnds(*this, options, bounds);
  return forLanguages ? DRRectUnion(DRRectUnion(bounds, outsets.Around(bounds)), frames) : bounds;
}

double TLine::GetPenOffsetForFlush(double factor, double width) const {
  const double left = GetLeftHangingWidth();
  factor = std::clamp(factor, 0.0, 1.0);
  if (!(width > 0)) return factor * left;
  return factor * (width - (fWidth - left - GetRightHangersGlyphCountAndWidth(nullptr).second));
}

double TLine::GetWidthOfRuns(PLIndex count) const {
  double width = 0;
  for (PLIndex i = 0; i < count; ++i)
    width += RunAt(i).storageRange.Width() + RunAt(i).InitialAdvance().width;
  return width;
}
