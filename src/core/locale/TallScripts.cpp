/*
 * Rates languages by how much height their writing needs, from group 0 to 4. A language is first
 * completed with its likely script, which then gives the group; the results are kept in a map
 * behind a lock. Lists of languages are reduced to their tallest, and the result for the user's
 * list is kept until the locale changes.
 */
#include "core/locale/TallScripts.h"

#include <quillet/QLLanguage.h>

#include <functional>
#include <map>
#include <mutex>
#include <string>

#include "core/locale/LanguageCaches.h"
#include "core/locale/Languages.h"
#include "core/locale/TLocaleValue.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPreferences.h"

namespace {

constexpr struct {
  std::u16string_view script;
  uint32_t group;
} kTallScripts[] = {
    {u"Arab", 2}, {u"Aran", 4}, {u"Armn", 1}, {u"Beng", 3}, {u"Deva", 3}, {u"Gujr", 3},
    {u"Guru", 3}, {u"Khmr", 4}, {u"Knda", 4}, {u"Laoo", 3}, {u"Mlym", 2}, {u"Mymr", 4},
    {u"Orya", 2}, {u"Sinh", 1}, {u"Taml", 2}, {u"Telu", 4}, {u"Thai", 3}, {u"Tibt", 4},
};

struct TallLanguage {
  TPLRef<PLString> code;
  uint32_t group;
};

TallLanguage MeasureLanguage(const PLString* language) {
  // A plain "th" names no script. Maximized it has Thai, which is group 3.
  const auto locale = PLLocaleCreateComponentsFromLocaleIdentifier(MaximizedLocaleIdentifier(language));
  // Marks above marks make these two tall in an ordinary script.
  const std::u16string_view code = locale.language ? locale.language->view() : std::u16string_view();
  // Has to come before the scripts: Latin is not in the table and would give 0.
  if (code == u"vi" || code == u"lut") return {locale.language, 2};
  for (const auto& tall : kTallScripts) {
    if (locale.script && locale.script->view() == tall.script) return {locale.language, tall.group};
  }
  return {locale.language, 0};
}

TallLanguage TallLanguageOf(const PLString* language) {
  static std::mutex lock;
  static auto& measured = *new std::map<std::u16string, TallLanguage, std::less<>>;
  {
    std::lock_guard guard(lock);
    // Returned by value, since another thread may clear the map as soon as the lock is released.
    if (const auto known = measured.find(language->view()); known != measured.end()) return known->second;
  }
  // Measured without the lock, so that others need not wait. If two threads measure the same
  // language, emplace keeps the entry that came first.
  TallLanguage tall = MeasureLanguage(language);
  std::lock_guard guard(lock);
  // A full map is emptied as a whole; what is still needed gets measured again.
  if (std::ssize(measured) >= kMostCachedLanguages) measured.clear();
  return measured.emplace(language->view(), std::move(tall)).first->second;
}

}  // namespace

uint32_t GetExuberatedGroupForLanguage(const PLString* language, TPLRef<PLString>* languageCode) {
  // Without a language the caller's code is left as it was.
  if (!language) return 0;
  TallLanguage tall = TallLanguageOf(language);
  if (languageCode) *languageCode = std::move(tall.code);
  return tall.group;
}

ExuberatedLanguage _LargestExuberatedGroupForLanguages(const PLArray* languages, bool isUrduApart) {
  ExuberatedLanguage tallest;
  ExuberatedLanguage urdu;
  bool hasArabic = false;
  for (PLIndex i = 0; languages && i < languages->count(); ++i) {
    const auto* language = languages->at<PLString>(i);
    if (!language) continue;
    const auto [code, group] = TallLanguageOf(language);
    const bool isUrdu = code && code->view() == u"ur";
    // Noted before the groups are compared, so Arabic counts even when something taller stands
    // before it.
    hasArabic |= code && code->view() == u"ar";
    // The strict order keeps the earlier of equals and leaves the language null when all groups
    // are 0.
    if (group <= tallest.group) continue;
    if (isUrdu) tallest.prefersUrdu = !hasArabic;
    if (!isUrdu || !isUrduApart) {
      tallest.group = group;
      tallest.language = PLShare(language);
    } else if (!hasArabic) {
      // Urdu is set aside here so that it does not keep later languages out.
      urdu.group = group;
      urdu.language = PLShare(language);
    }
  }
  // Urdu must be taller than all the rest. If it has 4, it wins over Hindi with 3 but loses to
  // Khmer with 4, even when Khmer comes later.
  if (urdu.group > tallest.group) {
    tallest.group = urdu.group;
    tallest.language = urdu.language;
  }
  return tallest;
}

ExuberatedLanguage _ExuberatedGroupForPreferredLanguages() {
  static auto& preferred = *new TLocaleValue<ExuberatedLanguage>;
  return preferred.Get([](ExuberatedLanguage& tallest) {
    tallest = _LargestExuberatedGroupForLanguages(PLLocaleCopyPreferredLanguages(), true);
  });
}

uint32_t ExuberatedGroupForTallPseudolanguageIfEnabled() {
  // The setting is read once; a change shows only in a new process.
  static const uint32_t group = [] {
    const auto language = PLPreferencesCopyValue(PLSTR("KXTallLocalizedStrings"));
    return GetExuberatedGroupForLanguage(PLCast<PLString>(language));
  }();
  return group;
}

bool CurrentLocaleIsExuberated() {
  return ExuberatedGroupForTallPseudolanguageIfEnabled() != 0 ||
         _ExuberatedGroupForPreferredLanguages().group != 0;
}

bool QLIsExuberatedLanguage(PLStringRef language) {
  return language && language->length() > 0 && GetExuberatedGroupForLanguage(language) != 0;
}
