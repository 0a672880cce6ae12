// OpenType shaping: applies a font's 'GSUB' table to text of one direction, one script and compatible fonts.
//
// Features are applied in stages: first the preparatory ones ('rvrn', 'ccmp', 'locl'), then those that the
// script's engine assigns glyph by glyph, then those that the text asks for.
#pragma once

#include "core/TCharStream.h"
#include "core/locale/LanguageSystems.h"
#include "shaping/TFeatureLookups.h"
#include "shaping/TRunGlue.h"
#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"

class TOpenTypeMorph {
 public:
  // Narrows the view to those of its first runs that can be shaped together. Where the script changes within
  // a run, the line splits it. Without text, runs are taken as they are (ScriptItemization.cpp).
  TOpenTypeMorph(TRunGlue& glyphs, const TCharStream* text);
  // For a client's glyphs. Narrows the characters, and the view to them, to those before a second script.
  TOpenTypeMorph(TRunGlue& glyphs, const TCharStream* text, ScriptAndLangSys system, PLRange& characters);

  explicit operator bool() const { return fGSUB && *fGSUB; }  // whether there is a table to shape with
  // False when a substitution went on without end. What was done until then stays.
  bool ShapeGlyphs(SyncState& sync);
  void ApplyVerticalGlyphs();  // only 'vrt2' or 'vert'

  // From the text's language, or from the user's for UI fonts.
  static ScriptAndLangSys GetInitialScriptAndLangSys(const PLString* language, const TFont& font);
  // Whether neighbouring runs may be shaped together.
  static bool CompareRuns(const TRun& run, const TRun& next);

 private:
  struct Itemization;

  explicit TOpenTypeMorph(TRunGlue& glyphs, const TCharStream* text, const TFont& font);
  void SelectSystem();
  void SelectScript(int32_t script);
  bool FoundOtherScript() const;
  bool DividesByScript();
  void KeepRunsBefore(PLIndex run);
  void KeepAlikeRuns();
  void ItemizeRuns();
  bool ItemizeRun(PLIndex run, Itemization& state);
  void StartScript(PLIndex run, Itemization& state, int32_t script);
  void SplitRun(PLIndex run, PLIndex character);
  void FinishRun(PLIndex run);
  void ItemizeCharacters(PLRange& characters);

  void ApplyRequiredVariations(SyncState& sync);
  void PlanFirstFeatures(OTL::GlyphLookups& plan) const;
  bool ShapeWithoutEngine(SyncState& sync);
  void PlanFeaturesOfRuns(const EngineFeatures& features, OTL::GlyphLookups& plan) const;
  const OTL::PlannedLookups& LookupsFor(const TFont& font, const EngineFeatures& features) const;

  // --- What the script needs before the features of the text (ScriptEngines.cpp)
  bool HasShapingEngine() const;
  EngineFeatures FeaturesWithoutEngine() const;
  EngineFeatures ApplyShapingEngine(OTL::GlyphLookups& plan, SyncState& sync);
  EngineFeatures ShapeArabic(OTL::GlyphLookups& plan, SyncState& sync);
  EngineFeatures ShapeKhmer(OTL::GlyphLookups& plan, SyncState& sync);
  void ShapeIndic(OTL::GlyphLookups& plan, SyncState& sync);
  EngineFeatures ShapeMyanmar(OTL::GlyphLookups& plan, SyncState& sync);
  EngineFeatures ShapeUniversally(OTL::GlyphLookups& plan, SyncState& sync);
  void NoteStretching(bool isStretching, SyncState& sync);

  // --- Features of single glyphs, as the script's engine left them in the view's side data
  // (EngineLookups.cpp). Lists of tags end with 0.
  void SetLookups(const uint32_t* tags, OTL::GlyphLookups& plan) const;
  void SetPresentationLookups(const OTL::FeatureTags& tags,
                              OTL::GlyphLookups& plan) const;  // over whole syllables
  void SetInitLookups(OTL::GlyphLookups& plan) const;          // for matras that begin a word

  TRunGlue& fGlyphs;
  const TFont& fFont;
  const TCharStream* fText;    // may be null
  bool fHasPlainOrder = true;  // glyphs follow their characters one by one
  ScriptAndLangSys fSystem;
  const OTL::GSUB* fGSUB = nullptr;  // the font keeps it
  bool fIsStretching = false;        // 'stch' glyphs are still to be positioned
  TGlyphAuxDataList fAuxData;
};
