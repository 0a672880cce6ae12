// The base of every object: a reference count and a few virtual functions.
#pragma once

#include <plinth/PLBase.h>
#include <plinth/TPLRef.h>

#include <atomic>
#include <cstdint>

struct PLString;

// The record of a type. Its address is the type's identifier.
struct PLType {
  const char* name;
  // Whether such an attribute value belongs to a stretch of text as a whole, so that two neighbouring stretches
  // with equal ones are still two.
  bool isForWholeStretch = false;
  PLTypeID identifier() const { return reinterpret_cast<PLTypeID>(this); }
};

struct PLObject {
  static constexpr int32_t kConstant = -1;  // a count that never changes: the object is never freed

  mutable std::atomic<int32_t> refs;

  constexpr explicit PLObject(int32_t count = 1) : refs(count) {}
  PLObject(const PLObject&) : refs(1) {}
  PLObject& operator=(const PLObject&) { return *this; }

  virtual const PLType& type() const = 0;
  virtual bool equal(const PLObject& other) const { return this == &other; }  // other has the same type
  virtual uint64_t hash() const { return reinterpret_cast<uintptr_t>(this); }
  virtual TPLRef<PLString> describe() const;  // "<PLArray 0x55d0>", unless a class knows better
  virtual void destroy() const = 0;

  void retain() const {
    if (refs.load(std::memory_order_relaxed) >= 0) refs.fetch_add(1, std::memory_order_relaxed);
  }
  void release() const {
    if (refs.load(std::memory_order_relaxed) >= 0 && refs.fetch_sub(1, std::memory_order_acq_rel) == 1)
      destroy();
  }
  // For tables that hold objects without keeping them alive: false once the last reference is gone.
  bool retainUnlessDying() const;

 protected:
  ~PLObject() = default;
};

// Gives a class its type record (Self::kType) and its deletion. A class that derives from a finished
// one overrides destroy() itself: destructors are not virtual, or constants would need one at exit.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdelete-non-virtual-dtor"
template <class Self, class Base = PLObject>
struct PLTyped : Base {
  using Base::Base;
  const PLType& type() const override { return Self::kType; }
  void destroy() const override { delete static_cast<const Self*>(this); }

 protected:
  ~PLTyped() = default;
};
#pragma GCC diagnostic pop

template <class T, class... Arguments>
TPLRef<T> PLMake(Arguments&&... arguments) {
  return TPLRef<T>::Adopt(new T(std::forward<Arguments>(arguments)...));
}

inline const PLObject* PLObjectOf(PLTypeRef object) { return static_cast<const PLObject*>(object); }

// The object as a T, or null when it is null or something else.
template <class T>
const T* PLCast(PLTypeRef object) {
  const PLObject* o = PLObjectOf(object);
  return o && &o->type() == &T::kType ? static_cast<const T*>(o) : nullptr;
}
