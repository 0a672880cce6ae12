#include "layout/decoration/DecorationAttributes.h"

#include <algorithm>
#include <cmath>

#include "core/locale/Languages.h"
#include "fonts/sized/UsualUnderline.h"
#include "layout/model/TLine.h"

namespace {

constexpr double kThinnest = 0.35;  // pixels: thinner lines stay as they are

// The nearest place below where a line as thick covers whole pixels.
double SnapToPixels(double place, double thickness) {
  const bool isOdd = std::fmod(thickness, 2) == 1;
  return isOdd ? std::floor(place) + 0.5 : std::floor(place + 0.5);
}

double FractionOf(double value) { return value - std::floor(value); }

// In pixels.
struct Stroke {
  double place;  // of its middle: above the baseline for a strikethrough, below it for an underline
  double thickness;
};

Stroke FitStrikethrough(Stroke stroke, double baseline) {
  if (!(stroke.place > 1 && stroke.thickness > kThinnest)) return stroke;
  stroke.thickness = std::ceil(stroke.thickness);
  stroke.place = SnapToPixels(stroke.place, stroke.thickness) - FractionOf(baseline);
  return stroke;
}

// The descent is the room below the baseline. The line takes a small part of it, and leaves a pixel free
// between itself and the glyphs.
Stroke FitUnderline(Stroke stroke, double descent, double baseline) {
  if (descent < 2 || !(stroke.thickness > kThinnest)) return stroke;
  double thickness = std::ceil(stroke.thickness);
  if (thickness >= descent || (descent <= 4 && thickness >= 3) || (descent <= 2.5 && thickness >= 2))
    --thickness;
  double place = SnapToPixels(stroke.place, thickness) + FractionOf(baseline);
  if (place < 1.5 || (descent > 4 && place == 1.5)) ++place;
  return {place, thickness};
}

// The same for two lines and the gap between them, all as thick.
Stroke FitDoubleUnderline(Stroke stroke, double descent, double baseline) {
  stroke.thickness *= 0.75;
  stroke.place += 0.5 * stroke.thickness;
  if (descent < 4 || !(stroke.thickness > kThinnest)) return {2.5 * descent / 4, descent / 4};
  const double thickness = std::ceil(stroke.thickness - 0.5);
  double place = SnapToPixels(stroke.place, thickness) + FractionOf(baseline);
  if (place <= 1.5 || (thickness >= 2 && (place < 3 || (descent >= 7 && place == 3)))) ++place;
  return {place, thickness};
}

DecorationAttributes GetUnderline(double scale, const TFont& font, double baselineOffset, double baseline,
                                  DecorationStyle style) {
  const auto [ownPosition, ownThickness] = font.GetUnderlinePositionAndThickness();
  double ascent, fullDescent, leading;
  font.GetDefaultMetrics(ascent, fullDescent, leading);
  const double descent = fullDescent >= 2 ? fullDescent : (ascent + fullDescent) / 4;
  const double height = std::min(ascent + fullDescent, kHeightOfDescents * descent);
  const double position = ownPosition + baselineOffset, weight = style.Weight();

  const double room = descent * scale, raised = baselineOffset * scale;
  Stroke stroke{-(position < 0 ? position : kUnderlinePositionOfHeight * height) * scale,
                ownThickness * scale * weight};
  stroke = style.IsDouble() ? FitDoubleUnderline(stroke, room, baseline * scale)
                            : FitUnderline(stroke, room, baseline * scale);

  // Neither below the descent nor in the letters; rather the first than the second. Pixels begin at whole
  // distances from the baseline and this.
  const double fraction = FractionOf(baseline * scale);
  const double halfExtent = (style.IsDouble() ? 3 : 1) * stroke.thickness / 2;
  const double lowest = fraction + std::floor(room - raised - fraction) - halfExtent;
  const double highest = fraction + std::ceil(ownThickness * scale - raised - fraction) + halfExtent;
  stroke.place = std::max(room > 0 ? std::min(stroke.place, lowest) : stroke.place, highest);

  const double thickness =
      stroke.thickness > 0 ? stroke.thickness / scale : height * weight * kUnderlineThicknessOfHeight;
  return {style, -stroke.place / scale, thickness, style.IsDouble() ? thickness : 0};
}

DecorationAttributes GetStrikethrough(double scale, const TFont& font, double baselineOffset, double baseline,
                                      DecorationStyle style) {
  const auto [position, thickness] = font.GetStrikethroughPositionAndThickness();
  const Stroke stroke = FitStrikethrough(
      {(position + baselineOffset) * scale, style.Weight() * scale * thickness}, baseline * scale);
  return {style, stroke.place / scale, stroke.thickness / scale,
          style.IsDouble() ? stroke.thickness / scale : 0};
}

// Beside the column, or through its middle.
DecorationAttributes GetVerticalDecoration(const TFont& font, double baselineOffset, DecorationStyle style,
                                           QLLineDecorationType type) {
  double position = 0, thickness;
  if (type == QLLineDecorationType::Underline) {
    position = -(font.GetAscent() + font.GetDescent()) / 2;
    thickness = font.GetUnderlinePositionAndThickness().second;
  } else {
    thickness = font.GetStrikethroughPositionAndThickness().second;
  }
  thickness *= style.Weight();
  return {style, position + baselineOffset, thickness, style.IsDouble() ? thickness : 0};
}

}  // namespace

std::optional<DecorationAttributes> GetDecorationAttributes(double scale, const TRun& run,
                                                            const TAttributes& attributes, double baseline,
                                                            QLLineDecorationType type) {
  const bool isUnderline = type == QLLineDecorationType::Underline;
  if (!attributes.rareData) return {};
  const DecorationStyle style{
      uint32_t(isUnderline ? attributes.rareData->underlineStyle : attributes.rareData->strikethroughStyle)};
  if (style.Weight() == 0) return {};

  // Text in a fallback font is struck through at the height of the original font's strikethrough.
  const TPLRef<QLFont> original = isUnderline ? nullptr : attributes.OriginalFont();
  const TFont& font = isUnderline ? run.Font() : original->object;
  const double offset = attributes.BaselineOffset();
  if (font.IsVertical()) return GetVerticalDecoration(font, offset, style, type);
  return isUnderline ? GetUnderline(scale, font, offset, baseline, style)
                     : GetStrikethrough(scale, font, offset, baseline, style);
}

bool IsUnderlineMirrored(const TRun& run, const TAttributes& attributes) {
  const bool isInColumn = attributes.Font().IsVertical() || (run.line && run.line->Has(TLine::kLineVertical));
  if (!isInColumn) return false;
  if (attributes.language) {
    const auto language = LanguageIdentifierByNormalizing(
        attributes.language, LanguageIdentifierNormalizationUsage::LocalizedNames);
    if (PLEqual(language, PLSTR("ja")) || PLEqual(language, PLSTR("ko"))) return true;
  }
  return attributes.GetCompositionLanguage() == QLCompositionLanguage::Japanese;
}
