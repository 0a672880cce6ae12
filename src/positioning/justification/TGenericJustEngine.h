// Limits for fonts that have none of their own: spaces give way first, then the gaps between letters.
#pragma once

#include "positioning/justification/TJustEngineImplementation.h"

class TGenericJustEngine final : public TJustEngineImplementation {
 public:
  using TJustEngineImplementation::TJustEngineImplementation;

  bool GenerateMaximas(const Request& request, JustMaximaList& maxima, bool& pendingBoundary) override;
};
