// Cuts Myanmar text into clusters: a letter with what is written around it.
#pragma once

#include "shaping/engines/ClassifiedText.h"

constexpr int kKinziLength = 3;  // NGA, asat, virama

struct MyanmarCluster {
  enum class Type : uint8_t {
    NotShaped,
    Standard,    // has a letter
    ViramaLast,  // shows that no vowel follows
    Broken,      // marks without a letter
  };
  struct Kind {
    Type type;
    bool hasKinzi;  // begins with a letter that is written above the next
  };
  PLIndex length;
  Kind kind;
};

// The first cluster of some text, which must not be empty. The classes are those of GetMyanmarCharClass. None
// is longer than 31 characters.
MyanmarCluster FindMyanmarCluster(ClassifiedText text);
