#include "faces/FontNameTable.h"

#include <quillet/QLFont.h>

#include <algorithm>

#include "core/Collections.h"
#include "core/locale/Languages.h"
#include "faces/features/FeatureNames.h"
#include "platform/plinth/PLLocale.h"

namespace {

constexpr int kFamily = kFRFamilyName, kStyle = kFRStyleName, kFullName = kFRFullName;

struct NameKey {
  const PLStringRef& key;
  int code;
};
constexpr NameKey kNameKeys[] = {
    {kQLFontCopyrightNameKey, 0},
    {kQLFontFamilyNameKey, kFamily},
    {kQLFontSubFamilyNameKey, kStyle},
    {kQLFontUniqueNameKey, 3},
    {kQLFontFullNameKey, kFullName},
    {kQLFontVersionNameKey, 5},
    {kQLFontPostScriptNameKey, kFRPostScriptName},
    {kQLFontTrademarkNameKey, 7},
    {kQLFontManufacturerNameKey, 8},
    {kQLFontDesignerNameKey, 9},
    {kQLFontDescriptionNameKey, 10},
    {kQLFontVendorURLNameKey, 11},
    {kQLFontDesignerURLNameKey, 12},
    {kQLFontLicenseNameKey, 13},
    {kQLFontLicenseURLNameKey, 14},
    {kQLFontPreferredFamilyNameKey, kFRTypographicFamilyName},
    {kQLFontPreferredSubFamilyNameKey, kFRTypographicStyleName},
    {kQLFontCompatibleFullNameKey, 18},
    {kQLFontSampleTextNameKey, 19},
    {kQLFontPostScriptCIDNameKey, 20},
};

// The typographic family and subfamily (name IDs 16 and 17) count before the legacy ones, of which there are
// only four styles a family.
template <class Find>
auto FindPreferred(int code, const Find& find) {
  decltype(find(uint16_t())) name{};
  if (code == kFamily) name = find(kFRTypographicFamilyName);
  if (code == kStyle) name = find(kFRTypographicStyleName);
  return name ? name : find(uint16_t(code));
}

// What a full name has after the family's, for fonts without a style name.
TPLRef<PLString> DeriveStyleName(const DRFont* font) {
  const auto fullName = DRFontCopyFullName(font), family = DRFontCopyFamilyName(font);
  if (!fullName || !family) return PLShare(PLSTR("Regular"));
  if (!fullName->view().starts_with(family->view())) return fullName;
  std::u16string_view style = fullName->view().substr(family->view().size());
  style.remove_prefix(std::min(style.size(), style.find_first_not_of(u" -")));
  return style.empty() ? PLShare(PLSTR("Regular")) : PLString::Make(style);
}

TPLRef<PLString> NameByGraphicsFont(const DRFont* font, int code) {
  switch (code) {
    case kFamily:
      return DRFontCopyFamilyName(font);
    case kStyle:
      return DeriveStyleName(font);
    case kFullName:
      return DRFontCopyFullName(font);
    default:
      return nullptr;
  }
}

// Each language followed by its plain form: who reads "zh-Hant" is better served by any Chinese name than by
// none.
TPLRef<PLArray> WithPlainLanguages(const PLArray& languages) {
  auto all = PLMake<PLMutableArray>();
  for (PLTypeRef language : languages) {
    all->append(language);
    const auto plain = PLLocaleCreateComponentsFromLocaleIdentifier(PLCast<PLString>(language)).language;
    if (plain) all->append(plain);
  }
  return all;
}

LocalizedName FindInNameTable(const FRNameTable& names, int code, const PLArray& languages) {
  const auto suitable =
      PLBundleCopyLocalizationsForPreferences(names.locales(), WithPlainLanguages(languages));
  for (PLTypeRef element : *suitable) {
    const auto* locale = PLCast<PLString>(element);
    auto name = FindPreferred(code, [&](uint16_t nameID) { return names.name(nameID, locale); });
    if (name) return {std::move(name), PLLocaleCreateCanonicalLanguageIdentifierFromString(locale)};
  }
  return {};
}

TPLRef<PLString> Trimmed(const PLString* name) {
  constexpr std::u16string_view kSpace = u" \t\r\n\u00A0";
  const std::u16string_view text = name->view();
  const size_t first = text.find_first_not_of(kSpace);
  if (first == text.npos) return PLShare(PLSTR(""));
  return PLString::Make(text.substr(first, text.find_last_not_of(kSpace) - first + 1));
}

bool IsSameLanguage(PLTypeRef a, const PLString* b) {
  constexpr auto kUsage = LanguageIdentifierNormalizationUsage::LocalizedNames;
  return PLEqual(LanguageIdentifierByNormalizing(PLCast<PLString>(a), kUsage),
                 LanguageIdentifierByNormalizing(b, kUsage));
}

}  // namespace

int FontNameCodeForKey(const PLString* key) {
  if (!key) return kNoNameCode;
  for (const NameKey& known : kNameKeys) {
    if (PLEqual(key, known.key)) return known.code;
  }
  const int64_t code = PLIntegerOfText(key).value_or(0);
  return code && code > -INT32_MAX && code < INT32_MAX ? int(code) : kNoNameCode;
}

TPLRef<PLString> CopyFontNameInternal(const DRFont* font, const FRNameTable* names, int code) {
  if ((!font && !names) || code == kNoNameCode) return nullptr;
  if (code < 0) return CopyStaticOTFeatureName(code, nullptr);
  if (code == kFRPostScriptName) return DRFontCopyPostScriptName(font);
  const auto find = [&](const FRNameTable& table) {
    return FindPreferred(code, [&](uint16_t nameID) { return table.name(nameID); });
  };
  auto name = names ? find(*names) : find(FRNameTable(DRFontGetParserFont(font)));
  return name ? name : NameByGraphicsFont(font, code);
}

LocalizedName CopyLocalizedFontNameInternal(const DRFont* font, const FRNameTable* names, int code,
                                            const PLArray* languages, const PLString* translations) {
  if ((!font && !names) || code == kNoNameCode) return {};
  TPLRef<PLArray> wanted(languages);
  if (!wanted || wanted->count() == 0) wanted = CreateNormalizedLanguages(PLLocaleCopyPreferredLanguages());

  LocalizedName found;
  if (code >= 0) {
    found = names ? FindInNameTable(*names, code, *wanted)
                  : FindInNameTable(FRNameTable(DRFontGetParserFont(font)), code, *wanted);
  }
  const bool isTranslated = code == kStyle || translations;
  const bool isInFirstLanguage =
      found.text && wanted->count() && IsSameLanguage(wanted->at(0), found.language);
  if (isTranslated && !isInFirstLanguage) {
    auto name = CopyFontNameInternal(font, names, code);
    if (!name || code < 0) return {std::move(name), nullptr};
    auto translated =
        CopyDefaultLocalizedName(Trimmed(name), translations ? translations : PLSTR("StyleNames"), wanted);
    if (translated.text && (!found.text || IsNearerLanguage(translated.language, found.language, *wanted))) {
      found = std::move(translated);
    }
  }
  return found.text ? found : LocalizedName{CopyFontNameInternal(font, names, code), nullptr};
}

void ReplaceNameIDKeyWithLocalizedName(PLMutableDictionary& dictionary, const PLString* numberKey,
                                       const PLString* nameKey, const FRNameTable& names,
                                       const PLArray* languages, const PLString* translations) {
  if (const auto* number = dictionary.value<PLNumber>(numberKey)) {
    const auto name =
        CopyLocalizedFontNameInternal(nullptr, &names, int(number->integer()), languages, translations);
    if (name.text) dictionary.set(nameKey, name.text);
  }
  dictionary.remove(numberKey);
}
