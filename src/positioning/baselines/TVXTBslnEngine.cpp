/*
 * Reads baseline positions from a 'bsln' table and lines up glyphs by them. The constructor copies
 * the table and, if it is usable, puts its values into info.font. AlignBaselinesForRuns later
 * gives whole runs one class, or goes glyph by glyph where the table maps glyphs to baselines.
 */
#include "positioning/baselines/TVXTBslnEngine.h"

#include "faces/TBaseFont.h"
#include "platform/plinth/PLLog.h"
#include "positioning/TVXTControlPointAccess.h"

namespace {

// The table numbers its first six baselines as the classes are numbered; the others have no meaning yet.
BaselineClass ClassOfBslnIndex(std::optional<uint16_t> index, BaselineClass otherwise) {
  if (!index || *index >= BslnTable::kBaselineCount) return otherwise;
  return *index <= kBaselineIdeographicHigh ? BaselineClass(*index) : kNoBaseline;
}

}  // namespace

TVXTBslnEngine::TVXTBslnEngine(TBaselineScriptRunInfo& info)
    : TBaselineEngineImplementation(info),
      fData(Font().GetBaseFont()->CopyTable(Tag("bsln"))),
      fTable(fData.get()) {
  // No table, or a vertical font, quietly leaves the engine unusable; the warning below is for a
  // table that is there but broken.
  if (!fData || Font().IsVertical()) return;
  fIsUsable = fTable.IsValid() && fTable.HasKnownVersion();
  if (fIsUsable) {
    // What the attributes already set wins, since GetBaselineInfo only fills in absent values.
    info.font = TBaselineInfo::Of(info.firstRun.attributes);
    GetBaselineInfo(fTable, Font(), info.font);
  } else {
    PLLog(PLLogLevel::Warning, "Quillet: Invalid 'bsln' Table In %@", info.firstRun.attributes.FontObject());
    Font().GetBaseFont()->InvalidateTable(Tag("bsln"));
  }
}

void TVXTBslnEngine::GetBaselineInfo(const BslnTable& table, const TFont& font, TBaselineInfo& info) {
  if (font.IsVertical()) return;
  if (table.IsValid()) {
    const DRAffineTransform matrix = font.GetScaledMatrix();
    const TVXTControlPointAccess points(*font.GetBaseFont());
    // With a standard glyph, the values number its control points. Without one they are signed
    // distances, so 0xFF38 means -200.
    const auto glyph = table.StandardGlyph();
    for (size_t baseline = 0; baseline <= kBaselineIdeographicHigh; ++baseline) {
      const uint16_t value = table.ValueOf(baseline);
      const DRPoint point =
          glyph ? points.GetControlPointCoordinates(*glyph, value) : DRPoint{0, double(int16_t(value))};
      info.SetIfAbsent(baseline, DRPointApplyAffineTransform(point, matrix).y);
    }
  }
  // Fonts leave 0 for the baselines that they don't know.
  for (const auto baseline :
       {kBaselineIdeographicLow, kBaselineIdeographicHigh, kBaselineHanging, kBaselineMath})
    if (info[baseline] == 0.0) info[baseline] = {};
  // Must follow the clearing of zeros, so that those baselines count as missing. It also runs when
  // the table is invalid.
  SynthesizeMissingBaselines(font, info, 0);
}

bool TVXTBslnEngine::AlignBaselinesForRuns() {
  if (!CanProcess()) return false;
  const BaselineClass ofTable = ClassOfBslnIndex(fTable.DefaultBaseline(), kBaselineRoman);
  const bool hasScript = fInfo.defaultClass != kNoBaseline && fInfo.scriptTag != Tag("DFLT");
  // The first that applies decides: an explicit class, the script's class, the map for each glyph,
  // the table's default.
  if (ExplicitClass() != kNoBaseline) {
    ApplySameBaselineToAllGlyphs(ExplicitClass());
  } else if (hasScript) {
    ApplySameBaselineToAllGlyphs(ClassOfScript());
  } else if (fTable.HasMap()) {
    ProcessBSLNFormatsWithMap(ofTable);
  } else {
    ApplySameBaselineToAllGlyphs(ofTable);
  }
  return true;
}

// The run goes down as far as its lowest glyph must, and the others rise from there.
void TVXTBslnEngine::ProcessBSLNFormatsWithMap(BaselineClass otherwise) {
  ApplyToRuns([&](TRun& run) {
    TStorageRange& glyphs = run.storageRange;
    const auto shiftAt = [&](PLIndex i) {
      if (glyphs.IsDeleted(i)) return 0.0;
      return ShiftFor(ClassOfBslnIndex(fTable.BaselineOf(glyphs.GlyphAt(i)), otherwise)).value_or(0);
    };
    // Starting at 0 means that the run itself never goes up. Shifts of 0, -3 and 2 lower the run
    // by 3, and its glyphs then rise by 3, 0 and 5.
    double lowest = 0;
    for (PLIndex i = 0; i < glyphs.Length(); ++i) lowest = std::min(lowest, shiftAt(i));
    run.attributes.SetBaselineShift(lowest);
    for (PLIndex i = 0; i < glyphs.Length(); ++i) {
      const DRPoint origin = glyphs.OriginAt(i);
      if (const double rise = shiftAt(i) - lowest; rise != 0)
        glyphs.SetOrigin(i, {origin.x, origin.y + rise});
    }
    return true;
  });
}
