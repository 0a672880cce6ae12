// Collections by name: looking them up, listing, storing, deleting and renaming them.
#include <quillet/KXFontCollection.h>

#include <bit>
#include <cerrno>

#include "core/Collections.h"
#include "discovery/collections/CollectionChanges.h"
#include "discovery/collections/CollectionWatcher.h"
#include "platform/bedrock/KXException.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLText.h"

// The prefix "kestrelhq." is what CompareCollectionNames goes by when it puts the library's own
// names ahead of the others.
PL_STRING_CONSTANT(KXFontCollectionAllFonts, "kestrelhq.AllFonts");
PL_STRING_CONSTANT(KXFontCollectionUser, "kestrelhq.UserFonts");
PL_STRING_CONSTANT(KXFontCollectionFavorites, "kestrelhq.Favorites");
PL_STRING_CONSTANT(KXFontCollectionRecentlyUsed, "kestrelhq.Recents");
PL_STRING_CONSTANT(KXFontCollectionFileNameKey, "KXFontCollectionFileName");
PL_STRING_CONSTANT(KXFontCollectionStyleKey, "KXFontCollectionStyle");
PL_STRING_CONSTANT(KXFontCollectionReadOnlyKey, "KXFontPanelReadOnly");
PL_STRING_CONSTANT(KXFontCollectionHiddenKey, "KXFontCollectionHiddenAttribute");

namespace {

bool HasFiles(uint32_t visibility) { return Reaches(visibility, KXFontCollectionVisibilityUser); }

// --- The library's own collections

bool IsKeptByPanel(const PLString* name) {
  return PLEqual(name, KXFontCollectionFavorites) || PLEqual(name, KXFontCollectionRecentlyUsed);
}

TPLRef<QLCollection> CreateOwnCollection(const PLArray* query, const PLDictionary* attributes) {
  auto collection = CreateCollection(query, nullptr);
  // Nobody else holds the object yet, so its attributes are set directly and not through
  // ChangeCollection.
  if (collection) collection->object.SetAttributes(attributes);
  return collection;
}

// Asks for the fonts of the user's first preferred language, and adds the default sans-serif
// family. Without a preferred language the locale is null, which QLFontCollectionCreateForLocale
// and QLFontCollectionCopyQueryDescriptors both answer with null.
TPLRef<PLArray> CreateQueryForUserFonts() {
  const auto languages = PLLocaleCopyPreferredLanguages();
  const auto ofLanguage = PLAdopt(
      QLFontCollectionCreateForLocale(languages->count() ? languages->at<PLString>(0) : nullptr, nullptr));
  const TPLMutableArray query(PLAdopt(QLFontCollectionCopyQueryDescriptors(ofLanguage)));
  if (const auto family = XTCopyDefaultFamilyName(XTGenericFamily::SansSerif)) {
    const auto attributes = PLDictionary::Make({{kQLFontFamilyNameAttribute, family.get()}});
    query->append(PLAdopt(QLFontDescriptorCreateWithAttributes(attributes)).get());
  }
  return query;
}

// Those that follow from the installed fonts, and are never stored.
bool IsComputed(const PLString* name) {
  return PLEqual(name, KXFontCollectionAllFonts) || PLEqual(name, KXFontCollectionUser);
}

// Any name but that of the user's fonts gives all fonts, so callers test IsComputed first.
TPLRef<QLCollection> CreateComputedCollection(const PLString* name) {
  const auto query =
      PLEqual(name, KXFontCollectionUser) ? CreateQueryForUserFonts() : TCollection::CreateQueryForAllFonts();
  const auto attributes =
      PLDictionary::Make({{KXFontCollectionNameKey, name}, {KXFontCollectionReadOnlyKey, kPLBooleanTrue}});
  return CreateOwnCollection(query, attributes);
}

TPLRef<QLCollection> CreateEmptyPanelCollection(const PLString* name) {
  const auto attributes = PLMake<PLMutableDictionary>();
  attributes->set(KXFontCollectionNameKey, name);
  attributes->set(KXFontCollectionFileNameKey, PLString::MakeUTF8(FileNameForName(name->utf8())));
  attributes->set(KXFontCollectionStyleKey, PLSTR("KXFontPanelFavoritesStyle"));
  if (PLEqual(name, KXFontCollectionRecentlyUsed))
    attributes->set(KXFontCollectionReadOnlyKey, kPLBooleanTrue);
  return CreateOwnCollection(PLArray::Make({}), attributes);
}

// --- Looking up

// A zero would end the name of the file early, and names that differ in a lone surrogate would share a file.
bool CanNameCollection(const PLString* name) {
  return name && name->length() && name->view().find(u'\0') == std::u16string_view::npos &&
         PLEqual(name, PLString::MakeUTF8(name->utf8()));
}

// Everybody gets the same object, which only changes with what is stored.
TPLRef<QLCollection> LookUpCollection(const PLString* name, uint32_t visibility) {
  if (!CanNameCollection(name) || !visibility) return nullptr;
  // A mask counts as its highest bit, since the narrower visibilities are searched anyway:
  // bit_floor turns 6 into 4. Anything wider than the computer's is cut down to it. Zero has no
  // bit to keep, and was turned away above.
  CollectionKey key{std::min<uint32_t>(std::bit_floor(visibility), KXFontCollectionVisibilityComputer),
                    name->utf8()};
  // Has to come before the table is read, as a pass drops the objects whose files are gone and
  // refreshes those whose files have changed.
  if (HasFiles(key.visibility)) CollectionWatcher::Current();
  if (auto known = DesignatedCollections::Shared().lookUp(key)) return known;

  // The computed ones are made only for a look-up that reaches the computer; a narrower one
  // searches for a file instead. FindCollectionFile sets the key to the visibility where it found
  // the file, so the object is kept under that one.
  auto found = key.visibility == KXFontCollectionVisibilityComputer && IsComputed(name)
                   ? CreateComputedCollection(name)
                   : FindCollectionFile(key);
  if (!found && IsKeptByPanel(name)) {
    found = CreateEmptyPanelCollection(name);
    // It stands in for the user's file, and is to follow that once it is there.
    if (!HasFiles(key.visibility)) return found;
    // Kept as the user's even if the look-up was for the computer, since TakeNewFile asks for
    // exactly the key of the new file. Once the user's favourites are saved, this object is filled
    // from them.
    key.visibility = KXFontCollectionVisibilityUser;
  }
  // Another thread may have added the collection in the meantime. Its object is then returned, and
  // this one is dropped.
  return found ? DesignatedCollections::Shared().addUnlessFound(key, *found) : nullptr;
}

uint32_t UsualVisibilityOf(const PLString* name) {
  return IsKeptByPanel(name) ? KXFontCollectionVisibilityUser : KXFontCollectionVisibilityComputer;
}

// The library's own names come first, so "kestrelhq.Recents" precedes "Avenue". Among themselves
// they are compared without options, the rest by the rules of the locale and without regard to
// case.
int CompareCollectionNames(PLTypeRef a, PLTypeRef b, void*) {
  const auto *first = PLCast<PLString>(a), *second = PLCast<PLString>(b);
  const bool firstIsOwn = PLStringHasPrefix(first, u"kestrelhq.");
  if (firstIsOwn != PLStringHasPrefix(second, u"kestrelhq.")) return firstIsOwn ? -1 : 1;
  return PLStringCompare(first, second, firstIsOwn ? 0 : kPLCompareLocalized | kPLCompareCaseInsensitive);
}

// --- Changing

bool FailWith(TPLRef<PLError>& error, const PLString* domain, PLIndex code) {
  error = PLMake<PLError>(domain, code, nullptr);
  return false;
}

// "kestrelhq.Favorites" passes, while "kestrelhq.AllFonts" fails like an empty name, as it is
// computed.
bool CanStoreUnder(const PLString* name, TPLRef<PLError>& error) {
  return (CanNameCollection(name) && !IsComputed(name)) ||
         FailWith(error, kPLErrorDomainGeneral, kPLErrorInvalidFileName);
}

bool ShowCollection(const QLCollection& collection, const PLString* name, uint32_t visibility,
                    TPLRef<PLError>& error) {
  if (!CanStoreUnder(name, error)) return false;
  const CollectionKey key{visibility, name->utf8()};
  if (!HasFiles(visibility)) {
    if (const auto known = DesignatedCollections::Shared().at(key)) {
      // The contents go into the known object, so those who already hold it follow.
      ReplaceFromCollection(*known, collection);
    } else {
      // A copy, so that later changes to a mutable collection of the caller do not reach the
      // table.
      const auto copy = PLAdopt(QLFontCollectionCreateCopyWithFontDescriptors(&collection, nullptr, nullptr));
      DesignatedCollections::Shared().set(key, *copy);
    }
    PostCollectionDidChange(KXFontCollectionWasShown, key);
    return true;
  }
  // The watcher has to exist before the file is written. If it were created afterwards, its
  // baseline would already hold the new file, and the pass below would post nothing.
  CollectionWatcher& watcher = CollectionWatcher::Current();
  if (!SaveCollectionFile(collection.object, key, error)) return false;
  watcher.filesChanged();
  return true;
}

bool HideCollection(const PLString* name, uint32_t visibility, TPLRef<PLError>& error) {
  if (!CanNameCollection(name)) return FailWith(error, kPLErrorDomainGeneral, kPLErrorInvalidFileName);
  const CollectionKey key{visibility, name->utf8()};
  if (!HasFiles(visibility)) {
    DesignatedCollections::Shared().remove(key);
    PostCollectionDidChange(KXFontCollectionWasHidden, key);
    return true;
  }
  CollectionWatcher& watcher = CollectionWatcher::Current();
  const bool isRemoved = RemoveCollectionFile(key, error);
  // This also drops an object that never had a file, such as the empty favourites; the next
  // look-up makes a new one.
  DesignatedCollections::Shared().remove(key);
  if (isRemoved) watcher.filesChanged();
  return isRemoved;
}

bool RenameCollection(const PLString* oldName, uint32_t visibility, const PLString* newName,
                      TPLRef<PLError>& error) {
  if (!CanStoreUnder(oldName, error) || !CanStoreUnder(newName, error)) return false;
  if (PLEqual(oldName, newName)) return true;
  const CollectionKey key{visibility, oldName->utf8()}, newKey{visibility, newName->utf8()};
  if (!HasFiles(visibility)) {
    // The rename would otherwise push the object of that name out of the table.
    if (DesignatedCollections::Shared().at(newKey)) return FailWith(error, kPLErrorDomainPOSIX, EEXIST);
    DesignatedCollections::Shared().rename(key, newKey.name);
    PostCollectionDidChange(KXFontCollectionWasRenamed, newKey, oldName);
    return true;
  }
  CollectionWatcher& watcher = CollectionWatcher::Current();
  if (!RenameCollectionFile(key, newKey.name, error)) return false;
  // Done before the pass, which then finds the same object under the new key and refreshes it
  // instead of loading another. Observers hear that the old name was hidden and, if the new one
  // had no file before, that it was shown; no rename is posted for files.
  DesignatedCollections::Shared().rename(key, newKey.name);
  watcher.filesChanged();
  return true;
}

// Wrong arguments are logged, and reach the caller as EINVAL.
bool ChangeNamed(uint32_t visibility, PLErrorRef* result,
                 const std::function<bool(TPLRef<PLError>& error)>& change) {
  TPLRef<PLError> error;
  try {
    // Exactly one bit, unlike in a look-up, because a change applies to a single visibility: 6 has
    // two bits and fails.
    KXRequire(std::has_single_bit(visibility) && visibility <= KXFontCollectionVisibilityComputer,
              "popcount((uint32_t)visibility) == 1");
    if (change(error)) return true;
  } catch (const KXException&) {
    FailWith(error, kPLErrorDomainPOSIX, EINVAL);
  }
  // The caller owns the error from here on. If there is no place for it, it is released on return.
  // On success the place is not written to.
  if (result) *result = error.detach();
  return false;
}

}  // namespace

QLFontCollectionRef KXFontCollectionCopyWithName(PLStringRef name) {
  return KXFontCollectionCopyWithNameAndVisibility(name, UsualVisibilityOf(name));
}

QLFontCollectionRef KXFontCollectionCopyWithNameAndVisibility(PLStringRef name, uint32_t visibility) {
  return LookUpCollection(name, visibility).detach();
}

QLMutableFontCollectionRef KXMutableFontCollectionCopyWithName(PLStringRef name) {
  return KXMutableFontCollectionCopyWithNameAndVisibility(name, UsualVisibilityOf(name));
}

QLMutableFontCollectionRef KXMutableFontCollectionCopyWithNameAndVisibility(PLStringRef name,
                                                                            uint32_t visibility) {
  // The copy is the caller's own. Changing it leaves the shared object alone until
  // KXFontCollectionShow stores it under the name.
  const auto collection = LookUpCollection(name, visibility);
  return collection ? QLFontCollectionCreateMutableCopy(collection) : nullptr;
}

PLArrayRef KXFontCollectionCopyAllNames() {
  return KXFontCollectionCopyNamesWithVisibility(KXFontCollectionVisibilityComputer, false);
}

PLArrayRef KXFontCollectionCopyNamesWithVisibility(uint32_t visibility, bool includingHidden) {
  if (HasFiles(visibility)) CollectionWatcher::Current();
  auto names = PLMake<PLMutableArray>();
  PLMutableSet others;
  if (Reaches(visibility, KXFontCollectionVisibilityComputer)) {
    // These two stand at the front in this order and are not sorted. The favourites and the
    // recently used fonts are sorted with the rest, and are listed even without a file.
    names->append(KXFontCollectionAllFonts);
    names->append(KXFontCollectionUser);
    others.add(KXFontCollectionFavorites);
    others.add(KXFontCollectionRecentlyUsed);
  }
  if (visibility) {
    for (const std::string& name : DesignatedCollections::Shared().namesOfProcess()) {
      others.add(PLString::MakeUTF8(name));
    }
  }
  for (const uint32_t listed : kVisibilities) {
    // The visibilities run from narrow to wide, so the first one out of reach ends the loop.
    if (!Reaches(visibility, listed)) break;
    for (const auto& [key, path] : ListCollectionFiles(listed)) {
      // Each file has to be read, as a damaged one is not listed and the hidden mark is inside.
      // The set lists a name once even if both folders have it. If only the user's is hidden, the
      // computer's still puts the name on the list.
      const auto collection = ReadCollectionFile(path);
      if (!collection) continue;
      if (includingHidden ||
          !PLIsTrue(collection->object.CopyAttributes()->value(KXFontCollectionHiddenKey))) {
        others.add(PLString::MakeUTF8(key.name));
      }
    }
  }
  names->append(CreateSortedArrayWithSet(&others, CompareCollectionNames, nullptr).get());
  return names.detach();
}

bool KXFontCollectionShow(QLFontCollectionRef collection, PLStringRef name, uint32_t visibility,
                          PLErrorRef* result) {
  return ChangeNamed(visibility, result, [&](TPLRef<PLError>& error) {
    // Checked inside the callback, so that ChangeNamed catches the exception, and before the
    // collection is dereferenced.
    KXRequire(name, "name != nil");
    KXRequire(collection, "collection != nil");
    return ShowCollection(*collection, name, visibility, error);
  });
}

bool KXFontCollectionHide(PLStringRef name, uint32_t visibility, PLErrorRef* result) {
  return ChangeNamed(visibility, result, [&](TPLRef<PLError>& error) {
    KXRequire(name, "name != nil");
    return HideCollection(name, visibility, error);
  });
}

bool KXFontCollectionRename(PLStringRef oldName, uint32_t visibility, PLStringRef newName,
                            PLErrorRef* result) {
  return ChangeNamed(visibility, result, [&](TPLRef<PLError>& error) {
    KXRequire(oldName, "oldName != nil");
    KXRequire(newName, "newName != nil");
    return RenameCollection(oldName, visibility, newName, error);
  });
}
