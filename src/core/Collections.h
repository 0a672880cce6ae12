// Queries of arrays, sets and dictionaries, and filtered or sorted copies of them.
#pragma once

#include <functional>

#include "core/Containers.h"

// The set's values in the order of the function, or in the set's own order without one.
TPLRef<PLArray> CreateSortedArrayWithSet(const PLSet* set, PLComparatorFunction compare, void* context);
TPLRef<PLSet> CreateSetWithArray(const PLArray* array);

bool ArrayContainsAllValues(const PLArray* array, const PLArray* values);  // true when there are no values

// What the function makes of each value; null results are left out.
TPLRef<PLArray> CreateCopyOfArrayByApplyingFunction(
    const PLArray* array, const std::function<TPLRef<const PLObject>(PLTypeRef)>& function);

// The values of both arrays after the remapping, each once: those that the ordering array names come
// first, in its order.
TPLRef<PLArray> CreateOrderedArray(const PLArray* ordering, const PLArray* array,
                                   TPLUniqueRemappingArray::Remap remap);

void SetValuesToDictionaryFromDictionary(PLMutableDictionary& target, const PLDictionary* source);

// Of a dictionary from localizations to values: the one that suits the user's languages best, and
// its key. Null, and no key, when none does.
TPLRef<const PLObject> CopyValueForCurrentUser(const PLDictionary* dictionary,
                                               TPLRef<PLString>* key = nullptr);
