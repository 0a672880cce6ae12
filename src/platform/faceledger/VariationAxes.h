// The axes of a variable font as dictionaries with the keys of FontProperties.h.
#pragma once

#include "platform/facereader/FRFont.h"
#include "platform/plinth/PLArray.h"

TPLRef<PLArray> DescribeVariationAxes(const FRFont* font);  // null for static fonts
