// Public objects: each is a counted object with exactly one internal object inside it.
//
//   template <>
//   struct TPLTraits<TFont> {
//     static constexpr PLType kType{"QLFont"};
//     static constexpr TPLForwards kForwards{.equality = true, .hash = true, .description = true};
//   };
//   struct __QLFont final : TPLBase<TFont> {
//     using TPLBase::TPLBase;
//   };
//   ...
//   return TPLBase_NEW<__QLFont>(descriptor, size).detach();
#pragma once

#include <new>

#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLObject.h"

// What the embedded class answers itself. Otherwise an object equals only itself, its address is its
// hash, and its description is the default one. Some types have equality and no hash to go with it:
// equal objects of theirs hash apart, so they are no keys of a dictionary.
struct TPLForwards {
  bool equality = false;     // operator==
  bool hash = false;         // Hash()
  bool description = false;  // DebugDescription(), null when there is none
};

template <class T>
struct TPLTraits;

// The part of a public object that asks the embedded one; Self::embedded() reaches it.
template <class Self, class T>
struct TPLForwarding : PLObject {
  static constexpr const PLType& kType = TPLTraits<T>::kType;
  static constexpr TPLForwards kForwards = TPLTraits<T>::kForwards;

  TPLForwarding() = default;
  TPLForwarding(const TPLForwarding&) = delete;
  TPLForwarding& operator=(const TPLForwarding&) = delete;
  virtual ~TPLForwarding() = default;

  const PLType& type() const final { return kType; }
  bool equal(const PLObject& other) const final {
    if constexpr (kForwards.equality) {
      return EmbeddedIn(*this) == EmbeddedIn(other);
    } else {
      return PLObject::equal(other);
    }
  }
  uint64_t hash() const final {
    if constexpr (kForwards.hash) {
      return EmbeddedIn(*this).Hash();
    } else {
      return PLObject::hash();
    }
  }
  TPLRef<PLString> describe() const final {
    if constexpr (kForwards.description) {
      if (const TPLRef<PLString> text = EmbeddedIn(*this).DebugDescription()) {
        return PLFormat("<%s: %p>{%@}", kType.name, static_cast<const void*>(this), text.get());
      }
    }
    return PLObject::describe();
  }

  // Called when the last reference is gone and the embedded object still lives.
  virtual void willDestroy() {}
  void destroy() const final {
    const_cast<TPLForwarding*>(this)->willDestroy();
    delete this;
  }

 private:
  static const T& EmbeddedIn(const PLObject& object) { return static_cast<const Self&>(object).embedded(); }
};

template <class T>
struct TPLBase : TPLForwarding<TPLBase<T>, T> {
  T object;

  template <class... Arguments>
  explicit TPLBase(Arguments&&... arguments) : object(std::forward<Arguments>(arguments)...) {}

  const T& embedded() const { return object; }
};

// A new public object with the embedded one made from the arguments; null when memory is short. PLMake makes
// the same and throws, which is for objects that the code after it relies on.
template <class W, class... Arguments>
TPLRef<W> TPLBase_NEW(Arguments&&... arguments) {
  return TPLRef<W>::Adopt(new (std::nothrow) W(std::forward<Arguments>(arguments)...));
}

// Runs are one public type over several embedded classes with a common base:
//
//   struct __QLRun : TPLRunHandle<__QLRun, TRun> {};
//   struct QLRubyRun final : TPLRunBase<QLRubyRun, TRubyRun, __QLRun> {
//     using TPLRunBase::TPLRunBase;
//   };
//
// Who holds a run needs not know its kind to reach it as a TRun or to copy it.
template <class Handle, class Run>
struct TPLRunHandle : TPLForwarding<TPLRunHandle<Handle, Run>, Run> {
  Run& run() { return *fRun; }
  const Run& run() const { return *fRun; }
  const Run& embedded() const { return *fRun; }

  // A new run object of the same kind, with a copy of the whole run or of a range of its text.
  virtual TPLRef<Handle> CloneEntire() const = 0;
  virtual TPLRef<Handle> CloneRange(PLRange range, typename Run::SubrangingStyle style) const = 0;

 protected:
  Run* fRun = nullptr;
};

template <class W, class T, class Handle>
struct TPLRunBase : Handle {
  T object;

  template <class... Arguments>
  explicit TPLRunBase(Arguments&&... arguments) : object(std::forward<Arguments>(arguments)...) {
    this->fRun = &object;
  }

  TPLRef<Handle> CloneEntire() const final { return PLMake<W>(object); }
  TPLRef<Handle> CloneRange(PLRange range, typename T::SubrangingStyle style) const final {
    return PLMake<W>(object, range, style);
  }
};
