/*
 * Offers font collections as plain functions: they wrap new collections for the caller, or call
 * the TCollection inside a given one. Functions that create or copy something detach the result,
 * so the caller owns it and has to release it. Those that read a collection answer null for a null
 * one. The setters all go through SetProperty, which refuses an immutable collection and makes the
 * change through ChangeCollection.
 */
#include <quillet/QLFontCollection.h>

#include "core/locale/Languages.h"
#include "discovery/collections/CollectionChanges.h"
#include "platform/plinth/PLLog.h"

PLTypeID QLFontCollectionGetTypeID() { return QLCollection::kType.identifier(); }

// --- Making collections

QLFontCollectionRef QLFontCollectionCreateWithFontDescriptors(PLArrayRef query, PLDictionaryRef options) {
  return CreateCollection(query, options).detach();
}

QLFontCollectionRef QLFontCollectionCreateFromAvailableFonts(PLDictionaryRef options) {
  // The result has the name and the read-only mark of the computed collection of all fonts, but it
  // is a new object at each call, and takes options.
  auto collection = CreateCollection(TCollection::CreateQueryForAllFonts().get(), options);
  if (!collection) return nullptr;
  collection->object.SetAttributes(PLDictionary::Make(
      {{KXFontCollectionNameKey, KXFontCollectionAllFonts}, {KXFontCollectionReadOnlyKey, kPLBooleanTrue}}));
  return collection.detach();
}

QLFontCollectionRef QLFontCollectionCreateForLocale(PLStringRef locale, PLDictionaryRef options) {
  // CreateQueryForUserFonts counts on this, as it passes null when there is no preferred language.
  if (!locale) return nullptr;
  const auto language =
      LanguageIdentifierByNormalizing(locale, LanguageIdentifierNormalizationUsage::Collections);
  // A locale that yields no language identifier gives no collection, rather than one that asks for
  // no language in particular.
  if (!language) return nullptr;
  const auto attributes = PLDictionary::Make({{kQLFontDesignLanguagesAttribute, language.get()}});
  const auto descriptor = PLAdopt(QLFontDescriptorCreateWithAttributes(attributes));
  return descriptor ? QLFontCollectionCreateWithFontDescriptors(PLArray::Make({descriptor.get()}), options)
                    : nullptr;
}

QLFontCollectionRef QLFontCollectionCreateWithFilterCallback(QLFontCollectionFilterCallback filter,
                                                             PLDataRef context, PLDictionaryRef options) {
  return CreateCollection(filter, context, options).detach();
}

QLFontCollectionRef QLFontCollectionCreateCopyWithFontDescriptors(QLFontCollectionRef collection,
                                                                  PLArrayRef query, PLDictionaryRef options) {
  if (!collection) return nullptr;
  // Immutable whatever the original is. ShowCollection relies on this to put a copy into the table
  // that the setters below refuse to change.
  return CreateCollection(collection->object, query, options, Mutability::Immutable).detach();
}

QLMutableFontCollectionRef QLFontCollectionCreateMutableCopy(QLFontCollectionRef collection) {
  if (!collection) return nullptr;
  // Collections read from files are immutable, so a copy like this one is what the setters below
  // can work on.
  return CreateCollection(collection->object, nullptr, nullptr, Mutability::Mutable).detach();
}

// --- The fonts

PLArrayRef QLFontCollectionCreateMatchingFontDescriptors(QLFontCollectionRef collection) {
  return QLFontCollectionCreateMatchingFontDescriptorsWithOptions(collection, nullptr);
}

PLArrayRef QLFontCollectionCreateMatchingFontDescriptorsWithOptions(QLFontCollectionRef collection,
                                                                    PLDictionaryRef options) {
  return collection ? collection->object.CopyMatchingFontDescriptors(options).detach() : nullptr;
}

PLArrayRef QLFontCollectionCreateMatchingFontDescriptorsSortedWithCallback(
    QLFontCollectionRef collection, QLFontCollectionSortCallback compare, void* context) {
  auto fonts = PLAdopt(QLFontCollectionCreateMatchingFontDescriptors(collection));
  // Without a collection there are no fonts to return, and without a callback they keep the order
  // in which the matching gave them.
  if (!fonts || !compare) return fonts.detach();
  // The sorting works on a copy of the array. The callback and its context are needed only until
  // it is done, so the caller may then dispose of the context.
  auto sorted = PLMake<PLMutableArray>(fonts);
  sorted->sort([&](PLTypeRef a, PLTypeRef b) { return compare(a, b, context); });
  return sorted.detach();
}

PLArrayRef QLFontCollectionCreateMatchingFontDescriptorsForFamily(QLFontCollectionRef collection,
                                                                  PLStringRef family, PLDictionaryRef) {
  return collection ? collection->object.CopyMatchingFontDescriptorsForFamily(family).detach() : nullptr;
}

PLArrayRef QLFontCollectionCopyFontAttribute(QLFontCollectionRef collection, PLStringRef attribute,
                                             uint32_t options) {
  if (!collection) return nullptr;
  // The options go to the copying of the attribute, not to the matching. The temporary array of
  // fonts lives until the call has returned.
  return QLFontDescriptorsCopyAttribute(collection->object.CopyMatchingFontDescriptors(), attribute, options);
}

PLArrayRef QLFontCollectionCopyFontAttributes(QLFontCollectionRef collection, PLSetRef attributes,
                                              uint32_t options) {
  if (!collection) return nullptr;
  return QLFontDescriptorsCopyAttributes(collection->object.CopyMatchingFontDescriptors(), attributes,
                                         options);
}

// --- What a collection holds

PLArrayRef QLFontCollectionCopyQueryDescriptors(QLFontCollectionRef collection) {
  return collection ? collection->object.CopyQueryDescriptors().detach() : nullptr;
}

PLArrayRef QLFontCollectionCopyExclusionDescriptors(QLFontCollectionRef collection) {
  return collection ? collection->object.CopyExclusionDescriptors().detach() : nullptr;
}

PLDictionaryRef QLFontCollectionCopyAttributes(QLFontCollectionRef collection) {
  return collection ? collection->object.CopyAttributes().detach() : nullptr;
}

PLDictionaryRef QLFontCollectionCopyMatchingOptions(QLFontCollectionRef collection) {
  return collection ? collection->object.CopyOptions().detach() : nullptr;
}

namespace {

// Serves arrays and dictionaries alike: Value follows from both the setter and the value, which
// have to agree.
template <class Value>
void SetProperty(const char* function, QLMutableFontCollectionRef collection, const PLString* property,
                 void (TCollection::*set)(const Value*), const Value* value) {
  // A null collection is ignored without a word, whereas an immutable one is logged and left as it
  // is.
  if (!collection) return;
  if (collection->object.IsMutable()) {
    // ChangeCollection is told which property is concerned and is handed the setter to run, so the
    // object is not changed without its knowledge.
    ChangeCollection(*collection, {property}, [&](TCollection& object) { (object.*set)(value); });
  } else {
    PLLog(PLLogLevel::Error, "%s(): immutable font collection %p given to mutating function", function,
          collection);
  }
}

}  // namespace

void QLFontCollectionSetQueryDescriptors(QLMutableFontCollectionRef collection, PLArrayRef query) {
  // __func__ is used here and not in SetProperty, so that the log names the function that was
  // called.
  SetProperty(__func__, collection, PLSTR("queryDescriptors"), &TCollection::SetQueryDescriptors, query);
}

void QLFontCollectionSetExclusionDescriptors(QLMutableFontCollectionRef collection, PLArrayRef exclusions) {
  SetProperty(__func__, collection, PLSTR("exclusionDescriptors"), &TCollection::SetExclusionDescriptors,
              exclusions);
}

void QLFontCollectionSetAttributes(QLMutableFontCollectionRef collection, PLDictionaryRef attributes) {
  SetProperty(__func__, collection, PLSTR("attributes"), &TCollection::SetAttributes, attributes);
}

// As in the other setters, only the collection is checked: a null value is passed on to the
// TCollection.
void QLFontCollectionSetMatchingOptions(QLMutableFontCollectionRef collection, PLDictionaryRef options) {
  SetProperty(__func__, collection, PLSTR("matchingOptions"), &TCollection::SetOptions, options);
}
