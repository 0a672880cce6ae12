// A named cache: bounded, and safe to use from several threads.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/plinth/PLObject.h"

struct KXCache final : PLTyped<KXCache> {
  static constexpr PLType kType{"KXCache"};

  // The least recently used values go when the costs add up to more than the limit.
  explicit KXCache(std::string name, size_t costLimit);
  ~KXCache();

  TPLRef<const PLObject> value(PLTypeRef key) const;          // null when absent or forgotten
  void set(PLTypeRef key, PLTypeRef value, size_t cost = 1);  // a null value removes
  void remove(PLTypeRef key);
  void removeIf(const std::function<bool(PLTypeRef key)>& isRemoved);  // which must not use the cache
  void removeAll();

 private:
  struct State;
  std::unique_ptr<State> fState;
};
