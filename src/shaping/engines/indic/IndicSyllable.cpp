/*
 * Sorts out one syllable for either shaping version: passes its marks on, finds its base, and
 * gives a dotted circle to syllables that lack one. NoteModifiers has to come before NoteMatras,
 * since marks are noted from the end backwards. FindBase then sets the base and the start of the
 * post-base forms among the consonants that remain.
 */
#include "shaping/engines/indic/IndicSyllable.h"

#include <algorithm>

using namespace IndicClass;
using namespace IndicFeatures;

PLIndex IndicShapingEngine::Syllable::NoteModifiers() {
  PLIndex end = fEnd;
  const auto note = [&](auto noteMark) {
    --end;
    (fMarks.*noteMark)(fEngine.fCharacters[size_t(end)], end, ClassAt(end));
  };
  while (end > fStart && (CategoryAt(end - 1) == kVowelModifier || CategoryAt(end - 1) == kStressMark))
    note(&IndicReorderingOutput::noteSyllableModifier);
  while (end > fStart && CategoryAt(end - 1) == kAccent) note(&IndicReorderingOutput::noteVowelModifier);
  return end;
}

PLIndex IndicShapingEngine::Syllable::NoteMatras(PLIndex last) {
  while (last >= fStart && fMarks.noteMatra(fEngine.fCharacters[size_t(last)], last, ClassAt(last))) --last;
  // In a syllable of nothing but matras and signs, last runs down to fStart - 1, outside the
  // syllable.
  return std::max(last, fStart);
}

bool IndicShapingEngine::Syllable::WriteWithoutBase() {
  switch (CategoryAt(fStart)) {
    case kVowel:
    case kConsonant:
    case kConsonantSign:
    case kSpace:
      return false;
    case kAccent:
    case kMatra:
    case kVowelModifier:
    case kStressMark:
      WriteMarkOnCircle();
      return true;
    case kJoiner:  // which needs no base itself, and behind a matra goes on with that one's syllable
      if (fEnd == fStart + 1 || (fStart > 0 && CategoryAt(fStart - 1) == kMatra)) return true;
      [[fallthrough]];
    case kNukta:
    case kVirama:
      fEngine.InsertDottedCircle(fStart, fOutput, kPostBaseFeatures, kConsonant);
      return true;
    default:
      return true;
  }
}

// The mark has no base, but a split matra has several parts.
void IndicShapingEngine::Syllable::WriteMarkOnCircle() {
  // Pre-base parts go before the circle, so a matra with a left and a right part ends up around
  // it.
  fMarks.writeMpre();
  fEngine.InsertDottedCircle(fStart, fOutput, kPostBaseFeatures, kConsonant);
  fMarks.Write(ReorderClass::AfterBase);
  fMarks.writeMabove();
  fMarks.writeMbelow();
  fMarks.writeMpost();
}

void IndicShapingEngine::Syllable::Write(PLIndex index, const uint32_t* features) {
  if (!fOutput.IsWritten(index))
    fOutput.writeChar(fEngine.fCharacters[size_t(index)], index, features, ClassAt(index));
}

// From the last consonant back to the first one that has no below-base or post-base form.
void IndicShapingEngine::Syllable::FindBase(PLIndex first, PLIndex end) {
  fBase = fLastConsonant = first;
  for (PLIndex i = end - 1; i > first && fLastConsonant == first; --i)
    if (IsConsonantLike(i)) fLastConsonant = i;
  fPostBaseForms = fLastConsonant + (IsNukta(fLastConsonant + 1) ? 2 : 1);

  bool hasBelowBaseForm = false, precedesVattu = false;
  int formsLeft = fRules.maxFormsAfterBase;
  // Take consonants at 0, 2 and 4 with viramas between them. A below-base form at 4 and no form at
  // 2 make 2 the base; with below-base forms at both, the loop runs out and the first consonant
  // stays the base.
  for (PLIndex i = fLastConsonant; i > first; --i) {
    if (!IsConsonantLike(i)) continue;
    // A consonant without a virama before it, beyond the script's number of forms, or right before
    // a version 1 vattu is treated as having no forms and becomes the base.
    const bool isJoined = IsVirama(i - 1) && !IsJoiner(i) && formsLeft > 0 && !precedesVattu;
    const uint32_t forms = isJoined ? ClassAt(i) : 0;
    if (forms & kHasPreBaseForm && fPreBaseForm < 0) {
      // The form begins with its virama, hence i - 1.
      fPreBaseForm = fPostBaseForms = i - 1;
    } else if (forms & kHasPostBaseForm && !hasBelowBaseForm) {
      // Walking backwards, a post-base form counts only while no below-base form has been met
      // after it.
      fPostBaseForms = i;
    } else if (forms & kHasBelowBaseForm) {
      hasBelowBaseForm = true;
    } else {
      fBase = i;
      return;
    }
    precedesVattu = fEngine.IsVersion1() && IsVattu(i);
    --formsLeft;
    --i;  // the virama
  }
}

PLIndex IndicShapingEngine::Syllable::EndOfSigns(PLIndex consonant, PLIndex end) const {
  // With a consonant at 2, its nukta at 3, a virama at 4 and another consonant at 5, the answer is
  // 5.
  PLIndex i = consonant + 1;
  while (i < end && (IsNukta(i) || IsVirama(i) || IsAnyJoiner(i) || CategoryAt(i) == kSignInPlace)) ++i;
  return i;
}
