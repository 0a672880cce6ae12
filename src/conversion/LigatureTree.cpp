#include "conversion/LigatureTree.h"

namespace {

using StatesBySequence = std::map<GlyphSequence, int, GlyphSequenceLess>;

// The state whose identity is the longest proper suffix of this one.
const StateInfo* FindSuffixState(const std::vector<StateInfo>& states, const StatesBySequence& byIdentity,
                                 GlyphSequence identity) {
  for (size_t skipped = 1; skipped < identity.size(); ++skipped) {
    const auto found = byIdentity.find(identity.subspan(skipped));
    if (found != byIdentity.end()) return &states[size_t(found->second)];
  }
  return nullptr;
}

// A state's own ligatures are longer and win.
void LearnMembers(StateInfo& state, const StateInfo& suffix, LigatureOverlap overlap) {
  for (auto [glyph, theirs] : suffix.members) {
    if (overlap != LigatureOverlap::All) {
      if (!theirs.completed) continue;
      theirs.next = StateMemberInfo::kEnd;
    }
    StateMemberInfo& own = state.members.try_emplace(glyph, theirs).first->second;
    if (!own.completed) own = {theirs.completed, theirs.ligature, own.next};
  }
}

LigComponents IdentityAfter(const StateInfo& state, uint16_t glyph) {
  const StateMemberInfo& member = state.members.at(glyph);
  LigComponents identity(state.identity.begin(), state.identity.end() - member.completed);
  identity.push_back(member.completed ? member.ligature : glyph);
  return identity;
}

}  // namespace

std::vector<StateInfo> BuildLigatureTree(std::span<const LigInput> inputs) {
  std::vector<StateInfo> states;
  StatesBySequence byPrefix;
  for (const LigInput& input : inputs) {
    const GlyphSequence components = input.components;
    int child = StateMemberInfo::kEnd;
    for (size_t length = components.size(); length-- > 1;) {
      const GlyphSequence prefix = components.first(length);
      const auto [found, isNew] = byPrefix.try_emplace(prefix, int(states.size()));
      if (isNew) states.push_back({{prefix.begin(), prefix.end()}, {}, length == 1});
      StateMemberInfo& member = states[size_t(found->second)].members[components[length]];
      if (child != StateMemberInfo::kEnd) {
        member.next = child;
      } else if (!member.completed) {
        member = {length, input.ligature, member.next};
      }
      child = found->second;
    }
  }
  return states;
}

// Breadth first, so that the states of shorter suffixes have learnt all that they pass on.
bool DoSubgroupSubstitutions(std::vector<StateInfo>& states, LigatureOverlap overlap,
                             ConversionLimits& limits) {
  std::vector<int> queue;
  for (size_t i = 0; i < states.size(); ++i) {
    if (states[i].isStart) queue.push_back(int(i));
  }
  StatesBySequence byIdentity;
  for (size_t i = 0; i < queue.size(); ++i) {
    StateInfo& state = states[size_t(queue[i])];
    GlyphList continuing;
    for (auto& [glyph, member] : state.members) {
      if (member.completed) member.completed = state.identity.size();
      if (member.next != StateMemberInfo::kEnd) continuing.push_back(glyph);
    }
    if (overlap != LigatureOverlap::None) {
      if (const StateInfo* const suffix = FindSuffixState(states, byIdentity, state.identity)) {
        if (!limits.Spend(limits.kStepsPerRecord * suffix->members.size())) return false;
        LearnMembers(state, *suffix, overlap);
      }
      byIdentity.try_emplace(state.identity, queue[i]);
    }
    for (const uint16_t glyph : continuing) {
      queue.push_back(state.members.at(glyph).next);
      states[size_t(queue.back())].identity = IdentityAfter(state, glyph);
    }
  }
  return true;
}
