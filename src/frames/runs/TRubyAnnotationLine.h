// One text of a ruby annotation, laid out as a line of its own.
#pragma once

#include "frames/LineHeights.h"
#include "frames/runs/TRubyAnnotation.h"
#include "text/TLine.h"

// Copies of a ruby run share the lines, so these never change: where they stand is kept beside them.
struct TRubyAnnotationLine {
  // What the text takes from its base.
  struct Style {
    TPLRef<PLDictionary> attributes;
    double maximumWidth;  // for annotations that scale to fit
    bool isVertical;
  };
  static Style StyleFor(const TRubyAnnotation& annotation, const TRun& base, PLIndex baseLength,
                        bool isVertical);

  void InitWithAnnotation(const TRubyAnnotation& annotation, QLRubyPosition position, const Style& style);
  // Aligns it within the room, which begins at the start.
  void UpdateWidth(QLRubyAlignment alignment, double start, double room);
  double Height() const { return ascent + descent; }

  TPLRef<const QLLine> line;      // null without text
  TPLRef<const QLLine> toneLine;  // the tone mark of Bopomofo, which stands beside the syllable
  double ascent = 0;
  double descent = 0;
  double leading = 0;
  double width = 0;
  double offset = 0;  // along the line, from the origin of the run
  double toneOffset = 0;
  bool isVertical = false;
  bool hasWords = false;
};

// In an East Asian font the em box: ruby and base touch, though their lines have much air around them.
LetterHeights HeightsOfLetters(const TRun& run);
// Ideographs from a fallback font are as high as the text's own font, whose digits and words stand beside
// them: all ruby of a line is on one level.
LetterHeights HeightsOfBase(const TRun& run);
// Whether the text has letters that stand together in words, as ideographs and kana don't.
bool HasWords(std::u16string_view text);
// Whether the alignment puts space between the characters. Words stay whole unless it asks for just that.
bool IsDistributed(QLRubyAlignment alignment, bool hasWords);
// How much of the difference in width between ruby and base lies at their start, from 0 to 1.
double PartAtStart(QLRubyAlignment alignment);
// Whether the glyph is neither deleted nor a combining mark, and how many of those the run has.
bool BeginsGrapheme(const TRun& run, PLIndex glyph);
PLIndex CountGraphemes(const TRun& run);
