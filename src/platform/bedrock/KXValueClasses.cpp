/*
 * Converts values that property lists lack to and from the keyed entries of a coder. One table
 * ties each type to its name in archives and to its two functions, and the lookups at the end find
 * a row by type or by name. The decoders of sets, dictionaries and character sets check the shape
 * of what they read and return null when it doesn't fit, before they build anything from it.
 */
#include "platform/bedrock/KXValueClasses.h"

#include <algorithm>
#include <vector>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLURL.h"

namespace {

using Object = TPLRef<const PLObject>;

// The class name in the archive says everything, so nothing is written. Decoding returns the
// shared null object rather than a new one, so comparing by address keeps working.
void EncodeNull(PLTypeRef, KXCoder&) {}
Object DecodeNull(const KXCoder&) { return PLShare(PLObjectOf(kPLNull)); }

void EncodeURL(PLTypeRef url, KXCoder& coder) { coder.encode(PLSTR("text"), PLCast<PLURL>(url)->string()); }
Object DecodeURL(const KXCoder& coder) {
  return PLURL::MakeWithString(coder.decode<PLString>(PLSTR("text")));
}

void EncodeSet(PLTypeRef set, KXCoder& coder) {
  std::vector<PLTypeRef> members;
  for (const auto& entry : PLCast<PLSet>(set)->entries()) members.push_back(entry.key.get());
  coder.encode(PLSTR("members"), PLArray::Make(members));
}

// Dictionaries and what contains them may hash alike though they differ: many in one set take quadratic time.
bool CanBeKeys(const PLArray& objects) {
  constexpr int kMostOthers = 256;  // no collection has nearly as many
  int others = 0;
  for (PLTypeRef object : objects) {
    const bool hashesWell = PLCast<PLString>(object) || PLCast<PLNumber>(object) || PLCast<PLURL>(object);
    // Strings, numbers and URLs are free, however many there are. Of other objects 256 pass and
    // the 257th ends the check, which bounds the comparisons among keys that may share a hash.
    if (!hashesWell && ++others > kMostOthers) return false;
  }
  return true;
}

Object DecodeSet(const KXCoder& coder) {
  const auto* members = coder.decode<PLArray>(PLSTR("members"));
  // The check must come before the first add(), since it is the adding that takes the time.
  if (!members || !CanBeKeys(*members)) return nullptr;
  PLMutableSet set;
  for (PLTypeRef member : *members) set.add(member);
  return PLSetImmutableCopy(&set);
}

void EncodeDictionary(PLTypeRef dictionary, KXCoder& coder) {
  // Two arrays in step: {a: 1, b: 2} becomes the keys [a, b] and the values [1, 2], with a key and
  // its value at the same index. Filling both in one loop keeps them together.
  std::vector<PLTypeRef> keys, values;
  for (const auto& entry : PLCast<PLDictionary>(dictionary)->entries()) {
    keys.push_back(entry.key.get());
    values.push_back(entry.value.get());
  }
  coder.encode(PLSTR("keys"), PLArray::Make(keys));
  coder.encode(PLSTR("values"), PLArray::Make(values));
}

Object DecodeDictionary(const KXCoder& coder) {
  const auto* keys = coder.decode<PLArray>(PLSTR("keys"));
  const auto* values = coder.decode<PLArray>(PLSTR("values"));
  // Equal counts are what allows the loop to read both arrays with one index.
  if (!keys || !values || keys->count() != values->count() || !CanBeKeys(*keys)) return nullptr;
  std::vector<PLDictionary::Pair> pairs;
  for (PLIndex i = 0; i < keys->count(); ++i) pairs.emplace_back(keys->at(i), values->at(i));
  return PLDictionary::Make(pairs);
}

void EncodeCharacterSet(PLTypeRef set, KXCoder& coder) {
  // A flat list of pairs, first and last character, both inclusive: the letters a to z become 97,
  // 122, and a single "a" becomes 97, 97.
  std::vector<TPLRef<PLNumber>> bounds;
  PLCast<PLCharacterSet>(set)->forEachRange([&](char32_t first, char32_t last) {
    bounds.push_back(PLNumber::Make(uint32_t(first)));
    bounds.push_back(PLNumber::Make(uint32_t(last)));
  });
  coder.encode(PLSTR("ranges"), PLArray::Make(bounds));
}

Object DecodeCharacterSet(const KXCoder& coder) {
  const auto* bounds = coder.decode<PLArray>(PLSTR("ranges"));
  if (!bounds || bounds->count() % 2 != 0) return nullptr;
  PLMutableCharacterSet set;
  for (PLIndex i = 0; i < bounds->count(); i += 2) {
    const auto first = PLIntegerOf(bounds->at(i)), last = PLIntegerOf(bounds->at(i + 1));
    // Checked while the numbers are still wide integers, because the casts below would turn a
    // negative or huge one into some other character. One bad pair rejects the whole set.
    if (!first || !last || *first < 0 || *last < *first || *last > 0x10FFFF) return nullptr;
    set.addRange(char32_t(*first), char32_t(*last));
  }
  return PLCharacterSetImmutableCopy(&set);
}

constexpr KXArchivedClass kClasses[] = {
    {"KXNull", &PLNull::kType, EncodeNull, DecodeNull},
    {"KXURL", &PLURL::kType, EncodeURL, DecodeURL},
    {"KXSet", &PLSet::kType, EncodeSet, DecodeSet},
    {"KXDictionary", &PLDictionary::kType, EncodeDictionary, DecodeDictionary},
    {"KXCharacterSet", &PLCharacterSet::kType, EncodeCharacterSet, DecodeCharacterSet},
};

// Returns a pointer into the constant table, which stays valid for the life of the program, or
// null when no row fits. The table is short enough to go through in order.
template <class Condition>
const KXArchivedClass* FindValueClass(Condition condition) {
  const auto* found = std::find_if(std::begin(kClasses), std::end(kClasses), condition);
  return found == std::end(kClasses) ? nullptr : found;
}

}  // namespace

const KXArchivedClass* KXValueClassOfType(const PLType& type) {
  // Types are told apart by address, not by name: a copy of a PLType would not be found.
  return FindValueClass([&](const KXArchivedClass& each) { return each.type == &type; });
}

const KXArchivedClass* KXValueClassNamed(std::string_view name) {
  return FindValueClass([&](const KXArchivedClass& each) { return each.name == name; });
}
