// The glyphs at which the subtables of 'morx' can begin to act. Text without any needs no shaping.
#include <algorithm>

#include "faces/ParsedTables.h"
#include "vxt/TVXTMorphChain.h"
#include "vxt/TVXTMorphTable.h"

namespace {

using VisitMorphGlyphs = TVXTMorphTable::VisitGlyphs;

// A machine may act at the end of the text, or on a glyph without a class, and so change any text at all.
enum class UnlistedGlyphs { LeftOut, Counted };

template <class Entry>
bool StateNeedsAction(const Entry* entry) {
  constexpr uint16_t kCommonFlags = 0xE000;  // in all types: marks, actions and "don't advance"
  return entry && (entry->newState != TVXTStateTable::kStartOfText || entry->flags & kCommonFlags ||
                   entry->HasAction());
}

// Glyphs without a class may come first. False when they alone, or the end of the text, make the machine act.
template <class Entry>
bool AddGlyphsOfStates(const TVXTStateTable& table, UnlistedGlyphs unlisted, const VisitMorphGlyphs& visit) {
  constexpr size_t kMostStates = 16;  // of a machine that tells words apart there are two
  const auto transitions = table.GetTransitions<Entry>();
  const auto changesGlyphs = [](const Entry* entry) { return entry && entry->ChangesGlyphs(); };
  TInlineVector<uint16_t, kMostStates> states;
  bool changesAnyText = false;
  for (uint16_t state = TVXTStateTable::kStartOfText; std::ranges::find(states, state) == states.end();) {
    if (states.size() == kMostStates) {
      changesAnyText = true;
      break;
    }
    states.push_back(state);
    if (transitions.nClasses <= TVXTStateTable::kOutOfBounds) break;
    const Entry* const unknown = transitions.EntryFor(state, TVXTStateTable::kOutOfBounds);
    changesAnyText |=
        changesGlyphs(unknown) || changesGlyphs(transitions.EntryFor(state, TVXTStateTable::kEndOfText));
    if (unknown) state = unknown->newState;
  }
  if (changesAnyText && unlisted == UnlistedGlyphs::Counted) return false;
  return table.Classes().Iterate([&](uint16_t first, uint16_t last, uint16_t glyphClass) {
    if (glyphClass >= transitions.nClasses || first > last) return;
    const bool needsAction = std::ranges::any_of(
        states, [&](uint16_t state) { return StateNeedsAction(transitions.EntryFor(state, glyphClass)); });
    if (needsAction) visit(first, last);
  });
}

bool AddReplacedGlyphs(const TVXTLookupTable& replacements, const VisitMorphGlyphs& visit) {
  return replacements.Iterate([&](uint16_t first, uint16_t last, uint16_t replacement) {
    if (replacement == 0 || first > last) return;
    if (first < replacement) visit(first, std::min(last, uint16_t(replacement - 1)));
    if (last > replacement) visit(std::max(first, uint16_t(replacement + 1)), last);
  });
}

bool AddGlyphsOfSubtable(const MorxSubtable& subtable, const TFont& font, UnlistedGlyphs unlisted,
                         const VisitMorphGlyphs& visit) {
  if (subtable.glyphBitmap) {
    for (size_t glyph = 0, count = size_t(font.GetGlyphCount()); glyph < count; ++glyph)
      if (subtable.glyphBitmap.u8(glyph / 8) >> glyph % 8 & 1) visit(uint16_t(glyph), uint16_t(glyph));
    return true;
  }
  if (!subtable.AppliesTo(font.IsVertical())) return true;
  if (!subtable.isValid) return false;
  switch (subtable.GetType()) {
    case MorxSubtable::Type::Rearrangement:
      return AddGlyphsOfStates<MorxRearrangementEntry>(subtable.states, unlisted, visit);
    case MorxSubtable::Type::Contextual:
      return AddGlyphsOfStates<MorxContextualEntry>(subtable.states, unlisted, visit);
    case MorxSubtable::Type::Ligature:
      return AddGlyphsOfStates<MorxLigatureEntry>(subtable.states, unlisted, visit);
    case MorxSubtable::Type::Insertion:
      return AddGlyphsOfStates<MorxInsertionEntry>(subtable.states, unlisted, visit);
    case MorxSubtable::Type::Noncontextual:
      return AddReplacedGlyphs(subtable.replacements, visit);
  }
  return false;
}

template <class FlagsOf>
bool AddGlyphsOfChains(const TFont& font, UnlistedGlyphs unlisted, const VisitMorphGlyphs& visit,
                       const FlagsOf& flagsOf) {
  const auto table = CopyMorphTable(*font.GetBaseFont());
  if (!table) return false;
  for (const MorxChain& chain : table->Chains()) {
    const uint32_t flags = flagsOf(chain);
    for (const MorxSubtable& subtable : chain.subtables)
      if (subtable.subFeatureFlags & flags && !AddGlyphsOfSubtable(subtable, font, unlisted, visit))
        return false;
    if (!chain.IsComplete()) return false;
  }
  return table->IsComplete();
}

}  // namespace

// With combining marks in the text other subtables may be on: those that compose them.
bool TVXTMorphTable::AddShapingGlyphs(const TFont& font, const VisitGlyphs& visit) {
  return AddGlyphsOfChains(font, UnlistedGlyphs::Counted, visit, [&](const MorxChain& chain) {
    return TVXTMorphChain(chain, font, false)
               .ResolveFlags(chain.defaultFlags, font.GetFeatureSettings(), kPLNull) |
           TVXTMorphChain(chain, font, true)
               .ResolveFlags(chain.defaultFlags, font.GetFeatureSettings(), kPLNull);
  });
}

bool TVXTMorphTable::AddCoveredGlyphs(const TFont& font, const PLDictionary* setting,
                                      const VisitGlyphs& visit) {
  const TFontFeatureSettingList settings(PLArray::Make({setting}));
  return AddGlyphsOfChains(font, UnlistedGlyphs::LeftOut, visit, [&](const MorxChain& chain) {
    return TVXTMorphChain(chain, font, false).ResolveFlags(0, settings, nullptr);
  });
}
