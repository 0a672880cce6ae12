// Making a system font is costly, so each is kept by what it was asked for, until fonts or the locale change.
#pragma once

#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"

// Null when the font has no recipe. Takes the lock of the stash.
TPLRef<QLFontDescriptor> CopySpliceFontForName(const SystemFont& font, const SystemFontWishes& wishes);

// Changes whenever fonts leave the stash, for those who keep what they made of them.
uint64_t SplicedFontStashVersion();
