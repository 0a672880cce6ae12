// Whether a font treats all the scripts that it knows alike.
#pragma once

#include "platform/plinth/PLData.h"

// True when a 'GSUB' or 'GPOS' table does the same for every script, so that text need not be divided by
// script for its sake. So it is without a table.
bool IgnoreScriptAnalysisForGCommonTable(const PLData* table);
