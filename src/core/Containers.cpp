#include "core/Containers.h"

namespace {

// Leaves in the set what the other one has, or what it has not.
void Keep(PLMutableSet& set, bool common, const PLSet& other) {
  std::vector<TPLRef<const PLObject>> kept;
  for (const auto& entry : set.entries()) {
    if (other.contains(entry.key) == common) kept.push_back(entry.key);
  }
  set.removeAll();
  for (const auto& value : kept) set.add(value);
}

}  // namespace

void TPLMutableSet::AddValues(const PLArray* values) {
  if (!values) return;
  for (PLTypeRef value : *values) get()->add(value);
}

void TPLMutableSet::Intersect(const PLSet* other) {
  if (other) Keep(*get(), true, *other);
}

void TPLMutableSet::MinusSet(const PLSet* other) {
  if (other) Keep(*get(), false, *other);
}

PLMutableArray& TPLLazyMutableArray::LazyCreate() {
  if (!fArray) fArray = PLMake<PLMutableArray>(fSource.get());
  return *fArray;
}

void TPLLazyMutableArray::Sort(PLComparatorFunction compare, void* context) {
  LazyCreate().sort([&](PLTypeRef a, PLTypeRef b) { return compare(a, b, context); });
}

void TPLUniqueRemappingArray::AppendUnique(PLTypeRef value) {
  const TPLRef<const PLObject> remapped = fRemap(value);
  if (remapped && !fArray->contains(remapped)) fArray->append(remapped);
}
