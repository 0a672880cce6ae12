// Script itemization: which text is shaped in one pass.
//
// Each script has its own Script table in 'GSUB', so text is split where the script changes. Common and
// Inherited characters (UAX #24) take the script of the text around them in their paragraph.
#pragma once

#include <optional>

#include "core/TCharStream.h"
#include "core/locale/LanguageSystems.h"
#include "shaping/otl/GSUB.h"
#include "text/glue/TRunGlue.h"

// Text of one direction, one script and compatible fonts.
struct ScriptItem {
  const TFont& font;  // of the first run
  ScriptAndLangSys system{};
  const OTL::GSUB* gsub = nullptr;  // the font keeps it
  bool hasPlainOrder = true;        // glyphs follow their characters one by one
};

// Narrows the view to those of its first runs that can be shaped together. Where the script changes within a
// run, the line splits it. None when there is no table to shape with.
std::optional<ScriptItem> ItemizeRuns(TRunGlue& glyphs, const TCharStream& text);
// For a client's glyphs. Narrows the characters, and the view to them, to those before a second script.
std::optional<ScriptItem> ItemizeCharacters(TRunGlue& glyphs, ScriptAndLangSys system, PLRange& characters);
// Notes where scripts begin in a client's text, for that and for positioning. The text may be null.
void NoteScriptRanges(TRunGlue& glyphs, const TCharStream* text, ScriptAndLangSys system);

// From the text's language, or from the user's for UI fonts.
ScriptAndLangSys GetInitialScriptAndLangSys(const PLString* language, const TFont& font);
