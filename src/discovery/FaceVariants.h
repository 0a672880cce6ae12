// Finds the bold, italic or another variant of a face in its family, or the same style in another family.
#pragma once

#include "discovery/TDescriptor.h"

// Of the descriptor's traits only the bits of the mask change. The traits become those looked for.
TPLRef<QLFontDescriptor> CreateVariantWithSymbolicTraits(const TBaseFont& face, uint32_t* traits,
                                                         uint32_t mask, const QLFontDescriptor* descriptor);
TPLRef<QLFontDescriptor> CreateVariantMatchingFamily(const TBaseFont& face, const PLString* family);
