// The base of the script engines that reorder: before 'GSUB' lookups are applied, they bring each syllable
// into the order that fonts expect and assign features to its glyphs.
#pragma once

#include "core/TCharStream.h"
#include "shaping/engines/OpenTypeReorderingOutput.h"
#include "text/glue/TRunGlue.h"

// Made for one pass over a view in which each glyph stands for one character, in the order of the text.
class OpenTypeShapingEngine {
 public:
  virtual ~OpenTypeShapingEngine() = default;

  // The features among which the engine chooses, in the order in which they are applied, up to a 0.
  virtual const uint32_t* Features() const = 0;

  // Reorders the glyphs and leaves the features of each with the view's side data. False when no glyph moved
  // and none came in. Text that runs from right to left stays as it is.
  bool ApplyScriptShaping();
  // Ties the glyphs of each syllable, and from now on those that a rule of the font sees together.
  void TieSyllables();

 protected:
  OpenTypeShapingEngine(const TCharStream& text, TRunGlue& glyphs) : fGlyphs(glyphs), fText(text) {}

  // Writes all characters in their new order. The side data is as long as the view by then.
  virtual void SetFeatures(OpenTypeReorderingOutput& output) = 0;

  // For a mark without a base, whose index is given. Text that has a dotted circle already gets no second
  // one.
  void InsertDottedCircle(PLIndex source, OpenTypeReorderingOutput& output, const uint32_t* features,
                          uint32_t charClass) const;
  void SetSafeToBreakAfterEachSyllable();

  TRunGlue& fGlyphs;
  TInlineVector<char32_t, 30> fCharacters;  // one for each glyph
  // False when the view could not grow. Glyphs then have other indices than in the output.
  bool fInsertedAll = true;

 private:
  void ReadCharacters();
  bool ApplyOrder(OpenTypeReorderingOutput& output);
  bool Insert(const OpenTypeReorderingOutput::Character& character, PLIndex at, PLIndex source);

  const TCharStream& fText;
};
