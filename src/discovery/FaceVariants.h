// The bold, the italic or another variant of a face among its family, or the same style in another.
#pragma once

#include "discovery/TDescriptor.h"

// Of the descriptor's traits only the bits of the mask change. The traits become those looked for.
TPLRef<QLFontDescriptor> CreateVariantWithSymbolicTraits(const TBaseFont& face, uint32_t* traits,
                                                         uint32_t mask, const QLFontDescriptor* descriptor);
TPLRef<QLFontDescriptor> CreateVariantMatchingFamily(const TBaseFont& face, const PLString* family);
