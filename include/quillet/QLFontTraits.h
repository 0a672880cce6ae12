// Symbolic traits: the style of a font as bits.
#pragma once

#include <cstdint>

enum QLFontSymbolicTraits : uint32_t {
  kQLTraitItalic = 0x1,  // or oblique
  kQLTraitBold = 0x2,    // from semibold up
  kQLTraitExpanded = 0x20,
  kQLTraitCondensed = 0x40,
  kQLTraitMonospaced = 0x400,
  kQLTraitVertical = 0x800,       // the font is used with vertical metrics and glyph forms
  kQLTraitForInterface = 0x1000,  // asks for use in a user interface; no font answers it
  kQLTraitColorGlyphs = 0x2000,
  kQLTraitComposite = 0x4000,      // a spliced font (QLSplicedFont.h)
  kQLTraitTightLeading = 0x8000,   // for the fonts of text styles
  kQLTraitLooseLeading = 0x10000,  // likewise

  // The upper four bits are one number: the sFamilyClass of the 'OS/2' table, 0 when the font tells none.
  kQLTraitClassMask = 0xF0000000,
  kQLTraitClassOldStyleSerif = 0x10000000,
  kQLTraitClassTransitionalSerif = 0x20000000,
  kQLTraitClassModernSerif = 0x30000000,
  kQLTraitClassClarendonSerif = 0x40000000,
  kQLTraitClassSlabSerif = 0x50000000,
  kQLTraitClassFreeformSerif = 0x70000000,
  kQLTraitClassSansSerif = 0x80000000,
  kQLTraitClassOrnamental = 0x90000000,
  kQLTraitClassScript = 0xA0000000,
  kQLTraitClassSymbolic = 0xC0000000,
};
constexpr int kQLTraitClassShift = 28;
