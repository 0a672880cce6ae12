// Encapsulated text stands in a smaller font on a platter, like the label of a key or a badge. Adjacent runs
// that have the same object as the value of the attribute share one platter.
//
// Bidi reordering may put a number that follows "@דנה" in English between its parts, which then have a
// platter each. Text between U+2068 and U+2069 stays whole.
#pragma once

#include <quillet/QLRun.h>
#include <tracery/DRPath.h>

// --- As a dictionary, for kQLTextEncapsulationAttributeName

enum QLTextEncapsulationScale : uint8_t {
  kQLTextEncapsulationScaleSmall = 0,
  kQLTextEncapsulationScaleMedium = 1,  // the default
  kQLTextEncapsulationScaleLarge = 2,
};
enum QLTextEncapsulationPlatterSize : uint8_t {
  kQLTextEncapsulationPlatterRegular = 0,  // the default
  kQLTextEncapsulationPlatterLarge = 1,
};
enum QLTextEncapsulationShape : uint8_t {
  kQLTextEncapsulationShapeRectangle = 0,
  kQLTextEncapsulationShapeRoundedRectangle = 1,  // the default
  kQLTextEncapsulationShapeCapsule = 2,
};
enum QLTextEncapsulationStyle : uint8_t {
  kQLTextEncapsulationStyleOutline = 0,  // the default
  // Unless text and platter have colours of their own that differ, the glyphs are holes in the platter.
  kQLTextEncapsulationStyleFilled = 1,
};

extern "C" {
// Numbers, from the enumerations of the same names.
extern PL_EXPORT const PLStringRef kQLTextEncapsulationTraitScale;
extern PL_EXPORT const PLStringRef kQLTextEncapsulationTraitPlatterSize;
extern PL_EXPORT const PLStringRef kQLTextEncapsulationTraitShape;
extern PL_EXPORT const PLStringRef kQLTextEncapsulationTraitStyle;
// A number: the width of the outline in points. Without it the outline goes with the weight of the font.
extern PL_EXPORT const PLStringRef kQLTextEncapsulationTraitLineWeight;
extern PL_EXPORT const PLStringRef
    kQLTextEncapsulationTraitEnclosureColor;  // a DRColor; else that of the text

// The area of the platter, from the origin of the line. Null for all runs but the first one on a platter.
PL_EXPORT DRPathRef QLRunCopyEncapsulationPath(QLRunRef run);
}

// --- As an object, for KXTextEncapsulationAttributeName

using KXTextEncapsulationRef = const struct KXTextEncapsulation*;

// Here the defaults are 0.
enum KXTextEncapsulationScale : PLIndex {
  kKXTextEncapsulationScaleMedium = 0,
  kKXTextEncapsulationScaleSmall = 1,
  kKXTextEncapsulationScaleLarge = 2,
};
enum KXTextEncapsulationShape : PLIndex {
  kKXTextEncapsulationShapeRoundedRectangle = 0,
  kKXTextEncapsulationShapeRectangle = 1,
  kKXTextEncapsulationShapeCapsule = 2,
};

struct KXTextEncapsulationProperties {
  PLIndex scale = 0;        // KXTextEncapsulationScale
  PLIndex platterSize = 0;  // QLTextEncapsulationPlatterSize
  PLIndex shape = 0;        // KXTextEncapsulationShape
  PLIndex style = 0;        // QLTextEncapsulationStyle
  double lineWeight = 0;
  double minimumWidth = 0;  // of the platter
  DRColorRef color = nullptr;
};

extern "C" {
PL_EXPORT KXTextEncapsulationRef KXTextEncapsulationCreate(const KXTextEncapsulationProperties& properties);
PL_EXPORT KXTextEncapsulationProperties KXTextEncapsulationGetProperties(
    KXTextEncapsulationRef encapsulation);  // the colour lives until another is set
// For typesetters that are made from now on.
PL_EXPORT void KXTextEncapsulationSetProperties(KXTextEncapsulationRef encapsulation,
                                                const KXTextEncapsulationProperties& properties);
}
