#include "fonts/face/FontStyleInfo.h"

#include <algorithm>
#include <iterator>

namespace {

template <class Value>
struct Word {
  std::u16string_view text;
  Value value;
};

constexpr Word<double> kWeights[] = {
    {u"uthin", -0.9}, {u"ulight", -0.8}, {u"thin", -0.6}, {u"light", -0.4}, {u"reg", 0},
    {u"med", 0.23},   {u"semi", 0.3},    {u"bold", 0.4},  {u"heavy", 0.56}, {u"black", 0.62},
};
constexpr Word<float> kWidths[] = {
    {u"UltraCompressed", -0.5f},
    {u"ExtraCompressed", -0.4f},
    {u"ucond", -0.4f},
    {u"Compressed", -0.3f},
    {u"econd", -0.3f},
    {u"Condensed", -0.2f},
    {u"cond", -0.2f},
    {u"SemiCondensed", -0.1f},
    {u"scond", -0.1f},
    {u"Normal", 0},
    {u"med", 0},
    {u"SemiExpanded", 0.1f},
    {u"sext", 0.1f},
    {u"Expanded", 0.2f},
    {u"ext", 0.2f},
    {u"ExtraExpanded", 0.3f},
    {u"eext", 0.3f},
    {u"UltraExpanded", 0.4f},
    {u"uext", 0.4f},
};
constexpr Word<uint32_t> kClasses[] = {
    {u"old-style-serifs", 1}, {u"transitional-serifs", 2}, {u"modern-serifs", 3}, {u"clarendon-serifs", 4},
    {u"slab-serifs", 5},      {u"freeform-serifs", 7},     {u"sans-serif", 8},    {u"ornamentals", 9},
    {u"scripts", 10},         {u"symbolic", 12},
};

template <class Value, size_t N>
std::optional<Value> ValueOfWord(const Word<Value> (&words)[N], const PLString* text) {
  const auto* word = std::find_if(std::begin(words), std::end(words),
                                  [&](const auto& entry) { return text && entry.text == text->view(); });
  return word != std::end(words) ? std::optional(word->value) : std::nullopt;
}

std::optional<bool> BooleanOf(PLTypeRef value) {
  const auto* boolean = PLCast<PLBoolean>(value);
  return boolean ? std::optional(boolean->value) : std::nullopt;
}

}  // namespace

bool FontStyleInfo::addMetadata(const PLDictionary& metadata) {
  isMonospaced = BooleanOf(metadata.value(PLSTR("MTD_Typeface_Metrics_IsMonoDesign")));
  if (!isMonospaced) isMonospaced = BooleanOf(metadata.value(PLSTR("MTD_Typeface_Metrics_IsFixedPitchFlag")));
  isItalic = BooleanOf(metadata.value(PLSTR("MTD_Typeface_Style_IsItalicDesign")));
  if (const auto angle = PLDoubleOfText(metadata.value(PLSTR("MTD_Typeface_Style_ItalicAngle")))) {
    values.slant = *angle / 180;
  }
  values.weight =
      ValueOfWord(kWeights, metadata.value<PLString>(PLSTR("MTD_Typeface_Weight_VisualDescriptor")));
  values.width = ValueOfWord(kWidths, metadata.value<PLString>(PLSTR("MTD_Typeface_Width_VisualDescriptor")));
  if (const auto* name = metadata.value<PLString>(PLSTR("MTD_Typeface_Style_Orvane_Class"))) {
    designClass = ValueOfWord(kClasses, name).value_or(0);
  }
  return values.weight || values.width || values.slant || designClass;
}

void FontStyleInfo::addOS2(const OS2& table) {
  const auto weightClass = WeightClassOf(table);
  if (!weightClass) return;
  StyleValues found{.weight = WeightOfClass(*weightClass), .width = {}, .slant = {}};
  const auto widthClass = WidthClassOf(table);
  if (widthClass < std::size(kWidthScale)) found.width = kWidthScale[*widthClass];
  values.fillFrom(found);
  if (const uint16_t familyClass = table.familyClass) designClass = familyClass >> 8;
}

void FontStyleInfo::addOutlines(const DRFont* font) {
  if (!values.slant) values.slant = font ? DRFontGetItalicAngle(font) / -180 : 0;
  if (!isMonospaced) isMonospaced = font && DRFontIsFixedPitch(font);
}

TPLRef<PLDictionary> FontStyleInfo::createTraits() const {
  uint32_t symbolic = values.symbolicTraits() | designClass.value_or(0) << kQLTraitClassShift;
  const bool leans = symbolic & kQLTraitItalic;
  if (isItalic) symbolic = *isItalic ? symbolic | kQLTraitItalic : symbolic & ~kQLTraitItalic;
  if (isMonospaced.value_or(false)) symbolic |= kQLTraitMonospaced;
  if (isColored) symbolic |= kQLTraitColorGlyphs;
  return PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(symbolic).get()},
                             {kQLFontWeightTrait, PLNumber::Make(values.weight.value_or(0)).get()},
                             {kQLFontWidthTrait, PLNumber::Make(values.width.value_or(0)).get()},
                             {kQLFontSlantTrait, PLNumber::Make(leans ? *values.slant : 0.0).get()}});
}

std::optional<uint16_t> WeightClassOf(const OS2& table) {
  if (!table.isWhole()) return std::nullopt;
  unsigned weightClass = table.weightClass;
  if (weightClass <= 10) weightClass *= 100;
  // Some bold fonts keep the class of their regular one: only 'fsSelection' tells.
  if (weightClass < 600 && table.selection & OS2::kBold) weightClass = 700;
  return uint16_t(std::clamp(weightClass, 1u, 1000u));
}

std::optional<uint16_t> WidthClassOf(const OS2& table) {
  return table.isWhole() ? std::optional<uint16_t>(table.widthClass) : std::nullopt;
}
