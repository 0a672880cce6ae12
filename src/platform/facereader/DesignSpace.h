// The axes and named instances of a variable font, from its 'fvar' and 'avar' tables.
#pragma once

#include <span>
#include <vector>

#include "platform/facereader/TableView.h"

struct FRAxis {
  uint32_t tag;
  double minimum, standard, maximum;
  uint16_t nameID;
  bool hidden;
};

constexpr uint16_t kNoName = 0xFFFF;

struct FRNamedInstance {
  uint16_t styleNameID;
  uint16_t postScriptNameID;        // kNoName: none
  std::vector<double> coordinates;  // in axis order
};

std::vector<FRAxis> ReadAxes(TableView fvar);
std::vector<FRNamedInstance> ReadNamedInstances(TableView fvar);

// A coordinate inside the axis's range, as exact as a font file can say it.
double LimitedToAxis(double value, const FRAxis& axis);

// Normalized coordinates: -1 to 1 in 16.16 for each axis, with 0 at the default, mapped through 'avar'.
std::vector<int32_t> NormalizedCoordinates(std::span<const FRAxis> axes, std::span<const double> coordinates,
                                           TableView avar);
