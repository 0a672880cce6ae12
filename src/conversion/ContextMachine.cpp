/*
 * Turns chaining rules into a table of states and classes by simulating them on every possible
 * next class. Build first groups glyphs into classes with the same traits, then starts from the
 * empty state and lets Read compute the successor for each class, numbering new states as they
 * turn up. A state records how far the contexts before the input have matched, and which glyphs
 * still wait for their lookahead. Classes and States are meant to be read only after Build
 * returned true, since a failure can leave them half filled.
 */
#include "conversion/ContextMachine.h"

ContextMachine::ContextMachine(std::span<const ContextRule> rules, bool isAgainstText)
    : fRules(rules), fIsAgainstText(isAgainstText) {}

std::map<uint16_t, ContextMachine::Places> ContextMachine::PlacesOfGlyphs(GlyphSets ContextRule::*sets,
                                                                          bool& fits) const {
  std::map<uint16_t, Places> places;
  size_t place = 0;
  for (const ContextRule& rule : fRules) {
    for (const GlyphList& glyphs : rule.*sets) {
      // Each set of each rule takes one bit, counted across all rules, so more than 64 do not fit.
      // The remainder below merely keeps the shift valid until the caller gives up.
      fits &= place < 64;
      for (const uint16_t glyph : glyphs) places[glyph] |= Places(1) << place % 64;
      ++place;
    }
  }
  return places;
}

// Glyphs of which the rules say the same share a class.
bool ContextMachine::AssignClasses() {
  bool fits = true;
  const auto before = PlacesOfGlyphs(&ContextRule::before, fits),
             after = PlacesOfGlyphs(&ContextRule::after, fits);
  const auto placesOf = [](const std::map<uint16_t, Places>& places, uint16_t glyph) {
    const auto found = places.find(glyph);
    return found != places.end() ? found->second : 0;
  };
  std::map<uint16_t, Traits> glyphs;
  const auto traitsOf = [&](uint16_t glyph) -> Traits& {
    const auto [found, isNew] = glyphs.try_emplace(glyph);
    if (isNew)
      found->second = {placesOf(before, glyph), placesOf(after, glyph),
                       std::vector<Traits::Input>(fRules.size())};
    return found->second;
  };
  for (const auto& [glyph, places] : before) traitsOf(glyph);
  for (const auto& [glyph, places] : after) traitsOf(glyph);
  for (size_t i = 0; i < fRules.size(); ++i) {
    for (const uint16_t glyph : fRules[i].input) {
      const auto found = fRules[i].substitutes.find(glyph);
      const bool isReplaced = found != fRules[i].substitutes.end() && found->second != glyph;
      // Later glyphs see the substitute before them, so its places count and not those of the
      // original glyph. Against the text the original still stands there.
      traitsOf(glyph).inputs[i] = {true, isReplaced,
                                   placesOf(before, isReplaced && !fIsAgainstText ? found->second : glyph)};
    }
  }
  // Class 0 has empty traits and takes the first slot, so named glyphs are numbered from 1.
  fTraits = {{0, 0, std::vector<Traits::Input>(fRules.size())}};
  std::map<Traits, uint16_t> classes;
  for (const auto& [glyph, traits] : glyphs) {
    const auto [found, isNew] = classes.try_emplace(traits, uint16_t(fTraits.size()));
    if (isNew) fTraits.push_back(traits);
    fClasses[glyph] = found->second;
  }
  return fits;
}

// Whether nothing that was read so far speaks against it.
bool ContextMachine::Fits(size_t rule, const State& state) const {
  // The last place before the input is bit before - 1, and it is set only if the whole sequence
  // matched. Lookahead bits of this rule start at after, so pending glyph 1 is tested against the
  // first of them.
  if (!fTraits[state.pending.front()].inputs[rule].isCovered) return false;
  size_t before = 0, after = 0;
  for (size_t i = 0; i <= rule; ++i) before += fRules[i].before.size();
  for (size_t i = 0; i < rule; ++i) after += fRules[i].after.size();
  if (!fRules[rule].before.empty() && !(state.matched >> (before - 1) & 1)) return false;
  for (size_t i = 1; i < state.pending.size(); ++i)
    if (!(fTraits[state.pending[i]].after >> (after + i - 1) & 1)) return false;
  return true;
}

std::optional<ContextMachine::Step> ContextMachine::Read(State& state, uint16_t glyphClass) const {
  // These bits let a match begin at any glyph. For one rule with A then B before its input this is
  // 1: A gives (0 << 1 | 1) & 1 = 1, then B gives (1 << 1 | 1) & 2 = 2, the last place.
  Places firstPlaces = 0;
  for (size_t place = 0; const ContextRule& rule : fRules) {
    if (!rule.before.empty()) firstPlaces |= Places(1) << place;
    place += rule.before.size();
  }
  Step step;
  state.pending.push_back(glyphClass);
  while (!state.pending.empty()) {
    const Traits& first = fTraits[state.pending.front()];
    Places places = first.before;
    size_t rule = 0;
    if (state.skipped) {
      --state.skipped;
    } else {
      while (rule < fRules.size() && !Fits(rule, state)) ++rule;
      if (rule < fRules.size()) {
        // The rule fits so far but has not seen all its lookahead, so the glyph keeps waiting.
        // Going on to a later rule would break the precedence of the first.
        if (state.pending.size() <= fRules[rule].after.size()) break;
        if (first.inputs[rule].isReplaced) {
          const bool isCurrent = state.pending.size() == 1;
          // Only the current and the marked glyph can be replaced in a step. With a lookahead of
          // two, the second waiting glyph has no mark, so a replacement there makes the machine
          // fail.
          if (!isCurrent && !state.isMarked) return std::nullopt;
          (isCurrent ? step.currentRule : step.markRule) = uint16_t(rule);
        }
        places = first.inputs[rule].before;
        state.skipped = fRules[rule].skipped;
      }
    }
    state.matched = (state.matched << 1 | firstPlaces) & places;
    state.isMarked = false;
    state.pending.erase(state.pending.begin());
  }
  // A single pending glyph is the one just read, the only one on which a mark can be set now.
  if (state.pending.size() == 1) step.setsMark = state.isMarked = true;
  return step;
}

bool ContextMachine::Build(ConversionLimits& limits) {
  constexpr size_t kMostStates = 4096, kMostRules = 64;
  size_t glyphs = 0;
  for (const ContextRule& rule : fRules) {
    glyphs += rule.input.size();
    for (const GlyphSets* const sets : {&rule.before, &rule.after})
      for (const GlyphList& set : *sets) glyphs += set.size();
  }
  if (fRules.size() > kMostRules || !limits.Spend(limits.kStepsPerRecord * glyphs * fRules.size()))
    return false;
  const auto hasOtherLookahead = [&](const ContextRule& rule) {
    return rule.after.size() != fRules.front().after.size();
  };
  // Equal lookahead keeps Fits within the bits of its own rule, since a glyph is settled as soon
  // as that many have followed it. Without rules the comparison is never made.
  if (std::ranges::any_of(fRules, hasOtherLookahead) || !AssignClasses()) return false;
  std::map<State, uint16_t> numbers{{State(), 0}};
  std::vector<State> states(1);
  // The list grows while it is walked, and ends when no step leads to a new state. Row i of
  // fStates belongs to states[i].
  for (size_t i = 0; i < states.size(); ++i) {
    auto& row = fStates.emplace_back();
    for (uint16_t glyphClass = 0; glyphClass < fTraits.size(); ++glyphClass) {
      // A copy, as Read changes it and push_back may move the vector.
      State next = states[i];
      auto step = Read(next, glyphClass);
      if (!step || !limits.Spend(4 * limits.kStepsPerRecord * fRules.size())) return false;
      const auto [found, isNew] = numbers.try_emplace(next, uint16_t(states.size()));
      if (isNew) states.push_back(next);
      if (states.size() > kMostStates) return false;
      step->state = found->second;
      row.push_back(*step);
    }
  }
  return true;
}
