// 'morx' subtable type 2: components are collected on a stack, and a list of actions makes ligatures of them.
#include "shaping/TLayoutTables.h"
#include "shaping/otl/TGlyphIterator.h"
#include "vxt/MorphStateMachine.h"

namespace {

// Indices of glyphs. It is a ring: a push beyond the last slot goes on at the first, and a pop beyond the
// first at the highest one that was ever filled.
class ComponentStack {
 public:
  static constexpr int kSize = 128;

  bool WasNeverPushed() const { return fTop < 0; }
  void Push(PLIndex index) {
    fTop = (fTop + 1) % kSize;
    fHighest = std::max(fHighest, fTop);
    fSlots[fTop] = index;
  }
  PLIndex Pop() { return fSlots[std::exchange(fTop, fTop > 0 ? fTop - 1 : fHighest)]; }

 private:
  PLIndex fSlots[kSize];
  int fTop = -1;
  int fHighest = -1;
};

}  // namespace

class TVXTMorphSubtable::Ligatures {
 public:
  using Entry = MorxLigatureEntry;

  explicit Ligatures(TVXTMorphSubtable& pass)
      : fPass(pass),
        fGlyphs(pass.fGlyphs),
        fBody(pass.fSubtable.body),
        fHeader(fBody.header<MorxLigatureHeader>()) {}

  bool Perform(const Entry& entry, PLIndex current) {
    Mark(entry, current);
    return !entry.ChangesGlyphs() || DoLigatureAction(entry.ligActionIndex);
  }

  void Mark(const Entry& entry, PLIndex current) {
    if (entry.flags & Entry::kSetComponent) fStack.Push(current);
  }

  static constexpr bool ActsAtEnd() { return true; }
  static bool IsTraced() { return MORPH_PROBE_ENABLED(morph_ligature_state); }
  void Trace(int state, uint16_t glyph, int glyphClass, const Entry& entry) const {
    const Entry* const first = fPass.fSubtable.states.GetTransitions<Entry>().entries.begin();
    FIRE_MORPH_PROBE(morph_ligature_state, state, NameOf(glyph).c_str(), glyphClass, int(entry.newState),
                     int(entry.flags), int(&entry - first));
  }

 private:
  using Indices = TInlineVector<PLIndex, 30>;

  std::string NameOf(uint16_t glyph) const { return GlyphName(fGlyphs.Font(), glyph); }

  // Of the component array or the ligature array; null outside the subtable. The index may be negative.
  const BE16* ElementOf(uint32_t array, int64_t index) const {
    const int64_t offset = array + index * int64_t(sizeof(BE16));
    return offset >= 0 ? fBody.record<BE16>(size_t(offset)) : nullptr;
  }

  // Each action pops a component and adds its value to the index of the ligature. A ligature is formed only
  // when the next one is stored or the list ends, and takes all components that were popped until then.
  bool DoLigatureAction(uint16_t firstAction) {
    if (fStack.WasNeverPushed()) return false;
    MORPH_PROBE(morph_ligature);
    const auto actions = fBody.from(fHeader.ligActionOffset)
                             .arrayThatFits<MorxLigatureAction>(sizeof(MorxLigatureAction) * firstAction,
                                                                ComponentStack::kSize);
    Indices components, stored;
    uint32_t ligatureIndex = 0;
    uint16_t pending = kNoGlyph;
    for (const MorxLigatureAction& action : actions) {
      if (!fPass.fBudget.Spend(1)) return false;
      const PLIndex index = fStack.Pop();
      const uint16_t glyph = fGlyphs.GetGlyphID(index);
      const int componentIndex = glyph + action.Offset();
      const BE16* const value = ElementOf(fHeader.componentOffset, componentIndex);
      if (!value) return false;
      ligatureIndex += *value;
      if (action.word & (MorxLigatureAction::kStore | MorxLigatureAction::kLast)) {
        const BE16* const ligature = ElementOf(fHeader.ligatureOffset, ligatureIndex);
        if (!ligature) return false;
        if (!stored.empty() && !FormLigature(pending, stored.back(), components)) return false;
        stored.push_back(index);
        pending = *ligature;
      } else {
        components.push_back(index);
      }
      MORPH_PROBE(morph_ligature_action, NameOf(glyph).c_str(), componentIndex, int(ligatureIndex),
                  NameOf(fGlyphs.GetGlyphID(index)).c_str());
      if (action.word & MorxLigatureAction::kLast) {
        if (!FormLigature(pending, stored.back(), components)) return false;
        MORPH_PROBE(morph_ligature_action_end);
        // Ligatures can be components in turn.
        for (size_t i = stored.size(); i-- > 0;) fStack.Push(stored[i]);
        return true;
      }
    }
    return false;
  }

  // 'GPOS' places the marks of a converted table's ligatures, and has to know which component each belongs
  // to.
  const OTL::GDEF* GlyphDefinitions() const {
    if (fGlyphs.BaseFont().GetShapingType() != ShapingType::ConvertedMorph) return nullptr;
    return &TLayoutTables::Of(fGlyphs.Font()).GlyphDefinitions();
  }

  // Uses up the components, which come as they were popped. The ligature takes the place that is first in the
  // text, also when the machine runs against it, and `target` is where it can be found.
  bool FormLigature(uint16_t ligature, PLIndex& target, Indices& components) {
    components.push_back(target);
    const auto [first, last] = std::ranges::minmax(components);
    if (!fPass.fBudget.Spend(last - first)) return false;
    if (fPass.fDirection == fGlyphs.Direction()) std::ranges::reverse(components);
    // A stack that ran under names glyphs twice, so the place may be that of an earlier component.
    const PLIndex place = target = components.front();
    if (const uint32_t props = fGlyphs.GetGlyphProps(place); props & kGlyphDeleted)
      fGlyphs.SetGlyphProps(place, props & ~uint32_t(kGlyphDeleted | kGlyphFormerMark));
    TGlyphIterator(fGlyphs, fGlyphs.Direction(), {0, fGlyphs.length()}, nullptr)
        .DoLigature(place, ligature, std::span(components).subspan(1), GlyphDefinitions());
    components.clear();
    return fPass.fHasChangedGlyphs = true;
  }

  TVXTMorphSubtable& fPass;
  TRunGlue& fGlyphs;
  const TableView fBody;
  const MorxLigatureHeader& fHeader;
  ComponentStack fStack;
};

void TVXTMorphSubtable::DoLigatureSubtable() {
  Ligatures actions(*this);
  RunStateMachine(actions);
}
