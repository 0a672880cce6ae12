// The six font families that old programs know by number. They stand for the default families.
#pragma once

#include "discovery/TDescriptor.h"

// The default sans-serif family for other numbers. Null without fonts.
TPLRef<PLString> CopyStippleFamilyName(int16_t family);
// The member of a family that has the QLStippleStyle bits, as far as there is one. Null without a name.
TPLRef<QLFontDescriptor> CreateStippleDescriptor(const PLString* familyName, uint8_t style);
// The families in which the face is a member, as QLFontCopyStippleInstances gives them.
TPLRef<PLArray> CopyStippleInstances(const TBaseFont& face);
