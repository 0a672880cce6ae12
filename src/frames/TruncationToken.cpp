#include "frames/TruncationToken.h"

#include <quillet/QLStringAttributes.h>

#include <algorithm>

#include "core/TCharStreamPLString.h"
#include "frames/runs/SpecialRuns.h"
#include "layout/typesetting/TGlyphEncoder.h"

void RunSequence::Append(TPLRef<QLRun> run) {
  width += run->run().storageRange.Width() + run->run().InitialAdvance().width;
  runs.push_back(std::move(run));
}

namespace {

// In the text's own font, if that has one: behind an emoji it would not fit the words.
TAttributes AttributesOfEllipsis(const TAttributes& attributes) {
  if (const auto plain = CopyAttributesForInsertedText(attributes))
    return TAttributes(plain, nullptr, {}, false);
  return attributes.fontSubstituted ? TAttributes(attributes, attributes.OriginalFont()) : attributes;
}

void StandFor(TRun& run, PLRange characters, uint8_t level) {
  TStorageRange& glyphs = run.storageRange;
  glyphs.DetachStorage();
  glyphs.SetLevel(level);
  const PLIndex last = glyphs.Length() - 1, lastIndex = std::max(characters.length - 1, 0L);
  for (PLIndex i = 0; i <= last; ++i) {
    const PLIndex glyph = run.IsRightToLeft() ? last - i : i, index = std::min(i, lastIndex);
    glyphs.SetStringIndex(glyph, characters.location + index);
    glyphs.SetAttachmentCount(glyph, i == last ? lastIndex - index : 0);
  }
  run.stringRange = characters;
  run.EnsureRareData().truncatedFrom = characters.location;
  run.glyphOrder = last <= lastIndex ? TRun::GlyphOrder::Plain : TRun::GlyphOrder::Repeats;
}

}  // namespace

RunSequence CreateEllipsis(const TRun& replaced) {
  const TAttributes attributes = AttributesOfEllipsis(replaced.attributes);
  const auto text = std::make_shared<TCharStreamPLString>(
      attributes.verticalForms ? PLSTR("\uFE19") : PLSTR("\u2026"), nullptr);
  const auto storage = _QLNativeGlyphStorage::newWithCount(text->length(), text->length());
  if (!storage) return {};
  TLine line(text);
  TGlyphEncoder(*storage, *text, line)
      .EncodeChars({0, text->length()}, attributes, TGlyphEncoder::Fallbacks::Allowed);
  RunSequence token;
  if (line.RunCount() != 1) return token;
  token.Append(line.RunObjectAt(0)->CloneEntire());
  // On the baseline of the text: in a column, that of sideways text is beside the middle. A platter has its
  // own.
  if (!replaced.attributes.Has(TAttributes::kHasEncapsulation))
    token.runs[0]->run().attributes.SetBaselineShift(replaced.attributes.BaselineOffset() -
                                                     replaced.attributes.OwnBaselineOffset());
  return token;
}

// Its own characters are not in the text, so its glyphs are counted in the direction that the text has there.
// That way it reads as it was made, whatever is around it.
void PutTokenInPlace(RunSequence& token, PLRange characters, uint8_t level) {
  PLIndex start = characters.location;
  for (size_t i = 0; i < token.runs.size(); ++i) {
    const bool isLast = i + 1 == token.runs.size();
    TRun& run = token.runs[level & 1 ? token.runs.size() - 1 - i : i]->run();
    const PLIndex rest = characters.end() - start, count = isLast ? rest : std::min(run.GlyphCount(), rest);
    StandFor(run, {start, count}, level);
    start += count;
  }
}
