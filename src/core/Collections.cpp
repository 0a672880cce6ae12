/*
 * Helpers that build, compare and merge arrays, sets and dictionaries, and one that picks a
 * dictionary value by the user's languages. Most accept a null collection, but they answer it
 * differently: an empty array, null, or no change.
 */
#include "core/Collections.h"

#include "core/TInlineVector.h"
#include "platform/plinth/PLLocale.h"

// A null set gives an empty array. Without a comparator the values keep the order in which the set
// lists them.
TPLRef<PLArray> CreateSortedArrayWithSet(const PLSet* set, PLComparatorFunction compare, void* context) {
  TInlineVector<PLTypeRef, 30> values;
  if (set) {
    for (const auto& entry : set->entries()) values.push_back(entry.key);
  }
  const auto array = PLArray::Make(values);
  if (!compare || values.size() < 2) return array;
  TPLMutableArray sorted(array);
  sorted->sort([&](PLTypeRef a, PLTypeRef b) { return compare(a, b, context); });
  return sorted;
}

TPLRef<PLSet> CreateSetWithArray(const PLArray* array) {
  TPLMutableSet set;
  set.AddValues(array);
  return PLSetImmutableCopy(set);
}

// Null or empty values are contained in anything, even in a null array.
bool ArrayContainsAllValues(const PLArray* array, const PLArray* values) {
  if (!values) return true;
  for (PLTypeRef value : *values) {
    if (!array || !array->contains(value)) return false;
  }
  return true;
}

TPLRef<PLArray> CreateCopyOfArrayByApplyingFunction(
    const PLArray* array, const std::function<TPLRef<const PLObject>(PLTypeRef)>& function) {
  if (!array) return nullptr;
  TPLMutableArray results;
  for (PLTypeRef value : *array) {
    // Null results are left out, so the new array can be shorter and its indexes need not match
    // those of the source.
    if (const auto result = function(value)) results->append(result);
  }
  return results;
}

// The ordering goes in first, so its values lead, even those that array lacks: {B, D} and {A, B,
// C} give B, D, A, C if remap changes nothing.
TPLRef<PLArray> CreateOrderedArray(const PLArray* ordering, const PLArray* array,
                                   TPLUniqueRemappingArray::Remap remap) {
  TPLUniqueRemappingArray ordered(std::move(remap));
  for (const PLArray* values : {ordering, array}) {
    if (!values) continue;
    for (PLTypeRef value : *values) ordered.AppendUnique(value);
  }
  return ordered.array();
}

void SetValuesToDictionaryFromDictionary(PLMutableDictionary& target, const PLDictionary* source) {
  // Copying a dictionary into itself would set entries while they are being walked.
  if (!source || source == &target) return;
  for (const auto& entry : source->entries()) {
    if (entry.key && entry.value) target.set(entry.key, entry.value);
  }
}

TPLRef<const PLObject> CopyValueForCurrentUser(const PLDictionary* dictionary, TPLRef<PLString>* key) {
  if (!dictionary) return nullptr;
  TPLMutableArray languages(PLLocaleCopyPreferredLanguages());
  // English is added last, so it ranks behind the languages the user prefers.
  if (!languages->contains(PLSTR("en"))) languages->append(PLSTR("en"));
  TPLMutableArray available;
  for (const auto& entry : dictionary->entries()) available->append(entry.key);
  const auto chosen = PLBundleCopyLocalizationsForPreferences(available, languages);
  const PLString* best = chosen && chosen->count() > 0 ? chosen->at<PLString>(0) : nullptr;
  if (!best) return nullptr;
  // The key is written only when a language was found. It is retained because best is borrowed
  // from chosen, which is released on return.
  if (key) key->Retain(best);
  return PLShare(PLObjectOf(dictionary->value(best)));
}
