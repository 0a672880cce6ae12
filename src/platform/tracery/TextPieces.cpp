#include "platform/tracery/TextPieces.h"

#include <quillet/QLGlyphStorage.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <utility>

#include "platform/plinth/PLUnicode.h"
#include "platform/tracery/DocumentCharacters.h"

namespace {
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

struct Cut {
  size_t firstGlyph, endGlyph;
  PLRange characters;
};

// Glyphs are in the order of reading, and so are the cuts.
std::vector<Cut> CutsOf(std::span<const PlacedGlyph> glyphs, const DRTextRecord& text) {
  const PLIndex textEnd = text.end();
  const size_t count = glyphs.size();
  // The first character of all glyphs from here on. Some scripts change the order of their glyphs.
  std::vector<PLIndex> firstFrom(count + 1, textEnd);
  for (size_t i = count; i-- > 0;) firstFrom[i] = std::min(firstFrom[i + 1], glyphs[i].character);

  // A deleted glyph before a letter, with the same character, holds the place of a kashida.
  const auto opensPiece = [&](size_t i) {
    while (glyphs[i].id == kQLDeletedGlyph && i + 1 < count && glyphs[i].character == glyphs[i + 1].character)
      ++i;
    return glyphs[i].id != kQLDeletedGlyph;
  };

  std::vector<Cut> cuts;
  cuts.reserve(count);
  size_t first = 0;
  PLIndex latest = firstFrom[0], begin = std::clamp(firstFrom[0], text.start, textEnd);
  bool shown = false;
  for (size_t i = 0; i < count; ++i) {
    latest = std::max(latest, glyphs[i].character);
    shown |= glyphs[i].id != kQLDeletedGlyph;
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

std::vector<Cut> CutsFromLeftToRight(std::span<const PlacedGlyph> glyphs, const DRTextRecord& text) {
  if (!text.rightToLeft) return CutsOf(glyphs, text);
  const std::vector<PlacedGlyph> asRead(glyphs.rbegin(), glyphs.rend());
  std::vector<Cut> cuts = CutsOf(asRead, text);
  std::ranges::reverse(cuts);
  for (Cut& cut : cuts) cut = {glyphs.size() - cut.endGlyph, glyphs.size() - cut.firstGlyph, cut.characters};
  return cuts;
}

TextPiece PieceOf(const Cut& cut, std::span<const PlacedGlyph> glyphs, const DRTextRecord& text) {
  TextPiece piece{
      cut.characters.location,
      text.characters.substr(size_t(cut.characters.location - text.start), size_t(cut.characters.length)),
      glyphs.subspan(cut.firstGlyph, cut.endGlyph - cut.firstGlyph), nullptr};
  piece.letter = text.rightToLeft ? &piece.glyphs.back() : &piece.glyphs.front();
  while (piece.letter > &piece.glyphs.front() && piece.letter->id == kQLDeletedGlyph) --piece.letter;
  return piece;
}

// As viewers see it.
struct Extent {
  double end;        // of the last glyph
  double lastBegin;  // of the glyph that begins last
};

Extent ExtentOf(const TextPiece& piece) {
  Extent extent{piece.letter->end, piece.letter->begin};
  for (const PlacedGlyph& glyph : piece.glyphs) {
    if (glyph.id != kQLDeletedGlyph) extent = {glyph.end, std::max(extent.lastBegin, glyph.begin)};
  }
  return extent;
}
}  // namespace

bool TextPiece::hasOneGlyph() const {
  return std::ranges::count_if(glyphs, [](const auto& glyph) { return glyph.id != kQLDeletedGlyph; }) == 1;
}

std::vector<TextPiece> TextPiecesOf(std::span<const PlacedGlyph> glyphs, const DRTextRecord& text,
                                    std::optional<double> end) {
  const std::vector<Cut> cuts = CutsFromLeftToRight(glyphs, text);
  std::vector<TextPiece> pieces;
  pieces.reserve(cuts.size());
  bool isWord = false, isSpread = false;
  Extent last{};
  for (const Cut& cut : cuts) {
    const TextPiece piece = PieceOf(cut, glyphs, text);
    const Extent extent = ExtentOf(piece);
    const double begin = piece.letter->begin;
    const bool goesOn = std::exchange(isWord, !IsSpaceInDocument(piece.characters)) && isWord;
    isSpread = goesOn && !text.rightToLeft && (isSpread || begin - last.end > kSurelyTextGap);
    if (isSpread || (goesOn && !text.rightToLeft && last.lastBegin > begin)) {
      // Some viewers would show spaces in the word, others put its letters in the order in which they begin.
      TextPiece& word = pieces.back();
      word.characters = {word.characters.data(), word.characters.size() + piece.characters.size()};
      word.glyphs = {word.glyphs.data(), word.glyphs.size() + piece.glyphs.size()};
    } else {
      if (goesOn) pieces.back().next = begin;
      pieces.push_back(piece);
    }
    last = extent;
  }
  if (isWord) pieces.back().next = end;
  return pieces;
}
