// OpenType shaping: applies a font's 'GSUB' table to text of one direction, one script and compatible fonts.
//
// Features are applied in stages: first the preparatory ones ('rvrn', 'ccmp', 'locl'), then those that the
// script's engine assigns glyph by glyph, then those that the text asks for.
#pragma once

#include "shaping/ScriptItemization.h"
#include "shaping/TFeatureLookups.h"
#include "shaping/otl/GlyphLookups.h"

class TOpenTypeMorph {
 public:
  TOpenTypeMorph(TRunGlue& glyphs, const TCharStream* text, const ScriptItem& item)
      : fGlyphs(glyphs),
        fFont(item.font),
        fText(text),
        fHasPlainOrder(item.hasPlainOrder),
        fSystem(item.system),
        fGSUB(*item.gsub) {}

  // False when a substitution went on without end. What was done until then stays.
  bool ShapeGlyphs(SyncState& sync);
  void ApplyVerticalGlyphs();  // only 'vert' and 'vrt2'

 private:
  void ApplyRequiredVariations(SyncState& sync);
  void PlanFirstFeatures(OTL::GlyphLookups& plan) const;
  bool HasOneFont() const;
  const TFeatureLookups::Plan& PlanWithoutEngine() const;
  OTL::PlannedLookups OptionalLigatures() const;
  void PlanFeaturesOfRuns(const EngineFeatures& features, OTL::GlyphLookups& plan) const;
  const OTL::PlannedLookups& LookupsFor(const TFont& font, const EngineFeatures& features) const;

  // --- What the script needs before the features of the text (ScriptEngines.cpp)
  void ReorderMarks(SyncState& sync);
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
  const TCharStream* fText;  // may be null
  const bool fHasPlainOrder;
  const ScriptAndLangSys fSystem;
  const OTL::GSUB& fGSUB;
  bool fIsStretching = false;  // 'stch' glyphs are still to be positioned
  TGlyphAuxDataList fAuxData;
};
