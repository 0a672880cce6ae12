// The two ends of a decoder. Neither goes past its bytes: it fails instead, and stays failed.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>

class LittleEndianReader {
 public:
  explicit LittleEndianReader(std::span<const std::byte> bytes) : fRest(bytes) {}

  bool failed() const { return fFailed; }
  std::span<const std::byte> rest() const { return fRest; }

  std::span<const std::byte> take(size_t count) {
    if (count > fRest.size()) {
      fFailed = true;
      return fRest = {};
    }
    const auto taken = fRest.first(count);
    fRest = fRest.subspan(count);
    return taken;
  }
  template <class Number>
  Number read() {  // 0 after the end
    uint64_t value = 0;
    const auto bytes = take(sizeof(Number));
    for (size_t i = 0; i < bytes.size(); ++i) value |= uint64_t(bytes[i]) << 8 * i;
    return Number(value);
  }

 private:
  std::span<const std::byte> fRest;
  bool fFailed = false;
};

// The output of an LZ77 decoder: literals, and matches that repeat what came before.
class MatchWriter {
 public:
  explicit MatchWriter(std::span<std::byte> output) : fOutput(output) {}

  bool failed() const { return fFailed; }
  size_t written() const { return fWritten; }

  void literals(std::span<const std::byte> bytes) {
    fFailed |= bytes.size() > room();
    if (fFailed) return;
    std::ranges::copy(bytes, fOutput.data() + fWritten);
    fWritten += bytes.size();
  }
  // A match may overlap what it writes.
  void match(size_t distance, size_t length) {
    fFailed |= length > 0 && (distance == 0 || distance > fWritten || length > room());
    if (fFailed) return;
    for (; length > 0; --length, ++fWritten) fOutput[fWritten] = fOutput[fWritten - distance];
  }

 private:
  size_t room() const { return fOutput.size() - fWritten; }

  std::span<std::byte> fOutput;
  size_t fWritten = 0;
  bool fFailed = false;
};
