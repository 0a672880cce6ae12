// A value that is made when it is first asked for.
#pragma once

#include <atomic>
#include <memory>

// Reading takes no lock. Threads that ask at once may each make a value: the first one stays.
template <class T>
class LazyValue {
 public:
  LazyValue() = default;
  LazyValue(const LazyValue&) = delete;
  ~LazyValue() { delete fValue.load(std::memory_order_relaxed); }

  template <class Make>  // returns a std::unique_ptr<const T>
  const T& get(const Make& make) const {
    if (const T* value = fValue.load(std::memory_order_acquire)) return *value;
    std::unique_ptr<const T> made = make();
    const T* present = nullptr;
    if (fValue.compare_exchange_strong(present, made.get(), std::memory_order_acq_rel))
      return *made.release();
    return *present;
  }

 private:
  mutable std::atomic<const T*> fValue{nullptr};
};
