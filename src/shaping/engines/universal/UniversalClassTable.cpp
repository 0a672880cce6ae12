#include "shaping/engines/universal/UniversalClassTable.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <numeric>

#include "platform/plinth/PLUnicode.h"
#include "shaping/engines/CharacterGlyph.h"

using namespace UniversalClass;

namespace {

#include "shaping/engines/universal/UniversalClasses.inc"

constexpr size_t kBlockCount = std::size(kClassDataDirectory);

constexpr auto BlocksBy(const auto& key) {
  std::array<uint8_t, kBlockCount> indices;
  std::iota(indices.begin(), indices.end(), uint8_t(0));
  std::ranges::sort(indices, {}, key);
  return indices;
}

constexpr char32_t FirstOf(uint8_t block) { return kClassDataDirectory[block].first; }
constexpr uint32_t ScriptOf(uint8_t block) { return kClassDataDirectory[block].scriptTag; }

constexpr auto kBlocksByCharacter = BlocksBy(FirstOf);
constexpr auto kBlocksByScript = BlocksBy([](uint8_t block) { return std::pair(ScriptOf(block), block); });

bool IsShaped(char32_t character, uint32_t charClass) {
  const uint32_t category = charClass & kCategory;
  const bool movesBeforeBase =
      (category == kVowelSign || category == kVowelModifier) && charClass & kBeforeBase;
  return movesBeforeBase || charClass & kSplitVowel || category == kConsonantWithStacker ||
         category == kRepha || U_GET_GC_MASK(character) & (U_GC_MN_MASK | U_GC_MC_MASK);
}

}  // namespace

uint16_t ClassBlock::ClassOf(char32_t character) const {
  return kClassDataTable[offset + (character - first)];
}

const ClassBlock* UniversalClassTable::FirstBlockForScript(uint32_t scriptTag) {
  const auto block = std::ranges::lower_bound(kBlocksByScript, scriptTag, {}, ScriptOf);
  return block != kBlocksByScript.end() && ScriptOf(*block) == scriptTag ? &kClassDataDirectory[*block]
                                                                         : nullptr;
}

std::optional<UniversalClassTable> UniversalClassTable::ClassTableForScript(uint32_t scriptTag) {
  const ClassBlock* const block = FirstBlockForScript(scriptTag);
  return block ? std::optional(UniversalClassTable(*block)) : std::nullopt;
}

uint32_t UniversalClassTable::ClassFromAnyBlock(char32_t character) {
  const auto next = std::ranges::upper_bound(kBlocksByCharacter, character, {}, FirstOf);
  if (next != kBlocksByCharacter.begin()) {
    const ClassBlock& block = kClassDataDirectory[next[-1]];
    if (block.Has(character)) return block.ClassOf(character);
  }
  return determineCharClass(character);
}

uint32_t UniversalClassTable::determineCharClass(char32_t character) {
  if (character == 0x34F) return kGraphemeJoiner;
  if (PLIsVariationSelector(character)) return kVariationSelector;
  switch (u_charType(UChar32(character))) {
    case U_SPACE_SEPARATOR:
      return kOther;
    case U_OTHER_PUNCTUATION:
      return kIndependent;
    case U_CURRENCY_SYMBOL:
    case U_OTHER_SYMBOL:
      return kSymbol;
    default:
      break;
  }
  UErrorCode status = U_ZERO_ERROR;
  switch (uscript_getScript(UChar32(character), &status)) {
    case USCRIPT_COMMON:
      return kOther;
    case USCRIPT_EGYPTIAN_HIEROGLYPHS:
      return kHieroglyph;
    default:
      return kUnclassified;
  }
}

std::array<char32_t, 3> UniversalClassTable::getSplitMatra(char32_t character) {
  std::array<char32_t, 3> parts{};
  UErrorCode status = U_ZERO_ERROR;
  const UNormalizer2* const normalizer = unorm2_getNFDInstance(&status);
  if (U_FAILURE(status)) return parts;
  UChar units[6];
  const int32_t length =
      unorm2_getDecomposition(normalizer, UChar32(character), units, std::size(units), &status);
  if (U_FAILURE(status)) return parts;
  size_t count = 0;
  for (int32_t i = 0; i < length && count < parts.size();) {
    UChar32 part;
    U16_NEXT(units, i, length, part);
    parts[count++] = char32_t(part);
  }
  return parts;
}

void UniversalClassTable::EnumerateScriptRanges(
    const std::function<void(uint32_t scriptTag, PLRange characters)>& visit) {
  for (const ClassBlock& block : kClassDataDirectory)
    visit(block.scriptTag, {PLIndex(block.first), block.count + block.extraCount});
}

bool UniversalClassTable::AddShapingGlyphsForScript(
    const TBaseFont& face, uint32_t scriptTag,
    const std::function<void(uint16_t first, uint16_t last)>& visit) {
  bool found = false;
  for (const ClassBlock& block : kClassDataDirectory) {
    if (block.scriptTag != scriptTag) continue;
    found = true;
    const char32_t end = block.first + block.count + block.extraCount;
    for (char32_t c = block.first; c < end; ++c) {
      if (!IsShaped(c, block.Has(c) ? block.ClassOf(c) : determineCharClass(c))) continue;
      if (const uint16_t glyph = GlyphForCharacter(face, c)) visit(glyph, glyph);
    }
  }
  return found;
}
