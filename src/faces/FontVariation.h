// Variations: the design coordinates of a variable font.
//
// A variation is a dictionary from an axis' tag, as a number, to a value. Axes at their default value are
// left out, so an empty dictionary is the default instance. What callers ask for may also name an axis and
// write values as text or booleans: CreateValidVariation makes a variation of it.
#pragma once

#include <optional>
#include <span>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLNumber.h"
#include "platform/tracery/DRFont.h"

// A variation as the graphics layer and font URLs have it: by the names of the axes, with every axis. The tag
// stands for an axis without a name.
struct GraphicsVariation {
  TPLRef<PLDictionary> values;  // null for static fonts
};

inline constinit const PLNumber kWeightAxis(PLNumber::Kind::Int64, int64_t(Tag("wght")), PLObject::kConstant);
inline constinit const PLNumber kOpticalSizeAxis(PLNumber::Kind::Int64, int64_t(Tag("opsz")),
                                                 PLObject::kConstant);
inline const PLNumber* OpticalSizeIn(const PLDictionary* variation) {
  return variation ? variation->value<PLNumber>(&kOpticalSizeAxis) : nullptr;
}

// --- Axes: dictionaries with the keys of QLFont.h

TPLRef<PLArray> CopyVariationAxes(const DRFont* font);  // null for static fonts
const PLDictionary* FindAxis(const PLArray* axes, const PLNumber* tag);
double AxisNumber(const PLDictionary* axis, const PLString* key);        // 0 when the axis has none
double ClampValueToRangeOfAxis(double value, const PLDictionary* axis);  // and to four decimals
bool IsValueInRangeOfAxis(double value, const PLDictionary* axis);
const PLSet* GetVariationPropertyKeys();  // what the font registry is asked for

// --- Variations

// The variation itself when there is nothing to change; null when it is no dictionary.
TPLRef<PLDictionary> CreateValidVariation(const PLArray* axes, PLTypeRef variation);
TPLRef<PLDictionary> CopyVariationWithValue(const PLDictionary* variation, const PLNumber* axis,
                                            double value);
TPLRef<PLDictionary> AddDefaultsToVariation(const PLArray* axes, const PLDictionary* variation);
TPLRef<PLDictionary> CreateMergedVariation(const PLArray* axes, const PLDictionary* base,
                                           const PLDictionary* overrides);
// What tells the variation from the default one, without the optical size; null when nothing does.
TPLRef<PLDictionary> CreateCodableVariationFromDefaultVariation(const PLDictionary* variation,
                                                                const PLDictionary* defaultVariation);
// The weight, width or slant that a font gets from its place on the axis 'wght', 'wdth' or 'slnt', and the
// class of the 'OS/2' table that says the same.
double DetermineVariationValue(uint32_t tag, const PLDictionary* variation, const PLDictionary* axis,
                               TPLRef<PLNumber>* weightClass = nullptr,
                               TPLRef<PLNumber>* widthClass = nullptr);

struct AxisRequest {
  uint32_t tag;
  std::optional<double> value;  // none: whatever the instance has
};
// The variation of the installed instance that comes nearest, or null. The later of two requests counts more,
// and axes that nobody asked about count most.
TPLRef<PLDictionary> CreateClosestInstanceVariation(const DRFont* font, std::span<const AxisRequest> requests,
                                                    const PLArray* axes = nullptr);

// --- Graphics fonts

bool IsNamedInstance(const DRFont* font);  // static fonts and default instances too
// The face at exactly this variation; the font itself for null and when it cannot vary.
TPLRef<DRFont> CreateFontWithVariation(const DRFont* font, const PLDictionary* variation);
TPLRef<DRFont> CreateCopyOfFontWithVariation(const DRFont* font, const GraphicsVariation& variation);
// The font's coordinates; overrides replace its values. Null for static fonts.
TPLRef<PLDictionary> CreateVariationDictFromGraphicsFont(const DRFont* font,
                                                         const GraphicsVariation& overrides = {});
GraphicsVariation VariationsForGraphicsFontByAddingVariation(const DRFont* font,
                                                             const PLDictionary* variation);
