/*
 * Turns the negative codes of feature types and selectors, and a few OpenType tags, into text in
 * the user's language. A code is looked up in a sorted list of English texts. The text found is
 * then the key for the translation, and a number is filled in last where the text ends in one.
 */
#include "faces/features/FeatureNames.h"

#include <algorithm>

#include "core/Strings.h"
#include "core/locale/LocalizedStrings.h"
#include "faces/features/MasterFeatureMap.h"
#include "platform/facereader/TableView.h"

namespace {

struct FeatureName {
  int code;
  std::u16string_view text;

  bool hasNumber() const { return text.ends_with(u"%d"); }
};
constexpr FeatureName kNames[] = {
#include "faces/features/FeatureNames.inc"
};
static_assert(std::size(kNames) == 91);

const FeatureName* FindName(int code) {
  // The codes are negative and stand in descending order, hence the reversed comparison. An entry
  // out of order in the list would make the search miss names.
  const auto found = std::ranges::lower_bound(kNames, code, std::greater(), &FeatureName::code);
  return found != std::end(kNames) && found->code == code ? found : nullptr;
}

}  // namespace

TPLRef<PLString> CopyLocalizedFeatureText(std::u16string_view text) {
  const auto key = PLString::Make(text);
  const auto localized = QLCopyLocalizedString(key, PLSTR("OpenType"));
  // The English key is itself the text when there is no translation.
  return localized ? localized : key;
}

TPLRef<PLString> CopyLocalizedFeatureText(std::u16string_view format, int64_t number) {
  // The format is translated before the number goes in, since the key of the translation contains
  // "%d".
  return CreateLocalizedStringWithFormat(CopyLocalizedFeatureText(format), number);
}

TPLRef<PLString> CopyStaticOTFeatureName(int code, uint32_t* entryIndex) {
  // This comes to 200. Selector 4 of type 3 has the code -200 * 4 - 4 - 1 = -805, and the two
  // lines below get back 805 / 200 - 1 = 3 and 805 % 200 - 1 = 4. The code of a type itself gives
  // selector -1.
  constexpr int kNumbersOfAType = -FeatureTypeNameCode(0);
  if (code >= 0 || code <= FeatureTypeNameCode(0xFFFF) - kNumbersOfAType) return nullptr;
  const auto type = uint16_t(-code / kNumbersOfAType - 1);
  const int selector = -code % kNumbersOfAType - 1;
  const FeatureName* name = FindName(code);
  // The name of a type's selector 1 may do for all that follow.
  if (!name || name->hasNumber()) name = FindName(FeatureNameCode(type, 1));
  // The text of selector 1 stands in for another selector only if it takes a number. Otherwise two
  // selectors would get the same name.
  if (!name || (name->code != code && !name->hasNumber())) return nullptr;
  if (entryIndex) *entryIndex = uint32_t(name - kNames);
  if (!name->hasNumber()) return CopyLocalizedFeatureText(name->text);
  // Stylistic sets take two selectors each, for on and off, so 6 and 7 both give set 3.
  return CopyLocalizedFeatureText(name->text, type == kStylisticSetType ? selector / 2 : selector);
}

TPLRef<PLString> CopyLocalizedOTFeatureName(const PLString* tag) {
  static constexpr struct {
    uint32_t tag;
    std::u16string_view name;
  } kOTFeatureNames[] = {
      {Tag("dnom"), u"Denominators"}, {Tag("jalt"), u"Justification Alternates"},
      {Tag("lfbd"), u"Left Bounds"},  {Tag("nalt"), u"Alternate Annotation Forms"},
      {Tag("numr"), u"Numerators"},   {Tag("ornm"), u"Ornaments"},
      {Tag("rtbd"), u"Right Bounds"}, {Tag("salt"), u"Stylistic Alternates"},
  };
  const uint32_t code = FourCharCodeFromString(tag);
  for (const auto& feature : kOTFeatureNames) {
    if (feature.tag == code) return CopyLocalizedFeatureText(feature.name);
  }
  return nullptr;
}
