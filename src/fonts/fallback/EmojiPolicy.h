// Emoji presentation or text presentation (UTS #51), for characters that have both.
#pragma once

#include <quillet/QLSettings.h>

#include <string_view>

struct PLString;

// "en-u-em-emoji", or a language with the script "Zsye" for emoji or "Zsym" for text.
QLEmojiPolicy GetEmojiPolicyFromLocale(const PLString* locale);
// As its variation selectors, ZWJs and skin tone modifiers say.
QLEmojiPolicy EmojiPolicyOfText(std::u16string_view text);
// The default presentation of its first character.
QLEmojiPolicy UsualEmojiPolicyOfText(std::u16string_view text);
