// Two process-wide generation counters, by which caches see that they are stale.
#pragma once

#include <atomic>
#include <cstdint>

// Moves when fonts come, go or change, and when the locale does.
struct TGenerationSeed {
  static std::atomic<uint32_t> sGeneration;

  static uint32_t Current() { return sGeneration.load(std::memory_order_acquire); }
  static void Advance() { sGeneration.fetch_add(1, std::memory_order_acq_rel); }
};

// Moves when the locale changes, and when other things do that languages and fallbacks depend on.
uint32_t GetLocaleChangedCount();
void AdvanceLocaleChangedCount();
