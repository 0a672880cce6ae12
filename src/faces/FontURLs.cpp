/*
 * Maps between fonts and font URLs, whose fragment holds the face's name and axis values as key
 * and value items. One direction asks the graphics layer for a file URL and then for an in-memory
 * one. The other reads the fragment into a PostScript name or an info dictionary, or opens the
 * font itself.
 */
#include "faces/FontURLs.h"

#include "core/Strings.h"
#include "platform/plinth/PLText.h"
#include "platform/substitutes/SubstitutionTable.h"
#include "platform/tracery/DRFontURL.h"

TPLRef<PLURL> CreateFontURLFromFont(const DRFont* font, bool* isInMemory) {
  *isInMemory = false;
  if (TPLRef<PLURL> url = DRFontCopyURL(font)) return url;
  TPLRef<PLURL> url = DRFontCopyInMemoryURL(font);
  *isInMemory = url != nullptr;
  return url;
}

namespace {

constexpr PLIndex kLongestInMemoryURL = 383;

// Slashes become semicolons, so "A/B" is returned as "A;B". Both readers of the fragment use this,
// which keeps their names comparable.
TPLRef<PLString> CopyItemValue(const std::string& value) {
  return PLStringReplaceAll(PLString::MakeUTF8(value), u"/", u";");
}

}  // namespace

bool IsInMemoryFontURL(const PLURL* url) {
  return url && url->string()->length() <= kLongestInMemoryURL &&
         url->string()->view().starts_with(u"file://iNmEmOrYdRfOnT_");
}

TPLRef<PLString> CopyPostScriptNameFromFontURL(const PLURL* url) {
  if (!url) return nullptr;
  for (const auto& [key, value] : DRFontURLGetItems(url->fragment())) {
    if (key.starts_with(kDRFontURLName)) return CopyItemValue(value);
  }
  return nullptr;
}

TPLRef<PLDictionary> CreateFontInfoDictionaryFromFontURL(const PLURL* url) {
  const std::string path = url ? url->path() : std::string();
  if (path.empty()) return nullptr;
  auto info = PLMake<PLMutableDictionary>();
  info->set(PLSTR("path"), PLString::MakeUTF8(path).get());
  auto variation = PLMake<PLMutableDictionary>();
  for (const auto& [key, value] : DRFontURLGetItems(url->fragment())) {
    if (!key.starts_with(kDRFontURLAxis)) {
      info->set(PLString::MakeUTF8(key).get(), CopyItemValue(value).get());
    } else if (const auto number = CreateNumberFromString(PLString::MakeUTF8(value))) {
      // The dictionary is keyed by the axis name without the item's prefix. A value that is no
      // number is dropped, and the other axes still count.
      variation->set(PLString::MakeUTF8(key.substr(kDRFontURLAxis.size())).get(), number.get());
    }
  }
  if (variation->count()) info->set(PLSTR("variation"), variation.get());
  return info;
}

TPLRef<DRFont> CreateFontWithFontURL(const PLURL* url, const PLString* path, const PLString* postScriptName) {
  // The shortcut needs a real file and a name that the substitution table doesn't redirect.
  // Otherwise the URL decides, and its first font is taken.
  if (path && postScriptName && !IsInMemoryFontURL(url) && !FindSubstituteFont(postScriptName->utf8())) {
    return DRFontCreateWithPathAndName(path->utf8(), postScriptName);
  }
  const auto fonts = DRFontCreateFontsWithURL(url);
  return fonts.empty() ? nullptr : fonts.front();
}
