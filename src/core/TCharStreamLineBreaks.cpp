// Where a line may end: at ICU's opportunities, but for the exceptions that are made here. Also where
// paragraphs end.
#include <unicode/uchar.h>

#include <algorithm>

#include "core/LineBreakOpportunities.h"
#include "core/TCharStream.h"
#include "platform/plinth/PLLineEnds.h"

namespace {

constexpr char32_t kLeftToRightMark = 0x200E;
constexpr char32_t kRightToLeftMark = 0x200F;

// ICU's access to a stream's text for the length of a scope.
class StreamText {
 public:
  explicit StreamText(const TCharStream& stream) : fOpen(stream.OpenUText(&fText)) {}
  ~StreamText() {
    if (fOpen) utext_close(&fText);
  }
  StreamText(const StreamText&) = delete;
  StreamText& operator=(const StreamText&) = delete;

  operator UText*() { return fOpen ? &fText : nullptr; }

 private:
  UText fText = UTEXT_INITIALIZER;
  bool fOpen;
};

// Past the LF of a CR LF whose CR has been read; a CR that stands alone ends the line itself.
PLIndex AfterCarriageReturn(UText* text) {
  const int64_t index = UTEXT_GETNATIVEINDEX(text);
  return UTEXT_NEXT32(text) == '\n' ? index + 1 : index;
}

bool HasLineBreakClass(UChar32 character, std::initializer_list<ULineBreak> classes) {
  const auto own = ULineBreak(u_getIntPropertyValue(character, UCHAR_LINE_BREAK));
  return character == U_SENTINEL || std::ranges::find(classes, own) != classes.end();
}

// Quotation marks stay with what they quote, also behind a space: "« Non », dit-il" (UAX #14, LB15a and
// LB15b, which ICU has from version 74).
bool CutsQuotation(UText* text, PLIndex index) {
  UTEXT_SETNATIVEINDEX(text, index);
  if (u_charType(UTEXT_NEXT32(text)) == U_FINAL_PUNCTUATION &&
      HasLineBreakClass(
          UTEXT_NEXT32(text),
          {U_LB_SPACE, U_LB_GLUE, U_LB_WORD_JOINER, U_LB_CLOSE_PUNCTUATION, U_LB_QUOTATION,
           U_LB_CLOSE_PARENTHESIS, U_LB_EXCLAMATION, U_LB_INFIX_NUMERIC, U_LB_BREAK_SYMBOLS,
           U_LB_MANDATORY_BREAK, U_LB_CARRIAGE_RETURN, U_LB_LINE_FEED, U_LB_NEXT_LINE, U_LB_ZWSPACE}))
    return true;
  UTEXT_SETNATIVEINDEX(text, index);
  UChar32 before = ' ';
  while (before == ' ') before = UTEXT_PREVIOUS32(text);
  return u_charType(before) == U_INITIAL_PUNCTUATION &&
         HasLineBreakClass(
             UTEXT_PREVIOUS32(text),
             {U_LB_SPACE, U_LB_GLUE, U_LB_OPEN_PUNCTUATION, U_LB_QUOTATION, U_LB_MANDATORY_BREAK,
              U_LB_CARRIAGE_RETURN, U_LB_LINE_FEED, U_LB_NEXT_LINE, U_LB_ZWSPACE});
}

}  // namespace

PLRange TCharStream::GetRangeOfParagraphSeparatorAtIndex(PLIndex index) const {
  StreamText text(*this);
  if (!text) return {index, 0};
  const PLIndex at = index - start();
  switch (utext_char32At(text, at)) {
    case 0x2029:
      return {index, 1};
    case '\r':
      return {index, utext_char32At(text, at + 1) == '\n' ? 2 : 1};
    case '\n':
      return at > 0 && utext_char32At(text, at - 1) == '\r' ? PLRange{index - 1, 2} : PLRange{index, 1};
    default:
      return {index, 0};
  }
}

PLIndex TCharStream::FindLineBreak(PLRange range, bool breakInWhitespace, const PLString* locale) const {
  if (range.length <= 0) return 0;
  StreamText text(*this);
  if (!text) return range.length;

  const PLIndex first = range.location - start(), end = first + range.length;
  if (breakInWhitespace) {
    utext_setNativeIndex(text, end - 1);
    return FindLineBreakInWhitespace(text) - first;
  }
  if (end >= length()) return length() - first;

  const auto opportunityBefore = [&](PLIndex index) {
    const std::optional<PLIndex> last = PrecedingLineBreak(*this, text, index, locale);
    for (auto found = last; found && *found > first;
         found = PrecedingLineBreak(*this, text, *found, locale)) {
      if (!CutsQuotation(text, *found)) return found;
    }
    return last;
  };
  const UChar32 next = utext_next32From(text, end);  // the character that has no room
  const PLIndex afterNext = utext_getNativeIndex(text);
  if (next == '\r') return AfterCarriageReturn(text) - first;
  if (PLEndsLine(char32_t(next))) return afterNext - first;
  if (next == kLeftToRightMark || next == kRightToLeftMark || u_isWhitespace(next) ||
      u_charType(next) == U_SPACE_SEPARATOR) {
    const PLIndex behind = FindLineBreakInWhitespace(text), afterBehind = utext_getNativeIndex(text);
    if (behind == afterBehind || utext_char32At(text, behind) == '\t') return behind - first;
    // Some punctuation stays with the word before it, even behind a space: "Non !"
    const std::optional<PLIndex> opportunity = opportunityBefore(afterBehind);
    return (opportunity && *opportunity > first ? *opportunity : behind) - first;
  }

  const std::optional<PLIndex> opportunity = opportunityBefore(afterNext);
  if (!opportunity) return range.length;
  if (*opportunity > first && *opportunity > PassInvisible(*this, range.location) - start())
    return *opportunity - first;

  // A quotation is cut at a space before a word is, though ICU has no opportunity there from version 74 on.
  for (PLIndex at = end; at > first; --at) {
    if (utext_char32At(text, at - 1) == ' ' && CutsQuotation(text, at)) return at - first;
  }

  // Where the line is too narrow even for its first letter, white space behind that needs no room either.
  const PLIndex afterLetter = EndOfFirstLetter(*this, range.location);
  if (range.end() < afterLetter)
    return FindLineBreak({range.location, afterLetter - range.location}, false, locale);
  return GetClusterRangeAtIndex(range.end(), PLStringCharacterClusterType::ComposedCharacter).location -
         range.location;
}

PLIndex TCharStream::FindLineBreakInWhitespace(UText* text) {
  for (;;) {
    const PLIndex index = UTEXT_GETNATIVEINDEX(text);
    const UChar32 character = UTEXT_NEXT32(text);
    if (character == U_SENTINEL) return index;
    if (character == '\r') return AfterCarriageReturn(text);
    if (PLEndsLine(char32_t(character))) return UTEXT_GETNATIVEINDEX(text);
    // Invisible characters, such as the end of an isolate, begin no line of their own.
    if (u_charType(character) != U_SPACE_SEPARATOR &&
        !u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
      return index;
  }
}
