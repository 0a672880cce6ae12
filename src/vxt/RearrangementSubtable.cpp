// 'morx' subtable type 0: up to two glyphs at each end of a marked span go to its other end.
#include "faces/TBaseFont.h"
#include "vxt/MorphStateMachine.h"

namespace {

struct RearrangementVerb {
  const char* name;
  uint8_t leading, trailing;  // how many glyphs move: A and B, C and D
  bool swapsLeading = false, swapsTrailing = false;
};
constexpr RearrangementVerb kRearrangementVerbs[] = {
    {"none", 0, 0},
    {"Ax->xA", 1, 0},
    {"xD->Dx", 0, 1},
    {"AxD->DxA", 1, 1},
    {"ABx->xAB", 2, 0},
    {"ABx->xBA", 2, 0, true},
    {"xCD->CDx", 0, 2},
    {"xCD->DCx", 0, 2, false, true},
    {"AxCD->CDxA", 1, 2},
    {"AxCD->DCxA", 1, 2, false, true},
    {"ABxD->DxAB", 2, 1},
    {"ABxD->DxBA", 2, 1, true},
    {"ABxCD->CDxAB", 2, 2},
    {"ABxCD->CDxBA", 2, 2, true},
    {"ABxCD->DCxAB", 2, 2, false, true},
    {"ABxCD->DCxBA", 2, 2, true, true},
};

// `rotate` brings the glyphs from its second index on in front of those from its first one.
template <class Rotate>
void ApplyVerb(const RearrangementVerb& verb, PLRange span, const Rotate& rotate) {
  const PLIndex start = span.location, end = span.end();
  if (verb.swapsLeading) rotate(start, start + 1, start + 2);
  if (verb.swapsTrailing) rotate(end - 2, end - 1, end);
  if (verb.trailing) rotate(start, end - verb.trailing, end);
  if (verb.leading) rotate(start + verb.trailing, start + verb.trailing + verb.leading, end);
}

}  // namespace

class TVXTMorphSubtable::Rearrangement {
 public:
  using Entry = MorxRearrangementEntry;

  explicit Rearrangement(TVXTMorphSubtable& pass)
      : fPass(pass), fGlyphs(pass.fGlyphs), fFirst(pass.StartOfView()), fLast(fFirst) {}

  bool Perform(const Entry& entry, PLIndex current) {
    Mark(entry, current);
    return !entry.ChangesGlyphs() || DoRearrangement(VerbOf(entry));
  }

  void Mark(const Entry& entry, PLIndex current) {
    if (entry.flags & Entry::kMarkFirst) fFirst = current;
    if (entry.flags & Entry::kMarkLast) fLast = current;
  }

  static constexpr bool ActsAtEnd() { return true; }
  static bool IsTraced() { return MORPH_PROBE_ENABLED(morph_rearrangement_state); }
  void Trace(int state, uint16_t glyph, int glyphClass, const Entry& entry) const {
    FIRE_MORPH_PROBE(morph_rearrangement_state, state, GlyphName(fGlyphs.Font(), glyph).c_str(), glyphClass,
                     int(entry.newState), int(entry.flags), VerbOf(entry).name);
  }

 private:
  static const RearrangementVerb& VerbOf(const Entry& entry) {
    return kRearrangementVerbs[entry.flags & Entry::kVerb];
  }

  // Verbs speak of the order of the view, in whichever direction the span was marked.
  bool DoRearrangement(const RearrangementVerb& verb) {
    const PLRange span{fPass.fDirection > 0 ? fFirst : fLast, (fLast - fFirst) * fPass.fDirection + 1};
    if (span.length < verb.leading + verb.trailing || !fPass.fBudget.Spend(span.length)) return false;
    for (PLIndex i = span.location; i < span.end(); ++i) fGlyphs.ClearGlyphCombiningMark(i);
    if (fGlyphs.FocusOnIndex(span.location) != fGlyphs.FocusOnIndex(span.end() - 1)) {
      RearrangeAcrossRuns(verb, span);
    } else if (IsPairOfEmoji(verb, span)) {
      SwapEmoji(span.location, span.end() - 1);
    } else {
      ApplyVerb(verb, span, [&](PLIndex first, PLIndex middle, PLIndex last) {
        fGlyphs.Rotate(first, middle, last, nullptr);
      });
    }
    return fPass.fHasChangedGlyphs = true;
  }

  // The runs keep their places and their ranges of the text; a glyph takes the attributes of where it lands.
  void RearrangeAcrossRuns(const RearrangementVerb& verb, PLRange span) {
    TInlineVector<GlyphEntry, 8> entries;
    for (PLIndex i = span.location; i < span.end(); ++i) entries.push_back(fGlyphs.GetGlyphEntry(i));
    ApplyVerb(verb, {0, span.length}, [&](PLIndex first, PLIndex middle, PLIndex last) {
      std::rotate(entries.begin() + first, entries.begin() + middle, entries.begin() + last);
    });
    for (PLIndex i = 0; i < span.length; ++i) {
      PLIndex index = span.location + i;
      TRun& run = *fGlyphs.EditRun(&index);
      run.storageRange.SetGlyphEntry(index, entries[size_t(i)]);
      run.glyphOrder = std::max(run.glyphOrder, TRun::GlyphOrder::NonMonotonic);
    }
  }

  // The emoji font swaps the two halves of an emoji. Its run stays in logical order.
  bool IsPairOfEmoji(const RearrangementVerb& verb, PLRange span) const {
    if (!fGlyphs.HasLine() || verb.leading != 1 || verb.trailing || !fGlyphs.BaseFont().IsKestrelColorEmoji())
      return false;
    for (PLIndex i = span.location + 1; i < span.end() - 1; ++i)
      if (!TRunGlue::TGlyph(fGlyphs, i).IsDeleted()) return false;
    return true;
  }

  void SwapEmoji(PLIndex first, PLIndex last) {
    TStorageRange& glyphs = fGlyphs.EditRun(&first)->storageRange;
    fGlyphs.EditRun(&last);
    GlyphEntry a = glyphs.GetGlyphEntry(first), b = glyphs.GetGlyphEntry(last);
    std::swap(a.glyph, b.glyph);
    std::swap(a.advance, b.advance);
    std::swap(a.props, b.props);
    glyphs.SetGlyphEntry(first, a);
    glyphs.SetGlyphEntry(last, b);
  }

  TVXTMorphSubtable& fPass;
  TRunGlue& fGlyphs;
  PLIndex fFirst, fLast;  // the marks
};

void TVXTMorphSubtable::DoRearrangementSubtable() {
  Rearrangement actions(*this);
  RunStateMachine(actions);
}
