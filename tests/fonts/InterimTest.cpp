// The search for descriptors and the characters of faces as far as tests here need them. Being weak, they
// give way to the real ones; then this file goes.
#include "fontdiscovery/FontAttributes.h"
#include "fontdiscovery/MatchingRequest.h"
#include "platform/faceledger/FaceLedger.h"

[[gnu::weak]] TPLRef<PLArray> TDescriptorSource::CopyDescriptorsForRequest(const PLDictionary* request,
                                                                           const PLSet* mandatory,
                                                                           PLComparison,
                                                                           uint32_t options) const {
  const auto reduced = CopyMandatoryMatchableRequest(request, mandatory);
  uint32_t registryOptions;
  const auto properties = CopyXTypeRequestProperties(reduced, options, registryOptions);
  const auto urls = XTCopyFontsWithProperties(properties, kXTScopeAll, registryOptions);
  auto found = PLMake<PLMutableArray>();
  for (PLIndex i = 0; urls && i < urls->count(); ++i) {
    found->append(CopyDescriptorForFontURL(urls->at<PLURL>(i)).get());
  }
  return found;
}

[[gnu::weak]] TPLRef<PLArray> TDescriptorSource::CopyMatchingDescriptorsForFamily(
    const PLString* family, uint32_t options, PLComparison compare) const {
  const auto request = PLDictionary::Make({{kQLFontFamilyNameAttribute, family}});
  const auto members = CopyDescriptorsForRequest(request, nullptr, compare, options);
  return members->count() ? members : nullptr;
}

[[gnu::weak]] TPLRef<PLCharacterSet> TBaseFont::CopyCharacterSet() const {
  return DRFontCopyCharacterSet(GetInitializedGraphicsFont());
}
