// Whether characters that are both text and emoji appear as the one or the other.
#pragma once

#include <quillet/QLSettings.h>

#include <string_view>

struct PLString;

// "en-u-em-emoji", or a language with the script "Zsye" for emoji or "Zsym" for text.
QLEmojiPolicy GetEmojiPolicyFromLocale(const PLString* locale);
// As its selectors, joiners and skin tones say.
QLEmojiPolicy EmojiPolicyOfText(std::u16string_view text);
// As its first character appears without any of those.
QLEmojiPolicy UsualEmojiPolicyOfText(std::u16string_view text);
