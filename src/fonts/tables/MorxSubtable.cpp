/*
 * Prepares the body of a 'morx' subtable according to its type: a lookup table for noncontextual
 * replacements, a state table for the others it knows. Each is made ready for searches before its
 * validity is asked for.
 */
#include "fonts/tables/MorxSubtable.h"

namespace {

std::optional<size_t> SizeOfStateHeader(MorxSubtable::Type type) {
  switch (type) {
    case MorxSubtable::Type::Rearrangement:
      return sizeof(TVXTStateTable::Header);
    case MorxSubtable::Type::Contextual:
      return sizeof(MorxContextualHeader);
    case MorxSubtable::Type::Ligature:
      return sizeof(MorxLigatureHeader);
    case MorxSubtable::Type::Insertion:
      return sizeof(MorxInsertionHeader);
    default:
      return std::nullopt;
  }
}

}  // namespace

MorxSubtable::MorxSubtable(const Header& header, TableView body)
    : coverage(header.coverage), subFeatureFlags(header.subFeatureFlags), body(body) {
  if (GetType() == Type::Noncontextual) {
    replacements = TVXTLookupTable(body);
    replacements.PrepareSearches();
    isValid = replacements.IsAccessWithinRange();
  } else if (const auto size = SizeOfStateHeader(GetType()); size && body.holds(0, *size)) {
    // Types without a state header, and bodies too short for theirs, don't get here and leave
    // isValid as it was.
    states = TVXTStateTable(body);
    states.PrepareSearches();
    isValid = states.IsValid();
  }
}
