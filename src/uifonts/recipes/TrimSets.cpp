/*
 * Decides which characters the system font gives up to the font of a language, and removes them
 * from character sets. A language is normalized and mapped to a kind, one bit, which selects
 * ranges from a table. Recipes need only the key for a component; the set itself is made when
 * asked for, and that of the user's language is kept. The last function applies a key to the
 * characters of a font, also taking out emoji and stray Greek letters before it adds synthesized
 * characters.
 */
#include "uifonts/recipes/TrimSets.h"

#include "core/Containers.h"
#include "core/locale/Languages.h"
#include "core/locale/LocaleData.h"
#include "core/locale/TLocaleValue.h"
#include "faces/SynthesizedCharacters.h"
#include "uifonts/recipes/FontTables.h"
#include "uifonts/spliced/SplicedFonts.h"

namespace {

constexpr uint32_t kTrimChinese =
    kTrimSimplifiedChinese | kTrimTraditionalChinese | kTrimHongKongChinese | kTrimMacaoChinese;
constexpr uint32_t kTrimChineseOrJapanese = kTrimChinese | kTrimJapanese;

constexpr struct {
  // The kinds that a row applies to; one shared bit is enough.
  uint32_t kinds;
  // Both ends belong to the range, so a single character has the same value twice.
  char32_t first, last;
} kTrimRanges[] = {
    {kTrimChineseOrJapanese, U'[', U'['},
    {kTrimChineseOrJapanese, U']', U']'},
    {kTrimChineseOrJapanese, 0x00B7, 0x00B7},
    {kTrimChineseOrJapanese, 0x201A, 0x201A},
    {kTrimSimplifiedChinese, 0x201C, 0x201E},
    {kTrimChineseOrJapanese, 0x2460, 0x2468},
    {kTrimChineseOrJapanese, 0x24EA, 0x24EA},
    {kTrimChineseOrJapanese, 0x2776, 0x277F},
    {kTrimChinese, 0x278A, 0x2792},
    {kTrimArabic, U'"', U'"'},
    {kTrimArabic, U'\'', U')'},
    {kTrimArabic, 0x00B0, 0x00B0},
    {kTrimArabic, 0x2018, 0x2019},
    {kTrimArabic, 0x201C, 0x201D},
};

// Each pattern replaces the general emoji pattern when the key is exactly that language. The
// strings are raw, so the escapes reach the pattern parser as written.
constexpr std::pair<std::u16string_view, std::u16string_view> kEmojiAsText[] = {
    {u"zh",
     uR"([\u2295 \u2640 \u2642 \u3297 \u3299 \U0001F21A \U0001F22F \U0001F232-\U0001F23A
                 \U0001F250-\U0001F251])"},
    {u"ja",
     uR"([\u203C \u2049 \u25AA-\u25AB \u2600-\u2603 \u260E \u261D \u2640 \u2642 \u2660 \u2663 \u2665-\u2666
                 \u2668 \u267B \u26BE \u2702 \u27A1 \u2B05-\u2B07 \u3030 \u303D \u3297 \u3299 \U0001F202
                 \U0001F237])"},
    {u"ko",
     uR"([\u203C \u2049 \u2195 \u25FB-\u25FC \u260E \u261D \u262F \u2640 \u2642 \u2660 \u2663 \u2665-\u2666
                 \u2668 \u2716 \u2747 \u27A1 \u2B05-\u2B07])"},
};

// Of a few letters, as fonts without Greek have them for formulas, none may stand in words.
void RemovePartOfGreek(PLMutableCharacterSet& characters) {
  // Alpha stands for the whole alphabet: a font that has it keeps its Greek, any other loses
  // everything from 0370 to 03FF.
  if (characters.contains(U'α')) return;
  const TPLMutableCharacterSet greek;
  greek->addRange(0x0370, 0x03FF);
  characters.remove(*greek);
}

const PLString* SystemUITrimKey() { return PLSTR("system-ui"); }

// Compares the beginning only, so "arab" also accepts "arabext". Without a preferred system the
// answer is no.
bool PrefersDigits(std::u16string_view prefix) {
  const auto system = CopyPreferredNumberingSystem();
  return system && system->view().starts_with(prefix);
}

TrimKind TrimKindOf(const PLString* normalizedLanguage) {
  // Matched as a whole, not by prefix, so the language must have been normalized before.
  constexpr std::pair<std::u16string_view, TrimKind> kKinds[] = {{u"zh-Hans", kTrimSimplifiedChinese},
                                                                 {u"zh-Hant", kTrimTraditionalChinese},
                                                                 {u"zh-HK", kTrimHongKongChinese},
                                                                 {u"zh-MO", kTrimMacaoChinese},
                                                                 {u"ja", kTrimJapanese},
                                                                 {u"ar", kTrimArabic},
                                                                 {u"hi", kTrimHindi}};
  for (const auto& [language, kind] : kKinds) {
    if (!normalizedLanguage || normalizedLanguage->view() != language) continue;
    // Hindi counts only while Devanagari digits are preferred; the other kinds don't depend on
    // digits.
    return kind != kTrimHindi || PrefersDigits(u"deva") ? kind : kTrimNone;
  }
  return kTrimNone;
}

TPLMutableCharacterSet TrimmedCharacters(TrimKind kind) {
  TPLMutableCharacterSet characters;
  for (const auto& [kinds, first, last] : kTrimRanges) {
    // No row names Hindi, so its set can hold nothing but the colon added below.
    if (kinds & kind) characters->addRange(first, last);
  }
  // The colon of times must go with the digits.
  if (kind & (kTrimArabic | kTrimHindi) && (PrefersDigits(u"arab") || PrefersDigits(u"deva")))
    characters->addRange(U':', U':');
  return characters;
}

LocalizedTrimSet CreateLocalizedTrimCharacterSet(const PLString* language) {
  auto normalized = LanguageNormalizedForPresetFallbacks(language);
  const TrimKind kind = TrimKindOf(normalized);
  if (kind == kTrimNone) return {};
  const TPLMutableCharacterSet characters = TrimmedCharacters(kind);
  // Chinese and Japanese sets are limited to what the default design has, as there is nothing to
  // give up elsewhere. If its characters can't be found, the set stays whole. Arabic and Hindi
  // sets aren't limited.
  if (kind & kTrimChineseOrJapanese) {
    if (const auto covered = CreateCharacterSetForFont(kFont2XPro[{}].postScriptName))
      characters->intersect(*covered);
  }
  // The normalized language is moved out, so this must remain its last use.
  return {PLCharacterSetImmutableCopy(characters), kind, std::move(normalized)};
}

}  // namespace

TrimSetKey GetLocalizedTrimSetKey(const PLString* language) {
  // Finds the kind without building a character set, which makes it cheap enough for each
  // component.
  const TrimKind kind = TrimKindOf(LanguageNormalizedForPresetFallbacks(language));
  return {kind != kTrimNone ? SystemUITrimKey() : PLSTR("text"), kind};
}

LocalizedTrimSet GetLocalizedTrimCharacterSet(const PLString* language) {
  // A given language is worked out anew on each call; only the set for null, the user's language,
  // is kept.
  if (language) return CreateLocalizedTrimCharacterSet(language);
  static auto& users = *new TLocaleValue<LocalizedTrimSet>;
  return users.Get([](LocalizedTrimSet& set) { set = CreateLocalizedTrimCharacterSet(nullptr); });
}

TPLRef<PLCharacterSet> CreateTrimmedCharacterSetForKey(const PLCharacterSet* characters,
                                                       const PLString* key) {
  const TPLMutableCharacterSet trimmed(characters);
  // This key names no language, so the set is that of the user at the time of the call.
  if (PLEqual(key, SystemUITrimKey()))
    trimmed->remove(*TrimmedCharacters(GetLocalizedTrimSetKey(nullptr).kind));
  std::u16string_view emoji = u"[:Emoji_Presentation:]";
  for (const auto& [language, otherEmoji] : kEmojiAsText) {
    // The pattern is exchanged, not extended: with "ja", an emoji missing from the Japanese list
    // stays in the set.
    if (key && key->view() == language) emoji = otherEmoji;
  }
  trimmed->remove(*PLCharacterSet::MakePattern(emoji));
  RemovePartOfGreek(*trimmed);
  // Comes last, so that none of the removals above can take a synthesized character out again.
  AddSynthesizedCharactersToCharacterSet(*trimmed);
  return PLCharacterSetImmutableCopy(trimmed);
}
