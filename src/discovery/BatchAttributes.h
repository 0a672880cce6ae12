// Attributes of many fonts from one question to the registry.
#pragma once

#include <quillet/QLFontDescriptor.h>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLDictionary.h"

// One value a font, or a dictionary of them when several are asked for. Options are those of
// QLFontDescriptorsOptions.
enum class AttributeCount { One, Several };
TPLRef<PLArray> QLFontDescriptorsCopyAttributesInternal(const PLArray* descriptors, const PLSet* attributes,
                                                        uint32_t options, AttributeCount count);
