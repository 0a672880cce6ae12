// The character coverage of a face, as a set and for a text.
#include "faces/FontAttributes.h"
#include "faces/SynthesizedCharacters.h"
#include "faces/TBaseFont.h"
#include "platform/plinth/PLUnicode.h"

// Takes the set from the language properties if they have one, and otherwise builds it from the
// graphics font.
TPLRef<PLCharacterSet> TBaseFont::CreateCharacterSet() const {
  if (const auto properties = CopyLanguageProperties()) {
    // The registry's answer serves without opening the font.
    if (const auto* known = properties->value<PLCharacterSet>(kQLFontCharacterSetAttribute))
      return PLShare(known);
  }
  const auto own = DRFontCopyCharacterSet(CopyGraphicsFont());
  const auto characters = PLMake<PLMutableCharacterSet>(own);
  // GetGlyphsForCharacters finds substitutes for these characters, so the set has to include them
  // for coverage and glyphs to agree.
  AddSynthesizedCharactersToCharacterSet(*characters);
  return PLCharacterSetImmutableCopy(characters);
}

// The set is made on demand and stays with the face; callers get a bare pointer that they don't
// own.
const PLCharacterSet* TBaseFont::GetCharacterSetInternal() const {
  return fCharacterSet.get([this] { return CreateCharacterSet(); });
}

namespace {

// Characters that show only together with an emoji.
constexpr bool IsEmojiModifier(char32_t character) { return character == kZWJ || PLIsSkinTone(character); }

// Whether a variation selector, a ZWJ or a skin tone modifier counts as covered, after so many units that
// are.
bool IsStandaloneEmojiModifier(const TBaseFont& face, long covered, char32_t character,
                               QLEmojiPolicy policy) {
  // A variation selector needs something covered before it, while a ZWJ or a skin tone may come
  // first.
  if (covered <= 0 && !IsEmojiModifier(character)) return false;
  // The emoji policy fits only the color emoji face and the text policy only other faces. So a
  // text selector after a covered letter counts in a text face, but not in the emoji face.
  return (policy == kQLEmojiPolicyEmoji) == face.IsKestrelColorEmoji();
}

}  // namespace

// Returns true at the first covered character; it does not ask for all of them. A text of nothing
// but text and emoji selectors gives false.
bool TBaseFont::CharacterSetCoversCharacters(const PLCharacterSet* set, const char16_t* characters,
                                             long count) const {
  if (!set || !characters || count <= 0) return false;
  const std::u16string_view text(characters, size_t(count));
  for (size_t i = 0; i < text.size();) {
    const char32_t character = PLNextCodePoint(text, i);
    if (character == kTextSelector || character == kEmojiSelector) continue;
    if (IsEmojiModifier(character) ? IsStandaloneEmojiModifier(*this, 0, character, kQLEmojiPolicyEmoji)
                                   : set->contains(character))
      return true;
  }
  return false;
}

// Adds up the covered UTF-16 units of the whole text, gaps or not: a covered letter, an uncovered
// one and a covered surrogate pair give 1 + 0 + 2 = 3.
long TBaseFont::CharactersCovered(const char16_t* characters, long count, bool* firstCovered) const {
  // Set before the early return, so that the caller has an answer for empty input too.
  if (firstCovered) *firstCovered = false;
  const PLCharacterSet* set = count > 0 ? GetCharacterSetInternal() : nullptr;
  if (!set || !characters) return 0;
  const std::u16string_view text(characters, size_t(count));
  long covered = 0;
  // Sees the running count by reference. A selector therefore depends on whether anything before
  // it was covered, not on its direct neighbor.
  const auto isCovered = [&](char32_t character) {
    if (character == kTextSelector)
      return IsStandaloneEmojiModifier(*this, covered, character, kQLEmojiPolicyText);
    if (character == kEmojiSelector || IsEmojiModifier(character))
      return IsStandaloneEmojiModifier(*this, covered, character, kQLEmojiPolicyEmoji);
    return set->contains(character);
  };
  for (size_t i = 0; i < text.size();) {
    const size_t start = i;
    const char32_t character = PLNextCodePoint(text, i);
    if (isCovered(character)) covered += long(i - start);
    if (start == 0 && firstCovered) *firstCovered = covered > 0;
  }
  return covered;
}

// Finds the first unbroken run of covered characters, in UTF-16 units. If only units 1, 2 and 4 of
// a text are covered, the range starts at 1 and has length 2. The length is 0 if nothing is
// covered.
PLRange TBaseFont::CharacterRangeCovered(const char16_t* characters, long count) const {
  const PLCharacterSet* set = count > 0 ? GetCharacterSetInternal() : nullptr;
  if (!set || !characters) return {};
  const std::u16string_view text(characters, size_t(count));
  PLRange range;
  for (size_t i = 0; i < text.size();) {
    const size_t start = i;
    const char32_t character = PLNextCodePoint(text, i);
    // A variation selector goes with the character before it, unless it decides between text and emoji.
    const bool isVariation = range.length > 0 && PLIsVariationSelector(character) &&
                             character != kTextSelector && character != kEmojiSelector;
    // Unlike in CharactersCovered, joiners, skin tones and the text and emoji selectors are simply
    // looked up in the set here, whatever the kind of face.
    if (isVariation || set->contains(character)) {
      if (range.length == 0) range.location = PLIndex(start);
      range.length += PLIndex(i - start);
    } else if (range.length > 0) {
      break;
    }
  }
  return range;
}
