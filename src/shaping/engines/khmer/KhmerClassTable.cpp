#include "shaping/engines/khmer/KhmerClassTable.h"

using namespace KhmerClass;

namespace {

constexpr uint32_t kVowelMark = kVowel | kNeedsBase;
constexpr uint32_t kAboveMark = kSignAbove | kNeedsBase | kStandsAbove;

constexpr CharacterClasses kKhmerClasses[] = {
    {0x1780, 0x17B3, kConsonant},
    {0x1783, 0x1783, kRegisterConsonant},
    {0x1788, 0x1788, kRegisterConsonant},
    {0x178D, 0x178D, kRegisterConsonant},
    {0x1794, 0x1794, kRegisterConsonant},
    {0x1799, 0x1799, kRegisterConsonant},
    {0x179A, 0x179A, kRo | kIsRo},
    {0x179E, 0x179F, kRegisterConsonant},
    {0x17A1, 0x17A1, kRegisterConsonant},
    {0x17B6, 0x17B6, kVowelMark | kStandsAfter},
    {0x17B7, 0x17BA, kVowelMark | kStandsAbove | kIsAboveVowel},
    {0x17BB, 0x17BD, kVowelMark | kStandsBelow},
    {0x17BE, 0x17BE, kVowelMark | kStandsAbove | kIsAboveVowel | kSplits},
    {0x17BF, 0x17C0, kVowelMark | kStandsAfter | kSplits},
    {0x17C1, 0x17C3, kVowelMark | kStandsBefore},
    {0x17C4, 0x17C5, kVowelMark | kStandsAfter | kSplits},
    {0x17C6, 0x17C6, kAboveMark},
    {0x17C7, 0x17C8, kSignAfter | kNeedsBase | kStandsAfter},
    {0x17C9, 0x17CA, kRegisterShifter | kNeedsBase | kIsRegisterShifter},
    {0x17CB, 0x17CB, kAboveMark},
    {0x17CC, 0x17CC, kRobat | kNeedsBase | kStandsAbove},
    {0x17CD, 0x17D1, kAboveMark},
    {0x17D2, 0x17D2, kCoeng | kNeedsBase | kIsCoeng},
    {0x17D3, 0x17D3, kAboveMark},
    {0x17DC, 0x17DC, kConsonant},
    {0x17DD, 0x17DD, kAboveMark},
};

constexpr auto khmerCharClasses = ClassesOfBlock<0x1780, 0x17FF>(kKhmerClasses);
constexpr OpenTypeClassTable kKhmer(0x1780, khmerCharClasses);

}  // namespace

const OpenTypeClassTable& GetKhmerClassTable() { return kKhmer; }
