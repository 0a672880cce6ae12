// Text styles: the roles of text in a user interface, such as body, headline and caption. A style has a size,
// a line height and a weight, which depend on the text size that the user prefers.
#pragma once

#include <quillet/QLFont.h>

// Whose sizes apply. Other values count as kQLFontTextStylePlatformTouch.
enum QLFontTextStylePlatform : int32_t {
  kQLFontTextStylePlatformDefault = -1,
  kQLFontTextStylePlatformTouch = 0,  // phones and tablets
  // Size categories count only where the user has turned large text on (docs/settings.md).
  kQLFontTextStylePlatformDesktop = 3,
  kQLFontTextStylePlatformTouchStrip = 4,
};

extern "C" {
// --- Descriptors
// A size category is one of the names below, or its index as a number; null is kQLFontContentSizeCategoryL.
// An unknown style gives the font of documents. The language may be null.

PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithTextStyle(PLStringRef style, PLTypeRef category,
                                                                  PLStringRef language);
// Attributes such as kQLFontTraitsAttribute, and a QLFontTextStylePlatform as a number under
// kQLFontTextStylePlatformAttribute.
PL_EXPORT QLFontDescriptorRef QLFontDescriptorCreateWithTextStyleAndAttributes(PLStringRef style,
                                                                               PLTypeRef category,
                                                                               PLDictionaryRef attributes);
PL_EXPORT bool QLFontDescriptorCanCreateWithTextStyle(PLStringRef style);  // true for styles that have a size
// The style's variant for QLFontSymbolicTraits: bold, italic, condensed, tight or loose leading. Null for
// unknown styles.
PL_EXPORT PLStringRef QLFontDescriptorGetTextStyleWithSymbolicTraits(PLStringRef style, uint32_t traits);
PL_EXPORT PLStringRef QLFontGetTextStyle(QLFontRef font);
PL_EXPORT bool QLFontIsTextStyleFont(QLFontRef font);

// --- Sizes

// In points, 0 for unknown styles. The weight trait and the line height in points may be null. The lines of a
// frame may be a point higher or lower, unless kQLFrameIntegerLineMetricsAttributeName is false.
PL_EXPORT double QLFontDescriptorGetTextStyleSize(PLStringRef style, PLTypeRef category,
                                                  QLFontTextStylePlatform platform, double* weight,
                                                  double* leading);
// The same, with the taller lines that the language needs; null is the user's.
PL_EXPORT double QLFontDescriptorGetLanguageAwareTextStyleSize(PLStringRef style, PLTypeRef category,
                                                               QLFontTextStylePlatform platform,
                                                               double* weight, double* leading,
                                                               PLStringRef language);
PL_EXPORT QLFontTextStylePlatform QLFontDescriptorGetDefaultTextStylePlatform();
PL_EXPORT PLIndex QLFontDescriptorGetContentSizeCategoryIndex(PLTypeRef category);
PL_EXPORT PLStringRef QLFontDescriptorGetContentSizeCategoryFromIndex(PLIndex index);
PL_EXPORT void QLFontSetAltTextStyleSpec(PLTypeRef styles);  // has no effect

// The size categories, with the indexes 0 to 11.
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryXS;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryS;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryM;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryL;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryXL;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryXXL;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryXXXL;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryAccessibilityM;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryAccessibilityL;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryAccessibilityXL;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryAccessibilityXXL;
extern PL_EXPORT const PLStringRef kQLFontContentSizeCategoryAccessibilityXXXL;

// --- Styles that have a size

extern PL_EXPORT const PLStringRef kQLUIFontTextStyleBody;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleCallout;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleCaption1;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleCaption2;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleCaption3;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleEmphasizedBody;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleEmphasizedExtraLargeTitle;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleEmphasizedExtraLargeTitle2;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleExtraLargeTitle;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleExtraLargeTitle2;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleFootnote;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleFootnote1;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleFootnote2;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleHeadline;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleHeadline1;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleHeadline2;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleHeadline3;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleItalicBody;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleSection1;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleSection2;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleSection3;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleShortBody;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleShortCaption1;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleShortFootnote;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleShortHeadline;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleShortSubhead;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleSubhead;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleSubhead1;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleSubhead2;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleSubtitle1;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleSubtitle2;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleSubtitle3;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleTallBody;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleTitle0;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleTitle1;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleTitle2;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleTitle3;
extern PL_EXPORT const PLStringRef kQLUIFontTextStyleTitle4;
// These take their size from kQLFontSizeAttribute. With "-" and a size after their names, or else for 12
// points, QLFontDescriptorGetTextStyleSize gives that size scaled by the size category.
extern PL_EXPORT const PLStringRef kQLFontSystemPreferredSizeBold;
extern PL_EXPORT const PLStringRef kQLFontSystemPreferredSizeRegular;

// --- Styles that stand for a weight of the system font

extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleBlack;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleBlackItalic;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleBold;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleBoldItalic;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleEmphasized;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleEmphasizedOblique;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleHeavy;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleHeavyItalic;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleLight;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleLightItalic;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleMedium;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleMediumItalic;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleOblique;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleRegular;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleSemibold;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleSemiboldItalic;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleThin;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleThinItalic;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleUltraLight;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleUltraLightItalic;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleThinAlways;
extern PL_EXPORT const PLStringRef kQLFontDescriptorTextStyleUltraLightAlways;

// --- Styles that stand for a weight of another design

extern PL_EXPORT const PLStringRef kQLFontSystemAlternate;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateBlack;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateBlackItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateBold;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateBoldItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateDemi;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateDemiItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateHeavy;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateHeavyItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateLight;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateLightItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateMedium;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateMediumItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateThin;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateThinItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateUltraLight;
extern PL_EXPORT const PLStringRef kQLFontSystemAlternateUltraLightItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCore;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreBlack;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreBlackItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreBold;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreBoldItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreDemi;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreDemiItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreHeavy;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreHeavyItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreLight;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreLightItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreMedium;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreMediumItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreThin;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreThinItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreUltraLight;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreUltraLightItalic;
extern PL_EXPORT const PLStringRef kQLFontSystemCondensed;
extern PL_EXPORT const PLStringRef kQLFontSystemCondensedBlack;
extern PL_EXPORT const PLStringRef kQLFontSystemCondensedBold;
extern PL_EXPORT const PLStringRef kQLFontSystemCondensedDemi;
extern PL_EXPORT const PLStringRef kQLFontSystemCondensedHeavy;
extern PL_EXPORT const PLStringRef kQLFontSystemCondensedLight;
extern PL_EXPORT const PLStringRef kQLFontSystemCondensedMedium;
extern PL_EXPORT const PLStringRef kQLFontSystemCondensedThin;
extern PL_EXPORT const PLStringRef kQLFontSystemCondensedUltraLight;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreCondensed;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreCondensedBlack;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreCondensedBold;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreCondensedDemi;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreCondensedHeavy;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreCondensedLight;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreCondensedMedium;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreCondensedThin;
extern PL_EXPORT const PLStringRef kQLFontSystemCoreCondensedUltraLight;
}
