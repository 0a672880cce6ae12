#include "fonts/face/FontStyleInfo.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr size_t kShortestOS2 = 78;

}  // namespace

void FontStyleInfo::addOS2(const OS2& table) {
  const auto weightClass = WeightClassOf(table);
  if (!weightClass) return;
  StyleValues found{.weight = WeightOfClass(*weightClass), .width = {}, .slant = {}};
  const auto widthClass = WidthClassOf(table);
  if (widthClass < std::size(kWidthScale)) found.width = kWidthScale[*widthClass];
  values.fillFrom(found);
  if (const uint16_t familyClass = table.u16(30)) designClass = familyClass >> 8;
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

std::optional<uint16_t> WeightClassOf(const OS2& table) {
  if (table.size() < kShortestOS2) return std::nullopt;
  unsigned weightClass = table.u16(4);
  if (weightClass <= 10) weightClass *= 100;
  // Some bold fonts keep the class of their regular one: only 'fsSelection' tells.
  constexpr uint16_t kBoldSelection = 0x20;
  if (weightClass < 600 && table.u16(62) & kBoldSelection) weightClass = 700;
  return uint16_t(std::clamp(weightClass, 1u, 1000u));
}

std::optional<uint16_t> WidthClassOf(const OS2& table) {
  if (table.size() < kShortestOS2) return std::nullopt;
  return table.u16(6);
}
