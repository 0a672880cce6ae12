/*
 * Finds the languages that a character set can write by comparing it with ICU's exemplar
 * characters, and answers questions about China and numbering systems. A TLocaleManager holds the
 * lock for its lifetime, and the manager's methods rely on it for the language list and the
 * exemplar cache, both filled on demand. CopyLanguagesFromCharacterSet walks that list and gets
 * each language's letters through GetExemplarSet.
 */
#include "core/locale/LocaleData.h"

#include <unicode/ulocdata.h>

#include <memory>

#include "core/locale/LanguageCaches.h"
#include "core/locale/Languages.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLLog.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/plinth/PLText.h"

namespace {

TPLRef<PLArray> CreateSupportedLanguages() {
  PLMutableArray languages;
  const auto identifiers = PLLocaleCopyAvailableIdentifiers();
  for (PLTypeRef identifier : *identifiers) {
    const auto* text = PLCast<PLString>(identifier);
    // Only bare languages pass: "sr" is kept, "sr_Latn" is not.
    if (!text || text->view().find_first_of(u"-_") != std::u16string_view::npos) continue;
    if (const auto language = PLLocaleCreateCanonicalLanguageIdentifierFromString(text))
      languages.append(language);
  }
  if (languages.count() == 0) {
    PLLog(PLLogLevel::Warning,
          "GetSupportedLanguages returns empty language array - PLLocale functions likely failing");
  } else {
    // The filter above drops these two for their hyphen, so they are added by hand.
    languages.append(PLSTR("zh-Hans"));
    languages.append(PLSTR("zh-Hant"));
  }
  return PLArrayImmutableCopy(&languages);
}

// The exemplar characters of the language; null when there is no data for the language itself.
TPLRef<PLCharacterSet> CreateExemplarSet(const PLString* language) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<ULocaleData, decltype(&ulocdata_close)> data(
      ulocdata_open(PLStringASCIIPrefix(language).c_str(), &status), ulocdata_close);
  // This warning means that ICU fell back to its default data, whose letters say nothing about the
  // language.
  if (U_FAILURE(status) || status == U_USING_DEFAULT_WARNING) return nullptr;
  USet* letters = ulocdata_getExemplarSet(data.get(), nullptr, 0, ULOCDATA_ES_STANDARD, &status);
  if (!letters) return nullptr;
  // ICU made a new set that has to be freed, so it is adopted before the status is looked at.
  auto characters = PLCharacterSet::Adopt(letters);
  // An empty set would count as covered by any characters, so it is treated as no data.
  return U_SUCCESS(status) && characters->count() > 0 ? characters : nullptr;
}

}  // namespace

const PLArray* TLocaleManagerImp::GetSupportedLanguages() {
  if (!fSupportedLanguages) fSupportedLanguages = CreateSupportedLanguages();
  return fSupportedLanguages;
}

TPLRef<PLCharacterSet> TLocaleManagerImp::CopyExamplarSetForLanguage(const PLString* language) {
  const auto canonical = PLLocaleCreateCanonicalLanguageIdentifierFromString(language);
  return canonical ? PLShare(GetExemplarSet(canonical)) : nullptr;
}

bool TLocaleManagerImp::CharacterSetCoversLanguage(const PLCharacterSet* characters,
                                                   const PLString* language) {
  const auto letters = CopyExamplarSetForLanguage(language);
  return characters && letters && characters->containsAll(*letters);
}

TPLRef<PLArray> TLocaleManagerImp::CopyLanguagesFromCharacterSet(const PLCharacterSet* characters,
                                                                 const PLArray* languages,
                                                                 PLMutableSet* tried) {
  PLMutableArray covered(languages);
  for (PLTypeRef supported : *GetSupportedLanguages()) {
    if (tried && tried->contains(supported)) continue;
    const PLCharacterSet* letters = GetExemplarSet(PLCast<PLString>(supported));
    if (characters && letters && characters->containsAll(*letters)) covered.append(supported);
    // Added whether covered or not: a second call with the same set returns just the given
    // languages.
    if (tried) tried->add(supported);
  }
  return PLArrayImmutableCopy(&covered);
}

// The pointer is borrowed from the cache, which a later call may empty, so use or share it before
// then.
const PLCharacterSet* TLocaleManagerImp::GetExemplarSet(const PLString* canonicalLanguage) {
  // The placeholder is found as well and casts to null, so ICU isn't asked again about a language
  // without data.
  if (PLTypeRef known = fExemplarSets.value(canonicalLanguage)) return PLCast<PLCharacterSet>(known);
  const auto letters = CreateExemplarSet(canonicalLanguage);
  if (fExemplarSets.count() >= kMostCachedLanguages) fExemplarSets.removeAll();
  fExemplarSets.set(canonicalLanguage, letters ? PLTypeRef(letters.get()) : kPLNull);
  return letters;
}

TLocaleManagerImp& TLocaleManager::GetManager() {
  static auto& manager = *new TLocaleManagerImp;
  return manager;
}

bool DeviceActivatedInChina() {
  const auto country = PLPreferencesCopyValue(PLSTR("Country"));
  return PLEqual(country, PLSTR("CN"));
}

// The first answer holds for the whole process, unlike DeviceActivatedInChina, which reads the
// preference on each call.
bool CurrentLocaleIsChina() {
  static const bool isChina = PLEqual(PLLocaleCopyCurrentCountryCode(), PLSTR("CN"));
  return isChina;
}

bool IsChinaDevice() { return DeviceActivatedInChina() || CurrentLocaleIsChina(); }

bool IsGB18030ComplianceRequired() {
  static const bool isRequired = DeviceActivatedInChina();
  return isRequired;
}

TPLRef<PLString> CopyPreferredNumberingSystem() {
  const auto language = CopyPreferredLanguage();
  return language ? PLLocaleCopyNumberingSystemForLocaleIdentifier(language) : nullptr;
}
