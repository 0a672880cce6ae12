// What text can say of its characters: the attributes of attributed strings that layout and drawing read.
//
// Numbers may also be given as booleans or as strings; writing directions only as booleans, and imposed
// glyphs as neither. A value of another kind counts as none. Colours are DRColors.
#pragma once

#include <tracery/DRContext.h>

#include <functional>

using KXShadowRef = const struct KXShadow*;
using KXTextEffectsRef = const struct KXTextEffects*;
// Positions are in text space. The context has the font and the colours of the text.
using KXGlyphDrawing = std::function<void(const uint16_t* glyphs, const DRPoint* positions, PLIndex count,
                                          DRContextRef context)>;

// Which ligatures are formed.
enum QLLigatures : int32_t {
  kQLLigaturesRequired = 0,  // only those that the script needs
  kQLLigaturesDefault = 1,
  kQLLigaturesAll = 2,  // discretionary ones too
};

// The forms of CJK ideographs, with the OpenType features that give them.
enum QLCharacterShape : int32_t {
  kQLCharacterShapeDefault = 0,
  kQLCharacterShapeTraditional = 1,        // 'trad'
  kQLCharacterShapeSimplified = 2,         // 'smpl'
  kQLCharacterShapeJIS1978 = 3,            // 'jp78'
  kQLCharacterShapeJIS1983 = 4,            // 'jp83'
  kQLCharacterShapeJIS1990 = 5,            // 'jp90'
  kQLCharacterShapeExpert = 11,            // 'expt'
  kQLCharacterShapeJIS2004 = 12,           // 'jp04'
  kQLCharacterShapeHojo = 13,              // 'hojo'
  kQLCharacterShapeNLC = 14,               // 'nlck'
  kQLCharacterShapeTraditionalNames = 15,  // 'tnam'
};

extern "C" {
// --- Font and language

extern PL_EXPORT const PLStringRef kQLFontAttributeName;  // a QLFont; text without one has the default font
extern PL_EXPORT const PLStringRef kQLLanguageAttributeName;  // a string: "sr-Latn", "ur-Aran" for Nastaliq

extern PL_EXPORT const PLStringRef kQLLigatureAttributeName;        // a number: QLLigatures
extern PL_EXPORT const PLStringRef kQLCharacterShapeAttributeName;  // a number: a QLCharacterShape
extern PL_EXPORT const PLStringRef kQLRenderingStyleAttributeName;  // a number: QLRenderingStyle
extern PL_EXPORT const PLStringRef kQLPaletteAttributeName;         // as kQLFontPaletteAttribute
extern PL_EXPORT const PLStringRef kQLGlyphInfoAttributeName;       // a QLGlyphInfo
// A number: above 0 the font's superscript glyphs, below 0 its subscript glyphs. None are synthesized.
extern PL_EXPORT const PLStringRef kQLSuperscriptAttributeName;
// A number: the glyph that is shown for the characters, whichever they are.
extern PL_EXPORT const PLStringRef kQLImposedGlyphAttributeName;

// A string. Text in another script beside a font of the user interface, made as large and as heavy as that.
extern PL_EXPORT const PLStringRef kQLTextScaleAttributeName;
extern PL_EXPORT const PLStringRef kQLTextScaleSecondary;  // its only value

// --- Spacing, in points

// A number, added after each cluster; Arabic words grow by kashidas instead. 0 turns the font's kerning off.
extern PL_EXPORT const PLStringRef kQLKernAttributeName;
// A number, added in the same way and in place of the former. Anything but 0 turns ligatures off unless the
// text asks for them.
extern PL_EXPORT const PLStringRef kQLTrackingAttributeName;
extern PL_EXPORT const PLStringRef kQLIntegerMetricsAttributeName;  // true: advances of whole points

// --- Colours and decorations

// A colour; black without it. Emoji have their own, and fade with the alpha of the context, not of this.
extern PL_EXPORT const PLStringRef kQLForegroundColorAttributeName;
extern PL_EXPORT const PLStringRef kQLBackgroundColorAttributeName;  // a colour
extern PL_EXPORT const PLStringRef kKXShadowAttributeName;           // an object from KXShadowCreate
// A boolean: true draws the text in the fill colour of the context, and its outlines, underlines and
// strikethroughs in the stroke colour, whatever colours they are given. Set both.
extern PL_EXPORT const PLStringRef kQLForegroundColorFromContextAttributeName;
// Any value, even false: trailing whitespace gets no background.
extern PL_EXPORT const PLStringRef kQLTrimWhitespaceBackgroundAttributeName;
// A number: glyphs are outlined, with a stroke of so many percent of the font size. Below 0 they are filled
// too.
extern PL_EXPORT const PLStringRef kQLStrokeWidthAttributeName;
extern PL_EXPORT const PLStringRef kQLStrokeColorAttributeName;  // a colour

// The offset and the blur are in pixels, y up, whatever the matrix.
PL_EXPORT KXShadowRef KXShadowCreate(DRSize offset, DRFloat blurRadius, DRColorRef color);

// An object from KXTextEffectsCreate, which draws glyphs in place of the library. Only for text that is drawn
// with other attributes than it has (QLLineDrawWithAttributeOverrides).
extern PL_EXPORT const PLStringRef kKXTextEffectsContextAttributeName;
PL_EXPORT KXTextEffectsRef KXTextEffectsCreate(const KXGlyphDrawing& draw);

// A style is a number: a weight from QLDecorationStyle, and perhaps a pattern. The colours are that of the
// text if not given.
extern PL_EXPORT const PLStringRef kQLUnderlineStyleAttributeName;
extern PL_EXPORT const PLStringRef kQLUnderlineColorAttributeName;
extern PL_EXPORT const PLStringRef kQLStrikethroughStyleAttributeName;
extern PL_EXPORT const PLStringRef kQLStrikethroughColorAttributeName;

// --- Paragraphs and directions

extern PL_EXPORT const PLStringRef kQLParagraphStyleAttributeName;  // a QLParagraphStyle
// One number or an array of them: bidi embeddings (UAX #9) around the text, from the outside in. Each is a
// QLWritingDirection, as if the text stood between LRE or RLE and PDF.
extern PL_EXPORT const PLStringRef kQLWritingDirectionAttributeName;
// A number: the QLWritingDirection of a paragraph that gets none from its style or a strong character.
extern PL_EXPORT const PLStringRef kQLFallbackWritingDirectionAttributeName;
extern PL_EXPORT const PLStringRef kQLVerticalFormsAttributeName;  // a boolean: for vertical lines
// A number from 1 to 4: so many digits stand side by side across a vertical line, if the font has them in
// half, third or quarter width. Otherwise they stand upright one below the other.
extern PL_EXPORT const PLStringRef kQLHorizontalInVerticalFormsAttributeName;

// --- Baselines

extern PL_EXPORT const PLStringRef kQLBaselineOffsetAttributeName;  // a number of points; above 0 is up
extern PL_EXPORT const PLStringRef kQLBaselineClassAttributeName;   // a string: one of those below
// Where the baselines lie, as dictionaries from those names to points above the font's zero line. Text is
// moved so that the baseline of its class meets the same one of the reference.
extern PL_EXPORT const PLStringRef kQLBaselineInfoAttributeName;
extern PL_EXPORT const PLStringRef kQLBaselineReferenceInfoAttributeName;
// A further key of the reference: a QLFont that gives the baselines missing in it. The strings
// "QLBaselineOriginalFont" and "QLBaselineVerticalFont" stand for the text's own font and its vertical form.
extern PL_EXPORT const PLStringRef kQLBaselineReferenceFont;
extern PL_EXPORT const PLStringRef kQLBaselineClassRoman;
extern PL_EXPORT const PLStringRef kQLBaselineClassIdeographicCentered;
extern PL_EXPORT const PLStringRef kQLBaselineClassIdeographicLow;
extern PL_EXPORT const PLStringRef kQLBaselineClassIdeographicHigh;
extern PL_EXPORT const PLStringRef kQLBaselineClassHanging;
extern PL_EXPORT const PLStringRef kQLBaselineClassMath;
extern PL_EXPORT const PLStringRef kQLBaselineClassICFBottom;  // of the ideographic character face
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
