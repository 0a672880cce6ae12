/*
 * Keeps attribute values in a dictionary that is made on the first write and guarded by one lock.
 * Writers go through Access, which holds the lock while their callback runs; Copy locks for itself
 * and returns a reference of its own. The lock is not recursive, so a callback that calls back
 * into the cache would hang.
 */
#include "faces/AttributeCache.h"

#include "faces/FontAttributes.h"

void AttributeCache::Access(const std::function<void(PLMutableDictionary&)>& access) const {
  const std::lock_guard lock(fLock);
  if (!fValues) fValues = PLMake<PLMutableDictionary>();
  access(*fValues);
}

TPLRef<const PLObject> AttributeCache::Copy(const PLString* key) const {
  const std::lock_guard lock(fLock);
  return fValues ? PLShare(PLObjectOf(fValues->value(key))) : nullptr;
}

void AttributeCache::Set(const PLString* key, PLTypeRef value) const {
  Access([&](PLMutableDictionary& values) {
    if (value) {
      values.set(key, value);
    } else {
      values.remove(key);
    }
  });
}

void AttributeCache::SetAll(const PLDictionary* added) const {
  if (!added) return;
  Access([&](PLMutableDictionary& values) {
    for (const auto& [key, value, hash] : added->entries()) values.set(key.get(), value.get());
  });
}

// --- Names. The dictionary is shared with readers, so a new one takes the place of the old.

TPLRef<PLString> AttributeCache::CopyName(const PLString* nameKey) const {
  const auto names = Copy(kQLFontNamesAttribute);
  const auto* known = PLCast<PLDictionary>(names);
  return PLShare(known ? known->value<PLString>(nameKey) : nullptr);
}

void AttributeCache::SetName(const PLString* nameKey, const PLString* name) const {
  Access([&](PLMutableDictionary& values) {
    // The copy, the change and the replacement happen under one lock, so two threads that set
    // different names can't lose either.
    auto names = PLMake<PLMutableDictionary>(values.value<PLDictionary>(kQLFontNamesAttribute));
    names->set(nameKey, name);
    values.set(kQLFontNamesAttribute, names);
  });
}
