// Morph tables made from what a font has in their place.
#pragma once

#include "platform/plinth/PLData.h"

class TBaseFont;

// Gives a face that has neither a morph table nor GSUB lookups a morph table for its Arabic presentation
// forms. Once a face, and never under one of its locks. False when "QL_SKIP_MORX_CONVERSION" is set in the
// environment: then it was not even tried.
bool ConvertToMorxSync(const TBaseFont& font);

// A morph table that does what the font's 'GSUB' table does, and the languages it speaks of. Null when
// the table cannot be told in that form.
TPLRef<PLData> CopyConvertedMorxFromGSUB(const TBaseFont& font, const PLData* gsub, TPLRef<PLData>* ltag);
