// The fonts of text that names none.
#include <quillet/QLFontDescriptor.h>

#include "fontdiscovery/TDescriptorSource.h"
#include "platform/faceledger/FaceLedger.h"

TPLRef<PLString> TDescriptorSource::CopyDefaultFontName(XTDefaultFamily family) {
  const auto name = XTCopyDefaultFamilyName(family);
  const TDescriptorSource source;
  const auto faces = source.CopyMatchingDescriptorsForFamily(name, 0, nullptr);
  if (!faces || !faces->count()) return name;
  const auto regular = source.CreateVariantWithTraitsMatchingDescriptors(faces, PLDictionary::Make({}));
  const TBaseFont* font = regular ? regular->object.GetBaseFont() : nullptr;
  return font ? PLShare(font->GetPostScriptName()) : name;
}
