// Font files as bad disks and bad people make them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <random>
#include <vector>

// A few bytes changed, or the end cut off.
inline std::vector<std::byte> Damaged(std::vector<std::byte> font, std::mt19937& random) {
  const auto below = [&](size_t end) { return random() % end; };
  if (below(8) == 0) font.resize(below(font.size()));
  constexpr uint8_t kTelling[] = {0, 1, 0x7F, 0x80, 0xFF};
  for (size_t i = below(6); i > 0 && !font.empty(); --i) {
    font[below(font.size())] = std::byte(below(2) ? kTelling[below(std::size(kTelling))] : random());
  }
  return font;
}
