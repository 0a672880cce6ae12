/*
 * Translates between ICU script codes, OpenType script tags, languages and characters. The tags of
 * the codes up to kScriptMusicalSymbols are made once, on first use, and that one table answers in
 * both directions. Lookups by character go to ICU, and their answers are kept for the BMP.
 * Hiragana and Katakana count as one script in the tags and in the answers for characters, so the
 * two directions agree.
 */
#include "core/locale/Scripts.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>

#include "platform/facereader/TableView.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLText.h"

namespace {

// Scripts that are newer than the oldest ICU we build with.
constexpr int32_t kFirstLaterScript = 200;
// The position gives the code: "Gukh" at index 2 is 202, and "Tutg" at index 7 is 207, the last
// before the codes of the musical symbols. Inserting a name in the middle would shift all codes
// after it.
constexpr const char* kLaterScripts[] = {"Aran", "Gara", "Gukh", "Krai", "Onao", "Sunu", "Todr", "Tutg"};
constexpr int32_t kLastLaterScript = kFirstLaterScript + int32_t(std::size(kLaterScripts)) - 1;

const char* ShortName(int32_t script) {
  if (script >= kFirstLaterScript && script <= kLastLaterScript)
    return kLaterScripts[script - kFirstLaterScript];
  return uscript_getShortName(UScriptCode(script));
}

// Scripts whose tag does not follow from their ICU name are listed; the others take their short
// name with a small first letter, so "Latn" gives 'latn'.
uint32_t MakeScriptTag(int32_t script) {
  switch (script) {
    case USCRIPT_COMMON:
    case USCRIPT_INHERITED:
    case USCRIPT_UNWRITTEN_LANGUAGES:
    case USCRIPT_UNKNOWN:
    case USCRIPT_SYMBOLS:
    case USCRIPT_SYMBOLS_EMOJI:
      return Tag("DFLT");
    case USCRIPT_HIRAGANA:
    case USCRIPT_KATAKANA:
    case USCRIPT_KATAKANA_OR_HIRAGANA:
      return Tag("kana");
    case USCRIPT_LAO:
      return Tag("lao ");
    case USCRIPT_YI:
      return Tag("yi  ");
    case USCRIPT_NKO:
      return Tag("nko ");
    case USCRIPT_VAI:
      return Tag("vai ");
    case USCRIPT_SYRIAC:
    case USCRIPT_ESTRANGELO_SYRIAC:
    case USCRIPT_WESTERN_SYRIAC:
    case USCRIPT_EASTERN_SYRIAC:
      return Tag("syrc");
    case USCRIPT_MATHEMATICAL_NOTATION:
      return Tag("math");
    case kScriptByzantineMusicalSymbols:
      return Tag("byzm");
    case kScriptMusicalSymbols:
      return Tag("musc");
  }
  const char* name = ShortName(script);
  // ICU has no name for a code that it does not know; such a code gets the default tag.
  if (!name || std::strlen(name) != 4) return Tag("DFLT");
  // Setting bit 0x20 makes an ASCII capital small: 'L' is 0x4C and becomes 0x6C, 'l'.
  const char tag[] = {char(name[0] | 0x20), name[1], name[2], name[3], 0};
  return Tag(tag);
}

// Indexed by script code, 211 entries. The initialization of a local static is thread-safe, so the
// table needs no lock.
const auto& ScriptTags() {
  static const auto tags = [] {
    std::array<uint32_t, kScriptMusicalSymbols + 1> made;
    for (size_t script = 0; script < made.size(); ++script) made[script] = MakeScriptTag(int32_t(script));
    return made;
  }();
  return tags;
}

// Those of ArabicShaping.txt. Spacing keeps their letters together; what joins them is in shaping/engines/.
constexpr int32_t kJoiningScripts[] = {
    USCRIPT_ADLAM,           USCRIPT_ARABIC,     USCRIPT_CHORASMIAN, USCRIPT_HANIFI_ROHINGYA,
    USCRIPT_MANDAIC,         USCRIPT_MANICHAEAN, USCRIPT_MONGOLIAN,  USCRIPT_NKO,
    USCRIPT_OLD_UYGHUR,      USCRIPT_PHAGS_PA,   USCRIPT_SOGDIAN,    USCRIPT_SYRIAC,
    USCRIPT_PSALTER_PAHLAVI,
};

}  // namespace

int32_t ScriptCodeForLanguage(const PLString* language) {
  if (!language) return USCRIPT_INVALID_CODE;
  std::string locale = PLStringASCIIPrefix(language);
  // ICU gives ancient Greek the syllables of Cyprus, which were written long before the texts we have.
  if (locale == "grc") return USCRIPT_GREEK;
  // The slanted style of Arabic is no script of its own to ICU.
  if (const size_t slanted = locale.find("Aran"); slanted != std::string::npos)
    locale.replace(slanted, 4, "Arab");
  // Without a separator ICU looks for a script of that name first, and finds Yi for Yiddish.
  if (locale.find_first_of("-_") == std::string::npos) locale += '_';
  // Japanese, for example, has several scripts, of which the first is returned. A language with
  // more than eight would overflow the buffer, which ICU reports as a failure.
  UScriptCode scripts[8];
  UErrorCode status = U_ZERO_ERROR;
  const int32_t count = uscript_getCode(locale.c_str(), scripts, std::size(scripts), &status);
  return U_SUCCESS(status) && count > 0 ? scripts[0] : USCRIPT_INVALID_CODE;
}

uint32_t ScriptTagForScriptCode(int32_t script) {
  if (script < 0) return 0;
  const auto& tags = ScriptTags();
  // Codes past the table, from a newer ICU, get their tag made anew on each call.
  return size_t(script) < tags.size() ? tags[size_t(script)] : MakeScriptTag(script);
}

int32_t ScriptCodeForScriptTag(uint32_t tag) {
  if (tag == Tag("DFLT")) return USCRIPT_INVALID_CODE;
  const auto& tags = ScriptTags();
  // Starting at Arabic passes over Common and Inherited. Where scripts share a tag the lowest code
  // wins: 'syrc' gives USCRIPT_SYRIAC and not one of its three styles.
  for (int32_t script = USCRIPT_ARABIC; script <= kScriptMusicalSymbols; ++script) {
    if (script == USCRIPT_HIRAGANA || script == USCRIPT_KATAKANA) continue;  // 'kana' means both
    if (tags[size_t(script)] == tag) return script;
  }
  return USCRIPT_INVALID_CODE;
}

static int32_t FindScriptCode(char32_t character) {
  UErrorCode status = U_ZERO_ERROR;
  const UScriptCode script = uscript_getScript(UChar32(character), &status);
  // ICU fails for numbers beyond Unicode, such as the 0xFFFFFFFF that stands for no character.
  if (U_FAILURE(status)) return USCRIPT_COMMON;
  switch (script) {
    case USCRIPT_HIRAGANA:
    case USCRIPT_KATAKANA:
      return USCRIPT_KATAKANA_OR_HIRAGANA;
    case USCRIPT_UNWRITTEN_LANGUAGES:
    case USCRIPT_UNKNOWN:
      return USCRIPT_COMMON;
    case USCRIPT_COMMON:
    case USCRIPT_INHERITED:
      // ICU has only Common or Inherited for these two blocks, so the code point decides: the G
      // clef, U+1D11E, becomes kScriptMusicalSymbols.
      if (character >= 0x1D000 && character <= 0x1D0FF) return kScriptByzantineMusicalSymbols;
      if (character >= 0x1D100 && character <= 0x1D1FF) return kScriptMusicalSymbols;
      return USCRIPT_COMMON;
    default:
      return script;
  }
}

// Text is divided by script character by character, so the answers for the BMP are kept.
int32_t ScriptCodeForLongCharacter(char32_t character) {
  static constinit std::atomic<uint8_t> known[0x10000]{};  // the code + 1; 0: not known
  if (character >= std::size(known)) return FindScriptCode(character);
  // Relaxed order is enough: each byte stands for itself, and threads that race here store the
  // same answer.
  if (const uint8_t code = known[character].load(std::memory_order_relaxed)) return code - 1;
  const int32_t script = FindScriptCode(character);
  // With 1 added, 254 is the highest code that fits a byte. Higher ones are not kept and are
  // looked up each time.
  if (script < UINT8_MAX) known[character].store(uint8_t(script + 1), std::memory_order_relaxed);
  return script;
}

bool IsJoiningScript(int32_t script) {
  return std::ranges::find(kJoiningScripts, script) != std::end(kJoiningScripts);
}

void EnumeratePatternScriptRanges(std::u16string_view pattern, uint32_t scriptTag,
                                  const std::function<void(uint32_t, PLRange)>& visit) {
  const auto characters = PLCharacterSet::MakePattern(pattern);
  if (!characters) return;
  characters->forEachRange([&](char32_t first, char32_t last) {
    // The set gives first and last character, the visitor gets start and length: U+0600 to U+0604
    // becomes 0x600 with length 5.
    visit(scriptTag, {PLIndex(first), PLIndex(last) - PLIndex(first) + 1});
  });
}
