/*
 * Makes table readers on first use and keeps them for the font. Those of 'GSUB' and 'GPOS' are
 * kept by script and language, and each is given the one 'GDEF' reader, which is therefore made
 * along with the first of them.
 */
#include "shaping/TLayoutTables.h"

#include "shaping/FontEngineData.h"

namespace {

template <class Table>
constexpr uint32_t kTableTag = std::is_same_v<Table, OTL::GSUB> ? Tag("GSUB") : Tag("GPOS");

}  // namespace

TLayoutTables& TLayoutTables::Of(const TFont& font) { return font.GetEngineData().layoutTables; }

const OTL::GDEF& TLayoutTables::GlyphDefinitions() const {
  return *fGDEF.get(
      [this] { return std::make_unique<OTL::GDEF>(fFont.GetBaseFont()->GetCommonTable(Tag("GDEF"))); });
}

const OTL::AllGlyphBits& TLayoutTables::Marks() const {
  return *fMarks.get([this] {
    auto marks = std::make_unique<OTL::AllGlyphBits>();
    GlyphDefinitions().GlyphClasses().PopulateGlyphClassBitmap(OTL::kMarkGlyph, *marks);
    return marks;
  });
}

template <class Table>
Table TLayoutTables::BySystem<Table>::Make(const TLayoutTables& tables, uint32_t scriptTag,
                                           uint32_t langSysTag) const {
  const TFont& font = tables.fFont;
  const TBaseFont* const face = font.GetBaseFont();
  const TableView table = face->GetCommonTable(kTableTag<Table>);
  // The variation coordinates belong to the font and not to a script, so the substitutions are
  // worked out once and shared by the readers of all systems. An empty result is kept as null.
  const auto* substitutions = fSubstitutions.get([&] {
    size_t count = 0;
    const int16_t* const coordinates = font.GetVariationValues(&count);
    auto made = std::make_unique<OTL::FeatureSubstitutions>(
        OTL::FeatureTableSubstitutionsForFont(table, {coordinates, count}));
    return made->empty() ? nullptr : std::move(made);
  });
  return Table({face, font.IsVertical(), face->IgnoresScriptAnalysis(), substitutions}, table,
               tables.GlyphDefinitions(), scriptTag, langSysTag);
}

template <class Table>
const Table& TLayoutTables::BySystem<Table>::Get(const TLayoutTables& tables, uint32_t scriptTag,
                                                 uint32_t langSysTag) {
  return fTables.get({scriptTag, langSysTag}, [&] { return Make(tables, scriptTag, langSysTag); });
}

// The header's inline functions call these members from other source files, while the templates
// are defined here, so both must be instantiated here.
template class TLayoutTables::BySystem<OTL::GSUB>;
template class TLayoutTables::BySystem<OTL::GPOS>;
