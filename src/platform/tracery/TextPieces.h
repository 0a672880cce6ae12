// Which glyphs of a run belong together in a document, and the characters that they stand for. Cairo writes a
// piece of several glyphs as a span with ActualText.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/tracery/DRContextText.h"

// PDF viewers take a tenth of an em for a space between words, and ems are not quite the same for all.
constexpr double kTextGap = 0.05;
constexpr double kSurelyTextGap = 0.09;  // between letters from left to right, whose places are exact

struct PlacedGlyph {
  uint16_t id;
  PLIndex character;  // the index of its first
  DRPoint origin;
  double begin, end;  // along the line, in ems
};

struct TextPiece {
  PLIndex start;                        // the index of its first character
  std::u16string_view characters;       // none where the glyphs stand for nothing
  std::span<const PlacedGlyph> glyphs;  // from left to right
  const PlacedGlyph* letter;            // at which the others stand
  std::optional<double> next = {};      // where the word goes on

  bool hasOneGlyph() const;  // but for deleted ones
};

// From left to right, as the glyphs. `end` is where the text goes on after them, unless that is not known.
std::vector<TextPiece> TextPiecesOf(std::span<const PlacedGlyph> glyphs, const DRTextRecord& text,
                                    std::optional<double> end);
