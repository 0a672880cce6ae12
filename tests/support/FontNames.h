// Fonts by their PostScript names, and the names of what was found.
#pragma once

#include <quillet/QLFont.h>

#include "fonts/TFont.h"
#include "support/Objects.h"

inline TPLRef<QLFont> FontNamed(const char* name, double size = 12) {
  return PLAdopt(QLFontCreateWithName(String(name), size, nullptr));
}

inline std::string NameOf(const TBaseFont* face) { return face ? Text(face->GetPostScriptName()) : "none"; }
inline std::string NameOf(const QLFont* font) { return NameOf(BaseFontOf(font)); }
inline std::string NameOf(const QLFontDescriptor* descriptor) { return NameOf(BaseFontOf(descriptor)); }
