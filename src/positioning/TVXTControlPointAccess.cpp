/*
 * Fetches the control points of a glyph and keeps them until another glyph is asked for.
 */
#include "positioning/TVXTControlPointAccess.h"

#include "faces/TBaseFont.h"

TVXTControlPointAccess::TVXTControlPointAccess(const TBaseFont& face)
    : fParserFont(DRFontGetParserFont(face.GetInitializedGraphicsFont())) {}

DRPoint TVXTControlPointAccess::GetControlPointCoordinates(uint16_t glyph, uint16_t point) const {
  if (fGlyph != glyph) {
    const auto fetch = [&] {
      return size_t(FRFontGetControlPoints(fParserFont, glyph, fPoints.data(), std::ssize(fPoints)));
    };
    const size_t room = std::max(fPoints.size(), kUsualPointCount);
    fPoints.resize(room);
    fPoints.resize(fetch());
    // The count can exceed the room that was offered; the vector has grown to it by now, so a
    // second call gets them all.
    if (fPoints.size() > room) fetch();
    fGlyph = glyph;
  }
  return point < fPoints.size() ? fPoints[point] : DRPoint();
}
