/*
 * Keeps the user's preferred languages and answers questions about locale identifiers, mostly by
 * handing short ASCII names to ICU. The languages are a cached list, read from the environment on
 * first use or set by the program; a lock guards it, and a counter beside it tells callers that an
 * answer they keep may be stale. Identifiers pass through NameOf first, and from there on an empty
 * std::string stands for "no usable name" until StringOrNull makes it null for the caller.
 * Localizations are picked by ICU's matcher, one preference after the other.
 */
#include "platform/plinth/PLLocale.h"

#include <unicode/localematcher.h>
#include <unicode/ulocdata.h>
#include <unicode/unumsys.h>

#include <algorithm>
#include <cstdlib>
#include <mutex>

#include "platform/plinth/PLNotificationCenter.h"
#include "platform/plinth/PLUnicode.h"

PL_STRING_CONSTANT(kPLLocaleCurrentLocaleDidChangeNotification,
                   "kPLLocaleCurrentLocaleDidChangeNotification");

namespace {

// Languages that desktop systems are commonly translated to, with the regional forms that are
// translations of their own.
constexpr const char* kSystemLanguages[] = {
    "en", "en-AU", "en-GB", "fr", "fr-CA", "de", "es", "es-419",  "it",      "nl", "pt-BR", "pt-PT",
    "ja", "ko",    "zh-HK", "ru", "uk",    "pl", "cs", "zh-Hans", "zh-Hant", "sk", "sl",    "hu",
    "ro", "bg",    "hr",    "sr", "el",    "tr", "ar", "he",      "fa",      "hi", "bn",    "ta",
    "te", "th",    "vi",    "id", "ms",    "sv", "da", "nb",      "fi",      "et", "lv",    "lt",
    "ca", "eu",    "gl",    "is", "ga",    "cy", "kk", "ka",      "km",      "my",
};

// Guards what Languages() returns. It is not recursive, so nothing that may ask for the languages
// again can run while it is held.
constinit std::mutex gLock;
// Raised under the lock but read without it, so that a caller can compare counts cheaply.
constinit std::atomic<uint32_t> gChangeCount{0};

struct UserLanguages {
  TPLRef<PLArray> list;  // null until they are asked for
  bool areSet = false;   // by the program, not read from the environment
};
// Never deleted, so the list stays usable while other statics are destroyed at exit.
UserLanguages& Languages() {
  static auto& languages = *new UserLanguages;
  return languages;
}

// ICU's functions take short ASCII names; anything else names no locale.
std::string NameOf(const PLString* identifier) {
  // The capacity includes the terminating zero, so a name of exactly that length is refused too.
  if (!identifier || identifier->length() >= ULOC_FULLNAME_CAPACITY) return {};
  const std::u16string_view units = identifier->view();
  // A zero inside the text would end the name early once ICU gets it as a C string, and units from
  // 0x80 on would not survive the narrowing to char.
  if (std::any_of(units.begin(), units.end(), [](char16_t c) { return c >= 0x80 || c == 0; })) return {};
  return std::string(units.begin(), units.end());
}

// Gives an empty string for a name without a usable tag. "und" is kept when the caller wrote just
// that, since there it is the answer and not a sign of failure.
std::string CanonicalTag(const std::string& name) {
  if (name.empty()) return {};
  UErrorCode status = U_ZERO_ERROR;
  const auto tag = icu::Locale::createCanonical(name.c_str()).toLanguageTag<std::string>(status);
  // Whatever ICU cannot read becomes "und".
  return U_FAILURE(status) || (tag == "und" && name != "und") ? std::string() : tag;
}

// The tag for a name as the C library writes it: "sr_RS.UTF-8@latin" gives "sr-Latn-RS".
std::string TagOfSystemLocale(std::string_view locale) {
  // Drops encoding and modifier: "sr_RS.UTF-8@latin" leaves "sr_RS". The modifier is then looked
  // up in the whole text, because it comes after the encoding.
  const std::string_view name = locale.substr(0, locale.find_first_of(".@"));
  if (name.empty() || name == "C" || name == "POSIX") return {};
  const size_t at = locale.find('@');
  const std::string_view modifier = at == std::string_view::npos ? "" : locale.substr(at + 1);
  const char* const script = modifier == "latin"        ? "_Latn"
                             : modifier == "cyrillic"   ? "_Cyrl"
                             : modifier == "devanagari" ? "_Deva"
                                                        : "";
  std::string identifier(name);
  // The script belongs between language and country, so "sr_RS" becomes "sr_Latn_RS". Without a
  // "_" the search gives npos, and the minimum turns that into the end: "sr" becomes "sr_Latn".
  identifier.insert(std::min(name.find('_'), name.size()), script);
  return identifier.size() < ULOC_FULLNAME_CAPACITY ? CanonicalTag(identifier) : std::string();
}

std::string_view Environment(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

// The locale for messages, by the rules of the C library.
std::string_view LocaleOfEnvironment() {
  // LC_ALL wins over LC_MESSAGES, and both win over LANG. A variable that is set but empty counts
  // as not set.
  for (const char* name : {"LC_ALL", "LC_MESSAGES"}) {
    if (const std::string_view locale = Environment(name); !locale.empty()) return locale;
  }
  return Environment("LANG");
}

// LANGUAGE is a list parted by colons, best first; the locale for messages comes last as the
// fallback. A language named twice keeps its first place, and entries without a tag, such as "C"
// or an empty one, are skipped.
TPLRef<PLArray> LanguagesOfEnvironment() {
  PLMutableArray languages;
  const auto add = [&](std::string_view locale) {
    const std::string tag = TagOfSystemLocale(locale);
    if (tag.empty()) return;
    const auto language = PLString::MakeASCII(tag);
    if (!languages.contains(language)) languages.append(language);
  };
  for (std::string_view list = Environment("LANGUAGE"); !list.empty();) {
    const size_t end = std::min(list.find(':'), list.size());
    add(list.substr(0, end));
    // Behind the last entry there is no colon to skip, and removing more than the size is
    // undefined. "de:fr" loses 3 characters, then "fr" loses min(3, 2) = 2, which ends the loop.
    list.remove_prefix(std::min(end + 1, list.size()));
  }
  add(LocaleOfEnvironment());
  return PLArrayImmutableCopy(&languages);
}

// One of ICU's functions that read a part of a locale's name.
using PartReader = int32_t (*)(const char* name, char* part, int32_t capacity, UErrorCode* status);

std::string PartOf(const std::string& name, PartReader reader) {
  char part[ULOC_FULLNAME_CAPACITY];
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length = reader(name.c_str(), part, sizeof part, &status);
  // A part that fills the buffer exactly has no terminating zero, and ICU reports that as a mere
  // warning; the comparison of the length rules it out.
  return U_SUCCESS(status) && length < int32_t(sizeof part) ? std::string(part, size_t(length))
                                                            : std::string();
}

// Gives an empty string when what ICU takes for the language holds anything but ASCII letters.
std::string LanguageOf(const std::string& name) {
  const std::string language = PartOf(name, uloc_getLanguage);
  if (language.empty() && name.starts_with("und")) return "und";  // ICU's own name for it is ""
  return std::all_of(language.begin(), language.end(), [](char c) { return PLIsASCIILetter(c); }) ? language
                                                                                                  : "";
}

TPLRef<PLString> StringOrNull(const std::string& text) {
  return text.empty() ? nullptr : PLString::MakeASCII(text);
}

// Locales without data of their own answer from the root, which is no answer.
bool HasData(const std::string& name) {
  UErrorCode status = U_ZERO_ERROR;
  ULocaleData* data = ulocdata_open(name.c_str(), &status);
  ulocdata_close(data);
  // The default warning is a success code, so it has to be refused by name. An answer from a
  // parent locale still counts as data.
  return U_SUCCESS(status) && status != U_USING_DEFAULT_WARNING;
}

}  // namespace

// Fills the cache when it is empty. The caller gets a reference taken under the lock, so a later
// change replaces the cached list without touching the one already handed out.
TPLRef<PLArray> PLLocaleCopyPreferredLanguages() {
  std::lock_guard lock(gLock);
  TPLRef<PLArray>& languages = Languages().list;
  if (!languages) languages = LanguagesOfEnvironment();
  return languages;
}

void PLLocaleSetPreferredLanguages(const PLArray* languages) {
  {
    std::lock_guard lock(gLock);
    // For null areSet becomes false, which lets PLLocaleReadEnvironment clear the list again.
    Languages() = {PLArrayImmutableCopy(languages), languages != nullptr};
    gChangeCount.fetch_add(1, std::memory_order_release);
  }
  // Posted after the lock is released: an observer will likely ask for the languages at once, and
  // that would deadlock on gLock.
  PLNotificationCenterPost(kPLLocaleCurrentLocaleDidChangeNotification, nullptr, nullptr);
}

// Only forgets the cached list; the variables are read when the languages are next asked for. The
// count grows even if the program's own list stays, and no notification is posted.
void PLLocaleReadEnvironment() {
  std::lock_guard lock(gLock);
  if (!Languages().areSet) Languages().list = nullptr;
  gChangeCount.fetch_add(1, std::memory_order_release);
}

uint32_t PLLocaleGetChangeCount() { return gChangeCount.load(std::memory_order_acquire); }

// The array is built once, on the first call, and detach() gives up its reference, so it is never
// freed.
TPLRef<PLArray> PLLocaleCopySystemLanguages() {
  static const PLArray* const languages = [] {
    PLMutableArray array;
    for (const char* language : kSystemLanguages) array.append(PLString::MakeASCII(language));
    return PLArrayImmutableCopy(&array).detach();
  }();
  return PLShare(languages);
}

TPLRef<PLArray> PLLocaleCopyAvailableIdentifiers() {
  PLMutableArray identifiers;
  for (int32_t i = 0, n = uloc_countAvailable(); i < n; ++i) {
    identifiers.append(PLString::MakeASCII(uloc_getAvailable(i)));
  }
  return PLArrayImmutableCopy(&identifiers);
}

TPLRef<PLString> PLLocaleCopyCurrentCountryCode() {
  const TPLRef<PLArray> languages = PLLocaleCopyPreferredLanguages();
  std::string country;
  // The first preferred language decides if it names a country. With LANGUAGE=de and
  // LANG=de_CH.UTF-8 the first is "de", which has none, so the locale for messages supplies "CH".
  if (languages->count() > 0) country = PartOf(NameOf(languages->at<PLString>(0)), uloc_getCountry);
  if (country.empty()) country = PartOf(TagOfSystemLocale(LocaleOfEnvironment()), uloc_getCountry);
  return StringOrNull(country);
}

TPLRef<PLString> PLLocaleCreateCanonicalLanguageIdentifierFromString(const PLString* identifier) {
  return StringOrNull(CanonicalTag(NameOf(identifier)));
}

PLLocaleComponents PLLocaleCreateComponentsFromLocaleIdentifier(const PLString* identifier) {
  const std::string name = NameOf(identifier);
  if (name.empty()) return {};
  return {StringOrNull(LanguageOf(name)), StringOrNull(PartOf(name, uloc_getScript)),
          StringOrNull(PartOf(name, uloc_getCountry)), StringOrNull(PartOf(name, uloc_getVariant))};
}

// Joins the parts as they are, without checking them against ICU.
TPLRef<PLString> PLLocaleCreateLocaleIdentifierFromComponents(const PLLocaleComponents& components) {
  PLMutableString identifier;
  if (components.language) identifier.append(components.language->view());
  for (const TPLRef<PLString>& part : {components.script, components.country}) {
    if (!part) continue;
    identifier.append(u"_");
    identifier.append(part->view());
  }
  if (components.variant) {
    // The doubled sign keeps the variant from being read as a country: language "de" with variant
    // "1901" gives "de__1901".
    identifier.append(components.country ? u"_" : u"__");  // an empty country keeps its place
    identifier.append(components.variant->view());
  }
  return PLStringImmutableCopy(&identifier);
}

int PLLocaleGetLanguageRegionEncodingForLocaleIdentifier(const PLString* identifier) {
  // Only the codes that tell more than the language's own name does.
  constexpr struct {
    std::string_view language, script, country;
    int code;
  } kCodes[] = {{"hr", "", "", 18},  {"nl", "", "BE", 34},    {"hy", "", "", 51},
                {"iu", "", "", 143}, {"ga", "Latg", "", 146}, {"grc", "", "", 148}};
  const std::string name = NameOf(identifier);
  const std::string language = LanguageOf(name);
  // An empty script or country in a row matches anything. So "hr_BA" gives 18 by its language
  // alone, while "nl" needs the country: "nl_BE" gives 34 and plain "nl" gives -1.
  for (const auto& row : kCodes) {
    if (row.language == language && (row.script.empty() || row.script == PartOf(name, uloc_getScript)) &&
        (row.country.empty() || row.country == PartOf(name, uloc_getCountry))) {
      return row.code;
    }
  }
  return -1;
}

TPLRef<PLString> PLLocaleCopyNumberingSystemForLocaleIdentifier(const PLString* identifier) {
  std::string name = NameOf(identifier);
  if (!HasData(name)) name = LanguageOf(name);  // "my-Qaag" counts like "my"
  // "und" is turned away because its data would be the root's, which says nothing about a
  // particular language.
  if (name.empty() || name == "und" || !HasData(name)) return nullptr;
  UErrorCode status = U_ZERO_ERROR;
  UNumberingSystem* system = unumsys_open(name.c_str(), &status);
  // The name is copied into a string because ICU's pointer must not be used once the system is
  // closed.
  const std::string found = U_SUCCESS(status) ? unumsys_getName(system) : "";
  unumsys_close(system);
  return StringOrNull(found);
}

TPLRef<PLArray> PLBundleCopyLocalizationsForPreferences(const PLArray* available,
                                                        const PLArray* preferences) {
  PLMutableArray chosen;
  if (!available || !preferences) return PLArrayImmutableCopy(&chosen);
  icu::LocaleMatcher::Builder builder;
  // Runs parallel to the builder's list: the matcher answers with an index into the locales added,
  // and this turns it back into the caller's own spelling. An entry skipped for one must be
  // skipped for the other, or the indexes shift. The pointers are borrowed from `available`.
  std::vector<const PLString*> offered;
  for (PLTypeRef localization : *available) {
    const std::string name = NameOf(PLCast<PLString>(localization));
    if (name.empty()) continue;
    offered.push_back(PLCast<PLString>(localization));
    builder.addSupportedLocale(icu::Locale::createCanonical(name.c_str()));
  }
  UErrorCode status = U_ZERO_ERROR;
  // Without this setting a preference that matches nothing would get a default locale; now its
  // index is negative and it adds nothing.
  const icu::LocaleMatcher matcher = builder.setNoDefaultLocale().build(status);
  for (PLTypeRef preference : *preferences) {
    const std::string name = NameOf(PLCast<PLString>(preference));
    if (name.empty()) continue;
    const icu::Locale wanted = icu::Locale::createCanonical(name.c_str());
    const int32_t index = matcher.getBestMatchResult(wanted, status).getSupportedIndex();
    // Also catches a failed build, as ICU's functions do nothing when the status they get is
    // already an error. What was chosen so far is still returned.
    if (U_FAILURE(status)) break;
    // Several preferences may lead to one localization, for instance "de-AT" and "de-CH" to "de";
    // it is listed once, at its best place.
    if (index >= 0 && !chosen.contains(offered[size_t(index)])) chosen.append(offered[size_t(index)]);
  }
  return PLArrayImmutableCopy(&chosen);
}
