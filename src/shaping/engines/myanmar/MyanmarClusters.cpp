#include "shaping/engines/myanmar/MyanmarClusters.h"

#include <algorithm>

#include "shaping/engines/myanmar/MyanmarClasses.h"

using namespace MyanmarClass;

namespace {

using Type = MyanmarCluster::Type;

constexpr size_t kLongestCluster = 31;

// Goes through a cluster from its first character on.
class ClusterReader {
 public:
  explicit ClusterReader(ClassifiedText text) : fText(text.first(std::min(text.size(), kLongestCluster))) {}

  MyanmarCluster Read() {
    const bool hasKinzi = TakeKinzi();
    const Type type = TakeCluster(hasKinzi);
    return {PLIndex(fAt), {type, hasKinzi}};
  }

 private:
  bool IsAt(size_t index, uint32_t charClass) const {
    return index < fText.size() && fText[index].charClass == charClass;
  }
  bool Take(uint32_t charClass) {
    const bool isThere = IsAt(fAt, charClass);
    fAt += isThere;
    return isThere;
  }
  bool TakeAny(uint32_t charClass) {
    const size_t start = fAt;
    while (Take(charClass)) {
    }
    return fAt > start;
  }
  bool TakeWithVariant(uint32_t charClass) {
    const bool isThere = Take(charClass);
    if (isThere) Take(kVariationSelector);
    return isThere;
  }
  void TakeAnyWithVariants(uint32_t charClass) {
    while (TakeWithVariant(charClass)) {
    }
  }

  bool TakeKinzi();
  Type TakeCluster(bool hasKinzi);
  bool TakeStackedLetter();
  void TakeMedials();
  void TakeVowels();
  bool TakeAnusvara();
  void TakeToneMarks();

  const ClassifiedText fText;
  size_t fAt = 0;
};

bool ClusterReader::TakeKinzi() {
  constexpr std::u32string_view kLetters = U"\u1004\u101B\u105A";
  const bool isThere =
      IsAt(1, kAsat) && IsAt(2, kVirama) && kLetters.find(fText[0].character) != kLetters.npos;
  if (isThere) fAt = kKinziLength;
  return isThere;
}

Type ClusterReader::TakeCluster(bool hasKinzi) {
  if (fAt == fText.size()) return Type::Broken;
  Type type = Type::Broken;
  switch (const uint32_t charClass = fText[fAt].charClass) {
    case kConsonant:
    case kDigit:
    case kGenericBase:
    case kIndependentVowel:
      type = Type::Standard;
      TakeWithVariant(charClass);
      break;
    case kDigitZero:
    case kJoiner:
    case kOther:
    case kPunctuation:
    case kSymbol:
    case kWordJoiner:
    case kSpace:
      if (hasKinzi) break;
      TakeWithVariant(charClass);
      return Type::NotShaped;
    case kVirama:
      TakeWithVariant(charClass);
      return Type::Broken;
    case kVariationSelector:
      Take(charClass);
      break;
    default:
      break;
  }
  while (TakeStackedLetter()) {
  }
  if (Take(kVirama)) {
    Take(kJoiner);
    return Type::ViramaLast;
  }
  TakeMedials();
  TakeVowels();
  TakeToneMarks();
  TakeAny(kVisarga);
  Take(kJoiner);
  return type;
}

// A subjoined consonant.
bool ClusterReader::TakeStackedLetter() {
  size_t letter = fAt;
  if (IsAt(letter, kVirama)) ++letter;
  if (IsAt(letter, kJoiner) && !IsAt(letter + 1, kJoiner)) ++letter;
  if (letter == fAt || (!IsAt(letter, kConsonant) && !IsAt(letter, kIndependentVowel))) return false;
  fAt = letter + 1;
  Take(kVariationSelector);
  return true;
}

void ClusterReader::TakeMedials() {
  TakeAny(kAsat);
  if (Take(kMedialYa)) Take(kAsat);
  for (const uint32_t medial : {kMedialRa, kMedialWa, kMedialHa, kMedialLa, kAsat}) Take(medial);
}

void ClusterReader::TakeVowels() {
  TakeAnyWithVariants(kVowelBefore);
  TakeAnyWithVariants(kVowelAbove);
  TakeAnyWithVariants(kVowelBelow);
  TakeAnusvara();
  while (TakeWithVariant(kVowelAfter)) {
    Take(kMedialHa);
    Take(kMedialLa);
    TakeAny(kAsat);
    TakeAnyWithVariants(kVowelAbove);
    TakeAnusvara();
  }
}

bool ClusterReader::TakeAnusvara() {
  const bool isThere = TakeAny(kAnusvara);
  if (!Take(kDotBelow)) return isThere;
  Take(kAsat);
  return true;
}

void ClusterReader::TakeToneMarks() {
  while (Take(kToneMark)) {
    if (!TakeAnusvara() && Take(kAsat)) TakeAny(kAnusvara);
  }
}

}  // namespace

MyanmarCluster FindMyanmarCluster(ClassifiedText text) { return ClusterReader(text).Read(); }
