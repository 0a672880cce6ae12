// The font that is drawn in place of one whose file cannot be opened.
#pragma once

#include "platform/tracery/DRFont.h"

// The default font for a component of a UI font, else the last-resort font, which isTailguard then tells.
// Null when even that is gone.
TPLRef<DRFont> CopyStandInFont(bool isForComponent, bool* isTailguard);
