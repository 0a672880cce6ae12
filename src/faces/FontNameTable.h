// Looks names up in a font's 'name' table: by key, by name ID, and localized.
#pragma once

#include "faces/NameTranslations.h"
#include "platform/facereader/FRNameTable.h"
#include "platform/tracery/DRFont.h"

// The name ID: for kQLFontFamilyNameKey and the like, and for keys that are numbers themselves. Negative ones
// name OpenType features. Any other key has none.
constexpr int kNoNameCode = -1;
int FontNameCodeForKey(const PLString* key);

// Without a name table that of the graphics font is read; one of the two may be null.
//
// In English, or as first recorded. A graphics font always has a style name, though its file may have none.
TPLRef<PLString> CopyFontNameInternal(const DRFont* font, const FRNameTable* names, int code);
// In the first of the languages that has it; null languages are the user's. The library's own translations
// are tried for style names, and for others when a table of them is given. Without any the name is as above,
// in no known language.
LocalizedName CopyLocalizedFontNameInternal(const DRFont* font, const FRNameTable* names, int code,
                                            const PLArray* languages, const PLString* translations = nullptr);

// Puts the localized name under the name key in the place of its number under the other.
void ReplaceNameIDKeyWithLocalizedName(PLMutableDictionary& dictionary, const PLString* numberKey,
                                       const PLString* nameKey, const FRNameTable& names,
                                       const PLArray* languages, const PLString* translations);
