#include "faces/FontStyleInfo.h"

#include <algorithm>
#include <iterator>

void FontStyleInfo::addOS2(const OS2& table) {
  const auto weight = table.cssWeight();
  if (!weight) return;
  StyleValues found{.weight = WeightOfClass(*weight), .width = {}, .slant = {}};
  const auto widthClass = WidthClassOf(table);
  if (widthClass < std::size(kWidthScale)) found.width = kWidthScale[*widthClass];
  values.fillFrom(found);
  if (const uint16_t familyClass = table.familyClass) designClass = familyClass >> 8;
}

void FontStyleInfo::addOutlines(const DRFont* font) {
  if (!values.slant) values.slant = font ? DRFontGetItalicAngle(font) / -180 : 0;
  isMonospaced = font && DRFontIsFixedPitch(font);
}

TPLRef<PLDictionary> FontStyleInfo::createTraits() const {
  uint32_t symbolic = values.symbolicTraits() | designClass << kQLTraitClassShift;
  const bool leans = symbolic & kQLTraitItalic;
  if (isMonospaced) symbolic |= kQLTraitMonospaced;
  if (isColored) symbolic |= kQLTraitColorGlyphs;
  return PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(symbolic).get()},
                             {kQLFontWeightTrait, PLNumber::Make(values.weight.value_or(0)).get()},
                             {kQLFontWidthTrait, PLNumber::Make(values.width.value_or(0)).get()},
                             {kQLFontSlantTrait, PLNumber::Make(leans ? *values.slant : 0.0).get()}});
}

std::optional<uint16_t> WidthClassOf(const OS2& table) {
  return table.isWhole() ? std::optional<uint16_t>(table.widthClass) : std::nullopt;
}
