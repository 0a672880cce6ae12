// What a type of font for the user interface stands for.
#pragma once

#include <quillet/QLUIFontType.h>

#include <optional>

#include "platform/plinth/PLString.h"

struct TUIFontDescriptorInfo {
  TPLRef<PLString> name;
  double size;       // where none is asked for
  uint32_t options;  // of its descriptors
};

// None for unknown types, and for kQLUIFontDesktopHeadline, which is a text style.
std::optional<TUIFontDescriptorInfo> DescriptorInfoForUIType(uint32_t type);
