// Languages and locales of the user, and what ICU knows of their identifiers.
#pragma once

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLString.h"

// The user's languages, best first: as set below, else from LANGUAGE and the locale for messages. May be
// empty.
TPLRef<PLArray> PLLocaleCopyPreferredLanguages();
// Null goes back to the environment. Posts the notification that the current locale changed.
void PLLocaleSetPreferredLanguages(const PLArray* languages);
extern const PLStringRef kPLLocaleCurrentLocaleDidChangeNotification;
void PLLocaleReadEnvironment();     // once more, unless languages were set
uint32_t PLLocaleGetChangeCount();  // grows with each such change

TPLRef<PLArray> PLLocaleCopySystemLanguages();       // those the system itself is translated to
TPLRef<PLArray> PLLocaleCopyAvailableIdentifiers();  // all locales that have data
TPLRef<PLString> PLLocaleCopyCurrentCountryCode();   // null when unknown

// Any spelling to the canonical tag: "zh_hant" gives "zh-Hant", "eng" gives "en", "iw" gives "he".
TPLRef<PLString> PLLocaleCreateCanonicalLanguageIdentifierFromString(const PLString* identifier);

struct PLLocaleComponents {  // null for what the identifier lacks
  TPLRef<PLString> language, script, country, variant;
};
PLLocaleComponents PLLocaleCreateComponentsFromLocaleIdentifier(const PLString* identifier);
TPLRef<PLString> PLLocaleCreateLocaleIdentifierFromComponents(const PLLocaleComponents& components);

// The old numeric code of a locale, or -1.
int PLLocaleGetLanguageRegionEncodingForLocaleIdentifier(const PLString* identifier);
// "arab" for Arabic; null when the locale is not known.
TPLRef<PLString> PLLocaleCopyNumberingSystemForLocaleIdentifier(const PLString* identifier);

// Those of the available localizations that suit the preferences, best first; empty when none does.
TPLRef<PLArray> PLBundleCopyLocalizationsForPreferences(const PLArray* available, const PLArray* preferences);
