// Line metrics, advances and vertical origins of a font.
#include <ft2build.h>
#include FT_TYPE1_TABLES_H

#include <algorithm>
#include <cmath>

#include "platform/facereader/Fixed.h"
#include "platform/facereader/FreeTypeFace.h"
#include "platform/facereader/GlyphMetrics.h"
#include "platform/facereader/HeadTable.h"
#include "platform/facereader/OS2.h"
#include "platform/substitutes/SubstitutionTable.h"
#include "platform/tracery/DRFont.h"

namespace {

constexpr uint32_t kFractionalAdvances = 0x4;  // in a style

struct LineTable {  // the beginning of 'hhea' and 'vhea'
  BE32 version;
  BEI16 ascent, descent, lineGap;
  BE16 maximumAdvance;
};
static_assert(sizeof(LineTable) == 12);

struct PostScriptTable {  // the beginning of 'post'
  BE32 version;
  BEI32 italicAngle;
  BEI16 underlinePosition, underlineThickness;
  BE32 isFixedPitch;
};
static_assert(sizeof(PostScriptTable) == 16);

// What a font says of its lines and its slant, from its tables or, in formats without tables, from FreeType.
struct FaceMetrics {
  DRRect box;  // only of formats without tables
  std::optional<DRLineMetrics> line;
  double italicAngle = 0;
  bool isFixedPitch = false;
  double underlinePosition = 0, underlineThickness = 0;
};

std::optional<DRLineMetrics> LineMetrics(TableView table) {
  const auto* line = table.record<LineTable>();
  if (!line) return {};
  return DRLineMetrics{line->ascent, line->descent, line->lineGap, line->maximumAdvance};
}

DRRect BoxFromTables(const FRFont& font) {
  const auto* head = font.table(Tag("head")).record<HeadTable>();
  if (!head) return {};
  return {{double(head->left), double(head->bottom)},
          {double(head->right - head->left), double(head->top - head->bottom)}};
}

FaceMetrics MetricsFromTables(const FRFont& font) {
  FaceMetrics metrics;
  metrics.line = LineMetrics(font.table(Tag("hhea")));
  if (const auto* post = font.table(Tag("post")).record<PostScriptTable>()) {
    metrics.italicAngle = DoubleOf(post->italicAngle);
    metrics.isFixedPitch = post->isFixedPitch != 0;
    metrics.underlineThickness = post->underlineThickness + font.metrics().delta(Tag("unds"));
    // The table has the stroke's upper edge.
    metrics.underlinePosition =
        post->underlinePosition + font.metrics().delta(Tag("undo")) - metrics.underlineThickness / 2;
  }
  return metrics;
}

FaceMetrics MetricsFromFreeType(const FRFont& font) {
  FaceMetrics metrics;
  const auto face = font.freeType->lock();
  if (!face) return metrics;
  metrics.isFixedPitch = FT_IS_FIXED_WIDTH(face);
  if (!FT_IS_SCALABLE(face)) {  // measured in pixels, of which there are so many to the em
    const FT_Size_Metrics& size = face->size->metrics;
    const double scale = size.y_ppem ? font.face.unitsPerEm / 64.0 / size.y_ppem : 0;
    const auto units = [&](FT_Pos value) { return int32_t(std::lround(double(value) * scale)); };
    metrics.line =
        DRLineMetrics{units(size.ascender), units(size.descender),
                      units(size.height - size.ascender + size.descender), units(size.max_advance)};
    metrics.box = {
        {0, double(metrics.line->descent)},
        {double(metrics.line->maximumAdvance), double(metrics.line->ascent - metrics.line->descent)}};
    return metrics;
  }
  const FT_BBox& box = face->bbox;
  metrics.box = {{double(box.xMin), double(box.yMin)},
                 {double(box.xMax - box.xMin), double(box.yMax - box.yMin)}};
  metrics.line = DRLineMetrics{face->ascender, face->descender,
                               face->height - face->ascender + face->descender, face->max_advance_width};
  metrics.underlinePosition = face->underline_position;
  metrics.underlineThickness = face->underline_thickness;
  PS_FontInfoRec info;
  if (FT_Get_PS_Font_Info(face, &info) == 0) metrics.italicAngle = double(info.italic_angle);
  return metrics;
}

FaceMetrics MetricsOf(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return {};
  return parserFont->face.directory.empty() ? MetricsFromFreeType(*parserFont)
                                            : MetricsFromTables(*parserFont);
}

// As 'OS/2' has it, else the top of a letter that shows it; 0 without that letter.
int LetterHeight(const DRFont* font, BEI16 OS2Record::*field, uint32_t variation, char32_t letter) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return 0;
  const OS2 table(parserFont->table(Tag("OS/2")));
  if (table.version >= 2 && table.version != 0xFFFF && table.*field != 0) {
    return table.*field + int(parserFont->metrics().delta(variation));
  }
  const uint16_t glyph = parserFont->face.characters().glyph(letter);
  const DRRect box = glyph ? FRFontGetGlyphIdealBounds(parserFont, glyph) : DRRect();
  return int(std::lround(box.origin.y + box.size.height));
}

// How long a column's glyphs are in a font that does not tell: as high as its lines.
int32_t HeightOfLine(const DRFont* font) {
  const auto line = DRFontGetHMetrics(font);
  return line ? line->ascent - line->descent : DRFontGetUnitsPerEm(font);
}

int32_t InUnitsOfFile(const DRFont* font, int32_t reported) {
  return int32_t(
      std::lround(double(reported) * DRFontGetUnitsPerEm(font) / font->reportedMetrics->unitsPerEm));
}

}  // namespace

int DRFontGetUnitsPerEm(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  return parserFont ? int(parserFont->face.unitsPerEm) : 1000;
}

DRRect DRFontGetFontBBox(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return {};
  return parserFont->face.directory.empty() ? MetricsFromFreeType(*parserFont).box
                                            : BoxFromTables(*parserFont);
}

double DRFontGetItalicAngle(const DRFont* font) { return MetricsOf(font).italicAngle; }
bool DRFontIsFixedPitch(const DRFont* font) { return MetricsOf(font).isFixedPitch; }
double DRFontGetUnderlinePosition(const DRFont* font) { return MetricsOf(font).underlinePosition; }
double DRFontGetUnderlineThickness(const DRFont* font) { return MetricsOf(font).underlineThickness; }
int DRFontGetXHeight(const DRFont* font) { return LetterHeight(font, &OS2Record::xHeight, Tag("xhgt"), 'x'); }

int DRFontGetCapHeight(const DRFont* font) {
  const int32_t reported = font && font->reportedMetrics ? font->reportedMetrics->capHeight : 0;
  return reported ? InUnitsOfFile(font, reported)
                  : LetterHeight(font, &OS2Record::capHeight, Tag("cpht"), 'H');
}

std::optional<DRLineMetrics> DRFontGetHMetrics(const DRFont* font) {
  const auto line = MetricsOf(font).line;
  if (!line || !font->reportedMetrics) return line;
  return DRLineMetrics{InUnitsOfFile(font, font->reportedMetrics->ascender),
                       InUnitsOfFile(font, font->reportedMetrics->descender), 0, line->maximumAdvance};
}

std::optional<DRLineMetrics> DRFontGetVMetrics(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return {};
  // Some fonts have the table and no heights in it, with which columns would lie on one another. In others
  // they are those over the Roman baseline, but a column runs through the middle of its glyphs.
  const auto metrics = LineMetrics(parserFont->table(Tag("vhea")));
  if (metrics && metrics->ascent != metrics->descent) {
    const int32_t descent = std::abs(metrics->descent), half = (metrics->ascent + descent) / 2;
    if (metrics->ascent <= 2 * descent) return metrics;
    return DRLineMetrics{half, -half, metrics->lineGap, metrics->maximumAdvance};
  }
  const auto em = int32_t(parserFont->face.unitsPerEm);
  const bool hasHeights = !parserFont->metrics().vertical.empty();
  return DRLineMetrics{em / 2, -em / 2, 0, hasHeights ? em : HeightOfLine(font)};
}

bool DRFontGetGlyphAdvancesForStyle(const DRFont* font, const DRAffineTransform* matrix, uint32_t style,
                                    const uint16_t* glyphs, PLIndex count, DRSize* advances) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return false;
  constexpr PLIndex kAtOnce = 64;
  double widths[kAtOnce];
  const double scale = matrix ? matrix->a / parserFont->face.unitsPerEm : 1;
  const bool rounds = matrix && !(style & kFractionalAdvances);
  for (PLIndex at = 0; glyphs && advances && at < count; at += kAtOnce) {
    const PLIndex length = std::min(kAtOnce, count - at);
    FRFontGetGlyphIdealAdvanceWidths(parserFont, glyphs + at, widths, length);
    for (PLIndex i = 0; i < length; ++i) {
      const double width = widths[i] * scale;
      advances[at + i] = {rounds ? std::round(width) : width, 0};
    }
  }
  return true;
}

bool DRFontGetGlyphVerticalAdvances(const DRFont* font, const uint16_t* glyphs, PLIndex count,
                                    int32_t* advances) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont || !glyphs || !advances) return parserFont && count == 0;
  const AdvanceTable& heights = parserFont->metrics().vertical;
  const int32_t lineHeight = HeightOfLine(font);
  for (PLIndex i = 0; i < count; ++i) {
    if (glyphs[i] >= parserFont->face.glyphCount) {
      advances[i] = 0;
    } else {
      advances[i] = heights.empty() ? lineHeight : int32_t(heights.advance(glyphs[i]));
    }
  }
  return true;
}

bool DRFontHasVerticalAdvances(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  return parserFont && !parserFont->metrics().vertical.empty();
}

bool DRFontGetGlyphVerticalOffsets(const DRFont* font, const uint16_t* glyphs, PLIndex count,
                                   DRSize* offsets) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont || !glyphs || !offsets) return parserFont && count == 0;
  for (PLIndex i = 0; i < count; ++i) offsets[i] = FRFontGetVerticalOffset(parserFont, glyphs[i]);
  return true;
}
