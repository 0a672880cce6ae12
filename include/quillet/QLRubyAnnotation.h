// Ruby: small text beside a base text, which gives its reading or explains it. The annotation is an attribute
// of the base characters (kQLRubyAnnotationAttributeName). Adjacent characters with the same annotation
// object are one base, whatever their fonts and other attributes; the ruby takes its style from the first.
//
// A line ends before or after a base. One that is cut inside the base all the same has no ruby there.
#pragma once

#include <plinth/PLAttributedString.h>
#include <quillet/QLLine.h>

using QLRubyAnnotationRef = const struct QLRubyAnnotation*;

// How the narrower of ruby and base stands against the wider.
enum class QLRubyAlignment : uint8_t {
  Auto = 0,  // as DistributeSpace
  Start = 1,
  Center = 2,
  End = 3,
  DistributeLetter = 4,  // space between the characters, none at the ends
  DistributeSpace = 5,   // and half of that space at each end; Latin and other words are centred
  Unmoved = 6,
  Invalid = 255,
};

// On which sides ruby that is wider than its base may reach over other text, by a quarter of the font size.
enum class QLRubyOverhang : uint8_t { Auto = 0, Start = 1, End = 2, Neither = 3, Invalid = 255 };

enum class QLRubyPosition : uint8_t {
  Before = 0,          // above a horizontal line, right of a vertical one
  After = 1,           // below, or left
  InterCharacter = 2,  // in a column right of the base, as Bopomofo is
  Inline = 3,          // in the line, after the base
  ToneMark = 5,        // of inter-character ruby; only for QLRunCopyRubyAnnotationLineForPosition
};
constexpr int kQLRubyPositionCount = 4;

extern "C" {
// --- Among the attributes of an annotation

// A number: the size of the ruby font as a part of the base's. 0.5 without it.
extern PL_EXPORT const PLStringRef kQLRubyAnnotationSizeFactorAttributeName;
// A boolean. True makes the font smaller where ruby would be wider than its base, each character counted as
// an em.
extern PL_EXPORT const PLStringRef kQLRubyAnnotationScaleToFitAttributeName;
extern PL_EXPORT const PLStringRef kQLRubyAnnotationDrawBaseTextAttributeName;  // a boolean; true without it

PL_EXPORT PLTypeID QLRubyAnnotationGetTypeID();
// A text, or null, for each position. They take font and colours from the base.
PL_EXPORT QLRubyAnnotationRef QLRubyAnnotationCreate(QLRubyAlignment alignment, QLRubyOverhang overhang,
                                                     double sizeFactor,
                                                     const PLStringRef texts[kQLRubyPositionCount]);
// The attributes, which may be null, give font, colours, language and spacing of the text. A font keeps its
// size.
PL_EXPORT QLRubyAnnotationRef QLRubyAnnotationCreateWithAttributes(QLRubyAlignment alignment,
                                                                   QLRubyOverhang overhang,
                                                                   QLRubyPosition position,
                                                                   PLStringRef string,
                                                                   PLDictionaryRef attributes);
// The attributes of the annotation are those of the first character. Ruby within the string is ignored.
PL_EXPORT QLRubyAnnotationRef QLRubyAnnotationCreateWithAttributedString(QLRubyAlignment alignment,
                                                                         QLRubyOverhang overhang,
                                                                         QLRubyPosition position,
                                                                         PLAttributedStringRef string);
PL_EXPORT QLRubyAnnotationRef QLRubyAnnotationCreateCopy(QLRubyAnnotationRef annotation);  // not equal to it

PL_EXPORT QLRubyAlignment QLRubyAnnotationGetAlignment(QLRubyAnnotationRef annotation);
PL_EXPORT QLRubyOverhang QLRubyAnnotationGetOverhang(QLRubyAnnotationRef annotation);
PL_EXPORT double QLRubyAnnotationGetSizeFactor(QLRubyAnnotationRef annotation);
// Null for annotations that were made of an attributed string.
PL_EXPORT PLStringRef QLRubyAnnotationGetTextForPosition(QLRubyAnnotationRef annotation,
                                                         QLRubyPosition position);

// The ruby of a run as it was laid out, or null; of a base of several runs the rightmost has it. The
// positions of its glyphs count from the origin of the run's line; those of inter-character ruby beside
// horizontal text are to be turned a quarter to the right.
PL_EXPORT QLLineRef QLRunCopyRubyAnnotationLineForPosition(QLRunRef run, QLRubyPosition position);
}
