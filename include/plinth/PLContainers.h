// Arrays, dictionaries and sets of objects. They keep what they hold alive and never change;
// dictionaries and sets give their contents back in the order in which they were given.
#pragma once

#include <plinth/PLBase.h>

extern "C" {
PL_EXPORT PLTypeID PLArrayGetTypeID();
PL_EXPORT PLArrayRef PLArrayCreate(const PLTypeRef* values, PLIndex count);  // null when a value is null
PL_EXPORT PLIndex PLArrayGetCount(PLArrayRef array);
PL_EXPORT PLTypeRef PLArrayGetValueAtIndex(PLArrayRef array, PLIndex index);

PL_EXPORT PLTypeID PLDictionaryGetTypeID();
// The last value of equal keys counts. Null when a key or value is null.
PL_EXPORT PLDictionaryRef PLDictionaryCreate(const PLTypeRef* keys, const PLTypeRef* values, PLIndex count);
PL_EXPORT PLIndex PLDictionaryGetCount(PLDictionaryRef dictionary);
PL_EXPORT PLTypeRef PLDictionaryGetValue(PLDictionaryRef dictionary, PLTypeRef key);
// Fills arrays of PLDictionaryGetCount elements; either may be null.
PL_EXPORT void PLDictionaryGetKeysAndValues(PLDictionaryRef dictionary, PLTypeRef* keys, PLTypeRef* values);

PL_EXPORT PLTypeID PLSetGetTypeID();
PL_EXPORT PLSetRef PLSetCreate(const PLTypeRef* values, PLIndex count);  // null when a value is null
PL_EXPORT PLIndex PLSetGetCount(PLSetRef set);
PL_EXPORT bool PLSetContainsValue(PLSetRef set, PLTypeRef value);
PL_EXPORT void PLSetGetValues(PLSetRef set, PLTypeRef* values);  // fills an array of PLSetGetCount elements
}
