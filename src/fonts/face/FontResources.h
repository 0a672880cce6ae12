// VXT tables that come with the library, for fonts that do better with them than with their own.
//
// By PostScript name, then by the font's version, a dictionary with any of
//   "morx", "kerx", "ltag"  the tables;
//   "converted"             true when they were made from the font's OpenType tables;
//   "ignoreGDEF"            true when the font's 'GDEF' table is to count as missing;
//   "aka"                   another version, whose entry holds.
#pragma once

#include "platform/plinth/PLDictionary.h"

const PLDictionary* GetFontResources();                // null: none are shipped
void SetFontResources(const PLDictionary* resources);  // before any font is used; for packagers and tests
