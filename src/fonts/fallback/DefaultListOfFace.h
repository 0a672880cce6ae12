// The default cascade list of a face: its fallback fonts, unless a font's user names others.
#pragma once

#include "discovery/TDescriptor.h"

// Descriptors, which must not outlive the face. Null when the option leaves default fonts out.
TPLRef<PLArray> CreateFallbacks(const TBaseFont& face, UIFontFlag ui, uint32_t fallbackOption,
                                const PLArray* languages);
// The list for the user's languages, which the face keeps.
const PLArray* GetDefaultFallbacks(const TBaseFont& face, UIFontFlag ui, uint32_t fallbackOption);
// All characters that its fonts have. A search that would find nothing is spared.
const PLCharacterSet* GetDefaultComposite(const TBaseFont& face, UIFontFlag ui, uint32_t fallbackOption);

// The generic family of a face, as style sheets name it.
const PLString* GetCSSFamily(const TBaseFont& face, UIFontFlag ui);
