/*
 * Fills a run's storage slots straight from the font's cache, without shaping or fallback. Encode
 * walks the text piece by piece, looks each unit up through a Table over the cache, and writes
 * glyph, properties and advance at the unit's own index. The properties it has seen become the
 * flags that tell the caller whether shaping, deletion or the slower Unicode path must follow.
 */
#include "layout/typesetting/TASCIIEncoder.h"

#include "fonts/TASCIIDataCache.h"

namespace {

struct Entry {
  uint16_t glyph = 0;
  uint32_t props = 0;
  double advance = 0;
};

class Table {
 public:
  explicit Table(const TFont& font)
      : fCache(font.InitASCIIDataCache()), fProps(fCache.InitProps()), fControls(fCache.InitC0Whitespace()) {}

  Entry operator[](char16_t character) const {
    if (const size_t index = fCache.IndexOf(character); index != fCache.kNone) [[likely]]
      return {fCache.Glyphs()[index], fProps[index], fCache.Advances()[index]};
    // The subtraction is unsigned, so units below tab wrap to huge values and fail the size check
    // too: a tab gives 0, a line feed 1, U+0008 a number far outside the table.
    const size_t control = character - size_t('\t');
    if (control < fControls.size()) return {fControls[control].glyph, fControls[control].props, 0};
    return {};
  }

 private:
  const TASCIIDataCache& fCache;
  const TASCIIDataCache::Props& fProps;
  const TASCIIDataCache::Controls& fControls;
};

}  // namespace

uint32_t TASCIIEncoder::Encode(bool shapesForLanguage) {
  if (!fRun.Font().GetBaseFont()) return kEncodingHasUnmapped;
  const Table table(fRun.Font());
  const uint32_t shapedProp = shapesForLanguage ? kLatinIsShapedForLanguage : kLatinIsShaped;
  const PLRange range = fRun.stringRange;
  uint32_t seen = 0;
  bool hasUnmapped = false;
  double width = 0;

  for (PLIndex i = range.location; i < range.end();) {
    const std::u16string_view piece = fCharacters.GetPiece(i);
    if (piece.empty()) break;
    const PLIndex end = std::min(range.end(), i + PLIndex(piece.size()));
    for (const char16_t* unit = piece.data(); i < end; ++i, ++unit) {
      // Set before the lookup, so that a slot left without a glyph still leads back to its
      // character.
      fStorage._stringIndices[i] = i;
      const Entry entry = table[*unit];
      if (entry.glyph == 0) [[unlikely]] {
        hasUnmapped = true;
        continue;
      }
      // Two shaping bits become one: only the bit that suits shapesForLanguage counts, and it is
      // stored as kLatinIsShaped, the one tested at the end.
      const uint32_t shaped = entry.props & shapedProp ? kLatinIsShaped : 0u;
      const uint32_t props = (entry.props & ~(kLatinIsShaped | kLatinIsShapedForLanguage)) | shaped;
      seen |= props;
      fStorage._glyphs[i] = entry.glyph;
      fStorage._props[i] = props;
      fStorage._advanceWidths[i] = entry.advance;
      width += entry.advance;
    }
  }
  fRun.storageRange.SetWidth(width);
  if (seen & kGlyphTab) fRun.storageRange.SetFlag(TStorageRange::kHasTabs);
  return (seen & kLatinIsShaped ? kEncodingNeedsShaping : 0u) | (hasUnmapped ? kEncodingHasUnmapped : 0u) |
         (seen & kGlyphDeleted ? kEncodingHasDeleted : 0u);
}
