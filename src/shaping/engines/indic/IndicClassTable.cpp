#include "shaping/engines/indic/IndicClassTable.h"

#include <unicode/uscript.h>

#include <algorithm>

#include "faces/VisibleFormatters.h"

using namespace IndicClass;

namespace {

constexpr uint32_t kLetter = kConsonant | kConsonantLike;
constexpr uint32_t SplitsAs(uint32_t row) { return row << 16; }

#include "shaping/engines/indic/IndicClasses.inc"

using RephPlace = IndicScriptRules::RephPlace;
using MatraPlace = IndicScriptRules::MatraPlace;
using SplitMatra = IndicClassTable::SplitMatra;

constexpr auto kDevanagariBlock = ClassesOfBlock<0x0900, 0x097F>(kDevanagariClasses);
constexpr auto kDevanagariExtendedBlock = ClassesOfBlock<0xA8E0, 0xA8FF>(kDevanagariExtendedClasses);
constexpr OpenTypeClassTable kDevanagariExtended(0xA8E0, kDevanagariExtendedBlock);
constexpr IndicClassTable kDevanagari(Tag("deva"), 0x0900, kDevanagariBlock, 0x094D,
                                      {.rephPlace = RephPlace::AfterPostBaseForms,
                                       .matraClassAfter = ReorderClass::AfterSubscript,
                                       .matraClassBelow = ReorderClass::AfterSubscript,
                                       .matraClassAbove = ReorderClass::AfterSubscript,
                                       .joinedRaStartsLate = true},
                                      {}, {}, &kDevanagariExtended);

constexpr auto kBengaliBlock = ClassesOfBlock<0x0980, 0x09FF>(kBengaliClasses);
constexpr SplitMatra kBengaliSplits[] = {{0x09C7, 0x09BE}, {0x09C7, 0x09D7}};
constexpr IndicClassTable kBengali(Tag("beng"), 0x0980, kBengaliBlock, 0x09CD,
                                   {.rephPlace = RephPlace::BeforePostBaseForms,
                                    .matraClassAfter = ReorderClass::AfterPostscript,
                                    .matraClassBelow = ReorderClass::AfterSubscript,
                                    .matraClassAbove = ReorderClass::AfterPostscript,
                                    .rephPrecedesPostBaseForms = true},
                                   kBengaliSplits);

constexpr auto kGurmukhiBlock = ClassesOfBlock<0x0A00, 0x0A76>(kGurmukhiClasses);
constexpr IndicClassTable kGurmukhi(Tag("guru"), 0x0A00, kGurmukhiBlock, 0x0A4D,
                                    {.rephPlace = RephPlace::AfterBase,
                                     .matraClassAfter = ReorderClass::AfterPostscript,
                                     .matraClassBelow = ReorderClass::AfterPostscript,
                                     .matraClassAbove = ReorderClass::AfterPostscript,
                                     .matraPlace = MatraPlace::AfterPostBaseForms});

constexpr auto kGujaratiBlock = ClassesOfBlock<0x0A80, 0x0AFF>(kGujaratiClasses);
constexpr IndicClassTable kGujarati(Tag("gujr"), 0x0A80, kGujaratiBlock, 0x0ACD,
                                    {.rephPlace = RephPlace::AfterPostBaseForms,
                                     .matraClassAfter = ReorderClass::AfterPostscript,
                                     .matraClassBelow = ReorderClass::AfterPostscript,
                                     .matraClassAbove = ReorderClass::AfterSubscript});

constexpr auto kOriyaBlock = ClassesOfBlock<0x0B00, 0x0B77>(kOriyaClasses);
constexpr SplitMatra kOriyaSplits[] = {{0x0B47, 0x0B56}, {0x0B47, 0x0B3E}, {0x0B47, 0x0B57}};
constexpr IndicClassTable kOriya(Tag("orya"), 0x0B00, kOriyaBlock, 0x0B4D,
                                 {.rephPlace = RephPlace::AfterBase,
                                  .matraClassAfter = ReorderClass::AfterPostscript,
                                  .matraClassBelow = ReorderClass::AfterSubscript,
                                  .matraClassAbove = ReorderClass::AfterBase,
                                  .rephPrecedesPostBaseForms = true},
                                 kOriyaSplits);

constexpr auto kTamilBlock = ClassesOfBlock<0x0B80, 0x0BFA>(kTamilClasses);
constexpr SplitMatra kTamilSplits[] = {{0x0BC6, 0x0BBE}, {0x0BC7, 0x0BBE}, {0x0BC6, 0x0BD7}};
constexpr IndicClassTable kTamil(Tag("taml"), 0x0B80, kTamilBlock, 0x0BCD,
                                 {.matraClassAfter = ReorderClass::AfterPostscript,
                                  .matraClassBelow = ReorderClass::AfterPostscript,
                                  .matraClassAbove = ReorderClass::AfterSubscript,
                                  .movesGlyphsInVersion1 = true},
                                 kTamilSplits);

constexpr auto kTeluguBlock = ClassesOfBlock<0x0C00, 0x0C7F>(kTeluguClasses);
constexpr SplitMatra kTeluguSplits[] = {{0x0C46, 0x0C56}};
constexpr IndicClassTable::ReorderedMatras kTeluguReorderClasses[] = {
    {0x0C41, 0x0C42, ReorderClass::BeforeSubscript},
    {0x0C43, 0x0C44, ReorderClass::AfterSubscript},
    {0x0C56, 0x0C56, ReorderClass::BeforeSubscript}};
constexpr IndicClassTable kTelugu(Tag("telu"), 0x0C00, kTeluguBlock, 0x0C4D,
                                  {.maxFormsAfterBase = 3,
                                   .matraClassBelow = ReorderClass::AfterSubscript,
                                   .matraClassAbove = ReorderClass::BeforeSubscript,
                                   .preBaseFormsLackBlwf = true,
                                   .fontConfirmsReph = true,
                                   .matraPlace = MatraPlace::AfterBase},
                                  kTeluguSplits, kTeluguReorderClasses);

constexpr auto kKannadaBlock = ClassesOfBlock<0x0C80, 0x0CF3>(kKannadaClasses);
constexpr SplitMatra kKannadaSplits[] = {
    {0x0CBF, 0x0CD5}, {0x0CC6, 0x0CD5}, {0x0CC6, 0x0CD6}, {0x0CC6, 0x0CC2}, {0x0CC6, 0x0CC2, 0x0CD5}};
constexpr IndicClassTable::ReorderedMatras kKannadaReorderClasses[] = {
    {0x0CBE, 0x0CBE, ReorderClass::BeforeSubscript},
    {0x0CC1, 0x0CC2, ReorderClass::BeforeSubscript},
    {0x0CC3, 0x0CC4, ReorderClass::AfterSubscript},
    {0x0CD5, 0x0CD6, ReorderClass::AfterSubscript}};
constexpr IndicClassTable kKannada(Tag("knda"), 0x0C80, kKannadaBlock, 0x0CCD,
                                   {.maxFormsAfterBase = 3,
                                    .matraClassBelow = ReorderClass::AfterSubscript,
                                    .matraClassAbove = ReorderClass::BeforeSubscript,
                                    .preBaseFormsLackBlwf = true,
                                    .repeatedMatrasStay = true,
                                    .matraPlace = MatraPlace::AfterBase},
                                   kKannadaSplits, kKannadaReorderClasses);

constexpr auto kMalayalamBlock = ClassesOfBlock<0x0D00, 0x0D7F>(kMalayalamClasses);
constexpr SplitMatra kMalayalamSplits[] = {{0x0D46, 0x0D3E}, {0x0D47, 0x0D3E}, {0x0D46, 0x0D57}};
constexpr IndicClassTable kMalayalam(Tag("mlym"), 0x0D00, kMalayalamBlock, 0x0D4D,
                                     {.rephPlace = RephPlace::AfterBase,
                                      .matraClassAfter = ReorderClass::AfterPostscript,
                                      .matraClassBelow = ReorderClass::AfterPostscript,
                                      .matraClassAbove = ReorderClass::AfterPostscript,
                                      .movesGlyphsInVersion1 = true,
                                      .matraPlace = MatraPlace::AfterPostBaseForms},
                                     kMalayalamSplits);

// Characters that texts in all these scripts may have.
constexpr CharacterClasses kSharedClasses[] = {
    {0x00B2, 0x00B3, kSignInPlace},
    {0x00B9, 0x00B9, kSignInPlace},
    {0x00D7, 0x00D7, kLetter},
    {0x1CD0, 0x1CD2, kStressMark},
    {0x1CD4, 0x1CE8, kStressMark},
    {0x1CE9, 0x1CEC, kDigit},
    {0x1CED, 0x1CED, kStressMark},
    {0x1CF4, 0x1CF4, kStressMark},
    {0x1CF5, 0x1CF6, kConsonantSign | kConsonantLike},
    {0x1CF7, 0x1CF7, kStressMark},
    {0x2012, 0x2015, kLetter},
    {0x2022, 0x2022, kLetter},
    {0x2070, 0x2070, kSignInPlace},
    {0x2074, 0x2079, kSignInPlace},
    {0x2080, 0x2089, kSignInPlace},
    {0x20F0, 0x20F0, kVowelModifier | kAbove},
    {0x25CC, 0x25CC, kLetter},
    {0x25FB, 0x25FE, kLetter},
};

uint32_t ClassInList(std::span<const CharacterClasses> list, char32_t character) {
  const auto next = std::ranges::upper_bound(list, character, {}, &CharacterClasses::first);
  return next != list.begin() && character <= next[-1].last ? next[-1].value : 0;
}

uint32_t SharedClassOf(char32_t character) {
  switch (character) {
    case 0x11301:
      return kAccent | kAbove;
    case 0x11303:
      return kVowelModifier | kAfter;
    case 0x1133B:
    case 0x1133C:
      return kNukta;
    default:
      return ClassInList(kSharedClasses, character);
  }
}

}  // namespace

uint32_t IndicClassTable::getCharClass(char32_t character) const {
  if (const uint32_t charClass = ClassOf(character)) return charClass;
  switch (character) {
    case 0x00A0:
      return kSpace | kConsonantLike;
    case kZWNJ:
      return kNonJoiner;
    case kZWJ:
      return kJoiner | kConsonantLike;
    default:
      break;
  }
  return fExtension && fExtension->Has(character) ? fExtension->ClassOf(character) : SharedClassOf(character);
}

ReorderClass IndicClassTable::ReorderClassOf(char32_t matra) const {
  const auto found = std::ranges::find_if(fReorderClasses, [=](const ReorderedMatras& matras) {
    return matra >= matras.first && matra <= matras.last;
  });
  return found != fReorderClasses.end() ? found->reorderClass : ReorderClass::None;
}

const IndicClassTable* GetStaticIndicClassTable(int32_t script) {
  switch (script) {
    case USCRIPT_BENGALI:
      return &kBengali;
    case USCRIPT_DEVANAGARI:
      return &kDevanagari;
    case USCRIPT_GUJARATI:
      return &kGujarati;
    case USCRIPT_GURMUKHI:
      return &kGurmukhi;
    case USCRIPT_KANNADA:
      return &kKannada;
    case USCRIPT_MALAYALAM:
      return &kMalayalam;
    case USCRIPT_ORIYA:
      return &kOriya;
    case USCRIPT_TAMIL:
      return &kTamil;
    case USCRIPT_TELUGU:
      return &kTelugu;
    default:
      return nullptr;
  }
}
