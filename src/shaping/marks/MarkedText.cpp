#include "shaping/marks/MarkedText.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <map>

#include "faces/TBaseFont.h"
#include "shaping/TLayoutTables.h"

namespace {

const UNormalizer2* Decomposer() {
  UErrorCode status = U_ZERO_ERROR;
  return unorm2_getNFDInstance(&status);
}

const UNormalizer2* Composer() {
  UErrorCode status = U_ZERO_ERROR;
  return unorm2_getNFCInstance(&status);
}

bool IsNormal(const UNormalizer2* form, const MarkedText::Characters& text) {
  UErrorCode status = U_ZERO_ERROR;
  return unorm2_isNormalized(form, text.data(), int32_t(text.size()), &status) || U_FAILURE(status);
}

char32_t CharacterAt(const MarkedText::Characters& text, size_t index) {
  char32_t character;
  U16_GET(text.data(), 0, index, text.size(), character);
  return character;
}

// Canonical combining classes keep marks apart, but not in the order that Hebrew and Arabic are written and
// read in. 0: as it is.
uint8_t ModifiedCombiningClass(uint8_t combiningClass) {
  static constexpr uint8_t kModified[] = {0,  0,  0,  0,  0,  0,  0,  0,  0,  0, 22, 15, 16, 17, 23, 18, 19,
                                          20, 21, 14, 24, 12, 25, 13, 10, 11, 0, 28, 29, 30, 31, 32, 33, 27};
  return combiningClass < std::size(kModified) ? kModified[combiningClass] : 0;
}

// Marks that modify the letter itself (UAX #53), so that they stand next to it.
bool IsModifierCombiningMark(char32_t character) {
  static constexpr char16_t kMarks[] = {0x0654, 0x0655, 0x0658, 0x06DC, 0x06E3, 0x06E7, 0x06E8,
                                        0x08CA, 0x08CB, 0x08CD, 0x08CE, 0x08CF, 0x08D3, 0x08F3};
  return std::binary_search(std::begin(kMarks), std::end(kMarks), character);
}

void ModifyArabicCombiningClasses(const MarkedText::Characters& text, TInlineVector<uint8_t, 30>& classes) {
  constexpr struct { uint8_t from, to; } kClasses[] = {{230, 26}, {220, 25}};
  for (const auto [from, to] : kClasses) {
    size_t i = size_t(std::find(classes.begin(), classes.end(), from) - classes.begin());
    for (; i < classes.size() && classes[i] == from && IsModifierCombiningMark(text[i]); ++i) classes[i] = to;
  }
}

using PresentationForms = std::map<std::pair<char16_t, char16_t>, char16_t>;

const PresentationForms& HebrewPresentationForms() {
  static const PresentationForms& forms = *[] {
    auto* const pairs = new PresentationForms{{{0xFB2A, 0x05BC}, 0xFB2C}, {{0xFB2B, 0x05BC}, 0xFB2D}};
    for (char16_t form = 0xFB1D; form <= 0xFB4E; ++form) {
      char16_t parts[4];
      UErrorCode status = U_ZERO_ERROR;
      if (unorm2_getRawDecomposition(Decomposer(), form, parts, 4, &status) == 2)
        pairs->emplace(std::pair(parts[0], parts[1]), form);
    }
    return pairs;
  }();
  return forms;
}

}  // namespace

bool IsCombiningMark(char32_t character) {
  return U_GET_GC_MASK(UChar32(character)) & U_GC_M_MASK || (character >= 0xF860 && character <= 0xF87F);
}

bool FontCanPositionMarks(const TFont& font, uint32_t scriptTag) {
  const TBaseFont& face = *font.GetBaseFont();
  if (face.GetCommonTable(Tag("aker"))) return true;
  return face.GetCommonTable(Tag("GPOS")) &&
         TLayoutTables::Of(font).GPOSFor(scriptTag, 0).HasFeature(Tag("mark"));
}

// --- Where units came from

void MarkedText::ResetSources() {
  sources.resize(characters.size());
  for (size_t i = 0; i < sources.size(); ++i) sources[i] = PLIndex(i);
}

bool MarkedText::HasMoved() const {
  for (size_t i = 0; i < sources.size(); ++i)
    if (sources[i] != PLIndex(i)) return true;
  return false;
}

void MarkedText::Swap(size_t index) {
  std::swap(characters[index - 1], characters[index]);
  std::swap(sources[index - 1], sources[index]);
}

// The first two units became one. What they came from must still be told apart from what follows.
void MarkedText::AdjustIndexesForPairwiseComposition() {
  const auto second = sources.begin() + 1;
  if (*second == 0) {
    sources.erase(second);
    return;
  }
  const auto split = std::find(second + 1, sources.end(), 0);
  if (split != sources.end()) {
    sources.erase(split);
    return;
  }
  const PLIndex gone = *second;
  sources.erase(second);
  if (std::find(sources.begin(), sources.end(), gone) != sources.end()) return;
  for (PLIndex& source : sources) source -= source > gone;
}

void MarkedText::JoinFirstTwo() {
  AdjustIndexesForPairwiseComposition();
  characters.erase(characters.begin() + 1);
}

// --- Composition and decomposition

bool MarkedText::DecomposeInitialChar() {
  if (IsNormal(Decomposer(), characters)) return false;
  const char32_t first = CharacterAt(characters, 0);
  const size_t length = size_t(U16_LENGTH(first));
  char16_t parts[20];
  UErrorCode status = U_ZERO_ERROR;
  const int32_t count = unorm2_getDecomposition(Decomposer(), UChar32(first), parts, 20, &status);
  if (U_FAILURE(status) || count < int32_t(length)) return false;
  characters.erase(characters.begin(), characters.begin() + length);
  characters.insert(characters.begin(), parts, parts + count);
  sources.erase(sources.begin(), sources.begin() + length);
  sources.insert(sources.begin(), size_t(count), 0);
  return true;
}

bool MarkedText::DecomposeMissingLetter(const TBaseFont& face) {
  const char32_t letter = CharacterAt(characters, 0);
  char16_t parts[4];
  UErrorCode status = U_ZERO_ERROR;
  if (unorm2_getRawDecomposition(Decomposer(), UChar32(letter), parts, 4, &status) != 2 ||
      face.GetCharacterSetInternal()->contains(letter))
    return false;
  characters[0] = parts[0];
  characters.insert(characters.begin() + 1, parts[1]);
  sources.insert(sources.begin() + 1, 0);
  return true;
}

bool MarkedText::ComposeCanonically() {
  if (IsNormal(Composer(), characters)) return false;
  Characters composed(characters.size());
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length = unorm2_normalize(Composer(), characters.data(), int32_t(characters.size()),
                                          composed.data(), int32_t(composed.size()), &status);
  if (U_FAILURE(status) || size_t(length) >= characters.size()) return false;
  composed.resize(size_t(length));
  characters = composed;
  ResetSources();
  return true;
}

// With the first mark that no other one keeps from the letter, as in NFC: a vowel stands before a maddah.
bool MarkedText::ComposeArabicDecompositions() {
  uint8_t before = 0;
  for (size_t i = 1; i < characters.size(); ++i) {
    const uint8_t combiningClass = u_getCombiningClass(characters[i]);
    if (combiningClass == 0) break;
    if (combiningClass <= before) continue;
    before = combiningClass;
    const UChar32 pair = unorm2_composePair(Composer(), characters[0], characters[i]);
    if (pair < 0 || pair > 0xFFFF) continue;
    for (; i > 1; --i) Swap(i);
    JoinFirstTwo();
    characters[0] = char16_t(pair);
    return true;
  }
  return false;
}

bool MarkedText::ComposeHebrewPresentationForms(const TBaseFont& face, bool isReordered) {
  if (characters.size() < 2) return false;
  const auto form = HebrewPresentationForms().find({characters[0], characters[1]});
  if (form == HebrewPresentationForms().end()) return false;
  if (!face.GetCharacterSetInternal()->contains(form->second)) return false;
  if (isReordered) {
    AdjustIndexesForPairwiseComposition();
  } else {
    sources.erase(sources.begin() + 1);
  }
  characters.erase(characters.begin() + 1);
  characters[0] = form->second;
  return true;
}

// --- The order of marks

bool MarkedText::ApplyModifiedCombiningClasses(bool isArabic) {
  if (characters.size() < 3) return false;
  TInlineVector<uint8_t, 30> classes(characters.size(), 0);
  bool isModified = isArabic;
  for (size_t i = 1; i < characters.size(); ++i) {
    classes[i] = u_getCombiningClass(UChar32(CharacterAt(characters, i)));
    if (const uint8_t modified = ModifiedCombiningClass(classes[i])) {
      classes[i] = modified;
      isModified = true;
    }
  }
  if (!isModified) return false;
  if (isArabic) ModifyArabicCombiningClasses(characters, classes);

  bool hasMoved = false;
  for (size_t i = 2; i < characters.size(); ++i) {
    for (size_t k = i; k > 1 && classes[k] != 0 && classes[k - 1] > classes[k]; --k) {
      Swap(k);
      std::swap(classes[k - 1], classes[k]);
      hasMoved = true;
    }
  }
  // A vowel that is read after another one stands behind the stress mark.
  for (size_t i = 3; !isArabic && i < characters.size(); ++i) {
    const char16_t first = characters[i - 2], second = characters[i - 1], last = characters[i];
    if ((first != 0x05B7 && first != 0x05B8) || (second != 0x05B0 && second != 0x05B4)) continue;
    if (last != 0x05BD && u_getCombiningClass(last) != 220) continue;
    Swap(i);
    hasMoved = true;
  }
  return hasMoved;
}
