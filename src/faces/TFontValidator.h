// Knows the base fonts of registered files, to mark those whose file leaves the registry.
#pragma once

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLURL.h"

class TBaseFont;

// It keeps no font alive: each enters and leaves by itself, under the same URL.
class TFontValidator {
 public:
  static void Enter(const PLURL* url, const TBaseFont* font);
  static void Leave(const PLURL* url, const TBaseFont* font);
  static void InvalidateFonts(const PLArray* urls);
};
