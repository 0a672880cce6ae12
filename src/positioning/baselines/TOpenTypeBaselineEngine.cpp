#include "positioning/baselines/TOpenTypeBaselineEngine.h"

#include <cmath>

#include "faces/TBaseFont.h"
#include "faces/tables/LayoutFields.h"
#include "platform/plinth/PLLog.h"

namespace {

using Axis = OTL::BASE::Axis;
using OTL::BaseCoordField;
using OTL::VariationIndexField;

std::optional<BaselineClass> BaselineClassForTag(uint32_t tag) {
  switch (tag) {
    case Tag("romn"):
      return kBaselineRoman;
    case Tag("ideo"):
      return kBaselineIdeographicLow;
    case Tag("hang"):
      return kBaselineHanging;
    case Tag("math"):
      return kBaselineMath;
    case Tag("idtp"):
      return kBaselineIdeographicHigh;
    case Tag("icfb"):
      return kBaselineICFBottom;
    case Tag("icft"):
      return kBaselineICFTop;
    default:
      return {};
  }
}

Axis AxisOf(const TFont& font) { return font.IsVertical() ? Axis::Vertical : Axis::Horizontal; }

// A BaseCoord, in points. Format 1 is plain, 2 follows a contour point, 3 has a variation index.
double GetCoord(const OTL::BASE& base, const TFont& font, TableView coord) {
  const double scale = font.InitStrikeMetrics().scale.y;
  const uint16_t format = OTL::FormatOf(coord);
  constexpr size_t kSizes[] = {0, BaseCoordField::kSizeOfFormat1, BaseCoordField::kSizeOfFormat2,
                               BaseCoordField::kSizeOfFormat3};
  if (format == 0 || format > 3 || !coord.holds(0, kSizes[format])) return 0;
  const double value = coord.i16(BaseCoordField::kCoordinate) * scale;
  if (format == 2) {
    const long point = coord.u16(BaseCoordField::kBaseCoordPoint);
    const std::vector<DRPoint> points =
        font.GetControlPoints(coord.u16(BaseCoordField::kReferenceGlyph), point + 1);
    if (std::ssize(points) <= point) return value;
    return value + (font.IsVertical() ? points[size_t(point)].x : points[size_t(point)].y);
  }
  constexpr uint16_t kVariationIndex = 0x8000;
  const uint16_t deviceOffset = format == 3 ? coord.u16(BaseCoordField::kDeviceOffset) : 0;
  const TableView device = deviceOffset ? coord.from(deviceOffset) : TableView();
  size_t axisCount = 0;
  const int16_t* const coordinates = font.GetVariationValues(&axisCount);
  if (!coordinates || device.u16(VariationIndexField::kDeltaFormat) != kVariationIndex) return value;
  return value + scale * base.Variations().ValueForDeltaSet(device.u16(VariationIndexField::kOuterIndex),
                                                            device.u16(VariationIndexField::kInnerIndex),
                                                            {coordinates, axisCount});
}

}  // namespace

bool TOpenTypeBaselineEngine::GetBaselineInfo(const OTL::BASE& base, const TFont& font, uint32_t scriptTag,
                                              TBaselineInfo& info, BaselineClass* defaultClass) {
  if (!base.HasSoundAxes()) return false;
  const auto found = base.BaselinesOfScript(AxisOf(font), scriptTag, OTL::BASE::Fallback::AnyScript);
  if (!found) return false;
  if (defaultClass)
    *defaultClass = found->defaultIndex < found->tags.size()
                        ? BaselineClassForTag(found->tags[found->defaultIndex]).value_or(kNoBaseline)
                        : kBaselineIdeographicCentered;

  const StrikeMetrics& metrics = font.InitStrikeMetrics();
  const double em = metrics.unitsPerEm * metrics.scale.y;
  const bool isVertical = font.IsVertical();
  double shift = 0;
  if (isVertical) {
    if (base.DefinesBaseTag(Axis::Vertical, Tag("ideo"))) shift = -0.5 * em;
    info[kBaselineIdeographicLow] = shift;
  } else if (info[kBaselineIdeographicLow].has_value() != info[kBaselineIdeographicHigh].has_value()) {
    info[kBaselineIdeographicCentered] = info[kBaselineIdeographicLow] = info[kBaselineIdeographicHigh] = {};
  }
  // Of a tag that is there twice the last place counts.
  for (size_t i = found->tags.size(); i-- > 0;) {
    const auto baseline = BaselineClassForTag(found->tags[i]);
    const TableView coord = found->CoordAt(i);
    if (baseline && coord.holds(0, BaseCoordField::kSizeOfFormat1) && !info[*baseline])
      info[*baseline] = GetCoord(base, font, coord) + shift;
  }

  const TypoAscentDescent typo = GetTypoAscentDescent(font);
  if (base.DefinesBaseTag(Axis::Horizontal, Tag("ideo"))) {
    if (isVertical) {
      info.SetIfAbsent(kBaselineIdeographicHigh, em + shift);
    } else if (info[kBaselineIdeographicLow]) {
      info.SetIfAbsent(kBaselineIdeographicHigh, *info[kBaselineIdeographicLow] + em);
    }
  } else if (font.GetBaseFont()->IsCJK()) {
    info[kBaselineIdeographicHigh] = isVertical ? em + shift : typo.ascent;
    if (!isVertical) info[kBaselineIdeographicLow] = typo.descent;
  }
  if (!isVertical && info[kBaselineICFBottom]) {
    const double high = info[kBaselineIdeographicHigh].value_or(typo.ascent);
    const double low = info[kBaselineIdeographicLow].value_or(typo.descent);
    info.SetIfAbsent(kBaselineICFTop, high - (*info[kBaselineICFBottom] - low));
  }
  SynthesizeMissingBaselines(font, info, shift);
  return true;
}

std::optional<double> TOpenTypeBaselineEngine::ValueForTag(const OTL::BASE& base, const TFont& font,
                                                           uint32_t scriptTag, uint32_t tag) {
  const auto found = base.BaselinesOfScript(AxisOf(font), scriptTag, OTL::BASE::Fallback::None);
  for (size_t i = 0; found && i < found->tags.size(); ++i) {
    const TableView coord = found->CoordAt(i);
    if (found->tags[i] == tag && coord.holds(0, BaseCoordField::kSizeOfFormat1))
      return GetCoord(base, font, coord);
  }
  return {};
}

// A table that is unusable is not asked again. That a vertical axis is missing counts as well, so what is
// known of baselines may depend on which text comes first.
TOpenTypeBaselineEngine::TOpenTypeBaselineEngine(TBaselineScriptRunInfo& info)
    : TBaselineEngineImplementation(info),
      fData(Font().GetBaseFont()->CopyTable(Tag("BASE"))),
      fBase(TableView(fData.get())) {
  if (!fBase) return;
  info.font = TBaselineInfo::Of(info.firstRun.attributes);
  BaselineClass defaultClass = kNoBaseline;
  fIsUsable = GetBaselineInfo(fBase, Font(), info.scriptTag, info.font, &defaultClass);
  if (fIsUsable) {
    info.defaultClass = defaultClass;
  } else {
    PLLog(PLLogLevel::Warning, "Quillet: Invalid 'BASE' Table In %@", info.firstRun.attributes.FontObject());
    Font().GetBaseFont()->InvalidateTable(Tag("BASE"));
  }
}

bool TOpenTypeBaselineEngine::ApplyScriptSpecificMetrics() {
  return ApplyToRuns([this](TRun& run) {
    const TFont& font = run.Font();
    if (!font.GetBaseFont() || !font.GetBaseFont()->HasScriptSpecificMetrics()) return false;
    const auto valueOf = [&](uint32_t horizontal, uint32_t vertical) {
      return ValueForTag(fBase, font, fInfo.scriptTag, font.IsVertical() ? vertical : horizontal);
    };
    const auto ascent = valueOf(Tag("hasc"), Tag("vasc"));
    const auto descent = valueOf(Tag("hdsc"), Tag("vdsc"));
    const auto gap = valueOf(Tag("hlgp"), Tag("vlgp"));
    if (ascent && *ascent > 0) run.EnsureRareData().ascent = *ascent;
    if (descent && *descent != 0) run.EnsureRareData().descent = std::abs(*descent);
    if (gap && *gap > 0) run.EnsureRareData().leading = *gap;
    return ascent || descent || gap;
  });
}
