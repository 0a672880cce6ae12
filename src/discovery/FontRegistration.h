// Registering font files, for the public functions and for whoever brings fonts: downloads, the interface.
#pragma once

#include <quillet/QLFontManager.h>

#include "platform/plinth/PLError.h"

enum class FontAction { Register, Unregister };

// The errors and the error may be null, and are left as they are when there is nothing to report.
bool _QLFontManagerRegisterActionFontsForURLs(const PLArray* urls, uint32_t scope, FontAction action,
                                              TPLRef<PLArray>* errors);
bool _QLFontManagerRegisterActionFontsForURL(const PLURL* url, uint32_t scope, FontAction action,
                                             TPLRef<PLError>* error);
