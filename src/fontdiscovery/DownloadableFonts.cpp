#include "fontdiscovery/TDescriptorSource.h"

// Not built yet: the catalogue of fonts that can be fetched.
TPLRef<PLArray> TDescriptorSource::CopyDownloadableDescriptorsForRequest(const PLDictionary*, uint32_t) {
  return nullptr;
}
