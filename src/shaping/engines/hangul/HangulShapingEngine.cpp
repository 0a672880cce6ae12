#include "shaping/engines/hangul/HangulShapingEngine.h"

#include <unicode/uchar.h>

#include "shaping/engines/CharacterGlyph.h"

namespace {

// The modern jamo. The code point of a precomposed syllable is computed from them.
constexpr char16_t kFirstLeading = 0x1100, kFirstVowel = 0x1161, kNoTrailing = 0x11A7,
                   kFirstSyllable = 0xAC00;
constexpr int kLeadingCount = 19, kVowelCount = 21, kTrailingCount = 28;

int32_t SyllableTypeOf(char16_t character) {
  return u_getIntPropertyValue(character, UCHAR_HANGUL_SYLLABLE_TYPE);
}

bool IsToneMark(char16_t character) { return character == 0x302E || character == 0x302F; }

}  // namespace

bool HangulShapingEngine::SetFeatures(const OTL::GSUB& gsub, OTL::GlyphLookups& plan) {
  constexpr uint32_t kForms[] = {Tag("ljmo"), Tag("vjmo"), Tag("tjmo")};
  const TRunGlue::ManyInsertions insertions(fGlyphs);
  OTL::GlyphLookups::Spans letters[std::size(kForms)];
  bool changed = false;
  for (PLIndex i = 0; i < fGlyphs.length();) {
    if (IsToneMark(CharacterAt(i))) {
      const bool isInserted = InsertDottedCircle(i);
      changed |= isInserted;
      i += isInserted ? 2 : 1;
      continue;
    }
    Syllable syllable = ReadSyllable(i);
    bool hasForms = false;
    if (syllable.count > 1) {
      const bool isComposed = Compose(i, syllable);
      const bool isDecomposed = !isComposed && syllable.isPrecomposed && Decompose(i, syllable);
      hasForms = !isComposed && (isDecomposed || !syllable.isPrecomposed);
      changed |= isComposed || isDecomposed;
    }
    PLIndex first = i;
    i += syllable.count;
    if (syllable.isHangul && IsToneMark(CharacterAt(i))) {
      const bool isMoved = MoveToneMark(i++, first);
      changed |= isMoved;
      first += isMoved;
    }
    if (!hasForms) continue;
    for (PLIndex letter = 0; letter < syllable.count; ++letter)
      letters[letter].push_back({{first + letter, 1}});
  }
  for (size_t form = 0; form < std::size(kForms); ++form)
    plan.SetLookupsInSpans(gsub.LookupsOf({kForms[form]}), letters[form]);
  return changed;
}

char16_t HangulShapingEngine::CharacterAt(PLIndex glyph) {
  return glyph < fGlyphs.length() ? fText.GetChar(fGlyphs.GetStringIndex(glyph)) : u'\0';
}

HangulShapingEngine::Syllable HangulShapingEngine::ReadSyllable(PLIndex first) {
  const char16_t character = CharacterAt(first);
  const int32_t type = SyllableTypeOf(character);
  Syllable syllable{.isHangul = type != U_HST_NOT_APPLICABLE};
  if (type == U_HST_LV_SYLLABLE) {
    const int number = character - kFirstSyllable;
    syllable.isPrecomposed = true;
    syllable.leading = char16_t(kFirstLeading + number / (kVowelCount * kTrailingCount));
    syllable.vowel = char16_t(kFirstVowel + number / kTrailingCount % kVowelCount);
  } else if (type == U_HST_LEADING_JAMO && SyllableTypeOf(CharacterAt(first + 1)) == U_HST_VOWEL_JAMO) {
    syllable.count = 2;
    syllable.leading = character;
    syllable.vowel = CharacterAt(first + 1);
  } else {
    return syllable;
  }
  const char16_t next = CharacterAt(first + syllable.count);
  if (SyllableTypeOf(next) == U_HST_TRAILING_JAMO) {
    syllable.trailing = next;
    ++syllable.count;
  }
  return syllable;
}

bool HangulShapingEngine::Compose(PLIndex first, const Syllable& syllable) {
  const int leading = syllable.leading - kFirstLeading, vowel = syllable.vowel - kFirstVowel;
  const int trailing = syllable.trailing ? syllable.trailing - kNoTrailing : 0;
  if (leading >= kLeadingCount || vowel < 0 || vowel >= kVowelCount || trailing >= kTrailingCount)
    return false;
  const int number = (leading * kVowelCount + vowel) * kTrailingCount + trailing;
  const uint16_t glyph = GlyphForCharacter(fGlyphs.BaseFont(), char32_t(kFirstSyllable + number));
  if (!glyph) return false;
  fGlyphs.SetGlyphID(first, glyph);
  for (PLIndex i = 1; i < syllable.count; ++i) fGlyphs.Delete(first + i);
  return true;
}

// An old trailing jamo follows a precomposed LV syllable.
bool HangulShapingEngine::Decompose(PLIndex first, Syllable& syllable) {
  const TBaseFont& face = fGlyphs.BaseFont();
  const uint16_t leading = GlyphForCharacter(face, syllable.leading);
  const uint16_t vowel = GlyphForCharacter(face, syllable.vowel);
  const uint16_t trailing = GlyphForCharacter(face, syllable.trailing);
  if (!leading || !vowel || !trailing) return false;
  if (!fGlyphs.DoGlyphInsertion(&vowel, 1, {.at = first, .source = first})) return false;
  fGlyphs.SetGlyphID(first, leading);
  fGlyphs.SetGlyphID(first + 2, trailing);
  ++syllable.count;
  return true;
}

// It is written to the left of its syllable, which fonts provide for unless it has an advance.
bool HangulShapingEngine::MoveToneMark(PLIndex toneMark, PLIndex syllable) {
  if (fGlyphs.GetAdvance(toneMark).width == 0) return false;
  fGlyphs.Rotate(syllable, toneMark, toneMark + 1, nullptr);
  fGlyphs.ClearSafeToBreakAfter({syllable, toneMark + 1 - syllable});
  return true;
}

// For a tone mark without a syllable.
bool HangulShapingEngine::InsertDottedCircle(PLIndex toneMark) {
  const uint16_t circle = GlyphForCharacter(fGlyphs.BaseFont(), kDottedCircle);
  const bool isBefore = fGlyphs.GetAdvance(toneMark).width == 0;
  return circle &&
         fGlyphs.DoGlyphInsertion(
             &circle, 1, {.at = toneMark, .source = toneMark, .before = isBefore, .keepsComponents = true});
}
