#include "shaping/engines/universal/UniversalClusters.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "shaping/engines/ProhibitedSequences.h"
#include "shaping/engines/universal/UniversalClassTable.h"

using namespace UniversalClass;

namespace {

using Type = UniversalCluster::Type;

constexpr size_t kLongestCluster = 31;
constexpr uint32_t kPositions[] = {kBeforeBase, kAboveBase, kBelowBase, kAfterBase};  // in this order in text

// Goes through a cluster from its first character on. Functions that answer something tell whether the
// cluster may go on behind what they took.
class ClusterReader {
 public:
  explicit ClusterReader(ClassifiedText text) : fText(text.first(std::min(text.size(), kLongestCluster))) {}

  UniversalCluster Read();

 private:
  enum class State : uint8_t { Start, Base, Number, Further };
  enum class Link : uint8_t { None, Joined, JoinedByJoiner, Complete };

  bool IsAtEnd() const { return fAt == fText.size(); }
  uint32_t CategoryAt(size_t index) const { return fText[index].charClass & kCategory; }
  bool IsMark() const { return U_GET_GC_MASK(UChar32(fText[fAt].character)) & (U_GC_MN_MASK | U_GC_MC_MASK); }

  bool Take(uint32_t charClass);
  void TakeAny(uint32_t charClass) {
    while (Take(charClass)) {
    }
  }
  bool TakeStart();
  bool TakeFurther();
  bool TakeTaiThamSigns();
  bool TakeConjuncts();
  Link TakeConjunct();
  bool TakeNumbers();
  void TakeVariants();
  void TakeMarks();
  bool TakeJoiner();
  void TakeHieroglyphs();
  bool TakeHieroglyph();

  const ClassifiedText fText;
  size_t fAt = 0;
  State fState = State::Start;
  Type fType = Type::Independent;
  bool fAwaitsBase = false;  // behind a mark that belongs to the next base
  CharacterSequence fSequence;
};

UniversalCluster ClusterReader::Read() {
  for (bool goesOn = true; goesOn && !IsAtEnd();) {
    if (fSequence.IsProhibitedAfterAdding(fText[fAt].character)) return {1, fType};
    goesOn = fState == State::Start ? TakeStart() : TakeFurther();
  }
  return {PLIndex(fAt), fType};
}

// Takes the next character, and any CGJ before it, if it has the class. A class with a position is that of
// marks that stand there, whether or not they have a part elsewhere as well.
bool ClusterReader::Take(uint32_t charClass) {
  size_t at = fAt;
  while (at < fText.size() && CategoryAt(at) == kGraphemeJoiner) ++at;
  if (at == fText.size() || (fText[at].charClass & (charClass | kCategory)) != charClass) return false;
  fAt = at + 1;
  return true;
}

bool ClusterReader::TakeStart() {
  const uint32_t category = CategoryAt(fAt);
  switch (category) {
    case kBase:
    case kGenericBase:
      ++fAt;
      TakeVariants();
      fState = State::Base;
      fType = Type::Standard;
      return true;
    case kNumber:
      ++fAt;
      Take(kVariationSelector);
      fState = State::Number;
      fType = Type::Numeral;
      return true;
    case kGraphemeJoiner:
      ++fAt;
      return true;
    case kSymbol:
      ++fAt;
      TakeVariants();
      fType = Type::Symbol;
      return false;
    case kHieroglyph:
    case kHieroglyphSegmentBegin:
      TakeHieroglyphs();
      return false;
    default:
      break;
  }
  if (fAwaitsBase) return TakeJoiner();

  fType = IsMark() ? Type::Broken : Type::Independent;
  if (fType == Type::Broken) {  // one dotted circle is the base of them all
    const size_t start = fAt;
    TakeVariants();
    TakeMarks();
    if (fAt > start) return false;
  }
  ++fAt;
  switch (category) {
    case kRepha:
      fType = Type::Broken;
      fAwaitsBase = true;
      return true;
    case kConsonantWithStacker:
      fType = Type::Independent;
      fAwaitsBase = true;
      return true;
    case kIndependent:
    case kOther:
    case kUnclassified:
      fType = Type::Independent;
      Take(kVariationSelector);
      return false;
    default:
      return false;
  }
}

// The script has no fixed order of marks, and a sakot subjoins the next consonant wherever it stands among
// them.
bool ClusterReader::TakeTaiThamSigns() {
  constexpr char32_t kFirstSign = 0x1A55, kLastSign = 0x1A7F;
  const size_t start = fAt;
  while (!IsAtEnd() && fText[fAt].character >= kFirstSign && fText[fAt].character <= kLastSign) {
    if (fText[fAt++].character == kTaiThamSakot) Take(kBase);
  }
  return fAt > start;
}

bool ClusterReader::TakeFurther() {
  if (fType == Type::Standard && TakeTaiThamSigns()) return true;
  switch (CategoryAt(fAt)) {
    case kZeroWidthNonJoiner:
      ++fAt;
      return !IsAtEnd() && IsMark();
    case kGraphemeJoiner:
      ++fAt;
      return true;
    case kHalant:
    case kSubjoinedConsonant:
      if (fState == State::Base && !TakeConjuncts()) return false;
      break;
    case kNumberJoiner:
      if (fState == State::Number && TakeNumbers()) return true;
      break;
    default:
      break;
  }
  if (fType == Type::Standard) TakeMarks();
  return TakeJoiner();
}

// A second joiner has a cluster of its own.
bool ClusterReader::TakeJoiner() {
  if (IsAtEnd() || CategoryAt(fAt) != kZeroWidthJoiner) return false;
  ++fAt;
  return !IsAtEnd() && CategoryAt(fAt) != kZeroWidthJoiner;
}

void ClusterReader::TakeVariants() {
  Take(kVariationSelector);
  TakeAny(kConsonantModifier | kAboveBase);
  TakeAny(kConsonantModifier | kBelowBase);
}

// Subjoined consonants, and those that halants join to the base.
bool ClusterReader::TakeConjuncts() {
  fState = State::Further;
  if (fAt + 1 < fText.size() && fSequence.IsProhibitedAfterAdding(fText[fAt + 1].character)) {
    ++fAt;
    return false;
  }
  Link link;
  do link = TakeConjunct();
  while (link == Link::Complete);
  return link != Link::JoinedByJoiner;
}

// Takes one consonant and what links it to those before. At the end of the cluster the consonant may be
// missing.
ClusterReader::Link ClusterReader::TakeConjunct() {
  Link link = Link::None;
  while (!IsAtEnd()) {
    switch (CategoryAt(fAt)) {
      case kHalant:
        if (link != Link::None) return link;
        link = Link::Joined;
        ++fAt;
        break;
      case kSubjoinedConsonant:
        if (link != Link::None) return link;
        link = Link::Complete;
        ++fAt;
        break;
      case kConsonantModifier:
        if (link != Link::Complete) return link;
        ++fAt;
        break;
      case kZeroWidthJoiner:
        if (!TakeJoiner()) return Link::JoinedByJoiner;
        if (link != Link::Complete) link = link == Link::None ? Link::Joined : Link::JoinedByJoiner;
        break;
      case kBase:
        if (link == Link::None || link == Link::Complete) return link;
        ++fAt;
        TakeVariants();
        return Link::Complete;
      default:
        return link;
    }
  }
  return link;
}

// Whether a joiner follows the last number.
bool ClusterReader::TakeNumbers() {
  fState = State::Further;
  bool isJoined = false;
  for (size_t at = fAt; at < fText.size(); ++at) {
    const uint32_t category = CategoryAt(at);
    if (category == kNumber && isJoined) {
      fAt = at + 1;
      Take(kVariationSelector);
      at = fAt - 1;
      isJoined = false;
    } else if (category == kNumberJoiner && !isJoined) {
      isJoined = true;
    } else if (category == kZeroWidthJoiner && at + 1 < fText.size() &&
               CategoryAt(at + 1) != kZeroWidthJoiner) {
      isJoined = true;
    } else {
      break;
    }
  }
  if (!Take(kNumberJoiner)) return false;
  fType = Type::JoinerLast;
  return true;
}

void ClusterReader::TakeMarks() {
  for (const uint32_t position : kPositions) Take(kMedialConsonant | position);
  for (const uint32_t position : kPositions) TakeAny(kVowelSign | position);
  Take(kHalant);
  for (const uint32_t position : kPositions) TakeAny(kVowelModifier | position);
  for (const uint32_t position : kPositions) TakeAny(kFinalConsonant | position);
  TakeAny(kFinalModifier);
}

void ClusterReader::TakeHieroglyphs() {
  fType = Type::Hieroglyphs;
  if (!TakeHieroglyph()) return;
  while (Take(kHieroglyphJoiner)) TakeHieroglyph();
}

bool ClusterReader::TakeHieroglyph() {
  TakeAny(kHieroglyphSegmentBegin);
  if (!Take(kHieroglyph)) return false;
  Take(kVariationSelector);
  Take(kHieroglyphMirror);
  Take(kHieroglyphModifier);
  TakeAny(kHieroglyphSegmentEnd);
  return true;
}

}  // namespace

UniversalCluster FindUniversalCluster(ClassifiedText text) { return ClusterReader(text).Read(); }

bool CharacterSequence::IsProhibitedAfterAdding(char32_t character) {
  constexpr char32_t kDevanagariI = 0x907;
  if (fCount == fCharacters.size()) return false;
  fCharacters[fCount++] = character;
  if (fCount < 2) return false;
  bool thirdDecides = false;
  return IsProhibitedSequence(fCharacters[0], fCharacters[1], &thirdDecides) ||
         (thirdDecides && fCount == 3 && character == kDevanagariI);
}
