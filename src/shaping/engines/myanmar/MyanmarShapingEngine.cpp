#include "shaping/engines/myanmar/MyanmarShapingEngine.h"

#include "shaping/engines/CharacterGlyph.h"
#include "shaping/engines/myanmar/MyanmarClasses.h"

using namespace MyanmarClass;

namespace {

using Type = MyanmarCluster::Type;

}  // namespace

bool MyanmarShapingEngine::ApplyScriptShaping(const OTL::GSUB& gsub, OTL::GlyphLookups& plan) {
  if (fGlyphs.Direction() < 0) return false;
  plan.clear();
  SyncState sync;
  AnalyzeCharacters();
  fGlyphs.tiesContexts = true;
  ApplyBasicFeatures(gsub, sync);
  sync.changed |= ReorderClusters();
  fClusters.Tie(fGlyphs);
  ApplyForms(gsub, sync);
  return sync.changed;
}

void MyanmarShapingEngine::AnalyzeCharacters() {
  const auto classOf = [](char32_t character) { return GetMyanmarCharClass(char16_t(character)); };
  const auto characters = ClassifyCharacters(fText, fGlyphs, classOf);
  for (ClassifiedText rest(characters); !rest.empty();) {
    const auto [length, kind] = FindMyanmarCluster(rest);
    fClusters.Add(length, kind);
    rest = rest.subspan(size_t(length));
  }
}

void MyanmarShapingEngine::ApplyBasicFeatures(const OTL::GSUB& gsub, SyncState& sync) {
  OTL::GlyphLookups plan;
  plan.SetLookupsInRange(gsub.LookupsOf({Tag("ccmp"), Tag("locl"), Tag("ltra"), Tag("ltrm")}), {0, -1});
  GlyphGrowth growth;
  gsub.ApplyLookups(fGlyphs, 1, plan, sync, [&](PLRange replaced, PLIndex count) {
    growth.Note(replaced.location, count - replaced.length);
  });
  fClusters.Follow(growth);
}

void MyanmarShapingEngine::ApplyForms(const OTL::GSUB& gsub, SyncState& sync) {
  const auto clusters = fClusters.SpansIn(fGlyphs);
  OTL::GlyphLookups plan;
  for (const uint32_t tag : {Tag("rphf"), Tag("pref"), Tag("blwf"), Tag("pstf")})
    plan.SetLookupsInSpans(gsub.LookupsOf({tag}), clusters);
  gsub.ApplyLookups(fGlyphs, 1, plan, sync);
}

bool MyanmarShapingEngine::ReorderClusters() {
  const TRunGlue::ManyInsertions insertions(fGlyphs);
  bool changed = false;
  PLIndex circles = 0;
  for (Cluster& cluster : fClusters) {
    const auto [type, hasKinzi] = cluster.kind;
    const PLIndex first = cluster.first += circles;
    PLIndex firstMark = first + 1;
    if (type == Type::NotShaped) continue;
    if (type == Type::Broken) {
      if (!InsertDottedCircle(first)) continue;
      ++cluster.count;
      ++circles;
      changed = true;
    } else if (hasKinzi) {
      fInTextOrder.Rotate(first, first + kKinziLength, first + kKinziLength + 1);
      firstMark += kKinziLength;
      changed = true;
    }
    if (type != Type::ViramaLast) changed |= ReorderMarks(first, firstMark, cluster.end());
  }
  if (changed) fClusters.ClearSafeToBreakInside(fGlyphs);
  return changed;
}

bool MyanmarShapingEngine::InsertDottedCircle(PLIndex at) {
  const uint16_t circle = GlyphForCharacter(fGlyphs.BaseFont(), kDottedCircle);
  if (!circle || !fInTextOrder.InsertBefore(at, circle)) return false;
  fInTextOrder.ClassWordOf(at) = kGenericBase;
  return true;
}

// The medial RA is reordered before the base, and the vowel E before both.
bool MyanmarShapingEngine::ReorderMarks(PLIndex base, PLIndex firstMark, PLIndex end) {
  bool changed = false;
  const auto moveBeforeBase = [&](PLIndex first, PLIndex last) {
    fInTextOrder.Rotate(base, first, last);
    changed = true;
  };
  PLIndex i = firstMark;
  while (i < end && (fInTextOrder.IsDeleted(i) || ClassOf(i) < kMedialRa)) ++i;
  if (i < end && ClassOf(i) == kMedialRa) {
    const PLIndex next = fInTextOrder.EndOfGlyph(i, end);
    moveBeforeBase(i, next);
    i = next;
  }

  PLIndex vowel = end, endOfVowel = end;
  for (PLIndex next; i < end && ClassOf(i) <= kVowelBefore; i = next) {
    next = fInTextOrder.EndOfGlyph(i, end);
    if (ClassOf(i) != kVowelBefore && ClassOf(i) != kVariationSelector) continue;
    vowel = std::min(vowel, i);
    endOfVowel = next;
  }
  if (vowel < end) moveBeforeBase(vowel, endOfVowel);
  return changed | MoveAnusvaraBeforeVowelBelow(i, end);
}

bool MyanmarShapingEngine::MoveAnusvaraBeforeVowelBelow(PLIndex start, PLIndex end) {
  PLIndex vowel = end, endOfVowel = end;
  for (PLIndex i = start, next; i < end && ClassOf(i) <= kVowelBelow; i = next) {
    next = fInTextOrder.EndOfGlyph(i, end);
    if (ClassOf(i) != kVowelBelow) continue;
    vowel = std::min(vowel, i);
    endOfVowel = next;
  }
  PLIndex endOfAnusvara = endOfVowel;
  while (endOfAnusvara < end && ClassOf(endOfAnusvara) == kAnusvara)
    endOfAnusvara = fInTextOrder.EndOfGlyph(endOfAnusvara, end);
  if (endOfAnusvara == endOfVowel) return false;
  fInTextOrder.Rotate(vowel, endOfVowel, endOfAnusvara);
  return true;
}
