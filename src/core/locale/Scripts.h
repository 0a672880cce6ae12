// Scripts: their ICU codes, their OpenType tags, and which ones are cursive.
#pragma once

#include <unicode/uscript.h>

#include <cstdint>
#include <functional>

#include "platform/plinth/PLString.h"

// Musical symbols are scripts to OpenType and none to ICU, which leaves these two codes free.
constexpr int32_t kScriptByzantineMusicalSymbols = 209;
constexpr int32_t kScriptMusicalSymbols = 210;

// The script that a language is written in first; USCRIPT_INVALID_CODE when ICU does not know.
int32_t ScriptCodeForLanguage(const PLString* language);

uint32_t ScriptTagForScriptCode(int32_t script);  // 'DFLT' for a script without a tag, 0 for no script (-1)
int32_t ScriptCodeForScriptTag(uint32_t tag);     // -1 for 'DFLT' and for tags that no script has
// 0 for Common and Inherited characters.
int32_t ScriptCodeForLongCharacter(char32_t character);

bool IsJoiningScript(int32_t script);  // its letters join, as in Arabic

// Visits the ranges of an ICU set such as "[:script=Arab:]", each with the tag given. A set that ICU cannot
// read has none.
void EnumeratePatternScriptRanges(std::u16string_view pattern, uint32_t scriptTag,
                                  const std::function<void(uint32_t scriptTag, PLRange characters)>& visit);
