/*
 * Cuts Indic text into syllables, has them written in their initial order with features for their
 * characters, and later applies the lookups and the final reordering. SetFeatures classifies the
 * characters, makes the swaps and compositions that help the font, and then goes from syllable to
 * syllable by means of a state table. Characters, classes and glyphs share one index during this.
 * ApplyLookups has to come afterwards: it needs the fixups noted for the syllables and keeps them
 * in step with the glyphs that the lookups add or remove.
 */
#include "shaping/engines/indic/IndicShapingEngine.h"

#include <unicode/unorm2.h>

#include "shaping/engines/CharacterGlyph.h"
#include "shaping/engines/ProhibitedSequences.h"
#include "shaping/engines/indic/IndicSyllable.h"

using namespace IndicClass;

namespace {

constexpr PLIndex kLongestSyllable = 31;
constexpr char32_t kMalayalamDotReph = 0x0D4E;

// In the order in which they are applied
constexpr uint32_t kVersion1Features[] = {
    Tag("nukt"), Tag("akhn"), Tag("rphf"), Tag("blwf"), Tag("half"), Tag("pstf"), Tag("vatu"),
    Tag("init"), Tag("pres"), Tag("abvs"), Tag("blws"), Tag("psts"), Tag("haln"), 0};
// The list above up to 'vatu', for scripts whose glyphs move in version 1: the presentation
// features have to see the final order.
constexpr uint32_t kVersion1BasicFeatures[] = {Tag("nukt"), Tag("akhn"), Tag("rphf"), Tag("blwf"),
                                               Tag("half"), Tag("pstf"), Tag("vatu"), 0};
constexpr uint32_t kVersion2Features[] = {Tag("nukt"),
                                          Tag("akhn"),
                                          Tag("rphf"),
                                          Tag("rkrf"),
                                          Tag("pref"),
                                          Tag("blwf"),
                                          Tag("half"),
                                          Tag("pstf"),
                                          Tag("vatu"),
                                          Tag("cjct"),
                                          0};

// By state, beginning with 0, and the category of the next character: the new state, or -1 where the syllable
// has ended before the character.
constexpr int8_t kSyllableStates[][16] = {
    {1, 6, 8, 3, 4, 1, 6, 1, 9, 1, 1, 11, 12, 13, 15, 17},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1},
    {-1, 6, -1, -1, -1, -1, 5, 4, 9, 9, 10, -1, 12, 13, -1, -1},
    {-1, 6, -1, -1, -1, 2, 5, 4, 9, 9, 10, -1, 12, 13, -1, -1},
    {-1, 6, -1, 3, -1, -1, -1, -1, 7, 1, -1, -1, 12, 13, -1, -1},
    {-1, 6, -1, -1, -1, 2, 5, 6, -1, -1, -1, -1, 12, 13, -1, -1},
    {-1, 6, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, 12, 13, -1, -1},
    {-1, 6, -1, 3, -1, -1, -1, -1, -1, -1, -1, -1, 12, 13, -1, -1},
    {-1, 6, -1, -1, -1, 2, 5, 4, 9, 9, 10, -1, 12, 13, -1, -1},
    {-1, 6, -1, -1, -1, 2, 5, 7, -1, -1, -1, -1, 12, 13, -1, -1},
    {-1, 6, -1, -1, -1, -1, 5, 4, -1, -1, -1, -1, 12, 13, -1, -1},
    {-1, -1, -1, -1, -1, 12, -1, -1, -1, -1, -1, -1, 12, 13, -1, -1},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, 12, 13, -1, -1},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, 14, -1, -1},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1},
    {-1, -1, -1, -1, -1, 16, -1, -1, -1, -1, -1, -1, 22, 13, -1, -1},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, 22, 13, -1, -1},
    {-1, 1, -1, -1, -1, 20, 19, 4, 18, 18, -1, -1, 22, 13, -1, -1},
    {-1, 1, -1, -1, -1, 20, 19, 4, -1, -1, -1, -1, 22, 13, -1, -1},
    {-1, -1, -1, -1, -1, 20, 19, 21, -1, -1, -1, -1, 22, 13, -1, -1},
    {-1, -1, -1, -1, -1, 20, -1, 21, -1, -1, -1, -1, 22, 13, -1, -1},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, 22, 13, -1, -1},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, 13, -1, -1},
};

}  // namespace

// TableFor is given fIsVersion1, so that member has to be declared before fScript.
IndicShapingEngine::IndicShapingEngine(const TCharStream& text, TRunGlue& glyphs,
                                       const IndicClassTable& script, const OTL::GSUB& gsub)
    : OpenTypeShapingEngine(text, glyphs),
      fGSUB(gsub),
      fIsVersion1(gsub.VersionedScriptTag() == 0),
      fScript(IndicFontClasses::TableFor(glyphs.FontHandle(), gsub, script, fIsVersion1)) {}

const uint32_t* IndicShapingEngine::Features() const {
  if (!fIsVersion1) return kVersion2Features;
  return fScript.rules.movesGlyphsInVersion1 ? kVersion1BasicFeatures : kVersion1Features;
}

void IndicShapingEngine::SetFeatures(OpenTypeReorderingOutput& output) {
  fClasses.reserve(fCharacters.size());
  for (const char32_t character : fCharacters) fClasses.push_back(fScript.getCharClass(character));
  if (fScript.scriptTag == Tag("knda")) PutJoinersAfterRa();
  if (fGSUB.LookupsOf({Tag("nukt")}).empty()) ComposeNuktas();

  IndicReorderingOutput marks(fScript, output, fFixups);
  const auto count = PLIndex(fCharacters.size());
  for (PLIndex start = 0, end; start < count; start = end) {
    end = FindSyllableEnd(start);
    // The second character of a prohibited pair begins a syllable of its own instead of joining
    // the first.
    if (end - start > 1 && IsProhibitedSequence(fCharacters[size_t(start)], fCharacters[size_t(start + 1)]))
      end = start + 1;
    if (IsLoneSubscript({start, end - start})) ++end;
    output.reset(start);
    marks.reset();
    const PLRange syllable{start, end - start};
    if (fIsVersion1) {
      Version1Syllable(*this, syllable, output, marks).WriteSyllable();
    } else {
      // A version 2 syllable answers its own end, which may come earlier than the one found here,
      // and the next round goes on from there.
      end = Version2Syllable(*this, syllable, output, marks, fFixups).WriteSyllable();
    }
    // Whatever the syllable left unwritten follows in text order, so that no character is lost.
    for (PLIndex i = start; i < end; ++i) {
      if (!output.IsWritten(i))
        output.writeChar(fCharacters[size_t(i)], i, IndicFeatures::kPostBaseFeatures, fClasses[size_t(i)]);
    }
  }
}

// A subscript that is shown by itself is typed as a virama and its consonant, and stands below a dotted
// circle.
bool IndicShapingEngine::IsLoneSubscript(PLRange syllable) {
  const PLIndex next = syllable.end();
  // The consonant has to be a whole syllable itself. A virama at 4 takes in a consonant at 5 and
  // the syllable ends at 6, but not if the consonant's own syllable goes on to 7.
  return syllable.length == 1 && CategoryAt(syllable.location) == kVirama &&
         next < PLIndex(fClasses.size()) && CategoryAt(next) == kConsonant &&
         FindSyllableEnd(next) == next + 1;
}

PLIndex IndicShapingEngine::FindSyllableEnd(PLIndex start) {
  const PLIndex end = WalkSyllable(start);
  // A swap changes the order of categories that the state table reads, so the syllable is walked
  // again and may now end elsewhere.
  return PutNuktasFirst({start, end - start}) ? WalkSyllable(start) : end;
}

PLIndex IndicShapingEngine::WalkSyllable(PLIndex start) const {
  // Row 0 has no -1, so at least one character is taken and the loop over the syllables moves on.
  // A longer run is cut after 31 characters, a dot reph included.
  const PLIndex limit = std::min(start + kLongestSyllable, PLIndex(fClasses.size()));
  bool hasMatra = false;
  int state = 0;
  for (PLIndex i = HasDotReph(start) ? start + 1 : start; i < limit; ++i) {
    const uint32_t category = CategoryAt(i);
    // Once there has been a matra, a joiner ends the syllable, whatever the table says.
    if (hasMatra && (category == kJoiner || category == kNonJoiner)) return i;
    hasMatra |= category == kMatra;
    // Categories 3, 7, 3 lead through states 3, 4 and 3 and stay in one syllable. Categories 3, 3
    // are parted before the second character, because row 3 has -1 in column 3.
    state = kSyllableStates[state][category];
    if (state < 0) return i;
  }
  return limit;
}

// Fonts of version 1 have it as a letter that stands alone.
bool IndicShapingEngine::HasDotReph(PLIndex start) const {
  const PLIndex next = start + 1;
  return !fIsVersion1 && fCharacters[size_t(start)] == kMalayalamDotReph && next < PLIndex(fClasses.size()) &&
         CategoryAt(next) == kConsonant;
}

// A nukta belongs to its consonant, also when the text has it after the virama. The one that ended the
// syllable counts too.
bool IndicShapingEngine::PutNuktasFirst(PLRange syllable) {
  // The nukta may be the character that ended the syllable, but must lie within the text and the
  // length limit. After a swap the virama is at i + 1 and comes up next, so within the syllable it
  // can move past several nuktas.
  const PLIndex limit = std::min(syllable.location + kLongestSyllable, PLIndex(fClasses.size()));
  bool found = false;
  for (PLIndex i = syllable.location; i < syllable.end() && i + 1 < limit; ++i) {
    if (CategoryAt(i) != kVirama || CategoryAt(i + 1) != kNukta) continue;
    ExchangeWithNext(i);
    found = true;
  }
  return found;
}

// RA, virama and ZWJ ask for a full RA with the next consonant below it: the joiner has to keep RA from its
// virama.
void IndicShapingEngine::PutJoinersAfterRa() {
  for (PLIndex i = 0; i + 2 < PLIndex(fClasses.size()); ++i) {
    if (!(fClasses[size_t(i)] & kReph) || CategoryAt(i + 1) != kVirama || CategoryAt(i + 2) != kJoiner)
      continue;
    ExchangeWithNext(i + 1);
    // RA, virama and ZWJ at 0 to 2 have become RA, ZWJ and virama, and the search goes on at 3.
    i += 2;
  }
}

// A font without rules for nuktas may have the letters that they make as characters. Normalization leaves
// those decomposed.
void IndicShapingEngine::ComposeNuktas() {
  UErrorCode status = U_ZERO_ERROR;
  const UNormalizer2* const form = unorm2_getNFCInstance(&status);
  for (PLIndex i = 0; i + 1 < PLIndex(fClasses.size()); ++i) {
    if (CategoryAt(i + 1) != kNukta || CategoryAt(i) != kConsonant) continue;
    // Looks for the letter from its decomposition: U+0958, for example, comes apart into U+0915
    // and U+093C.
    for (char32_t letter = fScript.First(); letter <= fScript.Last(); ++letter) {
      char16_t parts[2];
      if (unorm2_getRawDecomposition(form, UChar32(letter), parts, 2, &status) != 2 ||
          parts[0] != fCharacters[size_t(i)] || parts[1] != fCharacters[size_t(i + 1)])
        continue;
      const uint16_t glyph = GlyphForCharacter(fGlyphs.BaseFont(), letter);
      if (!glyph) break;
      // Only the glyphs change. Characters and classes still show a consonant and its nukta, so
      // syllables are found as before.
      fGlyphs.SetGlyphID(i, glyph);
      fGlyphs.Delete(i + 1);
      fHasExchanged = true;
      break;
    }
  }
}

// The characters of the text stay where they are: only what stands for them changes.
void IndicShapingEngine::ExchangeWithNext(PLIndex index) {
  const auto i = size_t(index);
  // Characters, classes and glyph IDs have to move together, as later steps read them by the same
  // index.
  std::swap(fCharacters[i], fCharacters[i + 1]);
  std::swap(fClasses[i], fClasses[i + 1]);
  const uint16_t glyph = fGlyphs.GetGlyphID(index);
  fGlyphs.SetGlyphID(index, fGlyphs.GetGlyphID(index + 1));
  fGlyphs.SetGlyphID(index + 1, glyph);
  fHasExchanged = true;
}

bool IndicShapingEngine::FormsReph(PLRange glyphs) const {
  TInlineVector<uint16_t, 3> ids;
  for (PLIndex i = glyphs.location; i < glyphs.end(); ++i) ids.push_back(fGlyphs.GetGlyphID(i));
  return IndicFontClasses::HasForm(fGSUB, fGSUB.LookupsOf({Tag("rphf")}), {ids.data(), ids.size()},
                                   IndicFontClasses::ContextFor(fScript, fIsVersion1));
}

void IndicShapingEngine::ApplyLookups(const OTL::GlyphLookups& plan, SyncState& sync) {
  // Swaps and compositions have changed glyphs even if no lookup does.
  sync.changed |= fHasExchanged;
  if (!fInsertedAll) fFixups.clear();  // they count glyphs that are not there
  GlyphGrowth growth;
  fGSUB.ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync, [&](PLRange replaced, PLIndex count) {
    // A ligature made of three glyphs is noted as 1 - 3 = -2.
    growth.Note(replaced.location, count - replaced.length);
  });
  // The fixups hold positions from before the lookups, so they have to follow the growth before
  // they are applied.
  fFixups.Follow(growth);
  if (MovesGlyphs()) {
    const uint16_t virama = GlyphForCharacter(fGlyphs.BaseFont(), fScript.virama);
    sync.changed |= fFixups.apply(fGlyphs, virama, fScript);
  }
  SetSafeToBreakAfterEachSyllable();
}
