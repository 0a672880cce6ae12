/*
 * Converts planned GSUB lookups, one per call, into subtables that are appended to a shared morph
 * chain. Convert sets the options and the ignored glyphs for the current lookup, then picks a
 * conversion by the type of its first subtable. Chained rules go on to either single substitutions
 * or ligatures in context. Until the joining subtable is made, the results of the other
 * conversions are also recorded in fArabic, so lookups have to arrive in the order of the plan.
 * Any step that fails or exceeds the limits makes the whole call false.
 */
#include "conversion/LookupConverter.h"

#include "conversion/MorxContextualSubtableBuilder.h"
#include "conversion/MorxSwashSubtableBuilder.h"
#include "faces/TBaseFont.h"
#include "faces/tables/GDEF.h"
#include "faces/tables/SubstitutionSubtable.h"

namespace {

// Glyphs stand in visual order, so a descending subtable reads right-to-left text from its start. The default
// script is that of any text.
uint32_t CoverageOfLookup(const LookupInfo& info) {
  uint32_t direction = 0;
  // Left-to-right text gets neither direction bit. A horizontal-only lookup returns before any
  // orientation bit is added.
  if (info.direction != ScriptDirection::LeftToRight)
    direction = info.isInDefaultScript ? MorxSubtable::kLogicalOrder : MorxSubtable::kDescending;
  if (info.feature.flags & kHorizontalOnly) return direction;
  return direction |
         (info.feature.flags & kVerticalOnly ? MorxSubtable::kVertical : MorxSubtable::kAnyOrientation);
}

// For a subtable that meets a rule's lookahead before its input.
MorxSubtableOptions InOppositeDirection(MorxSubtableOptions options) {
  // Toggles the bit, so a subtable that was descending becomes ascending. The other coverage bits
  // and the feature flags stay.
  return {options.coverage ^ MorxSubtable::kDescending, options.subFeatureFlags};
}

// A lookahead of A B C is met as C B A by a subtable that reads against the text.
GlyphSets Reversed(const GlyphSets& sets) { return {sets.rbegin(), sets.rend()}; }

bool HasRightToLeftLetters(const TBaseFont& font) {
  // Hebrew and Arabic alef stand for their scripts. Glyph 0 means that the font has no glyph for
  // the character.
  constexpr char16_t kLetters[] = {u'\u05D0', u'\u0627'};
  uint16_t glyphs[std::size(kLetters)] = {};
  font.GetGlyphsForCharacters(kLetters, glyphs, std::ssize(kLetters));
  return glyphs[0] || glyphs[1];
}

bool HasOneLookupAtFirstGlyph(const SubstFormat3& rule) {
  return rule.records.size() == 1 && rule.records[0].sequenceIndex == 0;
}

}  // namespace

// The font, lookup list, chain and limits are kept by reference and must outlive the converter.
LookupConverter::LookupConverter(const TBaseFont& font, const OTL::LookupListTable& lookups,
                                 std::optional<ArabicLookups> arabic, MorxChainBuilder& chain,
                                 ConversionLimits& limits)
    : fFont(font), fLookups(lookups), fArabic(std::move(arabic)), fChain(chain), fLimits(limits) {}

bool LookupConverter::Convert(const LookupInfo& info, uint32_t subFeatureFlags) {
  fOptions = {CoverageOfLookup(info), subFeatureFlags};
  // The joining entry has no place in the lookup list, so it must leave before its index is looked
  // up.
  if (info.index == LookupInfo::kJoining) return ConvertJoining();
  const OTL::LookupTable lookup = LookupOfList(fLookups, size_t(info.index));
  if (!CollectIgnoredGlyphs(lookup)) return false;
  const OTL::LookupSubtable first = OTL::ResolveLookupSubtableWithIndex(lookup, 0);
  switch (first.type) {
    case OTL::kSingleSubstitution:
    case OTL::kAlternateSubstitution:
      // Selectors count from 1 and alternates from 0: selector 3 takes alternate 2. Features
      // without numbered values take the first alternate.
      return ConvertSingle(first, info.feature.flags & kValueIsSelector ? info.feature.selector - 1u : 0);
    case OTL::kMultipleSubstitution:
      return ConvertMultiple(first.table, info.direction);
    case OTL::kLigatureSubstitution:
      return ConvertLigatures(first.table);
    case OTL::kChainedSubstitution:
      return ConvertChainingRules(lookup);
    default:
      return false;
  }
}

bool LookupConverter::CollectIgnoredGlyphs(const OTL::LookupTable& lookup) {
  // The list still holds the glyphs of the previous lookup. It has to be emptied even when this
  // lookup ignores nothing.
  fIgnored.clear();
  if (!(lookup.Flag() & OTL::kIgnoresGlyphs)) return true;
  const TableView gdef = fFont.GetCommonTable(Tag("GDEF"));
  OTL::GDEF(gdef).IterateGlyphsIgnoredByLookupTable(lookup,
                                                    [&](uint16_t glyph) { fIgnored.push_back(glyph); });
  return fLimits.Spend(sizeof(OTL::AllGlyphBits) + gdef.size() + fIgnored.size());
}

bool LookupConverter::ConvertJoining() {
  MorxContextualSubtableBuilder builder;
  // Dereferencing is valid because the plan adds its single joining entry only along with fArabic.
  // The exchange leaves fArabic empty, which ends the recording for later lookups.
  return builder.FromArabicLookups(fFont, fLimits, fOptions, *std::exchange(fArabic, std::nullopt)) &&
         fChain.Append(builder, fLimits);
}

bool LookupConverter::NoteSubstitutes(const PLData* lookupTable) {
  if (!fArabic) return true;
  // Only the growth is charged, since earlier entries were paid for when they were added.
  const size_t known = fArabic->prevLigatures.size();
  AddPrevLigaturesFromSingleSubstitutionLookupTable(*fArabic, lookupTable);
  return fLimits.Spend(fLimits.kStepsPerRecord * (fArabic->prevLigatures.size() - known));
}

bool LookupConverter::ConvertSingle(OTL::LookupSubtable subtable, size_t alternate) {
  MorxSwashSubtableBuilder builder;
  // The builder has to run first: it makes the lookup table that NoteSubstitutes reads.
  return builder.FromLookupSubtable(fLimits, fOptions, subtable, fIgnored, alternate) &&
         NoteSubstitutes(builder.LookupTable()) && fChain.Append(builder, fLimits);
}

// Glyphs are inserted in visual order, which has to be that of the text too.
bool LookupConverter::ConvertMultiple(TableView subtable, ScriptDirection direction) {
  const bool isRightToLeft = direction == ScriptDirection::RightToLeft;
  InsertionInputs inputs;
  MorxInsertionSubtableBuilder insertions;
  if (!InsertionInputsForMultipleSubst(fLimits, subtable, isRightToLeft, inputs) ||
      !insertions.FromInsertionInputs(fLimits, fOptions, inputs))
    return false;
  const auto isLonger = [](const InsertionInput& input) { return !input.inserted.empty(); };
  // A lookup for text of any direction can't put inserted glyphs in an order that suits both
  // directions. It is refused only if the font has right-to-left letters and some input really
  // inserts glyphs; one-for-one replacements have no order to get wrong.
  if (direction == ScriptDirection::Any && HasRightToLeftLetters(fFont) &&
      std::ranges::any_of(inputs, isLonger))
    return false;
  if (fArabic) AddPrevLigaturesFromInsertionInputs(*fArabic, inputs);
  MorxSwashSubtableBuilder replacements;
  replacements.FromInsertionInputs(fLimits.GlyphCount(), fOptions, inputs);
  // Both subtables are made from the same inputs. The insertions go first, while the glyphs that
  // they look for have not been replaced yet.
  return fChain.Append(insertions, fLimits) && fChain.Append(replacements, fLimits);
}

bool LookupConverter::AppendLigatures(MorxSubtableOptions options, const LigatureContext& context,
                                      const LigInputs& inputs) {
  if (fArabic) AddPrevLigaturesFromLigInputs(*fArabic, inputs);
  MorxLigatureSubtableBuilder builder;
  return builder.FromLigInputs(fLimits, options, context, inputs, fIgnored) &&
         fChain.Append(builder, fLimits);
}

bool LookupConverter::ConvertLigatures(TableView subtable) {
  LigInputs inputs;
  return LigInputsForLigatureSubst(fLimits, subtable, fIgnored, inputs) &&
         AppendLigatures(fOptions, {}, inputs);
}

OTL::LookupSubtable LookupConverter::NestedSubtable(const SubstFormat3& rule) const {
  // Needs a rule with at least one record. The empty result for several subtables has type 0,
  // which matches neither type that the callers accept.
  const OTL::LookupTable lookup = LookupOfList(fLookups, rule.records[0].lookupListIndex);
  return lookup.SubtableCount() == 1 ? OTL::ResolveLookupSubtableWithIndex(lookup, 0) : OTL::LookupSubtable();
}

// A rule without a lookup keeps those after it from its glyph.
bool LookupConverter::ConvertChainingRules(const OTL::LookupTable& lookup) {
  std::vector<SubstFormat3> rules;
  bool hasLookups = false;
  for (size_t i = 0; i < lookup.SubtableCount(); ++i) {
    const OTL::LookupSubtable subtable = OTL::ResolveLookupSubtableWithIndex(lookup, i);
    SubstFormat3& rule = rules.emplace_back();
    if (subtable.type != OTL::kChainedSubstitution ||
        !ParseSubstFormat3(fLimits, subtable.table, fIgnored, rule))
      return false;
    // A rule may have no lookup, or one that applies at its first glyph. Several lookups, or one
    // at a later position, can't be converted here.
    if (!rule.records.empty() && !HasOneLookupAtFirstGlyph(rule)) return false;
    hasLookups |= !rule.records.empty();
  }
  // Rules without any lookup change no glyph, so nothing is appended and the conversion still
  // succeeds.
  if (!hasLookups) return true;
  const bool formsLigatures =
      rules.size() == 1 && NestedSubtable(rules[0]).type == OTL::kLigatureSubstitution;
  return formsLigatures ? ConvertLigaturesInContext(rules[0]) : ConvertSinglesInContext(rules);
}

bool LookupConverter::ConvertSinglesInContext(std::span<const SubstFormat3> rules) {
  std::vector<ContextRule> all;
  for (const SubstFormat3& rule : rules) {
    ContextRule& own = all.emplace_back();
    own.before = Reversed(rule.backtrack);
    own.input = rule.input.front();
    own.skipped = rule.input.size() - 1;
    // Input glyphs after the first are context that the match also steps over. An input of A B
    // with lookahead C gives input A, skipped 1 and after B C.
    own.after.assign(rule.input.begin() + 1, rule.input.end());
    own.after.insert(own.after.end(), rule.lookahead.begin(), rule.lookahead.end());
    if (rule.records.empty()) continue;
    const OTL::LookupSubtable nested = NestedSubtable(rule);
    // The nested lookup may cover more glyphs than this rule, so only those in the rule's first
    // input set are taken.
    const auto substitutes = CreateSingleSubstitutionLookupTable(
        fLimits, nested, nullptr, [&](uint16_t glyph) { return Contains(own.input, glyph); });
    if (nested.type != OTL::kSingleSubstitution || !substitutes || !NoteSubstitutes(substitutes))
      return false;
    ForEachSubstitute(substitutes, [&](uint16_t glyph, uint16_t substitute) {
      own.substitutes.emplace(glyph, substitute);
    });
  }
  // Where only what follows matters, it is read first. Then no glyph has to wait.
  const bool isAgainstText =
      std::ranges::all_of(all, [](const ContextRule& rule) { return rule.before.empty() && !rule.skipped; });
  // A rule with after B C gets before C B and an empty after. One rule with a backtrack or skipped
  // glyphs is enough to keep the whole lookup in text order, as all rules share a subtable.
  if (isAgainstText)
    for (ContextRule& rule : all) rule.before = Reversed(std::exchange(rule.after, {}));
  MorxContextualSubtableBuilder builder;
  return builder.FromRules(fLimits, isAgainstText ? InOppositeDirection(fOptions) : fOptions, all,
                           isAgainstText, fIgnored) &&
         fChain.Append(builder, fLimits);
}

// A ligature is formed at its last component, so there can be a context only on the side that comes first.
bool LookupConverter::ConvertLigaturesInContext(const SubstFormat3& rule) {
  if (!rule.backtrack.empty() && !rule.lookahead.empty()) return false;
  LigInputs inputs;
  if (!LigInputsForLigatureSubst(fLimits, NestedSubtable(rule).table, fIgnored, inputs)) return false;
  // This has to come before the length check, so that ligatures which the rule can't reach don't
  // make it fail.
  std::erase_if(inputs, [&](const LigInput& input) {  // the nested lookup may serve other rules too
    for (size_t i = 0; i < std::min(input.components.size(), rule.input.size()); ++i) {
      if (!Contains(rule.input[i], input.components[i])) return true;
    }
    return false;
  });
  // What the rule names must be what the ligature takes, but for components after all that it names.
  const auto isOther = [&](const LigInput& input) {
    // With two input sets, a ligature of one component would leave the second set as a condition
    // on what follows. One of three is fine at the end of the rule, but would reach into a
    // lookahead.
    return input.components.size() < rule.input.size() ||
           (!rule.lookahead.empty() && input.components.size() > rule.input.size());
  };
  if (std::ranges::any_of(inputs, isOther)) return false;
  if (rule.lookahead.empty()) return AppendLigatures(fOptions, {Reversed(rule.backtrack)}, inputs);
  // For components f i with lookahead A B, the subtable meets B, A, i, f. Components, context and
  // direction must all be turned around together.
  for (LigInput& input : inputs) std::ranges::reverse(input.components);
  return AppendLigatures(InOppositeDirection(fOptions), {Reversed(rule.lookahead), true}, inputs);
}
