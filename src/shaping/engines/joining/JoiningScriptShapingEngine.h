// Cursive joining for Arabic, Syriac and other joining scripts: assigns 'isol', 'init', 'medi' and 'fina' by
// the joining types of a letter and its neighbours.
// https://learn.microsoft.com/typography/script-development/arabic
#pragma once

#include "core/TCharStream.h"
#include "shaping/otl/GSUB.h"
#include "shaping/otl/GlyphLookups.h"
#include "text/glue/TRunGlue.h"

// Made for one pass over a view, in either direction.
class JoiningScriptShapingEngine {
 public:
  // Marks that the font lacks are dropped, unless they are to be kept.
  JoiningScriptShapingEngine(const TCharStream& text, TRunGlue& glyphs, bool keepsUnmappedMarks)
      : fGlyphs(glyphs), fText(text), fKeepsUnmappedMarks(keepsUnmappedMarks) {}
  virtual ~JoiningScriptShapingEngine() = default;

  // Plans the lookups of the positional forms. True when 'stch' made glyphs that stretch: FinishStretching
  // must follow when all substitutions are done.
  bool ApplyScriptShaping(const OTL::GSUB& gsub, OTL::GlyphLookups& plan);
  void SetFeatures(const OTL::GSUB& gsub, OTL::GlyphLookups& plan);  // without stretching

  // Positions 'stch' glyphs, such as the Syriac abbreviation mark, over the letters after them
  // (Stretching.cpp).
  static void FinishStretching(const TCharStream& text, TRunGlue& glyphs);

  // For fonts that don't position marks: zeroes their advances. True when a glyph changed.
  static bool MakePositioningAdjustments(const TCharStream& text, TRunGlue& glyphs);

 protected:
  enum Form : uint8_t { kIsolated, kFinal, kInitial, kMedial, kMedial2, kFinal2, kFinal3, kFormCount };
  enum Joins : uint8_t { kJoinsRight = 1, kJoinsLeft = 2, kIsTransparent = 4, kIsNonJoining = 8 };
  struct Letter {
    PLRange glyphs;  // with its variation selectors; none for a letter outside the view
    char32_t character;
    uint8_t joins;
    Form form = kIsolated;
    bool hasMarks = false;
  };
  using Letters = TInlineVector<Letter, 64>;

  // For letters that have more forms. They are in the order of the text.
  virtual void ChooseFurtherForms(Letters&) const {}

 private:
  bool ApplyStretching(const OTL::GSUB& gsub);
  static uint8_t JoinsOf(char32_t character);
  void AddContextLetter(PLIndex from, int step, Letters& letters) const;
  Letters FindLetters();
  void JoinLetters(Letters& letters, uint32_t scriptTag) const;

  TRunGlue& fGlyphs;
  const TCharStream& fText;
  bool fKeepsUnmappedMarks;
};

class ArabicShapingEngine final : public JoiningScriptShapingEngine {
 public:
  ArabicShapingEngine(const TCharStream& text, TRunGlue& glyphs)
      : JoiningScriptShapingEngine(text, glyphs, false) {}

  // Also plans the required ligatures ('rlig'). They are applied in the order of the plan. The features, up
  // to a 0, are for the pass after that.
  bool ApplyScriptShaping(const OTL::GSUB& gsub, OTL::GlyphLookups& plan, const uint32_t*& features);
};

class SyriacShapingEngine final : public JoiningScriptShapingEngine {
 public:
  SyriacShapingEngine(const TCharStream& text, TRunGlue& glyphs)
      : JoiningScriptShapingEngine(text, glyphs, false) {}

 protected:
  void ChooseFurtherForms(Letters& letters) const override;
};
