// Font collections: saved queries over the installed fonts. The answer follows fonts that come and go.
#pragma once

#include <quillet/QLFontDescriptor.h>

using QLFontCollectionRef = const struct __QLFontCollection*;
using QLMutableFontCollectionRef = struct __QLFontCollection*;

// Not 0 keeps the font. The context points to the bytes of the data that the collection was made with.
using QLFontCollectionFilterCallback = int32_t (*)(QLFontDescriptorRef descriptor, const void* context);
// Of two descriptors: less than 0 when a comes first. QLFontManagerCompareFontDescriptors is one.
using QLFontCollectionSortCallback = int (*)(PLTypeRef a, PLTypeRef b, void* context);

extern "C" {

// Options. Each value is a boolean or a number, and counts when it is not 0.
extern PL_EXPORT const PLStringRef kQLFontCollectionRemoveDuplicatesOption;
extern PL_EXPORT const PLStringRef kQLFontCollectionIncludeDisabledFontsOption;
extern PL_EXPORT const PLStringRef kQLFontCollectionDisallowAutoActivationOption;
extern PL_EXPORT const PLStringRef kQLFontCollectionIncludeInvisibleFontsOption;
extern PL_EXPORT const PLStringRef kQLFontCollectionIncludeStubFontsOption;

// Booleans that mark a descriptor of a stored collection as an exclusion: the first when it is true, the
// second whatever its value.
extern PL_EXPORT const PLStringRef kQLFontDescriptorHiddenAttribute;
extern PL_EXPORT const PLStringRef kQLFontDescriptorNegativeAttribute;

// --- Making collections. Options may be null.

PL_EXPORT PLTypeID QLFontCollectionGetTypeID();
PL_EXPORT QLFontCollectionRef QLFontCollectionCreateWithFontDescriptors(PLArrayRef query,
                                                                        PLDictionaryRef options);
PL_EXPORT QLFontCollectionRef QLFontCollectionCreateFromAvailableFonts(PLDictionaryRef options);
// The fonts that were designed for the language of a locale: "ja_JP".
PL_EXPORT QLFontCollectionRef QLFontCollectionCreateForLocale(PLStringRef locale, PLDictionaryRef options);
PL_EXPORT QLFontCollectionRef QLFontCollectionCreateWithFilterCallback(QLFontCollectionFilterCallback filter,
                                                                       PLDataRef context,
                                                                       PLDictionaryRef options);
// The descriptors are added to the query, and the options to those of the collection.
PL_EXPORT QLFontCollectionRef QLFontCollectionCreateCopyWithFontDescriptors(QLFontCollectionRef collection,
                                                                            PLArrayRef query,
                                                                            PLDictionaryRef options);
PL_EXPORT QLMutableFontCollectionRef QLFontCollectionCreateMutableCopy(QLFontCollectionRef collection);

// --- The fonts, as descriptors: the matches of each query descriptor in turn, without those of the
// exclusions. Null when the query matches nothing.

PL_EXPORT PLArrayRef QLFontCollectionCreateMatchingFontDescriptors(QLFontCollectionRef collection);
// With these options in place of the collection's own.
PL_EXPORT PLArrayRef QLFontCollectionCreateMatchingFontDescriptorsWithOptions(QLFontCollectionRef collection,
                                                                              PLDictionaryRef options);
PL_EXPORT PLArrayRef QLFontCollectionCreateMatchingFontDescriptorsSortedWithCallback(
    QLFontCollectionRef collection, QLFontCollectionSortCallback compare, void* context);
// The collection's own options apply, whichever are given.
PL_EXPORT PLArrayRef QLFontCollectionCreateMatchingFontDescriptorsForFamily(QLFontCollectionRef collection,
                                                                            PLStringRef family,
                                                                            PLDictionaryRef options);
// A value, or a dictionary of values, for each font. The options are QLFontDescriptorsOptions.
PL_EXPORT PLArrayRef QLFontCollectionCopyFontAttribute(QLFontCollectionRef collection, PLStringRef attribute,
                                                       uint32_t options);
PL_EXPORT PLArrayRef QLFontCollectionCopyFontAttributes(QLFontCollectionRef collection, PLSetRef attributes,
                                                        uint32_t options);

// --- What a collection holds. The setters change only mutable copies; an empty array counts as null.

PL_EXPORT PLArrayRef QLFontCollectionCopyQueryDescriptors(QLFontCollectionRef collection);
PL_EXPORT PLArrayRef QLFontCollectionCopyExclusionDescriptors(QLFontCollectionRef collection);
PL_EXPORT PLDictionaryRef QLFontCollectionCopyAttributes(QLFontCollectionRef collection);  // the caller's own
PL_EXPORT PLDictionaryRef QLFontCollectionCopyMatchingOptions(QLFontCollectionRef collection);
PL_EXPORT void QLFontCollectionSetQueryDescriptors(QLMutableFontCollectionRef collection, PLArrayRef query);
PL_EXPORT void QLFontCollectionSetExclusionDescriptors(QLMutableFontCollectionRef collection,
                                                       PLArrayRef exclusions);
PL_EXPORT void QLFontCollectionSetAttributes(QLMutableFontCollectionRef collection,
                                             PLDictionaryRef attributes);
PL_EXPORT void QLFontCollectionSetMatchingOptions(QLMutableFontCollectionRef collection,
                                                  PLDictionaryRef options);
}
