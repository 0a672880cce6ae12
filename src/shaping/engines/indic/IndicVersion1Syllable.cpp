// Reorders an Indic syllable for fonts with the old script tags ('deva').
#include "shaping/engines/indic/IndicSyllable.h"

using namespace IndicClass;
using namespace IndicFeatures;

void IndicShapingEngine::Version1Syllable::WriteSyllable() {
  fEndOfLetters = NoteModifiers();
  fLastLetter = NoteMatras(fEndOfLetters - 1);
  fMarks.finishMatras(fEnd, false);
  if (WriteWithoutBase()) return;

  fBaseLimit = FindBaseLimit();
  FindBase(fBaseLimit, fEndOfLetters);
  fEndsDead = fLastConsonant < fLastLetter && IsVirama(fLastConsonant + 1);

  fMarks.writeMpre();
  WriteConsonantsBeforeBase();
  fMarks.noteBaseConsonant();
  WriteBase();
  WriteMatrasAt(MatraPlace::AfterBase);
  if (HasFormsAfterBase()) WriteBelowBaseForms();
  WriteMatrasAt(MatraPlace::AfterBelowBaseForms);
  if (fRules.rephPrecedesPostBaseForms) WriteRephAndAccents();
  if (HasFormsAfterBase()) WritePostBaseForms();
  WriteMatrasAt(MatraPlace::AfterPostBaseForms);
  fMarks.writeMpost();
  if (!fRules.rephPrecedesPostBaseForms) WriteRephAndAccents();
  fMarks.writeVMpost();
}

// Behind a reph, or behind RA in its half form.
PLIndex IndicShapingEngine::Version1Syllable::FindBaseLimit() {
  const bool mayHaveReph = fEndOfLetters - fStart >= 3 && ClassAt(fStart) & kReph && IsVirama(fStart + 1) &&
                           !IsNonJoiner(fStart + 2);
  if (!mayHaveReph) return fStart;
  if (IsJoiner(fStart + 2) && fRules.joinedRaStartsLate)
    return fEndOfLetters - fStart == 3 ? fStart : fStart + 3;
  fHasReph = true;
  return fStart + 2;
}

void IndicShapingEngine::Version1Syllable::WriteConsonantsBeforeBase() {
  if (fBaseLimit == fStart + 3) Write(fStart, fBaseLimit, kEyelashRaFeatures);
  bool followsConsonant = false;  // other than a vattu RA
  for (PLIndex i = fBaseLimit; i < fBase; ++i) {
    const bool isHalfForm = i + 2 < fBase && IsJoiner(i + 2);
    // At the start there is nothing that it could go below.
    if (i > fStart && ClassAt(i) & kVattu && IsVirama(i + 1) && !isHalfForm) {
      Write(i, i + 2, kVattuFeatures);
      ++i;
      followsConsonant = false;
      continue;
    }
    const bool isWhole = IsVattu(i) && !followsConsonant;
    const bool staysVisible = IsVirama(i) && IsNonJoiner(i + 1);
    Write(i, isWhole || staysVisible ? kBaseFeatures : kHalfFormFeatures);
    if (IsConsonantLike(i)) followsConsonant = !IsVattu(i);
  }
}

void IndicShapingEngine::Version1Syllable::WriteBase() {
  if (HasFormsAfterBase()) {
    fEndOfBase = fBase + (IsNukta(fBase + 1) || IsAnyJoiner(fBase + 1) ? 2 : 1);
  } else {
    fEndOfBase = EndOfSigns(fBase, fEndOfLetters);
  }
  if (IsBaseJoiner()) Write(fBase, kHalfFormFeatures);
  // A ZWNJ goes with the below-base form behind it, and does not part the base from its matra.
  const bool precedesForm = HasFormsAfterBase() && IsNonJoiner(fEndOfBase - 1);
  Write(fBase, fEndOfBase - precedesForm, kBaseFeatures);
  if (fEndOfBase < fLastLetter && !IsVirama(fEndOfBase)) Write(fEndOfBase, kBaseFeatures);
  // Only Kannada has the virama before the below-base form when the last consonant has its own.
  const bool keepsVirama = fEngine.fScript.scriptTag == Tag("knda") && fEndsDead;
  if (keepsVirama && fEndOfBase < fEndOfLetters && IsVirama(fEndOfBase)) Write(fEndOfBase, kPostBaseFeatures);
}

void IndicShapingEngine::Version1Syllable::WriteBelowBaseForms() {
  if (IsNonJoiner(fEndOfBase - 1)) Write(fEndOfBase - 1, kBaseFeatures);
  Write(fEndOfBase + 1, fPostBaseForms, kPostBaseFeatures);
  const bool endsHere = fPostBaseForms > fLastConsonant && !fEndsDead;
  if (endsHere && IsVirama(fEndOfBase)) Write(fEndOfBase, kPostBaseFeatures);
  if (fPostBaseForms == fLastLetter && IsAnyJoiner(fPostBaseForms)) Write(fPostBaseForms, kPostBaseFeatures);
}

void IndicShapingEngine::Version1Syllable::WritePostBaseForms() {
  Write(std::max(fPostBaseForms, fEndOfBase), fLastConsonant + 1, kPostBaseFeatures);
  if (IsVirama(fEndOfBase)) Write(fEndOfBase, kPostBaseFeatures);
  if (!fEndsDead) return;
  const PLIndex virama = fLastConsonant + 1;
  Write(virama, kPostBaseFeatures);
  if (virama < fLastLetter && IsNonJoiner(virama + 1)) Write(virama + 1, kPostBaseFeatures);
}

void IndicShapingEngine::Version1Syllable::WriteMatrasAt(MatraPlace place) {
  if (fRules.matraPlace != place) return;
  fMarks.writeMabove();
  fMarks.writeMbelow();
  // Fonts of Telugu and Kannada join the base with these, too, before anything comes below it.
  if (place == MatraPlace::AfterBase) fMarks.Write(ReorderClass::BeforeSubscript);
}

void IndicShapingEngine::Version1Syllable::WriteRephAndAccents() {
  if (fHasReph) Write(fStart, fStart + 2, kRephFeatures);
  fMarks.writeVMabove();
  fMarks.writeVMbelow();
}
