// The state machine of a chaining lookup that replaces single glyphs.
#pragma once

#include <map>
#include <optional>

#include "conversion/ConversionLimits.h"

// The sets stand in the order in which the machine reads them.
struct ContextRule {
  GlyphSets before;
  GlyphList input;
  GlyphSets after;
  size_t skipped = 0;  // how many glyphs of `after` the lookup passes over after a match
  std::map<uint16_t, uint16_t> substitutes;  // of some or all glyphs of the input
};

// Keeps track of all matches that have begun. The first rule that fits a glyph counts, and glyphs that were
// replaced are what the rules find before later ones.
class ContextMachine {
 public:
  // What to do at a glyph: the indices are those of rules.
  struct Step {
    uint16_t state = 0;
    bool setsMark = false;
    std::optional<uint16_t> markRule, currentRule;
  };

  // Against the text, what comes before a glyph has not been replaced yet.
  ContextMachine(std::span<const ContextRule> rules, bool isAgainstText);

  // False when one mark does not suffice, when the rules look ahead by different lengths, or it is too much.
  bool Build(ConversionLimits& limits);

  // Of the glyphs that rules name. All others have class 0.
  const std::map<uint16_t, uint16_t>& Classes() const { return fClasses; }
  size_t ClassCount() const { return fTraits.size(); }
  const std::vector<std::vector<Step>>& States() const { return fStates; }  // by state and class

 private:
  // Bits for the places before the input, and for those after it, of all rules together.
  using Places = uint64_t;
  struct Traits {
    struct Input {
      bool isCovered = false, isReplaced = false;
      Places before = 0;  // of the substitute
      auto operator<=>(const Input&) const = default;
    };
    Places before = 0, after = 0;
    std::vector<Input> inputs;  // by rule
    auto operator<=>(const Traits&) const = default;
  };
  struct State {
    Places matched = 0;             // the places up to which the glyphs before the first pending one fit
    size_t skipped = 0;             // how many of the next glyphs no rule is tried at
    bool isMarked = false;          // whether the mark is on the first pending glyph
    std::vector<uint16_t> pending;  // the classes of glyphs that wait for what follows
    auto operator<=>(const State&) const = default;
  };

  std::map<uint16_t, Places> PlacesOfGlyphs(GlyphSets ContextRule::*sets, bool& fits) const;
  bool AssignClasses();
  bool Fits(size_t rule, const State& state) const;
  std::optional<Step> Read(State& state, uint16_t glyphClass) const;

  const std::span<const ContextRule> fRules;
  const bool fIsAgainstText;
  std::vector<Traits> fTraits;  // by class
  std::map<uint16_t, uint16_t> fClasses;
  std::vector<std::vector<Step>> fStates;
};
