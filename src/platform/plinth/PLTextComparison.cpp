// String collation and search.
#include <unicode/ucol.h>
#include <unicode/unorm2.h>
#include <unicode/ustring.h>

#include <algorithm>
#include <cstdint>
#include <vector>

#include "platform/plinth/PLLocale.h"
#include "platform/plinth/PLPerThread.h"
#include "platform/plinth/PLText.h"
#include "platform/plinth/PLUnicode.h"

namespace {

constexpr uint32_t kFolding = kPLCompareCaseInsensitive | kPLCompareDiacriticInsensitive;
// PLStringFind tests for this location before it adds the range's start, so a miss is never
// shifted into a valid looking place.
constexpr PLRange kNowhere{kPLNotFound, 0};

// ICU's collators for the user's first language, one for each way to compare.
class Collators {
 public:
  ~Collators() { close(); }

  // Opens a collator when its combination of options is first asked for, and drops them all once
  // the locale's change count has moved. The pointer still belongs to this object and may be
  // closed by a later call, so callers must not keep it. A failed open leaves the slot null and is
  // tried again next time.
  const UCollator* get(uint32_t options) {
    const uint32_t changeCount = PLLocaleGetChangeCount();
    if (changeCount != fChangeCount) close();
    fChangeCount = changeCount;
    UCollator*& collator = fCollators[indexOf(options)];
    if (!collator) collator = Open(options);
    return collator;
  }

 private:
  // Each option that alters a collator is one bit of the index: ignoring case and comparing
  // numerically gives 1 + 4 = 5. Other options do not count, so a merely localized comparison uses
  // slot 0. A fourth such option would need sixteen slots.
  static size_t indexOf(uint32_t options) {
    return size_t(options & kPLCompareCaseInsensitive ? 1 : 0) +
           size_t(options & kPLCompareDiacriticInsensitive ? 2 : 0) +
           size_t(options & kPLCompareNumerically ? 4 : 0);
  }

  static UCollator* Open(uint32_t options) {
    const TPLRef<PLArray> languages = PLLocaleCopyPreferredLanguages();
    const PLString* language = languages->count() > 0 ? languages->at<PLString>(0) : nullptr;
    UErrorCode status = U_ZERO_ERROR;
    UCollator* collator = ucol_open(language ? language->utf8().c_str() : "", &status);
    if (U_FAILURE(status)) return nullptr;
    const bool anyCase = options & kPLCompareCaseInsensitive;
    if (options & kPLCompareDiacriticInsensitive) {
      // Primary strength ignores both marks and case, so "é", "e" and "E" are equal. When only
      // marks are to be ignored, the case level brings back the difference between "e" and "E".
      ucol_setStrength(collator, UCOL_PRIMARY);
      if (!anyCase) ucol_setAttribute(collator, UCOL_CASE_LEVEL, UCOL_ON, &status);
    } else if (anyCase) {
      // Secondary strength still tells "e" from "é" but no longer "e" from "E".
      ucol_setStrength(collator, UCOL_SECONDARY);
    }
    if (options & kPLCompareNumerically)
      ucol_setAttribute(collator, UCOL_NUMERIC_COLLATION, UCOL_ON, &status);
    return collator;
  }

  // Clearing each slot matters as much as closing it: get() reopens only the null ones.
  void close() {
    for (UCollator*& collator : fCollators) {
      if (collator) ucol_close(collator);
      collator = nullptr;
    }
  }

  uint32_t fChangeCount = 0;
  UCollator* fCollators[8] = {};
};

// ICU takes int32_t lengths, so of a longer string only the first INT32_MAX units are compared.
int32_t CollatedLength(const PLString& string) {
  return int32_t(std::min<PLIndex>(string.length(), INT32_MAX));
}

// A text with its case and marks taken away, as told, and where each unit of it comes from.
struct FoldedText {
  // Folds one code point at a time and gives every unit it produced the index where that code
  // point began. Ignoring case, "Straße" becomes "strasse" with the origins 0, 1, 2, 3, 4, 4, 5. A
  // mark that is dropped adds no unit and so no origin.
  FoldedText(std::u16string_view source, uint32_t options) {
    text.reserve(source.size());
    origins.reserve(source.size());
    for (size_t at = 0; at < source.size();) {
      const size_t origin = at;
      append(PLNextCodePoint(source, at), options);
      // Only the newly added entries take this value, which keeps both containers equally long.
      origins.resize(text.size(), PLIndex(origin));
    }
  }

  // Whether a character of the source begins at this unit, and so may a match, or end before it.
  bool isBorder(size_t at) const { return at == 0 || at == text.size() || origins[at] != origins[at - 1]; }

  std::u16string text;
  std::vector<PLIndex> origins;

 private:
  void append(char32_t character, uint32_t options) {
    // ASCII has no decomposition and its capitals lie 0x20 below the small letters, so ICU is not
    // needed here.
    if (character < 0x80) {
      const bool lowers = (options & kPLCompareCaseInsensitive) && character >= 'A' && character <= 'Z';
      text += char16_t(lowers ? character + 0x20 : character);
    } else if (options & kPLCompareDiacriticInsensitive) {
      appendWithoutMarks(character, options);
    } else {
      appendCased(character, options);
    }
  }

  // Splits the character into its base and marks, then keeps the pieces with combining class 0:
  // "é" leaves "e", and a mark standing alone leaves nothing.
  void appendWithoutMarks(char32_t character, uint32_t options) {
    UErrorCode status = U_ZERO_ERROR;
    const UNormalizer2* normalizer = unorm2_getNFDInstance(&status);
    char16_t pieces[32];
    int32_t length = unorm2_getDecomposition(normalizer, UChar32(character), pieces, 32, &status);
    // A negative length means that the character has no decomposition, so it stands as its own
    // single piece.
    if (length < 0 || U_FAILURE(status)) length = int32_t(PLEncodeUTF16(character, pieces));
    const std::u16string_view all(pieces, size_t(length));
    for (size_t at = 0; at < all.size();) {
      const char32_t piece = PLNextCodePoint(all, at);
      if (unorm2_getCombiningClass(normalizer, UChar32(piece)) == 0) appendCased(piece, options);
    }
  }

  void appendCased(char32_t character, uint32_t options) {
    char16_t units[2];
    const size_t length = PLEncodeUTF16(character, units);
    char16_t folded[8];
    UErrorCode status = U_ZERO_ERROR;
    int32_t count = 0;
    // Folding may lengthen a character, as "ß" to "ss". When case counts, or ICU fails, the count
    // or status sends the original units on instead.
    if (options & kPLCompareCaseInsensitive) {
      count = u_strFoldCase(folded, 8, units, int32_t(length), U_FOLD_CASE_DEFAULT, &status);
    }
    text.append(count > 0 && U_SUCCESS(status) ? std::u16string_view(folded, size_t(count))
                                               : std::u16string_view(units, length));
  }
};

// The next place, from `start` on, where the text occurs; from the end on when searching backwards.
size_t Occurrence(std::u16string_view in, std::u16string_view text, size_t start, uint32_t options) {
  const bool backwards = options & kPLCompareBackwards;
  if (!(options & kPLCompareAnchored)) return backwards ? in.rfind(text, start) : in.find(text, start);
  if (text.size() > in.size()) return std::u16string_view::npos;
  // An anchored search has one possible place. With 10 units and a text of 3 that is 7 when going
  // backwards, else 0.
  const size_t anchor = backwards ? in.size() - text.size() : 0;
  // FindFolded calls again after rejecting a match. Once its start has moved past the anchor, the
  // same place must not be returned again, or its loop would not end.
  const bool isNew = backwards ? start >= anchor : start <= anchor;
  return isNew && in.substr(anchor, text.size()) == text ? anchor : std::u16string_view::npos;
}

PLRange FindFolded(std::u16string_view in, std::u16string_view text, uint32_t options) {
  const FoldedText wanted(text, options);
  // A text made only of marks can fold to nothing, which would otherwise be found everywhere.
  if (wanted.text.empty()) return kNowhere;
  const FoldedText folded(in, options);
  const bool backwards = options & kPLCompareBackwards;
  size_t at = backwards ? std::u16string_view::npos : 0;
  while ((at = Occurrence(folded.text, wanted.text, at, options)) != std::u16string_view::npos) {
    const size_t end = at + wanted.text.size();
    // A match may not split a character of the source. Searching for "s" in "ß" hits both units of
    // the folded "ss", but each hit has one edge inside the character and is passed over.
    if (folded.isBorder(at) && folded.isBorder(end)) {
      const PLIndex start = folded.origins[at];
      // The match ends where the next kept character begins, so dropped marks belong to it: "e"
      // found in "e" plus U+0301 has length 2, not 1.
      return {start, (end == folded.text.size() ? PLIndex(in.size()) : folded.origins[end]) - start};
    }
    // Stepping back from 0 would wrap to npos, which rfind takes as the end of the text, and the
    // search would start over.
    if (backwards && at == 0) break;
    // Adding size_t(-1) wraps around and so subtracts one.
    at += backwards ? size_t(-1) : 1;
  }
  return kNowhere;
}

}  // namespace

int PLStringCompare(const PLString* a, const PLString* b, uint32_t options) {
  // Null sorts before any string, and two nulls are equal.
  if (!a || !b) return int(a != nullptr) - int(b != nullptr);
  if (a == b) return 0;
  const UCollator* collator = options & (kFolding | kPLCompareLocalized | kPLCompareNumerically)
                                  ? PLPerThread<Collators>().get(options)
                                  : nullptr;
  // Without options that need a collator, or when none could be opened, the order is that of the
  // UTF-16 units.
  if (!collator) return a->view().compare(b->view());
  return ucol_strcoll(collator, a->units(), CollatedLength(*a), b->units(), CollatedLength(*b));
}

// Searches only inside the range and returns a location counted from the start of the whole
// string. An empty text is never found. The length can differ from that of the text when case or
// marks are ignored.
PLRange PLStringFind(const PLString* string, std::u16string_view text, PLRange range, uint32_t options) {
  if (!string || text.empty() || !range.isWithin(string->length())) return kNowhere;
  const std::u16string_view in = string->view(range);
  PLRange found;
  if (options & kFolding) {
    found = FindFolded(in, text, options);
  } else {
    const size_t at = Occurrence(in, text, options & kPLCompareBackwards ? in.size() : 0, options);
    found = at == std::u16string_view::npos ? kNowhere : PLRange{PLIndex(at), PLIndex(text.size())};
  }
  return found.location == kPLNotFound ? found : PLRange{range.location + found.location, found.length};
}

PLRange PLStringFindCharacterFromSet(const PLString* string, const PLCharacterSet* set, PLRange range,
                                     uint32_t options) {
  if (!string || !set || !range.isWithin(string->length())) return kNowhere;
  const std::u16string_view in = string->view(range);
  const bool backwards = options & kPLCompareBackwards;
  // The count of units already looked at, from whichever end the search began.
  for (size_t done = 0; done < in.size();) {
    size_t at = done;
    if (backwards) {
      at = in.size() - done - 1;
      // Seen from the back, a pair shows its low half first. Stepping to the high half lets
      // PLNextCodePoint read the whole character, and the result then covers both units.
      if (at > 0 && PLIsLowSurrogate(in[at]) && PLIsHighSurrogate(in[at - 1])) --at;
    }
    size_t end = at;
    if (set->contains(PLNextCodePoint(in, end))) return {range.location + PLIndex(at), PLIndex(end - at)};
    // Anchored, only the first character is tried, or the last one when going backwards.
    if (options & kPLCompareAnchored) break;
    done = backwards ? in.size() - at : end;
  }
  return kNowhere;
}

bool PLStringHasPrefix(const PLString* string, std::u16string_view prefix) {
  return string && string->view().starts_with(prefix);
}
