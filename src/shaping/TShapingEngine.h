// The entry to shaping: dispatches each group of runs to OpenType ('GSUB') or to its font's morph table.
#pragma once

#include "core/TCharStream.h"
#include "core/locale/LanguageSystems.h"
#include "faces/FontTypes.h"
#include "text/glue/SyncState.h"
#include "text/glue/TRunGlue.h"

constexpr size_t kStackOfShaping = 32'768;  // bytes that a pass needs free on the stack

struct TShapingEngine {
  // Whether anything changed. Each run learns by which kind of tables it was shaped.
  static bool ShapeGlyphs(TRunGlue& glyphs, const TCharStream& text);
  // For text that needs no shaping: positioning asks for the tables too.
  static void NoteShapingTypes(TLine& line);

  // For the glyphs of a client, by the type of their font. The language and the text may be null. False when
  // a pass had to be given up; what it changed until then stays.
  static bool ShapeGlyphs(TRunGlue& glyphs, ShapingType type, const PLString* language,
                          ScriptAndLangSys* system, const TCharStream* text);
  // The vertical forms of characters. False when a character has none.
  static bool ApplyVerticalForms(const QLFont* font, const char16_t* characters, uint16_t* glyphs,
                                 PLIndex count);
};

// Whether what was asked of the font's features can only be had from its OpenType tables.
bool FontRequiresOpenTypeShaping(const TFont& font);
