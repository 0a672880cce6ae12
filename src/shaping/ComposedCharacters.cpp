// Replaces the glyphs of a base and its marks by those of an equivalent sequence: composed, decomposed or
// reordered.
#include <algorithm>
#include <vector>

#include "text/glue/TRunGlue.h"

// In logical order, without inserted glyphs.
TRunGlue::CharacterGlyphs TRunGlue::GlyphsOfCharacters(PLRange characters) {
  CharacterGlyphs glyphs;
  if (fLine) {
    for (PLIndex character = characters.location; character < characters.end(); ++character) {
      TRun& run = fLine->RunAt(fLine->FindRunWithCharIndex(character));
      const PLIndex index = run.GetGlyphIndexForCharIndex<true>(character);
      const bool isOwn =
          index >= 0 && index < run.GlyphCount() && run.storageRange.StringIndexAt(index) == character;
      if (isOwn) glyphs.push_back({&run, index});
    }
    return glyphs;
  }
  const PLIndex* const first = fStringIndices + fShift;
  PLIndex i = std::lower_bound(first, first + length(), characters.location) - first;
  for (; i < length() && first[i] < characters.end(); ++i) glyphs.push_back({nullptr, i});
  return glyphs;
}

// Behind the first one, in the order of the text.
bool TRunGlue::AddGlyphs(CharacterGlyphs& slots, size_t count) {
  const auto [run, base] = slots[0];
  const auto added = PLIndex(count);
  PLIndex first = base + 1;
  int direction = 1;
  if (run) {
    if (run->IsRightToLeft()) {
      first = base;
      direction = -1;
    }
    const PLIndex character = run->storageRange.StringIndexAt(base);
    run->storageRange.DetachStorage();
    run->storageRange.InsertGlyphs({first, added});
    for (PLIndex i = 0; i < added; ++i) run->storageRange.SetStringIndex(first + i, character);
    run->glyphOrder = std::max(run->glyphOrder, TRun::GlyphOrder::Repeats);
    fLine->InsertedGlyphs(added);
  } else if (!InsertGlyphs({first, added})) {
    return false;
  }
  for (CharacterGlyph& slot : slots)
    if (slot.run == run && slot.index >= first) slot.index += added;
  const auto place = slots.insert(slots.begin() + 1, count, CharacterGlyph{run, slots[0].index});
  for (PLIndex i = 0; i < added; ++i) place[i].index += direction * (i + 1);
  return true;
}

namespace {

// The parts of a decomposed base are flagged as inserted glyphs, so that they still count as one character.
uint32_t PropsOf(const TRunGlue::ComposedCharacters& characters, size_t index) {
  const TRunGlue::ComposedCharacter& character = characters[index];
  uint32_t props = 0;
  if (character.isMark) props |= kGlyphCombiningMark;
  if (character.glyph == kNoGlyph) props |= kGlyphDeleted;
  for (size_t i = 0; i < characters.size(); ++i) {
    if (i != index && characters[i].source == character.source)
      return props | (i < index ? kGlyphInserted : kGlyphBesideInsertion);
  }
  return props;
}

// The source characters of each glyph. A character that was composed away keeps a deleted glyph; when no slot
// is left for that, as for low surrogates, the glyph before it takes the character too.
TInlineVector<PLRange, 30> SourcesOf(PLRange range, const TRunGlue::ComposedCharacters& characters,
                                     size_t glyphCount) {
  TInlineVector<PLRange, 30> sources;
  for (const TRunGlue::ComposedCharacter& character : characters)
    sources.push_back({range.location + character.source, character.extra + 1});
  for (PLIndex i = range.location; i < range.end(); ++i) {
    if (std::ranges::any_of(sources, [&](PLRange source) { return source.contains(i); })) continue;
    const auto before = std::ranges::find(sources, i, &PLRange::end);
    if (sources.size() < glyphCount) {
      sources.push_back({i, 1});
    } else if (before != sources.end()) {
      ++before->length;
    }
  }
  sources.resize(glyphCount, {range.location, 1});
  return sources;
}

}  // namespace

void TRunGlue::SetSource(CharacterGlyph slot, PLRange source) {
  TStorageRange& glyphs = slot.run->storageRange;
  if (glyphs.StringIndexAt(slot.index) != source.location) {
    glyphs.SetStringIndex(slot.index, source.location);
    slot.run->glyphOrder = std::max(slot.run->glyphOrder, TRun::GlyphOrder::NonMonotonic);
  }
  glyphs.SetAttachmentCount(slot.index, source.length - 1);
}

void TRunGlue::SetComposedCharacter(CharacterGlyph slot, const ComposedCharacter& character, uint32_t props,
                                    PLRange source) {
  constexpr uint32_t kReplaced = kGlyphCombiningMark | kGlyphDeleted;
  if (!slot.run) {
    SetGlyphID(slot.index, character.glyph);
    SetGlyphProps(slot.index, (GetGlyphProps(slot.index) & ~kReplaced) | props);
    SetStringIndex(slot.index, source.location);
    return;
  }
  SetSource(slot, source);
  TStorageRange& glyphs = slot.run->storageRange;
  glyphs.SetGlyphID(slot.index, character.glyph);
  glyphs.SetProps(slot.index, (glyphs.PropsAt(slot.index) & ~kReplaced) | props);
  if (character.glyph != kNoGlyph) {
    glyphs.ResetAdvance(slot.index, slot.run->Font(), slot.run->attributes.GetRenderingStyle());
  } else {
    glyphs.SetAdvance(slot.index, {});
  }
}

void TRunGlue::DeleteComposedCharacter(CharacterGlyph slot, PLRange source) {
  if (!slot.run) {
    Delete(slot.index);
    SetStringIndex(slot.index, source.location);
    return;
  }
  SetSource(slot, source);
  TStorageRange& glyphs = slot.run->storageRange;
  glyphs.SetGlyphID(slot.index, kNoGlyph);
  glyphs.SetAdvance(slot.index, {});
  glyphs.SetProps(slot.index, (glyphs.PropsAt(slot.index) & ~uint32_t(kGlyphCombiningMark)) | kGlyphDeleted);
}

// Characters that have runs of their own, such as coloured marks, keep them and are reordered with them.
bool TRunGlue::ReorderCharacters(PLRange range, const ComposedCharacters& characters) {
  std::vector<PLIndex> sources;
  for (const ComposedCharacter& character : characters) sources.push_back(character.source);
  std::ranges::sort(sources);
  const bool isRepeated = std::ranges::adjacent_find(sources) != sources.end();
  if (isRepeated || PLIndex(sources.size()) != range.length) return false;  // they are other characters now

  const PLIndex first = fLine->FindRunWithCharIndex(range.location), runs = fLine->RunCount();
  for (PLIndex character = range.location; character < range.end(); ++character) {
    PLIndex run = fLine->FindRunWithCharIndex(character);
    const PLIndex glyph = fLine->RunAt(run).GetGlyphIndexForCharIndex<true>(character);
    fLine->SeparateCharWithGlyphIndex(&run, glyph);
  }
  PLIndex place = fLine->FindRunWithCharIndex(range.location);
  for (const ComposedCharacter& character : characters) {
    const PLIndex run = fLine->FindRunWithCharIndex(range.location + character.source);
    if (run > place) fLine->RotateRuns(place, run, run + 1);
    ++place;
  }
  UpdateForRunsOfLine(first, fLine->RunCount() - runs);
  return true;
}

bool TRunGlue::ReplaceCharRangeWithGlyphs(PLRange range, const ComposedCharacters& characters,
                                          const QLFont* font) {
  const auto isMoved = [&] {
    PLIndex next = 0;
    for (const ComposedCharacter& character : characters) {
      if (character.source < next) return true;
      next = character.source;
    }
    return false;
  };
  if (fLine && isMoved()) {
    // Searching a run whose glyphs are not in order takes longer, so it gets a small one.
    const PLIndex index = fLine->FindRunWithCharIndex(range.location), runs = fLine->RunCount();
    const TRun& run = fLine->RunAt(index);
    if (range.end() > run.stringRange.end()) return ReorderCharacters(range, characters);
    if (run.storageRange.Has(TStorageRange::kNative)) {
      fLine->SetLevelRange(range, run.storageRange.Level(), TRun::SubrangingStyle::Window);
      UpdateForRunsOfLine(index, fLine->RunCount() - runs);
    }
  }
  CharacterGlyphs slots = GlyphsOfCharacters(range);
  if (slots.empty()) return false;
  // In a run with another font the glyph would be another one.
  for (size_t i = 0; i < std::min(slots.size(), characters.size()); ++i)
    if (slots[i].run && slots[i].run->attributes.FontObject() != font) return false;
  if (characters.size() > slots.size() && !AddGlyphs(slots, characters.size() - slots.size())) return false;

  const auto sources = SourcesOf(range, characters, slots.size());
  for (size_t i = 0; i < slots.size(); ++i) {
    if (i < characters.size()) {
      SetComposedCharacter(slots[i], characters[i], PropsOf(characters, i), sources[i]);
    } else {
      DeleteComposedCharacter(slots[i], sources[i]);
    }
  }
  if (fLine) SetRunRange({fFirstRun, fRunCount});
  return true;
}
