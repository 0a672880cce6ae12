// What the library keeps for each thread: a few settings and caches, without locks.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

enum class ThreadSpecificKey : size_t {
  AttributesCache,            // of the typesetter: the attributes made from the last dictionary
  BreakIterator,              // of character streams: ICU's line breaks for the default locale
  SingleAttrDescriptorCache,  // of fonts
  RequestCache,               // of font matching
  LineBreakEpsilon,           // this and the others: ThreadSettings.h
  PerThreadSize,
  DefaultLineHeightAdjustment,
  EmojiPolicy,
  AllDescriptorsFallbackDisabled,
};

struct ThreadSpecificTable {
  static constexpr size_t kCount = 9;
  static void NullDestructor(uint64_t) {}

  struct Slot {
    uint64_t value = 0;  // 0: the default, or nothing yet
    void (*destructor)(uint64_t value) = NullDestructor;
  };
  std::array<Slot, kCount> slots;

  Slot& operator[](ThreadSpecificKey key) { return slots[size_t(key)]; }
};

// The calling thread's table. Null when there is no memory or no key left for one: then defaults hold
// and nothing is kept.
ThreadSpecificTable* GetTable();
