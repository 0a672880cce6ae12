// The fonts of the user interface, as far as fonts and descriptors ask for them. They are spliced from
// several faces by a recipe, most of which stands in uifonts/.
#pragma once

#include "discovery/TDescriptorSource.h"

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

// --- System UI fonts: types and hidden names (discovery/names/)
TPLRef<QLFontDescriptor> CreateDescriptorForUIType(uint32_t type, double size, const PLString* language);
const PLString* UIFontNameForUIType(uint32_t type);
std::optional<uint32_t> StashIndexForFontName(const PLString* name);
const PLString* TextStyleForUIFontName(const PLString* name);
const PLString* GetUIFontFamilyNameForDesign(const PLString* design);
TPLRef<PLArray> FontNamesForFamily(const PLString* family);
// Null for unknown designs. Between two standard weights, `other` gets the name on the other side.
const PLString* GetNameForSystemFontOfWeight(const PLString* design, double weight, bool roundUp, bool italic,
                                             const PLString** other = nullptr);
const PLString* FindFontNameForNameAndTrait(const PLString* name, uint32_t current, uint32_t requested,
                                            uint32_t mask);

// --- Their public names (uifonts/ExternalNames.cpp)
bool IsExternalFontName(const PLString* name);
const PLString* FallbackFontNameForName(const PLString* publicName, bool visible);
TPLRef<PLString> CopyExternalFontNameForName(const PLString* name, bool fromExternal, bool visible);
const PLString* ExternalFontNameForTextStyle(const PLString* style, bool visible);

// --- Text styles (uifonts/styles/TextStyles.cpp)
TPLRef<QLFontDescriptor> CreateDescriptorForTextStyle(const PLString* style, PLTypeRef category,
                                                      const PLString* language,
                                                      const PLDictionary* attributes);
const PLString* FindFontNameForTextStyle(const PLString* style, const PLDictionary* traits,
                                         TPLRef<PLString>* variableSize);

// --- Requests for system fonts (uifonts/)
// By text style, design or hidden name, with the traits that are asked for beside. Null for requests that
// mean no such font, or only name it.
TPLRef<QLFontDescriptor> CopySystemFontDescriptorForRequest(const PLDictionary& request, uint32_t options);
TPLRef<QLFontDescriptor> CopySplicedDescriptorForName(const PLString* name, const SystemFontWishes& wishes);
TPLRef<PLArray> CopySplicedDescriptorsForRequest(const PLDictionary* request, uint32_t options,
                                                 const SystemFontWishes& wishes);
TPLRef<QLFontDescriptor> CreateDescriptorForUIFontDesign(const PLString* design, const PLDictionary* traits,
                                                         uint32_t options, const SystemFontWishes& wishes);
TPLRef<QLFontDescriptor> CopyPossibleSystemUIFontDescriptor(TPLRef<QLFontDescriptor> descriptor,
                                                            UIFontFlag ui);
TPLRef<QLFontDescriptor> CreateDescriptorForCSSFamily(const PLString* family, const PLString* language);

// Forgets the font of that recipe's "cacheKey", or with null all of them (uifonts/SplicedFontStash.cpp).
void PurgeFromSplicedFonts(PLTypeRef key);
