#include "shaping/marks/MarkPlacement.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>

namespace {

// Class 2, which Unicode leaves free, is for marks that enclose their base or lie within it.
constexpr MarkPlacement kPlacements[] = {
    {1, MarkPlacement::Center, MarkPlacement::Through, false, true},
    {2, MarkPlacement::Center, MarkPlacement::Middle, false, true},
    {200, MarkPlacement::Left, MarkPlacement::Below, false, true},
    {202, MarkPlacement::Center, MarkPlacement::Below, false, true},
    {204, MarkPlacement::Right, MarkPlacement::Below, false, true},
    {208, MarkPlacement::BeforeLeft, MarkPlacement::Bottom, false, true},
    {210, MarkPlacement::BeyondRight, MarkPlacement::Bottom, false, true},
    {212, MarkPlacement::Left, MarkPlacement::Above, false, true},
    {214, MarkPlacement::Center, MarkPlacement::Above, false, true},
    {216, MarkPlacement::Right, MarkPlacement::Above, false, true},
    {218, MarkPlacement::Left, MarkPlacement::Below, true, true},
    {220, MarkPlacement::Center, MarkPlacement::Below, true, true},
    {222, MarkPlacement::Right, MarkPlacement::Below, true, true},
    {224, MarkPlacement::BeforeLeft, MarkPlacement::Bottom, false, false},
    {226, MarkPlacement::BeyondRight, MarkPlacement::Bottom, false, false},
    {228, MarkPlacement::Left, MarkPlacement::Above, true, true},
    {230, MarkPlacement::Center, MarkPlacement::Above, true, true},
    {232, MarkPlacement::Right, MarkPlacement::Above, true, true},
    {233, MarkPlacement::Double, MarkPlacement::Below, true, true},
    {234, MarkPlacement::Double, MarkPlacement::Above, true, true},
};

// The fixed-position combining classes, below 133, belong to single marks. They map to these positional
// classes; 0 is none.
uint8_t ResolveCombiningClass(uint8_t combiningClass) {
  static constexpr struct {
    uint8_t first, last, place;
  } kClasses[] = {
      {1, 1, 1},       {7, 7, 220},     {8, 8, 226},     {9, 18, 220},    {19, 19, 228},
      {20, 20, 220},   {21, 21, 2},     {22, 22, 220},   {23, 23, 230},   {24, 24, 232},
      {25, 25, 228},   {26, 28, 230},   {29, 29, 220},   {30, 31, 230},   {32, 32, 220},
      {33, 36, 230},   {84, 84, 232},   {91, 91, 220},   {103, 103, 222}, {107, 107, 232},
      {118, 118, 220}, {122, 122, 230}, {129, 129, 220}, {130, 130, 230}, {132, 132, 220},
  };
  if (combiningClass == 240) return 220;
  if (combiningClass >= 133) return combiningClass;
  for (const auto& range : kClasses)
    if (combiningClass >= range.first && combiningClass <= range.last) return range.place;
  return 0;
}

// They have no combining class.
bool IsEnclosing(char32_t character) { return u_charType(UChar32(character)) == U_ENCLOSING_MARK; }

}  // namespace

Slant::Slant(const TFont& font) : fFont(font) {
  const StrikeMetrics& metrics = font.InitStrikeMetrics();
  if (metrics.slant != 0 && metrics.scale.y != 0) fRatio = metrics.slant / metrics.scale.y;
}

DRRect Slant::UprightInkOf(uint16_t glyph) const {
  DRRect ink;
  if (fRatio == 0) {
    fFont.GetBoundingBoxesForGlyphs(&glyph, &ink, 1, kQLFontOrientationDefault);
  } else {
    const DRAffineTransform upright{1, 0, -fRatio, 1, 0, 0};
    fFont.GetBoundingBoxesForGlyphs(&upright, kQLRenderingStyleIdeal, &glyph, &ink, 1,
                                    kQLFontOrientationDefault);
  }
  return ink;
}

bool HideEachOther(DRRect box, DRRect other) {
  const DRSize common = DRRectIntersection(box, other).size;
  return common.width > std::min(box.size.width, other.size.width) / 2 &&
         common.height > std::min(box.size.height, other.size.height) / 2;
}

const MarkPlacement* MarkPlacement::OfCharacter(char32_t character) {
  const uint8_t combiningClass =
      IsEnclosing(character) ? 2 : ResolveCombiningClass(u_getCombiningClass(UChar32(character)));
  const auto found = std::find_if(std::begin(kPlacements), std::end(kPlacements),
                                  [=](const MarkPlacement& p) { return p.combiningClass == combiningClass; });
  return found == std::end(kPlacements) ? nullptr : found;
}

DRPoint MarkPlacement::OffsetOn(DRRect letter, double advance, DRRect mark, double distance) const {
  DRPoint offset = letter.origin;
  const double right = letter.origin.x + letter.size.width, top = letter.origin.y + letter.size.height;
  if (letter.size.width > 0) {
    switch (across) {
      case Left:
        offset.x -= mark.origin.x;
        break;
      case Right:
        offset.x = right - mark.origin.x - mark.size.width;
        break;
      case Center:
        // Marks above, below and through the base are centred on its advance.
        if (IsCentered() && advance > 0) {
          offset.x = (advance - mark.size.width) * 0.5 - mark.origin.x;
        } else {
          offset.x += (letter.size.width - mark.size.width) * 0.5 - mark.origin.x;
        }
        break;
      case BeforeLeft:
        offset.x = touchesBox ? offset.x - mark.size.width : -mark.size.width;
        break;
      case BeyondRight:
        offset.x = touchesBox ? right - mark.origin.x : right;
        break;
      case Double:
        break;
    }
  }
  if (letter.size.height > 0) {
    switch (up) {
      case Above:
        offset.y = top - mark.origin.y + distance;
        break;
      case Below:
        offset.y -= mark.origin.y + mark.size.height + distance;
        break;
      case Through:
        // A stroke keeps its height, so that it is one line through all letters of a word.
        if (mark.size.width > mark.size.height) {
          offset.y = 0;
          break;
        }
        [[fallthrough]];
      case Middle:
        offset.y += (letter.size.height - mark.size.height) * 0.5 - mark.origin.y;
        break;
      case Bottom:
        break;
    }
  }
  return offset;
}
