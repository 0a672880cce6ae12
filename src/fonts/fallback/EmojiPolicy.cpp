#include "fonts/fallback/EmojiPolicy.h"

#include <strings.h>
#include <unicode/uchar.h>
#include <unicode/uloc.h>

#include "platform/plinth/PLText.h"
#include "platform/plinth/PLUnicode.h"

namespace {

struct Words {
  std::string_view emoji, text;
};

// A part of a language identifier as ICU writes it into a buffer. Longer ones than "emoji" are no words of
// ours.
template <class Get>
QLEmojiPolicy PolicyIn(const Get& get, const Words& words) {
  char part[6];
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length = get(part, int32_t(sizeof part), &status);
  if (U_FAILURE(status)) return kQLEmojiPolicyDefault;
  const auto is = [&](std::string_view word) {
    return size_t(length) == word.size() && strncasecmp(part, word.data(), word.size()) == 0;
  };
  return is(words.emoji) ? kQLEmojiPolicyEmoji : is(words.text) ? kQLEmojiPolicyText : kQLEmojiPolicyDefault;
}

}  // namespace

QLEmojiPolicy GetEmojiPolicyFromLocale(const PLString* locale) {
  if (!locale) return kQLEmojiPolicyDefault;
  const std::string identifier = PLStringASCIIPrefix(locale);
  const QLEmojiPolicy ofScript =
      PolicyIn([&](char* part, int32_t size,
                   UErrorCode* status) { return uloc_getScript(identifier.c_str(), part, size, status); },
               {"Zsye", "Zsym"});
  if (ofScript != kQLEmojiPolicyDefault) return ofScript;
  return PolicyIn(
      [&](char* part, int32_t size, UErrorCode* status) {
        return uloc_getKeywordValue(identifier.c_str(), "em", part, size, status);
      },
      {"emoji", "text"});
}

QLEmojiPolicy EmojiPolicyOfText(std::u16string_view text) {
  for (size_t i = 0; i < text.size();) {
    const char32_t character = PLNextCodePoint(text, i);
    if (character == kTextSelector) return kQLEmojiPolicyText;
    if (character == kZWJ || character == kEmojiSelector || PLIsSkinTone(character))
      return kQLEmojiPolicyEmoji;
  }
  return kQLEmojiPolicyDefault;
}

QLEmojiPolicy UsualEmojiPolicyOfText(std::u16string_view text) {
  if (text.empty()) return kQLEmojiPolicyDefault;
  size_t index = 0;
  const char32_t first = PLNextCodePoint(text, index);
  if (u_hasBinaryProperty(UChar32(first), UCHAR_EMOJI_PRESENTATION)) return kQLEmojiPolicyEmoji;
  // Parts of emoji ZWJ sequences for people; alone they are text symbols.
  const bool isSign = first == U'\u2640' || first == U'\u2642' || first == U'\u2695';
  return isSign ? kQLEmojiPolicyText : kQLEmojiPolicyDefault;
}
