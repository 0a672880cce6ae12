// Which Indic consonants have half, below-base, post-base and pre-base forms in a font, found by probing its
// 'GSUB' lookups.
#pragma once

#include "shaping/engines/indic/IndicClassTable.h"
#include "shaping/otl/GSUB.h"

class IndicFontClasses final : public PLTyped<IndicFontClasses> {
 public:
  static constexpr PLType kType{"IndicFontClasses"};

  // Computed once for a face, which keeps it. Null when the font has no lookups for the script: then the
  // script's own table says all there is to know.
  static TPLRef<const IndicFontClasses> For(const QLFont* font, const OTL::GSUB& gsub,
                                            const IndicClassTable& script, bool isVersion1);

  // Their table, or else the script's. The font keeps it at hand, so that threads need no lock.
  static const IndicClassTable& TableFor(const QLFont* font, const OTL::GSUB& gsub,
                                         const IndicClassTable& script, bool isVersion1);

  // Whether a ligature or contextual rule among the lookups would change these glyphs from any of them on.
  static bool HasForm(const OTL::GSUB& gsub, const OTL::PlannedLookups& lookups,
                      std::span<const uint16_t> glyphs, OTL::GSUB::Context context);
  // Fonts of version 2 don't tell a letter's form by rules that need its neighbours, but for those of
  // Malayalam.
  static OTL::GSUB::Context ContextFor(const IndicClassTable& script, bool isVersion1) {
    return isVersion1 || script.scriptTag == Tag("mlym") ? OTL::GSUB::Context::Granted
                                                         : OTL::GSUB::Context::Missing;
  }

  IndicFontClasses(const QLFont* font, const OTL::GSUB& gsub, const IndicClassTable& script, bool isVersion1);

  const IndicClassTable table;

 private:
  uint32_t fClasses[128];
};
