#include "shaping/otl/Lookup.h"

namespace OTL {

Lookup::Lookup(const GCommon& layout, const LookupTable& table) : fTable(table), fType(table.Type()) {
  InitSubtables(layout);
  InitCoverageUnion();
}

void Lookup::InitSubtables(const GCommon& layout) {
  const bool isGSUB = layout.TableKind() == GCommon::Kind::GSUB;
  const uint16_t extension = isGSUB ? uint16_t(kGSUBExtension) : uint16_t(kGPOSExtension);
  // Subtables may share their coverage, and a damaged table may let all of them share a huge one.
  const size_t maxRecords = 4 * layout.Table().size();
  for (size_t i = 0; i < fTable.SubtableCount() && fRecordCount < maxRecords; ++i) {
    const LookupSubtable subtable = ResolveLookupSubtableWithIndex(fTable, i, extension);
    const bool isBrokenExtension = !subtable.type && fTable.Type() == extension;
    if (isBrokenExtension) break;
    fType = subtable.type ? subtable.type : fTable.Type();
    fSubtables.push_back({subtable.table, layout.GetCoverageForSubtable(fType, subtable.table)});
    fRecordCount += 1 + fSubtables.back().coverage.RecordCount();
  }
}

void Lookup::InitCoverageUnion() {
  uint16_t first = 0xFFFF, last = 0;
  for (const Subtable& subtable : fSubtables) {
    first = std::min(first, subtable.coverage.MinGlyph());
    last = std::max(last, subtable.coverage.MaxGlyph());
  }
  if (first > last) return;
  fFirstCovered = first / 64 * 64;
  fCovered.resize(last / 64 - first / 64 + 1);
  for (const Subtable& subtable : fSubtables) {
    fFilters |= subtable.coverage.Filters();
    int glyphsLeft = 0x10000;  // ranges that overlap could name all glyphs thousands of times
    subtable.coverage.Iterate([&](uint16_t from, uint16_t to, uint16_t) {
      if (from > to) return true;
      AddGlyphs(fCovered, from - fFirstCovered, to - fFirstCovered);
      glyphsLeft -= to - from + 1;
      return glyphsLeft > 0;
    });
  }
}

bool Lookup::CoversAny(const GlyphFilters& filters, ConstGlyphBits glyphs) const {
  if (!fFilters.MayShare(filters)) return false;
  if (glyphs.empty()) return true;
  if (fFirstCovered / 64 >= glyphs.size()) return false;
  const ConstGlyphBits others = glyphs.subspan(fFirstCovered / 64);
  for (size_t i = 0; i < std::min(fCovered.size(), others.size()); ++i) {
    if (fCovered[i] & others[i]) return true;
  }
  return false;
}

const AllGlyphBits* Lookup::Ignored(const GDEF& gdef) const {
  if (!gdef) return nullptr;  // which says nothing about how the face's own table has it
  if (!fHasIgnored && fTable.Flag() & kIgnoresGlyphs) {
    fIgnored.reset(new (std::nothrow) AllGlyphBits{});
    if (fIgnored) gdef.AddGlyphsIgnoredByLookupTable(fTable, *fIgnored);
  }
  fHasIgnored = true;
  return fIgnored.get();
}

}  // namespace OTL
