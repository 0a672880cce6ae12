/*
 * Prepares a subtable for use according to the type in its coverage. The four types with a state
 * machine share ReadStateTable, which checks the header and the states and then notes which
 * classes do nothing at the start of text; the noncontextual type has just a lookup table.
 * Contextual subtables then read their substitution tables, once the header is known to fit.
 */
#include "faces/tables/MorxSubtable.h"

namespace {

template <class Header, class Entry>
void ReadStateTable(MorxSubtable& subtable) {
  if (!subtable.body.record<Header>()) return;
  subtable.states = TVXTStateTable(subtable.body);
  subtable.isValid = subtable.states.IsValid();
  if (!subtable.isValid) return;
  subtable.states.PrepareSearches();
  const auto transitions = subtable.states.GetTransitions<Entry>();
  // Slots are shifted by one to match GlyphMemo: class 3 is noted in slot 4, and kUnknown + 1
  // wraps to slot 0, which stays false. Stopping before class 255 keeps the last slot at 255.
  for (uint16_t glyphClass = 0; glyphClass < std::min<uint32_t>(transitions.nClasses, UINT8_MAX);
       ++glyphClass) {
    const Entry* const entry = transitions.EntryFor(TVXTStateTable::kStartOfText, glyphClass);
    subtable.isIdle[glyphClass + 1u] = entry && entry->newState == TVXTStateTable::kStartOfText &&
                                       !(entry->flags & TVXTStateTable::kDontAdvance) && !entry->HasAction();
  }
}

// Their offsets have no count: they end where the first of the tables begins. Those that overlap too often to
// be sound are searched unit by unit.
std::vector<TVXTLookupTable> ReadSubstitutions(TableView offsets) {
  constexpr size_t kMostReadings = 64;
  size_t room = kMostReadings * offsets.size();
  std::vector<TVXTLookupTable> tables;
  for (size_t i = 0, end = offsets.size(); i + sizeof(BE32) <= end; i += sizeof(BE32)) {
    const uint32_t offset = offsets.u32(i);
    // The smallest offset so far bounds the list: if the first is 12 and none is smaller, there
    // are three, at 0, 4 and 8. An offset of 0 does not end it.
    if (offset) end = std::min<size_t>(end, offset);
    TVXTLookupTable& table = tables.emplace_back(offsets.from(offset));
    // The table stays in the list without prepared searches, and a smaller one after it may still
    // use the room.
    if (table.UnitsSize() > room) continue;
    room -= table.UnitsSize();
    table.PrepareSearches();
  }
  return tables;
}

}  // namespace

MorxSubtable::MorxSubtable(const Header& header, TableView body)
    : coverage(header.coverage), subFeatureFlags(header.subFeatureFlags), body(body) {
  // A type without a case, such as 3, leaves isValid false.
  switch (GetType()) {
    case Type::Rearrangement:
      ReadStateTable<TVXTStateTable::Header, MorxRearrangementEntry>(*this);
      break;
    case Type::Contextual:
      ReadStateTable<MorxContextualHeader, MorxContextualEntry>(*this);
      if (isValid)
        substitutions =
            ReadSubstitutions(body.from(body.header<MorxContextualHeader>().substitutionTableOffset));
      break;
    case Type::Ligature:
      ReadStateTable<MorxLigatureHeader, MorxLigatureEntry>(*this);
      break;
    case Type::Insertion:
      ReadStateTable<MorxInsertionHeader, MorxInsertionEntry>(*this);
      break;
    case Type::Noncontextual:
      replacements = TVXTLookupTable(body);
      replacements.PrepareSearches();
      isValid = replacements.IsAccessWithinRange();
      break;
  }
}
