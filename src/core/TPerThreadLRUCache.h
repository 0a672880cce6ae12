// Small thread-local LRU caches.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <numeric>
#include <utility>

#include "core/Generations.h"
#include "core/ThreadSpecificTable.h"

// N is small enough for a walk over all entries to cost less than a hash.
template <class Node, size_t N>
class TLRUCacheImp {
  static_assert(N <= 256);

 public:
  // The entry that passes the test, which now counts as just used; null when none does.
  template <class Test>
  const Node* Find(const Test& test) {
    for (size_t i = 0; i < fCount; ++i) {
      if (test(fNodes[fOrder[i]])) return &use(i);
    }
    return nullptr;
  }

  // In place of the entry that was used longest ago. Whoever adds has looked before. What is forgotten
  // dies last, as its end may reach this cache again.
  void Add(Node node) {
    if (fCount < N) ++fCount;
    [[maybe_unused]] const Node old = std::exchange(use(fCount - 1), std::move(node));
  }

  void RemoveAll() {
    const std::array<Node, N> old = std::exchange(fNodes, {});
    fCount = 0;
    fGeneration = TGenerationSeed::Current();
  }
  bool isStale() const { return fGeneration != TGenerationSeed::Current(); }

 private:
  Node& use(size_t place) {
    std::rotate(fOrder.begin(), fOrder.begin() + place, fOrder.begin() + place + 1);
    return fNodes[fOrder[0]];
  }
  static constexpr std::array<uint8_t, N> InOrder() {
    std::array<uint8_t, N> order{};
    std::iota(order.begin(), order.end(), uint8_t(0));
    return order;
  }

  uint32_t fGeneration = TGenerationSeed::Current();
  size_t fCount = 0;
  std::array<uint8_t, N> fOrder = InOrder();  // indexes of nodes, the last used first
  std::array<Node, N> fNodes;
};

// A handle to the calling thread's cache, emptied when fonts or the locale changed. Not to be kept.
template <class Node, ThreadSpecificKey Key, size_t N>
class TPerThreadLRUCache {
 public:
  TPerThreadLRUCache() {
    ThreadSpecificTable* const table = GetTable();
    if (!table) {
      fOwn = std::make_unique<Cache>();
      fCache = fOwn.get();
      return;
    }
    auto& slot = (*table)[Key];
    if (!slot.value) slot = {reinterpret_cast<uint64_t>(new Cache), DestroyCache};
    fCache = reinterpret_cast<Cache*>(slot.value);
    if (fCache->isStale()) fCache->RemoveAll();
  }

 protected:
  using Cache = TLRUCacheImp<Node, N>;
  Cache& cache() const { return *fCache; }

 private:
  static void DestroyCache(uint64_t value) { delete reinterpret_cast<Cache*>(value); }

  Cache* fCache;
  std::unique_ptr<Cache> fOwn;  // only for a thread without a table
};
