// An owning reference to an object: retains on copy, releases at the end.
#pragma once

#include <plinth/PLBase.h>

#include <cstddef>
#include <type_traits>
#include <utility>

// Clang then warns of `QLFontRef font = PLAdopt(...)`, where the object is gone at the semicolon.
#if __has_cpp_attribute(clang::lifetimebound)
#define PL_LIFETIME_BOUND [[clang::lifetimebound]]
#else
#define PL_LIFETIME_BOUND
#endif

// Whether an object may change is a matter of its class, so a reference takes const and plain
// pointers alike. A TPLRef<void> holds an object of any type.
template <class T>
class TPLRef {
 public:
  constexpr TPLRef() = default;
  constexpr TPLRef(std::nullptr_t) {}
  explicit TPLRef(const T* object) : fRef(const_cast<T*>(object)) {
    if (fRef) PLRetain(fRef);
  }
  TPLRef(const TPLRef& other) : TPLRef(other.fRef) {}
  TPLRef(TPLRef&& other) noexcept : fRef(std::exchange(other.fRef, nullptr)) {}
  template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
  TPLRef(TPLRef<U> other) : fRef(other.detach()) {}
  ~TPLRef() {
    if (fRef) PLRelease(fRef);
  }

  TPLRef& operator=(TPLRef other) noexcept {
    std::swap(fRef, other.fRef);
    return *this;
  }

  // Takes over a reference that the caller owns: the result of a Create or Copy function.
  static TPLRef Adopt(const T* owned) {
    TPLRef ref;
    ref.fRef = const_cast<T*>(owned);
    return ref;
  }
  void Retain(const T* object) { *this = TPLRef(object); }

  // Hands the reference to the caller, who must release it.
  [[nodiscard]] T* detach() { return std::exchange(fRef, nullptr); }

  T* get() const PL_LIFETIME_BOUND { return fRef; }
  operator T*() const PL_LIFETIME_BOUND { return fRef; }
  T* operator->() const { return fRef; }
  std::add_lvalue_reference_t<T> operator*() const { return *fRef; }

 private:
  T* fRef = nullptr;
};

template <class T>
TPLRef<std::remove_const_t<T>> PLAdopt(T* owned) {
  return TPLRef<std::remove_const_t<T>>::Adopt(owned);
}

template <class T>
TPLRef<std::remove_const_t<T>> PLShare(T* borrowed) {
  return TPLRef<std::remove_const_t<T>>(borrowed);
}
