// 'morx' subtable type 1: the current glyph and a marked one before it are replaced, each by a lookup table.
#include <optional>

#include "vxt/MorphStateMachine.h"

class TVXTMorphSubtable::Contextual {
 public:
  using Entry = MorxContextualEntry;

  explicit Contextual(TVXTMorphSubtable& pass) : fPass(pass) {}

  // The mark goes first, so if it is also the current glyph, the second lookup sees the result of
  // the first. A failure in the second leaves the mark's replacement in place.
  bool Perform(const Entry& entry, PLIndex current) {
    // Until a mark is set, the start of the view stands in for it.
    if (entry.markIndex != kNoMorxIndex &&
        !DoContextualSubstitution(entry.markIndex, fMark.value_or(fPass.StartOfView()), "mark"))
      return false;
    if (entry.currentIndex != kNoMorxIndex &&
        !DoContextualSubstitution(entry.currentIndex, current, "current"))
      return false;
    // Comes after the substitutions, so an entry that sets the mark still acts on the old one.
    Mark(entry, current);
    return true;
  }

  void Mark(const Entry& entry, PLIndex current) {
    if (entry.flags & Entry::kSetMark) fMark = current;
  }

  // Stays true once a mark is set, as nothing clears it.
  bool ActsAtEnd() const { return fMark.has_value(); }

  static bool IsTraced() { return MORPH_PROBE_ENABLED(morph_contextual_state); }
  void Trace(int state, uint16_t glyph, int glyphClass, const Entry& entry) const {
    FIRE_MORPH_PROBE(morph_contextual_state, state, NameOf(glyph).c_str(), glyphClass, int(entry.newState),
                     int(entry.flags), int(entry.markIndex), int(entry.currentIndex));
  }

 private:
  std::string NameOf(uint16_t glyph) const { return GlyphName(fPass.fGlyphs.Font(), glyph); }

  bool DoContextualSubstitution(uint16_t substitution, PLIndex index, const char* label) {
    const auto& substitutions = fPass.fSubtable.substitutions;
    if (substitution >= substitutions.size() || !substitutions[substitution].IsValid()) return false;
    const uint16_t glyph = fPass.fGlyphs.GetGlyphID(index);
    // A glyph that the lookup does not list gives 0, which is no failure: the method returns true
    // whether or not Replace does.
    const uint16_t replacement = substitutions[substitution].NumberForGlyph(glyph).value_or(0);
    if (fPass.Replace(index, glyph, replacement))
      MORPH_PROBE(morph_contextual_substitution, label, NameOf(glyph).c_str(), NameOf(replacement).c_str());
    return true;
  }

  TVXTMorphSubtable& fPass;
  std::optional<PLIndex> fMark;
};

void TVXTMorphSubtable::DoContextualSubtable() {
  // Made anew for each run, so no mark carries over from an earlier one.
  Contextual actions(*this);
  RunStateMachine(actions);
}
