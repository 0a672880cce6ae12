#include "shaping/ScriptCharacters.h"

#include <quillet/QLFontShaping.h>
#include <unicode/uchar.h>

#include "core/locale/Scripts.h"
#include "shaping/engines/CharacterGlyph.h"
#include "shaping/engines/indic/IndicClassTable.h"
#include "shaping/engines/khmer/KhmerClassTable.h"
#include "shaping/engines/myanmar/MyanmarClasses.h"
#include "shaping/engines/thai/ThaiClassTable.h"
#include "shaping/engines/universal/UniversalClassTable.h"

bool IsRightAssociative(char32_t character) {
  if (character < 0x80) return character == '(' || character == '[' || character == '{';
  // Ideographic description characters: their operands follow them.
  constexpr char32_t kFirstUnaryOperator = 0x2FFE, kLastUnaryOperator = 0x2FFF;
  const auto code = UChar32(character);
  return character == kDottedCircle ||
         (character >= kFirstUnaryOperator && character <= kLastUnaryOperator) ||
         u_getIntPropertyValue(code, UCHAR_BIDI_PAIRED_BRACKET_TYPE) == U_BPT_OPEN ||
         u_hasBinaryProperty(code, UCHAR_IDS_BINARY_OPERATOR) ||
         u_hasBinaryProperty(code, UCHAR_IDS_TRINARY_OPERATOR);
}

uint32_t GetCharacterClass(char32_t character) {
  const int32_t script = ScriptCodeForLongCharacter(character);
  if (const IndicClassTable* const indic = GetStaticIndicClassTable(script))
    return indic->getCharClass(character);
  switch (script) {
    case USCRIPT_ARABIC:
    case USCRIPT_SYRIAC:
      return uint32_t(u_getIntPropertyValue(UChar32(character), UCHAR_JOINING_TYPE));
    case USCRIPT_HANGUL: {
      const bool isToneMark = character == 0x302E || character == 0x302F;
      return isToneMark ? ~uint32_t(0)
                        : uint32_t(u_getIntPropertyValue(UChar32(character), UCHAR_HANGUL_SYLLABLE_TYPE));
    }
    case USCRIPT_KHMER:
      return GetKhmerClassTable().ClassOf(character);
    case USCRIPT_LAO:
      return GetLaoClassTable().ClassOf(character);
    case USCRIPT_THAI:
      return GetThaiClassTable().ClassOf(character);
    case USCRIPT_MYANMAR:
      return GetMyanmarCharClass(char16_t(character));
    default:
      const auto table = UniversalClassTable::ClassTableForScript(ScriptTagForScriptCode(script));
      return table ? table->getCharClass(character) : 0;
  }
}

void EnumerateScriptRanges(const std::function<void(uint32_t scriptTag, PLRange characters)>& visit) {
  const auto visitBlock = [&](uint32_t tag, const OpenTypeClassTable& table) {
    visit(tag, {table.First(), table.Last() - table.First() + 1});
  };
  EnumeratePatternScriptRanges(u"[:script=Arab:]", Tag("arab"), visit);
  EnumeratePatternScriptRanges(u"[:block=Syriac:]", Tag("syrc"), visit);
  visitBlock(Tag("thai"), GetThaiClassTable());
  visitBlock(Tag("lao "), GetLaoClassTable());
  visitBlock(Tag("khmr"), GetKhmerClassTable());
  EnumeratePatternScriptRanges(u"[:script=Hang:]", Tag("hang"), visit);
  EnumeratePatternScriptRanges(u"[:script=Mymr:]", Tag("mymr"), visit);
  UniversalClassTable::EnumerateScriptRanges([&](uint32_t tag, PLRange characters) {
    const bool isIndic = GetStaticIndicClassTable(ScriptCodeForScriptTag(tag));
    if (!isIndic) visit(tag, characters);
  });
}

void _QLEnumerateScriptRanges(const std::function<void(uint32_t scriptTag, PLRange characters)>& visit) {
  if (visit) EnumerateScriptRanges(visit);
}

uint32_t _QLGetCharacterClass(char32_t character) { return GetCharacterClass(character); }
