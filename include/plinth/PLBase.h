// The base of every object that Quillet takes and gives: counted references, equality, hashes.
//
// Ownership: a function whose name has Create or Copy in it returns an object that the caller
// owns and gives back with PLRelease; what a Get function returns is borrowed.
#pragma once

#include <cstdint>

#ifdef _LIBCPP_VERSION
#error "Quillet's callbacks are std::function objects of libstdc++: compile without -stdlib=libc++"
#endif

#define PL_EXPORT __attribute__((visibility("default")))

#ifdef __clang__  // functions have C names, and some return structs with default values
#pragma clang diagnostic ignored "-Wreturn-type-c-linkage"
#endif

using PLTypeRef = const void*;  // any object
using PLTypeID = unsigned long;
using PLIndex = long;

using PLStringRef = const struct PLString*;
using PLNumberRef = const struct PLNumber*;
using PLBooleanRef = const struct PLBoolean*;
using PLArrayRef = const struct PLArray*;
using PLDictionaryRef = const struct PLDictionary*;
using PLSetRef = const struct PLSet*;
using PLDataRef = const struct PLData*;
using PLURLRef = const struct PLURL*;
using PLCharacterSetRef = const struct PLCharacterSet*;
using PLAttributedStringRef = const struct PLAttributedString*;
using PLErrorRef = const struct PLError*;

// A stretch of text, in UTF-16 units.
struct PLRange {
  PLIndex location = 0;
  PLIndex length = 0;

  PLIndex end() const { return location + length; }
  bool contains(PLIndex index) const { return index >= location && index < end(); }
  bool isWithin(PLIndex total) const {  // for any values at all, so that arguments can be checked
    return location >= 0 && length >= 0 && location <= total && length <= total - location;
  }
  friend bool operator==(const PLRange&, const PLRange&) = default;
};

constexpr PLIndex kPLNotFound = -1;

extern "C" {
PL_EXPORT PLTypeRef PLRetain(PLTypeRef object);
PL_EXPORT void PLRelease(PLTypeRef object);  // null is allowed
PL_EXPORT PLIndex PLGetRetainCount(PLTypeRef object);
PL_EXPORT PLTypeID PLGetTypeID(PLTypeRef object);
PL_EXPORT bool PLEqual(PLTypeRef a, PLTypeRef b);
PL_EXPORT uint64_t PLHash(PLTypeRef object);
PL_EXPORT PLStringRef PLCopyDescription(PLTypeRef object);

// Stands in a container for "no value".
extern PL_EXPORT const PLTypeRef kPLNull;
extern PL_EXPORT const PLBooleanRef kPLBooleanTrue;
extern PL_EXPORT const PLBooleanRef kPLBooleanFalse;
}
