/*
 * Turns a list of ligatures into the states of a machine that reads one glyph at a time. The
 * constructor makes a state for each proper prefix of a ligature and notes which glyphs may follow
 * it. Build then works out, for each state and each such glyph, which ligature is completed and
 * which state comes next, by shaping the text before and after the glyph and comparing the two.
 */
#include "conversion/LigatureTree.h"

namespace {

// A machine can't look ahead. So after each glyph the stack holds what GSUB would make of the glyphs if the
// text ended there: a short ligature is formed at once, and is a component of the longer one if that follows.
class LigatureTreeBuilder {
 public:
  // The keys of both maps are views into the inputs, so the inputs must outlive the builder and
  // stay unchanged.
  LigatureTreeBuilder(std::span<const LigInput> inputs, bool needsContext) : fNeedsContext(needsContext) {
    for (const LigInput& input : inputs) {
      const GlyphSequence components = input.components;
      fLigatures.try_emplace(components, input.ligature);
      // For f f i this makes states for f and f f, followed by f and i. The whole sequence gets a
      // state only if a longer ligature begins with it.
      for (size_t length = 1; length < components.size(); ++length) {
        const auto [prefix, isNew] =
            fPrefixes.try_emplace(components.first(length), int(fContinuations.size()));
        if (isNew) fContinuations.emplace_back();
        fContinuations[size_t(prefix->second)].push_back(components[length]);
      }
    }
  }

  std::optional<std::vector<StateInfo>> Build(ConversionLimits& limits) const {
    std::vector<StateInfo> states(fPrefixes.size());
    for (const auto& [prefix, index] : fPrefixes) {
      StateInfo& state = states[size_t(index)];
      state.isStart = prefix.size() == 1;
      const Pieces pieces = Shape(prefix);
      for (const Piece& piece : pieces) state.identity.push_back(piece.glyph);
      // A ligature may also begin at a later piece of the prefix, so glyphs that continue such a
      // suffix are members too. The same glyph can come from several suffixes; it is worked out
      // once, from the whole prefix.
      for (const Piece& piece : pieces) {
        const int suffix = StateOf(prefix, piece);
        if (suffix == StateMemberInfo::kEnd) continue;
        for (const uint16_t glyph : fContinuations[size_t(suffix)]) {
          const auto [member, isNew] = state.members.try_emplace(glyph);
          if (!limits.Spend(isNew ? limits.kStepsPerRecord * (1 + prefix.size() * prefix.size()) : 1))
            return std::nullopt;
          if (isNew) member->second = MemberFor(prefix, pieces, glyph);
        }
      }
    }
    return states;
  }

 private:
  struct Piece {
    size_t start, length;
    uint16_t glyph;
  };
  using Pieces = TInlineVector<Piece, 8>;

  Pieces Shape(GlyphSequence text) const {
    Pieces pieces;
    for (size_t start = 0; start < text.size(); start += pieces.back().length) {
      Piece piece{start, 1, text[start]};
      // Tries the longest stretch first and stops at the first hit. Without one the glyph stays a
      // piece of its own.
      for (size_t length = MayBeginAt(start) ? text.size() - start : 1; length > 1 && piece.length == 1;
           --length) {
        const auto ligature = fLigatures.find(text.subspan(start, length));
        if (ligature != fLigatures.end()) piece = {start, length, ligature->second};
      }
      pieces.push_back(piece);
    }
    return pieces;
  }
  bool MayBeginAt(size_t start) const { return start == 0 || !fNeedsContext; }

  // That of a longer ligature which the text from this piece on may become.
  int StateOf(GlyphSequence text, const Piece& piece) const {
    if (!MayBeginAt(piece.start)) return StateMemberInfo::kEnd;
    const auto found = fPrefixes.find(text.subspan(piece.start));
    return found != fPrefixes.end() ? found->second : StateMemberInfo::kEnd;
  }

  StateMemberInfo MemberFor(GlyphSequence prefix, const Pieces& pieces, uint16_t glyph) const {
    LigComponents text(prefix.begin(), prefix.end());
    text.push_back(glyph);
    const Pieces shaped = Shape(text);
    StateMemberInfo member;
    if (const Piece& last = shaped.back(); last.length > 1) {
      member.ligature = last.glyph;
      // A new glyph can change only the last piece, so the old pieces from its start on are what
      // it consumes. With f f and f f i as ligatures, the stack holds one piece after f f, and i
      // completes f f i with 1, not 2.
      member.completed = size_t(
          std::ranges::count_if(pieces, [&](const Piece& piece) { return piece.start >= last.start; }));
    }
    // Pieces run from left to right, so the longest suffix that can still grow wins.
    for (const Piece& piece : shaped) {
      member.next = StateOf(text, piece);
      if (member.next != StateMemberInfo::kEnd) break;
    }
    return member;
  }

  const bool fNeedsContext;
  std::map<GlyphSequence, uint16_t, GlyphSequenceLess> fLigatures;
  std::map<GlyphSequence, int, GlyphSequenceLess> fPrefixes;  // to their states
  std::vector<GlyphList> fContinuations;                      // by state
};

}  // namespace

std::optional<std::vector<StateInfo>> BuildLigatureTree(std::span<const LigInput> inputs, bool needsContext,
                                                        ConversionLimits& limits) {
  return LigatureTreeBuilder(inputs, needsContext).Build(limits);
}
