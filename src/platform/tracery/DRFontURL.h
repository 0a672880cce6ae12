// What a font URL says beside the file: "postscript-name=Text-Bold;var:Weight=650".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/plinth/PLString.h"

constexpr std::string_view kDRFontURLName = "postscript-name";
constexpr std::string_view kDRFontURLAxis = "var:";  // before the name of the axis
constexpr std::string_view kDRFontURLFace = "face";  // its index in a collection
// The net location of a font in memory begins so.
constexpr std::string_view kDRFontURLInMemory = "iNmEmOrYdRfOnT_";

struct DRFontURLItem {
  std::string key;
  std::string value;  // with "/" in place of ";", which divides the items
};
std::vector<DRFontURLItem> DRFontURLGetItems(const PLString* fragment);  // which is still escaped
