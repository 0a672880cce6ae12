/*
 * Works out which glyphs a lookup skips because of its flags. The constructor checks the header
 * for its version and size and reads the glyph classes once; a table that fails leaves the object
 * false. Mark attachment classes and mark filtering sets are found anew at each call.
 * AddGlyphsIgnoredByLookupTable joins them: ignored classes go in as whole ranges, then single
 * marks by filtering set or attachment class.
 */
#include "faces/tables/GDEF.h"

namespace OTL {
namespace {

struct GDEFHeader12 : GDEFHeader {
  BE16 markGlyphSetsDefOffset;
};
struct GDEFHeader13 : GDEFHeader12 {
  BE32 itemVarStoreOffset;
};
static_assert(sizeof(GDEFHeader) == 12 && sizeof(GDEFHeader12) == 14 && sizeof(GDEFHeader13) == 18);

// A minor version above 3 is read with the header of 1.3, so its further fields go unseen.
size_t HeaderSize(uint16_t minorVersion) {
  return minorVersion < 2    ? sizeof(GDEFHeader)
         : minorVersion == 2 ? sizeof(GDEFHeader12)
                             : sizeof(GDEFHeader13);
}

}  // namespace

GDEF::GDEF(TableView table) {
  const auto& header = table.header<GDEFHeader>();
  if (header.majorVersion != 1 || !table.holds(0, HeaderSize(header.minorVersion))) return;
  fTable = table;
  if (header.glyphClassDefOffset) fGlyphClasses = ClassDefTable(table.from(header.glyphClassDefOffset));
  fHasMarkGlyphSets = header.minorVersion >= 2;
  const uint32_t storeOffset = header.minorVersion >= 3 ? table.header<GDEFHeader13>().itemVarStoreOffset : 0;
  if (storeOffset) fItemVariationStore.Initialize(table.from(storeOffset));
}

ClassDefTable GDEF::MarkAttachmentClasses() const {
  const uint16_t offset = fTable.header<GDEFHeader>().markAttachClassDefOffset;
  return offset ? ClassDefTable(fTable.from(offset)) : ClassDefTable();
}

Coverage GDEF::MarkFilteringSet(uint16_t index) const {
  // The field lies at bytes 12 and 13, behind the end of a 1.0 header, so the flag must be tested
  // first.
  const uint16_t setsOffset = fHasMarkGlyphSets ? fTable.header<GDEFHeader12>().markGlyphSetsDefOffset : 0;
  if (!setsOffset) return {};
  const TableView sets = fTable.from(setsOffset);
  const auto offsets = CountedArray<BE32>(sets, sizeof(BE16));  // behind the format
  return index < offsets.size() ? Coverage(sets.from(offsets[index]), Coverage::Init::SearchOnly)
                                : Coverage();
}

void GDEF::AddGlyphsIgnoredByLookupTable(const LookupTable& lookup, GlyphBits ignored) const {
  const uint16_t flag = lookup.Flag();
  // The flag for a class is the bit with the number of the class.
  const uint16_t classes = flag & (kIgnoreBaseGlyphs | kIgnoreLigatures | kIgnoreMarks);
  fGlyphClasses.Iterate([&](uint16_t first, uint16_t last, uint16_t value) {
    // Class 3, the marks, tests bit 3 of the flags (8 >> 3 & 1 is 1). The limit of 16 keeps a
    // damaged class value from shifting too far.
    if (value < 16 && classes >> value & 1) AddGlyphs(ignored, first, last);
  });
  // With all marks ignored already, a filter on marks can add nothing.
  if (flag & kIgnoreMarks || !(flag & (kUseMarkFilteringSet | kMarkAttachmentType))) return;

  AllGlyphBits marks{};
  fGlyphClasses.PopulateGlyphClassBitmap(kMarkGlyph, marks);
  if (flag & kUseMarkFilteringSet) {
    // Without sets in the table no mark is ignored. When there are sets but not this one, the
    // empty coverage below ignores every mark.
    if (!fHasMarkGlyphSets) return;
    const Coverage kept = MarkFilteringSet(lookup.MarkFilteringSet());
    ForEachGlyph(marks, [&](uint16_t mark) {
      if (!kept.Search(mark)) AddGlyphs(ignored, mark, mark);
    });
  } else if (const ClassDefTable attachment = MarkAttachmentClasses()) {
    ForEachGlyph(marks, [&](uint16_t mark) {
      // Flags of 0x0200 keep the marks of attachment class 2 and ignore the others.
      if (attachment.ClassOf(mark) != flag >> 8) AddGlyphs(ignored, mark, mark);
    });
  }
}

}  // namespace OTL
