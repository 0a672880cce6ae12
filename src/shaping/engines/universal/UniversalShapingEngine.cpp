#include "shaping/engines/universal/UniversalShapingEngine.h"

#include <algorithm>

#include "shaping/engines/CharacterGlyph.h"
#include "shaping/engines/joining/JoiningScriptShapingEngine.h"

using namespace UniversalClass;

// Features that are applied together, mostly to one syllable after the other.
struct UniversalShapingEngine::Stage {
  enum class Scope : uint8_t { Syllables, Repha, Text };
  OTL::FeatureTags features;
  uint32_t newClass = 0;  // of the glyphs that they make; 0: that of the glyph before
  Scope scope = Scope::Syllables;
};

bool UniversalShapingEngine::ApplyScriptShaping(const OTL::GSUB& gsub, OTL::GlyphLookups& plan) {
  constexpr OTL::FeatureTags kFromLeft = {Tag("ltra"), Tag("ltrm")}, kFromRight = {Tag("rtla"), Tag("rtlm")};
  constexpr OTL::FeatureTags kBasic = {Tag("ccmp"), Tag("locl"), Tag("nukt"), Tag("akhn")};
  constexpr OTL::FeatureTags kRephaForm = {Tag("rphf")};
  constexpr OTL::FeatureTags kPreBaseForms = {Tag("pref")};
  constexpr OTL::FeatureTags kForms = {Tag("rkrf"), Tag("abvf"), Tag("blwf"), Tag("half"),
                                       Tag("pstf"), Tag("vatu"), Tag("cjct")};
  plan.clear();
  SyncState sync{.changed = fGlyphs.FilterSurrogates(fText, nullptr)};
  sync.changed |= FindSyllables();
  fGlyphs.tiesContexts = true;
  sync.changed |= InsertDottedCircles();
  sync.changed |= SplitVowels();

  ApplyStage({.features = fGlyphs.Direction() > 0 ? kFromLeft : kFromRight, .scope = Stage::Scope::Text},
             gsub, sync);
  ApplyStage({kBasic}, gsub, sync);
  ApplyStage({kRephaForm, kRepha, Stage::Scope::Repha}, gsub, sync);
  ApplyStage({kPreBaseForms, kVowelSign | kBeforeBase | kIsPreBaseForm}, gsub, sync);
  ApplyStage({kForms}, gsub, sync);
  sync.changed |= ReorderSyllables();
  fSyllables.Tie(fGlyphs);

  if (fClasses.isJoining()) {
    fGlyphs.defersAdvances = true;
    JoiningScriptShapingEngine(fText, fGlyphs, true).SetFeatures(gsub, plan);
    // All other features see the letters in their forms.
    plan.SortLookups();
    gsub.ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync);
    plan.clear();
    sync.changed = true;
  }
  return sync.changed;
}

bool UniversalShapingEngine::FindSyllables() {
  const auto classOf = [&](char32_t character) {
    // A sakot is never a visible halant that a matra would stay behind, however late the font joins it.
    return fClasses.getCharClass(character) | (character == kTaiThamSakot ? uint32_t(kIsSubstituted) : 0);
  };
  auto characters = ClassifyCharacters(fText, fGlyphs, classOf);
  const bool changed = OrderMarks(characters);
  const auto runOf = [&](size_t index) {
    PLIndex inRun;
    return fGlyphs.PhysicalRunIndexWithGlyphIndex(fInTextOrder.InView(PLIndex(index)), &inRun);
  };
  for (ClassifiedText rest(characters); !rest.empty();) {
    auto [length, type] = FindUniversalCluster(rest);
    if (type == UniversalCluster::Type::Broken && length > 1) {
      // Marks share a dotted circle only where they have the same attributes.
      const size_t start = characters.size() - rest.size();
      const PLIndex run = runOf(start);
      for (PLIndex i = 1; i < length; ++i)
        if (runOf(start + size_t(i)) != run) length = i;
    }
    fSyllables.Add(length, type);
    rest = rest.subspan(size_t(length));
  }
  return changed;
}

// A broken cluster gets a dotted circle as its base, unless the text has one there itself.
bool UniversalShapingEngine::InsertDottedCircles() {
  const TRunGlue::ManyInsertions insertions(fGlyphs);
  GlyphGrowth growth;
  uint16_t circle = 0;
  for (const Syllable& syllable : fSyllables) {
    if (syllable.kind != UniversalCluster::Type::Broken) continue;
    const PLIndex at = growth.Moved(syllable.first), character = fInTextOrder.StringIndexOf(at);
    if (character > fGlyphs.CharRange().location &&
        TCharStreamIterator(fText).GetChar(character - 1) == kDottedCircle)
      continue;
    if (!circle) circle = GlyphForCharacter(fGlyphs.BaseFont(), kDottedCircle);
    if (!fInTextOrder.InsertBefore(at, circle)) continue;
    growth.Note(at, 1);
    fInTextOrder.ClassWordOf(at) = kBase;
  }
  fSyllables.Follow(growth);
  return !growth.empty();
}

bool UniversalShapingEngine::SplitVowels() {
  const TRunGlue::ManyInsertions insertions(fGlyphs);
  TCharStreamIterator text(fText);
  GlyphGrowth growth;
  for (PLIndex i = 0; i < fGlyphs.length(); ++i) {
    if (!(fInTextOrder.ClassWordOf(i) & kSplitVowel)) continue;
    PLIndex index = fInTextOrder.StringIndexOf(i);
    growth.Note(i, SplitVowel(i, text.GetFullChar(index)));
  }
  fSyllables.Follow(growth);
  return !growth.empty();
}

// Answers how many glyphs were added. It stays whole when the font lacks a part, or the view has no room for
// all of them.
PLIndex UniversalShapingEngine::SplitVowel(PLIndex index, char32_t vowel) {
  const auto parts = UniversalClassTable::getSplitMatra(vowel);
  const auto count = std::ranges::find(parts, 0) - parts.begin();
  if (count < 2) return 0;
  std::array<uint16_t, 3> glyphs;
  for (PLIndex i = 0; i < count; ++i) {
    glyphs[size_t(i)] = GlyphForCharacter(fGlyphs.BaseFont(), parts[size_t(i)]);
    if (!glyphs[size_t(i)]) return 0;
  }
  const bool isForward = fGlyphs.Direction() > 0;
  const PLIndex at = fInTextOrder.InView(index);
  if (!isForward) std::reverse(glyphs.begin() + 1, glyphs.begin() + count);
  if (!fGlyphs.DoGlyphInsertion(&glyphs[1], count - 1, {.at = at, .source = at, .before = !isForward}))
    return 0;
  fGlyphs.SetGlyphID(fInTextOrder.InView(index), glyphs[0]);
  for (PLIndex i = 0; i < count; ++i)
    fInTextOrder.ClassWordOf(index + i) = fClasses.getCharClass(parts[size_t(i)]);
  return count - 1;
}

void UniversalShapingEngine::ApplyStage(const Stage& stage, const OTL::GSUB& gsub, SyncState& sync) {
  constexpr PLIndex kLongestRepha = 3;
  const OTL::PlannedLookups& lookups = gsub.LookupsOf(stage.features);
  if (lookups.empty()) return;
  OTL::GlyphLookups plan;
  if (stage.scope == Stage::Scope::Text) {
    plan.SetLookupsInRange(lookups, {0, -1});
  } else {
    const PLIndex length = stage.scope == Stage::Scope::Repha ? kLongestRepha : 0;
    plan.SetLookupsInSpans(lookups, fSyllables.SpansIn(fGlyphs, length));
  }
  GlyphGrowth growth;
  const auto noteSubstitution = [&](PLRange replaced, PLIndex count) {
    growth.Note(fInTextOrder.InView({replaced.location, count}).location, count - replaced.length);
    uint32_t& classWord = (*fGlyphs.auxData)[size_t(replaced.location)].classWord;
    classWord = stage.newClass ? stage.newClass : classWord | kIsSubstituted;
  };
  gsub.ApplyLookups(fGlyphs, fGlyphs.Direction(), plan, sync, noteSubstitution);
  fSyllables.Follow(growth);
}
