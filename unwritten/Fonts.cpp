// Functions that are declared but not written yet: each answers "none". They are weak, so the real ones take
// their place as they come. When all have come, this file goes.
#include "fontdiscovery/TDescriptorSource.h"

#define UNWRITTEN [[gnu::weak]]

UNWRITTEN TPLRef<PLCharacterSet> TDescriptorSource::CopyPredefinedCharacterSet(const PLString*, bool) {
  return nullptr;
}
