// Gathers a font's weight, width and slant from its file, from the most reliable source to the least.
// Those of fonts that stand for others are in platform/faceledger/PropertyValues.cpp, as is what lists of
// fonts are sorted by.
#pragma once

#include "faces/FontTraits.h"
#include "platform/facereader/OS2.h"
#include "platform/tracery/DRFont.h"

struct FontStyleInfo {
  StyleValues values;
  uint32_t designClass = 0;
  bool isMonospaced = false, isColored = false;

  // Each adds what is not known yet.
  void addOS2(const OS2& table);
  void addOutlines(const DRFont* font);

  TPLRef<PLDictionary> createTraits() const;
};

std::optional<uint16_t> WidthClassOf(const OS2& table);
