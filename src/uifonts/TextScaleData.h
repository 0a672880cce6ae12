// The built-in tables of the secondary text scale.
//
// The data of a family is an array of [weight class, {scale key: entry}], ascending. The key names the design
// of the primary font. An entry has under "auto" an array of [point size, ratio in percent], and under
// "recipes" one of [point size, row, row ...] with rows of [ratio in percent, weight class, baseline offset
// in ems, tracking].
#pragma once

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLString.h"

const PLArray* TextScaleSecondary(const PLString* family);  // null for most families

// The key for a primary font of this family, and the one to try where data lacks a key; null after the last.
const PLString* TextScaleKeyForFamily(const PLString* family);
const PLString* NextTextScaleKey(const PLString* key);
