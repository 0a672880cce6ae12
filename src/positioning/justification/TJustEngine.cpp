#include "positioning/justification/TJustEngine.h"

#include <algorithm>
#include <cmath>

#include "core/ThreadSettings.h"
#include "positioning/justification/TClusterWalk.h"
#include "positioning/justification/TRunJustifier.h"

namespace {

// --- Limits

// Beside kashidas, the spaces and letters of other scripts wait their turn.
void Postpone(std::span<JustLeftRightMaxima> maxima) {
  for (JustLeftRightMaxima& limits : maxima)
    if (limits.priority < kNullPriority) ++limits.priority;
}

void KeepToTrackingFloor(std::span<JustLeftRightMaxima> maxima, const TFont& font) {
  constexpr double kDefaultFloor = -0.03;  // ems
  const double floor = font.GetTrackingFloor().value_or(kDefaultFloor * font.GetEffectiveSize());
  for (JustLeftRightMaxima& limits : maxima) {
    const double sum = limits.left + limits.right;
    if (sum == 0 || sum >= floor) continue;
    limits.left *= floor / sum;
    limits.right *= floor / sum;
  }
}

// Tate-chu-yoko digits count as one character.
void KeepTogether(std::span<JustLeftRightMaxima> maxima) {
  for (size_t i = 1; i < maxima.size(); ++i) maxima[i - 1].right = maxima[i].left = 0;
}

// Kashidas and spaces share what a gap has beyond their limits, in proportion to these. No letters move
// beside them.
void StretchLimits(std::span<JustLeftRightMaxima> maxima, double gap) {
  double sum = 0;
  uint16_t last = kKashidaPriority;
  for (const JustLeftRightMaxima& limits : maxima) {
    if (limits.priority >= kNullPriority || limits.left + limits.right == 0) continue;
    sum += limits.left + limits.right;
    last = std::max(last, limits.priority);
  }
  if (sum == 0) return;
  const double factor = std::max(gap / sum, 1.0);
  for (JustLeftRightMaxima& limits : maxima) {
    limits.unlimited = limits.priority == last;  // for what rounding leaves
    if (limits.priority >= kNullPriority) continue;
    limits.left *= factor;
    limits.right *= factor;
  }
}

// Nothing is added before the first glyph that is seen, nor behind the last one.
void CloseEnds(const TLine& line, PLRange glyphs, JustMaximaList& maxima) {
  JustLeftRightMaxima* last = nullptr;
  ForEachRunWithGlyphs(line, glyphs, [&](PLIndex index, PLRange part, PLIndex offset) {
    const TStorageRange& ofRun = line.RunAt(index).storageRange;
    PLIndex start = part.location, end = part.end();
    while (start < end && ofRun.IsDeleted(start)) ++start;
    while (start < end && ofRun.IsDeleted(end - 1)) --end;
    if (start == end) return;
    if (!last) maxima[size_t(offset + start)].left = 0;
    last = &maxima[size_t(offset + end - 1)];
  });
  if (last) last->right = 0;
}

// --- The line

// Those between the last tab and the white space at the end. Hanging punctuation keeps its advance and its
// distance, so that the letters beside it stand at the margins.
PLRange JustifiableGlyphsOf(const TLine& line, PLRange visible, bool hasHangers) {
  if (visible.length == 0) return {};
  const PLRange unanchored = line.GetUnanchoredGlyphRange(visible);
  if (!hasHangers) return unanchored;
  const PLIndex start = line.GetLeftHangersGlyphCountAndWidth(nullptr).first;
  const PLIndex end = line.GlyphCount() - line.GetRightHangersGlyphCountAndWidth(nullptr).first;
  return PLRangeIntersection(unanchored, {start, end - start});
}

// Kashidas that are there already keep their width, so they stay stretched.
void ForgetStretching(TRun& run) {
  if (!run.rareData) return;
  std::vector<DRSize>& factors = run.rareData->stretchFactors;
  for (size_t i = 0; i < factors.size(); ++i)
    if (!(run.storageRange.PropsAt(PLIndex(i)) & kGlyphInsertedAsKashida)) factors[i] = {1, 1};
  if (std::ranges::count(factors, DRSize{1, 1}) == std::ssize(factors)) factors.clear();
}

void DetachGlyphs(TLine& line) {
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    line.RunAt(i).storageRange.DetachStorage();
    ForgetStretching(line.RunAt(i));
  }
}

// Whether spaces and kashidas can't fill the gap.
bool MovesLettersApart(const TJustEngine::Gap& gap, const JustMaximaList& maxima) {
  if (gap.width < 0) return false;
  double letters = 0, others = 0;
  for (const JustLeftRightMaxima& limits : maxima) {
    if (limits.unlimited) return false;
    (limits.priority < kInterLetterPriority ? others : letters) += limits.left + limits.right;
  }
  if (others == 0 && gap.options & TJustEngine::kLimitsLetterSpacing) return gap.width <= letters;
  return gap.width > others;
}

// Back to the advances of the fonts, but for tabs.
void MeasureAgain(TLine& line) {
  const auto forEachTab = [&](const auto& visit) {
    for (PLIndex index = 0; index < line.RunCount(); ++index) {
      TStorageRange& glyphs = line.RunAt(index).storageRange;
      for (PLIndex i = 0; i < glyphs.Length(); ++i)
        if (glyphs.PropsAt(i) & kGlyphTab) visit(glyphs, i);
    }
  };
  TInlineVector<DRSize, 8> advances;
  forEachTab([&](TStorageRange& glyphs, PLIndex i) { advances.push_back(glyphs.AdvanceAt(i)); });
  line.ResetLine(*line.Stream());
  size_t next = 0;
  forEachTab([&](TStorageRange& glyphs, PLIndex i) {
    if (next < advances.size()) glyphs.SetAdvance(i, advances[next++]);
  });
  line.SyncWithRuns();
}

void ZeroRange(TLine& line, PLRange glyphs) {
  ForEachRunWithGlyphs(line, glyphs, [&](PLIndex index, PLRange part, PLIndex) {
    TRun& run = line.RunAt(index);
    if (part.location == 0 && run.rareData) run.rareData->initialAdvance = {};
    for (PLIndex i = part.location; i < part.end(); ++i) run.storageRange.SetAdvance(i, {});
  });
}

void ShortenLastGlyph(TLine& line, double by) {
  ForEachRunWithGlyphs(line, {line.GlyphCount() - 1, 1}, [&](PLIndex index, PLRange last, PLIndex) {
    TStorageRange& glyphs = line.RunAt(index).storageRange;
    const DRSize advance = glyphs.AdvanceAt(last.location);
    glyphs.SetAdvance(last.location, {advance.width - by, advance.height});
  });
  line.SyncWithRuns();
}

}  // namespace

void TJustEngine::GenerateMaximaList(const TLine& line, const TCharStream& text, const Gap& gap,
                                     JustMaximaList& maxima, PostcompList& postcompensation) {
  using enum TRunJustifier::Served;
  bool pendingBoundary = false, hasKashidas = false, hasJoinedLetters = false;
  TInlineVector<std::span<JustLeftRightMaxima>, 8> generic;
  ForEachRunWithGlyphs(line, gap.glyphs, [&](PLIndex index, PLRange part, PLIndex offset) {
    TRunJustifier engines({line, text, index, offset, TClusterWalk::FindCutClusters(line, text, index)});
    const auto served =
        engines.GenerateMaximas({part, gap.width > 0, gap.distribution}, maxima, pendingBoundary);
    engines.AddPostcompensation(postcompensation);

    const std::span ofPart(maxima.data() + offset + part.location, size_t(part.length));
    hasKashidas |= served == WithKashidas;
    if (served == Generically) {
      generic.push_back(ofPart);
      hasJoinedLetters |= TJustEngineImplementation::KeepsWordsWhole(line.RunAt(index).scriptCode);
    }
    if (line.RunAt(index).attributes.Has(TAttributes::kHorizontalInVertical)) KeepTogether(ofPart);
    if (gap.options & kQLLineJustificationLimitsCompression)
      KeepToTrackingFloor(ofPart, line.RunAt(index).Font());
  });
  if (hasKashidas)
    for (const auto ofPart : generic) Postpone(ofPart);
  CloseEnds(line, gap.glyphs, maxima);
  if (hasKashidas && gap.width > 0) {
    StretchLimits({maxima.data() + gap.glyphs.location, size_t(gap.glyphs.length)}, gap.width);
  } else if (hasJoinedLetters && gap.width > 0) {
    TRunJustifier::LetFirstTakeTheRest(maxima, gap.glyphs, kInterLetterPriority);
  }
}

TPLRef<QLLine> TJustEngine::CreateJustifiedLine(const TLine& source, double factor, double width,
                                                uint64_t options, LetterSpacingHook beforeLetterSpacing) {
  TPLRef<QLLine> object = TPLBase_NEW<QLLine>(source.SharedStream());
  if (!object) return nullptr;
  TLine& line = object->object;
  line = source;

  const double hanging = source.GetHangingWidth(), target = width + hanging, epsilon = LineBreakEpsilon();
  Gap gap{.glyphs = {}, .width = 0, .distribution = Distribution::Justification, .options = options};
  double reached = 0;  // the width without white space at the end
  const auto measure = [&](const TLine& measured) {
    const auto [visible, visibleWidth] = measured.GetVisibleGlyphRangeAndWidth();
    reached = visibleWidth;
    gap.glyphs = JustifiableGlyphsOf(measured, visible, hanging != 0);
    gap.width = (target - visibleWidth) * factor;
  };
  measure(source);
  if (!std::isfinite(gap.width) || (gap.width >= 0 && gap.width < epsilon) || gap.glyphs.length == 0)
    return object;

  DetachGlyphs(line);
  for (PLIndex pass = 0;; ++pass) {
    JustMaximaList maxima(size_t(gap.glyphs.end()));
    JustDeltas deltas(maxima.size());
    PostcompList postcompensation;
    GenerateMaximaList(line, *source.Stream(), gap, maxima, postcompensation);
    if (const auto hook = std::exchange(beforeLetterSpacing, nullptr);
        hook && MovesLettersApart(gap, maxima) && hook(line, gap.glyphs)) {
      DetachGlyphs(line);
      measure(line);
      continue;
    }
    reached += DistributeGap(line, gap, maxima, deltas);
    if (pass >= LastPassFor(line.StringRange()) ||
        !TPostcompEngine::DoActions(line, postcompensation, deltas))
      break;
    MeasureAgain(line);
    measure(line);
  }

  const PLRange visible = line.GetVisibleGlyphRangeAndWidth().first;
  ZeroRange(line, {0, visible.location});
  ZeroRange(line, {visible.end(), line.GlyphCount() - visible.end()});
  line.SyncWithRuns();

  if (gap.width < 0 && !(options & kQLLineJustificationAllowsOverflow)) {
    if (reached - epsilon > target) return nullptr;
    if (line.Width() > target) ShortenLastGlyph(line, epsilon);  // by rounding
  }
  return object;
}
