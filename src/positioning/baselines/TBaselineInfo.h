// Where the baselines of a font lie, in points above its Roman one.
#pragma once

#include <array>
#include <optional>

#include "text/TAttributes.h"

enum BaselineClass : uint8_t {
  kBaselineRoman,
  kBaselineIdeographicCentered,
  kBaselineIdeographicLow,
  kBaselineHanging,
  kBaselineMath,
  kBaselineIdeographicHigh,
  kBaselineICFBottom,
  kBaselineICFTop,
  kBaselineClassCount,
  kNoBaseline = TBaselineAttributes::kNoClass,
};

struct TBaselineInfo : std::array<std::optional<double>, kBaselineClassCount> {
  TBaselineInfo() = default;
  explicit TBaselineInfo(const TBaselineAttributes::Offset* offsets) {
    for (size_t i = 0; i < size(); ++i)
      if (offsets[i].isSet) (*this)[i] = offsets[i].value;
  }
  // What the text says of its own font.
  static TBaselineInfo Of(const TAttributes& attributes) {
    const auto& baseline = attributes.baseline;
    return baseline && baseline->hasInfo ? TBaselineInfo(baseline->info) : TBaselineInfo();
  }

  void SetIfAbsent(size_t baseline, double value) {
    if (!(*this)[baseline]) (*this)[baseline] = value;
  }
};

// From the font's metrics, for baselines that nothing else tells. Those of vertical text are shifted.
void SynthesizeMissingBaselines(const TFont& font, TBaselineInfo& info, double shift);
struct TypoAscentDescent {
  double ascent, descent;  // the descent is below 0
};
TypoAscentDescent GetTypoAscentDescent(const TFont& font);
