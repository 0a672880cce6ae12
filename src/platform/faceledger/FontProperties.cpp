/*
 * Defines the string values behind the font property, variation axis and trait constants. The
 * values do not follow from the constants' names, neither in prefix nor always in wording, so take
 * them from here instead of deriving them. They are all different, and must stay so wherever they
 * serve as keys of one dictionary, or two properties would share one entry.
 */
#include "platform/faceledger/FontProperties.h"

PL_STRING_CONSTANT(kXTFontPropertyName, "KXFontNameAttribute");
PL_STRING_CONSTANT(kXTFontPropertyFullName, "KXFontVisibleNameAttribute");
PL_STRING_CONSTANT(kXTFontPropertyFamilyName, "KXFontFamilyAttribute");
// The subfamily goes by "Face" in the value, not by "Subfamily".
PL_STRING_CONSTANT(kXTFontPropertySubfamilyName, "KXFontFaceAttribute");
PL_STRING_CONSTANT(kXTFontPropertyURL, "KXQLFontFileURLAttribute");
PL_STRING_CONSTANT(kXTFontPropertyFormat, "KXQLFontFormatAttribute");
PL_STRING_CONSTANT(kXTFontPropertyScope, "KXQLFontRegistrationScopeAttribute");
PL_STRING_CONSTANT(kXTFontPropertyEnabled, "KXQLFontEnabledAttribute");
PL_STRING_CONSTANT(kXTFontPropertyUserInstalled, "KXQLFontUserInstalledAttribute");
PL_STRING_CONSTANT(kXTFontPropertyPriority, "KXQLFontPriorityAttribute");
PL_STRING_CONSTANT(kXTFontPropertyDomain, "KXQLFontDomainAttribute");
PL_STRING_CONSTANT(kXTFontPropertyDownloadable, "KXQLFontDownloadableAttribute");
PL_STRING_CONSTANT(kXTFontPropertyDownloaded, "KXQLFontDownloadedAttribute");
// This value and those for ignoring script analysis and for name aliases begin with "QLFont",
// without the "KX" of their neighbours.
PL_STRING_CONSTANT(kXTFontPropertyDownloadableStub, "QLFontDownloadableStubAttribute");
PL_STRING_CONSTANT(kXTFontPropertyTraits, "KXQLFontTraitsAttribute");
PL_STRING_CONSTANT(kXTFontPropertyCharacterSet, "KXQLFontCharacterSetAttribute");
PL_STRING_CONSTANT(kXTFontPropertySupportedLanguages, "KXQLFontLanguagesAttribute");
PL_STRING_CONSTANT(kXTFontPropertyDesignLanguages, "KXQLFontDesignLanguagesAttribute");
PL_STRING_CONSTANT(kXTFontPropertyStringEncoding, "KXQLFontStringEncodingAttribute");
PL_STRING_CONSTANT(kXTFontPropertyIgnoreScriptAnalysis, "QLFontIgnoreScriptAnalysisAttribute");
PL_STRING_CONSTANT(kXTFontPropertyNameAliases, "QLFontPostScriptNameAliases");

PL_STRING_CONSTANT(kXTFontPropertyVariationAxes, "KXQLFontVariationAxesAttribute");
// Differs from the axes key above only by the missing "Axes", so the two are easily mixed up.
PL_STRING_CONSTANT(kXTFontPropertyVariations, "KXQLFontVariationAttribute");
PL_STRING_CONSTANT(kXTVariationAxisIdentifierKey, "KXQLVariationAxisIdentifier");
PL_STRING_CONSTANT(kXTVariationAxisMinimumValueKey, "KXQLVariationAxisMinimumValue");
PL_STRING_CONSTANT(kXTVariationAxisMaximumValueKey, "KXQLVariationAxisMaximumValue");
PL_STRING_CONSTANT(kXTVariationAxisDefaultValueKey, "KXQLVariationAxisDefaultValue");
PL_STRING_CONSTANT(kXTVariationAxisNameKey, "KXQLVariationAxisName");
PL_STRING_CONSTANT(kXTVariationAxisHiddenKey, "KXQLVariationAxisHidden");

PL_STRING_CONSTANT(kXTFontPropertyFlags, "XTFontFlags");

PL_STRING_CONSTANT(kXTSymbolicTrait, "KXQLFontSymbolicTrait");
PL_STRING_CONSTANT(kXTWeightTrait, "KXQLFontWeightTrait");
// Width is "Proportion" in the value.
PL_STRING_CONSTANT(kXTWidthTrait, "KXQLFontProportionTrait");
PL_STRING_CONSTANT(kXTSlantTrait, "KXQLFontSlantTrait");

PL_STRING_CONSTANT(kXTFontPropertyListedStyle, "XTFontListedStyle");
// A key apart from the weight trait above, as the width class is from the width trait: a look-up
// by one does not find the other.
PL_STRING_CONSTANT(kXTWeightClass, "XTWeightClass");
PL_STRING_CONSTANT(kXTWidthClass, "XTWidthClass");
