// Segments text into the clusters of the universal shaping engine: a base with its conjuncts and marks.
#pragma once

#include <array>

#include "shaping/engines/ClassifiedText.h"

struct UniversalCluster {
  enum class Type : uint8_t {
    Independent,
    Standard,    // has a base
    JoinerLast,  // numbers, and a joiner behind them
    Numeral,     // numbers that may be joined
    Symbol,
    Hieroglyphs,
    Broken,  // marks without a base
  };
  PLIndex length;
  Type type;
};

// The first cluster of some text, which must not be empty. The classes are those of UniversalClassTable. None
// is longer than 31 characters.
UniversalCluster FindUniversalCluster(ClassifiedText text);

// The characters with which a cluster begins, where a vowel may be prohibited.
class CharacterSequence {
 public:
  bool IsProhibitedAfterAdding(char32_t character);

 private:
  std::array<char32_t, 3> fCharacters;
  size_t fCount = 0;
};
