// The format of a font file: TrueType, OpenType, PostScript or bitmap.
#include <algorithm>
#include <fstream>

#include "faces/TBaseFont.h"

namespace {

// A font with layout tables or a signature counts as OpenType, whatever its outlines.
QLFontFormat FormatByTables(const std::vector<uint32_t>& tags, QLFontFormat otherwise) {
  const auto has = [&](uint32_t tag) { return std::find(tags.begin(), tags.end(), tag) != tags.end(); };
  if (has(Tag("DSIG")) || has(Tag("GPOS")) || has(Tag("GSUB"))) {
    return has(Tag("CFF ")) || has(Tag("CFF2")) ? kQLFontFormatOpenTypePostScript
                                                : kQLFontFormatOpenTypeTrueType;
  }
  const bool hasBitmaps = has(Tag("bdat")) && has(Tag("bloc"));
  if (has(Tag("glyf")))
    return has(Tag("loca")) ? kQLFontFormatTrueType
           : hasBitmaps     ? kQLFontFormatBitmap
                            : kQLFontFormatUnrecognized;
  if (has(Tag("CFF ")) || has(Tag("TYP1"))) return kQLFontFormatPostScript;
  return otherwise == kQLFontFormatTrueType ? hasBitmaps ? kQLFontFormatBitmap : kQLFontFormatPostScript
                                            : otherwise;
}

// For a font that the parser cannot place.
QLFontFormat FormatByFileStart(const PLURL* url) {
  char start[4] = {};
  if (url) std::ifstream(url->path()).read(start, sizeof start);
  const std::string_view signature(start, sizeof start);
  if (signature == std::string_view("\0\1\0\0", 4) || signature == "true") return kQLFontFormatTrueType;
  if (signature == "OTTO") return kQLFontFormatOpenTypePostScript;
  return signature == "%!PS" || signature.starts_with("\x80\x01") ? kQLFontFormatPostScript
                                                                  : kQLFontFormatUnrecognized;
}

// The parser's codes for what it has opened.
enum ParserFormat : int { kTrueTypeFile = 2, kBitmapFile = 5, kOpenTypeFile = 14, kPostScriptFile = 16 };

QLFontFormat FormatOf(const DRFont* font, const TBaseFont& face) {
  switch (FRFontGetFormat(DRFontGetParserFont(font))) {
    case kTrueTypeFile:
      return FormatByTables(DRFontCopyTableTags(font), kQLFontFormatTrueType);
    case kOpenTypeFile:
      return FormatByTables(DRFontCopyTableTags(font), kQLFontFormatOpenTypePostScript);
    case kBitmapFile:
      return kQLFontFormatBitmap;
    case kPostScriptFile:
      return kQLFontFormatPostScript;
    default:
      return FormatByFileStart(face.CopyFileURL());
  }
}

}  // namespace

QLFontFormat TBaseFont::GetFormat() const {
  int32_t format = fFormat.load(std::memory_order_relaxed);
  if (format < 0) {
    format = FormatOf(GetInitializedGraphicsFont(), *this);
    fFormat.store(format, std::memory_order_relaxed);
  }
  return QLFontFormat(format);
}
