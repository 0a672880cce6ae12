// The matras and other marks of an Indic syllable: collected from its end, put back into logical order and
// written where the font expects each kind.
#pragma once

#include "shaping/engines/OpenTypeReorderingOutput.h"
#include "shaping/engines/indic/IndicClassTable.h"
#include "shaping/engines/indic/PostGSUBFixups.h"

class IndicReorderingOutput {
 public:
  IndicReorderingOutput(const IndicClassTable& script, OpenTypeReorderingOutput& output,
                        PostGSUBFixups& fixups)
      : fScript(script), fOutput(output), fFixups(fixups) {}
  void reset() { fMarks.clear(); }  // at the start of a syllable

  // --- From the last mark of the syllable to its first
  void noteSyllableModifier(char32_t character, PLIndex source, uint32_t charClass);
  void noteVowelModifier(char32_t character, PLIndex source, uint32_t charClass);
  // False for what belongs to a consonant. Split matras are decomposed into their parts.
  bool noteMatra(char32_t character, PLIndex source, uint32_t charClass);

  void assignReorderClasses();  // for fonts of version 2
  // When all are noted. A mark that can't follow those before it begins a new syllable: answers where this
  // one ends. A first mark always stays.
  PLIndex finishMatras(PLIndex end, bool checksMatras);

  // --- Matras
  bool writeMpre() { return Write(Kind::MatraBefore); }
  void writeMabove() { Write(Kind::MatraAbove); }
  void writeMbelow() { Write(Kind::MatraBelow); }
  void writeMpost();
  void Write(IndicClass::ReorderClass reorderClass);

  // --- Other marks
  void writeVMabove() { Write(Kind::AccentAbove); }
  void writeVMbelow() { Write(Kind::AccentBelow); }
  void writeVMpost();

  // The base comes next. Pre-base matras may have to move up to it in the final reordering.
  void noteBaseConsonant();

 private:
  enum class Kind : uint8_t {
    Other,
    SignInPlace,
    AccentAbove,
    AccentBelow,
    AccentAfter,
    // In the order in which a syllable may have them:
    MatraBefore,
    MatraAbove,
    MatraBelow,
    MatraAfter,
    ModifierAbove,
    Nukta,
  };
  struct MarkInfo {
    Kind kind;
    IndicClass::ReorderClass reorderClass;
    char32_t character;
    PLIndex source;
    uint32_t charClass;
    OpenTypeReorderingOutput::Kind glyph = OpenTypeReorderingOutput::Kind::Own;
    PLIndex written = -1;  // where in the output
  };
  using Marks = TInlineVector<MarkInfo, 8>;

  static bool IsMatra(Kind kind) { return kind >= Kind::MatraBefore && kind <= Kind::MatraAfter; }
  void saveMatra(char32_t character, PLIndex source, OpenTypeReorderingOutput::Kind glyph);
  size_t FindMisplacedMark(bool checksMatras) const;
  size_t FindMisplacedMark(size_t first, bool checksMatras) const;
  PLIndex CutAt(size_t mark);
  bool Write(Kind kind);
  void Write(MarkInfo& mark);

  const IndicClassTable& fScript;
  OpenTypeReorderingOutput& fOutput;
  PostGSUBFixups& fFixups;
  Marks fMarks;
};
