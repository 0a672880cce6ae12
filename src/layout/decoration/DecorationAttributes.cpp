#include "layout/decoration/DecorationAttributes.h"

#include <algorithm>
#include <cmath>

#include "core/locale/Languages.h"
#include "fonts/UsualUnderline.h"
#include "text/TLine.h"
#include "text/TextEncapsulationData.h"

namespace {

// Of the room below the baseline, in pixels. Where there is less of it, as in a thumbnail, lines are as thin
// as they come: whole pixels would hide the text.
constexpr double kLeastDescent = 2;
constexpr double kLeastSize = 7;  // of usual fonts with that descent

double WholePixels(double thickness) {
  constexpr double kTolerance = 0.01;  // fonts round their metrics
  return std::max(1.0, std::ceil(thickness - kTolerance));
}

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
  if (!(stroke.place > kLeastDescent)) return stroke;
  stroke.thickness = WholePixels(stroke.thickness);
  stroke.place = SnapToPixels(stroke.place, stroke.thickness) - FractionOf(baseline);
  return stroke;
}

// Whole pixels that take a small part of the descent.
double FitThickness(double thickness, double descent) {
  thickness = WholePixels(thickness);
  const bool isTooThick =
      thickness >= descent || (descent <= 4 && thickness >= 3) || (descent <= 2.5 && thickness >= 2);
  return thickness - isTooThick;
}

// The line leaves a pixel free between itself and the glyphs. A thick one is thicker than a single one, even
// if it reaches below the descent.
Stroke FitUnderline(Stroke stroke, double weight, double descent, double baseline) {
  if (descent < kLeastDescent) return stroke;
  double thickness = FitThickness(stroke.thickness, descent);
  if (weight > 1) thickness = std::max(thickness, FitThickness(stroke.thickness / weight, descent) + 1);
  double place = SnapToPixels(stroke.place, thickness) + FractionOf(baseline);
  if (place < 1.5 || (descent > 4 && place == 1.5)) ++place;
  return {place, thickness};
}

// The same for two lines and the gap between them, all as thick.
Stroke FitDoubleUnderline(Stroke stroke, double descent, double baseline) {
  if (descent < kLeastDescent) return {2.5 * descent / 4, descent / 4};
  stroke.thickness *= 0.75;
  stroke.place += 0.5 * stroke.thickness;
  const double thickness = WholePixels(stroke.thickness - 0.5);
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

  const double raised = baselineOffset * scale;
  double room = descent * scale;
  // Arabic reaches further down, but is as small in a thumbnail.
  if (const double size = font.GetSize() * scale; size < kLeastSize)
    room = std::min(room, size * kLeastDescent / kLeastSize);
  Stroke stroke{-(position < 0 ? position : kUnderlinePositionOfHeight * height) * scale,
                ownThickness * scale * weight};
  stroke = style.IsDouble() ? FitDoubleUnderline(stroke, room, baseline * scale)
                            : FitUnderline(stroke, weight, room, baseline * scale);

  // Neither below the descent nor in the letters; rather the first than the second. Pixels begin at whole
  // distances from the baseline and this.
  const double fraction = FractionOf(baseline * scale);
  const double halfExtent = style.Breadth(stroke.thickness) / 2;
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

// Beside the column, from the edge of the em box on, or through the middle.
DecorationAttributes GetVerticalDecoration(double scale, const TFont& font, double baselineOffset,
                                           double baseline, DecorationStyle style,
                                           QLLineDecorationType type) {
  const bool isUnderline = type == QLLineDecorationType::Underline;
  const double toEdge = (font.GetAscent() + font.GetDescent()) / 2 * scale;
  double thickness =
      (isUnderline ? font.GetUnderlinePositionAndThickness() : font.GetStrikethroughPositionAndThickness())
          .second *
      style.Weight() * scale;
  const bool isFitted = toEdge >= 2 * kLeastDescent;
  if (isFitted) thickness = WholePixels(thickness);

  // Above an edge of pixels.
  constexpr double kTolerance = 1e-6;
  const double middle = (baseline + baselineOffset) * scale, extent = style.Breadth(thickness);
  double top = isUnderline ? middle - toEdge : middle + extent / 2;
  if (isFitted) top = std::floor(top + (isUnderline ? kTolerance : 0.5));
  thickness /= scale;
  return {style, (top - extent / 2) / scale - baseline, thickness, style.IsDouble() ? thickness : 0};
}

bool IsInColumn(const TRun& run) {
  return run.Font().IsVertical() || (run.line && run.line->Has(TLine::kLineVertical));
}

// The font's own place for it would be along the border.
void MoveBelowPlatter(const TextEncapsulationData& data, bool isInColumn, double scale, double baseline,
                      DecorationAttributes& found) {
  const double bottom =
      ((isInColumn ? 0 : data.baseCapHeight) - data.GetPlatterHeight() - data.GetOutlineWidth()) / 2;
  const double top = std::floor((baseline + bottom) * scale) / scale - found.thickness - baseline;
  found.position = std::min(found.position, top - found.style.Breadth(found.thickness) / 2);
}

bool IsUnderlineMirrored(const TRun& run, const TAttributes& attributes) {
  if (!IsInColumn(run)) return false;
  if (attributes.language) {
    const auto language = LanguageIdentifierByNormalizing(
        attributes.language, LanguageIdentifierNormalizationUsage::LocalizedNames);
    if (PLEqual(language, PLSTR("ja")) || PLEqual(language, PLSTR("ko"))) return true;
  }
  return attributes.GetCompositionLanguage() == QLCompositionLanguage::Japanese;
}

}  // namespace

std::optional<DecorationAttributes> GetDecorationAttributes(double scale, const TRun& run,
                                                            const TAttributes& attributes, double baseline,
                                                            QLLineDecorationType type) {
  const bool isUnderline = type == QLLineDecorationType::Underline;
  if (!attributes.rareData) return {};
  const DecorationStyle style{uint32_t(attributes.rareData->decorationStyles[size_t(type)])};
  if (style.Weight() == 0) return {};

  // Text in a fallback font is struck through at the height of the original font's strikethrough.
  const TPLRef<QLFont> original = isUnderline ? nullptr : attributes.OriginalFont();
  const TFont& font = isUnderline ? run.Font() : original->object;
  double offset = attributes.BaselineOffset();
  const bool isMirrored = isUnderline && IsUnderlineMirrored(run, attributes);
  if (isMirrored) {
    baseline = -baseline;
    if (font.IsVertical()) offset = -offset;  // sideways text is as far off the middle on both sides
  }
  DecorationAttributes found = font.IsVertical()
                                   ? GetVerticalDecoration(scale, font, offset, baseline, style, type)
                               : isUnderline ? GetUnderline(scale, font, offset, baseline, style)
                                             : GetStrikethrough(scale, font, offset, baseline, style);
  found.isMirrored = isMirrored;
  if (const auto& platter = attributes.rareData->encapsulationData; platter && isUnderline)
    MoveBelowPlatter(*platter, IsInColumn(run), scale, baseline, found);
  return found;
}
