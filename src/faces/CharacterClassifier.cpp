#include "faces/CharacterClassifier.h"

#include <unicode/uchar.h>

#include "faces/VisibleFormatters.h"
#include "platform/plinth/PLUnicode.h"

struct CharacterClassifier::Character {
  char32_t code;
  long slot;
  bool isPair;  // in two slots
  int8_t category;
  bool isDefaultIgnorable;
};

CharacterClassifier::CharacterClassifier(const TBaseFont& font, const Slots& slots, Pairs pairs,
                                         bool presentationAware)
    : fFont(font),
      fSlots(slots),
      fPairs(pairs),
      fIsPresentationAware(presentationAware),
      fIsTailguard(font.IsTailguard()) {}

namespace {

constexpr uint32_t kNotShown = U_GC_CN_MASK | U_GC_Z_MASK | U_GC_CC_MASK | U_GC_CF_MASK | U_GC_CS_MASK;

constexpr bool IsIn(int8_t category, uint32_t categories) { return U_MASK(category) & categories; }

bool IsRightToLeft(char32_t character) {
  switch (u_charDirection(UChar32(character))) {
    case U_RIGHT_TO_LEFT:
    case U_RIGHT_TO_LEFT_ARABIC:
    case U_ARABIC_NUMBER:
    case U_RIGHT_TO_LEFT_EMBEDDING:
    case U_RIGHT_TO_LEFT_OVERRIDE:
    case U_RIGHT_TO_LEFT_ISOLATE:
      return true;
    default:
      return false;
  }
}

// Marks that old fonts have in the private use area.
constexpr bool IsPrivateMark(char32_t character) { return character >= 0xF860 && character <= 0xF87F; }

}  // namespace

uint32_t CharacterClassifier::Classify(std::u16string_view text, long slot) {
  fFlags = kEncodingNeedsShaping;
  for (size_t i = 0; i < text.size();) {
    const size_t start = i;
    const char32_t code = PLNextCodePoint(text, i);
    const bool isPair = fPairs == Pairs::Split && i - start == 2;
    const Character character{code, slot, isPair, u_charType(UChar32(code)),
                              bool(u_hasBinaryProperty(UChar32(code), UCHAR_DEFAULT_IGNORABLE_CODE_POINT))};
    const uint16_t glyph = fSlots.glyphs[slot];
    if (IsRightToLeft(code)) {
      fSlots.props[slot] |= kCharacterIsRightToLeft;
      fFlags |= kEncodingHasRightToLeft;
    }
    const bool isIgnored = character.isDefaultIgnorable && (glyph == 0 || glyph == kNoGlyph || fIsTailguard);
    if (glyph == 0 && IsJoinControl(code)) {
      Delete(character);  // in a fallback font it would take its base along
    } else if (isIgnored && (fIsTailguard || !IsVisibleFormatter(code))) {
      DeleteIgnorable(character);
    } else if (!IsIn(character.category, kNotShown) || IsVisibleFormatter(code)) {
      KeepShown(character);
    } else if (IsIn(character.category, U_GC_Z_MASK) ||
               (character.category == U_CONTROL_CHAR && u_isUWhiteSpace(UChar32(code)))) {
      KeepSpace(character);
    } else if (IsIn(character.category, U_GC_CF_MASK | U_GC_CC_MASK)) {
      Delete(character);
    } else {
      KeepUnknown(character);
    }
    slot += isPair ? 2 : 1;
  }
  return fFlags;
}

void CharacterClassifier::KeepShown(const Character& character) {
  constexpr uint32_t kPlain =
      U_GC_LU_MASK | U_GC_LL_MASK | U_GC_LT_MASK | U_GC_LM_MASK | U_GC_N_MASK | U_GC_P_MASK | U_GC_S_MASK;
  if (IsIn(character.category, U_GC_M_MASK) || IsPrivateMark(character.code)) {
    fSlots.props[character.slot] |= kCharacterIsMark;
    fFlags |= kEncodingHasMarks;
  } else if (!IsIn(character.category, kPlain)) {
    const int cluster = u_getIntPropertyValue(UChar32(character.code), UCHAR_GRAPHEME_CLUSTER_BREAK);
    const bool conjoins = cluster == U_GCB_V || cluster == U_GCB_T;
    if (conjoins) {
      fSlots.props[character.slot] |= kCharacterConjoins;
      fFlags |= kEncodingHasJamo;
    }
    if (conjoins || cluster == U_GCB_ZWJ) fFlags |= kEncodingHasMarks;
  }
  FinishPair(character);
}

void CharacterClassifier::KeepSpace(const Character& character) {
  const long slot = character.slot;
  const bool endsLine = (character.code >= '\n' && character.code <= '\r') || character.code == 0x85;
  uint16_t& glyph = fSlots.glyphs[slot];
  fSlots.props[slot] |= kCharacterIsWhitespace;
  if (endsLine || !IsIn(character.category, U_GC_ZS_MASK | U_GC_CC_MASK))
    fSlots.props[slot] |= kCharacterBreaksLine;
  if (character.code == '\t') fSlots.props[slot] |= kCharacterIsTab;
  if (endsLine && !glyph) glyph = fFont.GetCachedSpaceAndJoinerGlyphs().space;
  if (character.category != U_SPACE_SEPARATOR || character.isDefaultIgnorable) Advance(slot) = 0;
  if (!glyph) fFlags |= kEncodingHasUnmapped;
}

// Lone surrogates and unassigned code points.
void CharacterClassifier::KeepUnknown(const Character& character) {
  if (character.isDefaultIgnorable) Advance(character.slot) = 0;
  FinishPair(character);
}

void CharacterClassifier::DeleteIgnorable(const Character& character) {
  if (!AsksForOtherPresentation(character.code)) return Delete(character);
  fFlags |= fSlots.glyphs[character.slot] == kNoGlyph ? kEncodingHasDeleted : kEncodingHasUnmapped;
}

bool CharacterClassifier::AsksForOtherPresentation(char32_t character) const {
  if (!fIsPresentationAware || fIsTailguard) return false;
  return character == (fFont.IsKestrelColorEmoji() ? kTextSelector : kEmojiSelector);
}

void CharacterClassifier::Delete(const Character& character) {
  const auto clear = [&](long slot) {
    fSlots.glyphs[slot] = kNoGlyph;
    Advance(slot) = 0;
    fSlots.props[slot] |= kCharacterIsDeleted;
  };
  clear(character.slot);
  if (character.isPair) {
    clear(character.slot + 1);
    fDeletedSlots.push_back(character.slot + 1);
  }
  fFlags |= kEncodingHasDeleted;
}

// A low surrogate has no glyph of its own.
void CharacterClassifier::FinishPair(const Character& character) {
  const bool isMapped = fSlots.glyphs[character.slot];
  if (!isMapped) fFlags |= kEncodingHasUnmapped;
  if (!character.isPair) return;
  if (isMapped) {
    fSlots.glyphs[character.slot + 1] = kNoGlyph;
    Advance(character.slot + 1) = 0;
  }
  fDeletedSlots.push_back(character.slot + 1);
}
