// The fonts of the user interface, as far as fonts and descriptors ask for them. They are spliced from
// several faces, by a recipe; what stands in TDescriptorSource.h under "System UI fonts" finds them.
#pragma once

#include "fontdiscovery/TDescriptor.h"

// The name of the interface's own font. Names that begin with it are always looked for among system fonts.
extern const PLStringRef kSystemUISynthetic;

// The font, at its own size, of a descriptor that was lately asked for by type or text style; else null.
TPLRef<QLFont> CreateFontOfRecentDescriptor(const TDescriptor& descriptor);

// Of a font with optical sizes, the face for this size; null for other fonts.
TPLRef<TBaseFont> CopyOpticalSizeComponent(const TBaseFont* font, double size);
// The face behind a system font when it is loaded only on first use, else null.
const TBaseFont* GetTenuousComponentFont(const TBaseFont* font);
// The same at other axis values, or for another size.
TPLRef<TBaseFont> CreateTenuousComponentFont(const TBaseFont& font, const PLDictionary* variation);
TPLRef<TBaseFont> CreateTenuousComponentFont(const TBaseFont& font, double opticalSize);
// The font with the restrictions of a dictionary: to a character set, say.
TPLRef<TBaseFont> CreateComponentFont(const TBaseFont* font, const PLDictionary* component);

// For a font of the user interface, writes the name, text style and traits of its bold, italic or narrow
// variant into the attributes. False when there is none.
bool SystemUIFontAttributesForSymbolicTraits(PLMutableDictionary& attributes, uint32_t traits, uint32_t mask,
                                             const TDescriptor& descriptor);
