// Fills the background colours of a line, from the left. What has one colour is one rectangle: a seam would
// show where two of them meet within a pixel.
#pragma once

#include <optional>

#include "platform/tracery/DRContext.h"
#include "text/Ranges.h"
#include "text/TRun.h"

class Backgrounds {
 public:
  explicit Backgrounds(DRContext* context) : fContext(context), fSession(*context) {}
  ~Backgrounds() { Fill(); }
  Backgrounds(const Backgrounds&) = delete;

  // The attributes may be others than the run's own, and live as long as this.
  void Add(const TRun& run, PLRange glyphs, const TAttributes& attributes, double left = -kUnlimited,
           double right = kUnlimited);

 private:
  void Fill() const;
  DRRect Trimmed(DRRect rect, const TLine& line, bool trimsWhitespace);

  DRContext* const fContext;
  const DRContext::Session fSession;
  struct BlankEnds {
    double left, right, whitespace;
  };
  std::optional<BlankEnds> fBlankEnds;       // of the line, once it was asked for them
  const TAttributes* fAttributes = nullptr;  // of the rectangle; null without one
  DRRect fRect;
};
