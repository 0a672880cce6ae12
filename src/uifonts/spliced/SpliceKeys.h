// The keys of splice dictionaries that only the library uses.
#pragma once

#include <quillet/QLSplicedFont.h>

// --- Of the splice

extern const PLStringRef kFOFontFamilyNameKey;                // string; of components too
extern const PLStringRef kFOIsTextStyleKey;                   // boolean
extern const PLStringRef kFOHasVariationsKey;                 // boolean; of components too
extern const PLStringRef kFOHasOpticalSizeAxisKey;            // boolean; of components too
extern const PLStringRef kFOVariationsKey;                    // dictionary: axis tag to value
extern const PLStringRef kFOVariationAxesKey;                 // array of axis dictionaries
extern const PLStringRef kFOFontURLKey;                       // URL of the variable font
extern const PLStringRef kFOFontPathKey;                      // string: its path
extern const PLStringRef kFOLineSpacingOverrideKey;           // number: a fixed line height in points
extern const PLStringRef kFOLanguageAwareLineHeightRatioKey;  // number; of components too
extern const PLStringRef kFOLegibilityWeightKey;              // number
extern const PLStringRef kFOIgnoreLegibilityWeightKey;        // its presence counts
extern const PLStringRef kFOPlatformKey;                      // number
extern const PLStringRef kFOWeightKey;                        // number: the trait that was asked for
extern const PLStringRef kFOGradeKey;                         // number
extern const PLStringRef kFOLanguagePropertiesCacheKey;       // string; of components too
extern const PLStringRef kFODescriptorSourceCacheKey;         // the key under which the font is kept

// --- Of its metrics

extern const PLStringRef kFOItalicAngleKey;   // string: degrees; its presence means italic
extern const PLStringRef kFOWeightClassKey;   // string: "w1" to "w9", or "w5.5"
extern const PLStringRef kFOWidthClassKey;    // string: 0 to 10
extern const PLStringRef kFOWidthKey;         // number: the trait
extern const PLStringRef kFOIsFixedPitchKey;  // string: not 0 when monospaced
extern const PLStringRef kFOShortTraitKey;    // its presence means tight leading
extern const PLStringRef kFOTallTraitKey;     // its presence means loose leading
extern const PLStringRef kFOUnitsPerEmKey;    // number or string, like the next three
extern const PLStringRef kFOAscenderKey;
extern const PLStringRef kFODescenderKey;  // positive
extern const PLStringRef kFOLineGapKey;

// --- Of a component

extern const PLStringRef kFOURLKey;                             // URL; without it the font is found by name
extern const PLStringRef kFOOpticalSize;                        // number: from so many points on
extern const PLStringRef kFOComponentLeadingOverride;           // number: font units
extern const PLStringRef kFOComponentLineSpacingOverrideRatio;  // number
extern const PLStringRef kFOTrackingAmount;                     // number: thousandths of an em
extern const PLStringRef kFOCapHeightKey;                       // number: font units
extern const PLStringRef kFOUnicodeCharSetTrimKey;              // string: the key of a trim set
extern const PLStringRef kFOSizeCategoryKey;                    // number
