// What the recipes of the interface's fonts need of spliced fonts and their components.
#pragma once

#include "discovery/TDescriptor.h"
#include "uifonts/spliced/SpliceKeys.h"

// The descriptor of the font that a splice dictionary describes; null when it has no component that can be
// found. It is a font of the interface, unless it is to serve documents too.
TPLRef<QLFontDescriptor> CreateSplicedFontFromStash(const PLDictionary* splice,
                                                    bool suppressesUIOption = false);

// Null when no font has that PostScript name. Never looks among spliced fonts, so their lock may be held.
TPLRef<PLCharacterSet> CreateCharacterSetForFont(const PLString* postScriptName);
