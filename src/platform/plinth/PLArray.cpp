/*
 * Builds, compares, describes, sorts and copies lists of objects. Reading goes through the virtual
 * count and at, so these methods also work for a list that makes its elements on demand. Changes
 * and the sort work directly on the stored references.
 */
#include "platform/plinth/PLArray.h"

#include <algorithm>

#include "platform/plinth/PLFormat.h"

TPLRef<PLArray> PLArray::Make(std::span<const PLTypeRef> values) {
  auto array = PLMake<PLArray>();
  array->fValues.reserve(values.size());
  for (PLTypeRef value : values) array->fValues.emplace_back(PLObjectOf(value));
  return array;
}

PLIndex PLArray::indexOf(PLTypeRef value) const {
  for (PLIndex i = 0, n = count(); i < n; ++i) {
    if (PLEqual(at(i), value)) return i;
  }
  return kPLNotFound;
}

// The cast is unchecked: the other object must already be known to be a PLArray.
bool PLArray::equal(const PLObject& other) const {
  const auto& array = static_cast<const PLArray&>(other);
  const PLIndex n = count();
  if (array.count() != n) return false;
  for (PLIndex i = 0; i < n; ++i) {
    if (!PLEqual(at(i), array.at(i))) return false;
  }
  return true;
}

// Depends on the order of the elements, as equality does, and starts from the count.
uint64_t PLArray::hash() const {
  uint64_t hash = uint64_t(count());
  for (PLTypeRef value : *this) hash = hash * 31 + PLHash(value);
  return hash;
}

TPLRef<PLString> PLArray::describe() const {
  PLMutableString text(u"(");
  for (PLTypeRef value : *this) {
    if (text.length() > 1) text.append(u", ");
    text.append(PLFormat("%@", value)->view());
  }
  text.append(u")");
  return PLString::Make(text.view());
}

PLMutableArray::PLMutableArray(const PLArray* source) { append(source); }

void PLMutableArray::append(const PLArray* values) {
  if (!values) return;
  // The count is taken once, so appending a list to itself doubles it and ends.
  const PLIndex n = values->count();
  // Reserves only for an empty list. An exact reservation at each append could force a
  // reallocation every time and undo the vector's own growth.
  if (fValues.empty()) fValues.reserve(size_t(n));
  for (PLIndex i = 0; i < n; ++i) append(values->at(i));
}

void PLMutableArray::sort(const std::function<int(PLTypeRef, PLTypeRef)>& compare) {
  // A merge sort from the bottom up never leaves its ranges, whatever the comparison answers.
  auto& from = fValues;
  std::vector<TPLRef<const PLObject>> into(from.size());
  // Sorted runs double in each pass: five elements take passes of width 1, 2 and 4.
  for (size_t width = 1; width < from.size(); width *= 2) {
    for (size_t start = 0; start < from.size(); start += 2 * width) {
      const size_t middle = std::min(start + width, from.size());
      const size_t end = std::min(start + 2 * width, from.size());
      size_t left = start, right = middle;
      for (size_t k = start; k < end; ++k) {
        // The right element goes first only when it is strictly less, so equal ones keep their
        // order. The bounds are tested before the comparison, so neither run is read past its end.
        const bool takeRight =
            left == middle || (right < end && compare(from[right].get(), from[left].get()) < 0);
        into[k] = std::move(from[takeRight ? right++ : left++]);
      }
    }
    // The pass moved every reference out of from, so the merged list must become the source again
    // before the next pass and at the end.
    from.swap(into);
  }
}

// Null and immutable arrays are shared; a mutable one is copied, element references only, not the
// elements.
TPLRef<PLArray> PLArrayImmutableCopy(const PLArray* array) {
  if (!array || !array->isMutable()) return PLShare(array);
  std::vector<PLTypeRef> values;
  for (PLTypeRef value : *array) values.push_back(value);
  return PLArray::Make(values);
}
