// The initial reordering of an Indic syllable for fonts with the version 2 script tags ('dev2').
#include "shaping/engines/indic/IndicSyllable.h"

using namespace IndicClass;
using namespace IndicFeatures;

using RephPlace = IndicScriptRules::RephPlace;

// finishMatras can answer another end for the syllable than the one it was given, so fEndOfLetters
// is taken only after it, and the caller gets that end back.
PLIndex IndicShapingEngine::Version2Syllable::WriteSyllable() {
  const PLIndex modifiers = NoteModifiers();
  PLIndex last = modifiers - 1;
  while (last > fStart && (IsVirama(last) || IsAnyJoiner(last))) --last;
  NoteMatras(last);
  fMarks.assignReorderClasses();
  fEnd = fMarks.finishMatras(fEnd, !fRules.repeatedMatrasStay);
  fEndOfLetters = std::min(fEnd, modifiers);
  if (WriteWithoutBase()) return fEnd;

  const PLIndex rephLength = LengthOfReph(), reph = fOutput.size();
  const PLIndex first = fStart + rephLength;
  FindBase(first, fEndOfLetters);
  // Reads fBase and fLastConsonant, so it cannot come before FindBase. WriteLetters then measures
  // its progress against the result.
  if (rephLength) fRephTarget = RephTarget();
  Write(fStart, first, kRephFeatures);
  WriteLetters(first);
  fMarks.writeVMabove();
  fMarks.writeVMbelow();
  fMarks.writeVMpost();
  if (fRules.rephPlace == RephPlace::SyllableEnd) fRephPlace = fOutput.size();
  if (rephLength) fFixups.add(fRephPlace, reph, rephLength);
  return fEnd;
}

// RA and virama; with a joiner they are a reph only in Telugu, if the font has one.
PLIndex IndicShapingEngine::Version2Syllable::LengthOfReph() const {
  if (fEngine.HasDotReph(fStart)) return 1;
  const PLIndex length = fEndOfLetters - fStart;
  if (length < 3 || !(ClassAt(fStart) & kReph)) return 0;
  const bool isJoined =
      IsVirama(fStart + 1) ? IsAnyJoiner(fStart + 2) : IsNonJoiner(fStart + 1) && IsVirama(fStart + 2);
  // RA, virama, KA gives 2 where the font is not asked. Where it is, those three glyphs give 0,
  // and RA, virama, ZWJ, KA gives 3 if the font forms a reph. A length above 3 leaves a glyph to
  // be the base.
  if (fRules.fontConfirmsReph) return isJoined && length > 3 && fEngine.FormsReph({fStart, 3}) ? 3 : 0;
  return IsVirama(fStart + 1) && !isJoined ? 2 : 0;
}

PLIndex IndicShapingEngine::Version2Syllable::RephTarget() const {
  if (fRules.rephPlace == RephPlace::AfterBase) return fBase + (IsNukta(fBase + 1) ? 2 : 1);
  if (fRules.rephPlace == RephPlace::BeforePostBaseForms) {
    for (PLIndex i = fBase + 1; i <= fLastConsonant; ++i)
      if (IsConsonantLike(i) && ClassAt(i) & kHasPostBaseForm) return i;
  }
  return fEndOfLetters;
}

// Called between the steps of WriteLetters with the logical index reached so far; the first one
// that reaches the target fixes the place. With the base at 2, no nukta and the reph after the
// base, the target is 3, and the call behind the base records the output's size at that moment.
void IndicShapingEngine::Version2Syllable::NoteRephPlace(PLIndex next) {
  if (fRephPlace < 0 && next >= fRephTarget) fRephPlace = fOutput.size();
}

void IndicShapingEngine::Version2Syllable::WriteLetters(PLIndex first) {
  fMarks.writeMpre();
  const uint32_t* const beforeBase =
      fRules.preBaseFormsLackBlwf ? kHalfFormFeatures : kHalfOrBelowFormFeatures;
  for (PLIndex i = first; i < fBase; ++i)
    Write(i, IsVirama(i) && IsNonJoiner(i + 1) ? kBaseFeatures : beforeBase);
  fMarks.noteBaseConsonant();

  const bool hasForms = HasFormsAfterBase();
  const PLIndex endOfBase =
      hasForms ? fBase + (IsNukta(fBase + 1) ? 2 : 1) : EndOfSigns(fBase, fEndOfLetters);
  const PLIndex base = fOutput.size();
  // Write takes a glyph once, so a ZWJ in the role of the base keeps these features and the next
  // line passes over it.
  if (IsBaseJoiner()) Write(fBase, beforeBase);
  Write(fBase, endOfBase, kBaseFeatures);
  fMarks.Write(ReorderClass::AfterBase);
  NoteRephPlace(endOfBase);
  fMarks.Write(ReorderClass::BeforeSubscript);
  // The virama before a post-base consonant belongs to that one.
  PLIndex endOfBelow = std::max(fPostBaseForms, endOfBase);
  // With the base at 0, a virama at 1 and fPostBaseForms at 2, endOfBelow goes from 2 to 1:
  // nothing is written below the base, and WritePostBaseForms starts with the virama.
  if (endOfBelow > endOfBase && IsVirama(endOfBelow - 1)) --endOfBelow;
  if (hasForms) Write(endOfBase, endOfBelow, kPostBaseFeatures);
  fMarks.Write(ReorderClass::AfterSubscript);
  NoteRephPlace(fPostBaseForms);
  if (hasForms) WritePostBaseForms(endOfBelow, base);
  NoteRephPlace(fEndOfLetters);
  fMarks.Write(ReorderClass::AfterPostscript);
  Write(fOutput.HighestWritten() + 1, fEndOfLetters, kPostBaseFeatures);
}

void IndicShapingEngine::Version2Syllable::WritePostBaseForms(PLIndex first, PLIndex base) {
  const PLIndex end = EndOfSigns(fLastConsonant, fEndOfLetters);
  for (PLIndex i = first; i < end; ++i) {
    if (i == fPreBaseForm) {
      // Noted before the two glyphs are written, while the output's size is still the index of the
      // virama.
      fFixups.add(base, fOutput.size(), 2, PostGSUBFixups::Piece::PreBaseConsonant);
      Write(i, i + 2, kPreBaseFormFeatures);
      ++i;
    } else {
      Write(i, kPostBaseFeatures);
    }
  }
}
