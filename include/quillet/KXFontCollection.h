// Font collections as a font panel needs them: kept under names, edited and observed.
//
// Those of the user and of the computer are files in "FontCollections", in $XDG_DATA_HOME and in
// /usr/local/share. What another process does to them is noticed, and announced, when this one next calls a
// function that takes or lists names.
#pragma once

#include <quillet/QLFontCollection.h>

#include <functional>

// Who sees a named collection. A look-up tries the narrower visibilities first.
enum KXFontCollectionVisibility : uint32_t {
  KXFontCollectionVisibilityProcess = 0x1,
  KXFontCollectionVisibilityUser = 0x2,
  KXFontCollectionVisibilityComputer = 0x4,
};

// Called before a property changes, and again after it.
using KXFontCollectionObserver = std::function<void(PLStringRef property, bool didChange)>;

extern "C" {

// Names that always give a collection. Nothing can be stored under the first two.
extern PL_EXPORT const PLStringRef KXFontCollectionAllFonts;
extern PL_EXPORT const PLStringRef KXFontCollectionUser;  // the fonts for the user's language
extern PL_EXPORT const PLStringRef KXFontCollectionFavorites;
extern PL_EXPORT const PLStringRef KXFontCollectionRecentlyUsed;

// The same as the options of QLFontCollection.h.
extern PL_EXPORT const PLStringRef KXFontCollectionRemoveDuplicatesOption;
extern PL_EXPORT const PLStringRef KXFontCollectionIncludeDisabledFontsOption;
extern PL_EXPORT const PLStringRef KXFontCollectionDisallowAutoActivationOption;

// Attributes of collections, beside KXFontCollectionNameKey.
extern PL_EXPORT const PLStringRef KXFontCollectionFileNameKey;  // a string
extern PL_EXPORT const PLStringRef KXFontCollectionStyleKey;     // a string: "KXFontPanelFavoritesStyle"
extern PL_EXPORT const PLStringRef KXFontCollectionReadOnlyKey;  // a boolean: a panel must not edit it
extern PL_EXPORT const PLStringRef KXFontCollectionHiddenKey;    // a boolean: left out of lists of names

// --- Names

// Null when there is none. Each call gives the same object, which follows changes of its file.
PL_EXPORT QLFontCollectionRef KXFontCollectionCopyWithName(PLStringRef name);
PL_EXPORT QLFontCollectionRef KXFontCollectionCopyWithNameAndVisibility(PLStringRef name,
                                                                        uint32_t visibility);
// For editing. The changes are stored when it is shown again.
PL_EXPORT QLMutableFontCollectionRef KXMutableFontCollectionCopyWithName(PLStringRef name);
PL_EXPORT QLMutableFontCollectionRef KXMutableFontCollectionCopyWithNameAndVisibility(PLStringRef name,
                                                                                      uint32_t visibility);
// The library's own names first, then the others in the order of the user's language. A name that begins with
// "." makes a hidden file, which is neither listed nor watched.
PL_EXPORT PLArrayRef KXFontCollectionCopyAllNames();
PL_EXPORT PLArrayRef KXFontCollectionCopyNamesWithVisibility(uint32_t visibility, bool includingHidden);

// Store, delete and rename, each with exactly one visibility. After a failure the files are as they were, and
// the error, when asked for, is the caller's to release. A rename to a name that is taken fails.
PL_EXPORT bool KXFontCollectionShow(QLFontCollectionRef collection, PLStringRef name, uint32_t visibility,
                                    PLErrorRef* error);
PL_EXPORT bool KXFontCollectionHide(PLStringRef name, uint32_t visibility, PLErrorRef* error);
PL_EXPORT bool KXFontCollectionRename(PLStringRef oldName, uint32_t visibility, PLStringRef newName,
                                      PLErrorRef* error);

// Posted without an object (see PLNotificationCenter.h), with these entries:
extern PL_EXPORT const PLStringRef KXFontCollectionDidChangeNotification;
extern PL_EXPORT const PLStringRef KXFontCollectionNameKey;        // a string
extern PL_EXPORT const PLStringRef KXFontCollectionActionKey;      // one of the four below
extern PL_EXPORT const PLStringRef KXFontCollectionVisibilityKey;  // a number
extern PL_EXPORT const PLStringRef KXFontCollectionOldNameKey;     // a string, after a rename
extern PL_EXPORT const PLStringRef KXFontCollectionWasShown;
extern PL_EXPORT const PLStringRef KXFontCollectionWasHidden;
extern PL_EXPORT const PLStringRef KXFontCollectionWasRenamed;  // a renamed file is shown and hidden instead
extern PL_EXPORT const PLStringRef KXFontCollectionWasUpdated;

// --- Editing

// The descriptors join the query, or the exclusions. What they make needless leaves both lists: a family
// takes the place of its members.
PL_EXPORT void KXMutableFontCollectionAddQueryForDescriptors(QLMutableFontCollectionRef collection,
                                                             PLArrayRef descriptors);
PL_EXPORT void KXMutableFontCollectionRemoveQueryForDescriptors(QLMutableFontCollectionRef collection,
                                                                PLArrayRef descriptors);

// --- Observing

// The properties are "queryDescriptors", "exclusionDescriptors", "attributes" and "matchingOptions", and
// "matchingDescriptors", whose two calls enclose every change of the others. Named collections also announce
// their descriptors when fonts come or go. The observer is any address, by which it is removed.
PL_EXPORT void KXFontCollectionAddObserver(QLFontCollectionRef collection, const void* observer,
                                           PLStringRef property, const KXFontCollectionObserver& callback);
PL_EXPORT void KXFontCollectionRemoveObserver(QLFontCollectionRef collection, const void* observer,
                                              PLStringRef property);

// --- Archives hold the query, the exclusions and the attributes

// Null when an attribute has a value that cannot be archived, such as a font.
PL_EXPORT PLDataRef KXFontCollectionCreateArchive(QLFontCollectionRef collection);
PL_EXPORT QLMutableFontCollectionRef KXFontCollectionCreateWithArchive(PLDataRef archive);  // null: damaged
}
