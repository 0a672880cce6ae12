#include "conversion/LookupConverter.h"

#include "conversion/MorxContextualSubtableBuilder.h"
#include "conversion/MorxLigatureSubtableBuilder.h"
#include "conversion/MorxSwashSubtableBuilder.h"
#include "conversion/SubstitutionSubtable.h"
#include "fonts/face/TBaseFont.h"
#include "fonts/tables/GDEF.h"

namespace {

// Glyphs stand in visual order, so a descending subtable reads right-to-left text from its start.
uint32_t CoverageOfLookup(const LookupInfo& info) {
  const uint32_t direction = info.isRightToLeft ? uint32_t(MorxSubtable::kDescending) : 0;
  if (info.feature.flags & kHorizontalOnly) return direction;
  return direction |
         (info.feature.flags & kVerticalOnly ? MorxSubtable::kVertical : MorxSubtable::kAnyOrientation);
}

// For a subtable that meets a rule's lookahead before its input.
MorxSubtableOptions InOppositeDirection(MorxSubtableOptions options) {
  return {options.coverage ^ MorxSubtable::kDescending, options.subFeatureFlags};
}

GlyphSets Reversed(const GlyphSets& sets) { return {sets.rbegin(), sets.rend()}; }

bool HasOneLookupAtFirstGlyph(const SubstFormat3& rule) {
  return rule.records.size() == 1 && rule.records[0].sequenceIndex == 0;
}

}  // namespace

LookupConverter::LookupConverter(const TBaseFont& font, const OTL::LookupListTable& lookups,
                                 std::optional<ArabicLookups> arabic, MorxChainBuilder& chain,
                                 ConversionLimits& limits)
    : fFont(font), fLookups(lookups), fArabic(std::move(arabic)), fChain(chain), fLimits(limits) {}

bool LookupConverter::Convert(const LookupInfo& info, uint32_t subFeatureFlags) {
  fOptions = {CoverageOfLookup(info), subFeatureFlags};
  if (info.index == LookupInfo::kJoining) return ConvertJoining();
  const OTL::LookupTable lookup = LookupOfList(fLookups, size_t(info.index));
  if (!CollectIgnoredGlyphs(lookup)) return false;
  const OTL::LookupSubtable first = OTL::ResolveLookupSubtableWithIndex(lookup, 0);
  switch (first.type) {
    case OTL::kSingleSubstitution:
    case OTL::kAlternateSubstitution:
      return ConvertSingle(first, info.feature.flags & kValueIsSelector ? info.feature.selector - 1u : 0);
    case OTL::kMultipleSubstitution:
      return ConvertMultiple(first.table, info.isRightToLeft);
    case OTL::kLigatureSubstitution:
      return ConvertLigatures(first.table);
    case OTL::kChainedSubstitution:
      return ConvertChainingRules(lookup);
    default:
      return false;
  }
}

bool LookupConverter::CollectIgnoredGlyphs(const OTL::LookupTable& lookup) {
  fIgnored.clear();
  if (!(lookup.Flag() & OTL::kIgnoresGlyphs)) return true;
  const TableView gdef = fFont.GetCommonTable(Tag("GDEF"));
  OTL::GDEF(gdef).IterateGlyphsIgnoredByLookupTable(lookup,
                                                    [&](uint16_t glyph) { fIgnored.push_back(glyph); });
  return fLimits.Spend(sizeof(OTL::AllGlyphBits) + gdef.size() + fIgnored.size());
}

bool LookupConverter::ConvertJoining() {
  MorxContextualSubtableBuilder builder;
  return builder.FromArabicLookups(fFont, fLimits, fOptions, *std::exchange(fArabic, std::nullopt)) &&
         fChain.Append(builder, fLimits);
}

bool LookupConverter::NoteSubstitutes(const PLData* lookupTable) {
  if (!fArabic) return true;
  const size_t known = fArabic->prevLigatures.size();
  AddPrevLigaturesFromSingleSubstitutionLookupTable(*fArabic, lookupTable);
  return fLimits.Spend(fLimits.kStepsPerRecord * (fArabic->prevLigatures.size() - known));
}

bool LookupConverter::ConvertSingle(OTL::LookupSubtable subtable, size_t alternate) {
  MorxSwashSubtableBuilder builder;
  return builder.FromLookupSubtable(fLimits, fOptions, subtable, fIgnored, alternate) &&
         NoteSubstitutes(builder.LookupTable()) && fChain.Append(builder, fLimits);
}

bool LookupConverter::ConvertMultiple(TableView subtable, bool isRightToLeft) {
  InsertionInputs inputs;
  MorxInsertionSubtableBuilder insertions;
  if (!InsertionInputsForMultipleSubst(fLimits, subtable, isRightToLeft, inputs) ||
      !insertions.FromInsertionInputs(fLimits, fOptions, inputs))
    return false;
  if (fArabic) AddPrevLigaturesFromInsertionInputs(*fArabic, inputs);
  MorxSwashSubtableBuilder replacements;
  replacements.FromInsertionInputs(fLimits.GlyphCount(), fOptions, inputs);
  return fChain.Append(insertions, fLimits) && fChain.Append(replacements, fLimits);
}

bool LookupConverter::AppendLigatures(MorxSubtableOptions options, const GlyphSets& context,
                                      std::span<const std::span<const LigInput>> runs) {
  return std::ranges::all_of(runs, [&](const auto& run) {
    const auto overlap = &run == &runs.back() ? LigatureOverlap::All : LigatureOverlap::Completing;
    MorxLigatureSubtableBuilder builder;
    return builder.FromLigInputs(fLimits, options, context, run, fIgnored, overlap) &&
           fChain.Append(builder, fLimits);
  });
}

bool LookupConverter::ConvertLigatures(TableView subtable) {
  LigInputs inputs;
  if (!LigInputsForLigatureSubst(fLimits, subtable, fIgnored, inputs)) return false;
  if (fArabic) AddPrevLigaturesFromLigInputs(*fArabic, inputs);
  return AppendLigatures(fOptions, {}, SplitIntoLigatureRuns(inputs));
}

OTL::LookupSubtable LookupConverter::NestedSubtable(const SubstFormat3& rule) const {
  return OTL::ResolveLookupSubtableWithIndex(LookupOfList(fLookups, rule.records[0].lookupListIndex), 0);
}

// Of the rules of a lookup only the first that matches applies, but all subtables of a chain do. So only
// rules that differ in nothing but their glyph sets are taken.
bool LookupConverter::IsLikeRule(const SubstFormat3& rule, const SubstFormat3& first) const {
  if (!HasOneLookupAtFirstGlyph(rule) || rule.backtrack.size() != first.backtrack.size() ||
      rule.lookahead.size() != first.lookahead.size())
    return false;
  if (rule.records[0].lookupListIndex == first.records[0].lookupListIndex) return true;
  const OTL::LookupSubtable nested = NestedSubtable(rule);
  return nested.type == OTL::kSingleSubstitution &&
         fLimits.Spend(SubstitutionSubtable(nested.table).Values().size()) &&
         SingleSubstIsEqualTo(nested.table, NestedSubtable(first).table);
}

bool LookupConverter::ConvertChainingRules(const OTL::LookupTable& lookup) {
  const auto parse = [&](size_t index, SubstFormat3& rule) {
    const OTL::LookupSubtable subtable = OTL::ResolveLookupSubtableWithIndex(lookup, index);
    return subtable.type == OTL::kChainedSubstitution &&
           ParseSubstFormat3(fLimits, subtable.table, fIgnored, rule);
  };
  SubstFormat3 first;
  if (!parse(0, first)) return false;
  const bool isOnlyRule = lookup.SubtableCount() == 1;
  if (first.records.empty()) return isOnlyRule;
  if (!HasOneLookupAtFirstGlyph(first)) return false;

  const uint16_t nestedType = NestedSubtable(first).type;
  if (nestedType == OTL::kLigatureSubstitution) return isOnlyRule && ConvertLigaturesInContext(first);
  if (nestedType != OTL::kSingleSubstitution || !ConvertSingleInContext(first)) return false;
  for (size_t i = 1; i < lookup.SubtableCount(); ++i) {
    SubstFormat3 rule;
    if (!parse(i, rule) || !IsLikeRule(rule, first) || !ConvertSingleInContext(rule)) return false;
  }
  return true;
}

bool LookupConverter::ConvertSingleInContext(const SubstFormat3& rule) {
  const auto isInput = [&](uint16_t glyph) { return Contains(rule.input.front(), glyph); };
  const auto substitutes =
      CreateSingleSubstitutionLookupTable(fLimits, NestedSubtable(rule), nullptr, isInput);
  // The rest of the input has to follow just as the lookahead has.
  GlyphSets after(rule.input.begin() + 1, rule.input.end());
  after.insert(after.end(), rule.lookahead.begin(), rule.lookahead.end());

  MorxContextualSubtableBuilder builder;
  const bool isBuilt = rule.backtrack.empty()
                           ? builder.FromSubstitution(fLimits, InOppositeDirection(fOptions), Reversed(after),
                                                      {}, substitutes, fIgnored)
                           : builder.FromSubstitution(fLimits, fOptions, Reversed(rule.backtrack), after,
                                                      substitutes, fIgnored);
  return isBuilt && NoteSubstitutes(substitutes) && fChain.Append(builder, fLimits);
}

// A ligature is formed at its last component, so there can be a context only on the side that comes first.
bool LookupConverter::ConvertLigaturesInContext(const SubstFormat3& rule) {
  if (!rule.backtrack.empty() && !rule.lookahead.empty()) return false;
  LigInputs inputs;
  if (!LigInputsForLigatureSubst(fLimits, NestedSubtable(rule).table, fIgnored, inputs)) return false;
  std::erase_if(inputs, [&](const LigInput& input) {  // the nested lookup may serve other rules too
    for (size_t i = 0; i < std::min(input.components.size(), rule.input.size()); ++i) {
      if (!Contains(rule.input[i], input.components[i])) return true;
    }
    return false;
  });
  if (fArabic) AddPrevLigaturesFromLigInputs(*fArabic, inputs);
  if (rule.lookahead.empty())
    return AppendLigatures(fOptions, Reversed(rule.backtrack), std::array{std::span<const LigInput>(inputs)});

  // Against the direction of the text a ligature does not stay on the component stack, so it can't be a step
  // towards a longer one.
  for (LigInput& input : inputs) std::ranges::reverse(input.components);
  return AppendLigatures(InOppositeDirection(fOptions), Reversed(rule.lookahead),
                         SplitIntoLigatureRuns(inputs));
}
