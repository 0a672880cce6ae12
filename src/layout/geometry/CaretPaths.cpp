// The paths of carets and selection highlights.
#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/tracery/DRPath.h"
#include "text/LineText.h"
#include "text/Ranges.h"

// At a bidi boundary the caret is split: there are two, each half as high as the line. The primary one is the
// upper.
TPLRef<DRPath> TLine::CopyCaretPath(PLIndex character) const {
  constexpr double kWidth = 1;
  if (!HasText(*this)) return nullptr;
  const auto [primary, secondary] = CharIndexToOffsets(character);
  const double height = fAscent + fDescent;
  auto path = PLMake<DRPath>();
  if (primary == secondary) {
    path->addRect({{primary, -fDescent}, {kWidth, height}});
  } else {
    path->addRect({{primary, height / 2 - fDescent}, {kWidth, height / 2}});
    path->addRect({{secondary, -fDescent}, {kWidth, height / 2}});
  }
  return path;
}

// From caret to caret, and as far as the line goes at its ends. A cluster is covered whole wherever the range
// touches it, and as high as its background. Neighbours share a rectangle. Without text there are only the
// glyphs.
TPLRef<DRPath> TLine::CopyHighlightPath(PLRange characters) const {
  characters = PLRangeIntersection(characters, fStringRange);
  if (characters.length == 0 || fRuns.empty()) return nullptr;
  auto path = PLMake<DRPath>();
  const BackgroundHeights heights = GetBackgroundHeights();
  struct Piece {
    double left, right;
  };
  std::optional<Piece> piece;
  const auto addPiece = [&] {
    if (piece)
      path->addRect(
          {{piece->left, -heights.descent}, {piece->right - piece->left, heights.ascent + heights.descent}});
  };
  const auto cover = [&](PLIndex first, PLIndex last, double left, double right) {
    if (first >= characters.end() || last < characters.location) return;
    constexpr double kSamePlace = 1e-6;
    if (piece && std::abs(left - piece->right) < kSamePlace) {
      piece->right = right;
    } else {
      addPiece();
      piece = {left, right};
    }
  };
  double x = -GetLeftHangingWidth();
  if (HasText(*this)) {
    const std::vector<CaretInfo>& carets = GetCarets();
    for (size_t i = 0; i + 1 < carets.size(); i += 2) {
      const CaretInfo &left = carets[i], &right = carets[i + 1];
      const auto [first, last] = std::minmax(left.character, right.character);
      cover(first, last, i == 0 ? x : left.offset, i + 2 == carets.size() ? x + fWidth : right.offset);
    }
    addPiece();
    return path;
  }
  for (const QLRun* object : fRuns) {
    const TStorageRange& glyphs = object->run().storageRange;
    x += object->run().InitialAdvance().width;
    for (PLIndex i = 0; i < glyphs.Length(); x += glyphs.AdvanceWidthAt(i++)) {
      const PLIndex first = glyphs.StringIndexAt(i);
      cover(first, first + glyphs.AttachmentCountAt(i), x, x + glyphs.AdvanceWidthAt(i));
    }
  }
  addPiece();
  return path;
}
