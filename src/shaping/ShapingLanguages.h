// The languages for which a font has language-specific shaping.
#pragma once

#include "platform/facereader/TableView.h"
#include "platform/plinth/PLArray.h"

// From the 'GSUB' table. For a default language system the script's code stands in the list: "Deva". Entries
// may repeat.
TPLRef<PLArray> CopyShapingLanguages(TableView gsub);
