// What is shown in place of a font whose file cannot be opened.
#pragma once

#include "platform/tracery/DRFont.h"

// A component of a font of the interface gets the default font, others the last-resort font. Null when even
// that is gone.
TPLRef<DRFont> CopyStandInFont(bool isForComponent, bool* isTailguard);
