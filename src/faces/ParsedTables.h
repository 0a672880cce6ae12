// The 'morx', 'ltag' and 'MERG' tables of a face, parsed once and kept with it.
#pragma once

#include "faces/tables/MergeTable.h"
#include "faces/tables/MorxTable.h"
#include "platform/plinth/PLDictionary.h"

class TBaseFont;

// The face's own 'morx' table or the one converted for it. Null without one, or once it proved invalid.
TPLRef<const MorxTable> CopyMorphTable(const TBaseFont& face);
// Languages and their indices in 'ltag'. Null without a valid table.
TPLRef<PLDictionary> CopyLanguageTags(const TBaseFont& face);
// Which glyphs are drawn as one shape where they overlap. Null also when the table merges nothing.
const OTL::MergeTable* GetMergeTable(const TBaseFont& face);
