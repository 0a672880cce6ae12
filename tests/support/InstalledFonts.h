// Text in the fonts of the packages that ./dev installs.
#pragma once

#include <quillet/QLFont.h>

#include "support/Cells.h"

// In 10 points.
inline TPLRef<PLMutableAttributedString> TextIn(const char* name, std::u16string_view text,
                                                const PLString* language = nullptr) {
  const auto font = PLAdopt(QLFontCreateWithName(String(name), 10, nullptr));
  const auto string = PLMake<PLMutableAttributedString>(PLString::Make(text), InFont(font));
  if (language) string->setAttribute({0, string->length()}, kQLLanguageAttributeName, language);
  return string;
}
