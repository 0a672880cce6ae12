/*
 * Holds one record per thread, a dictionary and the attributes made from it, in a slot of the
 * thread's table. A lookup hits only for the dictionary stored last; storing another replaces the
 * record, and purging empties the slot. Without a table, lookups miss and nothing is stored.
 */
#include "layout/typesetting/AttributesCache.h"

#include <quillet/QLStringAttributes.h>

#include "core/ThreadSpecificTable.h"
#include "text/TAttributes.h"
#include "uifonts/TextScale.h"

namespace {

struct Record {
  TPLRef<PLDictionary> dictionary;
  std::shared_ptr<const TAttributes> attributes;
};

void DestroyAttributesCache(uint64_t record) { delete reinterpret_cast<Record*>(record); }

ThreadSpecificTable::Slot* GetSlot() {
  ThreadSpecificTable* const table = GetTable();
  return table ? &(*table)[ThreadSpecificKey::AttributesCache] : nullptr;
}

}  // namespace

std::shared_ptr<const TAttributes> GetCachedAttributes(const PLDictionary* dictionary) {
  const auto* const slot = GetSlot();
  const auto* const record = slot ? reinterpret_cast<const Record*>(slot->value) : nullptr;
  // The record's own reference keeps the dictionary alive, so no new one can turn up at its
  // address and match by mistake.
  return record && record->dictionary == dictionary ? record->attributes : nullptr;
}

void CacheAttributes(const PLDictionary* dictionary, std::shared_ptr<const TAttributes> attributes) {
  // The digit count of tate-chu-yoko depends on the text too.
  if (!dictionary || dictionary->contains(kQLHorizontalInVerticalFormsAttributeName)) return;
  if (attributes->Has(TAttributes::kHasEncapsulation)) return;  // its properties may be set anew
  auto* const slot = GetSlot();
  if (!slot) return;
  auto record = std::make_unique<Record>(PLShare(dictionary), std::move(attributes));
  // The slot is copied and refilled first, so that a nested call finds the new record and not the
  // one being deleted.
  const ThreadSpecificTable::Slot old = *slot;
  *slot = {reinterpret_cast<uint64_t>(record.release()), DestroyAttributesCache};
  old.destructor(old.value);  // last, since a client's object may lay out text when it goes
}

void PurgeAttributesCache() {
  PurgePreviousSecondaryScaleRecipe();
  auto* const slot = GetSlot();
  if (!slot) return;
  const ThreadSpecificTable::Slot old = *slot;
  *slot = {};
  old.destructor(old.value);
}
