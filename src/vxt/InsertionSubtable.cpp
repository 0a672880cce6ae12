// 'morx' subtable type 5: glyphs are inserted beside the current glyph and beside a marked one.
#include "vxt/MorphStateMachine.h"

// The text grows under this machine, so it has a loop of its own. Its cursor leaves the view at the end of
// the text, and an insertion can bring it back.
class TVXTMorphSubtable::Insertion {
 public:
  explicit Insertion(TVXTMorphSubtable& pass)
      : fPass(pass),
        fGlyphs(pass.fGlyphs),
        fMostGlyphs(std::min(kMostGrowth * fGlyphs.length(), fGlyphs.length() + pass.fBudget.glyphs)),
        fCursor(pass.FindFirstGlyph()),
        fMark(pass.StartOfView()) {
    const TableView body = pass.fSubtable.body;
    fInsertions = body.from(body.header<MorxInsertionHeader>().insertionActionOffset);
  }

  MorphActionResultCode Run() {
    using Transitions = MorphTransitions<Entry>;
    Transitions transitions(fPass.fSubtable, fPass.fBudget);
    const TRunGlue::ManyInsertions insertions(fGlyphs);
    for (uint16_t glyph = kNoGlyph;;) {
      const bool isAtEnd = fCursor < 0 || fCursor >= fGlyphs.length();
      PLIndex inserted = 0;
      if (isAtEnd || !TRunGlue::TGlyph(fGlyphs, fCursor).IsDeleted()) {
        if (!isAtEnd) glyph = fGlyphs.GetGlyphID(fCursor);
        const uint16_t glyphClass = isAtEnd ? uint16_t(TVXTStateTable::kEndOfText) : fPass.FetchClass(glyph);
        const auto next = transitions.Take(glyph, glyphClass, [&](const Entry& entry) {
          MORPH_PROBE(morph_insertion_state, int(transitions.state), NameOf(glyph, isAtEnd).c_str(),
                      int(glyphClass), int(entry.newState), int(entry.flags), int(entry.currentInsertIndex),
                      int(entry.markedInsertIndex));
          inserted = entry.CurrentCount() + entry.MarkedCount();
          return Perform(entry);
        });
        if (next == Transitions::kEnd) break;
        if (next == Transitions::kStay) continue;
      }
      if (isAtEnd) break;
      transitions.Advance();
      // Glyphs are inserted from the cursor upwards, or at the mark, which a forward machine has passed.
      fCursor += fPass.fDirection > 0 ? 1 + inserted : -1;
    }
    return fResult;
  }

 private:
  using Entry = MorxInsertionEntry;

  std::string NameOf(uint16_t glyph, bool isAtEnd) const {
    return isAtEnd ? "<EOT>" : GlyphName(fGlyphs.Font(), glyph);
  }

  // The mark is an index: it does not follow its glyph when others are inserted before it.
  bool Perform(const Entry& entry) {
    const uint16_t flags = entry.flags;
    if (const int count = entry.CurrentCount()) {
      const bool before = EnterView() || flags & Entry::kCurrentInsertBefore;
      const bool asKashida = flags & Entry::kCurrentIsKashidaLike;
      if (!DoGlyphInsertion(entry.currentInsertIndex, count, {fCursor, fCursor, before, asKashida}))
        return false;
    }
    if (const int count = entry.MarkedCount()) {
      const bool before = EnterView() || flags & Entry::kMarkedInsertBefore;
      const bool asKashida = flags & Entry::kMarkedIsKashidaLike;
      const PLIndex mark = std::max(fMark, PLIndex(0));
      if (!DoGlyphInsertion(entry.markedInsertIndex, count,
                            {mark, asKashida ? mark : fCursor, before, asKashida}))
        return false;
    }
    if (flags & Entry::kSetMark) fMark = fCursor;
    return true;
  }

  // Whether a backward machine was at the end of the text, where it inserts before a glyph only.
  bool EnterView() { return std::exchange(fCursor, std::max(fCursor, PLIndex(0))) < 0; }

  bool DoGlyphInsertion(uint16_t firstGlyph, int count, TRunGlue::Insertion where) {
    const Array<BE16> list = fInsertions.array<BE16>(sizeof(BE16) * firstGlyph, size_t(count));
    if (list.empty()) return false;
    const PLIndex length = fGlyphs.length();
    if (length + count > fMostGlyphs) return Fail(MorphActionResultCode::Invalid);
    // At the end of the text is after its last glyph.
    if (where.at >= length) where.before = false;
    where.at = std::min(where.at, length - 1);
    where.source = std::min(where.source, length - 1);

    const TInlineVector<uint16_t, Entry::kMarkedInsertCount> glyphs(list.begin(), list.end());
    // Lines are cut by the ranges of their runs. So new glyphs stand for a character of the run that they are
    // in, and its range stays as it is, even if that glyph was moved in from another run.
    if (fGlyphs.FocusOnIndex(where.source) != fGlyphs.FocusOnIndex(where.at)) where.source = where.at;
    const PLIndex runIndex = fGlyphs.FocusOnIndex(where.at);
    TRun* const run =
        fGlyphs.HasLine() ? &fGlyphs.Line().RunAt(fGlyphs.PhysicalRunIndexFromLogical(runIndex)) : nullptr;
    const PLRange characters = run ? run->stringRange : PLRange();
    if (!fGlyphs.DoGlyphInsertion(glyphs.data(), count, where)) return Fail(MorphActionResultCode::Stopped);
    if (run) run->stringRange = characters;
    return fPass.fHasChangedGlyphs = true;
  }

  bool Fail(MorphActionResultCode result) {
    fResult = result;
    return false;
  }

  TVXTMorphSubtable& fPass;
  TRunGlue& fGlyphs;
  TableView fInsertions;
  const PLIndex fMostGlyphs;
  PLIndex fCursor, fMark;
  MorphActionResultCode fResult = MorphActionResultCode::Done;
};

MorphActionResultCode TVXTMorphSubtable::DoInsertionSubtable() { return Insertion(*this).Run(); }
