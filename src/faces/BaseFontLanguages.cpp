// The supported languages and the design languages of a face.
#include <mutex>

#include "core/Collections.h"
#include "core/locale/Languages.h"
#include "core/locale/LocaleData.h"
#include "core/locale/Scripts.h"
#include "faces/FontAttributes.h"
#include "faces/KnownFonts.h"
#include "faces/SynthesizedCharacters.h"
#include "faces/TBaseFont.h"
#include "platform/faceledger/FontProperties.h"
#include "platform/plinth/PLLocale.h"

namespace {

// Languages that were looked for and found or not, until the list is complete.
const PLString* CheckedLanguagesKey() { return PLSTR("QLCheckedLanguages"); }

struct CheckedLanguages {
  TPLRef<PLArray> supported;
  TPLRef<PLSet> checked;  // these and those that are not supported
};
CheckedLanguages CopyCheckedLanguages(const AttributeCache& cache) {
  CheckedLanguages languages;
  cache.Access([&](const PLMutableDictionary& attributes) {
    languages.supported.Retain(attributes.value<PLArray>(kQLFontLanguagesAttribute));
    languages.checked.Retain(attributes.value<PLSet>(CheckedLanguagesKey()));
  });
  return languages;
}

// Adds to the list of languages that were tried and to that of the supported ones, unless the latter has
// become complete meanwhile.
void KeepCheckedLanguages(const AttributeCache& cache, const FontFlags& flags, const PLArray& supported,
                          const PLString* missing) {
  cache.Access([&](PLMutableDictionary& attributes) {
    if (flags.Known(kFontHasLocales)) return;
    TPLMutableSet checked(attributes.value<PLSet>(CheckedLanguagesKey()));
    TPLMutableArray languages(attributes.value<PLArray>(kQLFontLanguagesAttribute));
    for (PLTypeRef language : supported) {
      checked->add(language);
      if (!languages->contains(language)) languages->append(language);
    }
    if (missing) checked->add(missing);
    attributes.set(CheckedLanguagesKey(), checked);
    attributes.set(kQLFontLanguagesAttribute, languages);
  });
}

TPLRef<PLArray> AsArray(const TPLRef<const PLObject>& value) { return PLShare(PLCast<PLArray>(value)); }
TPLRef<PLArray> OrEmpty(TPLRef<PLArray> languages) { return languages ? languages : PLArray::Make({}); }

// What the registry said of the library's own fonts, by their cache keys.
struct KnownLanguageProperties {
  std::mutex lock;
  PLMutableDictionary byKey;
};
KnownLanguageProperties& SharedProperties() {
  static auto& properties = *new KnownLanguageProperties;
  return properties;
}

TPLRef<PLDictionary> CopySharedProperties(PLTypeRef key) {
  if (!key) return nullptr;
  KnownLanguageProperties& shared = SharedProperties();
  const std::lock_guard guard(shared.lock);
  return PLShare(shared.byKey.value<PLDictionary>(key));
}

void ShareProperties(PLTypeRef key, const PLDictionary* properties) {
  if (!key) return;
  KnownLanguageProperties& shared = SharedProperties();
  const std::lock_guard guard(shared.lock);
  shared.byKey.set(key, properties);
}

}  // namespace

TPLRef<const PLObject> TBaseFont::CopyLanguagePropertiesCacheKey() const {
  return IsKestrelFont() ? CopyFontURL() : nullptr;
}

TPLRef<PLDictionary> TBaseFont::CopyLanguageProperties() const {
  const auto key = CopyLanguagePropertiesCacheKey();
  auto properties = CopySharedProperties(key);
  if (!properties) {
    const auto registered = CopyXTProperties(PLSet::Make({kXTFontPropertyCharacterSet}));
    if (!registered) return nullptr;
    auto completed = PLMake<PLMutableDictionary>(registered);
    if (const auto* characters = registered->value<PLCharacterSet>(kXTFontPropertyCharacterSet)) {
      auto shown = PLMake<PLMutableCharacterSet>(characters);
      AddSynthesizedCharactersToCharacterSet(*shown);
      completed->set(kQLFontCharacterSetAttribute, PLCharacterSetImmutableCopy(shown));
    }
    properties = std::move(completed);
    ShareProperties(key, properties);
  }
  fAttributes.SetAll(properties);
  return properties;
}

// --- Supported languages

TPLRef<PLArray> TBaseFont::CopyLocales() const {
  const bool isComplete = Flags(kFontHasLocales);  // asked first: the list may become complete at any time
  const auto [known, checked] = CopyCheckedLanguages(fAttributes);
  if (isComplete) return OrEmpty(known);
  TPLRef<PLArray> languages;
  if (const auto characters = CopyCharacterSet()) {
    TPLMutableSet tried(checked);
    languages = TLocaleManager()->CopyLanguagesFromCharacterSet(characters, known, tried);
  }
  languages = OrEmpty(std::move(languages));
  fAttributes.Access([&](PLMutableDictionary& attributes) {
    attributes.set(kQLFontLanguagesAttribute, languages);
    attributes.remove(CheckedLanguagesKey());
    fFlags.Set(kFontHasLocales, kFontHasLocales);
  });
  return languages;
}

// A list that is complete still has no regional forms, such as "en-GB", and so denies nothing.
bool TBaseFont::SupportsLanguages(const PLArray* languages) const {
  const auto [known, checked] = CopyCheckedLanguages(fAttributes);
  if (ArrayContainsAllValues(known, languages)) return true;

  const auto isKnown = [&supported = known](PLTypeRef language) {
    return supported && supported->contains(language);
  };
  for (PLTypeRef language : *languages) {
    if (checked && checked->contains(language) && !isKnown(language)) return false;
  }
  const auto characters = CopyCharacterSet();
  PLMutableArray supported;
  for (PLTypeRef element : *languages) {
    const auto* language = PLCast<PLString>(element);
    if (isKnown(language)) continue;
    if (!characters || !TLocaleManager()->CharacterSetCoversLanguage(characters, language)) {
      KeepCheckedLanguages(fAttributes, fFlags, supported, language);
      return false;
    }
    supported.append(language);
  }
  KeepCheckedLanguages(fAttributes, fFlags, supported, nullptr);
  return true;
}

// --- Languages that the face was designed for

// All that it supports.
bool TBaseFont::HasDesignLanguages(const PLArray* languages) const { return SupportsLanguages(languages); }

TPLRef<PLArray> TBaseFont::CopyDesignLanguages() const {
  if (Flags(kFontHasDesignLanguages)) {
    return OrEmpty(AsArray(fAttributes.Copy(kQLFontDesignLanguagesAttribute)));
  }
  auto languages = CopyLocales();
  // Those that the user prefers come first.
  PLMutableArray preferred;
  const auto ofUser = CreateNormalizedLanguages(PLLocaleCopyPreferredLanguages());
  for (PLTypeRef language : *ofUser) {
    if (languages->contains(language)) preferred.append(language);
  }
  languages =
      CreateOrderedArray(&preferred, languages, [](PLTypeRef value) { return PLShare(PLObjectOf(value)); });
  fAttributes.Set(kQLFontDesignLanguagesAttribute, languages);
  fFlags.Set(kFontHasDesignLanguages, kFontHasDesignLanguages);
  return languages;
}

// --- Languages in cursive scripts

namespace {

// The 'OS/2' range bits of cursive scripts.
bool HasConnectedScript(const TBaseFont& font) {
  uint32_t ranges[4] = {};
  font.GetOS2UnicodeRanges(ranges);
  constexpr int kArabic = 13, kNKo = 14, kDevanagari = 15, kBengali = 16, kGurmukhi = 17, kPhagsPa = 53,
                kSyriac = 71, kMongolian = 81;
  for (int bit : {kArabic, kNKo, kDevanagari, kBengali, kGurmukhi, kPhagsPa, kSyriac, kMongolian}) {
    if (ranges[bit / 32] >> (bit % 32) & 1) return true;
  }
  return false;
}

}  // namespace

bool TBaseFont::SupportsConnectedLanguage() const {
  return fFlags.Once(kFontSupportsConnectedLanguage, [&] {
    if (IsInterfacePostScriptName(fPostScriptName) || IsTesseraPostScriptName(fPostScriptName)) return false;
    if (IsConnectedPostScriptName(fPostScriptName)) return true;
    return !IsKestrelFont() && (HasConnectedScript(*this) || HasCursiveAttachment());
  });
}
