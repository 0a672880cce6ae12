// A font's 'GSUB', 'GPOS' and 'GDEF' readers, for its variation coordinates and orientation. They are cached
// with the font, so that shaping a line need not parse them again.
#pragma once

#include "core/TPublishedMap.h"
#include "fonts/TFont.h"
#include "platform/plinth/TPublished.h"
#include "shaping/otl/GPOS.h"
#include "shaping/otl/GSUB.h"

class TLayoutTables {
 public:
  explicit TLayoutTables(const TFont& font) : fFont(font) {}

  static TLayoutTables& Of(const TFont& font);  // which must have a face

  const OTL::GDEF& GlyphDefinitions() const;
  const OTL::AllGlyphBits& Marks() const;  // the glyphs that 'GDEF' calls marks
  // For text in a script and language, by their OpenType tags. 0 is no tag.
  const OTL::GSUB& GSUBFor(uint32_t scriptTag, uint32_t langSysTag) {
    return fGSUB.Get(*this, scriptTag, langSysTag);
  }
  const OTL::GPOS& GPOSFor(uint32_t scriptTag, uint32_t langSysTag) {
    return fGPOS.Get(*this, scriptTag, langSysTag);
  }

  // For those who go through all languages of a font, and need each of them once.
  OTL::GSUB MakeGSUB(uint32_t scriptTag, uint32_t langSysTag) const {
    return fGSUB.Make(*this, scriptTag, langSysTag);
  }

  // What the engine of a script, by its tag, has found out from the tables; null for nothing.
  TPublishedMap<uint32_t, TPLRef<const PLObject>> classesOfScripts;

 private:
  template <class Table>
  class BySystem {
   public:
    const Table& Get(const TLayoutTables& tables, uint32_t scriptTag, uint32_t langSysTag);
    Table Make(const TLayoutTables& tables, uint32_t scriptTag, uint32_t langSysTag) const;

   private:
    TPublishedMap<std::pair<uint32_t, uint32_t>, Table> fTables;
    TPublished<std::unique_ptr<OTL::FeatureSubstitutions>> fSubstitutions;  // null: there are none
  };

  const TFont& fFont;
  TPublished<std::unique_ptr<OTL::GDEF>> fGDEF;
  TPublished<std::unique_ptr<OTL::AllGlyphBits>> fMarks;
  BySystem<OTL::GSUB> fGSUB;
  BySystem<OTL::GPOS> fGPOS;
};
