// Character classes for the nine scripts of the Indic engine, and the rules in which these scripts differ.
#pragma once

#include <span>

#include "shaping/engines/OpenTypeClassTable.h"

namespace IndicClass {
enum : uint32_t {
  kOther = 0,  // never a part of a syllable
  kAccent = 1,
  kVowel = 2,
  kConsonant = 3,
  kConsonantSign = 4,
  kNukta = 5,
  kMatra = 6,  // a dependent vowel
  kVirama = 7,
  kJoiner = 8,
  kNonJoiner = 9,
  kSignInPlace = 10,
  kAvagraha = 11,
  kVowelModifier = 12,
  kStressMark = 13,
  kDigit = 14,
  kSpace = 15,  // the no-break space, on which marks may stand
  kCategory = 0xFFFF,

  kSplitRow = 0xF0000,  // of the table's split matras, counted from 1; 0: the matra is in one piece

  kAfter = 0x100000,
  kBelow = 0x200000,
  kAbove = 0x300000,
  kBefore = 0x400000,
  kPosition = 0x700000,

  // What the font does with a consonant. The static tables have none of these.
  kHasHalfForm = 0x2000000,
  kHasPreBaseForm = 0x4000000,
  kHasPostBaseForm = 0x8000000,
  kHasBelowBaseForm = 0x10000000,

  kVattu = 0x20000000,          // goes below the consonant before it
  kReph = 0x40000000,           // may become a reph
  kConsonantLike = 0x80000000,  // may be a syllable's base
};
constexpr uint32_t SplitRowOf(uint32_t charClass) { return (charClass & kSplitRow) >> 16; }

// Where in a syllable its marks are written, if not with all of their kind.
enum class ReorderClass : uint8_t {
  None,
  AfterBase,
  BeforeSubscript,
  AfterSubscript,
  AfterPostscript,
  SyllableEnd,
};
}  // namespace IndicClass

// Fonts follow one of two shaping models. Those of version 1 ('deva') get their glyphs in the final order;
// with those of version 2 ('dev2') reph and pre-base matras are reordered again after the basic features.
struct IndicScriptRules {
  enum class RephPlace : uint8_t { SyllableEnd, AfterPostBaseForms, BeforePostBaseForms, AfterBase };
  enum class MatraPlace : uint8_t { AfterBelowBaseForms, AfterPostBaseForms, AfterBase };

  uint16_t maxFormsAfterBase = 0xFFF;  // consonants below and after the base
  RephPlace rephPlace = RephPlace::SyllableEnd;

  // With none for post-base matras, ReorderClassOf tells that of each.
  IndicClass::ReorderClass matraClassAfter{};
  IndicClass::ReorderClass matraClassBelow{};  // version 2 only
  IndicClass::ReorderClass matraClassAbove{};  // version 2 only

  bool preBaseFormsLackBlwf = false;       // version 2: no 'blwf' for consonants before the base
  bool fontConfirmsReph = false;           // version 2: 'rphf' is tried on each reph, not on each consonant
  bool repeatedMatrasStay = false;         // version 2: they don't end the syllable
  bool movesGlyphsInVersion1 = false;      // also there: a final reordering
  bool joinedRaStartsLate = false;         // version 1: the base is sought after RA, virama and joiner
  bool rephPrecedesPostBaseForms = false;  // version 1
  MatraPlace matraPlace = MatraPlace::AfterBelowBaseForms;  // version 1: of those above and below
};

class IndicClassTable : public OpenTypeClassTable {
 public:
  using SplitMatra = std::array<char16_t, 3>;  // in the order of writing; 0 after the last
  struct ReorderedMatras {
    char16_t first, last;
    IndicClass::ReorderClass reorderClass;
  };
  using ReorderClasses = std::span<const ReorderedMatras>;

  template <size_t N>
  constexpr IndicClassTable(uint32_t tag, char16_t first, const std::array<uint32_t, N>& classes,
                            char16_t viramaSign, const IndicScriptRules& scriptRules,
                            std::span<const SplitMatra> splits = {}, ReorderClasses reorderClasses = {},
                            const OpenTypeClassTable* extension = nullptr)
      : OpenTypeClassTable(first, classes),
        scriptTag(tag),
        virama(viramaSign),
        rules(scriptRules),
        fSplits(splits),
        fReorderClasses(reorderClasses),
        fExtension(extension) {}
  IndicClassTable(const IndicClassTable& other, const uint32_t* classes)
      : OpenTypeClassTable(other, classes),
        scriptTag(other.scriptTag),
        virama(other.virama),
        rules(other.rules),
        fSplits(other.fSplits),
        fReorderClasses(other.fReorderClasses),
        fExtension(other.fExtension) {}

  uint32_t getCharClass(char32_t character) const;
  IndicClass::ReorderClass ReorderClassOf(char32_t matra) const;
  const SplitMatra& SplitMatraAt(uint32_t row) const { return fSplits[row - 1]; }

  const uint32_t scriptTag;  // the oldest one: 'deva'
  const char16_t virama;
  const IndicScriptRules rules;

 private:
  std::span<const SplitMatra> fSplits;
  ReorderClasses fReorderClasses;
  const OpenTypeClassTable* fExtension;  // a second block; null for most scripts
};

// By ICU's code for the script; null when it is none of the nine.
const IndicClassTable* GetStaticIndicClassTable(int32_t script);
