/*
 * Translates font and style names through the string tables of the framework's bundle. The first
 * number in a name is replaced by a placeholder, so that one entry serves a whole series of names,
 * and is put back into the translation. Localizations are tried in order of preference, and the
 * result tells which language was found. Names without a translation come back unchanged and
 * without a language.
 */
#include "faces/NameTranslations.h"

#include <algorithm>

#include "core/Strings.h"
#include "core/locale/Languages.h"
#include "core/locale/LocalizedStrings.h"
#include "platform/facereader/FRNameTable.h"
#include "platform/plinth/PLBundle.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLUnicode.h"

namespace {

constexpr size_t kMostDigits = 18;  // of a number that surely fits

// A name with "%d" in the place of its first number, which is kept apart.
struct NameTemplate {
  TPLRef<PLString> text;
  std::optional<int64_t> number;
};

NameTemplate TemplateOf(const PLString* name) {
  const std::u16string_view text = name->view();
  const auto first = std::find_if(text.begin(), text.end(), PLIsASCIIDigit);
  const auto end = std::find_if_not(first, text.end(), PLIsASCIIDigit);
  // Without digits, or with more than would surely fit an int64_t, the name stays whole and is
  // looked up literally.
  if (first == end || size_t(end - first) > kMostDigits) return {PLShare(name), std::nullopt};
  PLMutableString withoutNumber(text.substr(0, size_t(first - text.begin())));
  // "Light 35 Text" becomes "Light %d Text" with 35 kept apart. Later numbers stay in the text:
  // "W3 H2" gives "W%d H2".
  withoutNumber.append(u"%d");
  withoutNumber.append(text.substr(size_t(end - text.begin())));
  return {PLStringImmutableCopy(&withoutNumber), PLIntegerOfText(PLString::Make({first, end}))};
}

}  // namespace

LocalizedName CopyDefaultLocalizedName(const PLString* name, const PLString* table,
                                       const PLArray* languages) {
  const PLBundle* bundle = _QLGetFrameworkBundleForLocalization();
  if (!name || !bundle) return {};
  const auto [text, number] = TemplateOf(name);
  const auto lowercase = CopyLowercasedString(text);
  // An empty list means the same as none: the user's preferred languages apply.
  const bool isForUser = !languages || languages->count() == 0;
  const auto wanted = isForUser ? PLLocaleCopyPreferredLanguages() : PLShare(languages);
  const auto suitable = PLBundleCopyLocalizationsForPreferences(PLBundleCopyLocalizations(bundle), wanted);
  for (PLTypeRef element : *suitable) {
    const auto* localization = PLCast<PLString>(element);
    // Both spellings are tried before the next localization, so a preferred language wins even if
    // only the original spelling is found there. The lowercase key goes first.
    for (const PLString* key : {lowercase.get(), text.get()}) {
      auto found = PLBundleCopyLocalizedStringForLocalization(bundle, key, table, localization);
      if (!found) continue;
      // Only names that had a number are formatted; the others hold no placeholder of ours.
      if (number) found = CreateLocalizedStringWithFormat(found, *number);
      return {found, LanguageIdentifierByNormalizing(localization,
                                                     LanguageIdentifierNormalizationUsage::LocalizedNames)};
    }
  }
  return {};
}

LocalizedName CopyLocalizedFontNameFromResources(const PLString* name, int code, const PLArray* languages) {
  // Other name codes have no table, so they skip the lookup and take the fallback below.
  const PLString* table = code == kFRFamilyName || code == kFRFullName ? PLSTR("FontNames")
                          : code == kFRStyleName                       ? PLSTR("StyleNames")
                                                                       : nullptr;
  auto translated = table ? CopyDefaultLocalizedName(name, table, languages) : LocalizedName();
  return translated.text ? translated : LocalizedName{PLShare(name), nullptr};
}

bool IsNearerLanguage(const PLString* language, const PLString* other, const PLArray& wanted) {
  if (!other) return true;
  const auto order = PLBundleCopyLocalizationsForPreferences(PLArray::Make({language, other}), &wanted);
  // The bundle's own matching ranks the two, the same as in the lookup above. If neither suits the
  // wanted languages, the order is empty and the answer is false.
  return order->count() > 0 && PLEqual(order->at(0), language);
}
