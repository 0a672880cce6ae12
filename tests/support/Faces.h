// Faces that are made for a test and known to nobody else.
#pragma once

#include "faces/TBaseFont.h"
#include "support/SfntFile.h"

// A fixture's face with these tables in place of its own; null when no font can be made of them.
inline TPLRef<TBaseFont> FaceWithTables(const std::map<uint32_t, std::string>& tables,
                                        const std::string& fixture = "Plain.ttf") {
  const auto fonts = DRFontCreateFontsFromData(PLMake<PLData>(FontWithTables(fixture, tables)));
  return fonts.empty() ? nullptr : PLMake<TBaseFont>(fonts[0], TBaseFont::is_unregistered_t());
}

// An 'OS/2' table that tells of nothing but the style.
inline std::string OS2Table(uint16_t weightClass, uint16_t widthClass = 5, uint8_t familyClass = 0) {
  std::string table(96, '\0');
  table[1] = 4;
  table[4] = char(weightClass >> 8);
  table[5] = char(weightClass);
  table[7] = char(widthClass);
  table[30] = char(familyClass);
  return table;
}
