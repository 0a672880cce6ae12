// The public functions for the grapheme clusters of a line and their glyphs.
#include <quillet/QLLine.h>

#include <vector>

#include "layout/geometry/VisibleGlyphs.h"
#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLNumber.h"
#include "platform/tracery/DRPath.h"
#include "text/TLine.h"

namespace {

// Calls visit(run, glyph, visible) for the visible ones of some glyphs of the line: the run's place in the
// line, the glyph's place in it, and that among the visible ones.
template <class Visit>
void ForEachVisibleGlyph(const TLine& line, PLRange glyphs, const Visit& visit) {
  PLIndex before = 0;
  for (PLIndex run = 0; run < line.RunCount() && before < glyphs.end(); ++run) {
    const VisibleGlyphs visibleGlyphs(line.RunAt(run));
    PLIndex visible = 0;
    if (before + line.RunAt(run).GlyphCount() > glyphs.location) {
      visibleGlyphs.ForEachClipped({0, 0}, [&](PLIndex glyph) {
        if (glyphs.contains(before + glyph)) visit(run, glyph, visible);
        ++visible;
      });
    }
    before += line.RunAt(run).GlyphCount();
  }
}

TPLRef<PLArray> PlacesOf(const TLine& line, const TLine::Cluster& cluster) {
  std::vector<TPLRef<PLArray>> places;
  ForEachVisibleGlyph(line, cluster.glyphs, [&](PLIndex run, PLIndex, PLIndex glyph) {
    places.push_back(PLArray::Make({PLNumber::Make(run).get(), PLNumber::Make(glyph).get()}));
  });
  if (cluster.isRightToLeft) std::reverse(places.begin(), places.end());
  return PLArray::Make(places);
}

TPLRef<DRPath> OutlineOf(const TLine& line, const TLine::Cluster& cluster) {
  auto path = PLMake<DRPath>();
  ForEachVisibleGlyph(line, cluster.glyphs, [&](PLIndex index, PLIndex glyph, PLIndex) {
    const TRun& run = line.RunAt(index);
    const auto outline = run.Font().CreatePathForGlyph(run.storageRange.GlyphAt(glyph), nullptr);
    const TRun::Positions* const positions = run.GetPositions();
    if (!outline || !positions) return;
    const DRPoint position = positions->points[size_t(glyph)];
    path->add(*outline, {1, 0, 0, 1, position.x, position.y});
  });
  return path;
}

}  // namespace

PLRange QLLineGetRangeOfCharacterClusterAtIndex(QLLineRef object, PLIndex index, PLArrayRef* glyphs,
                                                DRPathRef* path) {
  if (glyphs) *glyphs = nullptr;
  if (path) *path = nullptr;
  if (!object || !object->object.StringRange().contains(index) || object->object.RunCount() == 0)
    return {kPLNotFound, 0};
  const TLine& line = object->object;
  const TLine::Cluster cluster =
      line.GetClusterRange(*line.Stream(), index, PLStringCharacterClusterType::ComposedCharacter);
  if (glyphs) *glyphs = PlacesOf(line, cluster).detach();
  if (path) *path = OutlineOf(line, cluster).detach();
  return cluster.characters;
}
