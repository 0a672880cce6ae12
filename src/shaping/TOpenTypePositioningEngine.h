// OpenType positioning: applies a font's 'GPOS' table to text of one direction, one script and compatible
// fonts.
#pragma once

#include "core/TCharStream.h"
#include "core/locale/LanguageSystems.h"
#include "faces/features/RequestedOTFeatures.h"
#include "shaping/otl/GPOS.h"
#include "text/glue/TRunGlue.h"

class TOpenTypePositioningEngine {
 public:
  // The text may be null: then the script is what the runs know, or what the client says.
  TOpenTypePositioningEngine(TRunGlue& glyphs, const TCharStream* text);
  // For a client's glyphs. Narrows the characters, and the view to them, to those before a second script.
  TOpenTypePositioningEngine(TRunGlue& glyphs, const TCharStream* text, ScriptAndLangSys system,
                             PLRange& characters);

  // False when glyphs have no place of their own that could be changed. Kerning that is done or that nothing
  // else should do is marked as such.
  bool PositionRuns(SyncState& sync, KerningStatus& kerning);

 private:
  // When the advances of marks are zeroed: before the lookups, after them or never.
  enum class MarkWidths { Keep, ZeroBefore, ZeroAfter };
  struct ScriptRules {
    MarkWidths marks;
    bool hasMarkFeatures;  // for marks above and below, which most scripts have on
  };
  ScriptRules RulesOfScript() const;

  void SetScript(int32_t script);
  void SetScriptFromText(PLRange characters);
  bool HasFeatures() const { return !fGPOS->LangSys().FeatureIndices().empty(); }
  bool ApplyLookups(const ScriptRules& rules, SyncState& sync, KerningStatus& kerning);
  DRRect InkOf(PLIndex index) const;
  void PileUpMarks(std::span<const PLIndex> attachments);
  void PartVowels(std::span<const PLIndex> attachments);
  void PositionWithoutFeatures(const ScriptRules& rules, SyncState& sync, KerningStatus& kerning);
  void MoveMarksOverLetters();

  TRunGlue& fGlyphs;
  const TFont& fFont;
  const TCharStream* fText;
  int32_t fScript = USCRIPT_INVALID_CODE;
  uint32_t fLangSys = 0;
  const OTL::GPOS* fGPOS = nullptr;  // null when the font has no table; the font keeps it
};
