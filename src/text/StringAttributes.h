// Attributes of strings as applications know them that use a framework above this library. Where the same is
// said by an attribute of QLStringAttributes.h, that one wins.
#pragma once

#include <quillet/QLStringAttributes.h>

#include <cmath>

#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLString.h"

// That of an attribute. Values of another kind and numbers that are not finite count as none.
inline std::optional<double> NumberOf(PLTypeRef value) {
  const auto number = PLDoubleOfText(value);
  return number && std::isfinite(*number) ? number : std::nullopt;
}

extern const PLStringRef kKXColorAttributeName;
extern const PLStringRef kKXBackgroundColorAttributeName;
extern const PLStringRef kKXStrokeColorAttributeName;
extern const PLStringRef kKXUnderlineColorAttributeName;
extern const PLStringRef kKXStrikethroughColorAttributeName;
extern const PLStringRef kKXBaselineOffsetAttributeName;
extern const PLStringRef
    kKXOriginalFontAttributeName;  // the font that the text was given before it was edited
