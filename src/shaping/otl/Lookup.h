// A parsed 'GSUB' or 'GPOS' lookup: its subtables with their coverage. A face caches each one that was
// needed.
#pragma once

#include <memory>

#include "faces/tables/GCommon.h"
#include "faces/tables/GlyphSet.h"
#include "faces/tables/PresentGlyphs.h"
#include "shaping/otl/ContextFilter.h"

namespace OTL {

class Lookup {
 public:
  struct Subtable {
    // Asks only the filters, which pays where there are several subtables to choose from.
    bool MayApply(uint16_t glyph, TGlyphIterator& at, ContextFilter::Neighbours& neighbours) const {
      return coverage.Filters().MayHave(glyph) && context.MayMatch(at, neighbours);
    }

    TableView table;
    Coverage coverage;
    ContextFilter context;
  };
  Lookup(const GCommon& layout, const LookupTable& table);

  uint16_t Type() const { return fType; }  // that of the subtables: extensions are resolved
  const LookupTable& Table() const { return fTable; }
  const TInlineVector<Subtable, 4>& Subtables() const { return fSubtables; }
  // What the coverages list, and for each subtable 20, which take as much memory.
  size_t RecordCount() const { return fRecordCount + 20 * fSubtables.size(); }

  // The union of the subtables' coverage.
  GlyphSet::View Covered() const { return fCovered.view(); }
  bool CoversGlyph(uint16_t glyph) const { return Covered().Has(glyph); }
  // Whether any subtable begins with one of the glyphs. Null: they are not known, and the filters have to do.
  bool CoversAny(const GlyphFilters& filters, const PresentGlyphs* glyphs) const {
    return glyphs ? glyphs->SharesAny(Covered()) : fFilters.MayShare(filters);
  }
  // False when a ligature or contextual substitution begins with some of the glyphs, but lacks others for
  // each rule.
  bool MayFindContext(const GDEF& gdef, const PresentGlyphs* glyphs) const;
  // Adds glyphs so that the substitution changes only text that has one of them.
  void AddTriggers(const GDEF& gdef, AllGlyphBits& glyphs) const;

  // The glyphs that the lookup's flags ignore; null when there are none.
  const AllGlyphBits* Ignored(const GDEF& gdef) const;

 private:
  void InitSubtables(const GCommon& layout);
  void InitCoverageUnion();
  const GlyphSet* Context(const GDEF& gdef) const;

  LookupTable fTable;
  uint16_t fType = 0;
  size_t fRecordCount = 0;
  GlyphFilters fFilters;
  GlyphSet fCovered;
  TPublished<std::unique_ptr<GlyphSet>> fContext;  // each rule needs one of them; null: not known
  TPublished<std::unique_ptr<AllGlyphBits>> fIgnored;
  TInlineVector<Subtable, 4> fSubtables;
};

}  // namespace OTL
