#include "shaping/otl/Lookup.h"

#include "shaping/otl/ContextGlyphs.h"

namespace OTL {

static ContextFilter FilterOf(bool isGSUB, uint16_t type, TableView subtable) {
  if (isGSUB ? type == kChainedSubstitution : type == kChainedPositioning)
    return {subtable, ContextRules::Kind::Chained};
  if (isGSUB ? type == kContextualSubstitution : type == kContextualPositioning)
    return {subtable, ContextRules::Kind::Contextual};
  return {};
}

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
    fSubtables.push_back({subtable.table, layout.GetCoverageForSubtable(fType, subtable.table),
                          FilterOf(isGSUB, fType, subtable.table)});
    fRecordCount += 1 + fSubtables.back().coverage.RecordCount();
  }
}

void Lookup::InitCoverageUnion() {
  AllGlyphBits covered{};
  for (const Subtable& subtable : fSubtables) {
    fFilters |= subtable.coverage.Filters();
    int glyphsLeft = 0x10000;  // ranges that overlap could name all glyphs thousands of times
    subtable.coverage.Iterate([&](uint16_t first, uint16_t last, uint16_t) {
      if (first > last) return true;
      AddGlyphs(covered, first, last);
      glyphsLeft -= last - first + 1;
      return glyphsLeft > 0;
    });
  }
  fCovered = GlyphSet(covered);
}

const GlyphSet* Lookup::Context(const GDEF& gdef) const {
  if (fType != kLigatureSubstitution && fType != kContextualSubstitution && fType != kChainedSubstitution)
    return nullptr;
  return fContext.get([&]() -> std::unique_ptr<GlyphSet> {
    AllGlyphBits context{};
    if (!AddContextGlyphs(*this, gdef, context)) return nullptr;
    auto needed = std::make_unique<GlyphSet>(context);
    return needed->empty() ? nullptr : std::move(needed);
  });
}

bool Lookup::MayFindContext(const GDEF& gdef, const PresentGlyphs* glyphs) const {
  const GlyphSet* const needed = glyphs ? Context(gdef) : nullptr;
  return !needed || glyphs->SharesAny(needed->view());
}

void Lookup::AddTriggers(const GDEF& gdef, AllGlyphBits& glyphs) const {
  const GlyphSet* const needed = Context(gdef);
  const GlyphSet::View triggers = needed ? needed->view() : Covered();
  for (size_t i = 0; i < triggers.bits.size(); ++i) glyphs[triggers.first / 64 + i] |= triggers.bits[i];
}

const AllGlyphBits* Lookup::Ignored(const GDEF& gdef) const {
  if (!gdef) return nullptr;  // which says nothing about how the face's own table has it
  return fIgnored.get([&]() -> std::unique_ptr<AllGlyphBits> {
    if (!(fTable.Flag() & kIgnoresGlyphs)) return nullptr;
    auto ignored = std::make_unique<AllGlyphBits>();
    gdef.AddGlyphsIgnoredByLookupTable(fTable, *ignored);
    return ignored;
  });
}

}  // namespace OTL
