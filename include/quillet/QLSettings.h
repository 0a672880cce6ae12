// Settings of the calling thread. Each function returns the value that it replaces.
#pragma once

#include <plinth/PLBase.h>

#include <cstdint>

// The presentation of characters that have both a text and an emoji form (UTS #51). Without a variation
// selector the text's own font draws what it has, in black and white for one: so "😀" may be an outline beside
// a coloured "🙂".
enum QLEmojiPolicy : uint32_t {
  kQLEmojiPolicyDefault = 0,  // as variation selectors, the character and the language say
  kQLEmojiPolicyText = 1,
  kQLEmojiPolicyEmoji = 2,
};

extern "C" {
// The size of fonts that are made without one; 12 at first.
PL_EXPORT double QLFontSwapDefaultSize(double size);
// By how much a line may be wider than the room it is given; 0.0002 at first.
PL_EXPORT double QLSwapLineBreakEpsilon(double epsilon);
// The share of ascent plus descent that QLFontGetDefaultAscent adds for fonts whose accents reach above their
// ascent; 0.2 at first. A value of 0 stands for 0.2 too.
PL_EXPORT double QLFontSwapDefaultLineHeightAdjustment(double adjustment);
PL_EXPORT QLEmojiPolicy QLFontSwapEmojiPolicy(QLEmojiPolicy policy);

// For frameworks that build on this library.
PL_EXPORT bool _QLSwapAllDescriptorsFallbackDisabled(bool disabled);
PL_EXPORT void _QLForceLocaleChange();  // tells every cache, in all threads, that the locale changed
}
