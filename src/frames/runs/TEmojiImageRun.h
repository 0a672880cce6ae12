// The image of a provider in place of each cluster. The run is laid out as spaces of the emoji font.
#pragma once

#include "text/TRun.h"

class TEmojiImageRun final : public TRun {
 public:
  explicit TEmojiImageRun(const TRun& run);
  TEmojiImageRun(const TEmojiImageRun&) = default;
  TEmojiImageRun(const TEmojiImageRun& other, PLRange range, SubrangingStyle style)
      : TRun(other, range, style), fProvider(other.fProvider) {}

  void DrawGlyphs(DRContext* context, PLRange range) const override;
  void DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                             const DrawGlyphsAtPositionsConfiguration& configuration) const override;
  DRRect GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const override;

 private:
  // How the image of an upright emoji stands apart from a space in a vertical line; none when it can't be
  // told.
  std::optional<DRSize> VerticalShift() const;

  const PLObject* const fProvider;  // the attributes keep it
};

struct QLEmojiImageRun final : TPLRunBase<QLEmojiImageRun, TEmojiImageRun, __QLRun> {
  using TPLRunBase::TPLRunBase;
};
