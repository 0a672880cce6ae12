// A member that is computed when it is first needed, on any thread, and then stays as it is.
#pragma once

#include <plinth/TPLRef.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <type_traits>

// What an owner holds. Told without the owner's class, which headers would else instantiate for every member.
template <class Owner>
struct TOwned;
template <template <class...> class Owner, class T, class... More>
struct TOwned<Owner<T, More...>> {
  using Type = std::remove_extent_t<T>;
};

// Owner says how the value is held: TPublished<TPLRef<PLString>>, TPublished<std::unique_ptr<TTable>>.
// Threads that compute it at the same time all get the value of the first one to finish; the others
// give theirs up. "There is none" is an answer too, and is computed once.
template <class Owner>
class TPublished {
 public:
  using Pointer = typename TOwned<Owner>::Type*;

  TPublished() = default;
  TPublished(const TPublished&) = delete;
  TPublished& operator=(const TPublished&) = delete;
  ~TPublished() { Own(ValueOf(fWord.load(std::memory_order_relaxed))); }

  bool isPublished() const { return fWord.load(std::memory_order_acquire) != kNotComputed; }
  // Null as long as nothing is published.
  Pointer get() const { return ValueOf(fWord.load(std::memory_order_acquire)); }

  template <class Make>
  Pointer get(const Make& make) const {
    const uintptr_t word = fWord.load(std::memory_order_acquire);
    return word != kNotComputed ? ValueOf(word) : compute(make);
  }

  // Only while no other thread can see the member.
  void reset() { Own(ValueOf(fWord.exchange(kNotComputed, std::memory_order_relaxed))); }

  // The value that stays: this one, or that of a thread that was quicker.
  Pointer publish(Owner value) const {
    const Pointer pointer = value.get();
    uintptr_t word = kNotComputed;
    if (!fWord.compare_exchange_strong(word, pointer ? reinterpret_cast<uintptr_t>(pointer) : kNone,
                                       std::memory_order_acq_rel, std::memory_order_acquire)) {
      return ValueOf(word);
    }
    Disown(value);
    return pointer;
  }

 private:
  static constexpr uintptr_t kNotComputed = 0;
  static constexpr uintptr_t kNone = 1;

  static Pointer ValueOf(uintptr_t word) { return word == kNone ? nullptr : reinterpret_cast<Pointer>(word); }

  // Apart from its callers, which would else save registers and make room for it each time.
  template <class Make>
  [[gnu::noinline]] Pointer compute(const Make& make) const {
    return publish(make());
  }

  template <class T>
  static void Disown(TPLRef<T>& value) {
    (void)value.detach();
  }
  template <class T, class Delete>
  static void Disown(std::unique_ptr<T, Delete>& value) {
    (void)value.release();
  }
  static Owner Own(Pointer pointer) {
    if constexpr (requires { Owner::Adopt(pointer); }) {
      return Owner::Adopt(pointer);
    } else {
      return Owner(pointer);
    }
  }

  mutable std::atomic<uintptr_t> fWord{kNotComputed};
};
