// The flags of a font's first 'morx' chain for text without a language.
#pragma once

#include <atomic>
#include <cstdint>

#include "core/Generations.h"

// They hold until the user's language changes. One word, so that no thread takes old flags for today's.
class ChainFlagsCache {
 public:
  template <class Resolve>
  uint32_t Get(const Resolve& resolve) {
    const uint32_t now = GetLocaleChangedCount() + 1;
    uint64_t word = fWord.load(std::memory_order_relaxed);
    if (word >> 32 != now) {
      word = uint64_t(now) << 32 | resolve();
      fWord.store(word, std::memory_order_relaxed);
    }
    return uint32_t(word);
  }

 private:
  std::atomic<uint64_t> fWord{0};
};
