// Reordering in the universal shaping engine: repha, pre-base vowels and pre-base forms.
#include <unicode/uchar.h>

#include <algorithm>

#include "shaping/engines/universal/UniversalShapingEngine.h"

using namespace UniversalClass;

namespace {

bool IsBase(uint32_t classWord) {
  const uint32_t category = classWord & kCategory;
  return category == kBase || category == kGenericBase;
}

// A visible one: the font has not ligated it with a consonant.
bool IsHalant(uint32_t classWord) {
  return (classWord & kCategory) == kHalant && !(classWord & kIsSubstituted);
}

bool IsSignBeforeBase(uint32_t classWord) {
  const uint32_t category = classWord & kCategory;
  return (category == kVowelSign || category == kVowelModifier) && classWord & kBeforeBase;
}

}  // namespace

bool UniversalShapingEngine::MoveSakots(const TCharStream& stream, TRunGlue& view) {
  TCharStreamIterator text(stream);
  if (!text.Contains(view.CharRange(), kTaiThamSakot)) return false;
  const GlyphsInTextOrder glyphs(view);
  const auto characterAt = [&](PLIndex i) { return text.GetChar(glyphs.StringIndexOf(i)); };
  const uint8_t sakotClass = u_getCombiningClass(kTaiThamSakot);
  const PLIndex count = glyphs.length();
  bool changed = false;
  view.auxData->resize(size_t(count));
  for (PLIndex i = 0; i < count; ++i) {
    if (characterAt(i) != kTaiThamSakot) continue;
    PLIndex end = i + 1;
    while (end < count && u_getCombiningClass(characterAt(end)) > sakotClass) ++end;
    if (end == i + 1) continue;
    glyphs.Rotate(i, i + 1, end);
    changed = true;
  }
  return changed;
}

// Marks stand in syllables as in normalized text, but for one that changes its letter. Of equal texts all
// look alike then.
bool UniversalShapingEngine::OrderMarks(std::span<ClassifiedCharacter> text) const {
  constexpr size_t kMostMarks = 30;
  const auto classOf = [](const ClassifiedCharacter& character) -> uint8_t {
    constexpr char32_t kTibetanTsaPhru = 0x0F39;
    if (character.character == kTibetanTsaPhru) return 1;
    // MoveSakots has brought those to their place.
    if (IsBase(character.charClass) || character.character == kTaiThamSakot) return 0;
    const uint8_t combiningClass = u_getCombiningClass(UChar32(character.character));
    // In Tibetan syllables the vowels above a letter follow those below, and marks of emphasis come last.
    constexpr uint8_t kTibetanVowelAbove = 130, kTibetanVowelBelow = 132, kBelow = 220, kAbove = 230;
    const bool isTibetan = character.character >= 0x0F00 && character.character < 0x1000;
    if (combiningClass == kTibetanVowelAbove) return kTibetanVowelBelow + 1;
    return isTibetan && combiningClass == kBelow ? kAbove + 1 : combiningClass;
  };
  bool changed = false;
  for (size_t i = 1; i < text.size(); ++i) {
    const uint8_t combiningClass = classOf(text[i]);
    size_t place = i;
    while (combiningClass && place > 0 && i - place < kMostMarks && classOf(text[place - 1]) > combiningClass)
      --place;
    if (place == i) continue;
    std::rotate(text.begin() + long(place), text.begin() + long(i), text.begin() + long(i) + 1);
    fInTextOrder.Rotate(PLIndex(place), PLIndex(i), PLIndex(i) + 1);
    changed = true;
  }
  return changed;
}

bool UniversalShapingEngine::ReorderSyllables() {
  bool changed = false;
  for (const Syllable& syllable : fSyllables) {
    changed |= MoveRepha(syllable);
    changed |= MoveSignsBeforeBase(syllable);
  }
  if (changed) fSyllables.ClearSafeToBreakInside(fGlyphs);
  return changed;
}

// It goes behind the conjunct, so that it stands above the last consonant.
bool UniversalShapingEngine::MoveRepha(const Syllable& syllable) {
  if ((fInTextOrder.ClassWordOf(syllable.first) & kCategory) != kRepha) return false;
  const PLIndex first = fInTextOrder.EndOfGlyph(syllable.first, syllable.end());
  PLIndex end = first;
  while (end < syllable.end()) {
    const uint32_t classWord = fInTextOrder.ClassWordOf(end);
    const PLIndex next = fInTextOrder.EndOfGlyph(end, syllable.end());
    if (IsHalant(classWord)) {
      const bool isJoined =
          next < syllable.end() && (fInTextOrder.ClassWordOf(next) & kCategory) == kZeroWidthJoiner;
      if (!isJoined) break;
      end = fInTextOrder.EndOfGlyph(next, syllable.end());
    } else if (IsBase(classWord) || (classWord & kCategory) == kHalant) {
      end = next;
    } else {
      break;
    }
  }
  if (end == first) return false;
  fInTextOrder.Rotate(syllable.first, first, end);
  return true;
}

// They go before the first base, or behind the last visible halant.
bool UniversalShapingEngine::MoveSignsBeforeBase(const Syllable& syllable) {
  constexpr PLIndex kNone = -1;
  PLIndex target = kNone;
  bool hasMoved = false, hasSignBefore = false;
  // Of a vowel that the font has split only the first part moves.
  const auto isFurtherPart = [&](PLIndex i) {
    return fGlyphs.GetGlyphProps(fInTextOrder.InView(i)) & kGlyphInserted;
  };
  for (PLIndex i = syllable.first; i < syllable.end(); ++i) {
    if (fInTextOrder.IsDeleted(i)) continue;
    const uint32_t classWord = fInTextOrder.ClassWordOf(i);
    if (IsBase(classWord)) {
      if (target == kNone) target = i;
    } else if (IsHalant(classWord)) {
      target = fInTextOrder.EndOfGlyph(i, syllable.end());
    } else if (IsSignBeforeBase(classWord) && !isFurtherPart(i)) {
      const bool stays = hasSignBefore && classWord & kIsPreBaseForm;
      if (!stays && target != kNone && target <= i) {
        fInTextOrder.Rotate(target, i, i + 1);
        hasMoved = true;
      }
      hasSignBefore = true;
    }
  }
  return hasMoved;
}
