// Every system font is a spliced font whose dictionary is written on demand, by the recipe of its family.
#pragma once

#include <quillet/QLTextStyle.h>

#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"

struct SpliceRequest {
  const SystemFont& font;
  const SystemFontWishes& wishes;

  // What comes of the request, the defaults and the user's settings.
  int64_t sizeCategory;
  QLFontTextStylePlatform platform;
  uint32_t grade;            // 0: none
  int32_t legibilityWeight;  // 1: bolder text

  bool wantsBolderText() const { return legibilityWeight == 1; }
};

// Runs under the lock of the stash, so recipes look fonts up among the installed ones only.
TPLRef<QLFontDescriptor> MakeSpliceDescriptor(const SpliceRequest& request, PLTypeRef cacheKey);

// Called before, without that lock: those who observe registrations may ask for system fonts.
void RegisterFontsOfRecipe(const SystemFont& font);
