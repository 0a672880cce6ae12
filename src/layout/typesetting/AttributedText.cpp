#include "layout/typesetting/AttributedText.h"

#include "layout/typesetting/AttributesCache.h"
#include "platform/plinth/PLText.h"
#include "platform/plinth/PLUnicode.h"

namespace {

struct Stretch {
  PLRange range;
  std::shared_ptr<const TAttributes> attributes;
};

// Stretches that have the same dictionary come as one; those with equal ones stay apart.
class StretchReader {
 public:
  StretchReader(const PLAttributedString& text, const TCharStream& stream, bool keepsCache)
      : fText(text), fStream(stream), fKeepsCache(keepsCache) {}

  Stretch Next() {  // empty at the end
    const PLIndex start = fEnd;
    const PLDictionary* dictionary = nullptr;
    while (fEnd <= start && fEnd < fText.length()) {
      dictionary = fText.attributesAt(fGiven.end(), &fGiven);
      fEnd = BorderNear(fGiven.end());
    }
    const PLRange range{start, fEnd - start};
    return {range, range.length ? AttributesOf(dictionary, range) : nullptr};
  }

  // Whether the character at the index belongs to a grapheme cluster that begins before it.
  bool IsInsideCluster(PLIndex index) const {
    constexpr auto kType = PLStringCharacterClusterType::ComposedCharacter;
    return PLStringGetRangeOfCharacterClusterAtIndex(fText.string(), index, kType).location < index;
  }

 private:
  // Attributes don't change inside a surrogate pair, nor between a character and its variation selector.
  PLIndex BorderNear(PLIndex border) const {
    const std::u16string_view text = fText.string()->view();
    if (border == fText.length()) return border;
    auto index = size_t(border);
    if (PLIsLowSurrogate(text[index]) && PLIsHighSurrogate(text[index - 1])) --index;
    size_t next = index;
    const bool isSelector = PLIsVariationSelector(PLNextCodePoint(text, next));
    return PLIndex(isSelector && IsInsideCluster(PLIndex(index)) ? next : index);
  }

  std::shared_ptr<const TAttributes> AttributesOf(const PLDictionary* dictionary, PLRange range) const {
    if (auto cached = GetCachedAttributes(dictionary)) return cached;
    auto attributes = std::make_shared<const TAttributes>(dictionary, &fStream, range, false);
    if (!fKeepsCache) CacheAttributes(dictionary, attributes);
    return attributes;
  }

  const PLAttributedString& fText;
  const TCharStream& fStream;
  const bool fKeepsCache;
  PLRange fGiven;
  PLIndex fEnd = 0;
};

bool GiveSameGlyphs(const TAttributes& a, const TAttributes& b) {
  const auto directionOf = [](const TAttributes& attributes) {
    return attributes.paragraphStyle ? attributes.paragraphStyle->GetBaseWritingDirection()
                                     : QLWritingDirection::Natural;
  };
  return !a.Has(TAttributes::kSpecialRun) && !b.Has(TAttributes::kSpecialRun) && a.Font() == b.Font() &&
         PLEqual(a.language, b.language) && a.verticalForms == b.verticalForms &&
         a.Has(TAttributes::kHasWritingDirection) == b.Has(TAttributes::kHasWritingDirection) &&
         directionOf(a) == directionOf(b);
}

// The runs, from the one at the index on, are in the fonts that the first attributes gave them. Moves the index
// behind the stretch.
void SetAttributes(TLine& line, PLIndex& index, const TAttributes& first, const Stretch& stretch) {
  const auto splitAt = [&](PLIndex character) {
    for (; index < line.RunCount(); ++index) {
      const PLRange range = line.RunAt(index).stringRange;
      if (range.end() <= character) continue;
      if (line.SplitRun(index, character - range.location, TRun::SubrangingStyle::Window)) ++index;
      return;
    }
  };
  splitAt(stretch.range.location);
  const PLIndex start = index;
  splitAt(stretch.range.end());
  for (PLIndex i = start; i < index; ++i) {
    TAttributes& attributes = line.RunAt(i).attributes;
    const QLFont* const font = attributes.FontObject();
    attributes = font == first.FontObject() ? *stretch.attributes : TAttributes(*stretch.attributes, font);
  }
}

}  // namespace

uint32_t EncodeAttributedText(const PLAttributedString& text, const TCharStream& stream,
                              TGlyphEncoder& encoder, TLine& line, UrduSubstitution urdu, bool keepsCache) {
  uint32_t flags = 0;
  const auto encode = [&](PLRange part, const TAttributes& attributes) {
    flags |= encoder.EncodeChars(part, attributes, TGlyphEncoder::Fallbacks::Allowed);
  };
  StretchReader reader(text, stream, keepsCache);
  std::vector<Stretch> others;
  bool hasOthers = false;
  for (Stretch next = reader.Next(); next.range.length > 0;) {
    // Where only the colour changes within a cluster, such as an emoji sequence, all of it gets one font.
    const Stretch first = std::move(next);
    PLRange range = first.range;
    others.clear();
    for (next = reader.Next(); next.range.length > 0 && reader.IsInsideCluster(range.end()) &&
                               GiveSameGlyphs(*first.attributes, *next.attributes);
         next = reader.Next()) {
      range.length += next.range.length;
      others.push_back(std::move(next));
    }
    PLIndex run = line.RunCount();
    urdu.ForEachPart(range, *first.attributes, encode);
    for (const Stretch& other : others) SetAttributes(line, run, *first.attributes, other);
    hasOthers |= !others.empty();
  }
  if (hasOthers) line.SyncWithRuns();
  return flags;
}
