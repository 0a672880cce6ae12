// What text can say of its characters: the attributes of attributed strings that layout and drawing read.
//
// Numbers may also be given as booleans or as strings. A value of another kind counts as none.
#pragma once

#include <tracery/DRContext.h>

#include <functional>

using KXShadowRef = const struct KXShadow*;
using KXTextEffectsRef = const struct KXTextEffects*;
// Positions are in text space. The context has the font and the colours of the text.
using KXGlyphDrawing = std::function<void(const uint16_t* glyphs, const DRPoint* positions, PLIndex count,
                                          DRContextRef context)>;

extern "C" {
// --- Font and language

extern PL_EXPORT const PLStringRef kQLFontAttributeName;  // a QLFont; text without one has the default font
extern PL_EXPORT const PLStringRef kQLLanguageAttributeName;  // "sr-Latn"
extern PL_EXPORT const PLStringRef
    kQLLigatureAttributeName;  // 0: what the script needs, 1: usual ones, 2: all
extern PL_EXPORT const PLStringRef kQLSuperscriptAttributeName;     // above 0 raised, below 0 lowered forms
extern PL_EXPORT const PLStringRef kQLCharacterShapeAttributeName;  // 1 for traditional forms, and further on
extern PL_EXPORT const PLStringRef kQLPaletteAttributeName;         // which colours a coloured font takes
extern PL_EXPORT const PLStringRef kQLGlyphInfoAttributeName;       // a QLGlyphInfo
extern PL_EXPORT const PLStringRef kQLImposedGlyphAttributeName;    // the glyph for all characters, by number
extern PL_EXPORT const PLStringRef kQLRenderingStyleAttributeName;  // bits as for the measures of glyphs

// Text in another script beside a font of the user interface, made as large and as heavy as that.
extern PL_EXPORT const PLStringRef kQLTextScaleAttributeName;
extern PL_EXPORT const PLStringRef kQLTextScaleSecondary;  // its only value

// --- Spacing, in points

// A number, added after each letter with its marks; Arabic words grow by kashidas instead. 0 turns the
// kerning of the font off.
extern PL_EXPORT const PLStringRef kQLKernAttributeName;
// The same, and takes the place of the former. Anything but 0 turns ligatures off unless the text asks for
// them.
extern PL_EXPORT const PLStringRef kQLTrackingAttributeName;
extern PL_EXPORT const PLStringRef kQLIntegerMetricsAttributeName;  // true for advances of whole points

// --- Colours and decorations

extern PL_EXPORT const PLStringRef kQLForegroundColorAttributeName;
extern PL_EXPORT const PLStringRef kQLForegroundColorFromContextAttributeName;  // not 0: that of the context
extern PL_EXPORT const PLStringRef kQLBackgroundColorAttributeName;
extern PL_EXPORT const PLStringRef kKXShadowAttributeName;                    // an object from KXShadowCreate
extern PL_EXPORT const PLStringRef kQLTrimWhitespaceBackgroundAttributeName;  // none behind trailing spaces
// In percent of the font size. Below 0 glyphs are filled too.
extern PL_EXPORT const PLStringRef kQLStrokeWidthAttributeName;
extern PL_EXPORT const PLStringRef kQLStrokeColorAttributeName;

// The offset and the blur are in pixels, y up, whatever the matrix.
PL_EXPORT KXShadowRef KXShadowCreate(DRSize offset, DRFloat blurRadius, DRColorRef color);

// An object from KXTextEffectsCreate, which draws glyphs in place of the library. Only for text that is drawn
// with other attributes than it has (QLLineDrawWithAttributeOverrides).
extern PL_EXPORT const PLStringRef kKXTextEffectsContextAttributeName;
PL_EXPORT KXTextEffectsRef KXTextEffectsCreate(const KXGlyphDrawing& draw);

// A weight from QLDecorationStyle, and perhaps a pattern. The colours are that of the text if not given.
extern PL_EXPORT const PLStringRef kQLUnderlineStyleAttributeName;
extern PL_EXPORT const PLStringRef kQLUnderlineColorAttributeName;
extern PL_EXPORT const PLStringRef kQLStrikethroughStyleAttributeName;
extern PL_EXPORT const PLStringRef kQLStrikethroughColorAttributeName;

// --- Paragraphs and directions

extern PL_EXPORT const PLStringRef kQLParagraphStyleAttributeName;  // a QLParagraphStyle
// One number or an array of them: the directions (QLWritingDirection) in which text is embedded, from the
// outside in.
extern PL_EXPORT const PLStringRef kQLWritingDirectionAttributeName;
// The direction of a paragraph that neither its style nor its characters give one.
extern PL_EXPORT const PLStringRef kQLFallbackWritingDirectionAttributeName;
extern PL_EXPORT const PLStringRef kQLVerticalFormsAttributeName;  // true for lines that run down the page
// A number from 1 to 4: so many digits stand side by side across a vertical line, if the font has them in
// half, third or quarter width. Otherwise they stand upright one below the other.
extern PL_EXPORT const PLStringRef kQLHorizontalInVerticalFormsAttributeName;

// --- Baselines

extern PL_EXPORT const PLStringRef kQLBaselineOffsetAttributeName;  // in points, above 0 is up
extern PL_EXPORT const PLStringRef kQLBaselineClassAttributeName;   // one of the names below
// Where the baselines lie, as dictionaries from those names to points above the font's zero line. Text is
// moved so that the baseline of its class meets the same one of the reference.
extern PL_EXPORT const PLStringRef kQLBaselineInfoAttributeName;
extern PL_EXPORT const PLStringRef kQLBaselineReferenceInfoAttributeName;
// A further key of the reference: a font that gives the baselines missing in it. "QLBaselineOriginalFont" and
// "QLBaselineVerticalFont" stand for that of the text itself.
extern PL_EXPORT const PLStringRef kQLBaselineReferenceFont;
extern PL_EXPORT const PLStringRef kQLBaselineClassRoman;
extern PL_EXPORT const PLStringRef kQLBaselineClassIdeographicCentered;
extern PL_EXPORT const PLStringRef kQLBaselineClassIdeographicLow;
extern PL_EXPORT const PLStringRef kQLBaselineClassIdeographicHigh;
extern PL_EXPORT const PLStringRef kQLBaselineClassHanging;
extern PL_EXPORT const PLStringRef kQLBaselineClassMath;
extern PL_EXPORT const PLStringRef kQLBaselineClassICFBottom;  // of the box that ideographs fill
extern PL_EXPORT const PLStringRef kQLBaselineClassICFTop;

// --- What stands in the line in place of text, or around it

extern PL_EXPORT const PLStringRef kQLRunDelegateAttributeName;         // a QLRunDelegate
extern PL_EXPORT const PLStringRef kQLRunMetricsDelegateAttributeName;  // a QLRunMetricsDelegate
extern PL_EXPORT const PLStringRef kQLRubyAnnotationAttributeName;      // a QLRubyAnnotation
// An image provider (QLFontImages.h): each cluster is shown as its image. With both keys the first counts.
extern PL_EXPORT const PLStringRef kQLEmojiImageProviderAttributeName;
extern PL_EXPORT const PLStringRef kQLAdaptiveImageProviderAttributeName;
extern PL_EXPORT const PLStringRef kQLTextEncapsulationAttributeName;  // a dictionary: QLTextEncapsulation.h
extern PL_EXPORT const PLStringRef KXTextEncapsulationAttributeName;   // a KXTextEncapsulation
}

// Weights and patterns of underlines and strikethroughs.
enum QLDecorationStyle : int32_t {
  kQLDecorationNone = 0,
  kQLDecorationSingle = 0x1,
  kQLDecorationThick = 0x2,
  kQLDecorationDouble = 0x9,
  kQLDecorationDotted = 0x100,
  kQLDecorationDashed = 0x200,
  kQLDecorationDashDot = 0x300,
  kQLDecorationDashDotDot = 0x400,
};
