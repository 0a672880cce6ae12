// Characters that a font can show with the glyph of another one, such as the no-break space with that of the
// space, or the sign of the ohm with the letter that it is canonically equivalent to.
#pragma once

#include "platform/plinth/PLCharacterSet.h"

struct SynthesizedCharacter {
  char16_t character;
  char16_t substitutes[2];  // the first that the font has; 0: none
};
inline constexpr SynthesizedCharacter kSynthesizedCharacters[] = {
    {u'\t', {u' '}},
    {u'\n', {u' '}},
    {u'\r', {u' '}},
    {0x00A0, {u' '}},
    {0x037E, {u';'}},
    {0x0387, {0x00B7}},
    {0x2010, {u'-'}},
    {0x2011, {0x2010, u'-'}},
    {0x2028, {u' '}},
    {0x2029, {u' '}},
    {0x202F, {0x2009, 0x2005}},
    {0x2060, {0x200B, 0xFEFF}},
    {0x2126, {0x03A9}},
    {0x212A, {u'K'}},
    {0x212B, {0x00C5}},
    {0xA789, {u':'}},
    {0xFEFF, {0x200B}},
};

// Adds those that a font with these characters can show too.
void AddSynthesizedCharactersToCharacterSet(PLMutableCharacterSet& characters);
