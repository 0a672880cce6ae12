// Runs: the glyphs of a line that have the same attributes.
#pragma once

#include <plinth/PLBase.h>

using QLRunRef = const struct __QLRun*;
