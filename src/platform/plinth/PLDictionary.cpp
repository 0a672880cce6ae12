/*
 * Implements dictionaries and sets on one table, PLObjectTable, which holds the entries in a
 * vector in order of arrival. Beyond eight entries a second vector of slots, probed linearly by
 * hash, points into the first. All lookups go through find, and set and remove keep the slots in
 * step with the entries. Sets store their values as keys with null values. Immutable copies
 * duplicate the table but share the objects in it.
 */
#include "platform/plinth/PLDictionary.h"

#include <algorithm>

#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLNumber.h"

const PLObjectTable::Entry* PLObjectTable::find(PLTypeRef key) const {
  if (fSlots.empty()) {
    // Identity is tried first, which spares hashing and comparing when the very same key object is
    // passed.
    for (const Entry& entry : fEntries) {
      if (entry.key.get() == key) return &entry;
    }
    if (fEntries.empty()) return nullptr;
    const uint64_t hash = PLHash(key);
    for (const Entry& entry : fEntries) {
      // The stored hash rules out most entries before the costlier PLEqual.
      if (entry.hash == hash && PLEqual(entry.key.get(), key)) return &entry;
    }
    return nullptr;
  }
  const uint32_t slot = fSlots[slotOf(PLHash(key), key)];
  return slot ? &fEntries[slot - 1] : nullptr;
}

// The slot that holds the key, or the free one where it would go.
size_t PLObjectTable::slotOf(uint64_t hash, PLTypeRef key) const {
  // The size is a power of two, so the mask does the work of a remainder. The probe ends because
  // at most half of the slots are in use, which leaves a free one to stop at.
  const size_t mask = fSlots.size() - 1;
  for (size_t slot = hash & mask;; slot = (slot + 1) & mask) {
    if (!fSlots[slot]) return slot;
    const Entry& entry = fEntries[fSlots[slot] - 1];
    if (entry.hash == hash && PLEqual(entry.key.get(), key)) return slot;
  }
}

void PLObjectTable::set(PLTypeRef key, PLTypeRef value) {
  if (const Entry* entry = find(key)) {
    // Only the value changes; the first key object, its hash and its place in the order stay.
    const_cast<Entry*>(entry)->value.Retain(PLObjectOf(value));
    return;
  }
  const uint64_t hash = PLHash(key);
  fEntries.push_back({PLShare(PLObjectOf(key)), PLShare(PLObjectOf(value)), hash});
  if (fEntries.size() <= kWalked) return;
  // Keeps the slots at most half full. The 9th entry finds none and builds 64; entries 10 to 32
  // are just slotted in; the 33rd, as 66 exceeds 64, rebuilds to 256.
  if (fEntries.size() * 2 > fSlots.size()) {
    rebuild();
  } else {
    fSlots[slotOf(hash, key)] = uint32_t(fEntries.size());
  }
}

bool PLObjectTable::remove(PLTypeRef key) {
  const Entry* entry = find(key);
  if (!entry) return false;
  fEntries.erase(fEntries.begin() + (entry - fEntries.data()));
  // Erasing moves the later entries down by one, so the indexes in the slots no longer fit. A
  // removal therefore takes time in proportion to the size.
  rebuild();
  return true;
}

void PLObjectTable::clear() {
  fEntries.clear();
  fSlots.clear();
}

void PLObjectTable::rebuild() {
  fSlots.clear();
  if (fEntries.size() <= kWalked) return;
  size_t size = 32;
  while (size < fEntries.size() * 4) size *= 2;
  fSlots.resize(size);
  for (size_t i = 0; i < fEntries.size(); ++i) {
    // Keys are already distinct here and their hashes stored, so a free slot is all that is
    // sought.
    size_t slot = fEntries[i].hash & (size - 1);
    while (fSlots[slot]) slot = (slot + 1) & (size - 1);
    // Shifted by one, because 0 marks a free slot.
    fSlots[slot] = uint32_t(i + 1);
  }
}

namespace {

// 0 for types whose equal objects may hash apart, and for those that hold any.
uint64_t HashOfValue(PLTypeRef value) {
  const bool isPlain = PLCast<PLString>(value) || PLCast<PLNumber>(value) || PLCast<PLBoolean>(value);
  return isPlain ? PLHash(value) : 0;
}

// Equal tables hash alike whatever the order of their entries.
uint64_t HashOf(const PLObjectTable& table) {
  // A sum does not depend on order. The factor 31 keeps key and value apart: with hashes of 5 for
  // both, a bare XOR would cancel to 0, while 5 ^ 155 is 158.
  uint64_t hash = table.entries().size();
  for (const auto& entry : table.entries())
    hash += (entry.hash ^ HashOfValue(entry.value.get()) * 31) * 0x9e3779b97f4a7c15;
  return hash;
}

}  // namespace

TPLRef<PLDictionary> PLDictionary::Make(std::span<const Pair> pairs) {
  auto dictionary = PLMake<PLDictionary>();
  for (const auto& [key, value] : pairs) dictionary->fTable.set(key, value);
  return dictionary;
}

TPLRef<PLDictionary> PLDictionary::with(PLTypeRef key, PLTypeRef value) const {
  // Copies into a plain PLDictionary, so the result is immutable even when this one is not.
  auto copy = PLMake<PLDictionary>(*this);
  copy->fTable.set(key, value);
  return copy;
}

bool PLDictionary::equal(const PLObject& other) const {
  const auto& dictionary = static_cast<const PLDictionary&>(other);
  // With equal counts and distinct keys, finding every entry of one in the other is enough; order
  // plays no part.
  if (dictionary.count() != count()) return false;
  return std::all_of(entries().begin(), entries().end(), [&](const Entry& entry) {
    const Entry* match = dictionary.fTable.find(entry.key.get());
    return match && PLEqual(match->value.get(), entry.value.get());
  });
}

uint64_t PLDictionary::hash() const { return HashOf(fTable); }

TPLRef<PLString> PLDictionary::describe() const {
  PLMutableString text(u"{");
  for (const Entry& entry : entries()) {
    // A length of 1 is the brace alone, so the first entry gets no comma: "{a = b, c = d}".
    if (text.length() > 1) text.append(u", ");
    text.append(PLFormat("%@ = %@", entry.key.get(), entry.value.get())->view());
  }
  text.append(u"}");
  return PLString::Make(text.view());
}

PLMutableDictionary::PLMutableDictionary(const PLDictionary* source) {
  // Copies entries and slots together, so nothing is hashed again.
  if (source) PLDictionary::operator=(*source);
}

TPLRef<PLDictionary> PLDictionaryImmutableCopy(const PLDictionary* dictionary) {
  return dictionary && dictionary->isMutable() ? PLMake<PLDictionary>(*dictionary) : PLShare(dictionary);
}

TPLRef<PLSet> PLSet::Make(std::span<const PLTypeRef> values) {
  auto set = PLMake<PLSet>();
  for (PLTypeRef value : values) {
    if (!set->contains(value)) set->fTable.set(value, nullptr);
  }
  return set;
}

bool PLSet::equal(const PLObject& other) const {
  const auto& set = static_cast<const PLSet&>(other);
  return set.count() == count() && std::all_of(entries().begin(), entries().end(), [&](const auto& entry) {
           return set.contains(entry.key.get());
         });
}

uint64_t PLSet::hash() const { return HashOf(fTable); }

TPLRef<PLString> PLSet::describe() const {
  PLMutableString text(u"{(");
  for (const auto& entry : entries()) {
    // The opening "{(" is two characters long, hence 2 here.
    if (text.length() > 2) text.append(u", ");
    text.append(PLFormat("%@", entry.key.get())->view());
  }
  text.append(u")}");
  return PLString::Make(text.view());
}

PLMutableSet::PLMutableSet(const PLSet* source) {
  if (!source) return;
  for (const auto& entry : source->entries()) fTable.set(entry.key.get(), nullptr);
}

TPLRef<PLSet> PLSetImmutableCopy(const PLSet* set) {
  if (!set || !set->isMutable()) return PLShare(set);
  // The pointers are borrowed from the source, which must stay unchanged until Make has taken its
  // own references.
  std::vector<PLTypeRef> values;
  for (const auto& entry : set->entries()) values.push_back(entry.key.get());
  return PLSet::Make(values);
}
