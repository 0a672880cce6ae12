// The tables by which a face is morphed, its own or converted ones. They are read once and kept with the
// face.
#pragma once

#include "faces/tables/MorxTable.h"
#include "platform/plinth/PLDictionary.h"

class TBaseFont;

TPLRef<const MorxTable> CopyMorphTable(const TBaseFont& face);  // null when it has none, or gave it up
// From languages to their indices in 'ltag'; null without a sound table.
TPLRef<PLDictionary> CopyLanguageTags(const TBaseFont& face);
