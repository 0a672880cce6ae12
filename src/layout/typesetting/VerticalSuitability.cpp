// Whether a short text is suitable for upright vertical layout.
#include <quillet/QLTypesetter.h>
#include <unicode/uregex.h>
#include <unicode/ustring.h>

#include <memory>

#include "platform/plinth/PLText.h"

namespace {

struct CloseExpression {
  void operator()(URegularExpression* expression) const { uregex_close(expression); }
};
using Expression = std::unique_ptr<URegularExpression, CloseExpression>;

// Characters that are rotated there, or belong to scripts that are not written vertically. ICU's expressions
// hold the text that they are used on, so each use has a copy.
Expression NonCJKExpression() {
  // Compiled on the first call and kept from then on. If that fails, the clone is null, ICU's
  // calls on it report errors, and any text that is not empty is refused.
  static const URegularExpression* const expression = [] {
    constexpr char16_t kPattern[] =
        u"[^  [[\\p{Hani}\\p{Hira}\\p{Kana}\\p{Hang}]--\\p{vo=R}]  \\u3099\\u309A  \\p{Block=Katakana}  "
        u"[[\\p{Block=Halfwidth_and_Fullwidth_Forms}\\p{Punctuation}]--\\p{vo=R}]  \\uFF0D  "
        u"[\\p{gc=Zs}--\\u1680]]+";
    UErrorCode status = U_ZERO_ERROR;
    return uregex_open(kPattern, -1, UREGEX_COMMENTS, nullptr, &status);
  }();
  UErrorCode status = U_ZERO_ERROR;
  return Expression(uregex_clone(expression, &status));
}

bool IsSingleEmoji(std::u16string_view text) {
  return u_stringHasBinaryProperty(text.data(), int32_t(text.size()), UCHAR_RGI_EMOJI);
}

// Each match is the longest stretch of characters outside the pattern's set, and passes only if it
// is one emoji as a whole. The letter A matches and is no emoji, so the answer is false; an
// ideograph gives no match, so it is true.
bool StandsUpright(std::u16string_view text, PLRange cluster, URegularExpression* nonCJK) {
  UErrorCode status = U_ZERO_ERROR;
  uregex_setRegion(nonCJK, int32_t(cluster.location), int32_t(cluster.end()), &status);
  while (uregex_findNext(nonCJK, &status)) {
    const auto start = size_t(uregex_start(nonCJK, 0, &status)), end = size_t(uregex_end(nonCJK, 0, &status));
    if (U_FAILURE(status) || !IsSingleEmoji(text.substr(start, end - start))) return false;
  }
  // The loop also ends when ICU reports an error, which must not count as suitable.
  return U_SUCCESS(status);
}

}  // namespace

// A maxCount of 0 sets no limit, and empty text is suitable. ICU's offsets have 32 bits, hence the
// bound on the length.
bool QLStringIsSuitableForVerticalLayout(PLStringRef string, PLIndex maxCount) {
  if (!string || maxCount < 0 || string->length() > INT32_MAX) return false;
  const std::u16string_view text = string->view();
  const Expression nonCJK = NonCJKExpression();
  UErrorCode status = U_ZERO_ERROR;
  uregex_setText(nonCJK.get(), text.data(), int32_t(text.size()), &status);
  PLIndex count = 0;
  for (PLIndex index = 0; index < string->length(); ++count) {
    const PLRange cluster = PLStringGetRangeOfCharacterClusterAtIndex(
        string, index, PLStringCharacterClusterType::ComposedCharacter);
    // With a maxCount of 2, the third cluster finds a count of 2 and the whole text is refused.
    if ((maxCount > 0 && count == maxCount) || !StandsUpright(text, cluster, nonCJK.get())) return false;
    index = cluster.end();
  }
  return true;
}
