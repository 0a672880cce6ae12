#include "shaping/engines/khmer/KhmerShapingEngine.h"

#include <algorithm>
#include <utility>

#include "faces/VisibleFormatters.h"
#include "shaping/engines/CharacterGlyph.h"
#include "shaping/engines/khmer/KhmerClassTable.h"

using namespace KhmerClass;

namespace {

using Kind = OpenTypeReorderingOutput::Kind;

constexpr char32_t kVowelSignE = 0x17C1;
constexpr PLIndex kLongestSyllable = 31;

constexpr uint32_t khmerFeatures[] = {Tag("pref"), Tag("blwf"), Tag("abvf"), Tag("pstf"), Tag("cfar"), 0};
constexpr uint32_t prefFeatures[] = {Tag("pref"), Tag("blwf"), Tag("abvf"), Tag("pstf"), 0};
constexpr uint32_t postFeatures[] = {Tag("blwf"), Tag("abvf"), Tag("pstf"), 0};
constexpr uint32_t cfarFeatures[] = {Tag("blwf"), Tag("abvf"), Tag("pstf"), Tag("cfar"), 0};
constexpr uint32_t dfltFeatures[] = {0};

// By state, beginning with 0, and the category of the next character: the new state, or how far before the
// character after it the syllable has ended.
constexpr int8_t khmerStateTable[][12] = {
    {1, 2, 2, 2, 1, 1, 1, 23, 1, 1, 1, 2},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1},
    {-1, -1, -1, -1, 3, 4, 5, 6, 16, 17, 1, 3},
    {-1, -1, -1, -1, -1, 4, 5, 6, 16, 17, 1, -1},
    {-1, -1, -1, -1, 15, -1, -1, 6, 16, 17, 1, 14},
    {-1, -1, -1, -1, -1, -1, -1, 6, 20, 17, 1, -1},
    {-1, 7, 8, 7, -1, -1, -1, -1, -1, -1, -1, -1},
    {-1, -1, -1, -1, 12, 13, -1, 9, 16, 17, 1, 14},
    {-1, -1, -1, -1, 12, 13, -1, 10, 16, 17, 1, 14},
    {-1, 11, 11, 11, -1, -1, -1, -1, -1, -1, -1, -1},
    {-1, 11, -2, 11, -1, -1, -1, -1, -1, -1, -1, -1},
    {-1, -1, -1, -1, 15, 13, -1, -1, 16, 17, 1, 14},
    {-1, -1, -1, -1, -1, 13, -1, -1, 16, -1, -1, -1},
    {-1, -1, -1, -1, 15, -1, -1, 19, 16, 17, 1, 14},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1},
    {-1, -1, -1, -1, -1, -1, -1, 10, 16, -1, -1, -1},
    {-1, -1, -1, -1, 18, -1, -1, 9, -1, 17, 1, 18},
    {-1, -1, -1, -1, 21, -1, -1, 9, 16, 22, 1, 21},
    {-1, -1, -1, -1, -1, -1, -1, 19, -1, -1, -1, -1},
    {-1, 1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, 1, -1},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, 22, 1, -1},
    {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, 1, -1},
    {-1, 1, 1, 1, -1, -1, -1, -1, -1, -1, -1, -1},
};

uint32_t ClassOf(char32_t character) {
  if (character == kZWNJ || character == kZWJ) return kJoiner;
  return character == kDottedCircle ? uint32_t(kConsonant) : GetKhmerClassTable().ClassOf(character);
}

// Many write a vowel on two sides as its two parts: U+17C1 U+17B8 for U+17BE.
bool IsSecondPartOfVowel(uint32_t previous, uint32_t next) {
  return (previous & kStandsBefore) && (next & kCategory) == kVowel &&
         (next & (kStandsAbove | kStandsAfter)) && !(next & kSplits);
}

}  // namespace

const uint32_t* KhmerShapingEngine::Features() const { return khmerFeatures; }

void KhmerShapingEngine::SetFeatures(OpenTypeReorderingOutput& output) {
  const auto count = PLIndex(fCharacters.size());
  for (PLIndex start = 0, end; start < count; start = end) {
    end = FindSyllableEnd(start);
    output.reset(start);
    WriteSyllable({start, end - start}, output);
  }
}

PLIndex KhmerShapingEngine::FindSyllableEnd(PLIndex start) const {
  const PLIndex limit = std::min(start + kLongestSyllable, PLIndex(fCharacters.size()));
  constexpr int kStart = 0, kBehindBase = 2;
  const uint32_t first = ClassOf(fCharacters[size_t(start)]);
  int state = first & kNeedsBase && !(first & kIsCoeng) ? kBehindBase : kStart;  // on a dotted circle
  uint32_t previous = 0;
  for (PLIndex i = start; i < limit;) {
    const uint32_t charClass = ClassOf(fCharacters[size_t(i)]);
    if (!IsSecondPartOfVowel(std::exchange(previous, charClass), charClass))
      state = khmerStateTable[state][charClass & kCategory];
    ++i;
    if (state < 0) return i + state;
  }
  return limit;
}

// The first vowel with a pre-base part, and the coeng RO that comes before the vowel. Answers the end of that
// RO, or the syllable's end when there is none.
PLIndex KhmerShapingEngine::WriteWhatStandsBefore(PLRange syllable, OpenTypeReorderingOutput& output) const {
  PLIndex coengRo = -1;
  bool hasVowel = false;
  for (PLIndex i = syllable.location; i < syllable.end(); ++i) {
    const uint32_t charClass = ClassOf(fCharacters[size_t(i)]);
    if (!hasVowel && charClass & kSplits) {
      output.writeChar(kVowelSignE, i, prefFeatures, ClassOf(kVowelSignE), Kind::Inserted);
      hasVowel = true;
    } else if (!hasVowel && charClass & kStandsBefore) {
      output.writeChar(fCharacters[size_t(i)], i, prefFeatures, charClass);
      hasVowel = true;
    }
    const bool isRoBelow =
        charClass & kIsCoeng && i + 1 < syllable.end() && ClassOf(fCharacters[size_t(i + 1)]) & kIsRo;
    if (isRoBelow) coengRo = i;
  }
  if (coengRo < 0) return syllable.end();
  for (PLIndex i = coengRo; i < coengRo + 2; ++i)
    output.writeChar(fCharacters[size_t(i)], i, prefFeatures, ClassOf(fCharacters[size_t(i)]));
  return coengRo + 2;
}

void KhmerShapingEngine::WriteSyllable(PLRange syllable, OpenTypeReorderingOutput& output) const {
  const PLIndex endOfRo = WriteWhatStandsBefore(syllable, output);
  const uint32_t firstClass = ClassOf(fCharacters[size_t(syllable.location)]);
  if (firstClass & kNeedsBase) InsertDottedCircle(syllable.location, output, dfltFeatures, kConsonant);

  constexpr uint32_t kIsMark = kStandsAfter | kStandsAbove | kStandsBelow;
  for (PLIndex i = syllable.location; i < syllable.end(); ++i) {
    if (output.IsWritten(i)) continue;
    const uint32_t charClass = ClassOf(fCharacters[size_t(i)]);
    const bool beginsWithCoeng = charClass & kIsCoeng && syllable.length > 1;
    const bool isBase = i == syllable.location && !(charClass & kIsMark) && !beginsWithCoeng;
    const uint32_t* const features = isBase ? dfltFeatures : i < endOfRo ? postFeatures : cfarFeatures;
    output.writeChar(fCharacters[size_t(i)], i, features, charClass);
  }
}
