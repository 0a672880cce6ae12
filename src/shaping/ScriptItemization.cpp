#include "shaping/ScriptItemization.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "core/locale/Scripts.h"
#include "faces/features/QLFeatureSetting.h"
#include "faces/features/TFontFeatureSettingList.h"
#include "platform/plinth/PLLineEnds.h"
#include "shaping/ScriptCharacters.h"
#include "shaping/TLayoutTables.h"

namespace {

constexpr uint16_t kTextSpacingType = 22;

// Reads the scripts of characters one after another. 0 stands for Common and Inherited.
class ScriptReader {
 public:
  ScriptReader(const TCharStream& text, PLIndex end) : fCharacters(text), fEnd(end) {}

  struct Character {
    char32_t code;
    int32_t script;
  };
  // The character at the index, which moves on to the next one. An opening bracket or the like belongs to
  // what comes after it.
  Character Next(PLIndex& index) {
    const Character character = Read(index);
    if (character.script != USCRIPT_COMMON || !IsRightAssociative(character.code)) return character;
    return {character.code, ScriptFrom(index)};
  }

  // Whether a paragraph begins at the index that would have another script if it stood alone. An empty one
  // goes with any text.
  bool BeginsOtherParagraph(PLIndex index, int32_t script) {
    if (!PLEndsLine(fCharacters.GetChar(index - 1)) || PLEndsLine(fCharacters.GetChar(index))) return false;
    return ScriptFrom(index) != std::max<int32_t>(script, USCRIPT_COMMON);
  }

  // Of the text that is before a stretch without letters in its paragraph, or else behind it; 0 for none.
  int32_t ScriptAround(PLRange stretch) {
    const int32_t before = ScriptNear(stretch.location, -1);
    return before != USCRIPT_COMMON ? before : ScriptNear(stretch.end() - 1, 1);
  }

  // Letters, or other characters of a script, up to the end of the paragraph.
  bool HasLettersFrom(PLIndex index) { return ScriptFrom(index) != USCRIPT_COMMON; }

  // Where Latin text has the first character at which it may end: most has none.
  PLIndex SkipPlainLatin(PLIndex index, PLIndex end) {
    const std::u16string_view text = fCharacters.GetPiece(index).substr(0, size_t(end - index));
    return index + (std::ranges::find_if_not(text, IsPlainLatin) - text.begin());
  }

 private:
  static bool IsPlainLatin(char16_t unit) {
    return unit < 0x80 && unit != '(' && unit != '[' && unit != '{' && !PLEndsLine(unit);
  }

  int32_t ScriptNear(PLIndex index, int direction) {
    constexpr int kReach = 64;
    for (int passed = 0; passed < kReach && index >= 0 && index < fEnd; ++passed, index += direction) {
      PLIndex next = index;
      const Character character = Read(next);
      if (PLEndsLine(character.code)) break;
      if (character.script != USCRIPT_COMMON) return character.script;
    }
    return USCRIPT_COMMON;
  }
  Character Read(PLIndex& index) {
    const char16_t unit = fCharacters.GetChar(index);
    if (unit < 0x80) {
      ++index;
      const bool isLetter = (unit | 0x20) >= 'a' && (unit | 0x20) <= 'z';
      return {unit, isLetter ? USCRIPT_LATIN : USCRIPT_COMMON};
    }
    const char32_t code = fCharacters.GetFullChar(index);
    ++index;
    return {code, ScriptCodeForLongCharacter(code)};
  }

  // What was found last serves all characters before it, or many brackets in a row would take long.
  int32_t ScriptFrom(PLIndex index) {
    if (index >= fFollowing.from && index < fFollowing.next) return fFollowing.script;
    fFollowing = {index, index, USCRIPT_COMMON};
    while (fFollowing.next < fEnd && fFollowing.script == USCRIPT_COMMON) {
      const Character character = Read(fFollowing.next);
      if (PLEndsLine(character.code)) break;
      fFollowing.script = character.script;
    }
    return fFollowing.script;
  }

  TCharStreamIterator fCharacters;
  PLIndex fEnd;
  struct {
    PLIndex from = 0, next = 0;  // the script is that of the last character in between
    int32_t script = USCRIPT_COMMON;
  } fFollowing;
};

// The script of a character that does not go with the current one; else that of the current one. Enclosing
// marks of Cyrillic stand around letters of any script.
int32_t ScriptAfter(int32_t current, ScriptReader::Character character) {
  const auto [code, script] = character;
  if (script == USCRIPT_COMMON || script == current || u_charType(UChar32(code)) == U_ENCLOSING_MARK)
    return current;
  const bool isShared =
      current != USCRIPT_INVALID_CODE && uscript_hasScript(UChar32(code), UScriptCode(current));
  return isShared ? current : script;
}

// UI text is in the user's languages, whatever the text around a word is.
uint32_t LangSysInInterface(const TFont& font, int32_t script) {
  bool isForShaping = false;
  return font.IsSystemUIFontAndForShaping(&isForShaping) && isForShaping
             ? LangSysTagForScriptFromPreferredLanguages(script)
             : 0;
}

const PLDictionary* TextSpacingOf(const TRun& run) {
  return run.Font().GetFeatureSettings().GetVXTSettingOfType(kTextSpacingType);
}

bool HasLetters(const TCharStream& text, PLRange characters) {
  return ScriptReader(text, characters.end()).HasLettersFrom(characters.location);
}

// By their script extensions (UAX #24). The script of the tatweel and of most vowels is Common or Inherited.
// Punctuation serves other scripts as well.
bool HasArabicSigns(const TCharStream& stream, PLRange characters) {
  TCharStreamIterator text(stream);
  for (PLIndex i = characters.location; i < characters.end(); ++i)
    if (!u_ispunct(text.GetChar(i)) && uscript_hasScript(text.GetChar(i), USCRIPT_ARABIC)) return true;
  return false;
}

// Whether neighbouring runs may be shaped together.
bool CompareRuns(const TRun& run, const TRun& next) {
  if (run.storageRange.Level() != next.storageRange.Level()) return false;
  if (next.attributes.Has(TAttributes::kHasImposedGlyph)) return false;
  switch (run.Font().Compare(next.Font(), true)) {
    case TFont::kDifferent:
      return false;
    case TFont::kSameButForFeatures:
      return PLEqual(TextSpacingOf(run), TextSpacingOf(next));
    case TFont::kSame:
      break;
  }
  return PLEqual(run.attributes.language.get(), next.attributes.language.get());
}

// Fonts that treat their scripts alike need no itemization, unless they have a language system for the text.
// A language may be written in another script than usual: Kazakh and Tatar in Latin or Cyrillic.
bool DividesByScript(const TFont& font, ScriptAndLangSys system) {
  if (system.script == USCRIPT_MATHEMATICAL_NOTATION) return false;
  if (!font.GetBaseFont()->IgnoresScriptAnalysis()) return true;
  const auto hasRulesIn = [&](uint32_t script) {
    return TLayoutTables::Of(font).GSUBFor(script, system.langSys).FoundLanguage();
  };
  return system.script != USCRIPT_INVALID_CODE &&
         (hasRulesIn(ScriptTagForScriptCode(system.script)) ||
          (system.langSys && (hasRulesIn(Tag("latn")) || hasRulesIn(Tag("cyrl")))));
}

class Itemizer {
 public:
  Itemizer(TRunGlue& glyphs, const TCharStream* text, const TFont& font)
      : fGlyphs(glyphs), fText(text), fItem{font} {}

  std::optional<ScriptItem> ItemizeFirstRuns();
  std::optional<ScriptItem> ItemizeFirstCharacters(ScriptAndLangSys system, PLRange& characters);

 private:
  struct State {
    ScriptReader characters;
    PLIndex firstRun;
    int32_t script = USCRIPT_INVALID_CODE;  // of the characters so far
    bool isRunFixed = false;                // whether the current run has characters of the script
  };
  // Of a run: whether the next one may go on with its script, and whether memory sufficed to split it.
  enum class End : uint8_t { Open, OtherScript, Failed };

  std::optional<ScriptItem> Item() const { return *fItem.gsub ? std::optional(fItem) : std::nullopt; }
  void SelectSystem();
  void SelectScript(int32_t script);
  bool FoundOtherScript() const;
  void KeepRunsBefore(PLIndex run);
  void KeepAlikeRuns();
  bool ItemizeRuns();
  End ItemizeRun(PLIndex run, State& state);
  void SetScript(int32_t script, PLRange runs);
  bool SplitRun(PLIndex run, PLIndex character);
  void FinishRun(PLIndex run);

  TRunGlue& fGlyphs;
  const TCharStream* const fText;  // null for the glyphs of a client
  ScriptItem fItem;
};

// --- Selecting the script and language system

void Itemizer::SelectSystem() {
  fItem.gsub = &TLayoutTables::Of(fItem.font)
                    .GSUBFor(ScriptTagForScriptCode(fItem.system.script), fItem.system.langSys);
}

void Itemizer::SelectScript(int32_t script) {
  if (script != fItem.system.script) {
    if (const uint32_t langSys = LangSysInInterface(fItem.font, script)) fItem.system.langSys = langSys;
  }
  fItem.system.script = script;
}

bool Itemizer::FoundOtherScript() const {
  return !fItem.gsub->FoundLanguage() &&
         fItem.gsub->ScriptTag() != ScriptTagForScriptCode(fItem.system.script);
}

// --- The runs of a line

std::optional<ScriptItem> Itemizer::ItemizeFirstRuns() {
  const TBaseFont& face = *fItem.font.GetBaseFont();
  if (!face.GetCommonTable(Tag("GSUB"))) return std::nullopt;
  const TRun& first = fGlyphs.Line().RunAt(fGlyphs.FirstRun());
  fItem.hasPlainOrder = first.glyphOrder == TRun::GlyphOrder::Plain;
  fItem.system = first.attributes.GetScriptAndLangSys();
  if (fItem.system.script == USCRIPT_INVALID_CODE) fItem.system.script = first.scriptCode;
  SelectSystem();
  if (DividesByScript(fItem.font, fItem.system)) {
    if (!ItemizeRuns()) return std::nullopt;
  } else {
    if (face.IgnoresScriptAnalysis() && FoundOtherScript()) fItem.system.script = USCRIPT_INVALID_CODE;
    KeepAlikeRuns();
  }
  if (fGlyphs.Direction() < 0 && fText && !HasLetters(*fText, fGlyphs.CharRange())) {
    if (HasArabicSigns(*fText, fGlyphs.CharRange())) {
      SetScript(USCRIPT_ARABIC, {fGlyphs.FirstRun(), fGlyphs.RunCount()});
    } else {
      // Signs between words in another font: neither engine nor features for the script of those suit them.
      fItem.system.script = USCRIPT_COMMON;
    }
  }
  return Item();
}

void Itemizer::KeepRunsBefore(PLIndex run) {
  fGlyphs.SetRunRange({fGlyphs.FirstRun(), run - fGlyphs.FirstRun()});
}

void Itemizer::KeepAlikeRuns() {
  const TLine& line = fGlyphs.Line();
  const PLIndex first = fGlyphs.FirstRun(), end = first + fGlyphs.RunCount();
  PLIndex run = first + 1;
  while (run < end && CompareRuns(line.RunAt(first), line.RunAt(run))) {
    if (line.RunAt(run++).glyphOrder != TRun::GlyphOrder::Plain) fItem.hasPlainOrder = false;
  }
  if (run < end) KeepRunsBefore(run);
}

// False when memory was short.
bool Itemizer::ItemizeRuns() {
  const TLine& line = fGlyphs.Line();
  State state{{*fText, line.StringRange().end()}, fGlyphs.FirstRun()};
  const PLIndex end = fGlyphs.FirstRun() + fGlyphs.RunCount();
  for (PLIndex run = fGlyphs.FirstRun(); run < end; ++run) {
    const End found = ItemizeRun(run, state);
    if (found != End::Open || run + 1 == end) return found != End::Failed;
    const TRun& next = line.RunAt(run + 1);
    if (!CompareRuns(line.RunAt(run), next) ||
        state.characters.BeginsOtherParagraph(next.stringRange.location, state.script)) {
      KeepRunsBefore(run + 1);
      break;
    }
  }
  return true;
}

// The view ends where another script was found.
Itemizer::End Itemizer::ItemizeRun(PLIndex run, State& state) {
  const PLRange characters = fGlyphs.Line().RunAt(run).stringRange;
  state.isRunFixed = false;
  for (PLIndex index = characters.location; index < characters.end();) {
    if (state.isRunFixed && state.script == USCRIPT_LATIN) {
      index = state.characters.SkipPlainLatin(index, characters.end());
      if (index == characters.end()) break;
    }
    const PLIndex start = index;
    const ScriptReader::Character character = state.characters.Next(index);
    if (index < characters.end() && PLEndsLine(character.code) &&
        state.characters.BeginsOtherParagraph(index, state.script)) {
      if (!SplitRun(run, index)) return End::Failed;
      if (!state.isRunFixed) FinishRun(run);
      return End::OtherScript;
    }
    const int32_t script = ScriptAfter(state.script, character);
    if (script == state.script) {
      if (character.script != script || state.isRunFixed) continue;
      fGlyphs.Line().RunAt(run).scriptCode = script;
      state.isRunFixed = true;
    } else if (state.script == USCRIPT_INVALID_CODE) {
      SetScript(script, {state.firstRun, run + 1 - state.firstRun});
      state.script = script;
      state.isRunFixed = true;
    } else if (start == characters.location) {
      KeepRunsBefore(run);
      return End::OtherScript;
    } else {
      // Signs at the start of the run go with the text before them.
      fGlyphs.Line().RunAt(run).scriptCode = state.script;
      return SplitRun(run, start) ? End::OtherScript : End::Failed;
    }
  }
  if (!state.isRunFixed) FinishRun(run);
  return End::Open;
}

void Itemizer::SetScript(int32_t script, PLRange runs) {
  SelectScript(script);
  SelectSystem();
  for (PLIndex i = runs.location; i < runs.end(); ++i) fGlyphs.Line().RunAt(i).scriptCode = script;
}

// A run without characters of any script goes with the text around it.
void Itemizer::FinishRun(PLIndex run) {
  if (fItem.system.script <= USCRIPT_COMMON) {
    const int32_t around =
        ScriptReader(*fText, fText->length()).ScriptAround(fGlyphs.Line().RunAt(run).stringRange);
    if (around != USCRIPT_COMMON) {
      fItem.system.script = around;
    } else if (fItem.system.script == USCRIPT_COMMON) {
      fItem.system.script = USCRIPT_LATIN;
    }
    SelectSystem();
  }
  fGlyphs.Line().RunAt(run).scriptCode = fItem.system.script;
}

bool Itemizer::SplitRun(PLIndex run, PLIndex character) {
  TLine& line = fGlyphs.Line();
  const PLIndex length = character - line.RunAt(run).stringRange.location;
  if (!line.SplitRun(run, length, TRun::SubrangingStyle::BetweenClusters)) return false;
  line.RunAt(run + 1).scriptCode = USCRIPT_INVALID_CODE;
  fGlyphs.UpdateForSplitRun(1);
  KeepRunsBefore(run + 1);
  return true;
}

// --- The characters of a client's glyphs

std::optional<ScriptItem> Itemizer::ItemizeFirstCharacters(ScriptAndLangSys system, PLRange& characters) {
  fItem.system = system;
  if (!fItem.font.GetBaseFont()->GetCommonTable(Tag("GSUB"))) return std::nullopt;
  const int32_t script = fGlyphs.NarrowToScript(characters);
  if (script != USCRIPT_INVALID_CODE) SelectScript(script);
  SelectSystem();
  if (FoundOtherScript()) fItem.system.script = USCRIPT_INVALID_CODE;
  fGlyphs.SetCharRange(characters);
  return Item();
}

}  // namespace

std::optional<ScriptItem> ItemizeRuns(TRunGlue& glyphs, const TCharStream& text) {
  return Itemizer(glyphs, &text, glyphs.Line().RunAt(glyphs.FirstRun()).Font()).ItemizeFirstRuns();
}

std::optional<ScriptItem> ItemizeCharacters(TRunGlue& glyphs, ScriptAndLangSys system, PLRange& characters) {
  return Itemizer(glyphs, nullptr, glyphs.Font()).ItemizeFirstCharacters(system, characters);
}

void NoteScriptRanges(TRunGlue& glyphs, const TCharStream* text, ScriptAndLangSys system) {
  auto& scripts = glyphs.scriptRanges;
  if (!text || !scripts.empty() || !DividesByScript(glyphs.Font(), system)) return;
  const PLRange characters = glyphs.CharRange();
  ScriptReader reader(*text, characters.end());
  scripts.push_back({USCRIPT_INVALID_CODE, characters.location});
  for (PLIndex index = characters.location; index < characters.end();) {
    const int32_t current = scripts.back().script;
    if (current == USCRIPT_LATIN) index = reader.SkipPlainLatin(index, characters.end());
    if (index == characters.end()) break;
    const PLIndex start = index;
    const int32_t script = ScriptAfter(current, reader.Next(index));
    if (current == USCRIPT_INVALID_CODE) {
      scripts.back().script = script;
    } else if (script != current) {
      scripts.push_back({script, start});
    }
  }
}

ScriptAndLangSys GetInitialScriptAndLangSys(const PLString* language, const TFont& font) {
  if (language) return ScriptAndLangSysFromCanonicalLanguage(language);
  bool isForShaping = false;
  return font.IsSystemUIFontAndForShaping(&isForShaping) && isForShaping
             ? ScriptAndLangSysForPreferredLanguage()
             : ScriptAndLangSys();
}
