/*
 * Checks, completes, merges and compares variations, and applies them to graphics fonts. Requests
 * may use axis names and loosely typed values; most functions here reduce them to numbers under
 * numeric tags, limited to the axis and cut to four decimals. Leaving out default values gives
 * equal instances equal dictionaries, so comparisons and the way back from a font use the same
 * tolerance for defaults. The graphics layer keys by axis name instead, and the last functions
 * translate between the two forms.
 */
#include "faces/FontVariation.h"

#include <quillet/QLFont.h>

#include <algorithm>
#include <cmath>

#include "core/Algorithms.h"
#include "faces/FontTraits.h"
#include "platform/faceledger/FontProperties.h"
#include "platform/faceledger/VariationAxes.h"

PL_STRING_CONSTANT(kQLFontVariationAxisIdentifierKey, "KXQLVariationAxisIdentifier");
PL_STRING_CONSTANT(kQLFontVariationAxisMinimumValueKey, "KXQLVariationAxisMinimumValue");
PL_STRING_CONSTANT(kQLFontVariationAxisMaximumValueKey, "KXQLVariationAxisMaximumValue");
PL_STRING_CONSTANT(kQLFontVariationAxisDefaultValueKey, "KXQLVariationAxisDefaultValue");
PL_STRING_CONSTANT(kQLFontVariationAxisNameKey, "KXQLVariationAxisName");
PL_STRING_CONSTANT(kQLFontVariationAxisHiddenKey, "KXQLVariationAxisHidden");

namespace {

// Cuts off what follows the fourth decimal. A value without that stays as it is, though its product with
// 10,000 may fall just short of a whole number.
double FourDecimals(double value) {
  constexpr double kUnits = 10000;
  // Cutting goes toward zero: 1.23456 gives 1.2345 and -1.23456 gives -1.2345. The rounding test
  // comes first because truncation alone could take a whole unit off a value that already has four
  // decimals.
  return std::round(value * kUnits) / kUnits == value ? value : std::trunc(value * kUnits) / kUnits;
}

// What a caller or a font says as an axis value.
std::optional<double> ValueOf(PLTypeRef object) {
  const auto value = PLDoubleOfText(object);
  return value && std::isnan(*value) ? std::nullopt : value;
}

// Font files have 16.16 fixed point, so a default value may have more than four decimals.
bool IsStandard(double value, double standard) {
  // With a default of 0.33333, a request for it has become 0.3333 by the time it is compared. Both
  // forms must count as the default, or the default instance would carry an entry.
  return value == standard || value == FourDecimals(standard);
}

double Limited(double value, double minimum, double maximum) {
  // The cut comes before the limits, since it can push a value below the minimum. With a minimum
  // of 0.33337, 0.33338 becomes 0.3333 and is then raised to 0.33337, so a limit itself may keep
  // more decimals.
  value = FourDecimals(value);
  return value < minimum ? minimum : value > maximum ? maximum : value;
}

template <class Visit>
void ForEachAxis(const PLArray* axes, const Visit& visit) {
  // Elements that are no dictionaries, or have no numeric tag, are passed over, so visitors can
  // rely on both arguments.
  if (!axes) return;
  for (PLTypeRef element : *axes) {
    const auto* axis = PLCast<PLDictionary>(element);
    const auto* tag = axis ? axis->value<PLNumber>(kQLFontVariationAxisIdentifierKey) : nullptr;
    if (tag) visit(*axis, *tag);
  }
}

PLTypeRef ValueByName(const PLDictionary& variation, const PLDictionary& axis) {
  const auto* name = axis.value<PLString>(kQLFontVariationAxisNameKey);
  return name ? variation.value(name) : nullptr;
}

std::vector<FRAxisValue> CreateGraphicsVariationFromDict(const PLDictionary* variation, const DRFont* font) {
  std::vector<FRAxisValue> values;
  std::vector<DRVariationAxis> axes;  // read only for what is not plain
  for (const auto& entry : variation->entries()) {
    const auto* tag = PLCast<PLNumber>(entry.key.get());
    const auto value = ValueOf(entry.value.get());
    if (tag && value) {
      // A numeric tag with a readable value goes through without a look at the font's axes, so it
      // is neither limited nor checked for existence here.
      values.push_back({uint32_t(tag->integer()), *value});
      continue;
    }
    if (axes.empty()) axes = DRFontGetVariationAxes(font);
    for (const auto& [name, axis] : axes) {
      if (tag ? axis.tag != tag->integer() : !PLEqual(name, entry.key)) continue;
      // Reached for a key that is an axis name or for a value that can't be read. An unreadable
      // value stands for the axis default; a key that fits no axis adds nothing.
      values.push_back({axis.tag, value.value_or(axis.standard)});
      break;
    }
  }
  return values;
}

}  // namespace

// --- Axes

TPLRef<PLArray> CopyVariationAxes(const DRFont* font) {
  return DescribeVariationAxes(DRFontGetParserFont(font));
}

const PLDictionary* FindAxis(const PLArray* axes, const PLNumber* tag) {
  const PLDictionary* found = nullptr;
  ForEachAxis(axes, [&](const PLDictionary& axis, const PLNumber& identifier) {
    // If two axes share a tag, the first one wins.
    if (!found && PLEqual(&identifier, tag)) found = &axis;
  });
  return found;
}

double AxisNumber(const PLDictionary* axis, const PLString* key) {
  return axis ? PLDoubleOf(axis->value(key)).value_or(0) : 0;
}

double ClampValueToRangeOfAxis(double value, const PLDictionary* axis) {
  // Without an axis the value comes back untouched, not even cut to four decimals.
  if (!axis) return value;
  return Limited(value, AxisNumber(axis, kQLFontVariationAxisMinimumValueKey),
                 AxisNumber(axis, kQLFontVariationAxisMaximumValueKey));
}

bool IsValueInRangeOfAxis(double value, const PLDictionary* axis) {
  // Both sides are cut alike, so excess decimals alone don't put a value out of range: on an axis
  // from 100 to 900, 900.00004 counts as 900 and is inside. Without an axis nothing is in range.
  return axis && ClampValueToRangeOfAxis(value, axis) == FourDecimals(value);
}

const PLSet* GetVariationPropertyKeys() {
  // Detached and never released, so callers may hold the pointer for as long as the process runs.
  static const PLSet& keys = *PLSet::Make({kXTFontPropertyVariationAxes, kXTFontPropertyVariations}).detach();
  return &keys;
}

// --- Variations

TPLRef<PLDictionary> CreateValidVariation(const PLArray* axes, PLTypeRef requested) {
  const auto* variation = PLCast<PLDictionary>(requested);
  // Without axes there is nothing to check against, so a dictionary is returned as it came.
  if (!variation || !axes || axes->count() == 0) return PLShare(variation);
  auto valid = PLMake<PLMutableDictionary>();
  bool changed = false;
  ForEachAxis(axes, [&](const PLDictionary& axis, const PLNumber& tag) {
    // The tag takes precedence over the name. A match by name forces a new dictionary, because the
    // result must be keyed by tag.
    PLTypeRef asked = variation->value(&tag);
    if (!asked) {
      asked = ValueByName(*variation, axis);
      if (!asked) return;
      changed = true;
    }
    const auto value = ValueOf(asked);
    const double limited = ClampValueToRangeOfAxis(value.value_or(0), &axis);
    // On an axis from 100 to 900 with default 400, 1200 is stored as 900 and the text "700" as the
    // number 700, while 400 and unreadable values are left out. Each of these marks a change; a
    // plain 700 does not, and lets the caller's own dictionary be returned.
    if (value && !IsStandard(limited, AxisNumber(&axis, kQLFontVariationAxisDefaultValueKey))) {
      valid->set(&tag, PLNumber::Make(limited));
      changed |= limited != *value || !PLCast<PLNumber>(asked);
    } else {
      changed = true;
    }
  });
  return changed ? PLDictionaryImmutableCopy(valid) : PLShare(variation);
}

TPLRef<PLDictionary> CopyVariationWithValue(const PLDictionary* variation, const PLNumber* axis,
                                            double value) {
  auto changed = PLMake<PLMutableDictionary>(variation);
  // The value is stored as given, without limits and even if it is the default.
  changed->set(axis, PLNumber::Make(value));
  return changed;
}

TPLRef<PLDictionary> AddDefaultsToVariation(const PLArray* axes, const PLDictionary* variation) {
  auto complete = PLMake<PLMutableDictionary>(variation);
  ForEachAxis(axes, [&](const PLDictionary& axis, const PLNumber& tag) {
    // An entry that is no number counts as missing and is overwritten with the default.
    if (complete->value<PLNumber>(&tag)) return;
    complete->set(&tag, PLNumber::Make(AxisNumber(&axis, kQLFontVariationAxisDefaultValueKey)));
  });
  return complete;
}

TPLRef<PLDictionary> CreateMergedVariation(const PLArray* axes, const PLDictionary* base,
                                           const PLDictionary* overrides) {
  auto merged = PLMake<PLMutableDictionary>(base);
  if (!overrides) return merged;
  ForEachAxis(axes, [&](const PLDictionary& axis, const PLNumber& tag) {
    PLTypeRef asked = overrides->value(&tag);
    if (!asked) asked = ValueByName(*overrides, axis);
    if (!asked) return;
    if (const auto value = ValueOf(asked)) {
      // Unlike in CreateValidVariation, a default value is kept: with a base weight of 700 and an
      // override of 400, leaving out 400 as the default would let 700 survive.
      merged->set(&tag, PLNumber::Make(ClampValueToRangeOfAxis(*value, &axis)));
    } else {
      // An unreadable override still replaces the base value. Later readers such as
      // DetermineVariationValue then fall back to the axis default.
      merged->set(&tag, asked);
    }
  });
  return merged;
}

TPLRef<PLDictionary> CreateCodableVariationFromDefaultVariation(const PLDictionary* variation,
                                                                const PLDictionary* defaultVariation) {
  // With no default variation to compare with, everything is kept, the optical size included.
  if (!variation || !defaultVariation) return PLShare(variation);
  auto codable = PLMake<PLMutableDictionary>();
  for (const auto& [tag, value, hash] : variation->entries()) {
    if (PLEqual(tag, &kOpticalSizeAxis) || PLEqual(value, defaultVariation->value(tag))) continue;
    codable->set(tag, value);
  }
  return codable->count() ? PLDictionaryImmutableCopy(codable) : nullptr;
}

double DetermineVariationValue(uint32_t tag, const PLDictionary* variation, const PLDictionary* axis,
                               TPLRef<PLNumber>* weightClass, TPLRef<PLNumber>* widthClass) {
  const double standard = AxisNumber(axis, kQLFontVariationAxisDefaultValueKey);
  const double minimum = AxisNumber(axis, kQLFontVariationAxisMinimumValueKey);
  const double maximum = AxisNumber(axis, kQLFontVariationAxisMaximumValueKey);
  const double value =
      (variation ? ValueOf(variation->value(PLNumber::Make(tag))) : std::nullopt).value_or(standard);
  // The sign turns round and 180 degrees make 1, so a slant of -12 gives about 0.067. No class is
  // set for it.
  if (tag == Tag("slnt")) return value * (-1.0 / 180);

  // Clamped before the conversion, as a double outside the range of uint16_t has no defined
  // result.
  const auto rounded = uint16_t(std::clamp(std::round(value), 0.0, 65535.0));
  // Only an axis that starts above zero is read in class or percent units. Others are scaled by
  // their extent: from -1 to 1 with default 0, the value 1 gives 0.495.
  const bool hasClasses = std::round(minimum) > 0;
  if (tag == Tag("wght") && hasClasses) {
    if (weightClass) *weightClass = PLNumber::Make(int32_t(rounded));
    return WeightOfClass(std::min<uint16_t>(rounded, 1000));
  }
  if (tag == Tag("wdth") && hasClasses) {
    const auto [below, above] = IndexesBracketing(kWidthPercentScale, rounded, 0.001);
    const double gap = kWidthPercentScale[above] - kWidthPercentScale[below];
    const double part = gap == 0 ? 0 : (rounded - kWidthPercentScale[below]) / gap;
    // A width of 80 lies between 75 at index 3 and 87.5 at index 4. The part is 0.4, so 3.4 rounds
    // to class 3 and the width is -0.2.
    const auto index = int32_t(std::round(below + part * (above - below)));
    if (widthClass) *widthClass = PLNumber::Make(index);
    return kWidthScale[index];
  }
  // An axis without an extent is no reason to divide by zero.
  return maximum == minimum ? 0 : (value - standard) * 0.99 / (maximum - minimum);
}

// --- Graphics fonts

bool IsNamedInstance(const DRFont* font) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  return !parserFont || FRFontIsNamedInstance(parserFont);
}

TPLRef<DRFont> CreateFontWithVariation(const DRFont* font, const PLDictionary* variation) {
  const FRFont* parserFont = DRFontGetParserFont(font);
  if (!variation || !parserFont) return PLShare(font);
  const auto varied = FRFontCreateWithVariation(parserFont, CreateGraphicsVariationFromDict(variation, font));
  // Equal coordinates return the font itself, which spares a duplicate. A new face takes over the
  // reported metrics, which the parser font alone doesn't carry.
  return varied->coordinates == parserFont->coordinates ? PLShare(font)
                                                        : PLMake<DRFont>(varied, font->reportedMetrics);
}

TPLRef<DRFont> CreateCopyOfFontWithVariation(const DRFont* font, const GraphicsVariation& variation) {
  TPLRef<DRFont> varied = variation.values ? DRFontCreateCopyWithVariations(font, variation.values) : nullptr;
  // If no varied copy can be made, the caller still gets a usable font.
  return varied ? varied : PLShare(font);
}

TPLRef<PLDictionary> CreateVariationDictFromGraphicsFont(const DRFont* font,
                                                         const GraphicsVariation& overrides) {
  const auto axes = DRFontGetVariationAxes(font);
  if (axes.empty()) return nullptr;
  auto variation = PLMake<PLMutableDictionary>();
  for (size_t i = 0; i < axes.size(); ++i) {
    const auto& [name, axis] = axes[i];
    const auto other = overrides.values ? ValueOf(overrides.values->value(name)) : std::nullopt;
    // Coordinates stand in the order of the axes, hence the shared index. Overrides are looked up
    // by name, the result is keyed by tag, and an unreadable override leaves the font's own
    // coordinate.
    const double value =
        Limited(other.value_or(font->parserFont->coordinates[i]), axis.minimum, axis.maximum);
    if (!IsStandard(value, axis.standard)) variation->set(PLNumber::Make(axis.tag), PLNumber::Make(value));
  }
  return PLDictionaryImmutableCopy(variation);
}

GraphicsVariation VariationsForGraphicsFontByAddingVariation(const DRFont* font,
                                                             const PLDictionary* variation) {
  const auto current = DRFontCopyVariations(font);
  if (!current || !variation) return {current};
  auto values = PLMake<PLMutableDictionary>(current);
  for (const auto& [name, axis] : DRFontGetVariationAxes(font)) {
    // Here tags are read and names written, the reverse of CreateVariationDictFromGraphicsFont.
    // Values are not limited, and axes without a readable value keep their current one.
    if (const auto value = ValueOf(variation->value(PLNumber::Make(axis.tag))))
      values->set(name, PLNumber::Make(*value));
  }
  return {values};
}
