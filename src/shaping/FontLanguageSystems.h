// Iterates over the scripts and language systems of a font's 'GSUB' table.
#pragma once

#include "faces/tables/ScriptTags.h"
#include "shaping/TLayoutTables.h"

// Calls visit(script tag, language tag, table) until it answers false; the default language system has tag 0.
// False when it did, or when the table is damaged.
template <class Visit>
bool IterateLanguageSystems(const TFont& font, Visit&& visit) {
  const TableView table = font.GetBaseFont()->GetCommonTable(Tag("GSUB"));
  const size_t scripts = OTL::GetScriptListTable(table).records.size();
  // Each language takes a look at all scripts and at its features. That comes to less than this in sound
  // tables; a damaged one could name the same long lists thousands of times.
  size_t recordsLeft = table.size() + 0x10000;
  return OTL::IterateScriptTables(table, [&](uint32_t script, const OTL::ScriptTable& scriptTable, bool&) {
    return OTL::IterateLangSysTables(
        scriptTable, [&](uint32_t langSys, const OTL::LangSysTable& system, bool&) {
          const size_t records = scripts + system.FeatureIndices().size();
          if (records > recordsLeft) return false;
          recordsLeft -= records;
          const OTL::GSUB gsub = TLayoutTables::Of(font).MakeGSUB(script, langSys);
          // Of a script with an older and a newer tag ('deva', 'dev2') the newer one is used for all text.
          const uint32_t versioned = gsub.VersionedScriptTag();
          return (versioned && versioned != script) || visit(script, langSys, gsub);
        });
  });
}

// The languages of a font mostly share their lookups, of which each is looked at once.
class SeenLookups {
 public:
  OTL::PlannedLookups TakeNewOf(const OTL::PlannedLookups& lookups) {
    OTL::PlannedLookups unseen;
    for (const OTL::PlannedLookup& lookup : lookups) {
      if (OTL::HasGlyph(fSeen, lookup.lookup)) continue;
      OTL::AddGlyphs(fSeen, lookup.lookup, lookup.lookup);
      unseen.push_back(lookup);
    }
    return unseen;
  }

 private:
  OTL::AllGlyphBits fSeen{};
};
