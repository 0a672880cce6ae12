// Functions of layout that are declared but not written yet: each answers "none". They are weak, so the real
// ones take their place as they come. When all have come, this file goes.
#include "layout/model/TLine.h"
#include "layout/typesetting/TRunEncoder.h"

#define UNWRITTEN [[gnu::weak]]

UNWRITTEN void TLine::CachePositions() const {}
UNWRITTEN std::pair<PLIndex, double> TLine::GetLeftHangersGlyphCountAndWidth(const uint64_t*) const {
  return {};
}
UNWRITTEN std::pair<PLIndex, double> TLine::GetRightHangersGlyphCountAndWidth(const uint64_t*) const {
  return {};
}
UNWRITTEN std::pair<PLIndex, double> TLine::GetLeftPartialHangingGlyphCountAndWidth(const uint64_t*) const {
  return {};
}
UNWRITTEN std::pair<PLIndex, double> TLine::GetRightPartialHangingGlyphCountAndWidth(const uint64_t*) const {
  return {};
}
UNWRITTEN TRun::Whitespace TLine::GetTrailingWhitespace() const { return {}; }
UNWRITTEN void TLine::SetTrailingWhitespaceLevel(uint8_t) {}
UNWRITTEN std::pair<PLIndex, double> TRun::GetLeftHangersGlyphCountAndWidth(PLIndex, uint64_t,
                                                                            const TCharStream&, int) const {
  return {};
}
UNWRITTEN std::pair<PLIndex, double> TRun::GetRightHangersGlyphCountAndWidth(PLIndex, uint64_t,
                                                                             const TCharStream&, int) const {
  return {};
}
UNWRITTEN std::pair<PLIndex, double> TRun::GetLeftWhitespaceGlyphCountAndWidth() const { return {}; }
UNWRITTEN DRRect TRun::GetImageBounds(DRContext*, PLRange, double&, double&) const { return {}; }
UNWRITTEN void TRun::CacheGlyphPositions(double&, double&) const {}
UNWRITTEN TPLRef<const PLObject> TRunEncoder::Encode(_QLGlyphStorage*, PLRange, uint32_t,
                                                     const PLDictionary*) const {
  return nullptr;
}
