// Paragraph styles: how the lines of a paragraph are set.
//
//   const QLTextAlignment alignment = QLTextAlignment::Right;
//   const double indent = 18;
//   const QLParagraphStyleSetting settings[] = {
//       {QLParagraphStyleSpecifier::Alignment, sizeof alignment, &alignment},
//       {QLParagraphStyleSpecifier::FirstLineHeadIndent, sizeof indent, &indent},
//   };
//   QLParagraphStyleRef style = QLParagraphStyleCreate(settings, 2);
//
// The attribute kQLParagraphStyleAttributeName gives a style to text. Each line takes the one at its start,
// so give it to whole paragraphs.
#pragma once

#include <plinth/PLBase.h>
#include <quillet/QLLanguage.h>
#include <quillet/QLTextTab.h>

#include <cstddef>

using QLParagraphStyleRef = const struct QLParagraphStyle*;

// Lengths are doubles, in points.
enum class QLParagraphStyleSpecifier : uint32_t {
  Alignment = 0,            // QLTextAlignment; natural at first
  FirstLineHeadIndent = 1,  // of the first line's start
  HeadIndent = 2,           // of the other lines' start
  TailIndent = 3,           // of every line's end; at or below 0 from the far margin
  TabStops = 4,             // PLArrayRef of tab stops in rising order; at first 12, one every 28 points
  DefaultTabInterval = 5,   // between stops beyond those; 0 for none
  LineBreakMode = 6,        // QLLineBreakMode
  LineHeightMultiple = 7,   // a factor for the height of lines; 0 changes nothing
  MaximumLineHeight = 8,    // 0 for no limit
  MinimumLineHeight = 9,
  LineSpacing = 10,  // the same as MinimumLineSpacing
  ParagraphSpacing = 11,
  ParagraphSpacingBefore = 12,
  BaseWritingDirection = 13,  // QLWritingDirection; natural at first
  MaximumLineSpacing = 14,    // between lines; 10,000,000 at first
  MinimumLineSpacing = 15,
  LineSpacingAdjustment = 16,  // added between lines
  LineBoundsOptions = 17,      // uint64_t, of QLLineBoundsOptions: what may hang over the margins
};

enum class QLLineBreakMode : uint8_t {
  WordWrapping = 0,
  CharWrapping = 1,
  Clipping = 2,
  TruncatingHead = 3,
  TruncatingTail = 4,
  TruncatingMiddle = 5,
};

enum class QLWritingDirection : int8_t {
  Natural = -1,  // that of the first strong character (UAX #9)
  LeftToRight = 0,
  RightToLeft = 1,
};

struct QLParagraphStyleSetting {
  QLParagraphStyleSpecifier specifier;
  size_t valueSize;  // a length may also be a float
  const void* value;
};

extern "C" {
PL_EXPORT PLTypeID QLParagraphStyleGetTypeID();
// Settings of the wrong size are left out. Without any the style is that of text without a style.
PL_EXPORT QLParagraphStyleRef QLParagraphStyleCreate(const QLParagraphStyleSetting* settings, size_t count);
PL_EXPORT QLParagraphStyleRef QLParagraphStyleCreateCopy(QLParagraphStyleRef style);
// False, and nothing written, when the buffer is too small. Tab stops are not the caller's to release.
PL_EXPORT bool QLParagraphStyleGetValueForSpecifier(QLParagraphStyleRef style,
                                                    QLParagraphStyleSpecifier specifier, size_t bufferSize,
                                                    void* buffer);

// Whose rules place Chinese and Japanese punctuation. Set it before other threads see the style.
PL_EXPORT QLCompositionLanguage QLParagraphStyleGetCompositionLanguage(QLParagraphStyleRef style);
PL_EXPORT void QLParagraphStyleSetCompositionLanguage(QLParagraphStyleRef style,
                                                      QLCompositionLanguage language);
// What suits text in the language; for null what suits the user.
PL_EXPORT QLCompositionLanguage QLParagraphStyleGetCompositionLanguageForLanguage(PLStringRef language);
}
