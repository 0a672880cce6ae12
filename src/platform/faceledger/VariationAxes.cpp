/*
 * Describes each axis in the font's order by identifier, range and default, filling mutable
 * collections and returning an immutable copy of the array. Name and hidden flag are optional, and
 * a font without axes gives null.
 */
#include "platform/faceledger/VariationAxes.h"

#include "platform/faceledger/FontProperties.h"
#include "platform/facereader/FRNameTable.h"
#include "platform/plinth/PLNumber.h"

TPLRef<PLArray> DescribeVariationAxes(const FRFont* font) {
  if (!font || font->axes.empty()) return nullptr;
  const auto names = FRNameTable::OfFace(font);
  auto axes = PLMake<PLMutableArray>();
  for (const FRAxis& axis : font->axes) {
    auto description = PLMake<PLMutableDictionary>();
    description->set(kXTVariationAxisIdentifierKey, PLNumber::Make(axis.tag));
    description->set(kXTVariationAxisMinimumValueKey, PLNumber::Make(axis.minimum));
    description->set(kXTVariationAxisMaximumValueKey, PLNumber::Make(axis.maximum));
    description->set(kXTVariationAxisDefaultValueKey, PLNumber::Make(axis.standard));
    // An axis whose name is not found gets no name key, so readers must expect it to be absent.
    if (const auto name = names.name(axis.nameID)) description->set(kXTVariationAxisNameKey, name);
    if (axis.hidden) description->set(kXTVariationAxisHiddenKey, kPLBooleanTrue);
    axes->append(description);
  }
  return PLArrayImmutableCopy(axes);
}
