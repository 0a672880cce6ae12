#include "fontdiscovery/FontURLs.h"

#include "platform/plinth/PLText.h"

TPLRef<PLURL> CreateFontURLFromFont(const DRFont* font, bool* isInMemory) {
  *isInMemory = false;
  if (TPLRef<PLURL> url = DRFontCopyURL(font)) return url;
  TPLRef<PLURL> url = DRFontCopyInMemoryURL(font);
  *isInMemory = url != nullptr;
  return url;
}

bool IsInMemoryFontURL(const PLURL* url) {
  constexpr PLIndex kLongest = 383;
  return url && url->string()->length() <= kLongest &&
         url->string()->view().starts_with(u"file://iNmEmOrYdRfOnT_");
}

TPLRef<PLString> CopyPostScriptNameFromFontURL(const PLURL* url) {
  const auto escaped = url ? url->fragment() : nullptr;
  const auto fragment = escaped ? PLStringRemovePercentEscapes(escaped) : nullptr;
  if (!fragment) return nullptr;
  const auto items = PLStringSplit(fragment, u";");
  for (PLTypeRef item : *items) {
    const std::u16string_view text = PLCast<PLString>(item)->view();
    const size_t equals = text.find(u'=');
    if (equals == text.npos || !text.starts_with(u"postscript-name")) continue;
    // Items are divided by ";", so a name is written with "/" in its place.
    return PLStringReplaceAll(PLString::Make(text.substr(equals + 1)), u"/", u";");
  }
  return nullptr;
}

TPLRef<DRFont> CreateFontWithFontURL(const PLURL* url, const PLString* path, const PLString* postScriptName) {
  if (path && postScriptName && !IsInMemoryFontURL(url)) {
    return DRFontCreateWithPathAndName(path->utf8(), postScriptName);
  }
  const auto fonts = DRFontCreateFontsWithURL(url);
  return fonts.empty() ? nullptr : fonts.front();
}
