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
  if (index < text.start || index >= text.end()) return false;
  size_t at = size_t(index - text.start);
  return U_GET_GC_MASK(UChar32(PLNextCodePoint(text.characters, at))) & U_GC_M_MASK;
}

// The pieces in the order of reading.
std::vector<Piece> PiecesOf(const uint16_t* glyphs, PLIndex count, const DRTextRecord& text) {
  const auto place = [&](PLIndex i) { return text.rightToLeft ? count - 1 - i : i; };
  const auto isDeleted = [&](PLIndex i) { return glyphs[place(i)] == kDeletedGlyph; };
  const PLIndex textEnd = text.end();

  // The first character of all glyphs from here on. Some scripts change the order of their glyphs.
  std::vector<PLIndex> firstFrom(size_t(count) + 1, textEnd);
  for (PLIndex i = count - 1; i >= 0; --i) firstFrom[i] = std::min(firstFrom[i + 1], text.indices[place(i)]);
  std::vector<PLIndex> starts;  // one for all the kashidas of a letter
  std::unique_copy(text.runIndices.begin(), text.runIndices.end(), std::back_inserter(starts));
  std::sort(starts.begin(), starts.end());

  // A deleted glyph before a letter, with the same character, holds the place of a kashida.
  std::vector<bool> opensPiece(size_t(count) + 1);
  for (PLIndex i = count - 1; i >= 0; --i) {
    opensPiece[i] =
        !isDeleted(i) || (opensPiece[i + 1] && text.indices[place(i)] == text.indices[place(i + 1)]);
  }

  std::vector<Piece> pieces;
  PLIndex first = 0, latest = text.start;
  bool shown = false;
  for (PLIndex i = 0; i < count; ++i) {
    latest = std::max(latest, text.indices[place(i)]);
    shown |= !isDeleted(i);
    // What was deleted belongs to the glyph before it, as the rest of a ligature does. So do marks: PDF
    // viewers take them for words of their own when they stand apart.
    const bool ends = i + 1 == count || (shown && firstFrom[i + 1] > latest && opensPiece[i + 1] &&
                                         !IsMarkAt(text, firstFrom[i + 1]));
    if (!ends) continue;
    const auto next = std::upper_bound(starts.begin(), starts.end(), latest);
    const PLIndex begin = std::clamp(firstFrom[first], text.start, textEnd);
    const PLIndex end = next == starts.end() ? textEnd : std::clamp(*next, begin, textEnd);
    const PLIndex a = place(first), b = place(i);
    pieces.push_back({std::min(a, b), std::max(a, b) + 1, {begin, end - begin}});
    first = i + 1;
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

// Control characters have no place in a document's text.
std::u16string Readable(std::u16string_view characters) {
  std::u16string text(characters);
  std::replace(text.begin(), text.end(), u'\t', u' ');
  std::erase_if(text, [](char16_t unit) { return unit < 0x20 || (unit >= 0x7F && unit < 0xA0); });
  return text;
}

// cairo takes them for invalid text, and would draw nothing more into the document.
std::u16string WithoutNoncharacters(std::u16string_view characters) {
  constexpr char16_t kReplacementCharacter = 0xFFFD;
  std::u16string text;
  for (size_t next = 0; next < characters.size();) {
    const size_t start = next;
    if (const char32_t character = PLNextCodePoint(characters, next); U_IS_UNICODE_NONCHAR(character)) {
      text += kReplacementCharacter;
    } else {
      text += characters.substr(start, next - start);
    }
  }
  return text;
}
}  // namespace

DocumentText::DocumentText(const DRFont* font, DRPoint em, const uint16_t* glyphs, const DRPoint* origins,
                           PLIndex count, const DRTextRecord* record)
    : fFont(font), fEm(em) {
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
  if (record->rightToLeft) fBlank = BlankGlyphOf(font);
  std::vector<Piece> pieces = PiecesOf(glyphs, count, *record);
  if (record->rightToLeft) std::reverse(pieces.begin(), pieces.end());
  for (const auto& [first, end, range] : pieces) {
    const std::u16string characters =
        Readable(record->characters.substr(size_t(range.location - record->start), size_t(range.length)));
    if (record->rightToLeft && fBlank && (characters.size() > 1 || end - first > 1)) {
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
void DocumentText::addFromRightToLeft(std::u16string_view characters, const uint16_t* glyphs,
                                      const DRPoint* origins, PLIndex first, PLIndex end) {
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
    addCluster(characters.substr(last), begin + addGlyphs(&fBlank, &next, 0, 1));
    characters = characters.substr(0, last);
    pen = next;
  }
  const int begin = addGlyphs(&fBlank, &pen, 0, 1);
  const int shown = addGlyphs(glyphs, origins, first, end);
  // Readers would take the room of kashidas for a gap between words, so the letter reaches across it.
  addCluster(characters,
             begin + shown + (letter < end - 1 ? addGlyphs(&fBlank, &origins[end - 1], 0, 1) : 0));
}

void DocumentText::show(cairo_t* cr) const {
  cairo_show_text_glyphs(cr, fText.data(), int(fText.size()), fGlyphs.data(), int(fGlyphs.size()),
                         fClusters.data(), int(fClusters.size()), {});
}

// Returns how many can be shown.
int DocumentText::addGlyphs(const uint16_t* glyphs, const DRPoint* origins, PLIndex first, PLIndex end) {
  const size_t before = fGlyphs.size();
  for (PLIndex i = first; i < end; ++i) {
    const auto [x, y] = origins[i];
    if (glyphs[i] != kDeletedGlyph && std::isfinite(x) && std::isfinite(y))
      fGlyphs.push_back({glyphs[i], x, y});
  }
  return int(fGlyphs.size() - before);
}

void DocumentText::addCluster(std::u16string_view characters, int glyphCount) {
  const std::string bytes = PLEncodeUTF8(WithoutNoncharacters(characters));
  if (bytes.empty() && !glyphCount) return;
  fText += bytes;
  fClusters.push_back({int(bytes.size()), glyphCount});
}
