/*
 * Shapes groups of runs with TOpenTypeMorph or TVXTMorphTable, chosen by the font's shaping type
 * and its feature settings. For a line, ShapeRuns handles the first runs of the view and returns
 * their number, by which NextRunRange moves the view on until nothing is left. A client's glyphs
 * get their script and language first, and OpenType then goes through their characters item by
 * item.
 */
#include "shaping/TShapingEngine.h"

#include "core/ThreadStack.h"
#include "faces/features/QLFeatureSetting.h"
#include "faces/tables/LayoutTables.h"
#include "shaping/TOpenTypeMorph.h"
#include "vxt/TVXTMorphTable.h"

namespace {

// A morph table that was made from presentation forms has no OpenType rules to give way to.
bool HasGSUBLookups(const TFont& font) {
  return !OTL::GetLookupListTable(font.GetBaseFont()->GetCommonTable(Tag("GSUB"))).records.empty();
}

bool UsesOpenType(const TFont& font, ShapingType type) {
  return type == ShapingType::OpenType ||
         (type == ShapingType::ConvertedMorph && FontRequiresOpenTypeShaping(font) && HasGSUBLookups(font));
}

void NoteShapingType(TRun& run, ShapingType type, bool hasTiedSyllables = false) {
  // Drops the marks of earlier shaping and keeps only what is known about combining marks.
  run.shapingBits &= TRun::kHasCombiningMarks;
  // Anything but Morph counts as OpenType here, so ConvertedMorph does too, even when the morph
  // table did the work.
  if (type != ShapingType::None)
    run.shapingBits |= type == ShapingType::Morph ? TRun::kShapedWithMorph : TRun::kShapedWithOpenType;
  if (hasTiedSyllables) run.shapingBits |= TRun::kHasTiedSyllables;
}

// Each of these shapes the first runs of the view that go together, and answers how many there were. A run
// that can't be shaped is left as it is.
PLIndex ShapeRunsWithOpenType(TRunGlue& glyphs, const TCharStream& text, SyncState& sync) {
  const auto item = ItemizeRuns(glyphs, text);
  // The 1 passes over the first run unshaped. A count of 0 would not take the caller's loop past
  // it.
  if (!item) return 1;
  OTL::PresentGlyphs coverage;
  glyphs.DetermineCoverage(&coverage);
  TOpenTypeMorph(glyphs, &text, *item).ShapeGlyphs(sync);
  // The coverage is a local variable, so the view has to let go of it before this function
  // returns.
  glyphs.ForgetCoverage();
  // Reads the flag and clears it in one step, so that it does not carry over to the next group.
  const bool hasTiedSyllables = std::exchange(glyphs.tiesContexts, false);
  for (PLIndex i = 0; i < glyphs.RunCount(); ++i) {
    NoteShapingType(glyphs.Line().RunAt(glyphs.FirstRun() + i), ShapingType::OpenType, hasTiedSyllables);
  }
  return glyphs.RunCount();
}

PLIndex ShapeRunsWithMorphTable(TRunGlue& glyphs, ShapingType type, SyncState& sync) {
  TVXTMorphTable morph(glyphs);
  if (!morph) return 1;
  morph.ShapeGlyphs(sync, nullptr);
  for (PLIndex i = 0; i < glyphs.RunCount(); ++i)
    NoteShapingType(glyphs.Line().RunAt(glyphs.FirstRun() + i), type);
  return glyphs.RunCount();
}

PLIndex ShapeRuns(TRunGlue& glyphs, const TCharStream& text, SyncState& sync) {
  const TRun& first = glyphs.Line().RunAt(glyphs.FirstRun());
  if (first.attributes.Has(TAttributes::kHasImposedGlyph)) return 1;  // engines would add glyphs of the text
  const TFont& font = first.Font();
  const ShapingType type = font.GetBaseFont() ? font.GetBaseFont()->GetShapingType() : ShapingType::None;
  if (type == ShapingType::None) return 1;
  // Stays 1 when too little stack is left for OpenType, and that run is then passed over unshaped.
  PLIndex runs = 1;
  if (!UsesOpenType(font, type)) {
    runs = ShapeRunsWithMorphTable(glyphs, type, sync);
  } else if (StackHasAvailable(kStackOfShaping)) {
    runs = ShapeRunsWithOpenType(glyphs, text, sync);
  }
  glyphs.UpdateAdvancesIfNeeded();
  return runs;
}

bool ShapeClientGlyphs(TRunGlue& glyphs, ScriptAndLangSys system, const TCharStream* text) {
  NoteScriptRanges(glyphs, text, system);
  const PLRange all = glyphs.CharRange();
  bool isFinished = true;
  for (PLIndex start = all.location; start < all.end() && isFinished;) {
    // Goes in as all that remains and comes back as the part the item covers; its end is where the
    // next round starts.
    PLRange characters{start, all.end() - start};
    const auto item = ItemizeCharacters(glyphs, system, characters);
    SyncState sync;
    // A part without an item counts as finished. Only a pass that was given up ends the loop
    // early.
    isFinished = !item || TOpenTypeMorph(glyphs, text, *item).ShapeGlyphs(sync);
    start = characters.end();
  }
  // Itemizing narrowed the view, so the full range is restored, also after an early end.
  glyphs.ResetCharRange(all);
  glyphs.UpdateAdvancesIfNeeded();
  return isFinished;
}

}  // namespace

bool FontRequiresOpenTypeShaping(const TFont& font) {
  // Only the last setting decides: of three, the one at index 2 must have an OpenType tag,
  // whatever the others ask for. Missing or empty settings give false.
  const PLArray* const settings = font.GetFeatureSettings().GetSettings();
  return settings && settings->count() && OpenTypeTagOf(settings->at<PLDictionary>(settings->count() - 1));
}

bool TShapingEngine::ShapeGlyphs(TRunGlue& glyphs, const TCharStream& text) {
  if (glyphs.length() == 0) return false;
  // One state serves all groups, so a change in any of them makes the answer true.
  SyncState sync;
  while (glyphs.NextRunRange(ShapeRuns(glyphs, text, sync))) {
  }
  return sync.changed;
}

void TShapingEngine::NoteShapingTypes(TLine& line) {
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    TRun& run = line.RunAt(i);
    const TBaseFont* const face = run.Font().GetBaseFont();
    NoteShapingType(run, face ? face->GetShapingType() : ShapingType::None);
  }
}

bool TShapingEngine::ShapeGlyphs(TRunGlue& glyphs, ShapingType type, const PLString* language,
                                 ScriptAndLangSys* system, const TCharStream* text) {
  const ScriptAndLangSys found = GetInitialScriptAndLangSys(language, glyphs.Font());
  if (system) *system = found;  // also for fonts that only position glyphs
  if (type == ShapingType::None) return true;
  if (UsesOpenType(glyphs.Font(), type)) return ShapeClientGlyphs(glyphs, found, text);
  TVXTMorphTable morph(glyphs);
  SyncState sync;
  // Without a usable morph table nothing had to be given up, hence true.
  return !morph || morph.ShapeGlyphs(sync, language);
}
