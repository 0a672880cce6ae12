#include "fontdiscovery/FontURLs.h"

#include <algorithm>
#include <functional>

#include "core/Strings.h"
#include "platform/plinth/PLText.h"

TPLRef<PLURL> CreateFontURLFromFont(const DRFont* font, bool* isInMemory) {
  *isInMemory = false;
  if (TPLRef<PLURL> url = DRFontCopyURL(font)) return url;
  TPLRef<PLURL> url = DRFontCopyInMemoryURL(font);
  *isInMemory = url != nullptr;
  return url;
}

namespace {

constexpr PLIndex kLongestInMemoryURL = 383;

}  // namespace

bool IsInMemoryFontURL(const PLURL* url) {
  return url && url->string()->length() <= kLongestInMemoryURL &&
         url->string()->view().starts_with(u"file://iNmEmOrYdRfOnT_");
}

TPLRef<PLString> CopyPathFromInMemoryFontURL(const PLURL* url) {
  return url && url->string()->length() <= kLongestInMemoryURL ? url->netLocation() : nullptr;
}

namespace {

// Calls the function with each "key=value" of the fragment until it answers true.
void FindFragmentItem(const PLURL* url,
                      const std::function<bool(std::u16string_view key, std::u16string_view value)>& isLast) {
  const auto escaped = url ? url->fragment() : nullptr;
  const auto fragment = escaped ? PLStringRemovePercentEscapes(escaped) : nullptr;
  if (!fragment) return;
  for (std::u16string_view rest = fragment->view(); !rest.empty();) {
    const std::u16string_view item = rest.substr(0, rest.find(u';'));
    rest.remove_prefix(std::min(item.size() + 1, rest.size()));
    const size_t equals = item.find(u'=');
    if (equals != item.npos && isLast(item.substr(0, equals), item.substr(equals + 1))) return;
  }
}

// Items are divided by ";", so a value has "/" in its place.
TPLRef<PLString> CopyItemValue(std::u16string_view value) {
  return PLStringReplaceAll(PLString::Make(value), u"/", u";");
}

}  // namespace

TPLRef<PLString> CopyPostScriptNameFromFontURL(const PLURL* url) {
  TPLRef<PLString> name;
  FindFragmentItem(url, [&](std::u16string_view key, std::u16string_view value) {
    if (!key.starts_with(u"postscript-name")) return false;
    name = CopyItemValue(value);
    return true;
  });
  return name;
}

TPLRef<PLDictionary> CreateFontInfoDictionaryFromFontURL(const PLURL* url) {
  const std::string path = url ? url->path() : std::string();
  if (path.empty()) return nullptr;
  auto info = PLMake<PLMutableDictionary>();
  info->set(PLSTR("path"), PLString::MakeUTF8(path).get());
  auto variation = PLMake<PLMutableDictionary>();
  FindFragmentItem(url, [&](std::u16string_view key, std::u16string_view value) {
    constexpr std::u16string_view kAxis = u"var:";
    if (!key.starts_with(kAxis)) {
      info->set(PLString::Make(key).get(), CopyItemValue(value).get());
    } else if (const auto number = CreateNumberFromString(PLString::Make(value))) {
      variation->set(PLString::Make(key.substr(kAxis.size())).get(), number.get());
    }
    return false;
  });
  if (variation->count()) info->set(PLSTR("variation"), variation.get());
  return info;
}

TPLRef<DRFont> CreateFontWithFontURL(const PLURL* url, const PLString* path, const PLString* postScriptName) {
  if (path && postScriptName && !IsInMemoryFontURL(url)) {
    return DRFontCreateWithPathAndName(path->utf8(), postScriptName);
  }
  const auto fonts = DRFontCreateFontsWithURL(url);
  return fonts.empty() ? nullptr : fonts.front();
}
