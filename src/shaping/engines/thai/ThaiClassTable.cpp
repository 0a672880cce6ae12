#include "shaping/engines/thai/ThaiClassTable.h"

using namespace ThaiClass;

namespace {

constexpr uint32_t kAboveVowelPlace = 0x80000000, kAboveSignPlace = 0x40000000, kTonePlace = 0x20000000,
                   kSilencerPlace = 0x10000000, kBelowVowelPlace = 0x01000000, kBelowSignPlace = 0x02000000;

constexpr CharacterClasses kThaiClasses[] = {
    {0x0E01, 0x0E23, kConsonant},
    {0x0E24, 0x0E24, kFollowingVowel},
    {0x0E25, 0x0E25, kConsonant},
    {0x0E26, 0x0E26, kFollowingVowel},
    {0x0E27, 0x0E2E, kConsonant},
    {0x0E30, 0x0E30, kFollowingVowel},
    {0x0E31, 0x0E31, kAboveVowel | kAboveVowelPlace},
    {0x0E32, 0x0E32, kFollowingVowel},
    {0x0E33, 0x0E33, kSaraAm},
    {0x0E34, 0x0E37, kAboveVowel | kAboveVowelPlace},
    {0x0E38, 0x0E39, kBelowVowel | kBelowVowelPlace},
    {0x0E3A, 0x0E3A, kBelowSign | kBelowSignPlace},
    {0x0E40, 0x0E44, kLeadingVowel},
    {0x0E45, 0x0E45, kFollowingVowel},
    {0x0E47, 0x0E47, kAboveSign | kAboveSignPlace},
    {0x0E48, 0x0E4B, kToneMark | kTonePlace},
    {0x0E4C, 0x0E4C, kSilencer | kSilencerPlace},
    {0x0E4D, 0x0E4D, kAboveSign | kAboveSignPlace},
    {0x0E4E, 0x0E4E, kSilencer | kSilencerPlace},
};

constexpr CharacterClasses kLaoClasses[] = {
    {0x0E81, 0x0E82, kConsonant},
    {0x0E84, 0x0E84, kConsonant},
    {0x0E86, 0x0E8A, kConsonant},
    {0x0E8C, 0x0EA3, kConsonant},
    {0x0EA5, 0x0EA5, kConsonant},
    {0x0EA7, 0x0EAE, kConsonant},
    {0x0EB0, 0x0EB0, kFollowingVowel},
    {0x0EB1, 0x0EB1, kAboveVowel | kAboveVowelPlace},
    {0x0EB2, 0x0EB2, kFollowingVowel},
    {0x0EB3, 0x0EB3, kSaraAm},
    {0x0EB4, 0x0EB7, kAboveVowel | kAboveVowelPlace},
    {0x0EB8, 0x0EBA, kBelowVowel | kBelowVowelPlace},
    {0x0EBB, 0x0EBB, kAboveVowel | kAboveVowelPlace},
    {0x0EBC, 0x0EBC, kBelowSign | kBelowSignPlace},
    {0x0EBD, 0x0EBD, kFollowingVowel},
    {0x0EC0, 0x0EC4, kLeadingVowel},
    {0x0EC8, 0x0ECC, kToneMark | kTonePlace},
    {0x0ECD, 0x0ECD, kAboveVowel | kAboveVowelPlace},
    {0x0EDC, 0x0EDF, kConsonant},
};

constexpr auto thaiCharClasses = ClassesOfBlock<0x0E00, 0x0E7F>(kThaiClasses);
constexpr auto laoCharClasses = ClassesOfBlock<0x0E80, 0x0EFF>(kLaoClasses);
constexpr ThaiClassTable kThai(0x0E00, thaiCharClasses, 0x0E4D, 0x0E32);
constexpr ThaiClassTable kLao(0x0E80, laoCharClasses, 0x0ECD, 0x0EB2);

}  // namespace

const ThaiClassTable& GetThaiClassTable() { return kThai; }
const ThaiClassTable& GetLaoClassTable() { return kLao; }
