// A value derived from the user's languages, cached until they change.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

#include "core/Generations.h"

template <class T>
class TLocaleValue {
 public:
  // The update gets the value of before and changes it; it runs on first use and after each change of
  // the locale, under the lock. The second function reads the value under the same lock.
  template <class Update, class Read>
  auto Use(const Update& update, const Read& read) {
    std::lock_guard guard(fLock);
    if (const uint32_t count = GetLocaleChangedCount(); fCount != count) {
      update(fValue);
      fCount = count;
    }
    return read(static_cast<const T&>(fValue));
  }
  template <class Update>
  T Get(const Update& update) {
    return Use(update, [](const T& value) { return value; });
  }

 private:
  std::mutex fLock;
  std::optional<uint32_t> fCount;
  T fValue{};
};
