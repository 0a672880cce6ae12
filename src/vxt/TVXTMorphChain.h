// Which subtables of a 'morx' chain are switched on for a text.
#pragma once

#include <optional>

#include "faces/tables/MorxTable.h"
#include "fonts/TFont.h"

class TVXTMorphChain {
 public:
  TVXTMorphChain(const MorxChain& chain, const TFont& font, bool hasCombiningMarks)
      : fChain(chain), fFont(font), fHasCombiningMarks(hasCombiningMarks) {}

  // The language is a canonical identifier, null for none, or kPLNull for all that the font knows.
  uint32_t ResolveFlags(uint32_t defaultFlags, const TFontFeatureSettingList& settings,
                        PLTypeRef language) const;
  uint32_t FlagsForOptionalLigatures() const;

 private:
  std::optional<uint16_t> SelectorOfLanguage(const PLString* language) const;
  std::optional<bool> IsDecompositionApplied(uint16_t setting) const;

  const MorxChain& fChain;
  const TFont& fFont;
  const bool fHasCombiningMarks;
};
