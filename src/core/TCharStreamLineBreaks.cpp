// Where a line may end: at ICU's opportunities, but for what is left out and added here. Also where
// paragraphs end.
#include <unicode/uchar.h>

#include <algorithm>

#include "core/LineBreakOpportunities.h"
#include "core/TCharStream.h"
#include "platform/plinth/PLLineEnds.h"

namespace {

constexpr auto kComposed = PLStringCharacterClusterType::ComposedCharacter;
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

UChar32 CharacterAt(UText* text, PLIndex index) {
  UTEXT_SETNATIVEINDEX(text, index);
  return UTEXT_NEXT32(text);
}

// The signs that repeat a word stand behind a space in careful Thai, Lao and Khmer.
bool IsRepetition(UChar32 character) {
  return character == 0x0E46 || character == 0x0EC6 || character == 0x17D7;
}

// The full stops of India and its neighbours, behind which lines may end even without a space.
bool IsDanda(UChar32 character) {
  return character != U_SENTINEL && HasLineBreakClass(character, {U_LB_BREAK_AFTER}) &&
         u_hasBinaryProperty(character, UCHAR_TERMINAL_PUNCTUATION);
}

// The sign of a footnote stays with its sentence: "है।¹", "है।*", "है।[१]".
bool CutsFootnoteSign(UText* text, PLIndex index) {
  if (index == 0 || !IsDanda(utext_char32At(text, index - 1))) return false;
  UChar32 next = CharacterAt(text, index);
  if (u_charType(next) == U_START_PUNCTUATION) next = UTEXT_NEXT32(text);
  return U_GET_GC_MASK(next) & (U_GC_N_MASK | U_GC_PO_MASK);
}

// Signs stay with a currency, and it with them, as both do with digits (LB25): "−$5" would read as another
// amount without its minus.
bool CutsAmount(UText* text, PLIndex index) {
  if (!HasLineBreakClass(CharacterAt(text, index), {U_LB_PREFIX_NUMERIC})) return false;
  UTEXT_SETNATIVEINDEX(text, index);
  const UChar32 before = UTEXT_PREVIOUS32(text);
  return before == '-' ? HasLineBreakClass(UTEXT_PREVIOUS32(text), {U_LB_SPACE, U_LB_OPEN_PUNCTUATION})
                       : HasLineBreakClass(before, {U_LB_PREFIX_NUMERIC});
}

bool IsKhmerLetter(UChar32 character) { return character >= 0x1780 && character <= 0x17D3; }

// The last consonant of a Khmer syllable has a bantoc, before which ICU's dictionary may part it from the
// others.
bool CutsKhmerSyllable(UText* text, PLIndex index) {
  constexpr UChar32 kBantoc = 0x17CB;
  return index > 0 && utext_char32At(text, index + 1) == kBantoc &&
         IsKhmerLetter(utext_char32At(text, index - 1));
}

// The sign that repeats a Khmer word is in no word of ICU's dictionary, which then takes the word before it
// for two shorter ones. Without the sign it finds the word.
bool CutsRepeatedWord(const TCharStream& stream, UText* text, PLIndex index, const PLString* locale) {
  constexpr UChar32 kRepetition = 0x17D7;
  constexpr PLIndex kLongest = 24, kWords = 3;  // as far as ICU looks ahead
  if (index == 0 || !IsKhmerLetter(utext_char32At(text, index - 1))) return false;
  PLIndex end = index;
  while (end < index + kLongest && IsKhmerLetter(utext_char32At(text, end))) ++end;
  if (end == index || utext_char32At(text, end) != kRepetition) return false;
  PLIndex start = index;
  for (int word = 0; word < kWords && start > 0; ++word)
    start = PrecedingLineBreak(stream, text, start, locale).value_or(0);
  TCharStream::Buffer buffer;
  const char16_t* const word = stream.LazyCopyChars({stream.start() + start, end - start}, buffer);
  return word && !IsLineBreak({word, size_t(end - start)}, index - start);
}

// ICU's dictionary for Burmese cuts syllables of words that it lacks, among them most of Shan and Mon.
bool CutsBurmeseSyllable(const TCharStream& stream, UText* text, PLIndex index) {
  const UChar32 next = CharacterAt(text, index);
  if (next < 0x1000 || next > 0x109F) return false;
  index += stream.start();
  return stream.GetClusterRangeAtIndex(index, kComposed).location < index;
}

// To UAX #14 a tab is like a hyphen, with which signs, quotation marks and all that follows Hebrew stay. But
// it begins a column, whatever is in that.
bool BeginsColumn(UChar32 next) {
  return !u_isUWhiteSpace(next) && !HasLineBreakClass(next, {U_LB_WORD_JOINER, U_LB_ZWSPACE});
}

// "“Declaration” (United Nations)": from version 15.1 on only an opening quotation mark keeps the bracket.
bool OpensBracketBehindQuotation(UText* text, PLIndex index) {
  if (!HasLineBreakClass(CharacterAt(text, index), {U_LB_OPEN_PUNCTUATION})) return false;
  UTEXT_SETNATIVEINDEX(text, index);
  UChar32 before = ' ';
  while (before == ' ') before = UTEXT_PREVIOUS32(text);
  return before != U_SENTINEL && HasLineBreakClass(before, {U_LB_QUOTATION}) && !CutsQuotation(text, index);
}

// Balinese and Javanese have no spaces; lines end between syllables (LB28a, which ICU has from version 74).
bool IsAksara(UChar32 character) {
  return (character >= 0xA984 && character <= 0xA9B2) || (character >= 0x1B05 && character <= 0x1B33) ||
         (character >= 0x1B45 && character <= 0x1B4C);
}
bool BeginsAksara(UText* text, PLIndex index) {
  const auto isVirama = [](UChar32 character) { return character == 0xA9C0 || character == 0x1B44; };
  const UChar32 before = utext_char32At(text, index - 1);
  if (isVirama(before) || !(IsAksara(before) || U_GET_GC_MASK(before) & U_GC_M_MASK)) return false;
  const bool endsSyllable =
      isVirama(utext_char32At(text, index + 1)) && !IsAksara(utext_char32At(text, index + 2));
  return !endsSyllable;
}

// ICU's own opportunities part the last consonant from its syllable.
bool CutsAksara(UText* text, PLIndex index) {
  const UChar32 before = utext_char32At(text, index - 1);
  return IsAksara(utext_char32At(text, index)) && (IsAksara(before) || U_GET_GC_MASK(before) & U_GC_M_MASK) &&
         !BeginsAksara(text, index);
}

// The last of the opportunities that ICU lacks between two others; the first of these when there is none.
PLIndex LastAddedOpportunity(UText* text, PLIndex first, PLIndex end) {
  UTEXT_SETNATIVEINDEX(text, end);
  UChar32 next = UTEXT_PREVIOUS32(text);
  for (PLIndex index; (index = UTEXT_GETNATIVEINDEX(text)) > first;) {
    const UChar32 before = UTEXT_PREVIOUS32(text);
    if (before == '\t' && BeginsColumn(next)) return index;
    if (before == ' ' || IsAksara(next)) {
      if (before == ' ' ? OpensBracketBehindQuotation(text, index) : BeginsAksara(text, index)) return index;
      UTEXT_SETNATIVEINDEX(text, index);
      UTEXT_PREVIOUS32(text);
    }
    next = before;
  }
  return first;
}

// The last opportunity between two indexes, or the first of these when there is none. Nothing when ICU cannot
// tell.
std::optional<PLIndex> LastOpportunity(const TCharStream& stream, UText* text, PLIndex first, PLIndex end,
                                       const PLString* locale) {
  PLIndex poor = first;  // still better than to cut a word
  for (;;) {
    const std::optional<PLIndex> found = PrecedingLineBreak(stream, text, end, locale);
    if (!found) return found;
    const PLIndex limit = std::max(*found, first), added = LastAddedOpportunity(text, limit, end);
    if (added > limit) return added;
    if (limit == first) return poor;
    if (!CutsBurmeseSyllable(stream, text, limit) && !CutsKhmerSyllable(text, limit) &&
        !CutsRepeatedWord(stream, text, limit, locale) && !CutsAksara(text, limit)) {
      const UChar32 next = CharacterAt(text, limit);
      if (!CutsQuotation(text, limit) && !IsRepetition(next) && !IsDanda(next) &&
          !CutsFootnoteSign(text, limit) && !CutsAmount(text, limit))
        return limit;
      if (poor == first) poor = limit;
    }
    end = limit;
  }
}

}  // namespace

bool HasLineBreakInside(const TCharStream& stream, PLRange range) {
  StreamText text(stream);
  const PLIndex first = range.location - stream.start();
  return text && LastOpportunity(stream, text, first, first + range.length, nullptr).value_or(first) > first;
}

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
    return LastOpportunity(*this, text, first, index, locale);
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
  return GetClusterRangeAtIndex(range.end(), kComposed).location - range.location;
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
