// The axes of a variable font, and its instances.
#include "platform/plinth/PLNumber.h"
#include "platform/tracery/DRFont.h"

std::vector<DRVariationAxis> DRFontGetVariationAxes(const DRFont* font) {
  std::vector<DRVariationAxis> axes;
  // Without a parser font the list stays empty, just as for a font without axes.
  if (const FRFont* parserFont = DRFontGetParserFont(font)) {
    for (const FRAxis& axis : parserFont->axes) axes.push_back({FRFontCopyAxisName(parserFont, axis), axis});
  }
  return axes;
}

TPLRef<PLDictionary> DRFontCopyVariations(const DRFont* font) {
  const auto axes = DRFontGetVariationAxes(font);
  if (axes.empty()) return nullptr;
  PLMutableDictionary variations;
  for (size_t i = 0; i < axes.size(); ++i) {
    // The list was built in the order of the parser font's axes, so the same index finds the
    // coordinate. A list that isn't empty also proves that there is a parser font.
    variations.set(axes[i].name, PLNumber::Make(font->parserFont->coordinates[i]));
  }
  return PLDictionaryImmutableCopy(&variations);
}

TPLRef<DRFont> DRFontCreateWithVariations(const DRFont* font, std::span<const FRAxisValue> values) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  // The reported metrics are carried over to the new instance.
  return parserFont ? PLMake<DRFont>(FRFontCreateWithVariation(parserFont, values), font->reportedMetrics)
                    : nullptr;
}

TPLRef<DRFont> DRFontCreateCopyWithVariations(const DRFont* font, const PLDictionary* variations) {
  std::vector<FRAxisValue> values;
  for (const DRVariationAxis& axis : DRFontGetVariationAxes(font)) {
    // An axis that is missing from the dictionary, or whose value is no number, is left out of the
    // request. A null dictionary leaves out all of them.
    const auto value = variations ? PLDoubleOf(variations->value(axis.name)) : std::nullopt;
    if (value) values.push_back({axis.axis.tag, *value});
  }
  return DRFontCreateWithVariations(font, values);
}
