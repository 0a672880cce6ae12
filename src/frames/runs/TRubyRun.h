// Base text with its ruby. Ascent and descent include the ruby from the start. The width does so after
// UpdateWidth, which needs a line when the ruby is wider than the base: it may overhang the neighbours.
//
// Adjacent runs with the same annotation are one base. All of them hold its ruby, and the rightmost shows it.
#pragma once

#include <optional>
#include <span>

#include "frames/runs/TRubyAnnotationLine.h"
#include "frames/runs/TSpecialWidthRun.h"

class TRubyRun final : public TSpecialWidthRun {
 public:
  TRubyRun(const TRun& run, bool isInVerticalLine);
  TRubyRun(const TRubyRun&) = default;
  // A part of the base has no ruby.
  TRubyRun(const TRubyRun& other, PLRange range, SubrangingStyle style);

  // --- Layout (TRubyRun.cpp)
  Break FindBreak(PLIndex start, double width, const TCharStream& stream,
                  TabMeasurementBehavior tabs) const override;
  double GetAscent() const override;
  double GetDescent() const override;
  bool CanUpdateWidth() const override { return true; }
  double UpdateWidth(TLine* line, PLIndex runIndex, double position) override;
  void UpdateCachedMetrics() override;
  bool AcceptsOverhang() const override { return false; }
  std::pair<PLIndex, double> GetLeftWhitespaceGlyphCountAndWidth() const override;
  bool IsIndivisible() const override;
  TPLRef<PLDictionary> CopyDescriptionDictionary(uint32_t options) const override;

  // --- Where the ruby stands (RubyDrawing.cpp)
  void DrawGlyphs(DRContext* context, PLRange range) const override;
  void DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                             const DrawGlyphsAtPositionsConfiguration& configuration) const override;
  DRRect GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const override;
  const QLLine* CopyRubyAnnotationLineForPosition(QLRubyPosition position) const override;

 private:
  using Base = std::span<TRubyRun* const>;  // its runs from left to right
  static const TRubyAnnotation* AnnotationToSize(const TRun& run);
  void MakeLines(PLIndex baseLength);
  static void ShareRuby(Base base);
  static double WidthOf(Base base);

  // How far ruby may reach over the neighbours, or has to stay away from them, and whether its base has
  // words.
  struct Surroundings {
    double start = 0;
    double end = 0;
    bool isAroundWords = false;
  };
  double SpaceBesideRuby() const;
  Surroundings SurroundingsOf(const TLine& line, PLRange runs) const;
  double Size(Base base, std::optional<Surroundings> surroundings);
  double MakeRoom(Base base, double excess, const Surroundings& allowed) const;
  static void SpreadGraphemes(Base base, double gap);
  double PlaceInterCharacterLine(double start, double room);

  // Where the first and the last glyph of the base stand, and the origin of this run, from that of the base.
  struct Ends {
    double first = 0;
    double last = 0;
    double origin = 0;
  };
  Ends GetEnds(const TRun& first, double origin) const;
  std::optional<Ends> GetEndsInLine() const;  // none when the line lacks a run of the base

  struct PlacedLine {
    const QLLine* line;
    DRPoint origin;  // from that of the run
    bool isTurned;   // runs down beside horizontal text
  };
  std::optional<PlacedLine> Place(QLRubyPosition position) const;
  template <class Visit>
  void ForEachPlacedLine(const Visit& visit) const;
  template <class DrawLine>
  void DrawRuby(DRContext* context, const DRAffineTransform& matrix, const DRAffineTransform& toUser,
                const DrawLine& draw) const;
  double RotationOffset() const;
  LetterHeights BaseHeights() const;

  const TRubyAnnotationLine& LineAt(QLRubyPosition position) const { return fLines[size_t(position)]; }
  TRubyAnnotationLine& LineAt(QLRubyPosition position) { return fLines[size_t(position)]; }

  const TRubyAnnotation& fAnnotation;  // the attributes own it
  std::array<TRubyAnnotationLine, kQLRubyPositionCount> fLines;
  const PLRange fCreationRange;
  const bool fIsInVerticalLine;
  double fBaseAscent = 0, fBaseDescent = 0;  // of a base of several runs
  PLIndex fRunsBefore = 0;                   // of the base, left of the run that shows the ruby
  bool fShowsRuby = true;
  bool fIsSized = false;
  Ends fSizedEnds;                 // justification may move the glyphs afterwards
  double fBaseEnd = 0;             // where ruby that follows the base begins
  double fBaseInitialAdvance = 0;  // by which wider ruby moved the base
};

struct QLRubyRun final : TPLRunBase<QLRubyRun, TRubyRun, __QLRun> {
  using TPLRunBase::TPLRunBase;
};
