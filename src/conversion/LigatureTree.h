// The states of a ligature subtable: a tree of the prefixes of its ligatures.
#pragma once

#include <map>

#include "conversion/LigInput.h"

// What a glyph does in a state. It may complete a ligature and still go on to a longer one.
struct StateMemberInfo {
  static constexpr int kEnd = -1;

  size_t completed = 0;  // how many components on the stack form the ligature with it; 0 for no ligature
  uint16_t ligature = 0;
  int next = kEnd;
};

struct StateInfo {
  // What is on top of the component stack. A ligature that was formed on the way is there in place of its
  // components.
  LigComponents identity;
  std::map<uint16_t, StateMemberInfo> members;
  bool isStart = false;  // reached by a first component
};

// Of inputs with equal components the first one counts.
std::vector<StateInfo> BuildLigatureTree(std::span<const LigInput> inputs);

// Which ligatures may begin inside a longer match that fails.
enum class LigatureOverlap {
  None,        // they need a context before them
  Completing,  // those that the next glyph completes, like "fl" in "ffl" when there is "ffi"
  All,         // also "ffi" in "fffi", which would take glyphs from the "ff" of a later subtable
};

// Works out the identities, from the first components onwards. False when that is too much work.
bool DoSubgroupSubstitutions(std::vector<StateInfo>& states, LigatureOverlap overlap,
                             ConversionLimits& limits);
