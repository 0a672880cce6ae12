// A face's traits as numbers, for comparing one with another.
#pragma once

#include <cstdint>

struct TTraitsValues {
  uint32_t symbolic = 0;
  double weight = 0;  // -1 to 1, 0 is regular
  double width = 0;
  double slant = 0;

  friend bool operator==(const TTraitsValues&, const TTraitsValues&) = default;
};
