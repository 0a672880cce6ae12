// The states of a ligature subtable: glyphs that have been read and may yet grow into a ligature.
#pragma once

#include <map>
#include <optional>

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

// From left to right, the longest ligature is formed at each place. Of inputs with equal components the first
// one counts. When ligatures need a context, none begins inside a match. Nothing when that is too much work.
std::optional<std::vector<StateInfo>> BuildLigatureTree(std::span<const LigInput> inputs, bool needsContext,
                                                        ConversionLimits& limits);
