/*
 * Reads baselines and script metrics from a font's 'BASE' table. The constructor loads the table,
 * fills info.font and the default class through GetBaselineInfo(), and gives up a table that
 * fails. After that, ApplyScriptSpecificMetrics() sets line metrics on the runs, while the
 * inherited alignment code uses the baselines. Both ways end in GetCoord(), which turns a stored
 * coordinate into points.
 */
#include "positioning/baselines/TOpenTypeBaselineEngine.h"

#include <cmath>

#include "faces/TBaseFont.h"
#include "platform/plinth/PLLog.h"

namespace {

using Axis = OTL::BASE::Axis;

// These structs are laid over the bytes of the table, so their sizes and field order must match
// it; the assertion below guards against padding.
struct BaseCoord {
  BE16 format;
  BEI16 coordinate;
};
struct ContourBaseCoord : BaseCoord {  // format 2
  BE16 referenceGlyph, baseCoordPoint;
};
struct VaryingBaseCoord : BaseCoord {  // format 3
  BE16 deviceOffset;
};
static_assert(sizeof(BaseCoord) == 4 && sizeof(ContourBaseCoord) == 8 && sizeof(VaryingBaseCoord) == 6);

// Other tags, such as those of the script metrics, have no class and are passed over when
// baselines are read.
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

// In points. Format 1 is plain, 2 follows a contour point, 3 has a variation index.
double GetCoord(const OTL::BASE& base, const TFont& font, TableView table) {
  const double scale = font.InitStrikeMetrics().scale.y;
  // Callers check that a BaseCoord fits before they call. The longer formats are checked again
  // below, as only the first four bytes are known to be there.
  const auto& coord = table.header<BaseCoord>();
  const double value = coord.coordinate * scale;
  switch (coord.format) {
    case 1:
      return value;
    case 2: {
      const auto* const contour = table.record<ContourBaseCoord>();
      if (!contour) return 0;
      const long point = contour->baseCoordPoint;
      // One more than the index, so that the point itself is included. If the glyph has fewer
      // points, the plain coordinate is used.
      const std::vector<DRPoint> points = font.GetControlPoints(contour->referenceGlyph, point + 1);
      if (std::ssize(points) <= point) return value;
      return value + (font.IsVertical() ? points[size_t(point)].x : points[size_t(point)].y);
    }
    case 3: {
      const auto* const varying = table.record<VaryingBaseCoord>();
      if (!varying) return 0;
      size_t axisCount = 0;
      const int16_t* const coordinates = font.GetVariationValues(&axisCount);
      // The variation delta is in font units like the coordinate: 100 with a delta of 20 at a
      // scale of 0.01 gives 1.2.
      return value +
             scale * base.Variations().ValueForDevice(table, varying->deviceOffset, {coordinates, axisCount});
    }
    default:
      return 0;
  }
}

}  // namespace

// Values already in info take part: most are kept, and the steps below say where they are not.
// Returns false if the axes are not sound or no script can be found, before anything is written.
bool TOpenTypeBaselineEngine::GetBaselineInfo(const OTL::BASE& base, const TFont& font, uint32_t scriptTag,
                                              TBaselineInfo& info, BaselineClass* defaultClass) {
  if (!base.HasSoundAxes()) return false;
  const auto found = base.BaselinesOfScript(AxisOf(font), scriptTag, OTL::BASE::Fallback::AnyScript);
  if (!found) return false;
  // A default index out of range means the centred baseline; a tag without a class means none,
  // which leaves the script without a shift from this engine unless the text names a class.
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
    // Set before the tags are read, so an 'ideo' coordinate of the vertical axis does not replace
    // it. With an em of 12 it lies at -6 if that axis defines the tag, otherwise at 0.
    info[kBaselineIdeographicLow] = shift;
  } else if (info[kBaselineIdeographicLow].has_value() != info[kBaselineIdeographicHigh].has_value()) {
    info[kBaselineIdeographicCentered] = info[kBaselineIdeographicLow] = info[kBaselineIdeographicHigh] = {};
  }
  // Of a tag that is there twice the last place counts.
  for (size_t i = found->tags.size(); i-- > 0;) {
    const auto baseline = BaselineClassForTag(found->tags[i]);
    const TableView coord = found->CoordAt(i);
    // The test for an empty place makes the first value stick, which also protects what the text
    // has given.
    if (baseline && coord.record<BaseCoord>() && !info[*baseline])
      info[*baseline] = GetCoord(base, font, coord) + shift;
  }

  const TypoAscentDescent typo = GetTypoAscentDescent(font);
  if (base.DefinesBaseTag(Axis::Horizontal, Tag("ideo"))) {
    if (isVertical) {
      info.SetIfAbsent(kBaselineIdeographicHigh, em + shift);
    } else if (info[kBaselineIdeographicLow]) {
      // The body is one em high: a low edge of -1.44 with an em of 12 puts the high one at 10.56.
      info.SetIfAbsent(kBaselineIdeographicHigh, *info[kBaselineIdeographicLow] + em);
    }
  } else if (font.GetBaseFont()->IsCJK()) {
    // Without a horizontal 'ideo' tag a CJK font gets its edges from its metrics, and these
    // replace values that are already there.
    info[kBaselineIdeographicHigh] = isVertical ? em + shift : typo.ascent;
    if (!isVertical) info[kBaselineIdeographicLow] = typo.descent;
  }
  if (!isVertical && info[kBaselineICFBottom]) {
    const double high = info[kBaselineIdeographicHigh].value_or(typo.ascent);
    const double low = info[kBaselineIdeographicLow].value_or(typo.descent);
    // The ICF is inset equally at both ends. With edges at 10.56 and -1.44 and a bottom at -1, the
    // inset is 0.44 and the top lies at 10.12.
    info.SetIfAbsent(kBaselineICFTop, high - (*info[kBaselineICFBottom] - low));
  }
  // For vertical text a shift of 0 makes the synthesis choose its own.
  SynthesizeMissingBaselines(font, info, shift);
  return true;
}

std::optional<double> TOpenTypeBaselineEngine::ValueForTag(const OTL::BASE& base, const TFont& font,
                                                           uint32_t scriptTag, uint32_t tag) {
  // No other script stands in here, unlike for baselines, so a script without its own metrics gets
  // none.
  const auto found = base.BaselinesOfScript(AxisOf(font), scriptTag, OTL::BASE::Fallback::None);
  for (size_t i = 0; found && i < found->tags.size(); ++i) {
    const TableView coord = found->CoordAt(i);
    // The first usable match counts, and no vertical shift is added, since these are distances and
    // not positions.
    if (found->tags[i] == tag && coord.record<BaseCoord>()) return GetCoord(base, font, coord);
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
  // What the text says of its font goes in first, so that the table mostly fills the gaps around
  // it.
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

// Works on runs split off at the ends of the script, so that the metrics do not reach text of
// other scripts in the same run.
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
    // Stored as a magnitude: a coordinate of -3 becomes a descent of 3. Zero leaves the run's
    // descent alone, as do ascents and gaps that are not above 0.
    if (descent && *descent != 0) run.EnsureRareData().descent = std::abs(*descent);
    if (gap && *gap > 0) run.EnsureRareData().leading = *gap;
    // True once the font tells any of the three, even if its value was passed over above.
    return ascent || descent || gap;
  });
}
