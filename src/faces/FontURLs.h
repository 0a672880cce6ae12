// Font URLs: the file of a font, and in the fragment which face and instance in it.
//
//   file:///fonts/Text.ttf#postscript-name=Text-Bold
//
// Fonts made from data have URLs too, which lead back to them for as long as they live.
#pragma once

#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLURL.h"
#include "platform/tracery/DRFont.h"

// Null for a font in memory without a PostScript name.
TPLRef<PLURL> CreateFontURLFromFont(const DRFont* font, bool* isInMemory);
bool IsInMemoryFontURL(const PLURL* url);
TPLRef<PLString> CopyPostScriptNameFromFontURL(const PLURL* url);

// "path", "postscript-name" and, for free instances, "variation": axis name to value. Null without a path.
TPLRef<PLDictionary> CreateFontInfoDictionaryFromFontURL(const PLURL* url);

// With both the path and the name the URL is not read, unless the name is one of the substitution table.
TPLRef<DRFont> CreateFontWithFontURL(const PLURL* url, const PLString* path, const PLString* postScriptName);
