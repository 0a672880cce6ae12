/*
 * Turns text with one set of attributes into runs at the end of the line. EncodeChars picks the
 * route: ordinary text goes straight to EncodePlain, while special text is first offered to the
 * encoders for imposed glyphs, placeholders and images. EncodePlain tries the cached table and
 * hands the run to EncodeUnicode when something is unmapped. Each step's flags are merged into the
 * result.
 */
#include "layout/typesetting/TGlyphEncoder.h"

#include <algorithm>

#include "frames/runs/SpecialRuns.h"
#include "layout/typesetting/TASCIIEncoder.h"
#include "layout/typesetting/TBidiLevelsProvider.h"
#include "text/TParagraphStyle.h"

namespace {

// Whether the attributes alone ask for reordering, whatever the characters are.
bool AsksForRightToLeft(const TAttributes& attributes) {
  // Explicit attributes come first, then the paragraph style, and the global default only where
  // the style is missing or Natural.
  if (attributes.Has(TAttributes::kHasWritingDirection) || attributes.HasRare(TAttributes::kRightToLeftBase))
    return true;
  auto direction = QLWritingDirection::Natural;
  if (attributes.paragraphStyle) direction = attributes.paragraphStyle->GetBaseWritingDirection();
  if (direction == QLWritingDirection::Natural) direction = GetDefaultWritingDirection();
  return direction == QLWritingDirection::RightToLeft;
}

// Other than the one that all advances have at first.
std::optional<uint32_t> StyleToMeasureWith(const TAttributes& attributes) {
  const auto style = attributes.GetRenderingStyle();
  // A style that contains all the default bits needs no second measuring; one that lacks any of
  // them does.
  return style && (*style & kQLRenderingStyleDefault) != kQLRenderingStyleDefault ? style : std::nullopt;
}

}  // namespace

uint32_t TGlyphEncoder::EncodeChars(PLRange range, const TAttributes& attributes, Fallbacks fallbacks) {
  TPLRef<QLRun> run = PLMake<QLGlyphRun>(range, &fStorage, attributes);
  uint32_t flags = AsksForRightToLeft(attributes) ? kEncodingHasRightToLeft : 0u;
  if (!attributes.Has(TAttributes::kSpecialRun)) [[likely]]
    return flags | EncodePlain(std::move(run), fallbacks);

  if (attributes.Has(TAttributes::Presence(TAttributes::kHasImposedGlyph | TAttributes::kHasGlyphInfo))) {
    // Glyph info is tried only if no imposed glyph took the run. When both decline, the text is
    // encoded like any other.
    if (EncodeImposedGlyph(run, flags) || EncodeGlyphInfo(run, flags)) return flags;
    return flags | EncodePlain(std::move(run), fallbacks);
  }
  const auto special = CreateSpecialRun(*run, fLine.Has(TLine::kLineVertical));
  if (special) run = special;
  if (EncodePlaceholder(run)) return flags;
  if (special && attributes.Has(TAttributes::kHasImageProvider)) return flags | EncodeEmojiImages(run);

  // Noted before encoding, because fallback can turn the one run into several, and all of them
  // need the new measure.
  const PLIndex firstRun = fLine.RunCount();
  flags |= EncodePlain(std::move(run), fallbacks);
  if (const auto style = StyleToMeasureWith(attributes); style && !special) RemeasureRuns(firstRun, *style);
  return flags;
}

uint32_t TGlyphEncoder::EncodePlain(TPLRef<QLRun> object, Fallbacks fallbacks) {
  TRun& run = object->run();
  // Starts as unmapped so that vertical forms skip the table and go to the Unicode encoder. The
  // table encoder would have written the string indices, so that branch sets them itself.
  uint32_t flags = kEncodingHasUnmapped;
  if (run.attributes.verticalForms) {
    SetStringIndices(run.stringRange);
  } else {
    const TFont& font = run.Font();
    font.InitShapingGlyphs();  // only then it knows its languages
    const bool shapesForLanguage = run.attributes.language || font.ShapesAnyPreferredLanguage();
    flags = TASCIIEncoder(fCharacters, fStorage, run).Encode(shapesForLanguage);
    if (flags & kEncodingHasDeleted) run.storageRange.SetFlag(TStorageRange::kHasDeletedGlyphs);
  }
  // The whole run is encoded again, not just the characters that the table lacked. The unmapped
  // bit has done its work by then and is not passed on.
  if (flags & kEncodingHasUnmapped)
    return (flags & ~uint32_t(kEncodingHasUnmapped)) | EncodeUnicode(std::move(object), fallbacks);
  fLine.AppendRun(std::move(object));
  return flags;
}

uint32_t TGlyphEncoder::EncodeUnicode(TPLRef<QLRun> run, Fallbacks fallbacks) {
  const TAttributes& attributes = run->run().attributes;
  const TPLRef<QLFont> font = attributes.Has(TAttributes::kSystemUIFont) ? attributes.OriginalFont()
                                                                         : PLShare(attributes.FontObject());
  const PLIndex start = run->run().stringRange.location;
  Search search{fallbacks, attributes.language, attributes.FontObject(), fLine.RunCount(), {}, {}};
  // Without fallbacks nothing is shown otherwise, and the selectors that ask for it go.
  const bool presentationAware = fallbacks == Fallbacks::Allowed;
  const uint32_t flags =
      RunUnicodeEncoderRecursively(0, std::move(run), font, search, ClusterMatching::None, presentationAware);
  // The slots are removed only after the recursion, as it still finds characters by their slot.
  if (search.deleted.empty()) return flags;
  DeleteSlots(search.deleted, start);
  return flags | kEncodingHasDeleted;
}

void TGlyphEncoder::DeleteSlots(DeletionList& slots, PLIndex start) {
  // Slots can be listed out of order or twice: 7, 3, 7 becomes 3, 7, so none is deleted or counted
  // twice.
  std::sort(slots.begin(), slots.end());
  slots.erase(std::unique(slots.begin(), slots.end()), slots.end());
  // At the start of the text no earlier slot can have been deleted, so slot numbers serve as glyph
  // indices. Further on they may have drifted apart, and the line has to find the glyphs by
  // character.
  if (start == 0) {  // glyphs are still counted as characters are
    fLine.DeleteGlyphs(0, PLIndex(slots.size()), slots.data());
  } else {
    fLine.DeleteChars(PLIndex(slots.size()), slots.data());
  }
}

void TGlyphEncoder::RemeasureRuns(PLIndex firstRun, uint32_t style) {
  for (PLIndex i = firstRun; i < fLine.RunCount(); ++i) {
    TRun& run = fLine.RunAt(i);
    run.storageRange.ResetAdvances(run.Font(), style);
  }
  // The runs were measured behind the line's back, so it has to catch up.
  fLine.SyncWithRuns();
}

void TGlyphEncoder::SetStringIndices(PLRange range) {
  for (PLIndex i = range.location; i < range.end(); ++i) fStorage._stringIndices[i] = i;
}
