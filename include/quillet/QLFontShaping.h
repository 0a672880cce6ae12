// Shaping and positioning of glyphs by themselves, for programs that lay out text without lines.
#pragma once

#include <quillet/QLFont.h>

#include <functional>

// Called when glyphs come in. Opens room for `length` of them before the one at `location`, and puts back the
// pointers to what has moved. A negative length drops as many at the end.
using QLFontResizeGlyphs =
    std::function<void(PLIndex location, PLIndex length, uint16_t** glyphs, DRSize** advances,
                       DRPoint** positions, PLIndex** stringIndices)>;
using QLFontResizeGlyphsAndAdvances =
    std::function<void(PLIndex location, PLIndex length, uint16_t** glyphs, DRSize** advances)>;

// The options of the two functions that transform glyphs; 0 stands for both.
enum QLFontTransformOptions : uint32_t {
  kQLFontTransformApplyShaping = 0x1,
  kQLFontTransformApplyPositioning = 0x2,
};

// The options of QLFontShapeGlyphs.
enum QLFontShapingOptions : uint32_t {
  kQLFontShapingAppliesKerning = 0x1,
  kQLFontShapingCombinesMarks = 0x2,
  kQLFontShapingRightToLeft = 0x4,  // the glyphs are reversed first
};

extern "C" {
// The glyphs stand for the characters, one each, in the order of the text. Advances, positions and string
// indices are those of the glyphs. The language may be null. Returns how far the first glyph was moved.
// Without `resize` nothing happens.
PL_EXPORT DRSize QLFontShapeGlyphs(QLFontRef font, uint16_t* glyphs, DRSize* advances, DRPoint* positions,
                                   PLIndex* stringIndices, const char16_t* characters, PLIndex count,
                                   uint32_t options, PLStringRef language, const QLFontResizeGlyphs& resize);

// False when the font's rules could not be applied to the end: they may ask for more glyphs than there are.
PL_EXPORT bool QLFontTransformGlyphs(QLFontRef font, uint16_t* glyphs, DRSize* advances, PLIndex count,
                                     uint32_t options);
// Returns how far the first glyph is moved, infinity when it failed. Without a function for more room, glyphs
// are substituted as long as their number stays.
PL_EXPORT DRSize QLFontTransformGlyphsWithLanguage(QLFontRef font, uint16_t* glyphs, DRSize* advances,
                                                   PLIndex count, uint32_t options, PLStringRef language,
                                                   const QLFontResizeGlyphsAndAdvances& resize);

// For other components of a system: the ranges of code points that have a script shaping engine, by OpenType
// script tag, and the class that its engine gives a character. The bits of a class are that engine's own.
PL_EXPORT void _QLEnumerateScriptRanges(
    const std::function<void(uint32_t scriptTag, PLRange characters)>& visit);
PL_EXPORT uint32_t _QLGetCharacterClass(char32_t character);
}
