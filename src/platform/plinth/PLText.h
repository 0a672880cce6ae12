// String algorithms: comparison, search, case mapping, grapheme clusters, substrings.
#pragma once

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLString.h"

enum PLStringOptions : uint32_t {
  kPLCompareCaseInsensitive = 1,
  kPLCompareBackwards = 4,
  kPLCompareAnchored = 8,
  kPLCompareLocalized = 32,
  kPLCompareNumerically = 64,
  kPLCompareDiacriticInsensitive = 128,
};

// Less than 0, 0 or above 0. Without options by code units; otherwise by the rules of the locale.
int PLStringCompare(const PLString* a, const PLString* b, uint32_t options);

// {kPLNotFound, 0} when the text does not occur in the range.
PLRange PLStringFind(const PLString* string, std::u16string_view text, PLRange range, uint32_t options);
PLRange PLStringFindCharacterFromSet(const PLString* string, const PLCharacterSet* set, PLRange range,
                                     uint32_t options);
bool PLStringHasPrefix(const PLString* string, std::u16string_view prefix);

// The locale is an identifier such as "tr", or null for rules that suit every language.
TPLRef<PLString> PLStringFoldCase(const PLString* string);
TPLRef<PLString> PLStringLowercase(const PLString* string, const PLString* locale);
TPLRef<PLString> PLStringCapitalize(const PLString* string, const PLString* locale);

TPLRef<PLArray> PLStringSplit(const PLString* string, std::u16string_view separator);
TPLRef<PLString> PLStringJoin(const PLArray* strings, std::u16string_view separator);
TPLRef<PLString> PLStringReplaceAll(const PLString* string, std::u16string_view text,
                                    std::u16string_view with);

// The text as ASCII up to the first character that is none.
std::string PLStringASCIIPrefix(const PLString* string);

TPLRef<PLString> PLStringRemovePercentEscapes(const PLString* string);  // null when they are not valid UTF-8

enum class PLStringCharacterClusterType : int32_t {
  Grapheme = 1,           // UAX #29
  ComposedCharacter = 2,  // for layout: a grapheme with whatever signs and conjuncts stay on its line
  CursorMovement = 3,
  BackwardDeletion = 4,
};
PLRange PLStringGetRangeOfCharacterClusterAtIndex(const PLString* string, PLIndex index,
                                                  PLStringCharacterClusterType type);

// The whole paragraphs that a range touches. Paragraphs end at LF, CR, CR LF and U+2029.
struct PLParagraphBounds {
  PLIndex start;
  PLIndex end;            // after the last paragraph's separator
  PLIndex endOfContents;  // before it
};
PLParagraphBounds PLStringGetParagraphBounds(const PLString* string, PLRange range);
