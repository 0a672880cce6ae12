/*
 * Decides whether a run gets the spacing of CJK punctuation, and sorts characters into the classes
 * on which that spacing rests. A character is first looked up in a short table of signs, and if it
 * isn't there it is judged by code ranges and then by its Unicode properties from ICU. The class
 * of curly quotes also depends on the user's preferred language; that answer is cached until the
 * generation changes.
 */
#include "text/CJKCompositionEngine.h"

#include <unicode/uchar.h>
#include <unicode/ulocdata.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <atomic>
#include <iterator>
#include <string>

#include "core/Generations.h"
#include "core/locale/Languages.h"
#include "platform/plinth/PLPreferences.h"
#include "text/TAttributes.h"

// The preference is read once per process, so a later change has no effect until the next start.
bool CJKCompositionEngine::IsEnabled() {
  static const bool isEnabled = !PLPreferencesGetBoolean(PLSTR("QLDisableNewCJKComposition"));
  return isEnabled;
}

// Explicit letter spacing turns punctuation spacing off.
bool CJKCompositionEngine::IsEnabled(QLCompositionLanguage language, const TAttributes& attributes) {
  // Asks whether there is a kern, not how large it is: a kern of 0 counts too.
  const bool isSpaced = attributes.rareData && attributes.rareData->hasKern;
  return language > QLCompositionLanguage::Off && !attributes.Has(TAttributes::kHorizontalInVertical) &&
         !isSpaced && IsEnabled();
}

// Where quotations open with the marks that close them elsewhere, these don't tell on which side they stand.
bool CJKCompositionEngine::ShouldIgnoreCurlyQuotes() {
  static constinit std::atomic<uint64_t> known{0};  // the generation + 1, shifted left, and the answer
  // The 1 is added so that the initial 0 of the cache matches no generation.
  const uint64_t generation = uint64_t(TGenerationSeed::Current()) + 1;
  const uint64_t last = known.load(std::memory_order_relaxed);
  // Generation and answer share one atomic, so no thread can pair the answer of one generation
  // with the number of another, and relaxed order is enough. Generation 4 with the answer true is
  // stored as 5 * 2 + 1 = 11; 11 >> 1 gives 5 again, and 11 & 1 the answer.
  if (last >> 1 == generation) return last & 1;

  bool ignores = false;
  if (const TPLRef<PLString> language = CopyPreferredLanguage()) {
    UErrorCode status = U_ZERO_ERROR;
    ULocaleData* const data = ulocdata_open(std::string(language->utf8()).c_str(), &status);
    for (const auto kind : {ULOCDATA_QUOTATION_START, ULOCDATA_ALT_QUOTATION_START}) {
      char16_t marks[10];
      const int32_t length = ulocdata_getDelimiter(data, kind, marks, 10, &status);
      // Also catches a failed ulocdata_open, because ICU functions do nothing when status already
      // holds an error. The answer then stays as it was.
      if (U_FAILURE(status)) break;
      // Swedish, for example, opens quotations with U+201D, the mark that closes them in English.
      ignores |= std::any_of(marks, marks + length, [](char16_t c) { return c == 0x2019 || c == 0x201D; });
    }
    ulocdata_close(data);
  }
  known.store(generation << 1 | uint64_t(ignores), std::memory_order_relaxed);
  return ignores;
}

CJKCompositionEngine::CharacterClass CJKCompositionEngine::GetCharacterClass(char32_t character) {
  // Must stay sorted by character, as the search below is a binary one.
  static constexpr struct {
    char16_t character;
    CharacterClass ofClass;
  } kSigns[] = {
      {0x2018, kOpeningQuote},   {0x2019, kClosingQuote},   {0x201C, kOpeningQuote},
      {0x201D, kClosingQuote},   {0x3001, kComma},          {0x3002, kIdeographicStop},
      {0x3008, kOpeningAngle},   {0x3009, kClosingAngle},   {0x300A, kOpeningAngle},
      {0x300B, kClosingAngle},   {0x300C, kOpeningBracket}, {0x300D, kClosingBracket},
      {0x300E, kOpeningBracket}, {0x300F, kClosingBracket}, {0x3010, kOpeningBracket},
      {0x3011, kClosingBracket}, {0x3014, kOpeningBracket}, {0x3015, kClosingBracket},
      {0x3016, kOpeningBracket}, {0x3017, kClosingBracket}, {0xFF01, kFullwidthMark},
      {0xFF08, kOpeningBracket}, {0xFF09, kClosingBracket}, {0xFF0C, kComma},
      {0xFF0E, kFullwidthStop},  {0xFF1A, kFullwidthMark},  {0xFF1B, kFullwidthMark},
      {0xFF1F, kFullwidthMark},  {0xFF5B, kOpeningAngle},   {0xFF5D, kClosingAngle},
  };
  const auto sign = std::partition_point(std::begin(kSigns), std::end(kSigns),
                                         [=](const auto& s) { return s.character < character; });
  if (sign != std::end(kSigns) && sign->character == character) {
    const bool isQuote = sign->ofClass == kOpeningQuote || sign->ofClass == kClosingQuote;
    return isQuote && ShouldIgnoreCurlyQuotes() ? kNotAdjusted : sign->ofClass;
  }

  const auto isIn = [=](char32_t first, char32_t last) { return character >= first && character <= last; };
  // The percent and plus signs go on to the width test and come out as kNarrow, like the digits
  // they stand with.
  if (isIn('!', '.') && character != '%' && character != '+') return kNotAdjusted;
  const bool isBracket =
      isIn(0x2039, 0x203A) || character == '{' || character == '}' || character == 0xAB || character == 0xBB;
  if (isIn(0x2010, 0x2027) || isIn(0x3A, 0x3F) || isIn(0x5B, 0x60) || isBracket) return kNotAdjusted;
  const auto code = UChar32(character);
  const uint32_t category = U_GET_GC_MASK(code);
  constexpr uint32_t kUnspaced = U_GC_LM_MASK | U_GC_MN_MASK | U_GC_ME_MASK | U_GC_CC_MASK | U_GC_CF_MASK |
                                 U_GC_SK_MASK | U_GC_SO_MASK | U_GC_ZL_MASK | U_GC_ZP_MASK;
  if (category & kUnspaced) return kNotAdjusted;
  // Comes before the width test, so that the ideographic space U+3000 is a space and not a wide
  // character.
  if (category & U_GC_ZS_MASK) return kSpace;
  UErrorCode status = U_ZERO_ERROR;
  // Hangul syllables are wide as well, and would end up as kWide if they weren't taken out before
  // the test of the width.
  if (uscript_getScript(code, &status) == USCRIPT_HANGUL) return kNotAdjusted;
  const int32_t width = u_getIntPropertyValue(code, UCHAR_EAST_ASIAN_WIDTH);
  // Only the values Fullwidth and Wide count as wide. Halfwidth katakana such as U+FF71 and
  // characters of ambiguous width are kNarrow.
  if (width != U_EA_FULLWIDTH && width != U_EA_WIDE) return kNarrow;
  constexpr char32_t kFullwidthPercent = 0xFF05;
  // The fullwidth yen sign U+FFE5 is a currency symbol and stays unadjusted, while an ideograph
  // such as U+6F22 becomes kWide.
  const bool isUnit = category & U_GC_SC_MASK || character == kFullwidthPercent;  // belongs to a number
  return isUnit ? kNotAdjusted : kWide;
}
