// Binary test data, and damaged copies of it.
#pragma once

#include <random>
#include <span>
#include <string>

inline std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (size_t i = 0; i < hex.size(); i += 2)
    bytes += char(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  return bytes;
}

inline std::span<const std::byte> SpanOf(const std::string& bytes) { return std::as_bytes(std::span(bytes)); }
inline std::string StringOf(std::span<const std::byte> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Copies with a few bytes changed, and some that are cut short. The same ones each time.
template <class Use>
void ForEachDamagedCopy(const std::string& original, int count, const Use& use) {
  std::minstd_rand random;
  for (int i = 0; i < count; ++i) {
    std::string copy = original;
    for (int changes = 1 + i % 3; changes > 0; --changes)
      copy[random() % copy.size()] = char(i % 4 ? random() : 0xFF);
    use(i % 8 ? copy : copy.substr(0, random() % copy.size()));
  }
}
