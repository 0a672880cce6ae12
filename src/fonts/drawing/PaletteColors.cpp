// The colours for a font's colour glyphs: the 'CPAL' palette that the font was asked for.
#include <quillet/QLFontDrawing.h>

#include "faces/FontAttributes.h"
#include "faces/tables/CPAL.h"
#include "fonts/TFont.h"

namespace {

size_t PaletteIndexFor(const ColorPaletteTable& table, const PLObject* asked) {
  using Table = ColorPaletteTable;
  const int64_t index = PLIntegerOf(asked).value_or(0);
  if (index == kQLFontPaletteForLightBackground)
    return table.IndexOfFirstPaletteWithFlags(Table::kForLightBackground, Table::kForLightBackground);
  if (index == kQLFontPaletteForDarkBackground)
    return table.IndexOfFirstPaletteWithFlags(Table::kForDarkBackground, Table::kForDarkBackground);
  return index < 0 ? 0 : size_t(index);
}

TPLRef<PLArray> MakePaletteColors(const TFont& font) {
  auto colors = PLMake<PLMutableArray>();
  const ColorPaletteTable table(font.GetBaseFont()->CopyTable(Tag("CPAL")));
  if (!table.PaletteCount()) return colors;
  const auto index = font.CopyAttribute(kIDPalette, kQLFontPaletteAttribute);
  const auto changed = font.CopyAttribute(kIDPaletteColors, kQLFontPaletteColorsAttribute);
  const auto* const changes = PLCast<PLDictionary>(changed);
  const ColorPaletteTable::Palette palette(table, PaletteIndexFor(table, index));
  for (size_t entry = 0; entry < palette.EntryCount(); ++entry) {
    const auto* const change = changes ? changes->value<DRColor>(PLNumber::Make(int64_t(entry))) : nullptr;
    colors->append(change ? PLShare(change) : palette.ColorForPaletteEntry(entry));
  }
  return colors;
}

}  // namespace

const PLArray* TFont::GetPaletteColors() const {
  return fPaletteColors.get([this] { return MakePaletteColors(*this); });
}

PLArrayRef _QLFontGetPaletteColors(PLTypeRef font) {
  static const PLArray* const none = PLArray::Make({}).detach();
  const TFont* const own = FontWithFace(_QLFontEnsureFontRef(font));
  return own ? own->GetPaletteColors() : none;
}
