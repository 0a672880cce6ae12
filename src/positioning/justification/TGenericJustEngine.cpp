#include "positioning/justification/TGenericJustEngine.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <utility>

#include "core/locale/Scripts.h"
#include "faces/TBaseFont.h"
#include "positioning/justification/TClusterWalk.h"

namespace {

// Ideographs and kana share a gap with the spaces, which among them are few and set off words of other
// scripts.
bool GrowsWithSpaces(char32_t character, const TRun& run, bool isKorean) {
  constexpr char32_t kFirstOfCJK = 0x2E80;
  if (run.attributes.Has(TAttributes::kHorizontalInVertical)) return true;
  if (character < kFirstOfCJK) return false;
  const int32_t script = run.scriptCode < 0 ? ScriptCodeForLongCharacter(character) : run.scriptCode;
  switch (script) {
    case USCRIPT_BOPOMOFO:
    case USCRIPT_HAN:
    case USCRIPT_HIRAGANA:
    case USCRIPT_KATAKANA:
    case USCRIPT_KATAKANA_OR_HIRAGANA:
    case USCRIPT_YI:
      return true;
    case USCRIPT_COMMON:  // punctuation among them, but no emoji
      return !isKorean && character >= 0x3000 && character <= 0xFFFF;
    default:
      return false;
  }
}

// Fonts that treat their scripts alike leave runs undivided.
bool IsUndividedKorean(const TRun& run, const TCharStream& text) {
  if (run.scriptCode >= 0) return false;
  TCharStreamIterator characters(text);
  for (PLIndex i = run.stringRange.location; i < run.stringRange.end(); ++i) {
    if (ScriptCodeForLongCharacter(characters.GetChar(i)) == USCRIPT_HANGUL) return true;
  }
  return false;
}

struct GenericLimits {
  JustLeftRightMaxima letter, ideograph, space;
};

GenericLimits GenericLimitsFor(const TJustEngineImplementation::Request& request, double em) {
  if (request.distribution == Distribution::Tracking) {
    const JustLeftRightMaxima all{0, request.grows ? em : -em, kKashidaPriority};
    return {all, all, all};
  }
  // A space grows on its right alone, so that two in a row, or one behind a picture, grow as any other.
  const double letter = em * (request.grows ? 37 : -11) / 256, space = em * (request.grows ? 128 : -11) / 256;
  const uint16_t ofIdeographs = request.grows ? kWhitespacePriority : kInterLetterPriority;
  return {{letter, letter, kInterLetterPriority},
          {letter, letter, ofIdeographs},
          {0, space, kWhitespacePriority}};
}

// Nothing is added on its sides either.
constexpr JustLeftRightMaxima kFixedSpace{0, 0, kNullPriority};

bool HasEastAsianWidth(char32_t character) {
  constexpr char32_t kFirstWide = 0x1100;
  if (character < kFirstWide) return false;
  const int32_t width = u_getIntPropertyValue(UChar32(character), UCHAR_EAST_ASIAN_WIDTH);
  return width == U_EA_HALFWIDTH || width == U_EA_FULLWIDTH || width == U_EA_WIDE;
}

// Letters that join are never moved apart, nor is what lengthens them, but digits and punctuation are. Those
// that fill their square can't be moved together by justification.
bool TakesLetterSpacing(char32_t character, const TJustEngineImplementation::Request& request) {
  constexpr char32_t kFirstArabic = 0x600;
  if (character < kFirstArabic) return true;
  UErrorCode status = U_ZERO_ERROR;
  const int32_t script = uscript_getScript(UChar32(character), &status);
  const bool isTatweel = u_getIntPropertyValue(UChar32(character), UCHAR_JOINING_TYPE) == U_JT_JOIN_CAUSING;
  if (isTatweel || (IsJoiningScript(script) && !TJustEngineImplementation::IsSign(character))) return false;
  if (request.grows || request.distribution == Distribution::Tracking) return true;
  switch (script) {
    case USCRIPT_HAN:
      return false;
    case USCRIPT_COMMON:
      return !HasEastAsianWidth(character);
    default:
      return true;
  }
}

// Two make one long dash, or an ellipsis of six dots.
constexpr bool JoinsItsLike(char32_t character) {
  switch (character) {
    case 0x2014:
    case 0x2015:
    case 0x2025:
    case 0x2026:
    case 0x2500:
      return true;
    default:
      return false;
  }
}

// In scripts that are written without spaces. Their letters are spaced out with the words.
bool StandsAtWordBefore(char32_t character) {
  constexpr char32_t kFirstThai = 0xE00, kFirstOfCJK = 0x2E80;
  if (character < kFirstThai || character >= kFirstOfCJK) return false;
  UErrorCode status = U_ZERO_ERROR;
  return u_hasBinaryProperty(UChar32(character), UCHAR_TERMINAL_PUNCTUATION) &&
         uscript_breaksBetweenLetters(uscript_getScript(UChar32(character), &status));
}

}  // namespace

bool TGenericJustEngine::GenerateMaximas(const Request& request, JustMaximaList& maxima,
                                         bool& pendingBoundary) {
  const TBaseFont* const face = fRun.Font().GetBaseFont();
  // Where a word can't be widened, punctuation stays at it too.
  const bool isJustified = request.distribution == Distribution::Justification;
  const bool isCursive =
      (face && face->HasCursiveAttachment()) || (isJustified && KeepsWordsWhole(fRun.scriptCode));
  const GenericLimits limits = GenericLimitsFor(request, fRun.Font().GetSize());
  const TStorageRange& glyphs = fRun.storageRange;
  JustLeftRightMaxima* const ofRun = MaximaOfRun(maxima);
  std::fill_n(ofRun + request.glyphs.location, request.glyphs.length,
              JustLeftRightMaxima{.priority = kNotJustifiable});

  const PLIndex before = fPlace.glyphOffset + request.glyphs.location - 1;
  bool isBehindFixed = before >= 0 && maxima[size_t(before)].priority == kFixedSpace.priority;
  const bool isKorean = isJustified && IsUndividedKorean(fRun, fPlace.text);
  TCharStreamIterator text(fPlace.text);
  TClusterWalk clusters(fPlace, request.glyphs);
  for (TClusterWalk::Cluster cluster; clusters.Next(cluster);) {
    const PLIndex base = fRun.IsRightToLeft() ? cluster.right : cluster.left;
    PLIndex index = glyphs.StringIndexAt(base);
    const char32_t character = text.GetFullChar(index);
    const bool isSpace = (isJustified && IsWordSpace(character)) ||
                         ((glyphs.PropsAt(base) & kGlyphWhitespace) && !HasEastAsianWidth(character));
    if (!isSpace && (isCursive || !TakesLetterSpacing(character, request))) continue;

    const bool isFixed = isSpace && isJustified && !IsWordSpace(character);
    const JustLeftRightMaxima& limit = isFixed                                      ? kFixedSpace
                                       : isSpace                                    ? limits.space
                                       : GrowsWithSpaces(character, fRun, isKorean) ? limits.ideograph
                                                                                    : limits.letter;
    ofRun[cluster.left].priority = ofRun[cluster.right].priority = limit.priority;
    if (!cluster.continuesLeft && !isBehindFixed) ofRun[cluster.left].left = limit.left;
    isBehindFixed = isFixed;
    if (!cluster.continuesRight) ofRun[cluster.right].right = limit.right;
    const bool isBehindLetter = std::exchange(pendingBoundary, !isSpace);
    const auto isBesideItsLike = [&] {
      return JoinsItsLike(character) && text.GetChar(index + (fRun.IsRightToLeft() ? 1 : -1)) == character;
    };
    const bool staysClose =
        isSpace ? isBehindLetter
                : isJustified && (isBesideItsLike() || (isBehindLetter && StandsAtWordBefore(character)));
    if (!staysClose) continue;
    ofRun[cluster.left].left = 0;
    CloseGapBefore(maxima, fPlace.glyphOffset + cluster.left);
  }
  return true;
}
