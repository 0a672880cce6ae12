// The fixed-point numbers of font files: 16.16 and 2.14.
#pragma once

#include <cmath>
#include <cstdint>

constexpr int32_t kFixedOne = 0x10000;

constexpr double DoubleOf(int32_t fixed) { return fixed / 65536.0; }

inline int32_t FixedOf(double value) {
  return int32_t(std::fmin(std::fmax(std::round(value * kFixedOne), INT32_MIN), INT32_MAX));
}

// Halves go away from zero.
constexpr int64_t DividedAndRounded(int64_t dividend, int64_t divisor) {
  const int64_t half = divisor / 2;
  return (dividend < 0 ? dividend - half : dividend + half) / divisor;
}
