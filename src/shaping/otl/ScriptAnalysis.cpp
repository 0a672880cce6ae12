#include "shaping/otl/ScriptAnalysis.h"

// Not built yet: comparing the features of the table's scripts. Until then a table counts as having its own
// for each.
bool IgnoreScriptAnalysisForGCommonTable(const PLData* table) { return !table || table->bytes().empty(); }
