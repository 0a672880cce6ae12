#include "platform/tracery/DocumentText.h"

#include <quillet/QLGlyphStorage.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <cmath>

#include "platform/plinth/PLUnicode.h"
#include "platform/tracery/DocumentCharacters.h"

DocumentText::DocumentText(DocumentFont& font, DRPoint em, const uint16_t* glyphs, const DRPoint* origins,
                           PLIndex count, const DRTextRecord* record, const DRAffineTransform& toPixels)
    : fFont(font), fBlanks(font.blanks), fEm(em), fToPixels(toPixels) {
  fGlyphs.reserve(size_t(count));
  fClusters.reserve(size_t(count));
  if (record) {
    addRun(placed(glyphs, origins, count, *record), *record);
  } else {
    addCharactersOfFont(glyphs, origins, count);
  }
}

void DocumentText::addCharactersOfFont(const uint16_t* glyphs, const DRPoint* origins, PLIndex count) {
  const DRFont* const font = fFont.font;
  std::u16string characters(size_t(DRFontGetMaxUnichars(font)), 0);
  for (PLIndex i = 0; i < count; ++i) {
    size_t first = 0;
    const PLIndex units = DRFontGetUnicharsForGlyph(font, glyphs[i], characters.data());
    if (units) PLNextCodePoint(characters, first);
    addCluster(std::u16string_view(characters).substr(0, first), addGlyph(glyphs[i], origins[i]));
  }
}

static bool IsOneCharacter(std::u16string_view characters) {
  size_t next = 0;
  if (!characters.empty()) PLNextCodePoint(characters, next);
  return next == characters.size();
}

void DocumentText::addRun(const std::vector<PlacedGlyph>& run, const DRTextRecord& text) {
  fText.reserve(text.characters.size() * 3);
  std::optional<double> end;
  if (text.indices + run.size() == text.runIndices.data() + text.runIndices.size())
    end = run.back().begin + text.lastAdvance / std::hypot(fEm.x, fEm.y);
  const bool hasEdges = text.rightToLeft && fBlanks.edge.id;
  for (const TextPiece& piece : TextPiecesOf(run, text, end)) {
    if (piece.characters.empty()) {
      fWithoutText.insert(fWithoutText.end(), piece.glyphs.begin(), piece.glyphs.end());
    } else if (hasEdges && !(piece.hasOneGlyph() && IsOneCharacter(piece.characters))) {
      addFromRightToLeft(piece);
    } else {
      addCluster(piece.characters, addGlyphs(piece, text.rightToLeft ? kTextGap : kSurelyTextGap));
      if (piece.glyphs.size() > 1 && !text.rightToLeft) fFont.samples.add(piece);
    }
  }
  if (end && text.spaceFollows && !text.rightToLeft) addSpace(pointAt(*end, run.back()));
}

bool DocumentText::isWhitespace() const {
  UChar32 character = ' ';
  for (int32_t next = 0; next < int32_t(fText.size()) && u_isUWhiteSpace(character);)
    U8_NEXT(fText.data(), next, int32_t(fText.size()), character);
  return u_isUWhiteSpace(character);
}

std::vector<PlacedGlyph> DocumentText::placed(const uint16_t* glyphs, const DRPoint* origins, PLIndex count,
                                              const DRTextRecord& text) const {
  // Joiners may have the glyph of a space, but no width. From right to left they stand for themselves.
  const uint16_t joiner = text.rightToLeft ? kQLDeletedGlyph : fBlanks.space.id;
  const auto isJoiner = [&](PLIndex index) {
    const size_t at = size_t(index - text.start);
    return at < text.characters.size() && text.characters[at] != ' ' &&
           u_hasBinaryProperty(text.characters[at], UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
  };
  std::vector<double> widths(static_cast<size_t>(count));
  FRFontGetGlyphIdealAdvanceWidths(fFont.font->parserFont, glyphs, widths.data(), count);
  const double em = DRFontGetUnitsPerEm(fFont.font), square = fEm.x * fEm.x + fEm.y * fEm.y;
  std::vector<PlacedGlyph> run;
  run.reserve(widths.size());
  for (size_t i = 0; i < widths.size(); ++i) {
    const double begin = (origins[i].x * fEm.x + origins[i].y * fEm.y) / square;
    const bool isDeleted = glyphs[i] == joiner && isJoiner(text.indices[i]);
    run.push_back({isDeleted ? kQLDeletedGlyph : glyphs[i], text.indices[i], origins[i], begin,
                   begin + widths[i] / em});
  }
  return run;
}

// At the height of a glyph.
DRPoint DocumentText::pointAt(double place, const PlacedGlyph& glyph) const {
  const double distance = place - glyph.begin;
  return {glyph.origin.x + distance * fEm.x, glyph.origin.y + distance * fEm.y};
}

// PDF viewers reverse the glyphs of a right-to-left line, but not the characters of one glyph. So a ligature
// of two letters stands for the last one, on the left, and a blank glyph for the first. Otherwise each
// character gets a share of the width, between blank glyphs on the baseline, which marks are not.
void DocumentText::addFromRightToLeft(const TextPiece& piece) {
  std::u16string characters(piece.characters);
  std::erase_if(characters, IsControlInDocument);
  const PlacedGlyph& letter = *piece.letter;
  const bool isLigature = piece.hasOneGlyph() && characters.size() == 2 && u_isalpha(characters[1]);
  const bool isFollowed = !piece.next || *piece.next - letter.end < kTextGap;
  if (isLigature && isFollowed && fBlanks.letter.id) {
    addCluster(characters.substr(1), addGlyph(letter.id, letter.origin));
    addCluster(characters.substr(0, 1), addGlyph(fBlanks.letter.id, pointAt(letter.end, letter)));
    return;
  }
  const double share = (letter.end - letter.begin) / double(std::max(characters.size(), size_t(1)));
  double pen = letter.begin;
  while (characters.size() > 1) {
    const size_t last = characters.size() - (PLIsLowSurrogate(characters.back()) ? 2 : 1);
    if (last == 0) break;
    const int begin = addGlyph(fBlanks.edge.id, pointAt(pen, letter));
    pen += share;
    addCluster(std::u16string_view(characters).substr(last), begin + addEdge(pen, letter));
    characters.resize(last);
  }
  const int begin = addGlyph(fBlanks.edge.id, pointAt(pen, letter));
  addCluster(characters, begin + addGlyphs(piece, kTextGap));
}

void DocumentText::show(cairo_t* cr) const {
  cairo_show_text_glyphs(cr, fText.data(), int(fText.size()), fGlyphs.data(), int(fGlyphs.size()),
                         fClusters.data(), int(fClusters.size()), {});
}

int DocumentText::addGlyph(uint16_t glyph, DRPoint origin) {
  const auto [x, y] = DRTransformed(origin, fToPixels);
  if (glyph == kQLDeletedGlyph || !std::isfinite(x) || !std::isfinite(y)) return 0;
  fGlyphs.push_back({glyph, x, y});
  return 1;
}

// PDF viewers take a piece to end where its last glyph does, which for a mark is before its letter does. What
// is left of the letter would be a gap between words, so a blank glyph ends the piece.
int DocumentText::addGlyphs(const TextPiece& piece, double smallestGap) {
  int count = 0;
  double end = HUGE_VAL;
  for (const PlacedGlyph& glyph : piece.glyphs) {
    if (!addGlyph(glyph.id, glyph.origin)) continue;
    end = glyph.end;
    ++count;
  }
  const bool hasGap = piece.next && *piece.next - end >= smallestGap;
  return count + (hasGap ? addEdge(*piece.next, *piece.letter) : 0);
}

int DocumentText::addEdge(double end, const PlacedGlyph& glyph) {
  const auto [id, width] = fBlanks.edge;
  return id ? addGlyph(id, pointAt(end - width, glyph)) : 0;
}

// Cairo drops a run of spaces, which has no ink, and some viewers see no space in a gap.
void DocumentText::addSpace(DRPoint origin) {
  if (fBlanks.space.id) addCluster(u" ", addGlyph(fBlanks.space.id, origin));
}

void DocumentText::addCluster(std::u16string_view characters, int glyphCount) {
  const size_t before = fText.size();
  if (characters.size() == 1 && characters[0] > ' ' && characters[0] < 0x7F) {  // most text
    fText.push_back(char(characters[0]));
  } else {
    AppendForDocument(characters, fText);
  }
  const int byteCount = int(fText.size() - before);
  if (byteCount || glyphCount) fClusters.push_back({byteCount, glyphCount});
}
