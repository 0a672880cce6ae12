#include "shaping/marks/TCombiningEngine.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "core/locale/Scripts.h"
#include "faces/TBaseFont.h"
#include "shaping/TLayoutTables.h"
#include "shaping/marks/TGlyphComposer.h"
#include "shaping/otl/GlyphLookups.h"

namespace {

constexpr char16_t kGraphemeJoiner = 0x034F;

struct Block {
  char32_t first, last;
};
constexpr Block kArabic[] = {{0x600, 0x6FF}, {0x750, 0x77F}, {0x8A0, 0x8FF}, {0x10EC0, 0x10EFF}};
constexpr Block kHebrew[] = {{0x590, 0x5FF}, {0xFB1D, 0xFB4F}};

// Letters that look like a simpler one with its mark. In other blocks many don't: the caron of ď is a comma,
// the cedilla of ģ stands above it, and capitals of Greek have their accents at the side.
constexpr Block kBuiltLetters[] = {{0x180, 0x24F}, {0x400, 0x52F}, {0x1E00, 0x1EFF}};

template <size_t count>
bool IsIn(const Block (&blocks)[count], char32_t character) {
  return std::any_of(std::begin(blocks), std::end(blocks),
                     [=](const Block& block) { return character >= block.first && character <= block.last; });
}

template <size_t count>
bool IsAllIn(const Block (&blocks)[count], const MarkedText::Characters& text) {
  for (size_t i = 0; i < text.size();) {
    const bool isFirst = i == 0;
    char32_t character;
    U16_NEXT(text.data(), i, text.size(), character);
    if (!IsIn(blocks, character) && (isFirst || character != kGraphemeJoiner)) return false;
  }
  return true;
}

// The engines of the scripts of India and its neighbours put letters and signs in order themselves, and need
// to see them as the text has them. Signs may follow a space or a bracket.
bool HasShapingEngine(const MarkedText::Characters& text) {
  for (size_t i = 0; i < text.size();) {
    const bool isFirst = i == 0;
    UChar32 character;
    U16_NEXT(text.data(), i, text.size(), character);
    if ((isFirst || IsCombiningMark(char32_t(character))) &&
        u_getIntPropertyValue(character, UCHAR_INDIC_SYLLABIC_CATEGORY) != U_INSC_OTHER)
      return true;
  }
  return false;
}

// Passes over text all of whose marks are left to a shaping engine. Answers where the next other cluster may
// begin.
PLIndex SkipClustersOfEngines(const TCharStream& stream, PLIndex from, PLIndex end) {
  constexpr char16_t kFirstMark = 0x300, kFirstIndicCharacter = 0x900;
  TCharStreamIterator text(stream);
  PLIndex index = from;
  for (; index < end; ++index) {
    const char16_t unit = text.GetChar(index);
    if (unit < kFirstMark) continue;
    if (unit < kFirstIndicCharacter ||
        u_getIntPropertyValue(unit, UCHAR_INDIC_SYLLABIC_CATEGORY) == U_INSC_OTHER)
      break;
  }
  if (index == end) return end;
  while (index > from && IsCombiningMark(text.GetChar(--index))) {
  }
  return index;
}

}  // namespace

// --- Clusters

template <class Visit>
void TCombiningEngine::ForEachCluster(int direction, Visit&& visit, const bool* needsThoseOfEngines) {
  const PLRange all = fGlyphs.CharRange();
  for (PLIndex from = all.location; from < all.end();) {
    Cluster cluster{{}, false, direction};
    cluster.characters = fGlyphs.GetNextUncombinedCharRange(from, &cluster.hasBase, &cluster.direction);
    if (cluster.characters.location >= all.end()) return;
    if (cluster.characters.length > 0 && cluster.characters.end() <= all.end()) visit(cluster);
    from = std::max(cluster.characters.end(), from + 1);
    if (needsThoseOfEngines && !*needsThoseOfEngines) from = SkipClustersOfEngines(fText, from, all.end());
  }
}

// The characters from the cluster's start on, and which of them have glyphs. Null when none has.
const char16_t* TCombiningEngine::CharactersWithGlyphs(const Cluster& cluster, TCharStream::Buffer& buffer,
                                                       MarkedText::Sources& indices, bool keepsJoiners) {
  const PLRange range = cluster.characters;
  const char16_t* const characters = fText.LazyCopyChars(range, buffer);
  if (!characters || !fGlyphs.GetMappedCharsInRange(range, indices)) return nullptr;
  const size_t mapped = indices.size();
  for (PLIndex i = range.location; keepsJoiners && i < range.end(); ++i)
    if (characters[i - range.location] == kGraphemeJoiner) indices.push_back(i);
  for (size_t i = 0; i < mapped; ++i) {
    const PLIndex next = indices[i] + 1;
    if (next < range.end() && U16_IS_LEAD(characters[next - 1 - range.location]) &&
        U16_IS_TRAIL(characters[next - range.location])) {
      indices.push_back(next);
    }
  }
  std::sort(indices.begin(), indices.end());
  indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
  return indices.empty() ? nullptr : characters;
}

bool TCombiningEngine::HasGlyphs(PLRange characters) const {
  const TLine& line = fGlyphs.Line();
  for (PLIndex i = characters.location; i < characters.end(); ++i) {
    const TRun& run = line.RunAt(line.FindRunWithCharIndex(i));
    const PLIndex glyph = run.GetGlyphIndexForCharIndex<false>(i);
    if (glyph >= 0 && glyph < run.GlyphCount() && run.storageRange.GlyphAt(glyph) == 0) return false;
  }
  return true;
}

const QLFont* TCombiningEngine::FontOf(const Cluster& cluster) {
  if (!fGlyphs.HasLine()) return fGlyphs.FontHandle();
  const TLine& line = fGlyphs.Line();
  const TAttributes& attributes =
      line.RunAt(line.FindRunWithCharIndex(cluster.characters.location)).attributes;
  const bool hasGlyphsOfText =
      attributes.Font().GetBaseFont() && !attributes.Has(TAttributes::kHasImposedGlyph);
  return hasGlyphsOfText ? attributes.FontObject() : nullptr;
}

// --- Composing characters

bool TCombiningEngine::ComposeSyllables() {
  constexpr Block kVowels[] = {{0x1161, 0x1175}}, kTrailing[] = {{0x11A8, 0x11C2}};
  bool changed = false;
  TCharStreamIterator text(fText);
  const PLRange all = fGlyphs.CharRange();
  for (PLIndex i = all.location + 1; i < all.end(); ++i) {
    const char16_t letter = text.GetChar(i);
    const bool isVowel = IsIn(kVowels, letter);
    if (!isVowel && !IsIn(kTrailing, letter)) continue;
    MarkedText::Characters letters{text.GetChar(i - 1), letter};
    const char16_t next = i + 1 < all.end() ? text.GetChar(i + 1) : u'\0';
    if (isVowel && u_getIntPropertyValue(next, UCHAR_HANGUL_SYLLABLE_TYPE) == U_HST_TRAILING_JAMO) {
      if (!IsIn(kTrailing, next)) continue;  // an old letter, which only the font can join to the others
      letters.push_back(next);
    }
    const Cluster syllable{{i - 1, PLIndex(letters.size())}, true, 1};
    const QLFont* const font = FontOf(syllable);
    MarkedText composed(letters);
    changed |= font && composed.ComposeCanonically() && Apply(syllable, font, composed);
  }
  return changed;
}

TCombiningEngine::Result TCombiningEngine::ResolveCombiningMarks(bool isRightToLeft) {
  Result result;
  ForEachCluster(
      isRightToLeft ? -1 : 1,
      [&](Cluster cluster) {
        if (fGlyphs.HasLine() && cluster.direction > 0) {
          const TLine& line = fGlyphs.Line();
          const PLIndex start = cluster.characters.location;
          const PLIndex end = line.RunAt(line.FindRunWithCharIndex(start)).stringRange.end();
          // Marks in another colour keep it, if the font has them at all.
          if (end < cluster.characters.end() && HasGlyphs({end, cluster.characters.end() - end})) {
            cluster.characters.length = end - start;
            result.resolvedAll = false;
          }
        }
        TCharStream::Buffer buffer;
        MarkedText::Sources indices;
        const char16_t* const characters = CharactersWithGlyphs(cluster, buffer, indices, true);
        if (!characters) return;
        const QLFont* const font = FontOf(cluster);
        const bool isWhole = cluster.hasBase && PLIndex(indices.size()) == cluster.characters.length;
        if (!isWhole || !font) {
          result.resolvedAll = false;
          return;
        }
        MarkedText text({characters, characters + cluster.characters.length});
        if (!Compose(cluster.direction, font->object, text, result.needsShaping)) {
          result.resolvedAll = false;
        } else if (!font->object.GetBaseFont()->IsTailguard()) {
          const bool isApplied = Apply(cluster, font, text);
          const bool hasMarksLeft = cluster.direction > 0 && IsCombiningMark(text.characters.back());
          result.changed |= isApplied;
          result.resolvedAll &= isApplied && !hasMarksLeft;
        }
      },
      &result.resolvedAll);  // the cluster of an engine tells nothing else than that not all are resolved
  return result;
}

bool TCombiningEngine::Compose(int direction, const TFont& font, MarkedText& text, bool& needsShaping) {
  if (direction < 0 && IsAllIn(kArabic, text.characters)) return ComposeArabic(text, needsShaping);
  if (direction < 0 && IsAllIn(kHebrew, text.characters)) return ComposeHebrew(font, text, needsShaping);
  return !HasShapingEngine(text.characters) && text.ComposeCanonically();
}

MarkedText::Characters TCombiningEngine::ComposedForm(const TFont& font, std::u16string_view cluster) {
  constexpr int kRightToLeft = -1;  // as text in Hebrew and Arabic is, and other text does not mind
  MarkedText text({cluster.begin(), cluster.end()});
  bool needsShaping = false;
  return Compose(kRightToLeft, font, text, needsShaping) ? text.characters : MarkedText::Characters();
}

// Only where the font has a place for the mark on this very letter, in the forms that both take there.
bool TCombiningEngine::Build(const QLFont* font, MarkedText& text) {
  const TBaseFont* const face = font->object.GetBaseFont();
  if (!IsIn(kBuiltLetters, text.characters[0]) || !face || !face->GetCommonTable(Tag("GPOS")) ||
      !text.DecomposeMissingLetter(*face))
    return false;
  const char16_t letter = text.characters[0], mark = text.characters[1];
  uint16_t glyphs[2];
  if (face->GetGlyphsForCharacters(text.characters.data(), glyphs, 2) != 2) return false;
  const uint16_t dotted = u_hasBinaryProperty(letter, UCHAR_SOFT_DOTTED) ? glyphs[0] : kNoGlyph;

  const uint32_t script = ScriptTagForScriptCode(ScriptCodeForLongCharacter(letter));
  TLayoutTables& tables = TLayoutTables::Of(font->object);
  const OTL::GSUB& gsub = tables.GSUBFor(script, 0);
  OTL::GlyphLookups composition;
  composition.SetLookupsInRange(gsub.LookupsOf({Tag("ccmp")}), {0, 2});
  if (!composition.empty()) {
    DRSize advances[2];
    TRunGlue view(font, glyphs, advances, 2, 0, nullptr, nullptr);
    SyncState sync;
    gsub.ApplyLookups(view, 1, composition, sync);
  }
  constexpr uint8_t kAbove = 230;
  if (glyphs[0] == dotted && u_getCombiningClass(mark) == kAbove) return false;  // it would keep its dot
  const OTL::GPOS& gpos = tables.GPOSFor(script, 0);
  return gpos.AttachesMark(gpos.LookupsOf({Tag("mark")}), glyphs[1], glyphs[0]);
}

MarkedText::Characters TCombiningEngine::BuiltForm(const QLFont* font, std::u16string_view cluster) {
  MarkedText text({cluster.begin(), cluster.end()});
  return !cluster.empty() && Build(font, text) ? text.characters : MarkedText::Characters();
}

bool TCombiningEngine::CanBuild(const QLFont* font, char32_t letter) {
  if (!IsIn(kBuiltLetters, letter)) return false;
  MarkedText text({char16_t(letter)});
  return Build(font, text);
}

bool TCombiningEngine::BuildMissingLetters() {
  bool changed = false;
  TCharStreamIterator text(fText);
  for (PLIndex i = 0; i < fGlyphs.length(); ++i) {
    if (fGlyphs.GetGlyphID(i) != 0) continue;
    const PLIndex index = fGlyphs.GetStringIndex(i);
    const Cluster letter{{index, 1}, true, 1};
    const QLFont* const font = FontOf(letter);
    MarkedText parts({text.GetChar(index)});
    changed |= font && Build(font, parts) && Apply(letter, font, parts);
  }
  return changed;
}

bool TCombiningEngine::ComposeArabic(MarkedText& text, bool& needsShaping) {
  const MarkedText::Characters original = text.characters;
  needsShaping |= text.DecomposeInitialChar();
  text.ApplyModifiedCombiningClasses(true);
  text.ComposeArabicDecompositions();
  return text.characters != original || text.HasMoved();
}

bool TCombiningEngine::ComposeHebrew(const TFont& font, MarkedText& text, bool& needsShaping) {
  const MarkedText::Characters original = text.characters;
  needsShaping |= text.DecomposeInitialChar();
  const bool isReordered = text.ApplyModifiedCombiningClasses(false);
  if (!FontCanPositionMarks(font, Tag("hebr"))) {
    while (text.ComposeHebrewPresentationForms(*font.GetBaseFont(), isReordered)) {
    }
  }
  return text.characters != original || text.HasMoved();
}

bool TCombiningEngine::Apply(const Cluster& cluster, const QLFont* font, const MarkedText& text) {
  TRunGlue::ComposedCharacters composed;
  TInlineVector<uint16_t, 30> glyphs(text.characters.size());
  font->object.GetBaseFont()->GetGlyphsForCharacters(text.characters.data(), glyphs.data(),
                                                     long(glyphs.size()));
  for (size_t i = 0; i < text.characters.size();) {
    const size_t start = i;
    char32_t character;
    U16_NEXT(text.characters.data(), i, text.characters.size(), character);
    uint16_t glyph = glyphs[start];
    if (glyph == 0 || glyph == kNoGlyph) {
      if (character != kGraphemeJoiner) return false;
      glyph = kNoGlyph;
    }
    composed.push_back({glyph, IsCombiningMark(character), text.sources[start], PLIndex(i - start) - 1});
  }
  return fGlyphs.ReplaceCharRangeWithGlyphs(cluster.characters, composed, font);
}

// --- Positioning marks

bool TCombiningEngine::PlaceCombiningMarks() {
  bool changed = false;
  PLIndex skipped = 0;  // up to here
  ForEachCluster(1, [&](Cluster cluster) {
    if (cluster.characters.location < skipped) return;
    if (cluster.hasBase) {
      const auto type = PLStringCharacterClusterType::ComposedCharacter;
      const PLRange whole = fText.GetClusterRangeForRange(cluster.characters, type);
      skipped = whole.end();
      // The font may have places for some of the marks only.
      TCharStreamIterator text(fText);
      const bool isBehindMark = IsCombiningMark(text.GetChar(cluster.characters.location));
      PLIndex end = cluster.characters.end();
      while (end < whole.end() && IsCombiningMark(text.GetChar(end))) ++end;
      if (end == whole.end() && (isBehindMark || cluster.characters.location == whole.location))
        cluster.characters = whole;
      if (whole != cluster.characters) return;
    }
    TCharStream::Buffer buffer;
    MarkedText::Sources indices;
    const char16_t* const characters = CharactersWithGlyphs(cluster, buffer, indices, false);
    if (!characters) return;
    if (!cluster.hasBase) changed |= PlaceLoneMark(indices[0]);
    if (indices.size() < 2) return;
    MarkedText::Characters text;
    for (const PLIndex index : indices) text.push_back(characters[index - cluster.characters.location]);
    // Where the letter took in a mark, the next one has that mark's place in the text.
    MarkedText composed({characters, characters + cluster.characters.length});
    if (text.size() < composed.characters.size() && composed.ComposeCanonically() &&
        composed.characters.size() == text.size())
      text = composed.characters;
    changed |= TGlyphComposer(fGlyphs.Line()).ComposeGlyphs(text, indices);
  });
  return changed;
}

// One whose ink reaches back would stand on the glyph before it, which is not its base.
bool TCombiningEngine::PlaceLoneMark(PLIndex character) {
  const TLine& line = fGlyphs.Line();
  TRun& run = line.RunAt(line.FindRunWithCharIndex(character));
  const PLIndex index = run.GetGlyphIndexForCharIndex<false>(character);
  if (index < 0 || index >= run.GlyphCount() || run.storageRange.IsDeleted(index)) return false;
  const uint16_t glyph = run.storageRange.GlyphAt(index);
  DRRect box;
  run.Font().GetBoundingBoxesForGlyphs(&glyph, &box, 1, kQLFontOrientationDefault);
  if (!(box.origin.x < 0)) return false;
  const DRSize advance = run.storageRange.AdvanceAt(index);
  run.storageRange.SetAdvance(index, {advance.width - box.origin.x, advance.height});
  run.storageRange.SetOrigin(index, {-box.origin.x, 0});
  return true;
}
