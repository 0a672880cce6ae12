/*
 * Tells a collection's observers of changes, whether an edit makes them or the registered fonts
 * do. A new collection enters a weak table and subscribes to the font manager's notification; the
 * handler looks the raw observer pointer up in that table before using it as a collection, and
 * goes on only for designated ones. The announcements go through ChangeCollection, which puts the
 * change between will and did calls.
 */
#include "discovery/collections/CollectionChanges.h"

#include <quillet/QLFontManager.h>

#include "discovery/collections/DesignatedCollections.h"
#include "platform/bedrock/KXWeakTable.h"
#include "platform/plinth/PLNotificationCenter.h"

namespace {

// A notification may be on its way to a collection that another thread is releasing.
KXWeakTable& GetWeakObservers() {
  // Never destroyed, so that collections released while the process exits still find the table.
  static auto& table = *new KXWeakTable;
  return table;
}

void ChangeDescriptors(const QLCollection& collection, const std::function<void(TCollection&)>& change) {
  ChangeCollection(collection, {PLSTR("queryDescriptors"), PLSTR("exclusionDescriptors")}, change);
}

// The kept matches go stale by themselves, so it only remains to tell the observers.
void RegisteredFontsChanged(void* observer, const PLString*, PLTypeRef, const PLDictionary*) {
  const auto alive = GetWeakObservers().member(observer);
  const auto* collection = PLCast<QLCollection>(alive);
  if (collection && DesignatedCollections::Shared().contains(*collection)) {
    ChangeDescriptors(*collection, [](TCollection&) {});
  }
}

}  // namespace

void _QLFontCollectionCreated(const QLCollection* collection) {
  // The table comes first: a notification that arrives right after subscribing must already find
  // the collection there.
  GetWeakObservers().add(collection);
  PLNotificationCenterAddObserver(const_cast<QLCollection*>(collection), RegisteredFontsChanged,
                                  kQLFontManagerRegisteredFontsChangedNotification, nullptr);
}

void __QLFontCollection::willDestroy() {
  // Leaving the table first means that a notification arriving before the subscription ends finds
  // no collection.
  GetWeakObservers().remove(this);
  PLNotificationCenterRemoveObserver(this, kQLFontManagerRegisteredFontsChangedNotification);
}

void ChangeCollection(const QLCollection& collection, std::initializer_list<const PLString*> properties,
                      const std::function<void(TCollection&)>& change) {
  const PLString* const matches = PLSTR("matchingDescriptors");
  collection.observers.willChange(matches);
  for (const PLString* property : properties) collection.observers.willChange(property);
  change(const_cast<TCollection&>(collection.object));
  // Closing runs backwards: for properties a and b the order is will matches, will a, will b, the
  // change, did b, did a, did matches.
  for (auto property = std::rbegin(properties); property != std::rend(properties); ++property) {
    collection.observers.didChange(*property);
  }
  collection.observers.didChange(matches);
}

void ReplaceFromCollection(const QLCollection& collection, const QLCollection& source) {
  ChangeCollection(collection,
                   {PLSTR("queryDescriptors"), PLSTR("exclusionDescriptors"), PLSTR("attributes")},
                   [&](TCollection& target) { target.SetAll(source.object); });
}

void KXFontCollectionAddObserver(QLFontCollectionRef collection, const void* observer, PLStringRef property,
                                 const KXFontCollectionObserver& callback) {
  if (!collection || !property || !callback) return;
  // The callback hears of a change twice, with false before it and true after it.
  collection->observers.add(observer, property, [callback](const PLString* changed, KXChange change) {
    callback(changed, change == KXChange::Did);
  });
}

void KXFontCollectionRemoveObserver(QLFontCollectionRef collection, const void* observer,
                                    PLStringRef property) {
  if (collection) collection->observers.remove(observer, property);
}
