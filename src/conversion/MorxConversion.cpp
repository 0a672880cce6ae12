#include "conversion/MorxConversion.h"

// Not built yet: the conversion of tables.
void ConvertToMorxSync(const TBaseFont&) {}
TPLRef<PLData> CopyConvertedMorxFromGSUB(const TBaseFont&, const PLData*, TPLRef<PLData>*) { return nullptr; }
