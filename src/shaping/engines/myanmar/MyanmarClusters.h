// Segments Myanmar text into syllable clusters: a base with its kinzi, stacked consonants, medials and marks.
#pragma once

#include "shaping/engines/ClassifiedText.h"

constexpr int kKinziLength = 3;  // NGA, asat, virama

struct MyanmarCluster {
  enum class Type : uint8_t {
    NotShaped,
    Standard,    // has a base
    ViramaLast,  // shows that no vowel follows
    Broken,      // marks without a base
  };
  struct Kind {
    Type type;
    bool hasKinzi;  // which is written above the base
  };
  PLIndex length;
  Kind kind;
};

// The first cluster of some text, which must not be empty. The classes are those of GetMyanmarCharClass. None
// is longer than 31 characters.
MyanmarCluster FindMyanmarCluster(ClassifiedText text);
