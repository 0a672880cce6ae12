/*
 * Finds bidi levels with ICU, one paragraph at a time. Writing directions given as attributes
 * become embedding characters around the text in a temporary copy, and the levels of those extra
 * characters are left out of the result. Levels and directions are written relative to the start
 * of the range. One resolver serves all paragraphs of a call.
 */
#include "platform/plinth/PLBidi.h"

#include <unicode/ubidi.h>

#include <algorithm>
#include <memory>
#include <new>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLNumber.h"
#include "platform/plinth/PLText.h"

namespace {

constexpr char16_t kEmbedLeftToRight = 0x202A, kEmbedRightToLeft = 0x202B, kEndEmbedding = 0x202C;

std::u16string EmbeddingsOf(const PLDictionary* attributes) {
  std::u16string embeddings;
  const auto add = [&](PLTypeRef value) {
    const auto direction = PLIntegerOf(value);
    // Negative numbers and values that are no integers embed nothing; any number above 0 means
    // right to left.
    if (direction && *direction >= 0) embeddings += *direction == 0 ? kEmbedLeftToRight : kEmbedRightToLeft;
  };
  PLTypeRef value = attributes->value(PLSTR("KXWritingDirection"));
  if (const auto* const several = PLCast<PLArray>(value)) {
    // Embeddings nested deeper than the highest explicit level could have no effect, so a long
    // array is cut there.
    const PLIndex deepest = std::min<PLIndex>(several->count(), UBIDI_MAX_EXPLICIT_LEVEL);
    for (PLIndex i = 0; i < deepest; ++i) add(several->at(i));
  } else if (value) {
    add(value);
  }
  return embeddings;
}

// Stretches of the text, each with the characters that embed it.
struct Stretch {
  PLRange range;
  std::u16string embeddings;
};

std::vector<Stretch> StretchesOf(const PLAttributedString& string, PLRange paragraph) {
  std::vector<Stretch> stretches;
  for (PLIndex at = paragraph.location; at < paragraph.end();) {
    PLRange effective;
    const PLDictionary* const attributes = string.attributesAt(at, &effective);
    const PLIndex end = std::min(effective.end(), paragraph.end());
    std::u16string embeddings = EmbeddingsOf(attributes);
    // Stretches that differ only in other attributes are merged, so that no embedding is closed
    // and opened again between them.
    if (stretches.empty() || stretches.back().embeddings != embeddings) {
      stretches.push_back({{at, end - at}, std::move(embeddings)});
    } else {
      stretches.back().range.length = end - stretches.back().range.location;
    }
    at = end;
  }
  return stretches;
}

// Owns the ICU object and reuses it. The levels it answers belong to that object and hold only
// until the next paragraph is set, so they are copied out at once.
class Resolver {
 public:
  Resolver() {
    if (!fBidi) throw std::bad_alloc();
  }
  ~Resolver() { ubidi_close(fBidi); }

  // Answers the direction of the paragraph.
  int8_t Resolve(const PLAttributedString& string, PLRange paragraph, UBiDiLevel base, uint8_t* levels) {
    const std::u16string_view text = string.string()->view();
    const auto stretches = StretchesOf(string, paragraph);
    // Without embeddings the paragraph is analysed in place, with no copy of the text.
    if (stretches.size() == 1 && stretches[0].embeddings.empty()) {
      const UBiDiLevel* const found =
          LevelsOf(text.substr(size_t(paragraph.location), size_t(paragraph.length)), base);
      if (!found) return Fail(paragraph, levels);
      std::copy_n(found, paragraph.length, levels);
      return int8_t(ubidi_getParaLevel(fBidi) & 1);
    }
    // ICU keeps a pointer to the text rather than a copy, so this string must live until the
    // levels and the paragraph level have been read.
    std::u16string embedded;
    for (const auto& [range, embeddings] : stretches) {
      embedded += embeddings;
      embedded += text.substr(size_t(range.location), size_t(range.length));
      // One closing character for each opening one, so embeddings do not reach into the next
      // stretch.
      embedded.append(embeddings.size(), kEndEmbedding);
    }
    const UBiDiLevel* found = LevelsOf(embedded, base);
    if (!found) return Fail(paragraph, levels);
    for (const auto& [range, embeddings] : stretches) {
      // Steps over the opening characters, and after the copy over as many closing ones. Three
      // units with one embedding take five levels, of which the middle three are kept.
      found += embeddings.size();
      levels = std::copy_n(found, range.length, levels);
      found += range.length + PLIndex(embeddings.size());
    }
    // Odd levels run from right to left, so the lowest bit is the direction.
    return int8_t(ubidi_getParaLevel(fBidi) & 1);
  }

 private:
  const UBiDiLevel* LevelsOf(std::u16string_view text, UBiDiLevel base) {
    if (text.size() > size_t(INT32_MAX)) return nullptr;
    UErrorCode status = U_ZERO_ERROR;
    ubidi_setPara(fBidi, text.data(), int32_t(text.size()), base, nullptr, &status);
    // ICU calls do nothing once the status holds an error, so one check after both is enough.
    const UBiDiLevel* const levels = ubidi_getLevels(fBidi, &status);
    return U_SUCCESS(status) ? levels : nullptr;
  }
  // A failed paragraph is treated as plain text from left to right, so the caller's levels are
  // filled in any case.
  static int8_t Fail(PLRange paragraph, uint8_t* levels) {
    std::fill_n(levels, paragraph.length, uint8_t(0));
    return 0;
  }

  UBiDi* const fBidi = ubidi_open();
};

}  // namespace

void PLAttributedStringGetBidiLevelsAndResolvedDirections(const PLAttributedString* string, PLRange range,
                                                          int8_t direction, uint8_t* levels,
                                                          int8_t* directions) {
  // A null string or a range outside the text leaves both outputs untouched.
  if (!string || !range.isWithin(string->length())) return;
  Resolver resolver;
  for (PLIndex start = range.location; start < range.end();) {
    const PLIndex end = std::min(PLStringGetParagraphBounds(string->string(), {start, 0}).end, range.end());
    const PLIndex offset = start - range.location;
    UBiDiLevel base = UBiDiLevel(direction);
    // The caller's fallback is read here before the result overwrites it below. It only matters if
    // the paragraph has no strong character; without directions it is left to right.
    if (direction < 0) base = directions && directions[offset] == 1 ? UBIDI_DEFAULT_RTL : UBIDI_DEFAULT_LTR;
    const int8_t found = resolver.Resolve(*string, {start, end - start}, base, levels + offset);
    if (directions) std::fill_n(directions + offset, end - start, found);
    start = end;
  }
}
