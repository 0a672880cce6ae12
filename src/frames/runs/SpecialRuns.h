// Special runs, which are more than glyphs: run delegates, images, ruby, tate-chu-yoko. They are built above
// layout.
#pragma once

#include "text/TRun.h"

// Made of a plain run; null when its attributes ask for none.
TPLRef<QLRun> CreateSpecialRun(const QLRun& run, bool vertical);
TPLRef<QLRun> CreateTateChuYokoRun(const QLRun& run);
TPLRef<QLRun> CreateRubyRun(const QLRun& run, bool vertical);

// For an ellipsis or a hyphen beside such a run: its attributes without delegates, images, ruby, platter and
// glyphs of the client's, which belong to its own text. Null when it has none of them.
TPLRef<PLDictionary> CopyAttributesForInsertedText(const TAttributes& attributes);
