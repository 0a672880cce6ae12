// The OpenType features of a face: their tags, alternate counts and name IDs.
#pragma once

#include <optional>
#include <vector>

#include "faces/TBaseFont.h"

// All tags of the face's 'GSUB' and 'GPOS' tables, ascending, each once.
std::vector<uint32_t> GetOTFeatures(const TBaseFont& face);
// Those that only this font gives a meaning to. With swashes, where it has several to choose from.
std::vector<uint32_t> CustomOTFeatures(const TBaseFont& face, bool withSwashes);
// Among how many alternates the feature chooses; 1 for features that choose none, 0 when the font lacks it.
uint16_t NumberOfGlyphVariants(const TBaseFont& face, uint32_t tag);

// The name IDs of the font's stylistic sets and character variants.
std::optional<uint16_t> NameIDForStylisticSet(const TBaseFont& face, uint8_t number);
struct CharacterVariantNameIDs {  // 0: no name
  uint16_t label;
  uint16_t sampleText;
  uint16_t tooltip;
  std::vector<uint16_t> parameters;  // one for each variant
};
std::optional<CharacterVariantNameIDs> NameIDsForCharacterVariant(const TBaseFont& face, uint8_t number);
