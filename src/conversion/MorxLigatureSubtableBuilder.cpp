#include "conversion/MorxLigatureSubtableBuilder.h"

#include <ranges>

bool MorxLigatureSubtableBuilder::FromLigInputs(ConversionLimits& limits, MorxSubtableOptions options,
                                                const LigatureContext& context,
                                                std::span<const LigInput> inputs, const GlyphList& ignored) {
  From(limits.GlyphCount(), options, MorxSubtable::Type::Ligature);
  ClassTableBuilder classes(limits.GlyphCount());
  if (!AddClasses(classes, context.before, inputs)) return false;
  const auto tree = BuildLigatureTree(inputs, !context.before.empty(), limits);
  fFirstTreeState = uint16_t(kFirstState + context.before.size());
  if (!tree || !SetClasses(classes, ignored, fFirstTreeState + tree->size(), limits)) return false;

  AddFirstEntries();
  AddContextStates(classes, context.before, *tree);
  for (const StateInfo& state : *tree) {
    if (!AddTreeState(classes, context, state, limits)) return false;
  }
  PopulateBitmap(limits.GlyphCount());
  return true;
}

// Each glyph has a class of its own. After a match that fails the machine knows only the last glyph, so no
// other may have begun another match.
bool MorxLigatureSubtableBuilder::AddClasses(ClassTableBuilder& classes, const GlyphSets& context,
                                             std::span<const LigInput> inputs) {
  const bool knowsAll = context.size() == 1 && std::ranges::all_of(inputs, [](const LigInput& input) {
                          return input.components.size() == 2;
                        });
  for (const uint16_t glyph : std::views::join(context)) {
    if (classes.ClassOf(glyph) || !classes.Set(glyph, classes.NewClass())) return false;
  }
  const size_t contextClasses = classes.Count();
  const auto isInContext = [&](uint16_t glyph) {
    return classes.ClassOf(glyph).value_or(kMostOfAnything) < contextClasses;
  };
  for (const LigInput& input : inputs) {
    if (!knowsAll && (isInContext(input.ligature) || std::ranges::any_of(input.components, isInContext)))
      return false;
    fBitmap.Add(std::ranges::max(input.components));
    for (const uint16_t glyph : input.components) {
      if (!classes.ClassOf(glyph) && !classes.Set(glyph, classes.NewClass())) return false;
    }
  }
  return true;
}

// A state for each set of the context, and one in which the ligatures begin.
void MorxLigatureSubtableBuilder::AddContextStates(const ClassTableBuilder& classes, const GlyphSets& context,
                                                   const std::vector<StateInfo>& tree) {
  const auto fill = [&](Row row, size_t position) {
    if (position < context.size()) {
      const uint16_t entry = GetActionIndex({.newState = uint16_t(kFirstState + position)});
      for (const uint16_t glyph : context[position]) row[*classes.ClassOf(glyph)] = entry;
      return;
    }
    for (size_t i = 0; i < tree.size(); ++i) {
      if (!tree[i].isStart) continue;
      row[*classes.ClassOf(tree[i].identity.front())] =
          GetActionIndex({uint16_t(fFirstTreeState + i), MorxLigatureEntry::kSetComponent});
    }
  };
  AddStartStates([&](Row row) { fill(row, 0); });
  for (size_t position = 1; position <= context.size(); ++position) fill(AddMatchingState(), position);
}

bool MorxLigatureSubtableBuilder::AddTreeState(const ClassTableBuilder& classes,
                                               const LigatureContext& context, const StateInfo& state,
                                               ConversionLimits& limits) {
  // Ligatures that differ only in their last component share their actions.
  std::map<size_t, TriggerMap, std::greater<>> triggersByCompleted;
  for (const auto& [glyph, member] : state.members) {
    if (member.completed) triggersByCompleted[member.completed].emplace(glyph, member.ligature);
  }
  std::map<size_t, uint16_t> firstActions;
  for (const auto& [completed, triggers] : triggersByCompleted) {
    if (!limits.Spend(triggers.rbegin()->first - triggers.begin()->first)) return false;
    firstActions[completed] = AddActions(GlyphSequence(state.identity).last(completed), triggers);
  }

  const auto stateAfter = [&](uint16_t glyph) {
    return context.before.size() == 1 && Contains(context.before[0], glyph) ? kFirstState : uint16_t(0);
  };
  const Row row = AddMatchingState(stateAfter(state.identity.back()));
  for (const auto& [glyph, member] : state.members) {
    MorxStateEntryOne entry{.newState = stateAfter(context.isAgainstText ? glyph : member.ligature),
                            .flags = MorxLigatureEntry::kSetComponent};
    if (member.next != StateMemberInfo::kEnd) entry.newState = uint16_t(fFirstTreeState + member.next);
    if (member.completed) {
      entry.flags |= MorxLigatureEntry::kPerformAction;
      entry.actionIndex = firstActions[member.completed];
    }
    row[*classes.ClassOf(glyph)] = GetActionIndex(entry);
  }
  return std::max({fEntries.size(), fActions.size() / sizeof(BE32), fLigatures.size() / sizeof(BE16)}) <=
         kMostOfAnything;
}

// The component values add up to the index of the ligature. The trigger brings its place among the triggers,
// and the first component, which is popped last, the place where their ligatures begin.
uint16_t MorxLigatureSubtableBuilder::AddActions(GlyphSequence completed, const TriggerMap& triggers) {
  const auto firstAction = uint16_t(fActions.size() / sizeof(BE32));
  const auto firstLigature = uint16_t(fLigatures.size() / sizeof(BE16));
  size_t nextGlyph = triggers.begin()->first;
  AddAction(uint16_t(nextGlyph), 0);
  for (uint16_t place = 0; const auto& [glyph, ligature] : triggers) {
    fComponents.resize(fComponents.size() + sizeof(BE16) * (glyph - nextGlyph));
    Append2_BE(fComponents, place++);
    Append2_BE(fLigatures, ligature);
    nextGlyph = glyph + 1u;
  }
  for (size_t i = completed.size(); i-- > 0;) {
    AddAction(completed[i], i == 0 ? uint32_t(MorxLigatureAction::kLast) : 0);
    Append2_BE(fComponents, i == 0 ? firstLigature : 0);
  }
  return firstAction;
}

// Leads from the glyph to the component value that is appended next.
void MorxLigatureSubtableBuilder::AddAction(uint16_t glyph, uint32_t flags) {
  constexpr uint32_t kOffsetMask = ~uint32_t(MorxLigatureAction::kLast | MorxLigatureAction::kStore);
  Append4_BE(fActions, flags | (uint32_t(fComponents.size() / sizeof(BE16) - glyph) & kOffsetMask));
}
