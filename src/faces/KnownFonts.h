// Fonts that get special treatment, known by their PostScript names or their folder.
#pragma once

#include <string>

#include "platform/plinth/PLString.h"

// Adds the font flags of the colour emoji font when the name is one of its two.
void SetFontFlagsForKestrelColorEmoji(const PLString* postScriptName, uint32_t& flags);
bool IsTesseraPostScriptName(const PLString* postScriptName);
bool IsMicrosoftKoreanPostScriptName(const PLString* postScriptName);
bool IsInterfacePostScriptName(const PLString* postScriptName);
// Fonts for cursive scripts, which their tables don't always tell.
bool IsConnectedPostScriptName(const PLString* postScriptName);
bool IsRoundedPostScriptName(const PLString* postScriptName);      // of the interface, with round stroke ends
bool IsAntialiasedPostScriptName(const PLString* postScriptName);  // at every size, whatever the context says

// Whether a font file belongs to the library itself: it lies in one of the folders that the preferences
// "SystemFontFolder" and "ReservedFontFolder" name, of which there are none by default.
bool IsSystemFontPath(const PLString* path);
// Where the files of the interface's own fonts lie: the setting "SystemUIFontFolder". Null when it is not
// set.
const PLString* GetSystemUIFontFolder();
