#include "platform/tracery/DRFont.h"

#include <ft2build.h>
#include <tracery/DRFont.h>

#include "platform/tracery/EmbeddedFont.h"
#include FT_TYPE1_TABLES_H

#include <atomic>

#include "platform/facereader/FRNameTable.h"
#include "platform/facereader/FreeTypeFace.h"

namespace {

uint64_t NextToken() {
  static std::atomic<uint64_t> last{0};
  return ++last;
}

}  // namespace

DRFont::DRFont(TPLRef<const FRFont> font, const ReportedMetrics* metrics)
    : parserFont(std::move(font)),
      postScriptName(FRFontCopyPostScriptName(parserFont)),
      url(DRFontMakeURLOfParserFont(parserFont)),
      token(NextToken()),
      reportedMetrics(metrics) {}

DRFont::DRFont(TPLRef<const FRFont> font, const PLString* alias, TPLRef<PLURL> aliasURL,
               const ReportedMetrics* metrics)
    : parserFont(std::move(font)),
      postScriptName(PLShare(alias)),
      url(std::move(aliasURL)),
      token(NextToken()),
      reportedMetrics(metrics) {}

std::vector<TPLRef<DRFont>> DRFontCreateFontsFromData(const PLData* data) {
  std::vector<TPLRef<DRFont>> fonts;
  for (const auto& font : FRFontCreateFontsWithData(data)) fonts.push_back(PLMake<DRFont>(font));
  return fonts;
}

TPLRef<DRFont> DRFontCreateWithParserFont(const FRFont* font) {
  return font ? PLMake<DRFont>(PLShare(font)) : nullptr;
}

const FRFont* DRFontGetParserFont(const DRFont* font) { return font ? font->parserFont.get() : nullptr; }
TPLRef<PLURL> DRFontCopyURL(const DRFont* font) { return font ? font->url : nullptr; }
TPLRef<PLString> DRFontCopyPostScriptName(const DRFont* font) {
  return font ? font->postScriptName : nullptr;
}

TPLRef<PLString> DRFontCopyFullName(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!parserFont) return nullptr;
  TPLRef<PLString> name = FRNameTable(parserFont).name(kFRFullName);
  if (!name && parserFont->face.directory.empty()) {
    const auto face = parserFont->freeType->lock();
    PS_FontInfoRec info;
    if (face && FT_Get_PS_Font_Info(face, &info) == 0 && info.full_name)
      name = PLString::MakeUTF8(info.full_name);
  }
  return name ? name : FRFontCopyFamilyName(parserFont);
}

TPLRef<PLString> DRFontCopyFamilyName(const DRFont* font) {
  return FRFontCopyFamilyName(DRFontGetParserFont(font));
}

std::vector<uint32_t> DRFontCopyTableTags(const DRFont* font) {
  std::vector<uint32_t> tags;
  if (const FRFont* parserFont = DRFontGetParserFont(font)) {
    for (const TableRecord& record : parserFont->face.directory) tags.push_back(record.tag);
  }
  return tags;
}

TPLRef<PLData> DRFontCopyTableForTag(const DRFont* font, uint32_t tag) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  const TableView table = parserFont ? parserFont->table(tag) : TableView();
  return table ? PLMake<PLData>(table.bytes(), parserFont->file) : nullptr;
}

PLIndex DRFontGetNumberOfGlyphs(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  return parserFont ? PLIndex(parserFont->face.glyphCount) : 0;
}

DRFontRef DRFontCreateWithData(PLDataRef data) {
  auto fonts = DRFontCreateFontsFromData(PLCast<PLData>(data));
  return fonts.empty() ? nullptr : fonts.front().detach();
}
