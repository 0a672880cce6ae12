/*
 * Wraps ICU's USet as an object. The factories build a set and pass it to Adopt, which strips its
 * strings and freezes it; the mutable subclass keeps its set thawed and edits it in place. Moving
 * between the two goes through a thawed clone, so a shared frozen set is never altered. Running
 * out of memory in ICU becomes std::bad_alloc.
 */
#include "platform/plinth/PLCharacterSet.h"

#include <unicode/uset.h>

#include <algorithm>
#include <new>

namespace {

constexpr char32_t kLastCodePoint = 0x10FFFF;

// ICU answers null without memory.
USet* Made(USet* set) {
  if (!set) throw std::bad_alloc();
  return set;
}

// Cuts the range off at the last code point and ignores an empty one. From 0x10FFF0 to 0xFFFFFFFF
// it adds up to 0x10FFFF; from 0x110000 on it adds nothing, as the first then exceeds the cut end.
void AddRange(USet* set, char32_t first, char32_t last) {
  if (first <= std::min(last, kLastCodePoint))
    uset_addRange(set, UChar32(first), UChar32(std::min(last, kLastCodePoint)));
}

}  // namespace

TPLRef<PLCharacterSet> PLCharacterSet::MakeRange(char32_t first, char32_t last) {
  USet* set = Made(uset_openEmpty());
  AddRange(set, first, last);
  return Adopt(set);
}

TPLRef<PLCharacterSet> PLCharacterSet::MakeCharacters(std::u16string_view text) {
  USet* set = Made(uset_openEmpty());
  // ICU takes a 32-bit length, hence the cap. Surrogate pairs enter as one code point.
  uset_addAllCodePoints(set, text.data(), int32_t(std::min<size_t>(text.size(), INT32_MAX)));
  return Adopt(set);
}

TPLRef<PLCharacterSet> PLCharacterSet::MakePattern(std::u16string_view pattern) {
  UErrorCode status = U_ZERO_ERROR;
  USet* set = uset_openPattern(pattern.data(), int32_t(pattern.size()), &status);
  // Lack of memory is told apart from a bad pattern, since null is to mean the latter alone.
  if (status == U_MEMORY_ALLOCATION_ERROR) throw std::bad_alloc();
  if (U_FAILURE(status)) {
    uset_close(set);
    return nullptr;
  }
  return Adopt(set);
}

// Owns the set from here on. The strings must go before the freeze, because ICU ignores changes to
// a frozen set.
TPLRef<PLCharacterSet> PLCharacterSet::Adopt(USet* set) {
  uset_removeAllStrings(Made(set));
  uset_freeze(set);
  return PLAdopt(new PLCharacterSet(set));
}

PLCharacterSet::~PLCharacterSet() { uset_close(fSet); }

bool PLCharacterSet::contains(char32_t character) const { return uset_contains(fSet, UChar32(character)); }

// Counts UTF-16 units, not characters: a contained character beyond U+FFFF adds 2.
size_t PLCharacterSet::lengthContained(std::u16string_view text) const {
  return size_t(uset_span(fSet, text.data(), int32_t(text.size()), USET_SPAN_CONTAINED));
}

bool PLCharacterSet::containsAll(const PLCharacterSet& other) const {
  return uset_containsAll(fSet, other.fSet);
}

PLIndex PLCharacterSet::count() const { return uset_size(fSet); }

// Visits the ranges in ascending order, both ends included. Items below the range count are
// ranges, so no buffer for strings is needed.
void PLCharacterSet::forEachRange(const std::function<void(char32_t first, char32_t last)>& visit) const {
  for (int32_t i = 0, n = uset_getRangeCount(fSet); i < n; ++i) {
    UChar32 first, last;
    UErrorCode status = U_ZERO_ERROR;
    uset_getItem(fSet, i, &first, &last, nullptr, 0, &status);
    visit(char32_t(first), char32_t(last));
  }
}

// The cast is unchecked: the other object must be a character set too, mutable or not.
bool PLCharacterSet::equal(const PLObject& other) const {
  return uset_equals(fSet, static_cast<const PLCharacterSet&>(other).fSet);
}

// ICU keeps ranges sorted and merged, so equal sets hash alike however they were built.
uint64_t PLCharacterSet::hash() const {
  uint64_t hash = 0;
  forEachRange([&](char32_t first, char32_t last) {
    // Code points need 21 bits, so both ends fit side by side: A to Z gives 0x410000005A.
    hash = (hash ^ (uint64_t(first) << 32 | last)) * 0x9e3779b97f4a7c15;
    // Brings the high bits down, since PLObjectTable picks its slots by the low ones.
    hash ^= hash >> 32;
  });
  return hash;
}

PLMutableCharacterSet::PLMutableCharacterSet() : PLCharacterSet(Made(uset_openEmpty())) {}

// A plain clone of a frozen set would be frozen as well and ignore the edits.
PLMutableCharacterSet::PLMutableCharacterSet(const PLCharacterSet* source)
    : PLCharacterSet(Made(source ? uset_cloneAsThawed(source->icuSet()) : uset_openEmpty())) {}

void PLMutableCharacterSet::addRange(char32_t first, char32_t last) { AddRange(fSet, first, last); }

void PLMutableCharacterSet::removeRange(char32_t first, char32_t last) {
  if (first <= std::min(last, kLastCodePoint)) {
    uset_removeRange(fSet, UChar32(first), UChar32(std::min(last, kLastCodePoint)));
  }
}

void PLMutableCharacterSet::add(const PLCharacterSet& other) { uset_addAll(fSet, other.icuSet()); }
void PLMutableCharacterSet::intersect(const PLCharacterSet& other) { uset_retainAll(fSet, other.icuSet()); }
void PLMutableCharacterSet::remove(const PLCharacterSet& other) { uset_removeAll(fSet, other.icuSet()); }
// The complement is taken within all code points, so inverting twice restores the set.
void PLMutableCharacterSet::invert() { uset_complement(fSet); }

// A mutable set is cloned before Adopt freezes it, which leaves the caller's own set open to
// change.
TPLRef<PLCharacterSet> PLCharacterSetImmutableCopy(const PLCharacterSet* set) {
  return set && set->isMutable() ? PLCharacterSet::Adopt(uset_cloneAsThawed(set->icuSet())) : PLShare(set);
}

// Each set is built when first asked for, by a static whose initialization is thread-safe. The
// detached reference is never released, so the pointers stay valid.
const PLCharacterSet* PLCharacterSetGetPredefined(PLPredefinedSet set) {
  const auto made = [](std::u16string_view pattern) { return PLCharacterSet::MakePattern(pattern).detach(); };
  switch (set) {
    case PLPredefinedSet::NonBase: {
      static const PLCharacterSet* const marks = made(u"[:M:]");
      return marks;
    }
    case PLPredefinedSet::ControlAndFormat: {
      static const PLCharacterSet* const controls = made(u"[[:Cc:][:Cf:]]");
      return controls;
    }
    case PLPredefinedSet::DecimalDigit: {
      static const PLCharacterSet* const digits = made(u"[:Nd:]");
      return digits;
    }
    case PLPredefinedSet::Punctuation: {
      static const PLCharacterSet* const punctuation = made(u"[:P:]");
      return punctuation;
    }
    case PLPredefinedSet::Newline: {
      static const PLCharacterSet* const newlines = made(u"[\\u000A-\\u000D\\u0085\\u2028\\u2029]");
      return newlines;
    }
    case PLPredefinedSet::Whitespace: {
      // Space separators and the tab; line breaks belong to Newline instead.
      static const PLCharacterSet* const spaces = made(u"[[:Zs:]\\u0009]");
      return spaces;
    }
  }
  return nullptr;
}
