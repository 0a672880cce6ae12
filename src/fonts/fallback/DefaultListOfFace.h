// The default cascade list of a face: its fallback fonts after those that the program names.
#pragma once

#include "discovery/TDescriptor.h"

// Descriptors, matched when they are first looked at. The array refers to the face and must not outlive it.
// Null when the option leaves default fonts out.
TPLRef<PLArray> CreateFallbacks(const TBaseFont& face, UIFontFlag ui, uint32_t fallbackOption,
                                const PLArray* languages);
// The list for the user's languages, kept until fonts or the locale change.
TPLRef<PLArray> CopyDefaultFallbacks(const TBaseFont& face, UIFontFlag ui, uint32_t fallbackOption);
void ForgetDefaultFallbacks();  // of all faces, so that fonts that are gone can go
// The characters that any font of that list has: for others there is no need to search it.
const PLCharacterSet* GetDefaultComposite(const TBaseFont& face, UIFontFlag ui, uint32_t fallbackOption);

// The CSS generic family of a face, such as "serif" or "ui-monospace".
const PLString* GetCSSFamily(const TBaseFont& face, UIFontFlag ui);
