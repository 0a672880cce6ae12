/*
 * Gives plain functions for arrays, dictionaries and sets, checking references and C arrays before
 * the classes see them. Creation refuses null elements and detaches its result, which the caller
 * then has to release. Values read from a container are handed out without a reference of their
 * own, so callers must retain what they keep beyond its life.
 */
#include <plinth/PLContainers.h>

#include <algorithm>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLDictionary.h"

namespace {

// A count of 0 passes even with a null pointer, while a negative count or a single null element
// fails. The creating functions need this before they turn the count into a size_t.
bool AreObjects(const PLTypeRef* values, PLIndex count) {
  return count == 0 || (count > 0 && values && std::find(values, values + count, nullptr) == values + count);
}

}  // namespace

PLTypeID PLArrayGetTypeID() { return PLArray::kType.identifier(); }

PLArrayRef PLArrayCreate(const PLTypeRef* values, PLIndex count) {
  return AreObjects(values, count) ? PLArray::Make({values, size_t(count)}).detach() : nullptr;
}

PLIndex PLArrayGetCount(PLArrayRef array) { return PLCast<PLArray>(array) ? array->count() : 0; }

PLTypeRef PLArrayGetValueAtIndex(PLArrayRef array, PLIndex index) {
  // A reference that is no array counts 0 elements, so no index passes and array->at is not
  // reached.
  return index >= 0 && index < PLArrayGetCount(array) ? array->at(index) : nullptr;
}

PLTypeID PLDictionaryGetTypeID() { return PLDictionary::kType.identifier(); }

PLDictionaryRef PLDictionaryCreate(const PLTypeRef* keys, const PLTypeRef* values, PLIndex count) {
  // Both arrays must hold `count` objects, as keys[i] is paired with values[i].
  if (!AreObjects(keys, count) || !AreObjects(values, count)) return nullptr;
  std::vector<PLDictionary::Pair> pairs;
  for (PLIndex i = 0; i < count; ++i) pairs.emplace_back(keys[i], values[i]);
  return PLDictionary::Make(pairs).detach();
}

PLIndex PLDictionaryGetCount(PLDictionaryRef dictionary) {
  return PLCast<PLDictionary>(dictionary) ? dictionary->count() : 0;
}

PLTypeRef PLDictionaryGetValue(PLDictionaryRef dictionary, PLTypeRef key) {
  return key && PLCast<PLDictionary>(dictionary) ? dictionary->value(key) : nullptr;
}

// The caller provides room for PLDictionaryGetCount entries in each array it passes, and may pass
// null for one it does not need. Both are filled in the same order, so equal indexes belong
// together.
void PLDictionaryGetKeysAndValues(PLDictionaryRef dictionary, PLTypeRef* keys, PLTypeRef* values) {
  if (!PLCast<PLDictionary>(dictionary)) return;
  for (const auto& entry : dictionary->entries()) {
    if (keys) *keys++ = entry.key.get();
    if (values) *values++ = entry.value.get();
  }
}

PLTypeID PLSetGetTypeID() { return PLSet::kType.identifier(); }

PLSetRef PLSetCreate(const PLTypeRef* values, PLIndex count) {
  return AreObjects(values, count) ? PLSet::Make({values, size_t(count)}).detach() : nullptr;
}

PLIndex PLSetGetCount(PLSetRef set) { return PLCast<PLSet>(set) ? set->count() : 0; }

bool PLSetContainsValue(PLSetRef set, PLTypeRef value) {
  // A null value is never in a set, as PLSetCreate refuses it.
  return value && PLCast<PLSet>(set) && set->contains(value);
}

// Writes PLSetGetCount values with no bound of its own, so the array must be that long.
void PLSetGetValues(PLSetRef set, PLTypeRef* values) {
  if (!values || !PLCast<PLSet>(set)) return;
  for (const auto& entry : set->entries()) *values++ = entry.key.get();
}
