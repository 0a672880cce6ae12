// The features that Indic letters and signs get, by what they are in their syllable. Lists end with 0.
#pragma once

#include <cstdint>

#include "platform/facereader/TableView.h"

namespace IndicFeatures {

inline constexpr uint32_t features0[] = {  // RA that becomes a reph
    Tag("nukt"), Tag("akhn"), Tag("rphf"), Tag("rkrf"), Tag("pref"), Tag("blwf"), Tag("half"), Tag("pstf"),
    Tag("vatu"), Tag("cjct"), Tag("pres"), Tag("abvs"), Tag("blws"), Tag("psts"), Tag("haln"), 0};
inline constexpr uint32_t features1[] = {  // signs, and consonants after the base
    Tag("nukt"), Tag("akhn"), Tag("rkrf"), Tag("pref"), Tag("blwf"), Tag("pstf"), Tag("vatu"),
    Tag("cjct"), Tag("pres"), Tag("abvs"), Tag("blws"), Tag("psts"), Tag("haln"), 0};
inline constexpr uint32_t features2[] = {  // RA and virama before a joiner
    Tag("nukt"),
    Tag("akhn"),
    Tag("rkrf"),
    Tag("half"),
    Tag("pstf"),
    Tag("vatu"),
    Tag("cjct"),
    Tag("pres"),
    Tag("abvs"),
    Tag("blws"),
    Tag("psts"),
    Tag("haln"),
    0};
inline constexpr uint32_t features3[] = {  // a consonant after the base that is drawn before it
    Tag("nukt"),
    Tag("akhn"),
    Tag("rkrf"),
    Tag("pref"),
    Tag("pstf"),
    Tag("vatu"),
    Tag("cjct"),
    Tag("pres"),
    Tag("abvs"),
    Tag("blws"),
    Tag("psts"),
    Tag("haln"),
    0};
inline constexpr uint32_t features4[] = {  // the base, and a virama that stays visible
    Tag("nukt"), Tag("akhn"), Tag("rkrf"), Tag("pref"), Tag("vatu"), Tag("cjct"),
    Tag("pres"), Tag("abvs"), Tag("blws"), Tag("psts"), Tag("haln"), 0};
inline constexpr uint32_t features5[] = {  // consonants before the base
    Tag("nukt"), Tag("akhn"), Tag("rkrf"), Tag("half"), Tag("vatu"), Tag("cjct"),
    Tag("pres"), Tag("abvs"), Tag("blws"), Tag("psts"), Tag("haln"), 0};
inline constexpr uint32_t features5_blwf[] = {  // the same, where a form below may begin there
    Tag("nukt"),
    Tag("akhn"),
    Tag("rkrf"),
    Tag("blwf"),
    Tag("half"),
    Tag("vatu"),
    Tag("cjct"),
    Tag("pres"),
    Tag("abvs"),
    Tag("blws"),
    Tag("psts"),
    Tag("haln"),
    0};
inline constexpr uint32_t features6[] = {  // RA before the base that goes below a consonant
    Tag("nukt"), Tag("akhn"), Tag("rkrf"), Tag("blwf"), Tag("vatu"), Tag("cjct"),
    Tag("pres"), Tag("abvs"), Tag("blws"), Tag("psts"), Tag("haln"), 0};

}  // namespace IndicFeatures
