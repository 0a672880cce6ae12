// The library's own texts in the user's language.
#pragma once

#include "platform/plinth/PLString.h"

// Null when there is no translation: the caller then uses its English text.
TPLRef<PLString> QLCopyLocalizedString(const PLString* key, const PLString* table);

// Puts the number where the format has "%d", written as the user's language writes numbers.
TPLRef<PLString> CreateLocalizedStringWithFormat(const PLString* format, int64_t number);
