// Validates a client's runs: every character must belong to exactly one glyph, by string index and attachment
// count.
#include <algorithm>
#include <unordered_set>

#include "layout/typesetting/TTypesetter.h"
#include "shaping/marks/TCombiningEngine.h"
#include "text/glue/TRunGlue.h"

namespace {

using SeenIndices = std::unordered_set<PLIndex>;

// All characters from the first glyph's to the last one's, whatever their order.
PLRange CharactersOf(const TStorageRange& glyphs, PLIndex textLength) {
  PLIndex start = glyphs.StringIndexAt(0), end = start;
  for (PLIndex i = 0; i < glyphs.Length(); ++i) {
    const PLIndex index = glyphs.StringIndexAt(i);
    start = std::min(start, index);
    end = std::max(end, index + glyphs.AttachmentCountAt(i) + 1);
  }
  if (start < 0 || start >= textLength) start = 0;
  return {start, std::max(std::min(end, textLength) - start, 0L)};
}

// Glyphs that stand for no character of their own become deleted ones. Whether there was anything to mend.
bool FixRunIfBroken(TRun& run, PLIndex textLength, SeenIndices& seen) {
  bool wasBroken = run.glyphOrder >= TRun::GlyphOrder::NonMonotonic;
  const PLIndex count = run.GlyphCount();
  if (count == 0) return wasBroken;
  TStorageRange& glyphs = run.storageRange;
  const PLRange characters = CharactersOf(glyphs, textLength);
  if (characters != run.stringRange) {
    run.stringRange = characters;
    wasBroken = true;
  }

  const bool mayRepeat = run.glyphOrder == TRun::GlyphOrder::Repeats;
  PLIndex previous = 0, expected = 0;
  for (PLIndex i = 0; i < count; ++i) {
    const PLIndex glyph = run.IsRightToLeft() ? count - 1 - i : i;
    const PLIndex index = glyphs.StringIndexAt(glyph);
    const PLIndex last = index + glyphs.AttachmentCountAt(glyph);
    const bool follows = i == 0 || index == expected || (mayRepeat && index == previous);
    const bool isNew = seen.insert(index).second || mayRepeat;
    if (!follows || !isNew || last < characters.location || last >= characters.end()) {
      glyphs.SetProps(glyph, glyphs.PropsAt(glyph) | kGlyphDeleted);
      glyphs.SetStringIndex(glyph, characters.location);
      run.glyphOrder = TRun::GlyphOrder::NonMonotonic;
      wasBroken = true;
    }
    previous = index;
    expected = last + 1;
  }
  return wasBroken;
}

}  // namespace

// False when the runs are not fit to be shaped.
bool TTypesetter::DoAttachments(const TypesetterContext& context, TRunGlue& glyphs, uint32_t& encodingFlags,
                                bool& changed) {
  TLine& line = glyphs.Line();
  SeenIndices seen;
  bool wasBroken = false, hasMarks = false;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    wasBroken |= FixRunIfBroken(line.RunAt(i), context.text.length(), seen);
    hasMarks |= line.RunAt(i).attributes.HasRare(TAttributes::kMarksToResolve);
  }
  if (wasBroken) return false;
  if (hasMarks) {
    const auto marks = TCombiningEngine(glyphs, context.text).ResolveCombiningMarks();
    if (!marks.resolvedAll) encodingFlags |= kEncodingHasMarks;
    changed |= marks.changed;
  }
  return true;
}
