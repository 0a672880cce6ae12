// Interfaces ask for the same few fonts again and again, so the answers to the last requests are kept. Each
// caller gets a descriptor or font of its own, since it may attach a client object.
#pragma once

#include <quillet/QLUIFontType.h>

#include "discovery/TDescriptor.h"
#include "uifonts/SplicedFontStash.h"

// For a type at a size, or for a text style in a size category. The size of the font must follow from it.
struct UIFontRequest {
  uint32_t type = kQLUIFontNone;
  double size = 0;
  TPLRef<PLString> style = nullptr;
  int64_t sizeCategory = 0;
  TPLRef<PLString> language;
  uint64_t version = SplicedFontStashVersion();
};

// The maker is called for a request that is new. QLFontCreateWithFontDescriptor knows the result again, and
// keeps its font too: see CreateFontOfRecentDescriptor.
using UIFontDescriptorMaker = TPLRef<QLFontDescriptor> (*)(const UIFontRequest&);
TPLRef<QLFontDescriptor> CreateRecentUIFontDescriptor(const UIFontRequest& request,
                                                      UIFontDescriptorMaker make);
