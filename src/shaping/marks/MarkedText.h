// A combining character sequence, while it is normalized to the form that a font has glyphs for.
#pragma once

#include "core/TInlineVector.h"
#include "fonts/TFont.h"

class MarkedText {
 public:
  using Characters = TInlineVector<char16_t, 30>;
  using Sources = TInlineVector<PLIndex, 30>;

  explicit MarkedText(const Characters& text) : characters(text) { ResetSources(); }

  // Each of these answers whether it did something.
  bool DecomposeInitialChar();
  bool ComposeCanonically();
  // Takes a letter that the font lacks apart, into a simpler one and its last mark.
  bool DecomposeMissingLetter(const TBaseFont& face);
  // Sorts the marks by modified combining class: from the base outward.
  bool ApplyModifiedCombiningClasses(bool isArabic);
  bool ComposeArabicDecompositions();
  bool ComposeHebrewPresentationForms(const TBaseFont& face, bool isReordered);

  // Whether units don't come from where they stand.
  bool HasMoved() const;

  Characters characters;
  Sources sources;  // where each unit, or what it is made of, stood in the original text

 private:
  void ResetSources();
  void JoinFirstTwo();
  void AdjustIndexesForPairwiseComposition();
  void Swap(size_t index);  // with the one before
};

bool IsCombiningMark(char32_t character);
// Whether the font's own tables position marks in a script.
bool FontCanPositionMarks(const TFont& font, uint32_t scriptTag);
