// Maps languages to OpenType language system tags, with the fallback for a tag that a font lacks.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "core/locale/Scripts.h"
#include "platform/plinth/PLArray.h"

// How text in a language is shaped. Nothing known of the language: no script, no tag.
struct ScriptAndLangSys {
  int32_t script = USCRIPT_INVALID_CODE;
  uint32_t langSys = 0;  // an OpenType tag

  friend bool operator==(const ScriptAndLangSys&, const ScriptAndLangSys&) = default;
};

ScriptAndLangSys ScriptAndLangSysFromCanonicalLanguage(const PLString* language);
ScriptAndLangSys ScriptAndLangSysFromCanonicalLanguageInternal(
    const PLString* language);  // always works it out anew
ScriptAndLangSys ScriptAndLangSysForPreferredLanguage();

// What the user writes in a script: the tag of the last of the preferred languages that uses it, or 0.
uint32_t LangSysTagForScriptFromPreferredLanguages(int32_t script);
bool IsAnyLangSysTagInPreferredLanguages(std::span<const uint32_t> tags);

uint32_t LangSysForChineseLocale(const PLString* language);
uint32_t TagByUppercasing(uint32_t language);  // 'eng ' gives 'ENG '

// The next broader language system: 'SLA ' (Slavey) gives 'ATH ' (Athapaskan); 0 when there is none.
uint32_t FallbackForLangSysTag(uint32_t tag);
// The other way round. A tag stands there once for every language that is written with both.
std::vector<uint32_t> LangSysTagsWithFallback(uint32_t tag);
// ISO 639-3 codes of the languages that use the tag; null when it can belong to none.
TPLRef<PLArray> LanguagesWithLangSysTag(uint32_t tag);
