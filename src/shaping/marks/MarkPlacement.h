// Fallback mark positioning: where a mark stands on its base, by its canonical combining class.
#pragma once

#include "fonts/TFont.h"

// Whether one of two marks can't be read where they stand.
bool HideEachOther(DRRect box, DRRect other);

// Marks have the same places in a slanted font as in the upright one.
class Slant {
 public:
  explicit Slant(const TFont& font);
  DRRect UprightInkOf(uint16_t glyph) const;
  DRPoint Undo(DRPoint p) const { return {p.x - p.y * fRatio, p.y}; }
  DRPoint Apply(DRPoint p) const { return {p.x + p.y * fRatio, p.y}; }

 private:
  const TFont& fFont;
  double fRatio = 0;  // how far the top of a square leans to the right
};

struct MarkPlacement {
  enum Across : uint8_t { Left, Center, Right, BeforeLeft, BeyondRight, Double };
  enum Up : uint8_t { Below, Above, Middle, Bottom, Through };

  // None for marks that have no place of their own.
  static const MarkPlacement* OfCharacter(char32_t character);

  // Of the mark's ink box from the base's origin, when the base covers the box. Some marks keep a distance.
  DRPoint OffsetOn(DRRect letter, double advance, DRRect mark, double distance) const;
  bool IsCentered() const { return across == Center && up != Middle; }

  uint8_t combiningClass;
  Across across;
  Up up;
  bool keepsDistance;
  bool touchesBox;  // ink on ink, not on the pen
};
