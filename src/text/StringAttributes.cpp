#include "text/StringAttributes.h"

PL_STRING_CONSTANT(kQLFontAttributeName, "KXFont");
PL_STRING_CONSTANT(kQLLanguageAttributeName, "KXLanguage");
PL_STRING_CONSTANT(kQLLigatureAttributeName, "KXLigature");
PL_STRING_CONSTANT(kQLSuperscriptAttributeName, "QLSuperscript");
PL_STRING_CONSTANT(kQLCharacterShapeAttributeName, "KXCharacterShape");
PL_STRING_CONSTANT(kQLPaletteAttributeName, "QLPalette");
PL_STRING_CONSTANT(kQLGlyphInfoAttributeName, "KXGlyphInfo");
PL_STRING_CONSTANT(kQLImposedGlyphAttributeName, "QLImposedGlyph");
PL_STRING_CONSTANT(kQLRenderingStyleAttributeName, "QLRenderingStyle");
PL_STRING_CONSTANT(kQLTextScaleAttributeName, "KXTextScale");
PL_STRING_CONSTANT(kQLTextScaleSecondary, "KXTextScaleSecondary");

PL_STRING_CONSTANT(kQLKernAttributeName, "KXKern");
PL_STRING_CONSTANT(kQLTrackingAttributeName, "QLTracking");
PL_STRING_CONSTANT(kQLIntegerMetricsAttributeName, "QLIntegerMetrics");

PL_STRING_CONSTANT(kQLForegroundColorAttributeName, "QLForegroundColor");
PL_STRING_CONSTANT(kQLForegroundColorFromContextAttributeName, "QLForegroundColorFromContext");
PL_STRING_CONSTANT(kQLBackgroundColorAttributeName, "QLBackgroundColor");
PL_STRING_CONSTANT(kQLTrimWhitespaceBackgroundAttributeName, "QLTrimWhitespaceBackground");
PL_STRING_CONSTANT(kQLStrokeWidthAttributeName, "KXStrokeWidth");
PL_STRING_CONSTANT(kQLStrokeColorAttributeName, "QLStrokeColor");
PL_STRING_CONSTANT(kQLUnderlineStyleAttributeName, "KXUnderline");
PL_STRING_CONSTANT(kQLUnderlineColorAttributeName, "QLUnderlineColor");
PL_STRING_CONSTANT(kQLStrikethroughStyleAttributeName, "KXStrikethrough");
PL_STRING_CONSTANT(kQLStrikethroughColorAttributeName, "QLStrikethroughColor");

PL_STRING_CONSTANT(kQLParagraphStyleAttributeName, "KXParagraphStyle");
PL_STRING_CONSTANT(kQLWritingDirectionAttributeName, "KXWritingDirection");
PL_STRING_CONSTANT(kQLFallbackWritingDirectionAttributeName, "QLFallbackWritingDirection");
PL_STRING_CONSTANT(kQLVerticalFormsAttributeName, "QLVerticalForms");
PL_STRING_CONSTANT(kQLHorizontalInVerticalFormsAttributeName, "QLHorizontalInVerticalForms");

PL_STRING_CONSTANT(kQLBaselineOffsetAttributeName, "QLBaselineOffset");
PL_STRING_CONSTANT(kQLBaselineClassAttributeName, "QLBaselineClass");
PL_STRING_CONSTANT(kQLBaselineInfoAttributeName, "QLBaselineInfo");
PL_STRING_CONSTANT(kQLBaselineReferenceInfoAttributeName, "QLBaselineReferenceInfo");
PL_STRING_CONSTANT(kQLBaselineReferenceFont, "QLBaselineReferenceFont");
PL_STRING_CONSTANT(kQLBaselineClassRoman, "QLBaselineClassRoman");
PL_STRING_CONSTANT(kQLBaselineClassIdeographicCentered, "QLBaselineClassIdeographicCentered");
PL_STRING_CONSTANT(kQLBaselineClassIdeographicLow, "QLBaselineClassIdeographicLow");
PL_STRING_CONSTANT(kQLBaselineClassIdeographicHigh, "QLBaselineClassIdeographicHigh");
PL_STRING_CONSTANT(kQLBaselineClassHanging, "QLBaselineClassHanging");
PL_STRING_CONSTANT(kQLBaselineClassMath, "QLBaselineClassMath");
PL_STRING_CONSTANT(kQLBaselineClassICFBottom, "QLBaselineClassICFBottom");
PL_STRING_CONSTANT(kQLBaselineClassICFTop, "QLBaselineClassICFTop");

PL_STRING_CONSTANT(kQLRunDelegateAttributeName, "QLRunDelegate");
PL_STRING_CONSTANT(kQLRunMetricsDelegateAttributeName, "QLRunMetricsDelegate");
PL_STRING_CONSTANT(kQLRubyAnnotationAttributeName, "QLRubyAnnotation");
PL_STRING_CONSTANT(kQLEmojiImageProviderAttributeName, "QLEmojiImageProvider");
PL_STRING_CONSTANT(kQLAdaptiveImageProviderAttributeName, "QLAdaptiveImageProvider");
PL_STRING_CONSTANT(kQLTextEncapsulationAttributeName, "QLTextEncapsulation");
PL_STRING_CONSTANT(KXTextEncapsulationAttributeName, "KXTextEncapsulation");

PL_STRING_CONSTANT(kKXColorAttributeName, "KXColor");
PL_STRING_CONSTANT(kKXBackgroundColorAttributeName, "KXBackgroundColor");
PL_STRING_CONSTANT(kKXStrokeColorAttributeName, "KXStrokeColor");
PL_STRING_CONSTANT(kKXUnderlineColorAttributeName, "KXUnderlineColor");
PL_STRING_CONSTANT(kKXStrikethroughColorAttributeName, "KXStrikethroughColor");
PL_STRING_CONSTANT(kKXShadowAttributeName, "KXShadow");
PL_STRING_CONSTANT(kKXBaselineOffsetAttributeName, "KXBaselineOffset");
PL_STRING_CONSTANT(kKXTextEffectsContextAttributeName, "KXTextEffectsContext");
PL_STRING_CONSTANT(kKXOriginalFontAttributeName, "KXOriginalFont");
