// Functions of layout that are declared but not written yet: each answers "none". They are weak, so the real
// ones take their place as they come. When all have come, this file goes.
#include "layout/model/TLine.h"
#include "layout/typesetting/TRunEncoder.h"

#define UNWRITTEN [[gnu::weak]]

UNWRITTEN void TLine::CachePositions() const {}
UNWRITTEN PLIndex TRun::FindBreak(PLIndex, double, const TCharStream&, TabMeasurementBehavior) const {
  return 0;
}
UNWRITTEN std::pair<PLIndex, double> TRun::GetLeftWhitespaceGlyphCountAndWidth() const { return {}; }
UNWRITTEN DRRect TRun::GetImageBounds(DRContext*, PLRange, double&, double&) const { return {}; }
UNWRITTEN void TRun::CacheGlyphPositions(double&, double&) const {}
UNWRITTEN TPLRef<const PLObject> TRunEncoder::Encode(_QLGlyphStorage*, PLRange, uint32_t,
                                                     const PLDictionary*) const {
  return nullptr;
}
