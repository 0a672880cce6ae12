/*
 * Shortens language identifiers to suit what they are wanted for, and orders lists of languages by
 * the short names. LanguageIdentifierByNormalizing looks in one cache per usage and on a miss runs
 * Normalize, which makes the identifier canonical and then branches to the rules for Chinese,
 * Cantonese, Wu, fonts or names. The list functions map their entries through it and let
 * CreateOrderedArray merge the results, with its first argument leading. The caches share one lock
 * and are emptied when the generation has moved on.
 */
#include "core/locale/Languages.h"

#include <unicode/uloc.h>

#include <mutex>

#include "core/Collections.h"
#include "core/Generations.h"
#include "core/locale/LanguageCaches.h"
#include "core/locale/TLocaleValue.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/plinth/PLText.h"

namespace {

using Usage = LanguageIdentifierNormalizationUsage;

// A null string equals no text, so components that an identifier may lack can be compared without
// a check.
bool Is(const PLString* string, std::u16string_view text) { return string && string->view() == text; }

TPLRef<const PLObject> Unchanged(PLTypeRef value) { return PLShare(PLObjectOf(value)); }

// A null and an empty array both give null. The string is shared, so it outlives a temporary array
// passed in.
TPLRef<PLString> FirstOf(const PLArray* strings) {
  return strings && strings->count() > 0 ? PLShare(strings->at<PLString>(0)) : nullptr;
}

// The Chinese that the user reads, for an identifier that leaves the region open; null when none is
// preferred.
TPLRef<PLArray> CopyRegionalChinese(const PLString* identifier) {
  static const PLArray* const ofChinese =
      PLArray::Make({PLSTR("zh-Hans"), PLSTR("zh-Hant"), PLSTR("zh-HK"), PLSTR("zh-MO")}).detach();
  static const PLArray* const ofTraditional =
      PLArray::Make({PLSTR("zh-Hant"), PLSTR("zh-HK"), PLSTR("zh-MO")}).detach();
  // Only the bare "zh" and "zh-Hant" are open enough to ask the user's preferences. For "zh-Hans"
  // or "zh-Hant-TW" the answer is null, and NormalizeChinese matches the identifier itself.
  const PLArray* regional = Is(identifier, u"zh")        ? ofChinese
                            : Is(identifier, u"zh-Hant") ? ofTraditional
                                                         : nullptr;
  if (!regional) return nullptr;
  auto chosen = PLBundleCopyLocalizationsForPreferences(regional, PLLocaleCopyPreferredLanguages());
  // An empty result becomes null, since that is what makes the caller fall back to the identifier.
  return chosen && chosen->count() > 0 ? chosen : nullptr;
}

// Picks the entry of a fixed list that best matches the identifier or, for fonts, the user's
// regional Chinese.
TPLRef<PLString> NormalizeChinese(const PLString* identifier, Usage usage) {
  // Without Hong Kong and Macau in this list, collections never get "zh-HK" or "zh-MO" from a
  // match.
  static const PLArray* const forCollections =
      PLArray::Make({PLSTR("zxx"), PLSTR("zh-Hans"), PLSTR("zh-Hant")}).detach();
  static const PLArray* const forOthers =
      PLArray::Make({PLSTR("zxx"), PLSTR("zh-Hans"), PLSTR("zh-Hant"), PLSTR("zh-HK"), PLSTR("zh-MO")})
          .detach();

  TPLRef<PLArray> candidates = usage == Usage::Fonts ? CopyRegionalChinese(identifier) : nullptr;
  if (!candidates) candidates = PLArray::Make({identifier});
  const auto localization = FirstOf(PLBundleCopyLocalizationsForPreferences(
      usage == Usage::Collections ? forCollections : forOthers, candidates));
  // "zxx" stands for no match here: the identifier then goes back as it came.
  if (!localization || Is(localization, u"zxx")) return PLShare(identifier);
  // A country in the identifier itself still counts when the match was only "zh-Hant": with HK it
  // becomes "zh-HK", with MO "zh-MO".
  if (usage == Usage::Fonts && Is(localization, u"zh-Hant")) {
    const auto country = PLLocaleCreateComponentsFromLocaleIdentifier(identifier).country;
    if (Is(country, u"HK")) return PLShare(PLSTR("zh-HK"));
    if (Is(country, u"MO")) return PLShare(PLSTR("zh-MO"));
  }
  return localization;
}

// The usages that keep Hong Kong and Macau as names of their own; for the others both fold into
// "zh-Hant".
bool TellsTraditionalChineseApart(Usage usage) {
  return usage == Usage::Fonts || usage == Usage::ChineseLangSys;
}

// The script outranks the country: "yue-CN" gives "zh-Hans", but "yue-Hant-CN" is traditional.
// Where regions are told apart, anything traditional outside Macau counts as Hong Kong, so a plain
// "yue" gives "zh-HK" for fonts and "zh-Hant" for names.
const PLString* ChineseForCantonese(const PLLocaleComponents& locale, Usage usage) {
  const bool isTraditional = Is(locale.script, u"Hant");
  if (Is(locale.script, u"Hans") || (!isTraditional && Is(locale.country, u"CN"))) return PLSTR("zh-Hans");
  if (!TellsTraditionalChineseApart(usage)) return PLSTR("zh-Hant");
  return Is(locale.country, u"MO") ? PLSTR("zh-MO") : PLSTR("zh-HK");
}

// The default is the reverse of Cantonese: without an explicit Hant the result is simplified,
// whatever the country. "wuu-Hant-TW" stays "zh-Hant" where "yue-Hant-TW" would give "zh-HK" for
// fonts.
const PLString* ChineseForWu(const PLLocaleComponents& locale, Usage usage) {
  if (!Is(locale.script, u"Hant")) return PLSTR("zh-Hans");
  if (TellsTraditionalChineseApart(usage)) {
    if (Is(locale.country, u"MO")) return PLSTR("zh-MO");
    if (Is(locale.country, u"HK")) return PLSTR("zh-HK");
  }
  return PLSTR("zh-Hant");
}

// Languages that hang from a slanted line unless the user would rather see them upright.
bool PrefersUprightArabic(const PLString* language) {
  // The language has to be the bare code. The outcome is cached with the normalized name, so the
  // preference isn't read again for an identifier that is still in the cache.
  return (Is(language, u"ks") && PLPreferencesGetBoolean(PLSTR("KestrelScriptPreference_ks_Arab"))) ||
         (Is(language, u"pa") && PLPreferencesGetBoolean(PLSTR("KestrelScriptPreference_pa_Arab"))) ||
         (Is(language, u"ur") && PLPreferencesGetBoolean(PLSTR("KestrelScriptPreference_ur_Arab")));
}

// Fonts follow the script more than the language.
TPLRef<PLString> NormalizeForFonts(const PLString* identifier, const PLString* language,
                                   TPLRef<PLString> script) {
  // Without a script the likely one decides: "fa" is maximized to "fa_Arab_IR" and so ends up as
  // "ar".
  if (!script)
    script = PLLocaleCreateComponentsFromLocaleIdentifier(MaximizedLocaleIdentifier(identifier)).script;
  if (Is(script, u"Arab")) return PLShare(PLSTR("ar"));
  if (Is(script, u"Aran")) return PLShare(PrefersUprightArabic(language) ? PLSTR("ar") : PLSTR("ur"));
  if (Is(script, u"Qaag")) return PLShare(PLSTR("my-Qaag"));
  // Only Burmese itself follows this preference; other languages in Mymr keep their own code
  // below.
  if (Is(script, u"Mymr") && Is(language, u"my") &&
      PLPreferencesGetBoolean(PLSTR("KestrelScriptPreference_my_Qaag"))) {
    return PLShare(PLSTR("my-Qaag"));
  }
  return PLShare(language);
}

// With a script, language and script are kept and the region goes: "sr-Latn-RS" gives "sr-Latn".
// The joined parts form a locale identifier, hence the second step that makes it canonical.
TPLRef<PLString> NormalizeForNames(const PLString* identifier, const PLString* language,
                                   const PLString* script) {
  if (script) {
    const auto locale =
        PLLocaleCreateLocaleIdentifierFromComponents({PLShare(language), PLShare(script), {}, {}});
    return PLLocaleCreateCanonicalLanguageIdentifierFromString(locale);
  }
  // A region survives only where the system has a language of exactly that name: "pt-BR" stays if
  // it is listed and is "pt" otherwise.
  return PLShare(PLLocaleCopySystemLanguages()->contains(identifier) ? identifier : language);
}

TPLRef<PLString> Normalize(const PLString* given, Usage usage) {
  // "ZH-TW", "cmn_TW" and "zh-TW" are the same.
  const auto canonical = PLLocaleCreateCanonicalLanguageIdentifierFromString(given);
  // This pointer borrows from canonical or from the argument, so canonical must stay in scope
  // until the end.
  const PLString* const identifier = canonical ? canonical.get() : given;
  // Chinese leaves before the split into components, because its matching needs the whole
  // identifier.
  if (identifier->view().starts_with(u"zh")) return NormalizeChinese(identifier, usage);

  PLLocaleComponents locale = PLLocaleCreateComponentsFromLocaleIdentifier(identifier);
  if (!locale.language) return PLShare(identifier);
  if (Is(locale.language, u"yue")) return PLShare(ChineseForCantonese(locale, usage));
  if (Is(locale.language, u"wuu")) return PLShare(ChineseForWu(locale, usage));
  if (Is(locale.language, u"und")) {
    // An undetermined language is inferred from the other subtags: "und-Thai" is treated as "th",
    // and "und-Hant" goes the Chinese way as "zh-Hant".
    const auto likely = PLLocaleCreateComponentsFromLocaleIdentifier(MaximizedLocaleIdentifier(identifier));
    if (likely.language) locale.language = likely.language;
    if (Is(locale.language, u"zh")) {
      const auto chinese = PLLocaleCreateLocaleIdentifierFromComponents(locale);
      return NormalizeChinese(PLLocaleCreateCanonicalLanguageIdentifierFromString(chinese), usage);
    }
    if (locale.script) locale.script = likely.script;
  }
  return usage == Usage::Fonts ? NormalizeForFonts(identifier, locale.language, locale.script)
                               : NormalizeForNames(identifier, locale.language, locale.script);
}

// Answers of one usage, good until the fonts or the locale change.
struct NormalizedIdentifiers {
  // Keyed by the text as it was given, so "zh-TW" and "ZH-TW" take an entry each.
  PLMutableDictionary byIdentifier;
  uint32_t generation = 0;
};

}  // namespace

// The lock is held while Normalize runs, and std::mutex is not recursive: nothing that Normalize
// calls may come back here.
TPLRef<PLString> LanguageIdentifierByNormalizing(const PLString* identifier, Usage usage) {
  if (!identifier) return nullptr;
  static std::mutex lock;
  static NormalizedIdentifiers* const caches = [] {
    GetLocaleChangedCount();  // the generation follows the locale from the first such call on
    return new NormalizedIdentifiers[4];
  }();

  std::lock_guard guard(lock);
  // The four usages have the values 0 to 3. A fifth would wrap round to the Fonts cache and mix
  // its answers with those, so the array and the mask have to grow with the enum.
  NormalizedIdentifiers& cache = caches[uint32_t(usage) & 3];
  if (const uint32_t generation = TGenerationSeed::Current(); cache.generation != generation) {
    cache.byIdentifier.removeAll();
    cache.generation = generation;
  }
  if (const auto* known = cache.byIdentifier.value<PLString>(identifier)) return PLShare(known);
  // A copy of the text, since the caller's string may change or borrow its units.
  const auto key = PLString::Make(identifier->view());
  auto normalized = Normalize(key, usage);
  // A full cache is emptied as a whole, before the new entry goes in so that this one survives.
  // The local reference keeps the result alive either way.
  if (cache.byIdentifier.count() >= kMostCachedLanguages) cache.byIdentifier.removeAll();
  cache.byIdentifier.set(key, normalized);
  return normalized;
}

TPLRef<PLString> MaximizedLocaleIdentifier(const PLString* identifier) {
  if (!identifier) return nullptr;
  char maximized[ULOC_FULLNAME_CAPACITY];
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length =
      uloc_addLikelySubtags(PLStringASCIIPrefix(identifier).c_str(), maximized, sizeof maximized, &status);
  // When ICU fails, the identifier is returned as it was, so callers can still take components
  // from it. The length is passed on explicitly below, so a missing terminator does no harm.
  if (U_FAILURE(status)) return PLShare(identifier);
  return PLString::MakeASCII({maximized, size_t(length)});
}

// The shorter must be a prefix that ends at a subtag: for "en" and "eng" the unit at index 2 is
// 'g', not '-'. Underscores don't count, so both should be canonical. Two nulls match, a null and
// a string don't.
bool CanonicalLocaleIdentifiersMatch(const PLString* a, const PLString* b) {
  if (a == b) return true;
  if (!a || !b) return false;
  const PLString* shorter = a->length() < b->length() ? a : b;
  const PLString* longer = shorter == a ? b : a;
  return longer->view().starts_with(shorter->view()) &&
         (longer->length() == shorter->length() || (*longer)[shorter->length()] == u'-');
}

TPLRef<PLString> CopyPreferredLanguage() {
  static auto& preferred = *new TLocaleValue<TPLRef<PLString>>;
  return preferred.Get([](TPLRef<PLString>& language) {
    // With no preferred language in the list, the value held so far is left as it is.
    if (auto first = FirstOf(PLLocaleCopyPreferredLanguages())) language = std::move(first);
  });
}

TPLRef<PLString> CreateNormalizedPreferredLanguage(Usage usage) {
  return LanguageIdentifierByNormalizing(CopyPreferredLanguage(), usage);
}

TPLRef<PLString> CopyPreferredLanguageCode() {
  auto preferred = CopyPreferredLanguage();
  if (!preferred) return nullptr;
  auto code = PLLocaleCreateComponentsFromLocaleIdentifier(preferred).language;
  // An identifier without a language component is returned whole instead of null.
  return code ? code : preferred;
}

TPLRef<PLString> LanguageNormalizedForPresetFallbacks(const PLString* identifier) {
  return identifier ? LanguageIdentifierByNormalizing(identifier, Usage::Fonts)
                    : CreateNormalizedPreferredLanguage(Usage::Fonts);
}

TPLRef<PLArray> CopyPreferredAndSystemLanguages() {
  return CreateOrderedArray(PLLocaleCopyPreferredLanguages(), PLLocaleCopySystemLanguages(), Unchanged);
}

TPLRef<PLArray> CreateNormalizedLanguages(const PLArray* languages) {
  return CreateCopyOfArrayByApplyingFunction(languages, [](PLTypeRef language) {
    return LanguageIdentifierByNormalizing(PLCast<PLString>(language), Usage::LocalizedNames);
  });
}

TPLRef<PLArray> CreateCanonicalLanguages(const PLArray* languages) {
  return CreateCopyOfArrayByApplyingFunction(languages, [](PLTypeRef language) {
    const auto* identifier = PLCast<PLString>(language);
    return identifier ? PLLocaleCreateCanonicalLanguageIdentifierFromString(identifier) : nullptr;
  });
}

TPLRef<PLArray> CreateArrayOfNormalizedLanguagesWithOrder(const PLArray* languages, const PLArray* ordering,
                                                          Usage usage) {
  // Any usage but Fonts is treated as LocalizedNames, so Collections and ChineseLangSys make no
  // difference here.
  const Usage normalization = usage == Usage::Fonts ? Usage::Fonts : Usage::LocalizedNames;
  return CreateOrderedArray(ordering, languages, [&](PLTypeRef language) {
    return LanguageIdentifierByNormalizing(PLCast<PLString>(language), normalization);
  });
}

// The entries must be spelled as normalizing for fonts spells them, since CreateWantedLanguages
// looks up its results here. Their order is the order of the languages that nobody asked for.
const PLArray* GetOrderedLanguages() {
  static const PLArray* const languages =
      PLArray::Make({PLSTR("zh-Hans"), PLSTR("zh-Hant"), PLSTR("zh-HK"), PLSTR("zh-MO"), PLSTR("ja"),
                     PLSTR("ko"), PLSTR("ar"), PLSTR("ur"), PLSTR("my"), PLSTR("my-Qaag")})
          .detach();
  return languages;
}

// The given languages serve as the ordering and so come before the preferred ones. With "ar-EG"
// and "fr" given and "ja" preferred, the merged list is "ar", "fr", "ja", of which "ar" and "ja"
// remain.
TPLRef<PLArray> CreateWantedLanguages(const PLArray* languages) {
  const auto all =
      CreateArrayOfNormalizedLanguagesWithOrder(PLLocaleCopyPreferredLanguages(), languages, Usage::Fonts);
  auto wanted = PLMake<PLMutableArray>();
  for (PLTypeRef language : *all) {
    if (GetOrderedLanguages()->contains(language)) wanted->append(language);
  }
  return wanted;
}

TPLRef<PLArray> CreateOrderedLanguages(const PLArray* languages) {
  return CreateOrderedArray(CreateWantedLanguages(languages), GetOrderedLanguages(), Unchanged);
}

QLCompositionLanguage CompositionLanguageWithPreferences(const PLArray* languages) {
  const auto isComposed = [](PLTypeRef language) {
    const auto* identifier = PLCast<PLString>(language);
    const std::u16string_view text = identifier ? identifier->view() : std::u16string_view();
    return text.starts_with(u"zh") || text.starts_with(u"ja") || text.starts_with(u"yue") ||
           text.starts_with(u"wuu");
  };
  bool anyComposed = false;
  for (PLIndex i = 0; languages && i < languages->count() && !anyComposed; ++i)
    anyComposed = isComposed(languages->at(i));
  // A null or empty array ends here too, so the matching below has at least one language to work
  // with.
  if (!anyComposed) return QLCompositionLanguage::Off;

  // Cantonese and Wu are matched under their own names and not normalized first. "zxx" fits none
  // of the cases below and so gives Off.
  static const PLArray* const localizations =
      PLArray::Make({PLSTR("zxx"), PLSTR("ja"), PLSTR("zh-Hans"), PLSTR("zh-Hant"), PLSTR("yue-Hant"),
                     PLSTR("yue-Hans"), PLSTR("wuu-Hans"), PLSTR("wuu-Hant")})
          .detach();
  const auto best = FirstOf(PLBundleCopyLocalizationsForPreferences(localizations, languages));
  if (Is(best, u"ja")) return QLCompositionLanguage::Japanese;
  if (Is(best, u"zh-Hans") || Is(best, u"yue-Hans") || Is(best, u"wuu-Hans"))
    return QLCompositionLanguage::SimplifiedChinese;
  if (Is(best, u"zh-Hant") || Is(best, u"yue-Hant") || Is(best, u"wuu-Hant"))
    return QLCompositionLanguage::TraditionalChinese;
  return QLCompositionLanguage::Off;
}

// The caller owns the returned reference and has to release it.
PLStringRef QLCopyLanguageIdentifierNormalizedForLocalizedNames(PLStringRef language) {
  return LanguageIdentifierByNormalizing(language, Usage::LocalizedNames).detach();
}
