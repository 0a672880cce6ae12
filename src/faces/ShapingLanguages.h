// The languages for which a face has language-specific shaping.
#pragma once

#include "platform/plinth/PLArray.h"

class TBaseFont;

// From its morph table, else from 'GSUB'. For a default language system the script's code stands in the list:
// "Deva". Entries may repeat.
TPLRef<PLArray> CopyShapingLanguages(const TBaseFont& face, bool openTypeOnly);
