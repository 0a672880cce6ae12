// Lines with space between their letters, and what clients see of them.
#pragma once

#include <gmock/gmock.h>
#include <quillet/QLRun.h>

#include "support/Cells.h"

inline TPLRef<QLLine> Justified(const QLLine* line, double width, uint64_t options = 0, double factor = 1) {
  return PLAdopt(QLLineCreateJustifiedLineWithOptions(line, options, factor, width));
}

// From the left, as "10 12.5 10". With glyphs "2:10 5:2.5*0.25", where the last number is a stretch factor.
inline std::string AdvancesOf(const QLLine* line, bool withGlyphs = false) {
  if (!line) return "null";
  std::string text;
  const auto append = [&](const char* format, double number) {
    char digits[40];
    std::snprintf(digits, sizeof digits, format, number);
    text += digits;
  };
  for (PLIndex index = 0; index < line->object.RunCount(); ++index) {
    const QLRun* const run = line->object.RunObjectAt(index);
    for (PLIndex i = 0; i < QLRunGetGlyphCount(run); ++i) {
      uint16_t glyph;
      DRSize advance, factor;
      QLRunGetGlyphs(run, {i, 1}, &glyph);
      QLRunGetBaseAdvancesAndOrigins(run, {i, 1}, &advance, nullptr);
      QLRunGetStretchFactors(run, {i, 1}, &factor);
      if (!text.empty()) text += ' ';
      if (withGlyphs) append("%g:", glyph);
      append("%.4g", std::round(advance.width * 1000) / 1000 + 0.0);
      if (withGlyphs && factor.width != 1) append("*%.3g", factor.width);
    }
  }
  return text;
}

// For each character, how wide the kashidas before it are.
inline std::map<PLIndex, double> KashidasOf(const QLLine* line) {
  std::map<PLIndex, double> widths;
  for (PLIndex index = 0; index < line->object.RunCount(); ++index) {
    const TStorageRange& glyphs = line->object.RunAt(index).storageRange;
    for (PLIndex i = 0; i < glyphs.Length(); ++i)
      if (glyphs.PropsAt(i) & kGlyphInsertedAsKashida)
        widths[glyphs.StringIndexAt(i)] += glyphs.AdvanceWidthAt(i);
  }
  for (auto& entry : widths) entry.second = std::round(entry.second * 1000) / 1000;
  return widths;
}
