// Encodes text whose glyphs do not come from the 'cmap': glyph infos, imposed glyphs, and placeholders for
// run delegates and images.
#include <quillet/QLStringAttributes.h>

#include <numeric>

#include "faces/CharacterClassifier.h"
#include "fonts/QLGlyphInfo.h"
#include "layout/typesetting/TGlyphEncoder.h"

namespace {

double AdvanceOf(const TFont& font, uint16_t glyph) {
  double advance = 0;
  font.GetUnsummedAdvancesForGlyphs(&glyph, &advance, AdvanceStride::Widths, 1, kQLFontOrientationDefault);
  return advance;
}

uint16_t ImposedGlyphOf(const TRun& run) {
  if (!run.attributes.Has(TAttributes::kHasImposedGlyph)) return 0;
  const auto value = PLIntegerOfText(run.attributes.ParsedDictionary()->value(kQLImposedGlyphAttributeName));
  const auto glyph = uint16_t(value.value_or(0));
  return glyph != kNoGlyph && glyph < run.Font().GetGlyphCount() ? glyph : uint16_t(0);
}

}  // namespace

// Every character has the glyph, also one that does not show by itself. Nothing may tell what the text is, so
// that its marks count as letters.
bool TGlyphEncoder::EncodeImposedGlyph(const TPLRef<QLRun>& object, uint32_t& flags) {
  TRun& run = object->run();
  const uint16_t glyph = ImposedGlyphOf(run);
  if (glyph == 0) {
    run.attributes.presence &= uint16_t(~TAttributes::kHasImposedGlyph);
    return false;
  }
  const PLRange range = run.stringRange;
  const CharacterClassifier::Slots slots{fStorage._glyphs + range.location,
                                         fStorage._advanceWidths + range.location, AdvanceStride::Widths,
                                         fStorage._props + range.location};
  std::fill_n(slots.glyphs, range.length, glyph);
  TCharStream::Buffer buffer;
  const char16_t* const text = fText.LazyCopyChars(range, buffer);
  if (!text) return false;
  CharacterClassifier classifier(*run.Font().GetBaseFont(), slots, CharacterClassifier::Pairs::Split);
  const uint32_t found = classifier.Classify({text, size_t(range.length)}, 0);
  flags |= (found & kEncodingHasRightToLeft) | kEncodingNeedsShaping;

  uint32_t props = 0;
  for (PLIndex i = 0; i < range.length; ++i) {
    slots.props[i] &= kCharacterIsWhitespace | kCharacterBreaksLine | kCharacterIsTab;
    props |= slots.props[i];
  }
  if (props & kGlyphTab) run.storageRange.SetFlag(TStorageRange::kHasTabs);
  const double advance = AdvanceOf(run.Font(), glyph);
  std::fill_n(slots.glyphs, range.length, glyph);
  std::fill_n(slots.advances, range.length, advance);
  SetStringIndices(range);
  run.storageRange.SetWidth(double(range.length) * advance);
  const auto& halves = classifier.DeletedSlots();
  run.DeleteGlyphs(0, PLIndex(halves.size()), halves.data());
  fLine.AppendRun(object);
  return true;
}

// One glyph for the whole text.
bool TGlyphEncoder::EncodeGlyphInfo(const TPLRef<QLRun>& object, uint32_t& flags) {
  TRun& run = object->run();
  const PLDictionary& attributes = *run.attributes.ParsedDictionary();
  const TGlyphInfo info(attributes.value(kQLGlyphInfoAttributeName));
  const PLRange range = run.stringRange;
  // The font that the text was given: in a vertical line it is set in a copy of that.
  const auto* const font = attributes.value<QLFont>(kQLFontAttributeName);
  const auto glyph = info.GetGlyphForFont(font ? font->object : run.Font(), fText.CopyChars(range));
  if (!glyph) return false;
  const double advance = AdvanceOf(run.Font(), *glyph);
  fStorage.setGlyph(*glyph, range.location);
  fStorage.setAdvance({advance, 0}, range.location);
  SetStringIndices(range);
  run.storageRange.SetWidth(advance);
  std::vector<PLIndex> others(size_t(range.length - 1));
  std::iota(others.begin(), others.end(), 1);
  run.DeleteGlyphs(0, PLIndex(others.size()), others.data());
  fLine.AppendRun(object);
  flags |= kEncodingNeedsShaping;
  return true;
}

// The object replacement character of a run delegate, which needs some glyph to take room with.
bool TGlyphEncoder::EncodePlaceholder(const TPLRef<QLRun>& object) {
  constexpr char16_t kObjectReplacement = 0xFFFC;
  TRun& run = object->run();
  const PLRange range = run.stringRange;
  if (!run.attributes.Has(TAttributes::kHasRunDelegate) || range.length != 1 ||
      fCharacters.GetChar(range.location) != kObjectReplacement)
    return false;
  const TBaseFont* const face = run.Font().GetBaseFont();
  const uint16_t space = face ? face->GetCachedSpaceAndJoinerGlyphs().space : uint16_t(0);
  fStorage.setGlyph(space ? space : uint16_t(1), range.location);
  SetStringIndices(range);
  fLine.AppendRun(object);
  return true;
}

// An image for each cluster, at its first character.
uint32_t TGlyphEncoder::EncodeEmojiImages(const TPLRef<QLRun>& object) {
  const PLRange range = object->run().stringRange;
  SetStringIndices(range);
  DeletionList halves;
  uint32_t flags = 0;
  for (PLIndex index = range.location, nextCluster = index; index < range.end(); ++index) {
    if (index >= nextCluster) {
      nextCluster = std::max(ClusterAt(index).end(), index + 1);
      continue;
    }
    fStorage.setGlyph(kNoGlyph, index);
    fStorage.setAdvance({}, index);
    fStorage.setProps(kGlyphDeleted, index);
    flags = kEncodingHasDeleted;
    if (PLIsLowSurrogate(fCharacters.GetChar(index)) && PLIsHighSurrogate(fCharacters.GetChar(index - 1)))
      halves.push_back(index);
  }
  TStorageRange& glyphs = object->run().storageRange;
  if (flags & kEncodingHasDeleted) glyphs.SetFlag(TStorageRange::kHasDeletedGlyphs);
  glyphs.SyncWithStorage();
  fLine.AppendRun(object);
  if (!halves.empty()) DeleteSlots(halves, range.location);
  return flags;
}
