// Translations of common style and family names, for languages that a font's 'name' table lacks.
#pragma once

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLString.h"

struct LocalizedName {
  TPLRef<PLString> text;
  TPLRef<PLString> language;  // null when it is not known
};

// From a table of the library's resources, for the languages or, without any, the user's. A number in the
// name stays, so that one entry serves "Alternate 1" and "Alternate 12". Null text when there is none.
LocalizedName CopyDefaultLocalizedName(const PLString* name, const PLString* table, const PLArray* languages);

// A family, style or full name, by its number in the 'name' table. The name itself, in no known language,
// when it is not translated.
LocalizedName CopyLocalizedFontNameFromResources(const PLString* name, int code, const PLArray* languages);

// Whether the first of two languages suits the wanted ones better than the second.
bool IsNearerLanguage(const PLString* language, const PLString* other, const PLArray& wanted);
