// The 'GSUB' features of Indic glyphs, by their role in the syllable.
#pragma once

#include <cstdint>

#include "platform/facereader/TableView.h"

namespace IndicFeatures {

// All get these and differ only in the forms that they may take. Lists end with 0.
template <uint32_t... kForms>
inline constexpr uint32_t kFeatures[] = {
    Tag("nukt"), Tag("akhn"), kForms..., Tag("vatu"), Tag("cjct"), Tag("pres"), Tag("abvs"), Tag("blws"),
    Tag("psts"), Tag("haln"), 0};

// RA that becomes a reph
inline constexpr auto& kRephFeatures =
    kFeatures<Tag("rphf"), Tag("rkrf"), Tag("pref"), Tag("blwf"), Tag("half"), Tag("pstf")>;
// Marks and post-base consonants
inline constexpr auto& kPostBaseFeatures = kFeatures<Tag("rkrf"), Tag("pref"), Tag("blwf"), Tag("pstf")>;
// Eyelash RA: RA and virama before a joiner
inline constexpr auto& kEyelashRaFeatures = kFeatures<Tag("rkrf"), Tag("half"), Tag("pstf")>;
// A pre-base-reordering consonant
inline constexpr auto& kPreBaseFormFeatures = kFeatures<Tag("rkrf"), Tag("pref"), Tag("pstf")>;
// The base, and a virama that stays visible
inline constexpr auto& kBaseFeatures = kFeatures<Tag("rkrf"), Tag("pref")>;
// Consonants before the base
inline constexpr auto& kHalfFormFeatures = kFeatures<Tag("rkrf"), Tag("half")>;
// The same, where a below-base form may begin there
inline constexpr auto& kHalfOrBelowFormFeatures = kFeatures<Tag("rkrf"), Tag("blwf"), Tag("half")>;
// Vattu: RA before the base that goes below a consonant
inline constexpr auto& kVattuFeatures = kFeatures<Tag("rkrf"), Tag("blwf")>;

}  // namespace IndicFeatures
