// Unicode's Arabic presentation forms, U+FB50 to U+FEFC, as their compatibility decompositions describe them.
#pragma once

#include <string>
#include <vector>

struct ArabicPresentationForms {
  static const ArabicPresentationForms& Get();

  struct Pair {
    char16_t from;
    char16_t to;
  };
  // From letters, ascending.
  std::vector<Pair> initial, medial, final;

  struct Ligature {
    char16_t character;
    std::u16string components;  // letters in the forms that joining gives them
  };
  // Ascending. One with two marks is there twice, for either order of them.
  std::vector<Ligature> letterLigatures, markLigatures;
};
