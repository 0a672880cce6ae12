// What the engines that shape text keep with a font, each under a lock of its own.
#pragma once

#include "fonts/sized/TFont.h"
#include "shaping/TFeatureLookups.h"
#include "shaping/TLayoutTables.h"

struct TFont::EngineData {
  explicit EngineData(const TFont& font) : layoutTables(font) {}

  TLayoutTables layoutTables;
  TFeatureLookups featureLookups;
};
