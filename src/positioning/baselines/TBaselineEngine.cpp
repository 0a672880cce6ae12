/*
 * Aligns a line one script run at a time. For each, LineAligner works out where the baselines
 * should be, then lets the 'BASE', 'bsln' and generic engines try in that order until one
 * succeeds. The engines share one TBaselineScriptRunInfo, which they fill in and read. The shift
 * found for small text is carried along the line to later runs of the same script. GetBaselineInfo
 * reads the baselines of a single font and also serves to find the reference.
 */
#include "positioning/baselines/TBaselineEngine.h"

#include "faces/TBaseFont.h"
#include "positioning/baselines/TOpenTypeBaselineEngine.h"
#include "positioning/baselines/TVXTBslnEngine.h"
#include "shaping/TScriptRun.h"

namespace {

BaselineClass BaselineClassOfScript(uint32_t tag) {
  switch (tag) {
    case 0:
      return kNoBaseline;
    case Tag("math"):
      return kBaselineMath;
    case Tag("hang"):
    case Tag("hani"):
    case Tag("jamo"):
    case Tag("kana"):
      return kBaselineIdeographicLow;
    default:
      break;
  }
  // Must stay in ascending order, as it is searched by halves.
  static constexpr uint32_t kHangingScripts[] = {
      Tag("bali"), Tag("beng"), Tag("brah"), Tag("cham"), Tag("deva"), Tag("gran"), Tag("gujr"),
      Tag("guru"), Tag("java"), Tag("kali"), Tag("khar"), Tag("kthi"), Tag("lana"), Tag("modi"),
      Tag("mtei"), Tag("newa"), Tag("orya"), Tag("saur"), Tag("shrd"), Tag("sidd"), Tag("sind"),
      Tag("soyo"), Tag("sylo"), Tag("takr"), Tag("talu"), Tag("tibt"), Tag("tirh"), Tag("zanb"),
  };
  return std::binary_search(std::begin(kHangingScripts), std::end(kHangingScripts), tag) ? kBaselineHanging
                                                                                         : kBaselineRoman;
}

// Runs without baseline attributes compare like runs with default ones, so the two kinds can share
// a script run.
class BaselineRunComparator final : public TRunComparator {
 public:
  bool RunsSimilar(const TRun& a, const TRun& b) const override {
    const auto& first = a.attributes.baseline;
    const auto& second = b.attributes.baseline;
    const TBaselineAttributes none;
    return AreEqual(first ? *first : none, second ? *second : none) && TRunComparator::RunsSimilar(a, b);
  }

 private:
  static bool AreEqual(const TBaselineAttributes& a, const TBaselineAttributes& b) {
    return a.baselineClass == b.baselineClass && a.hasInfo == b.hasInfo &&
           a.hasReferenceInfo == b.hasReferenceInfo && TBaselineInfo(a.info) == TBaselineInfo(b.info) &&
           TBaselineInfo(a.referenceInfo) == TBaselineInfo(b.referenceInfo) &&
           PLEqual(a.referenceFont.get(), b.referenceFont.get());
  }
};

bool HasReference(const TRun& run) {
  return run.attributes.baseline && run.attributes.baseline->hasReferenceInfo;
}

// The font whose baselines the text should meet; null for none.
TPLRef<QLFont> ReferenceFontOf(const TRun& run, bool isVertical) {
  const PLObject* value = HasReference(run) ? run.attributes.baseline->referenceFont.get() : nullptr;
  // Horizontal text without a named font has no reference font, while vertical text falls through
  // to a vertical copy of its original font.
  if (!value && !isVertical) return nullptr;
  TPLRef<QLFont> font;
  if (!value || PLEqual(value, PLSTR("QLBaselineVerticalFont"))) {
    font = TAttributes::VerticalCopyOf(run.attributes.OriginalFont());
  } else if (PLEqual(value, PLSTR("QLBaselineOriginalFont"))) {
    font = run.attributes.OriginalFont();
  } else {
    font = PLShare(PLCast<QLFont>(value));
  }
  // In a vertical line a horizontal font is swapped for its vertical copy, as its baselines would
  // be measured along the wrong axis.
  return font && isVertical && !font->object.IsVertical() ? TAttributes::VerticalCopyOf(font) : font;
}

// Takes the baselines from the reference font, fills the gaps, and lets the values that the text
// gives override the result. Without a reference font, just the given values remain.
TBaselineInfo ReferenceOf(const TRun& run, bool isVertical, uint32_t scriptTag) {
  TBaselineInfo reference;
  const TPLRef<QLFont> font = ReferenceFontOf(run, isVertical);
  if (font && font->object.GetBaseFont()) {
    reference = TBaselineEngine::GetBaselineInfo(font->object, scriptTag);
    // Synthesis does not supply the two ICF baselines, so a font that does not tell them itself is
    // not whole.
    const bool isWhole = std::ranges::all_of(reference, [](const auto& value) { return value.has_value(); });
    if (!isWhole && font->object.IsVertical() && font.get() != run.attributes.FontObject()) {
      // The run's own font is closer to the text, at the size of the other one.
      const auto own = PLAdopt(QLFontCreateCopyWithAttributes(
          run.attributes.FontObject(), font->object.GetSize(), font->object.GetMatrix(), nullptr));
      const TPLRef<QLFont> vertical = TAttributes::VerticalCopyOf(own);
      reference = TBaselineEngine::GetBaselineInfo(vertical->object, scriptTag);
      SynthesizeMissingBaselines(vertical->object, reference, 0);
    } else {
      SynthesizeMissingBaselines(font->object, reference, 0);
    }
  }
  if (!HasReference(run)) return reference;
  const TBaselineInfo given(run.attributes.baseline->referenceInfo);
  // East Asian text tries the ICF edges first, so one left over from the font would win over the
  // value given here. If the text gives -2 for the low baseline and the font has -1.5 for the ICF
  // bottom, clearing the latter makes -2 count. An ICF value that the text gives itself is put
  // back by the loop.
  if (given[kBaselineIdeographicHigh]) reference[kBaselineICFTop] = {};
  if (given[kBaselineIdeographicLow]) reference[kBaselineICFBottom] = {};
  for (size_t i = 0; i < given.size(); ++i)
    if (given[i]) reference[i] = given[i];
  return reference;
}

class LineAligner {
 public:
  LineAligner(TLine& line, const TCharStream& text) : fLine(line), fText(text) {}

  // Whether the line has to be measured again.
  bool Align(const TScriptRunInfo& script) {
    // Splitting keeps the object of the last part, so that it must not go while it is looked at.
    const TPLRef<QLRun> object =
        PLShare(fLine.RunObjectAt(fLine.FindRunWithCharIndex(script.characters.location)));
    const TRun& run = object->run();
    const TBaseFont* const face = run.Font().GetBaseFont();
    const bool isVertical = fLine.Has(TLine::kLineVertical);
    // Horizontal text is aligned only if it has a reference. It can still get here for its script
    // metrics or its small size.
    const bool aligns = isVertical || HasReference(run);
    const bool hasMetrics = face && face->HasScriptSpecificMetrics();
    const bool isScaled = run.attributes.Has(TAttributes::kSecondaryTextScale);
    if (!face || (!aligns && !hasMetrics && !isScaled)) {
      // Text that needs nothing breaks the chain, so that a later run does not pick up a shift
      // from before it.
      fCarried = {};
      return false;
    }
    TBaselineScriptRunInfo info{
        fLine, fText, script.characters, script.scriptTag, BaselineClassOfScript(script.scriptTag), run,
        {},    {}};
    // Otherwise the reference stays empty, ShiftFor() finds nothing, and the shared alignment code
    // moves no run.
    if (aligns) info.reference = ReferenceOf(run, isVertical, script.scriptTag);

    bool changed = false, isAligned = false;
    // Its constructor can change the font baselines and the default class in info, which the
    // engines after it see.
    TOpenTypeBaselineEngine openType(info);
    if (openType.CanProcess()) {
      // Metrics come before the alignment and do not depend on it: a font can have them where
      // there is no reference to align to.
      if (hasMetrics) changed = openType.ApplyScriptSpecificMetrics();
      if (!aligns) return changed;
      isAligned = openType.AlignBaselinesForRuns();
    }
    if (!isAligned) isAligned = TVXTBslnEngine(info).AlignBaselinesForRuns();
    if (!isAligned) isAligned = TGenericBaselineEngine(info).AlignBaselinesForRuns();
    CarryOver(script, isScaled, isAligned);
    // Small text is reported as changed even when nothing moved it.
    return changed || isAligned || isScaled;
  }

 private:
  // Small text that no baseline tells the place of stands where that before it does.
  void CarryOver(const TScriptRunInfo& script, bool isScaled, bool isAligned) {
    if (!isScaled) {
      fCarried = {};
      return;
    }
    // Looked up again, since the engines may have split the run that Align() started from.
    TRun& run = fLine.RunAt(fLine.FindRunWithCharIndex(script.characters.location));
    if (isAligned) {
      const auto& rare = run.attributes.rareData;
      const double own =
          rare && rare->baselineOffsetKey ? run.attributes.GetOriginalValueOf(rare->baselineOffsetKey) : 0;
      // Only the part that alignment added is carried, without the offset that the text had
      // itself. A baseline offset of 5 over an original 2 carries 3.
      fCarried = {script.scriptTag, run.attributes.BaselineOffset() - own};
    } else if (fCarried.scriptTag == script.scriptTag && script.characters == run.stringRange) {
      run.attributes.SetBaselineShift(fCarried.offset);
    }
  }

  TLine& fLine;
  const TCharStream& fText;
  struct {
    uint32_t scriptTag = 0;
    double offset = 0;
  } fCarried;
};

}  // namespace

TBaselineInfo TBaselineEngine::GetBaselineInfo(const TFont& font, uint32_t scriptTag) {
  TBaselineInfo info;
  // A 'bsln' table settles the matter: 'BASE' is not looked at, even if baselines are still
  // absent.
  if (const auto bsln = font.GetBaseFont()->CopyTable(Tag("bsln"))) {
    TVXTBslnEngine::GetBaselineInfo(BslnTable(bsln.get()), font, info);
    return info;
  }
  const TPLRef<const PLData> data = font.GetBaseFont()->CopyTable(Tag("BASE"));
  const OTL::BASE base{TableView(data.get())};
  if (base) {
    TOpenTypeBaselineEngine::GetBaselineInfo(base, font, scriptTag, info, nullptr);
  } else if (!font.IsVertical()) {
    SynthesizeMissingBaselines(font, info, 0);
  }
  return info;
}

bool TBaselineEngine::AlignBaselines(TLine& line, const TCharStream& text) {
  if (!line.Has(TLine::kLineVertical) && !line.Has(TLine::kLineScriptMetrics)) return false;
  // One aligner serves the whole line, because it holds the shift carried between script runs.
  LineAligner aligner(line, text);
  bool changed = false;
  for (const TScriptRunInfo& script : TScriptRun::GetScriptRunsForLine(line, text, BaselineRunComparator()))
    changed |= aligner.Align(script);
  return changed;
}
