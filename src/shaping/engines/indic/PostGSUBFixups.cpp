/*
 * Collects moves of glyph pieces and later carries them out on a run whose ligatures have been
 * formed. An entry holds a source, a count and a target as glyph indices, which Follow corrects
 * when glyphs are added. One Mover takes the entries in the order they were added: it translates
 * each through the moves already made in the syllable, picks the destination from glyph classes
 * and viramas that are still visible, and rotates the piece there. Moving only rotates glyphs, so
 * the run keeps its length.
 */
#include "shaping/engines/indic/PostGSUBFixups.h"

#include <algorithm>

using namespace IndicClass;

void PostGSUBFixups::add(PLIndex target, PLIndex source, PLIndex count, Piece piece) {
  if (!fFixups.empty()) {
    FixupData& last = fFixups.back();
    // Pieces that touch become one: source 0 with count 1, then source 1 with count 1 and the same
    // target, end up as source 0 with count 2.
    if (last.target == target && last.source + last.count == source) {
      last.count += count;
      return;
    }
  }
  fFixups.push_back({target, source, count, piece});
}

void PostGSUBFixups::Follow(GlyphGrowth& growth) {
  if (growth.empty()) return;
  for (FixupData& fixup : fFixups) {
    fixup.target = growth.Moved(fixup.target);
    fixup.source = growth.Moved(fixup.source);
  }
}

// Moves the pieces of one syllable after the other.
class PostGSUBFixups::Mover {
 public:
  Mover(TRunGlue& glyphs, uint16_t viramaGlyph, const IndicClassTable& script)
      : fGlyphs(glyphs), fLength(glyphs.length()), fVirama(viramaGlyph), fScript(script) {}

  bool Move(FixupData fixup);

 private:
  // Glyphs that were moved since the reordering of the syllable began.
  struct Adjustment {
    PLRange glyphs;
    PLIndex delta;
  };

  uint32_t ClassAt(PLIndex glyph) const {
    return glyph < fLength ? (*fGlyphs.auxData)[size_t(glyph)].classWord : uint32_t(kOther);
  }
  uint32_t CategoryAt(PLIndex glyph) const { return ClassAt(glyph) & kCategory; }
  bool IsDeleted(PLIndex glyph) const {
    return glyph < fLength && TRunGlue::TGlyph(fGlyphs, glyph).IsDeleted();
  }
  bool IsVisibleVirama(PLIndex glyph) const {
    return fVirama && glyph < fLength && fGlyphs.GetGlyphID(glyph) == fVirama;
  }
  bool IsJoiner(PLIndex glyph) const {
    return CategoryAt(glyph) == kJoiner || CategoryAt(glyph) == kNonJoiner;
  }

  void FindSyllable(PLIndex glyph);
  PLIndex Adjusted(PLIndex glyph) const;
  PLIndex DestinationOf(const FixupData& fixup) const;
  PLIndex PlaceOfReph(const FixupData& fixup) const;
  PLIndex PlaceBeforeEndSigns() const;
  PLIndex PlaceBeforeBase(const FixupData& fixup) const;
  PLIndex PlaceAfterVirama(PLIndex source, PLIndex base) const;
  PLIndex PlaceOfLoneConsonant(PLIndex base) const;

  TRunGlue& fGlyphs;
  const PLIndex fLength;
  const uint16_t fVirama;
  const IndicClassTable& fScript;
  PLRange fSyllable;
  TInlineVector<Adjustment, 2> fAdjustments;
};

bool PostGSUBFixups::apply(TRunGlue& glyphs, uint16_t viramaGlyph, const IndicClassTable& script) const {
  bool changed = false;
  Mover mover(glyphs, viramaGlyph, script);
  for (const FixupData& fixup : fFixups) changed |= mover.Move(fixup);
  return changed;
}

bool PostGSUBFixups::Mover::Move(FixupData fixup) {
  fixup.target = std::min(Adjusted(fixup.target), fLength);
  fixup.source = Adjusted(fixup.source);
  const PLIndex source = fixup.source;
  if (source + fixup.count > fLength) return false;
  // A ligature stands in the first glyph and leaves the second deleted. Anything else means that
  // the font has not joined virama and consonant, and they stay where they are.
  if (fixup.piece == Piece::PreBaseConsonant && (IsDeleted(source) || !IsDeleted(source + 1))) return false;
  if (!fSyllable.contains(source)) FindSyllable(source);

  // Deleted glyphs right behind the piece travel with it, so that they stay next to their
  // ligature.
  PLIndex end = source + fixup.count;
  while (end < fLength && IsDeleted(end)) ++end;
  const PLIndex place = DestinationOf(fixup);
  if (place >= source && place <= end) {
    // The piece is in place already, but a later one with the same target has to go behind it:
    // target 3 becomes 4.
    if (place == source) fAdjustments.push_back({{source, 1}, 1});
    return false;
  }
  if (place < source) {
    // Moving the piece at 4, with end 5, back to 2 records the range {2, 3} with delta 1. What was
    // at 2 and 3 is now at 3 and 4, and a target of 4 becomes 5, still behind the same glyph.
    fAdjustments.push_back({{place, source - place + 1}, end - source});
    fGlyphs.Rotate(place, source, end, fGlyphs.auxData);
  } else {
    fAdjustments.push_back({{end, place - end}, source - end});
    fGlyphs.Rotate(source, end, place, fGlyphs.auxData);
  }
  return true;
}

void PostGSUBFixups::Mover::FindSyllable(PLIndex glyph) {
  const auto numberOf = [&](PLIndex i) { return (*fGlyphs.auxData)[size_t(i)].syllable; };
  PLIndex start = glyph, end = glyph + 1;
  while (start > 0 && numberOf(start - 1) == numberOf(glyph)) --start;
  while (end < fLength && numberOf(end) == numberOf(glyph)) ++end;
  fSyllable = {start, end - start};
  fAdjustments.clear();
}

// The adjustments must be run through in the order of the moves, as each range is stated in the
// indices that the moves before it left.
PLIndex PostGSUBFixups::Mover::Adjusted(PLIndex glyph) const {
  for (const Adjustment& adjustment : fAdjustments)
    if (adjustment.glyphs.contains(glyph)) glyph += adjustment.delta;
  return glyph;
}

PLIndex PostGSUBFixups::Mover::DestinationOf(const FixupData& fixup) const {
  constexpr uint32_t kKind = kCategory | kPosition;
  if (fixup.target > fSyllable.end()) return fixup.target;
  if (ClassAt(fixup.source) & kReph) return PlaceOfReph(fixup);
  const bool isMatraBefore = (ClassAt(fixup.source) & kKind) == (kMatra | kBefore);
  return fixup.piece == Piece::PreBaseConsonant || isMatraBefore ? PlaceBeforeBase(fixup) : fixup.target;
}

// With the reph at 0, a visible virama at 3, a ZWNJ at 4 and the target at 6, the answer is 5;
// without the joiner it is 4.
PLIndex PostGSUBFixups::Mover::PlaceOfReph(const FixupData& fixup) const {
  using RephPlace = IndicScriptRules::RephPlace;
  const RephPlace place = fScript.rules.rephPlace;
  // It does not go past a consonant that stands alone.
  for (PLIndex i = fixup.source + 1; i < fixup.target; ++i)
    if (IsVisibleVirama(i)) return i + 1 < fixup.target && IsJoiner(i + 1) ? i + 2 : i + 1;
  if (place == RephPlace::SyllableEnd) return PlaceBeforeEndSigns();
  if (place != RephPlace::AfterPostBaseForms) return fixup.target;

  constexpr uint32_t kPostBaseConsonant = kConsonantLike | kHasPostBaseForm;
  for (PLIndex i = fixup.source + 1; i < fixup.target; ++i)
    if ((ClassAt(i) & kPostBaseConsonant) == kPostBaseConsonant && !IsDeleted(i)) return i;
  return PlaceBeforeEndSigns();
}

PLIndex PostGSUBFixups::Mover::PlaceBeforeEndSigns() const {
  PLIndex end = fSyllable.end();
  while (end > fSyllable.location &&
         (CategoryAt(end - 1) == kVowelModifier || CategoryAt(end - 1) == kStressMark))
    --end;
  return end;
}

PLIndex PostGSUBFixups::Mover::PlaceBeforeBase(const FixupData& fixup) const {
  PLIndex place = fixup.target;
  // Only the first consonant from the target on counts. If it is at 2 with a visible virama at 3
  // and more of the syllable behind, the place becomes 4, beyond the consonant that stands alone.
  for (PLIndex i = fixup.target; i + 2 < fSyllable.end(); ++i) {
    if (!(ClassAt(i) & kConsonantLike) || CategoryAt(i) == kJoiner) continue;
    if (IsVisibleVirama(i + 1)) place = i + 2;
    break;
  }
  if (fScript.scriptTag == Tag("mlym")) {
    place = PlaceOfLoneConsonant(place);
  } else if (fScript.scriptTag != Tag("taml")) {
    const PLIndex found = PlaceAfterVirama(fixup.source, place);
    // When the search finds no place, a pre-base-reordering consonant goes before the base, while
    // a matra stays where it is.
    const PLIndex otherwise = fixup.piece == Piece::PreBaseConsonant ? place : fixup.source;
    place = found >= 0 ? found : otherwise;
  }
  while (place > fSyllable.location && IsDeleted(place)) --place;
  return place;
}

// The last consonant before the base that stands alone. -1: there is none.
PLIndex PostGSUBFixups::Mover::PlaceAfterVirama(PLIndex source, PLIndex base) const {
  for (PLIndex i = base - 1; i > source; --i) {
    if (!IsVisibleVirama(i) || IsJoiner(i - 1)) continue;
    if (CategoryAt(i + 1) == kNonJoiner) return i + 2;
    if (CategoryAt(i + 1) != kJoiner) return i + 1;
    // The glyph at i + 3 has the class of a virama but not the virama's glyph, so the font has
    // used it for a half form. Without one, a ZWJ sends the search on to an earlier virama.
    const bool isHalfFormNext = i + 3 < fSyllable.end() && ClassAt(i + 2) & kHasHalfForm &&
                                CategoryAt(i + 3) == kVirama && !IsVisibleVirama(i + 3);
    if (isHalfFormNext) return i + 2;
  }
  return -1;
}

// The last consonant that could have gone below another one but stands alone. One that lost its virama is
// below the base.
PLIndex PostGSUBFixups::Mover::PlaceOfLoneConsonant(PLIndex base) const {
  // The answer is the index of the consonant itself, so the piece lands right before it.
  for (PLIndex i = fSyllable.end() - 1; i > base; --i) {
    const bool isBelowBase = CategoryAt(i + 1) == kVirama && IsDeleted(i + 1);
    if (ClassAt(i) & kHasBelowBaseForm && !isBelowBase && !IsDeleted(i) && !IsVisibleVirama(i)) return i;
  }
  return base;
}
