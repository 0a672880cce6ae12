// Objects that give an image for any size: those of the program, and adaptive image glyphs.
#pragma once

#include "platform/tracery/DRImage.h"

struct ProvidedImage {
  TPLRef<DRImage> image;  // null when there is none
  DRPoint offset;
  DRSize size;
};

bool IsImageProvider(PLTypeRef object);
// For a square of so many points. Objects that are no providers give nothing.
ProvidedImage AskImageProvider(PLTypeRef provider, double size, double scale);
