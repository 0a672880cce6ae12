// What a face has found out of its descriptor attributes, by their keys.
#pragma once

#include <functional>
#include <mutex>

#include "platform/plinth/PLDictionary.h"

// The null object stands for a value that is known to be absent. Nothing in the cache holds a face, so values
// may go while its lock is held.
class AttributeCache {
 public:
  TPLRef<const PLObject> Copy(const PLString* key) const;
  void Set(const PLString* key, PLTypeRef value) const;  // null removes
  void SetAll(const PLDictionary* values) const;
  void Access(const std::function<void(PLMutableDictionary&)>& access) const;  // under the lock

  // Made when it is not there, outside the lock. That there is none is kept too.
  template <class T, class Make>
  TPLRef<T> Get(const PLString* key, const Make& make) const {
    if (const auto known = Copy(key)) return PLShare(PLCast<T>(known));
    TPLRef<T> value = make();
    Set(key, value ? value.get() : kPLNull);
    return value;
  }

  // Names that need no language stand in a dictionary of their own.
  TPLRef<PLString> CopyName(const PLString* nameKey) const;
  void SetName(const PLString* nameKey, const PLString* name) const;

 private:
  mutable std::mutex fLock;
  mutable TPLRef<PLMutableDictionary> fValues;
};
