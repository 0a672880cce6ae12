// Which characters belong to which glyphs, as a PDF file wants to know it.
#pragma once

#include <string>
#include <vector>

#include "platform/tracery/Cairo.h"
#include "platform/tracery/DRContextText.h"

constexpr uint16_t kDeletedGlyph = 0xFFFF;

// Each cluster is a piece of the text and the glyphs that stand for it, both in the order of reading.
struct TextClusters {
  TextClusters(const uint16_t* glyphs, PLIndex count, const DRTextRecord& text);

  std::string utf8;
  std::vector<cairo_text_cluster_t> clusters;  // they count glyphs without the deleted ones
  bool backward;                               // the glyphs run against the text, from right to left
};
