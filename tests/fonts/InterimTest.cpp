// The search for descriptors as far as tests here need it. Being weak, it gives way to the real one; then
// this file goes.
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
