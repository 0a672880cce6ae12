// Ordered lists of objects.
#pragma once

#include <functional>
#include <initializer_list>
#include <span>
#include <vector>

#include "platform/plinth/PLObject.h"

// Elements are reached through a virtual function, so that a list can make them on first use.
struct PLArray : PLTyped<PLArray> {
  static constexpr PLType kType{"PLArray"};

  static TPLRef<PLArray> Make(std::span<const PLTypeRef> values);
  static TPLRef<PLArray> Make(std::initializer_list<PLTypeRef> values) {
    return Make(std::span<const PLTypeRef>(values.begin(), values.size()));
  }
  template <class T>
  static TPLRef<PLArray> Make(const std::vector<TPLRef<T>>& values) {
    return Make(std::vector<PLTypeRef>(values.begin(), values.end()));
  }

  virtual PLIndex count() const { return PLIndex(fValues.size()); }
  virtual PLTypeRef at(PLIndex index) const { return fValues[size_t(index)].get(); }
  virtual bool isMutable() const { return false; }

  // The element as a T, or null when it is something else.
  template <class T>
  const T* at(PLIndex index) const {
    return PLCast<T>(at(index));
  }
  PLIndex indexOf(PLTypeRef value) const;  // kPLNotFound when no element equals it
  bool contains(PLTypeRef value) const { return indexOf(value) != kPLNotFound; }

  // Lets a range-based for loop walk the elements.
  struct Iterator {
    const PLArray* array;
    PLIndex index;
    PLTypeRef operator*() const { return array->at(index); }
    Iterator& operator++() {
      ++index;
      return *this;
    }
    bool operator!=(const Iterator& other) const { return index != other.index; }
  };
  Iterator begin() const { return {this, 0}; }
  Iterator end() const { return {this, count()}; }

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override;
  TPLRef<PLString> describe() const override;

 protected:
  std::vector<TPLRef<const PLObject>> fValues;
};

struct PLMutableArray final : PLArray {
  PLMutableArray() = default;
  explicit PLMutableArray(const PLArray* source);  // a copy; null gives an empty one

  bool isMutable() const override { return true; }
  void destroy() const override { delete this; }

  void append(PLTypeRef value) { fValues.emplace_back(PLObjectOf(value)); }
  void append(const PLArray* values);
  void insert(PLIndex index, PLTypeRef value) { fValues.emplace(fValues.begin() + index, PLObjectOf(value)); }
  void set(PLIndex index, PLTypeRef value) { fValues[size_t(index)].Retain(PLObjectOf(value)); }
  void remove(PLIndex index) { fValues.erase(fValues.begin() + index); }

  // Stable, and safe with a comparison that contradicts itself. Less than 0: a stands before b.
  void sort(const std::function<int(PLTypeRef a, PLTypeRef b)>& compare);
};

TPLRef<PLArray> PLArrayImmutableCopy(const PLArray* array);  // the same object when it cannot change
