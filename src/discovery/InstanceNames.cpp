// Instances of variable fonts by the name that tells the face and its coordinates:
// "Text-Regular_wght028A0000_wdth".
#include <quillet/QLFont.h>

#include <charconv>
#include <cmath>

#include "core/TInlineVector.h"
#include "discovery/TDescriptorSource.h"
#include "platform/facereader/Fixed.h"

namespace {

using Text = std::string_view;

// --- "TextMM_400_600": a number for each axis, in a scale that a table of the font gives.

std::optional<TInlineVector<float, 4>> ReadNumbers(Text text) {
  // Takes each run of digits and points as a number and skips what is between: "_400_600" gives
  // 400 and 600. Text over 31 characters or a fifth number refuses the whole; text without digits
  // gives an empty list.
  constexpr Text kNumber = "0123456789.";
  constexpr size_t kLongest = 31, kMost = 4;
  if (text.size() > kLongest) return std::nullopt;
  TInlineVector<float, 4> numbers;
  for (size_t at = 0; (at = text.find_first_of(kNumber, at)) != text.npos;) {
    const size_t end = std::min(text.find_first_not_of(kNumber, at), text.size());
    float number;
    const auto result = std::from_chars(&text[at], text.data() + end, number, std::chars_format::fixed);
    if (result.ec != std::errc() || numbers.size() == kMost) return std::nullopt;
    numbers.push_back(number);
    at = end;
  }
  return numbers;
}

// Matches numbers to axes by position, so their counts have to agree. A number of 400 with a scale
// of 1000 becomes 0.4.
TPLRef<PLDictionary> ReadMultipleMasterPlace(Text text, const TBaseFont& font, const PLArray& axes) {
  struct Axis {
    std::byte unused[6];
    BEI16 scale;
  };
  constexpr size_t kHeader = 8;
  const auto numbers = ReadNumbers(text);
  if (!numbers || PLIndex(numbers->size()) != axes.count()) return nullptr;
  const auto table = font.CopyTable(Tag("MMVR"));
  const auto scales = TableView(table.get()).array<Axis>(kHeader, numbers->size());
  auto variation = PLMake<PLMutableDictionary>();
  for (size_t i = 0; i < numbers->size(); ++i) {
    // The scale is a divisor below, so a single zero refuses the whole name.
    if (!scales[i].scale) return nullptr;
    const auto* axis = axes.at<PLDictionary>(PLIndex(i));
    variation->set(axis->value(kQLFontVariationAxisIdentifierKey),
                   PLNumber::Make(double((*numbers)[i] / float(scales[i].scale))));
  }
  return variation;
}

// --- "Text_wght028A0000": the tag of an axis and a value in 16.16. Without a value the axis stands at its
// standard.

int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  const char lower = char(c | 0x20);
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

// A character of the tag may be written as "%" and two digits.
std::optional<uint32_t> TakeTag(Text& text) {
  uint32_t tag = 0;
  for (int i = 0; i < 4; ++i) {
    if (text.empty()) return std::nullopt;
    // Without the cast a byte above 0x7F could be negative, and its sign bits would spill over the
    // characters already in the tag.
    int c = uint8_t(text[0]);
    size_t length = 1;
    if (c == '%') {
      length = 3;
      if (text.size() < length || HexDigit(text[1]) < 0 || HexDigit(text[2]) < 0) return std::nullopt;
      // "%77ght" reads as "wght": 7 << 4 | 7 is 0x77, 'w'.
      c = HexDigit(text[1]) << 4 | HexDigit(text[2]);
    }
    tag = tag << 8 | uint32_t(c);
    text.remove_prefix(length);
  }
  return tag;
}

// Reads up to eight digits: "028A0000" is 650 in 16.16, and "FFFF0000" becomes -1 through the
// cast. A ninth digit fails, as it would push the first out of the 32 bits.
std::optional<int32_t> TakeFixed(Text& text) {
  uint32_t fixed = 0;
  size_t digits = 0;
  while (digits < text.size() && HexDigit(text[digits]) >= 0) {
    if (digits == 8) return std::nullopt;
    fixed = fixed << 4 | uint32_t(HexDigit(text[digits++]));
  }
  text.remove_prefix(digits);
  return int32_t(fixed);
}

// Each round takes one axis, and a tag that the font does not have refuses the whole name.
// "_wght028A0000_wdth" sets wght to 650 and wdth to its default; an axis given twice keeps the
// last value.
TPLRef<PLDictionary> ReadPlace(Text text, const PLArray& axes) {
  constexpr double kDecimals = 10000;  // four, as in variations: 16.16 has about as many
  auto variation = PLMake<PLMutableDictionary>();
  while (!text.empty()) {
    if (text[0] != '_') return nullptr;
    text.remove_prefix(1);
    const auto tag = TakeTag(text);
    if (!tag) return nullptr;
    const auto identifier = PLNumber::Make(int64_t(*tag));
    const PLDictionary* axis = FindAxis(&axes, identifier);
    if (!axis) return nullptr;
    double value = AxisNumber(axis, kQLFontVariationAxisDefaultValueKey);
    if (!text.empty() && text[0] != '_') {
      const auto fixed = TakeFixed(text);
      if (!fixed) return nullptr;
      // 0x00008001 is about 0.500015, which rounds to 0.5.
      value = std::round(DoubleOf(*fixed) * kDecimals) / kDecimals;
    }
    variation->set(identifier, PLNumber::Make(value));
  }
  return variation;
}

bool IsNameOfMultipleMaster(Text name, size_t underscore) {
  // "TextMM_400" passes: "MM" at 4 lies before the underscore at 6, and a digit follows. Without
  // "MM" find gives npos, which is not below any underscore found.
  return name.find("MM") < underscore && underscore + 1 < name.size() && name[underscore + 1] >= '0' &&
         name[underscore + 1] <= '9';
}

}  // namespace

TPLRef<QLFontDescriptor> TDescriptorSource::CopyFontDescriptorFromVariationPostScriptName(
    const PLString* name, uint32_t options, uint32_t lookup) const {
  const std::string text = name ? name->utf8() : std::string();
  const size_t underscore = text.find('_');
  if (underscore == text.npos || text.find_first_of(" \t\n\v\f\r") != text.npos) return nullptr;

  // The caller's options and look-up flags go along, so the face is chosen by the same rules as a
  // plain name, but only by its PostScript name.
  const auto face = CopyFontDescriptorPerPostScriptName(PLString::MakeUTF8(Text(text).substr(0, underscore)),
                                                        options, lookup | kNameLookupPostScriptNameOnly);
  const TBaseFont* font = BaseFontOf(face);
  const auto axes = font ? font->CopyVariationAxes() : nullptr;
  if (!axes) return nullptr;
  // The underscore stays in, because ReadPlace expects one before each tag.
  const Text place = Text(text).substr(underscore);
  const auto variation = IsNameOfMultipleMaster(text, underscore)
                             ? ReadMultipleMasterPlace(place, *font, *axes)
                             : ReadPlace(place, *axes);
  if (!variation) return nullptr;
  const auto graphicsFont = font->CopyGraphicsFont();
  return TPLBase_NEW<QLFontDescriptor>(graphicsFont.get(),
                                       VariationsForGraphicsFontByAddingVariation(graphicsFont, variation));
}
