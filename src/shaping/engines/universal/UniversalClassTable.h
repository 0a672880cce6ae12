// Character classes for the universal shaping engine (USE).
//
// A class is a category and, for marks, a position relative to the base.
#pragma once

#include <array>
#include <functional>
#include <optional>

#include "faces/TBaseFont.h"

namespace UniversalClass {
enum : uint32_t {
  kUnclassified = 0,
  kBase = 1,  // a letter or a digit
  kIndependent = 2,
  kNumber = 3,  // one that joins others
  kGenericBase = 4,
  kFinalConsonant = 5,
  kFinalModifier = 6,
  kMedialConsonant = 7,
  kConsonantModifier = 8,
  kSubjoinedConsonant = 9,
  kHalant = 10,
  kNumberJoiner = 11,
  kZeroWidthNonJoiner = 12,
  kZeroWidthJoiner = 13,
  kOther = 14,
  kRepha = 15,
  kSymbol = 16,
  kVowelSign = 18,
  kVowelModifier = 19,
  kConsonantWithStacker = 20,
  kGraphemeJoiner = 21,
  kVariationSelector = 22,
  kHieroglyph = 23,
  kHieroglyphJoiner = 24,
  kHieroglyphSegmentBegin = 25,
  kHieroglyphSegmentEnd = 26,
  kHieroglyphModifier = 27,
  kHieroglyphMirror = 28,
  kCategory = 0xFF,

  kAfterBase = 0x100,
  kAboveBase = 0x200,
  kBelowBase = 0x400,
  kBeforeBase = 0x800,
  kSplitVowel = 0x1000,  // a split matra: shaped as its decomposition
};
}  // namespace UniversalClass

inline constexpr char32_t kTaiThamSakot = 0x1A60;

// Characters that lie one after another and their classes.
struct ClassBlock {
  uint32_t scriptTag;  // '****' for common characters
  char32_t first;
  uint16_t count;
  uint16_t extraCount;  // those after them that belong to the script, though they have no class here
  uint16_t offset;
  bool isJoining;

  bool Has(char32_t character) const { return character - first < count; }
  uint16_t ClassOf(char32_t character) const;
};

class UniversalClassTable {
 public:
  // None for a script that has no classes: the engine does not shape it.
  static std::optional<UniversalClassTable> ClassTableForScript(uint32_t scriptTag);
  static const ClassBlock* FirstBlockForScript(uint32_t scriptTag);  // null for none

  bool isJoining() const { return fBlock->isJoining; }
  uint32_t getCharClass(char32_t character) const {
    return fBlock->Has(character) ? fBlock->ClassOf(character) : ClassFromAnyBlock(character);
  }

  // For characters that no block has.
  static uint32_t determineCharClass(char32_t character);
  // The parts of a split matra, 0 after the last.
  static std::array<char32_t, 3> getSplitMatra(char32_t character);

  static void EnumerateScriptRanges(const std::function<void(uint32_t scriptTag, PLRange characters)>& visit);
  // Visits the glyphs that the engine may move or replace. False when it does not shape the script.
  static bool AddShapingGlyphsForScript(const TBaseFont& face, uint32_t scriptTag,
                                        const std::function<void(uint16_t first, uint16_t last)>& visit);

 private:
  explicit UniversalClassTable(const ClassBlock& block) : fBlock(&block) {}
  static uint32_t ClassFromAnyBlock(char32_t character);

  const ClassBlock* fBlock;  // the script's own, in which nearly all its characters are
};
