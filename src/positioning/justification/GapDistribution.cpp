// Shares out a gap among glyphs, by their limits and priorities.
#include <array>
#include <cmath>

#include "positioning/justification/TJustEngine.h"

namespace {

using ByPriority = std::array<double, kNotJustifiable + 1>;

// How much of their limits glyphs get.
struct GapFactors {
  ByPriority all{};
  ByPriority unlimited{};  // on top of that
};

GapFactors FactorsFor(const TJustEngine::Gap& gap, std::span<const JustLeftRightMaxima> maxima) {
  ByPriority total{}, unlimitedTotal{};
  for (const JustLeftRightMaxima& limits : maxima) {
    total[limits.priority] += limits.left + limits.right;
    if (limits.unlimited) unlimitedTotal[limits.priority] += limits.left + limits.right;
  }
  GapFactors factors;
  double remaining = gap.width;
  std::optional<size_t> first;
  for (size_t priority = 0; priority < kNotJustifiable; ++priority) {
    if (total[priority] == 0) continue;
    if (!first) first = priority;
    if (std::abs(remaining) <= std::abs(total[priority])) {
      factors.all[priority] = remaining / total[priority];
      return factors;
    }
    factors.all[priority] = 1;
    remaining -= total[priority];
    if (unlimitedTotal[priority] != 0) {
      factors.unlimited[priority] = remaining / unlimitedTotal[priority];
      return factors;
    }
  }
  // All are at their limits. Those that gave way first go beyond them.
  if (remaining > 0 && first >= kInterLetterPriority && gap.options & TJustEngine::kLimitsLetterSpacing)
    return {};
  if (first && (remaining > 0 || !(gap.options & kQLLineJustificationLimitsCompression)))
    factors.all[*first] += remaining / total[*first];
  return factors;
}

// Is given the glyphs from the left. Space on the left of a glyph belongs to the advance of the one before
// it, which therefore is written one glyph late, or comes before the first one of its run.
class AdvanceWriter {
 public:
  void Add(TRun& run, PLIndex glyph, double left, double right) {
    if (fGlyphs) {
      Write(fPending + left);
    } else if (left != 0) {
      run.AdvanceInitialAdvance({left, 0});
      Count(left);
    }
    fGlyphs = &run.storageRange;
    fGlyph = glyph;
    fPending = right;
  }
  // A run delegate keeps its width.
  void PassDelegate() {
    if (fGlyphs) Write(fPending);
    fGlyphs = nullptr;
  }
  double Finish() {
    PassDelegate();
    return fSum;
  }

 private:
  void Write(double change) {
    if (change == 0) return;
    const DRSize advance = fGlyphs->AdvanceAt(fGlyph);
    fGlyphs->SetAdvance(fGlyph, {advance.width + change, advance.height});
    Count(change);
  }
  // Kahan summation: whether a compressed line fits is decided by the sum.
  void Count(double change) {
    const double corrected = change - fError, sum = fSum + corrected;
    fError = (sum - fSum) - corrected;
    fSum = sum;
  }

  TStorageRange* fGlyphs = nullptr;
  PLIndex fGlyph = 0;
  double fPending = 0;
  double fSum = 0;
  double fError = 0;
};

}  // namespace

double TJustEngine::DistributeGap(TLine& line, const Gap& gap, JustMaximaList& maxima, JustDeltas& deltas) {
  const std::span ofGap(maxima.data() + gap.glyphs.location, size_t(gap.glyphs.length));
  if (gap.distribution == Distribution::Tracking)
    for (JustLeftRightMaxima& limits : ofGap) limits.right += std::exchange(limits.left, 0);
  const GapFactors factors = FactorsFor(gap, ofGap);

  AdvanceWriter advances;
  ForEachRunWithGlyphs(line, gap.glyphs, [&](PLIndex index, PLRange part, PLIndex offset) {
    TRun& run = line.RunAt(index);
    if (run.attributes.Has(TAttributes::kHasRunDelegate)) return advances.PassDelegate();
    for (PLIndex glyph = part.location; glyph < part.end(); ++glyph) {
      if (run.storageRange.IsDeleted(glyph)) continue;  // clients don't see it, nor would they its advance
      const auto& [left, right, priority, unlimited] = maxima[size_t(offset + glyph)];
      const double factor = factors.all[priority] + (unlimited ? factors.unlimited[priority] : 0);
      deltas[size_t(offset + glyph)] = factor * (left + right);
      advances.Add(run, glyph, factor * left, factor * right);
    }
  });
  return advances.Finish();
}
