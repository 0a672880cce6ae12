/*
 * Sets up one pass of a subtable over a view and hands it to the routine for its type. The
 * constructor settles the trimmed range and the direction, which stay fixed for the whole pass. A
 * replacement that really alters a glyph raises the flag the caller reads through HasChangedGlyphs
 * once Process is done.
 */
#include "vxt/TVXTMorphSubtable.h"

#include "text/glue/GlyphAccess.h"

// The two factors multiply: a descending subtable in logical order, where Direction() is -1, gets
// -1 * -1 = 1 and runs from left to right.
TVXTMorphSubtable::TVXTMorphSubtable(const MorxSubtable& subtable, TRunGlue& glyphs, MorphBudget& budget)
    : fSubtable(subtable),
      fGlyphs(glyphs),
      fRange(GlyphsWorthMorphing(glyphs)),
      fDirection((subtable.coverage & MorxSubtable::kDescending ? -1 : 1) *
                 (subtable.coverage & MorxSubtable::kLogicalOrder ? glyphs.Direction() : 1)),
      fBudget(budget) {}

MorphActionResultCode TVXTMorphSubtable::Process() {
  if (!fSubtable.isValid) return MorphActionResultCode::Invalid;
  // A descending machine would otherwise start at end() - 1, in front of the empty range.
  if (fRange.length == 0) return MorphActionResultCode::Done;
  switch (fSubtable.GetType()) {
    case MorxSubtable::Type::Rearrangement:
      DoRearrangementSubtable();
      break;
    case MorxSubtable::Type::Contextual:
      DoContextualSubtable();
      break;
    case MorxSubtable::Type::Ligature:
      DoLigatureSubtable();
      break;
    case MorxSubtable::Type::Noncontextual:
      DoSwashSubtable();
      break;
    case MorxSubtable::Type::Insertion:
      return DoInsertionSubtable();
  }
  return MorphActionResultCode::Done;
}

// Lookup tables have 0 in their gaps. 0xFFFF deletes the glyph.
bool TVXTMorphSubtable::Replace(PLIndex index, uint16_t glyph, uint16_t replacement) {
  if (replacement == 0 || replacement == glyph) return false;
  fGlyphs.SetGlyphID(index, replacement);
  return fHasChangedGlyphs = true;
}

// Type 4: noncontextual substitution.
void TVXTMorphSubtable::DoSwashSubtable() {
  // Glyphs without an entry and glyphs mapped to themselves both give 0, which Replace ignores.
  const auto find = [this](uint16_t glyph) {
    const uint16_t replacement = fSubtable.replacements.NumberForGlyph(glyph).value_or(0);
    return replacement != glyph ? replacement : uint16_t(0);
  };
  WithGlyphCursor(fGlyphs, fRange.location, [&](auto glyph) {
    for (; glyph.Index() < fRange.end(); glyph.MoveBy(1)) {
      if (!glyph.IsDeleted())
        Replace(glyph.Index(), glyph.glyphID(), fSubtable.memo.Get(glyph.glyphID(), find));
    }
  });
}
