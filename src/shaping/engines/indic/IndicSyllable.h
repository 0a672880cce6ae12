// The initial reordering of one Indic syllable. Glyphs are indexed in logical order.
#pragma once

#include "shaping/engines/indic/IndicFeatures.h"
#include "shaping/engines/indic/IndicReorderingOutput.h"
#include "shaping/engines/indic/IndicShapingEngine.h"

class IndicShapingEngine::Syllable {
 public:
  Syllable(const IndicShapingEngine& engine, PLRange glyphs, OpenTypeReorderingOutput& output,
           IndicReorderingOutput& marks)
      : fEngine(engine),
        fRules(engine.fScript.rules),
        fOutput(output),
        fMarks(marks),
        fStart(glyphs.location),
        fEnd(glyphs.end()) {}

 protected:
  uint32_t ClassAt(PLIndex index) const {
    return index < fEnd ? fEngine.fClasses[size_t(index)] : uint32_t(IndicClass::kOther);
  }
  uint32_t CategoryAt(PLIndex index) const { return ClassAt(index) & IndicClass::kCategory; }
  bool IsConsonantLike(PLIndex index) const { return ClassAt(index) & IndicClass::kConsonantLike; }
  bool IsVirama(PLIndex index) const { return CategoryAt(index) == IndicClass::kVirama; }
  bool IsNukta(PLIndex index) const { return CategoryAt(index) == IndicClass::kNukta; }
  bool IsJoiner(PLIndex index) const { return CategoryAt(index) == IndicClass::kJoiner; }
  bool IsNonJoiner(PLIndex index) const { return CategoryAt(index) == IndicClass::kNonJoiner; }
  bool IsAnyJoiner(PLIndex index) const { return IsJoiner(index) || IsNonJoiner(index); }
  // RA that goes below the consonant before it
  bool IsVattu(PLIndex index) const { return ClassAt(index) & IndicClass::kVattu && !IsNukta(index + 1); }

  // The modifiers at the syllable's end. Answers where they begin.
  PLIndex NoteModifiers();
  // The matras up to the given glyph. Answers the last one before them.
  PLIndex NoteMatras(PLIndex last);

  // False when the syllable has a letter to begin with.
  bool WriteWithoutBase();
  void WriteMarkOnCircle();
  void Write(PLIndex index, const uint32_t* features);  // once
  void Write(PLIndex first, PLIndex end, const uint32_t* features) {
    for (PLIndex i = first; i < end; ++i) Write(i, features);
  }

  // The base consonant. Nothing before `first` can be it.
  void FindBase(PLIndex first, PLIndex end);
  bool HasFormsAfterBase() const { return fBase != fLastConsonant; }
  // A ZWJ behind a virama takes the role of the base: with the consonant before it, it makes a half form or a
  // chillu.
  bool IsBaseJoiner() const { return fBase > fStart && IsJoiner(fBase) && IsVirama(fBase - 1); }
  PLIndex EndOfSigns(PLIndex consonant, PLIndex end) const;  // those that belong to the consonant

  const IndicShapingEngine& fEngine;
  const IndicScriptRules& fRules;
  OpenTypeReorderingOutput& fOutput;
  IndicReorderingOutput& fMarks;
  const PLIndex fStart;
  PLIndex fEnd;

  PLIndex fBase = 0;
  PLIndex fLastConsonant = 0;
  PLIndex fPostBaseForms = 0;  // consonants from there on stand after the base, those before it below
  PLIndex fPreBaseForm = -1;   // the virama of a pre-base-reordering consonant; -1: none
};

// Version 1 fonts ('deva') get their glyphs in the final order, and below-base forms with the virama behind
// them.
class IndicShapingEngine::Version1Syllable : Syllable {
 public:
  using Syllable::Syllable;
  void WriteSyllable();

 private:
  using MatraPlace = IndicScriptRules::MatraPlace;

  PLIndex FindBaseLimit();
  void WriteConsonantsBeforeBase();
  void WriteBase();
  void WriteBelowBaseForms();
  void WritePostBaseForms();
  void WriteMatrasAt(MatraPlace place);
  void WriteRephAndAccents();

  PLIndex fEndOfLetters = 0;  // and matras
  PLIndex fLastLetter = 0;    // or mark before the matras
  PLIndex fBaseLimit = 0;
  PLIndex fEndOfBase = 0;  // with the marks that belong to it
  bool fHasReph = false;
  bool fEndsDead = false;  // the last consonant has a virama
};

// Version 2 fonts ('dev2') get their glyphs nearly in logical order. The final reordering moves some later.
class IndicShapingEngine::Version2Syllable : Syllable {
 public:
  Version2Syllable(const IndicShapingEngine& engine, PLRange glyphs, OpenTypeReorderingOutput& output,
                   IndicReorderingOutput& marks, PostGSUBFixups& fixups)
      : Syllable(engine, glyphs, output, marks), fFixups(fixups) {}
  PLIndex WriteSyllable();  // answers where it ends

 private:
  PLIndex LengthOfReph() const;
  PLIndex RephTarget() const;
  void NoteRephPlace(PLIndex next);
  void WriteLetters(PLIndex first);
  void WritePostBaseForms(PLIndex first, PLIndex base);

  PostGSUBFixups& fFixups;
  PLIndex fEndOfLetters = 0;  // and matras
  PLIndex fRephTarget = -1;   // the glyph that the reph precedes in the end
  PLIndex fRephPlace = -1;    // the same in the output
};
