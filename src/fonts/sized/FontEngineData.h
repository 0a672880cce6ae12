// What the engines that shape text keep with a font, each under a lock of its own.
#pragma once

#include "fonts/sized/TFont.h"

// Not built yet: the engines.
struct TFont::EngineData {};
