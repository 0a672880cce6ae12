#include "platform/tracery/TextClusters.h"

#include <algorithm>

#include "platform/plinth/PLString.h"
#include "platform/plinth/PLUnicode.h"

namespace {
// Lone surrogates and control characters have no place in a document's text.
std::string DocumentText(std::u16string_view units) {
  std::u16string text(units);
  std::replace(text.begin(), text.end(), u'\t', u' ');
  std::erase_if(text, [](char16_t unit) { return unit < 0x20 || (unit >= 0x7F && unit < 0xA0); });
  return PLEncodeUTF8(text);
}
}  // namespace

TextClusters::TextClusters(const uint16_t* glyphs, PLIndex count, const DRTextRecord& text)
    : backward(text.indices[0] > text.indices[count - 1]) {
  const auto glyphAt = [&](PLIndex i) { return backward ? count - 1 - i : i; };

  // A cluster can end only where all that follows comes later in the text: some scripts reorder.
  std::vector<PLIndex> earliest(size_t(count) + 1, text.range.end());
  for (PLIndex i = count - 1; i >= 0; --i) {
    earliest[size_t(i)] = std::min(earliest[size_t(i) + 1], text.indices[glyphAt(i)]);
  }
  std::vector<PLIndex> starts(text.runIndices.begin(), text.runIndices.end());
  std::sort(starts.begin(), starts.end());

  PLIndex first = 0;
  PLIndex latest = text.range.location;
  int shown = 0;
  for (PLIndex i = 0; i < count; ++i) {
    latest = std::max(latest, text.indices[glyphAt(i)]);
    shown += glyphs[glyphAt(i)] != kDeletedGlyph;
    // The characters of a deleted glyph belong to the glyph before it.
    const bool last = i + 1 == count;
    if (!last && (shown == 0 || earliest[size_t(i) + 1] <= latest || glyphs[glyphAt(i + 1)] == kDeletedGlyph)) continue;
    const auto next = std::upper_bound(starts.begin(), starts.end(), latest);
    const PLIndex begin = std::clamp(earliest[size_t(first)], text.range.location, text.range.end());
    const PLIndex end = std::clamp(next == starts.end() ? text.range.end() : *next, begin, text.range.end());
    const std::string characters = DocumentText(text.string->view({begin, end - begin}));
    if (shown) clusters.push_back({int(characters.size()), shown});
    if (shown) utf8 += characters;
    first = i + 1;
    shown = 0;
  }
}
