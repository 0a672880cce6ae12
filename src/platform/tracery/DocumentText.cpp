#include "platform/tracery/DocumentText.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>

#include "platform/plinth/PLUnicode.h"
#include "platform/tracery/DRFont.h"

namespace {
// PDF viewers take a tenth of an em for a space between words, and ems are not quite the same for all.
constexpr double kGap = 0.05;
constexpr double kSurelyGap = 0.09;  // between letters from left to right, whose places are exact
// Viewers that don't know of pieces, but only of a text for each glyph, show a space from here on.
constexpr double kSpace = 0.15;

struct Cut {
  PLIndex firstGlyph, endGlyph;
  PLRange characters;
};

// Marks, and joiners but for those from right to left, which viewers read better by themselves.
bool BelongsToLetterBefore(const DRTextRecord& text, PLIndex index) {
  constexpr char16_t kFirstMark = 0x300;
  if (index < text.start || index >= text.end()) return false;
  size_t at = size_t(index - text.start);
  const uint32_t kinds = text.rightToLeft ? U_GC_M_MASK : U_GC_M_MASK | U_GC_CF_MASK;
  return text.characters[at] >= kFirstMark &&
         U_GET_GC_MASK(UChar32(PLNextCodePoint(text.characters, at))) & kinds;
}

// Where the characters of the glyph end that begins last: at those of another glyph of the run.
PLIndex EndOfLast(const DRTextRecord& text, PLIndex index) {
  PLIndex end = text.end();
  for (const PLIndex start : text.runIndices) {
    if (start > index) end = std::min(end, start);
  }
  return end;
}

// Glyphs and indices are in the order of reading, and so are the cuts.
std::vector<Cut> CutsOf(const uint16_t* glyphs, const PLIndex* indices, PLIndex count,
                        const DRTextRecord& text) {
  const PLIndex textEnd = text.end();
  // The first character of all glyphs from here on. Some scripts change the order of their glyphs.
  std::vector<PLIndex> firstFrom(size_t(count) + 1, textEnd);
  for (PLIndex i = count - 1; i >= 0; --i) firstFrom[i] = std::min(firstFrom[i + 1], indices[i]);

  // A deleted glyph before a letter, with the same character, holds the place of a kashida.
  const auto opensPiece = [&](PLIndex i) {
    while (glyphs[i] == kQLDeletedGlyph && i + 1 < count && indices[i] == indices[i + 1]) ++i;
    return glyphs[i] != kQLDeletedGlyph;
  };

  std::vector<Cut> cuts;
  cuts.reserve(size_t(count));
  PLIndex first = 0, latest = firstFrom[0], begin = std::clamp(firstFrom[0], text.start, textEnd);
  bool shown = false;
  for (PLIndex i = 0; i < count; ++i) {
    latest = std::max(latest, indices[i]);
    shown |= glyphs[i] != kQLDeletedGlyph;
    // What was deleted belongs to the glyph before it, as the rest of a ligature does. So do marks: PDF
    // viewers take them for words of their own when they stand apart.
    PLIndex next = firstFrom[i + 1];
    if (i + 1 == count) {
      next = EndOfLast(text, latest);
    } else if (!shown || next <= latest || !opensPiece(i + 1) || BelongsToLetterBefore(text, next)) {
      continue;
    }
    const PLIndex end = std::clamp(next, begin, textEnd);
    cuts.push_back({first, i + 1, {begin, end - begin}});
    first = i + 1;
    begin = end;
    shown = false;
  }
  return cuts;
}

std::vector<Cut> CutsFromLeftToRight(const uint16_t* glyphs, PLIndex count, const DRTextRecord& text) {
  if (!text.rightToLeft) return CutsOf(glyphs, text.indices, count, text);
  const std::vector<uint16_t> readGlyphs(std::reverse_iterator(glyphs + count),
                                         std::reverse_iterator(glyphs));
  const std::vector<PLIndex> readIndices(std::reverse_iterator(text.indices + count),
                                         std::reverse_iterator(text.indices));
  std::vector<Cut> cuts = CutsOf(readGlyphs.data(), readIndices.data(), count, text);
  std::ranges::reverse(cuts);
  for (Cut& cut : cuts) cut = {count - cut.endGlyph, count - cut.firstGlyph, cut.characters};
  return cuts;
}

// Without ink, and if there is one, without width: many fonts draw the characters that join letters or keep
// them apart.
constexpr std::u16string_view kBlanks = u"\u200B\u200C\u200D\uFEFF ";

uint16_t BlankGlyphOf(const DRFont* font, std::u16string_view characters) {
  for (const char16_t& character : characters) {
    uint16_t glyph = 0;
    DRRect ink;
    DRFontGetGlyphsForUnichars(font, &character, &glyph, 1);
    if (glyph && DRFontGetGlyphBBoxes(font, &glyph, 1, &ink) && !(ink.size.width > 0)) return glyph;
  }
  return 0;
}

// Also a control, which has no place in the text.
bool IsSpace(std::u16string_view characters) {
  const char16_t first = characters.empty() ? ' ' : characters.front();
  return first <= ' ' || (first >= 0x7F && u_isUWhiteSpace(first));
}

bool IsOneCharacter(std::u16string_view characters) {
  size_t next = 0;
  if (!characters.empty()) PLNextCodePoint(characters, next);
  return next == characters.size();
}

// They have no place in a document's text, but for the tab.
bool IsControl(char32_t c) { return (c < 0x20 && c != '\t') || (c >= 0x7F && c < 0xA0); }
}  // namespace

DocumentText::DocumentText(const DRFont* font, DRPoint em, const uint16_t* glyphs, const DRPoint* origins,
                           PLIndex count, const DRTextRecord* record, const DRAffineTransform& toPixels)
    : fFont(font), fEm(em), fToPixels(toPixels) {
  fGlyphs.reserve(size_t(count));
  fClusters.reserve(size_t(count));
  if (!record) {
    std::u16string characters(size_t(DRFontGetMaxUnichars(font)), 0);
    for (PLIndex i = 0; i < count; ++i) {
      size_t first = 0;
      const PLIndex units = DRFontGetUnicharsForGlyph(font, glyphs[i], characters.data());
      if (units) PLNextCodePoint(characters, first);
      addCluster(std::u16string_view(characters).substr(0, first), addGlyph(glyphs[i], origins[i]));
    }
    return;
  }
  fText.reserve(record->characters.size() * 3);
  fBlank = BlankGlyphOf(font, kBlanks);
  fSpace = BlankGlyphOf(font, u" ");
  const std::vector<PlacedGlyph> run = placed(glyphs, origins, count);
  for (const Piece& piece : piecesOf(run, glyphs, *record)) {
    if (piece.characters.empty()) {
      fWithoutText.insert(fWithoutText.end(), piece.glyphs.begin(), piece.glyphs.end());
    } else if (record->rightToLeft && fBlank && (!hasOneGlyph(piece) || !IsOneCharacter(piece.characters))) {
      addFromRightToLeft(piece);
    } else {
      const int bridge = piece.before ? addGlyph(fBlank, pointAt(*piece.before, *piece.letter)) : 0;
      addCluster(piece.characters, bridge + addGlyphs(piece));
    }
  }
}

bool DocumentText::isWhitespace() const {
  UChar32 character = ' ';
  for (int32_t next = 0; next < int32_t(fText.size()) && u_isUWhiteSpace(character);)
    U8_NEXT(fText.data(), next, int32_t(fText.size()), character);
  return u_isUWhiteSpace(character);
}

std::vector<DocumentText::PlacedGlyph> DocumentText::placed(const uint16_t* glyphs, const DRPoint* origins,
                                                            PLIndex count) const {
  std::vector<double> widths(static_cast<size_t>(count));
  FRFontGetGlyphIdealAdvanceWidths(fFont->parserFont, glyphs, widths.data(), count);
  const double em = DRFontGetUnitsPerEm(fFont), square = fEm.x * fEm.x + fEm.y * fEm.y;
  std::vector<PlacedGlyph> run;
  run.reserve(widths.size());
  for (size_t i = 0; i < widths.size(); ++i) {
    const double begin = (origins[i].x * fEm.x + origins[i].y * fEm.y) / square;
    run.push_back({glyphs[i], origins[i], begin, begin + widths[i] / em});
  }
  return run;
}

std::vector<DocumentText::Piece> DocumentText::piecesOf(std::span<const PlacedGlyph> run,
                                                        const uint16_t* glyphs,
                                                        const DRTextRecord& text) const {
  const std::vector<Cut> cuts = CutsFromLeftToRight(glyphs, PLIndex(run.size()), text);
  std::vector<Piece> pieces;
  pieces.reserve(cuts.size());
  bool isWord = false;
  for (const Cut& cut : cuts) {
    Piece piece{
        text.characters.substr(size_t(cut.characters.location - text.start), size_t(cut.characters.length)),
        run.subspan(size_t(cut.firstGlyph), size_t(cut.endGlyph - cut.firstGlyph))};
    piece.letter = text.rightToLeft ? &piece.glyphs.back() : &piece.glyphs.front();
    while (piece.letter > &piece.glyphs.front() && piece.letter->id == kQLDeletedGlyph) --piece.letter;
    piece.end = piece.letter->end;
    piece.lastEnd = piece.end;
    for (const PlacedGlyph& glyph : piece.glyphs) {
      if (glyph.id == kQLDeletedGlyph || (fSpace && glyph.id == fSpace)) continue;
      piece.end = std::max(piece.end, glyph.end);
      piece.lastEnd = glyph.end;
    }

    const bool goesOn = isWord && !IsSpace(piece.characters);
    isWord = !IsSpace(piece.characters);
    if (goesOn) {
      Piece& last = pieces.back();
      last.next = piece.letter->begin;
      const double gap = *last.next - last.lastEnd;
      if (!text.rightToLeft && gap <= kSurelyGap) {
        last.next.reset();
      } else if (!text.rightToLeft && fBlank && needsCharacters(last)) {
        last.next.reset();
        piece.before = last.end;
      } else if (!text.rightToLeft && (!fBlank || !needsCharacters(piece)) &&
                 (gap < kSpace || *last.next - last.end > kGap)) {
        // As one piece the letters need no blank glyph between them, which some viewers show as a character.
        last.characters = {last.characters.data(), last.characters.size() + piece.characters.size()};
        last.glyphs = {last.glyphs.data(), last.glyphs.size() + piece.glyphs.size()};
        last.end = piece.end;
        last.lastEnd = piece.lastEnd;
        last.next.reset();
        continue;
      }
    }
    pieces.push_back(piece);
  }
  // A word may go on in the next run.
  if (isWord && text.indices + run.size() == text.runIndices.data() + text.runIndices.size()) {
    Piece& last = pieces.back();
    const double next = run.back().begin + text.lastAdvance / std::hypot(fEm.x, fEm.y);
    if (text.rightToLeft || text.endsInCluster || next - last.lastEnd < kGap || !needsCharacters(last))
      last.next = next;
  }
  return pieces;
}

// Many viewers know only one text for each glyph. That of a ligature comes from a piece where it stands
// alone.
bool DocumentText::needsCharacters(const Piece& piece) const {
  std::u16string characters(size_t(DRFontGetMaxUnichars(fFont)), 0);
  return hasOneGlyph(piece) && DRFontGetUnicharsForGlyph(fFont, piece.letter->id, characters.data()) == 0;
}

bool DocumentText::hasOneGlyph(const Piece& piece) {
  const auto isShown = [](const PlacedGlyph& glyph) { return glyph.id != kQLDeletedGlyph; };
  return std::ranges::count_if(piece.glyphs, isShown) == 1;
}

// At the height of a glyph.
DRPoint DocumentText::pointAt(double place, const PlacedGlyph& glyph) const {
  const double distance = place - glyph.begin;
  return {glyph.origin.x + distance * fEm.x, glyph.origin.y + distance * fEm.y};
}

// PDF viewers reverse the glyphs of a right-to-left line, but not the characters of one glyph. So each
// character of a ligature, or of a base with marks, gets a share of the width, the last one on the left.
// Blank glyphs show where the shares begin and end, always on the baseline, which marks are not.
void DocumentText::addFromRightToLeft(const Piece& piece) {
  std::u16string characters(piece.characters);
  std::erase_if(characters, IsControl);
  const PlacedGlyph& letter = *piece.letter;
  const double share = (letter.end - letter.begin) / double(std::max(characters.size(), size_t(1)));
  double pen = letter.begin;
  while (characters.size() > 1) {
    const size_t last = characters.size() - (PLIsLowSurrogate(characters.back()) ? 2 : 1);
    if (last == 0) break;
    const int begin = addGlyph(fBlank, pointAt(pen, letter));
    pen += share;
    addCluster(std::u16string_view(characters).substr(last), begin + addGlyph(fBlank, pointAt(pen, letter)));
    characters.resize(last);
  }
  const int begin = addGlyph(fBlank, pointAt(pen, letter));
  addCluster(characters, begin + addGlyphs(piece));
}

void DocumentText::show(cairo_t* cr) const {
  const char* const text =
      fText.empty() ? "" : fText.data();  // with null, cairo would look for the characters
  cairo_show_text_glyphs(cr, text, int(fText.size()), fGlyphs.data(), int(fGlyphs.size()), fClusters.data(),
                         int(fClusters.size()), {});
}

int DocumentText::addGlyph(uint16_t glyph, DRPoint origin) {
  const auto [x, y] = DRTransformed(origin, fToPixels);
  if (glyph == kQLDeletedGlyph || !std::isfinite(x) || !std::isfinite(y)) return 0;
  fGlyphs.push_back({glyph, x, y});
  return 1;
}

// PDF viewers take a piece to end where its last glyph does, which for a mark is before its letter does. What
// is left of the letter would be a gap between words, so a blank glyph ends the piece.
int DocumentText::addGlyphs(const Piece& piece) {
  int count = 0;
  double end = HUGE_VAL;
  for (const PlacedGlyph& glyph : piece.glyphs) {
    if (count > 0 && fSpace && glyph.id == fSpace) continue;  // a joiner, which has no width
    if (!addGlyph(glyph.id, glyph.origin)) continue;
    end = glyph.end;
    ++count;
  }
  if (!fBlank || !piece.next || *piece.next - end < kGap) return count;
  double width;
  FRFontGetGlyphIdealAdvanceWidths(fFont->parserFont, &fBlank, &width, 1);
  return count + addGlyph(fBlank, pointAt(*piece.next - width / DRFontGetUnitsPerEm(fFont), *piece.letter));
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
