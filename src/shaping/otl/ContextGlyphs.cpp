#include "shaping/otl/ContextGlyphs.h"

#include "faces/tables/ContextRules.h"
#include "faces/tables/SubstitutionSubtable.h"

namespace OTL {
namespace {

constexpr ptrdiff_t kMaxRecords = 1 << 16;

class ContextGlyphs {
 public:
  ContextGlyphs(ContextRules::Kind kind, const GDEF& gdef, GlyphBits glyphs)
      : fKind(kind), fClasses(gdef.GlyphClasses()), fGlyphs(glyphs) {}

  bool AddSubtable(const Lookup::Subtable& subtable) {
    constexpr uint16_t kFormatOfSingleRule = 3;
    const bool hasSingleRule = FormatOf(subtable.table) == kFormatOfSingleRule;
    if (hasSingleRule && NeedsMarks(ContextRules(subtable.table, fKind, 0, 1))) return fRecordsLeft > 0;
    subtable.coverage.Iterate([&](uint16_t first, uint16_t last, uint32_t index) {
      for (uint32_t glyph = first; glyph <= last && fRecordsLeft > 0; ++glyph, --fRecordsLeft) {
        if (hasSingleRule || !NeedsMarks(ContextRules(subtable.table, fKind, uint16_t(glyph), ++index)))
          AddGlyphs(fGlyphs, glyph, glyph);
      }
      return fRecordsLeft > 0;
    });
    return fRecordsLeft > 0;
  }

  bool AddLigatures(const Lookup::Subtable& subtable) {
    const SubstitutionSubtable sets(subtable.table);
    subtable.coverage.Iterate([&](uint16_t first, uint16_t last, uint32_t index) {
      for (uint32_t glyph = first; glyph <= last && fRecordsLeft > 0; ++glyph, --fRecordsLeft) {
        const auto ligatures = sets.ListAt(index++);
        fRecordsLeft -= std::ssize(ligatures.records);
        FindLigature(ligatures, [&](uint16_t, const Array<BE16>& components) {
          const uint32_t needed = components.empty() ? glyph : uint32_t(components[components.size() - 1]);
          AddGlyphs(fGlyphs, needed, needed);
          return false;
        });
      }
      return fRecordsLeft > 0;
    });
    return fRecordsLeft > 0;
  }

 private:
  // Whether all the rules do. Adds the marks.
  bool NeedsMarks(ContextRules&& rules) {
    while (const ContextRule* rule = rules.Next()) {
      if (fRecordsLeft <= 0) return false;
      if (!AddMarks(rule->lookahead) && !AddMarks(rule->input) && !AddMarks(rule->backtrack)) return false;
    }
    return true;
  }

  // All glyphs that fit one place of the pattern, if the first of them is a mark.
  bool AddMarks(const GlyphPattern& pattern) {
    return std::ranges::any_of(pattern.values, [&](uint16_t value) {
      bool isFirst = true, isMark = false;
      const auto add = [&](uint16_t first, uint16_t last) {
        if (std::exchange(isFirst, false)) isMark = fClasses.ClassOf(first) == kMarkGlyph;
        if (isMark) AddGlyphs(fGlyphs, first, last);
      };
      IterateMatches(pattern, value, add);
      return isMark;
    });
  }

  template <class Visit>
  void IterateMatches(const GlyphPattern& pattern, uint16_t value, Visit&& visit) {
    if (--fRecordsLeft <= 0) return;
    if (pattern.coverages) {
      Coverage(pattern.coverages.from(value), Coverage::Init::SearchOnly)
          .Iterate([&](uint16_t first, uint16_t last, uint16_t) {
            visit(first, last);
            return --fRecordsLeft > 0;
          });
    } else if (!pattern.classes) {
      visit(value, value);
    } else if (value != 0) {  // the class of all glyphs that the table does not name
      pattern.classes->Iterate([&](uint16_t first, uint16_t last, uint16_t each) {
        if (each == value) visit(first, last);
        --fRecordsLeft;
      });
    }
  }

  const ContextRules::Kind fKind;
  const ClassDefTable& fClasses;
  const GlyphBits fGlyphs;
  ptrdiff_t fRecordsLeft = kMaxRecords;
};

}  // namespace

bool AddContextGlyphs(const Lookup& lookup, const GDEF& gdef, GlyphBits glyphs) {
  const bool isChained = lookup.Type() == kChainedSubstitution;
  ContextGlyphs context(isChained ? ContextRules::Kind::Chained : ContextRules::Kind::Contextual, gdef,
                        glyphs);
  return std::ranges::all_of(lookup.Subtables(), [&](const Lookup::Subtable& subtable) {
    return lookup.Type() == kLigatureSubstitution ? context.AddLigatures(subtable)
                                                  : context.AddSubtable(subtable);
  });
}

}  // namespace OTL
