/*
 * Works out which presentation form each Arabic letter takes when joined, and which forms are
 * ligatures of what, from ICU's decomposition data. A first pass over the range collects the forms
 * whose decomposition has a positional tag. Those of a single letter fill maps from letter to
 * form, and these must be complete before ligatures are treated, because the components of a
 * ligature are rewritten with them. The result is computed on the first call of Get and then
 * shared.
 */
#include "conversion/ArabicPresentationForms.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <map>

namespace {

constexpr char16_t kFirstPresentationForm = 0xFB50, kLastPresentationForm = 0xFEFC;
constexpr char16_t kFirstLigatureForm = 0xFBEA;
constexpr char16_t kRialSign = 0xFDFC;  // a currency sign, and no way to write the word
constexpr char16_t kFirstSpacingMark = 0xFE70, kLastSpacingMark = 0xFE7F;

// The tag of a decomposition, as the sides on which the form joins.
enum JoinedSides : uint8_t { kJoinsNeither = 0, kJoinsBefore = 1, kJoinsAfter = 2, kJoinsBoth = 3 };

struct PositionalForm {
  char16_t character;
  JoinedSides sides;
  std::u16string decomposition;
};

std::vector<PositionalForm> AllPositionalForms() {
  // The index of a tag is the JoinedSides value of the form: final is 1 (before), initial 2
  // (after), medial 3 (both). Reordering would break the cast below.
  constexpr UDecompositionType kTagOfSides[] = {U_DT_ISOLATED, U_DT_FINAL, U_DT_INITIAL, U_DT_MEDIAL};
  UErrorCode status = U_ZERO_ERROR;
  const UNormalizer2* const normalizer = unorm2_getNFKCInstance(&status);
  std::vector<PositionalForm> forms;
  for (char16_t character = kFirstPresentationForm; character <= kLastPresentationForm; ++character) {
    const auto tag =
        std::ranges::find(kTagOfSides, u_getIntPropertyValue(character, UCHAR_DECOMPOSITION_TYPE));
    if (tag == std::end(kTagOfSides)) continue;
    char16_t units[32];
    const int32_t length =
        unorm2_getRawDecomposition(normalizer, character, units, std::size(units), &status);
    // The length is negative without a decomposition. A failed status stays set, so after an error
    // no further forms are added.
    if (U_SUCCESS(status) && length > 0)
      forms.push_back({character, JoinedSides(tag - kTagOfSides), {units, size_t(length)}});
  }
  return forms;
}

bool IsNonspacingMark(char16_t character) { return u_charType(character) == U_NON_SPACING_MARK; }

JoinedSides SidesThatCanJoin(char16_t character) {
  switch (u_getIntPropertyValue(character, UCHAR_JOINING_TYPE)) {
    case U_JT_DUAL_JOINING:
    case U_JT_JOIN_CAUSING:
      return kJoinsBoth;
    // Arabic runs from right to left, so the right side is the one towards the preceding letter.
    case U_JT_RIGHT_JOINING:
      return kJoinsBefore;
    default:
      return kJoinsNeither;
  }
}

// By the sides on which they join, from letters to their forms.
using FormsOfLetters = std::map<char16_t, char16_t>[4];

// Isolated lam-alef, U+FEFB, is U+0644 U+0627. Lam has nothing before it and alef accepts a join,
// so lam becomes initial U+FEDF; alef is then offered a join and becomes final U+FE8E. In U+FEFC
// the ligature itself joins before, so lam becomes medial U+FEE0.
std::u16string JoinedComponents(const PositionalForm& ligature, const FormsOfLetters& forms) {
  std::u16string components = ligature.decomposition;
  bool isJoinOffered = ligature.sides & kJoinsBefore;
  for (auto letter = components.begin(); letter != components.end();) {
    // Marks are stepped over and stay unchanged, so the next base letter decides the join.
    const auto next = std::find_if_not(letter + 1, components.end(), IsNonspacingMark);
    const bool isJoinTaken =
        next != components.end() ? SidesThatCanJoin(*next) & kJoinsBefore : ligature.sides & kJoinsAfter;
    const JoinedSides own = SidesThatCanJoin(*letter);
    const int sides = own & ((isJoinOffered ? kJoinsBefore : 0) | (isJoinTaken ? kJoinsAfter : 0));
    // No form is found for side 0, whose map is empty, nor for a letter without that form; both
    // keep the plain letter.
    if (const auto form = forms[sides].find(*letter); form != forms[sides].end()) *letter = form->second;
    isJoinOffered = own & kJoinsAfter;
    letter = next;
  }
  return components;
}

void AddLigatureForm(ArabicPresentationForms& all, char16_t character, std::u16string components) {
  const auto marks = std::ranges::count_if(components, IsNonspacingMark);
  (marks ? all.markLigatures : all.letterLigatures).push_back({character, components});
  // Text may have two marks in either order, so the swapped sequence is added too: U+0020 U+064E
  // U+0651 also gets U+0020 U+0651 U+064E. This relies on the marks being the last two components.
  if (marks != 2) return;
  std::reverse(components.end() - 2, components.end());
  all.markLigatures.push_back({character, components});
}

ArabicPresentationForms ReadPresentationForms() {
  const std::vector<PositionalForm> forms = AllPositionalForms();
  FormsOfLetters letters;  // the isolated form is the letter itself
  for (const PositionalForm& form : forms) {
    // Should two characters be the same form of a letter, emplace keeps the first, which is the
    // lower one.
    if (form.decomposition.size() == 1 && form.sides != kJoinsNeither)
      letters[form.sides].emplace(form.decomposition.front(), form.character);
  }

  ArabicPresentationForms all;
  // Walking the maps yields the pairs in ascending order of their letters, as the header promises.
  for (const auto& [letter, form] : letters[kJoinsAfter]) all.initial.push_back({letter, form});
  for (const auto& [letter, form] : letters[kJoinsBoth]) all.medial.push_back({letter, form});
  for (const auto& [letter, form] : letters[kJoinsBefore]) all.final.push_back({letter, form});
  for (const PositionalForm& form : forms) {
    const char16_t character = form.character;
    const bool isSpacingMark = character >= kFirstSpacingMark && character <= kLastSpacingMark;
    if (form.decomposition.size() > 1 && character >= kFirstLigatureForm && character != kRialSign &&
        !isSpacingMark)
      AddLigatureForm(all, character, JoinedComponents(form, letters));
  }
  return all;
}

}  // namespace

const ArabicPresentationForms& ArabicPresentationForms::Get() {
  static const auto& forms = *new ArabicPresentationForms(ReadPresentationForms());
  return forms;
}
