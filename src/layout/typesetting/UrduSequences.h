// Finds Urdu words in UI text, to set them in the Nastaliq style that their readers expect instead of that of
// Arabic.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "text/TAttributes.h"

bool ShouldCheckForKnownUrduSequences();  // by the user's languages
bool StringContainsKnownUrduSequences(const PLString* string, PLRange range);
bool IsInSystemUIFont(const PLDictionary* attributes);

class UrduSubstitution {
 public:
  explicit UrduSubstitution(const PLString* text)  // null: nothing is substituted
      : fText(text), fIsWanted(text && ShouldCheckForKnownUrduSequences()) {}

  // Calls the function with the parts of the range, one after another, and the attributes that each has. The
  // ranges come in the order of the text.
  using Visitor = std::function<void(PLRange part, const TAttributes& attributes)>;
  void ForEachPart(PLRange range, const TAttributes& attributes, const Visitor& visit);

 private:
  void FindSequences(PLIndex start);

  const PLString* const fText;
  const bool fIsWanted;
  std::optional<std::vector<PLRange>> fSequences;  // found when the first text may have some
  size_t fNext = 0;
};
