/*
 * Derives baselines from a font's general metrics and fills only the places still empty, so values
 * from tables or from the text stay. The two ICF baselines are not synthesized.
 */
#include "positioning/baselines/TBaselineInfo.h"

#include <cmath>

#include "faces/TBaseFont.h"

TypoAscentDescent GetTypoAscentDescent(const TFont& font) {
  double ascent = 0, descent = 0;
  if (!font.GetTypoMetrics(&ascent, &descent, nullptr)) {
    const auto horizontal = font.GetHorizontalAscentDescent();
    ascent = horizontal.first;
    descent = horizontal.second;
  }
  // The sign of the descent is forced, as sources may give it either way.
  return {ascent, -std::abs(descent)};
}

void SynthesizeMissingBaselines(const TFont& font, TBaselineInfo& info, double shift) {
  const TBaseFont& face = *font.GetBaseFont();
  const StrikeMetrics& metrics = font.InitStrikeMetrics();
  const auto [ascent, descent] = GetTypoAscentDescent(font);
  if (shift == 0 && font.IsVertical()) {
    const bool hasVerticalOrigins =
        DRFontHasVerticalAdvances(face.GetInitializedGraphicsFont()) || face.HasTable(Tag("VORG"));
    // Centres the body on the vertical baseline. With an em of 12, ascent 9.6 and descent -2.4 the
    // shift is -3.6, so a CJK font reaches from -6 to 6. Without vertical origins the capitals are
    // centred instead.
    shift =
        hasVerticalOrigins ? -0.5 * metrics.unitsPerEm * metrics.scale.y - descent : -0.5 * metrics.capHeight;
  }
  info.SetIfAbsent(kBaselineIdeographicHigh, ascent + shift);
  const double below = -0.15 * metrics.capHeight;
  info.SetIfAbsent(kBaselineIdeographicLow, shift + (face.IsCJK() ? descent
                                                     : below < 0  ? below
                                                                  : 0.5 * descent));
  info.SetIfAbsent(kBaselineRoman, shift);
  // Needs the high and low baselines, so it must come after both.
  info.SetIfAbsent(kBaselineIdeographicCentered,
                   (*info[kBaselineIdeographicHigh] + *info[kBaselineIdeographicLow]) / 2);
  info.SetIfAbsent(kBaselineHanging, metrics.capHeight + shift);
  info.SetIfAbsent(kBaselineMath, shift + 0.5 * face.GetXHeight(font.GetScaledMatrix()));
}
