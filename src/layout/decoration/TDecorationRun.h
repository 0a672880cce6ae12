// A stretch of text with one underline or strikethrough, which is drawn as one stroke.
#pragma once

#include <functional>

#include "layout/decoration/DecorationAttributes.h"
#include "layout/decoration/TDecorator.h"

class TDecorationRun {
 public:
  using SpanVisitor = std::function<void(double start, double end)>;

  bool IsEmpty() const { return glyphRuns.empty(); }
  bool HasPictures() const;
  TInlineVector<double, 6> Dashes() const {
    return TDecorator::dashes(style.word, thickness / style.Weight());
  }

  // Visits what glyphs of the run cover of the band between two heights, each from the left.
  void CalculateGlyphIntersections(const DRAffineTransform& shape, const TRun& run, double low, double high,
                                   const SpanVisitor& visit) const;

  QLLineDecorationType type = QLLineDecorationType::Underline;
  TPLRef<const PLObject> color;
  bool isMirrored = false;  // on the other side of the baseline
  double width = 0;
  double thickness = 0;
  double doubleLineOffset = 0;
  DecorationStyle style;
  double x = 0;  // from the line's origin
  double y = 0;
  PLRange runs;                             // of the line, from the left
  TInlineVector<const TRun*, 8> glyphRuns;  // the same
};

// Where decorations are looked for, and how they are fitted to pixels.
struct DecorationSearch {
  QLLineDecorationType type;
  double scale;  // pixels a point
  double baseline;
};
// Visits the decorations of a line, from the left, without the white space at its ends.
void EnumerateDecorationRuns(const DecorationSearch& search, const TLine& line,
                             const DecorationOverrides* overrides,
                             const std::function<void(const TDecorationRun&)>& visit);
// That of some glyphs of a run; empty when they have none.
TDecorationRun GetDecorationRun(const DecorationSearch& search, const TRun& run, PLRange glyphs);

// Who is told of decorations in place of having them drawn.
class TDecoratorObserver {
 public:
  virtual void Observe(const TDecorationRun& run) const = 0;
  virtual bool WantsPieces() const { return false; }
  virtual void ObservePiece(DRPoint /*start*/, DRPoint /*end*/) const {}

 protected:
  ~TDecoratorObserver() = default;
};
