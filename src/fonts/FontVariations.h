// The optical sizes of system UI fonts: a face for each size.
#pragma once

#include "discovery/TDescriptor.h"

// The descriptor of the face for the size; null when the base font is right, or has none for other sizes.
TPLRef<QLFontDescriptor> DerivedOpticalFontDescriptor(const QLFontDescriptor* descriptor,
                                                      const TBaseFont* baseFont, double size);
