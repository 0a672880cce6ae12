// Text on a platter. Adjacent runs with the same attribute value are a group: the first has the leading pad
// and draws the platter, the last has the trailing pad.
#pragma once

#include "frames/runs/TSpecialWidthRun.h"
#include "text/TextEncapsulationData.h"

class TTextEncapsulationRun final : public TSpecialWidthRun {
 public:
  explicit TTextEncapsulationRun(const TRun& run) : TSpecialWidthRun(run) {}
  TTextEncapsulationRun(const TTextEncapsulationRun& other);
  TTextEncapsulationRun(const TTextEncapsulationRun& other, PLRange range, SubrangingStyle style);

  double GetLeading() const override { return 0; }
  bool CanUpdateWidth() const override { return fNeedsWidthUpdate; }
  double UpdateWidth(TLine* line, PLIndex runIndex, double position) override;

  void DrawGlyphs(DRContext* context, PLRange range) const override { DrawGlyphsByPositions(context, range); }
  void DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                             const DrawGlyphsAtPositionsConfiguration& configuration) const override;
  DRRect GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const override;
  TPLRef<DRPath> CopyEncapsulationPath() const override;

  // The platter ends here, at the left or the right: with a pad, which a cut through the run takes away.
  enum class Side { Left, Right };
  void ClosePlatter(Side side, bool isCut);

 private:
  struct RunGroup {
    PLRange runs;                       // of the line in which it was measured
    double middle;                      // of the platter, above the baseline
    std::optional<double> middleOfInk;  // of text that is centred by that
    double pad;                         // at each end, with the outline
    double width;                       // with the pads
  };
  void MakeGroup(TLine& line, PLIndex runIndex);
  double CapHeight() const;
  const TextEncapsulationData& Data() const { return *attributes.rareData->encapsulationData; }

  TInlineVector<const TTextEncapsulationRun*, 30> RunsOnPlatter() const;
  void AddGlyphs(DRPoint origin, DRPath& glyphs) const;
  TPLRef<DRPath> CopyPlatterPath() const;  // from the origin of the run
  const DRPath* Platter() const;           // null for all runs but the first
  const DRPath* PlatterWithoutText() const;
  bool IsKnockedOut() const;

  std::shared_ptr<const RunGroup> fGroup;
  TPublished<TPLRef<DRPath>> fPlatter, fPlatterWithoutText;
  bool fNeedsWidthUpdate = true;
  bool fHasLeadingPad = false;
  bool fHasTrailingPad = false;
};

struct QLTextEncapsulationRun final : TPLRunBase<QLTextEncapsulationRun, TTextEncapsulationRun, __QLRun> {
  using TPLRunBase::TPLRunBase;
};
