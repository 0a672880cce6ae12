// The 'GDEF' table: glyph classes, mark attachment classes, mark filtering sets and the item variation store.
#pragma once

#include "faces/tables/ClassDefTable.h"
#include "faces/tables/Coverage.h"
#include "faces/tables/GlyphBits.h"
#include "faces/tables/LayoutTables.h"
#include "platform/facereader/ItemVariationStore.h"

namespace OTL {

enum GlyphClass : uint16_t { kBaseGlyph = 1, kLigatureGlyph = 2, kMarkGlyph = 3, kComponentGlyph = 4 };

class GDEF {
 public:
  GDEF() = default;
  explicit GDEF(TableView table);

  explicit operator bool() const { return bool(fTable); }
  const ClassDefTable& GlyphClasses() const { return fGlyphClasses; }
  ClassDefTable MarkAttachmentClasses() const;
  // Only to search in. Covers nothing when there is no such set.
  Coverage MarkFilteringSet(uint16_t index) const;

  // Adds the glyphs that the lookup's flags ignore.
  void AddGlyphsIgnoredByLookupTable(const LookupTable& lookup, GlyphBits ignored) const;
  template <class Visit>
  void IterateGlyphsIgnoredByLookupTable(const LookupTable& lookup, Visit&& visit) const {
    AllGlyphBits ignored{};
    AddGlyphsIgnoredByLookupTable(lookup, ignored);
    ForEachGlyph(ignored, visit);
  }

  // The delta of a VariationIndex table, at an offset from its parent: 0 without an offset, and 0 for Device
  // tables, which only hint pixels.
  double DeltaValue(TableView parent, uint16_t deviceOffset,
                    ItemVariationStore::Coordinates coordinates) const;

 private:
  TableView fTable;
  ClassDefTable fGlyphClasses;
  bool fHasMarkGlyphSets = false;
  ItemVariationStore fItemVariationStore;
};

}  // namespace OTL
