// Attributes of strings as applications know them that use a framework above this library. Where the same is
// said by an attribute of QLStringAttributes.h, that one wins.
#pragma once

#include <quillet/QLStringAttributes.h>

#include "platform/plinth/PLString.h"

extern const PLStringRef kKXColorAttributeName;
extern const PLStringRef kKXBackgroundColorAttributeName;
extern const PLStringRef kKXStrokeColorAttributeName;
extern const PLStringRef kKXUnderlineColorAttributeName;
extern const PLStringRef kKXStrikethroughColorAttributeName;
extern const PLStringRef kKXBaselineOffsetAttributeName;
extern const PLStringRef
    kKXOriginalFontAttributeName;  // the font that the text was given before it was edited
