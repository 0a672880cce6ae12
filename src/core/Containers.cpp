#include "core/Containers.h"

void TPLMutableSet::AddValues(const PLArray* values) {
  if (!values) return;
  for (PLTypeRef value : *values) get()->add(value);
}

void TPLUniqueRemappingArray::AppendUnique(PLTypeRef value) {
  const TPLRef<const PLObject> remapped = fRemap(value);
  if (remapped && !fArray->contains(remapped)) fArray->append(remapped);
}
