// The descriptor attributes that a face has worked out so far.
#pragma once

#include <functional>
#include <mutex>

#include "platform/plinth/PLDictionary.h"

// Values by attribute key; the null object marks one that is known to be absent. No value refers to a face,
// so values may be released under the lock.
class AttributeCache {
 public:
  TPLRef<const PLObject> Copy(const PLString* key) const;
  void Set(const PLString* key, PLTypeRef value) const;  // null removes
  void SetAll(const PLDictionary* values) const;
  // For several steps under one lock. The callback must not use the cache in another way.
  void Access(const std::function<void(PLMutableDictionary&)>& access) const;

  // A missing value is made without the lock, so two threads may both make it. Null is cached too.
  template <class T, class Make>
  TPLRef<T> Get(const PLString* key, const Make& make) const {
    if (const auto known = Copy(key)) return PLShare(PLCast<T>(known));
    TPLRef<T> value = make();
    Set(key, value ? value.get() : kPLNull);
    return value;
  }

  // Names that are not localized, in the dictionary under kQLFontNamesAttribute.
  TPLRef<PLString> CopyName(const PLString* nameKey) const;
  void SetName(const PLString* nameKey, const PLString* name) const;

 private:
  mutable std::mutex fLock;
  mutable TPLRef<PLMutableDictionary> fValues;
};
