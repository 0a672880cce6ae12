#include "shaping/FontEngineData.h"

TFont::EngineData& TFont::GetEngineData() const {
  return static_cast<EngineData&>(*fEngineData.get([this] { return std::make_unique<EngineData>(*this); }));
}
