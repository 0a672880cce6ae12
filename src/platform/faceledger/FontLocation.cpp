#include "platform/faceledger/FontLocation.h"

#include <algorithm>

#include "platform/plinth/PLText.h"

namespace {

constexpr std::u16string_view kInMemory = u"iNmEmOrYdRfOnT_";
constexpr std::u16string_view kNameItem = u"postscript-name=";

std::string NameIn(const PLString* fragment) {
  const auto items = PLStringRemovePercentEscapes(fragment);
  if (!items) return {};
  for (std::u16string_view rest = items->view(); !rest.empty();) {
    const std::u16string_view item = rest.substr(0, rest.find(u';'));
    rest.remove_prefix(std::min(rest.size(), item.size() + 1));
    if (!item.starts_with(kNameItem)) continue;
    std::string name = PLString::Make(item.substr(kNameItem.size()))->utf8();
    std::replace(name.begin(), name.end(), '/', ';');  // ";" separates the items
    return name;
  }
  return {};
}

}  // namespace

FontLocation FontLocationOf(const PLURL* url) {
  FontLocation location;
  if (!url) return location;
  if (const auto fragment = url->fragment()) location.postScriptName = NameIn(fragment);
  const auto host = url->netLocation();
  location.isInMemory = host && host->view().starts_with(kInMemory);
  if (location.isInMemory) {
    location.file = host->utf8();
  } else if (url->isFile()) {
    location.file = url->path();
  }
  return location;
}
