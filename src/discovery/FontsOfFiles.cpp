// Fonts of a file or of data that only the caller sees, and which files hold fonts.
#include <quillet/QLFontManager.h>

#include <algorithm>
#include <array>
#include <fstream>

#include "discovery/TDescriptorSource.h"

namespace {

TPLRef<QLFontDescriptor> DescriptorInMemory(const DRFont* font) {
  return font ? TPLBase_NEW<QLFontDescriptor>(font, TDescriptor::in_memory_t()) : nullptr;
}

// Font still has to be confirmed by the first bytes of the file; for FontOfAnyContents the
// extension is enough.
enum class FileKind { None, Font, FontOfAnyContents };

FileKind KindOf(const PLURL& url) {
  std::string extension = url.extension();
  // Only ASCII letters change, whatever the locale: 'T' is 0x54, and setting 0x20 gives 0x74, 't'.
  for (char& c : extension) c = c >= 'A' && c <= 'Z' ? char(c | 0x20) : c;
  const auto isOneOf = [&](std::initializer_list<std::string_view> extensions) {
    return std::find(extensions.begin(), extensions.end(), extension) != extensions.end();
  };
  if (isOneOf({"pfa", "pfb", "t1"})) return FileKind::FontOfAnyContents;
  return isOneOf({"ttf", "otf", "ttc", "otc", "woff", "woff2"}) ? FileKind::Font : FileKind::None;
}

}  // namespace

bool QLFontManagerIsSupportedFont(PLURLRef url) {
  const FileKind kind = url ? KindOf(*url) : FileKind::None;
  if (kind == FileKind::None) return false;
  // Opened before the kind decides, so a file that cannot be opened is refused even when its
  // extension would be enough.
  std::ifstream file(url->path(), std::ios::binary);
  if (!file) return false;
  if (kind == FileKind::FontOfAnyContents) return true;
  char signature[4];
  if (!file.read(signature, sizeof signature)) return false;
  const std::string_view text(signature, sizeof signature);
  // Web font containers are refused by their signature, whatever the extension says; any other
  // four bytes pass.
  return text != "wOFF" && text != "wOF2";
}

PLArrayRef QLFontManagerCreateFontDescriptorsFromURL(PLURLRef url) {
  const auto fonts = url ? DRFontCreateFontsWithURL(url) : std::vector<TPLRef<DRFont>>();
  // No fonts give null, but when there are fonts and none yields a base font, the array is empty.
  if (fonts.empty()) return nullptr;
  auto descriptors = PLMake<PLMutableArray>();
  for (const auto& font : fonts) {
    if (const auto baseFont = TDescriptor::CreateBaseFont(font, true)) {
      descriptors->append(PLMake<QLFontDescriptor>(baseFont.get()).get());
    }
  }
  return descriptors.detach();
}

QLFontDescriptorRef QLFontManagerCreateFontDescriptorFromData(PLDataRef data) {
  return data ? DescriptorInMemory(DRFontCreateWithParserFont(FRFontCreateWithData(data))).detach() : nullptr;
}

QLFontDescriptorRef QLFontManagerCreateMemorySafeFontDescriptorFromData(PLDataRef data) {
  const auto fonts = data ? FRFontCreateMemorySafeFontsFromData(data) : std::vector<TPLRef<FRFont>>();
  // Only the first font of the data is described.
  return fonts.empty() ? nullptr : DescriptorInMemory(DRFontCreateWithParserFont(fonts[0])).detach();
}

// Gives an array even for null data, where the function for a URL gives null.
PLArrayRef QLFontManagerCreateFontDescriptorsFromData(PLDataRef data) {
  auto descriptors = PLMake<PLMutableArray>();
  for (const auto& font : data ? DRFontCreateFontsFromData(data) : std::vector<TPLRef<DRFont>>()) {
    descriptors->append(DescriptorInMemory(font).get());
  }
  return descriptors.detach();
}
