#include "platform/tracery/DocumentText.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "platform/plinth/PLUnicode.h"
#include "platform/tracery/DRFont.h"

namespace {
// Glyphs that belong together, and their characters.
struct Piece {
  PLIndex firstGlyph, endGlyph;
  PLRange range;
};

bool IsMarkAt(const DRTextRecord& text, PLIndex index) {
  constexpr char16_t kFirstMark = 0x300;
  if (index < text.start || index >= text.end()) return false;
  size_t at = size_t(index - text.start);
  return text.characters[at] >= kFirstMark &&
         U_GET_GC_MASK(UChar32(PLNextCodePoint(text.characters, at))) & U_GC_M_MASK;
}

// Where the characters of the glyph end that begins last: at those of another glyph of the run.
PLIndex EndOfLast(const DRTextRecord& text, PLIndex index) {
  PLIndex end = text.end();
  for (const PLIndex start : text.runIndices) {
    if (start > index) end = std::min(end, start);
  }
  return end;
}

// Glyphs and indices are in the order of reading, and so are the pieces.
std::vector<Piece> PiecesOf(const uint16_t* glyphs, const PLIndex* indices, PLIndex count,
                            const DRTextRecord& text) {
  const PLIndex textEnd = text.end();
  // The first character of all glyphs from here on. Some scripts change the order of their glyphs.
  std::vector<PLIndex> firstFrom(size_t(count) + 1, textEnd);
  for (PLIndex i = count - 1; i >= 0; --i) firstFrom[i] = std::min(firstFrom[i + 1], indices[i]);

  // A deleted glyph before a letter, with the same character, holds the place of a kashida.
  const auto opensPiece = [&](PLIndex i) {
    while (glyphs[i] == kDeletedGlyph && i + 1 < count && indices[i] == indices[i + 1]) ++i;
    return glyphs[i] != kDeletedGlyph;
  };

  std::vector<Piece> pieces;
  pieces.reserve(size_t(count));
  PLIndex first = 0, latest = text.start, begin = std::clamp(firstFrom[0], text.start, textEnd);
  bool shown = false;
  for (PLIndex i = 0; i < count; ++i) {
    latest = std::max(latest, indices[i]);
    shown |= glyphs[i] != kDeletedGlyph;
    // What was deleted belongs to the glyph before it, as the rest of a ligature does. So do marks: PDF
    // viewers take them for words of their own when they stand apart.
    PLIndex next = firstFrom[i + 1];
    if (i + 1 == count) {
      next = EndOfLast(text, latest);
    } else if (!shown || next <= latest || !opensPiece(i + 1) || IsMarkAt(text, next)) {
      continue;
    }
    const PLIndex end = std::clamp(next, begin, textEnd);
    pieces.push_back({first, i + 1, {begin, end - begin}});
    first = i + 1;
    begin = end;
    shown = false;
  }
  return pieces;
}

// Without ink, and if there is one, without width: many fonts draw the characters that join letters or keep
// them apart.
uint16_t BlankGlyphOf(const DRFont* font) {
  constexpr std::u16string_view kBlanks = u"\u200B\u200C\u200D\uFEFF ";
  uint16_t glyphs[kBlanks.size()]{};
  DRFontGetGlyphsForUnichars(font, kBlanks.data(), glyphs, kBlanks.size());
  for (const uint16_t& glyph : glyphs) {
    DRRect ink;
    if (glyph && DRFontGetGlyphBBoxes(font, &glyph, 1, &ink) && !(ink.size.width > 0)) return glyph;
  }
  return 0;
}

// They have no place in a document's text, but for the tab.
bool IsControl(char32_t c) { return (c < 0x20 && c != '\t') || (c >= 0x7F && c < 0xA0); }
}  // namespace

DocumentText::DocumentText(const DRFont* font, DRPoint em, const uint16_t* glyphs, const DRPoint* origins,
                           PLIndex count, const DRTextRecord* record, const DRAffineTransform& toPixels)
    : fFont(font), fEm(em), fToPixels(toPixels) {
  fGlyphs.reserve(size_t(count));
  fClusters.reserve(size_t(count));
  if (record) fText.reserve(record->characters.size() * 3);
  if (!record) {
    std::u16string characters(size_t(DRFontGetMaxUnichars(font)), 0);
    for (PLIndex i = 0; i < count; ++i) {
      size_t first = 0;
      const PLIndex units = DRFontGetUnicharsForGlyph(font, glyphs[i], characters.data());
      if (units) PLNextCodePoint(characters, first);
      addCluster(std::u16string_view(characters).substr(0, first), addGlyphs(glyphs, origins, i, i + 1));
    }
    return;
  }
  const auto charactersOf = [&](const Piece& piece) {
    return record->characters.substr(size_t(piece.range.location - record->start),
                                     size_t(piece.range.length));
  };
  if (!record->rightToLeft) {
    for (const Piece& piece : PiecesOf(glyphs, record->indices, count, *record))
      addCluster(charactersOf(piece), addGlyphs(glyphs, origins, piece.firstGlyph, piece.endGlyph));
    return;
  }
  fBlank = BlankGlyphOf(font);
  const std::vector<uint16_t> readGlyphs(std::reverse_iterator(glyphs + count),
                                         std::reverse_iterator(glyphs));
  const std::vector<PLIndex> readIndices(std::reverse_iterator(record->indices + count),
                                         std::reverse_iterator(record->indices));
  const auto pieces = PiecesOf(readGlyphs.data(), readIndices.data(), count, *record);
  for (auto piece = pieces.rbegin(); piece != pieces.rend(); ++piece) {
    const auto characters = charactersOf(*piece);
    const PLIndex first = count - piece->endGlyph, end = count - piece->firstGlyph;
    if (fBlank && (characters.size() > 1 || end - first > 1)) {
      addFromRightToLeft(characters, glyphs, origins, first, end);
    } else {
      addCluster(characters, addGlyphs(glyphs, origins, first, end));
    }
  }
}

bool DocumentText::isWhitespace() const {
  UChar32 character = ' ';
  for (int32_t next = 0; next < int32_t(fText.size()) && u_isUWhiteSpace(character);)
    U8_NEXT(fText.data(), next, int32_t(fText.size()), character);
  return u_isUWhiteSpace(character);
}

// PDF viewers reverse the glyphs of a right-to-left line, but not the characters of one glyph. So each
// character of a ligature, or of a base with marks, gets a share of the width, the last one on the left.
// Blank glyphs show where the shares begin and end, always on the baseline, which marks are not.
void DocumentText::addFromRightToLeft(std::u16string_view withControls, const uint16_t* glyphs,
                                      const DRPoint* origins, PLIndex first, PLIndex end) {
  std::u16string characters(withControls);
  std::erase_if(characters, IsControl);
  PLIndex letter = end - 1;
  while (letter > first && glyphs[letter] == kDeletedGlyph) --letter;
  DRSize advance;  // in font units
  DRFontGetGlyphAdvancesForStyle(fFont, nullptr, 0, &glyphs[letter], 1, &advance);
  const double share =
      advance.width / DRFontGetUnitsPerEm(fFont) / double(std::max(characters.size(), size_t(1)));
  DRPoint pen = origins[letter];
  while (characters.size() > 1) {
    const size_t last = characters.size() - (PLIsLowSurrogate(characters.back()) ? 2 : 1);
    if (last == 0) break;
    const DRPoint next{pen.x + share * fEm.x, pen.y + share * fEm.y};
    const int begin = addGlyphs(&fBlank, &pen, 0, 1);
    addCluster(std::u16string_view(characters).substr(last), begin + addGlyphs(&fBlank, &next, 0, 1));
    characters.resize(last);
    pen = next;
  }
  const int begin = addGlyphs(&fBlank, &pen, 0, 1);
  const int shown = addGlyphs(glyphs, origins, first, end);
  // Readers would take the room of kashidas for a gap between words, so the letter reaches across it.
  addCluster(characters,
             begin + shown + (letter < end - 1 ? addGlyphs(&fBlank, &origins[end - 1], 0, 1) : 0));
}

void DocumentText::show(cairo_t* cr) const {
  const char* const text =
      fText.empty() ? "" : fText.data();  // with null, cairo would look for the characters
  cairo_show_text_glyphs(cr, text, int(fText.size()), fGlyphs.data(), int(fGlyphs.size()), fClusters.data(),
                         int(fClusters.size()), {});
}

// Returns how many can be shown.
int DocumentText::addGlyphs(const uint16_t* glyphs, const DRPoint* origins, PLIndex first, PLIndex end) {
  const size_t before = fGlyphs.size();
  for (PLIndex i = first; i < end; ++i) {
    const auto [x, y] = DRTransformed(origins[i], fToPixels);
    if (glyphs[i] != kDeletedGlyph && std::isfinite(x) && std::isfinite(y))
      fGlyphs.push_back({glyphs[i], x, y});
  }
  return int(fGlyphs.size() - before);
}

void DocumentText::addCluster(std::u16string_view characters, int glyphCount) {
  constexpr char32_t kReplacementCharacter = 0xFFFD;
  const size_t before = fText.size();
  for (size_t next = 0; next < characters.size();) {
    char32_t character = PLNextCodePoint(characters, next);
    if (character - 0x20 < 0x7F - 0x20) {  // most text
      fText.push_back(char(character));
      continue;
    }
    if (IsControl(character)) continue;
    if (character == '\t') character = ' ';
    // Cairo would take them for invalid text, and draw nothing more into the document.
    if (U_IS_SURROGATE(character) || U_IS_UNICODE_NONCHAR(character)) character = kReplacementCharacter;
    char bytes[U8_MAX_LENGTH];
    int length = 0;
    U8_APPEND_UNSAFE(bytes, length, character);
    for (int i = 0; i < length; ++i) fText.push_back(bytes[i]);
  }
  const int byteCount = int(fText.size() - before);
  if (byteCount || glyphCount) fClusters.push_back({byteCount, glyphCount});
}
