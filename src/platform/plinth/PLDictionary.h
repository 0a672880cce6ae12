// Dictionaries and sets of objects. Both keep the order in which entries came, so results repeat.
#pragma once

#include <functional>
#include <initializer_list>
#include <span>
#include <utility>
#include <vector>

#include "platform/plinth/PLObject.h"

struct PLArray;

// Keys to values in the order of their coming. Few entries are walked, many are found by hash.
class PLObjectTable {
 public:
  struct Entry {
    TPLRef<const PLObject> key;
    TPLRef<const PLObject> value;
    uint64_t hash;
  };
  const std::vector<Entry>& entries() const { return fEntries; }
  const Entry* find(PLTypeRef key) const;
  void set(PLTypeRef key, PLTypeRef value);  // an equal key stays and gets the new value
  bool remove(PLTypeRef key);
  void clear();

 private:
  static constexpr size_t kWalked = 8;
  void rebuild();
  size_t slotOf(uint64_t hash, PLTypeRef key) const;

  std::vector<Entry> fEntries;
  std::vector<uint32_t> fSlots;  // entry index + 1, or 0; empty while few entries are walked
};

struct PLDictionary : PLTyped<PLDictionary> {
  static constexpr PLType kType{"PLDictionary", true};
  using Pair = std::pair<PLTypeRef, PLTypeRef>;
  using Entry = PLObjectTable::Entry;

  static TPLRef<PLDictionary> Make(std::span<const Pair> pairs);  // the last of equal keys wins
  static TPLRef<PLDictionary> Make(std::initializer_list<Pair> pairs) {
    return Make(std::span<const Pair>(pairs.begin(), pairs.size()));
  }

  PLIndex count() const { return PLIndex(fTable.entries().size()); }
  PLTypeRef value(PLTypeRef key) const {
    const Entry* entry = fTable.find(key);
    return entry ? entry->value.get() : nullptr;
  }
  // The value as a T, or null when there is none or it is something else.
  template <class T>
  const T* value(PLTypeRef key) const {
    return PLCast<T>(value(key));
  }
  bool contains(PLTypeRef key) const { return fTable.find(key); }
  const std::vector<Entry>& entries() const { return fTable.entries(); }
  virtual bool isMutable() const { return false; }
  TPLRef<PLDictionary> with(PLTypeRef key, PLTypeRef value) const;  // a copy with this value

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override;
  TPLRef<PLString> describe() const override;

 protected:
  PLObjectTable fTable;
};

struct PLMutableDictionary final : PLDictionary {
  PLMutableDictionary() = default;
  explicit PLMutableDictionary(const PLDictionary* source);  // a copy; null gives an empty one

  bool isMutable() const override { return true; }
  void destroy() const override { delete this; }

  void set(PLTypeRef key, PLTypeRef value) { fTable.set(key, value); }
  void add(PLTypeRef key, PLTypeRef value) {  // only when the key is new
    if (!contains(key)) set(key, value);
  }
  bool remove(PLTypeRef key) { return fTable.remove(key); }
  void removeAll() { fTable.clear(); }
};

// The same object when it cannot change.
TPLRef<PLDictionary> PLDictionaryImmutableCopy(const PLDictionary* dictionary);

struct PLSet : PLTyped<PLSet> {
  static constexpr PLType kType{"PLSet"};

  static TPLRef<PLSet> Make(std::span<const PLTypeRef> values);
  static TPLRef<PLSet> Make(std::initializer_list<PLTypeRef> values) {
    return Make(std::span<const PLTypeRef>(values.begin(), values.size()));
  }

  PLIndex count() const { return PLIndex(fTable.entries().size()); }
  bool contains(PLTypeRef value) const { return fTable.find(value); }
  const std::vector<PLObjectTable::Entry>& entries() const { return fTable.entries(); }  // keys only
  virtual bool isMutable() const { return false; }

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override;
  TPLRef<PLString> describe() const override;

 protected:
  PLObjectTable fTable;
};

struct PLMutableSet final : PLSet {
  PLMutableSet() = default;
  explicit PLMutableSet(const PLSet* source);

  bool isMutable() const override { return true; }
  void destroy() const override { delete this; }

  void add(PLTypeRef value) {  // the first of equal values stays
    if (!contains(value)) fTable.set(value, nullptr);
  }
  bool remove(PLTypeRef value) { return fTable.remove(value); }
};

TPLRef<PLSet> PLSetImmutableCopy(const PLSet* set);  // the same object when it cannot change
