// Hanging at the end of a run: hanging punctuation, the blank half of CJK punctuation, and optical margin
// alignment of the next glyph.
#include <quillet/QLLine.h>

#include <algorithm>
#include <cstdlib>

#include "core/TCharStreamIterator.h"
#include "layout/geometry/HangingCharacters.h"
#include "positioning/GlyphProperties.h"
#include "shaping/composition/CJKCompositionRules.h"
#include "text/CJKCompositionEngine.h"
#include "text/TLine.h"

namespace {

// Pictures and platters end as they are.
constexpr auto kWithOwnEnds = TAttributes::Presence(TAttributes::kSpecialWidth & ~TAttributes::kHasRuby);

class RunEnd {
 public:
  RunEnd(const TRun& run, const TCharStream& text, LeftOrRight margin)
      : fRun(run), fText(text), fMargin(margin) {}

  std::pair<PLIndex, double> GetHangers(PLIndex start, uint64_t options, int step) {
    if (start < 0 || fRun.attributes.Has(kWithOwnEnds)) return {};
    PLIndex glyph = start;
    double width = 0;
    if (options & kQLLineBoundsHangingPunctuation) glyph = PassPunctuation(start, step, &width);
    if (HasGlyph(glyph)) {
      width += GetEmptySide(glyph);
      const bool leadsInward = step == (fMargin == LeftOrRight::Left ? 1 : -1);
      if (leadsInward) width += GetPartialHang(glyph, options);
    }
    return {std::abs(glyph - start), width};
  }

 private:
  bool HasGlyph(PLIndex glyph) const { return glyph >= 0 && glyph < fRun.GlyphCount(); }
  char32_t CharacterOf(PLIndex glyph) {
    PLIndex index = fRun.storageRange.StringIndexAt(glyph);
    return fText.GetFullChar(index);
  }

  // The 'prop' table can let any glyph hang.
  PLIndex PassPunctuation(PLIndex glyph, int step, double* width) {
    const TVXTPropTable properties = ReadGlyphProperties(fRun.Font());
    const uint16_t hangs =
        fMargin == LeftOrRight::Left ? TVXTPropTable::kHangsLeft : TVXTPropTable::kHangsRight;
    for (; HasGlyph(glyph); glyph += step) {
      if (!(properties.GetPropertiesForGlyph(fRun.storageRange.GlyphAt(glyph)) & hangs) &&
          !IsHangingCharacter(CharacterOf(glyph), fMargin)) {
        break;
      }
      *width += fRun.storageRange.AdvanceWidthAt(glyph);
    }
    return glyph;
  }

  double GetEmptySide(PLIndex glyph) {
    const QLCompositionLanguage language = fRun.attributes.GetCompositionLanguage();
    if (language <= QLCompositionLanguage::Off || !CJKCompositionEngine::IsEnabled()) return 0;
    const bool isLeft = fMargin == LeftOrRight::Left;
    if (isLeft && fRun.attributes.HasRare(TAttributes::kBuiltForClientGlyphs)) return 0;
    const auto isFlush = isLeft ? CJKCompositionRules::ShouldGlyphImageLeftFlush
                                : CJKCompositionRules::ShouldGlyphImageRightFlush;
    bool isBracket = false;
    if (!isFlush(language, fRun.attributes.verticalForms, CharacterOf(glyph), &isBracket)) return 0;
    const double hair = isBracket ? 0 : fRun.Font().GetSize() / 24;
    const double side = GetOpticalBoundsAdjustment(fMargin, fRun, glyph) - hair;
    return isLeft ? std::max(side, 0.0) : side;
  }

  double GetPartialHang(PLIndex glyph, uint64_t options) const {
    return fMargin == LeftOrRight::Left
               ? fRun.GetLeftPartialHangingGlyphCountAndWidth(glyph, options).second
               : fRun.GetRightPartialHangingGlyphCountAndWidth(glyph, options).second;
  }

  const TRun& fRun;
  TCharStreamIterator fText;
  LeftOrRight fMargin;
};

DRRect BoxOf(const TFont& font, uint16_t glyph) {
  DRRect box;
  font.GetBoundingBoxesForGlyphs(&glyph, &box, 1, kQLFontOrientationDefault);
  return box;
}

DRRect OpticalBoundsOf(const TFont& font, uint16_t glyph) {
  DRRect bounds;
  font.GetOpticalBoundsForGlyphs(&glyph, &bounds, 1, 0);
  return bounds;
}

}  // namespace

double TRun::GetTrackingAfter(PLIndex glyph) const {
  const double tracking = attributes.GetTrailingTracking();
  if (tracking == 0 || attributes.Has(kWithOwnEnds)) return 0;
  const uint16_t id = storageRange.GlyphAt(glyph);
  double advance = 0;
  Font().GetUnsummedAdvancesForGlyphs(&id, &advance, AdvanceStride::Widths, 1, kQLFontOrientationDefault);
  return std::clamp(storageRange.AdvanceWidthAt(glyph) - advance, 0.0, tracking);
}

std::pair<PLIndex, double> TRun::GetLeftHangersGlyphCountAndWidth(PLIndex start, uint64_t options,
                                                                  const TCharStream& text, int step) const {
  return RunEnd(*this, text, LeftOrRight::Left).GetHangers(start, options, step);
}

std::pair<PLIndex, double> TRun::GetRightHangersGlyphCountAndWidth(PLIndex start, uint64_t options,
                                                                   const TCharStream& text, int step) const {
  return RunEnd(*this, text, LeftOrRight::Right).GetHangers(start, options, step);
}

// --- In part. Further glyphs are looked at as long as they can reach as far out as the first one.

std::pair<PLIndex, double> TRun::GetLeftPartialHangingGlyphCountAndWidth(PLIndex glyph,
                                                                         uint64_t options) const {
  if (attributes.Has(kWithOwnEnds)) return {};
  const TFont& font = Font();
  if (options & kQLLineBoundsOpticalEdges)
    return {0, OpticalBoundsOf(font, storageRange.GlyphAt(glyph)).origin.x};
  if (!(options & kQLLineBoundsGlyphInk)) return {};

  const double reach = -font.InitStrikeMetrics().bbox.origin.x;
  std::optional<double> edge;
  double pen = 0;
  for (PLIndex i = glyph; i < GlyphCount() && pen <= reach; ++i) {
    const double left = pen + BoxOf(font, storageRange.GlyphAt(i)).origin.x;
    edge = std::min(edge.value_or(left), left);
    pen += storageRange.AdvanceWidthAt(i);
  }
  return {0, edge.value_or(0)};
}

std::pair<PLIndex, double> TRun::GetRightPartialHangingGlyphCountAndWidth(PLIndex glyph,
                                                                          uint64_t options) const {
  if (attributes.Has(kWithOwnEnds) || storageRange.PropsAt(glyph) & kGlyphTab) return {};
  const TFont& font = Font();
  if (!(options & (kQLLineBoundsGlyphInk | kQLLineBoundsOpticalEdges))) return {0, GetTrackingAfter(glyph)};
  if (options & kQLLineBoundsOpticalEdges) {
    // Layout may have left less of the advance: none for a line end, half for punctuation.
    const auto [origin, size] = OpticalBoundsOf(font, storageRange.GlyphAt(glyph));
    return {0, std::max(storageRange.AdvanceWidthAt(glyph) - (origin.x + size.width), 0.0)};
  }
  const double reach = font.GetBaseFont()->GetMaxAdvance(font.GetScaledMatrix(), font.IsVertical());
  std::optional<double> edge;
  double pen = 0;  // from the end of the glyph back
  for (PLIndex i = glyph; i >= 0 && pen <= reach; --i) {
    const auto [origin, size] = BoxOf(font, storageRange.GlyphAt(i));
    const double right = origin.x + size.width - pen - storageRange.AdvanceWidthAt(i);
    edge = std::max(edge.value_or(right), right);
    pen += storageRange.AdvanceWidthAt(i);
  }
  return {0, -edge.value_or(0)};
}
