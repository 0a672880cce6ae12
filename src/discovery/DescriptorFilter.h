// Which of the fonts at hand meet a request: for fonts that the registry does not search itself.
#pragma once

#include "discovery/TDescriptorSource.h"

bool MeetsRequest(const TBaseFont& font, const PLDictionary& request);

// Those that have all that is asked for, in the order of the function. Fonts that the options set back are
// left out. Null when none stays.
TPLRef<PLArray> CopyDescriptorsForRequestFromArray(const PLArray* candidates, const PLDictionary* request,
                                                   PLComparison compare, uint32_t options);
// The nearest of them to the traits, which may be null. A font that is only set back is better than none.
TPLRef<QLFontDescriptor> CopyDescriptorForRequestFromArray(const PLArray* candidates,
                                                           const PLDictionary* request,
                                                           const PLDictionary* traits, uint32_t options);
// Sorted when the request names a font or asks for one of the interface; any other request gets null.
TPLRef<PLArray> CopySortedDescriptorsForRequest(const PLArray* descriptors, const PLDictionary* request,
                                                PLComparison compare);

// Lets the registry search by what only faces themselves can tell: traits, characters and languages.
void TeachRegistryToMatchFonts();
