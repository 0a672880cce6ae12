// The variable fonts among those that stand for names of the substitution table.
#pragma once

#include "platform/facereader/FRFont.h"
#include "platform/substitutes/SubstitutionTable.h"

// The face at the weight and slant of the name, as far as it has axes for them.
TPLRef<const FRFont> CreateInstanceForSubstitute(const FRFont* face, const SubstituteFont& font);
