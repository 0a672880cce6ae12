// The 'GDEF' table: glyph classes, mark attachment classes, mark filtering sets and the item variation store.
#pragma once

#include "faces/tables/ClassDefTable.h"
#include "faces/tables/Coverage.h"
#include "faces/tables/GlyphBits.h"
#include "faces/tables/LayoutTables.h"
#include "platform/facereader/ItemVariationStore.h"

namespace OTL {

enum GlyphClass : uint16_t { kBaseGlyph = 1, kLigatureGlyph = 2, kMarkGlyph = 3, kComponentGlyph = 4 };

struct GDEFHeader {
  BE16 majorVersion, minorVersion;
  BE16 glyphClassDefOffset, attachListOffset, ligCaretListOffset, markAttachClassDefOffset;
};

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

  const ItemVariationStore& Variations() const { return fItemVariationStore; }

 private:
  TableView fTable;
  ClassDefTable fGlyphClasses;
  bool fHasMarkGlyphSets = false;
  ItemVariationStore fItemVariationStore;
};

}  // namespace OTL
