// Tables of a face that are parsed once and then kept with it.
#pragma once

#include "faces/tables/MergeTable.h"
#include "faces/tables/MorxTable.h"
#include "platform/plinth/PLDictionary.h"

class TBaseFont;

// The face's own morph table, or the one converted for it. Null when it has none, or gave it up.
TPLRef<const MorxTable> CopyMorphTable(const TBaseFont& face);
// From languages to their indices in 'ltag'; null without a sound table.
TPLRef<PLDictionary> CopyLanguageTags(const TBaseFont& face);
const OTL::MergeTable* GetMergeTable(const TBaseFont& face);  // null also when it merges nothing
