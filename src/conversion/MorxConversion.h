// Morph tables made from what a font has in their place.
#pragma once

#include "platform/plinth/PLData.h"

class TBaseFont;

// Gives a face without any way to shape the Arabic forms that its characters have. Once a face.
void ConvertToMorxSync(const TBaseFont& font);

// A morph table that does what the font's 'GSUB' table does, and the languages it speaks of. Null when
// the table cannot be told in that form.
TPLRef<PLData> CopyConvertedMorxFromGSUB(const TBaseFont& font, const PLData* gsub, TPLRef<PLData>* ltag);
