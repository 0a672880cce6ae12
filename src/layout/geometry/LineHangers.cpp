// What hangs over the margins of a line: trailing white space, and then the hanging punctuation that the
// paragraph allows.
#include <ranges>

#include "text/ImageBounds.h"
#include "text/TLine.h"
#include "text/TParagraphStyle.h"

namespace {

uint64_t OptionsFor(const TRun& run, const uint64_t* options) {
  if (options) return *options;
  return run.attributes.paragraphStyle ? run.attributes.paragraphStyle->GetLineBoundsOptions() : 0;
}

// From the margin inward, run by run, as long as whole runs hang.
std::pair<PLIndex, double> GetHangers(const TLine& line, LeftOrRight margin, const uint64_t* options) {
  const bool isLeft = margin == LeftOrRight::Left;
  bool isAtLineEnd = isLeft == line.Has(TLine::kLineRightToLeftParagraph);
  PLIndex count = 0;
  double width = 0;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    const TRun& run = line.RunAt(isLeft ? i : line.RunCount() - 1 - i);
    PLIndex passed = 0;
    const auto pass = [&](std::pair<PLIndex, double> glyphs) {
      passed += glyphs.first;
      count += glyphs.first;
      width += glyphs.second;
    };
    if (isAtLineEnd) {
      pass(isLeft ? run.GetLeftWhitespaceGlyphCountAndWidth() : run.GetRightWhitespaceGlyphCountAndWidth());
      if (passed == run.GlyphCount()) continue;
      isAtLineEnd = false;
    }
    const uint64_t word = OptionsFor(run, options);
    pass(isLeft ? run.GetLeftHangersGlyphCountAndWidth(passed, word, *line.Stream(), 1)
                : run.GetRightHangersGlyphCountAndWidth(run.GlyphCount() - 1 - passed, word, *line.Stream(),
                                                        -1));
    if (passed < run.GlyphCount()) break;
  }
  return {count, width};
}

}  // namespace

std::pair<PLIndex, double> TLine::GetLeftHangersGlyphCountAndWidth(const uint64_t* options) const {
  return GetHangers(*this, LeftOrRight::Left, options);
}

std::pair<PLIndex, double> TLine::GetRightHangersGlyphCountAndWidth(const uint64_t* options) const {
  return GetHangers(*this, LeftOrRight::Right, options);
}

std::pair<PLIndex, double> TLine::GetLeftPartialHangingGlyphCountAndWidth(const uint64_t* options) const {
  for (const QLRun* object : fRuns) {
    const TRun& run = object->run();
    for (PLIndex i = 0; i < run.GlyphCount(); ++i) {
      if (!run.storageRange.IsDeleted(i))
        return run.GetLeftPartialHangingGlyphCountAndWidth(i, OptionsFor(run, options));
    }
  }
  return {};
}

std::pair<PLIndex, double> TLine::GetRightPartialHangingGlyphCountAndWidth(const uint64_t* options) const {
  for (const QLRun* object : std::views::reverse(fRuns)) {
    const TRun& run = object->run();
    for (PLIndex i = run.GlyphCount(); --i >= 0;) {
      if (!run.storageRange.IsDeleted(i))
        return run.GetRightPartialHangingGlyphCountAndWidth(i, OptionsFor(run, options));
    }
  }
  return {};
}

TLine::BlankEnds TLine::GetBlankEnds() const {
  constexpr uint64_t kNoPunctuation = 0;
  const auto [left, right] = std::pair(GetLeftHangersGlyphCountAndWidth(&kNoPunctuation).second,
                                       GetRightHangersGlyphCountAndWidth(&kNoPunctuation).second);
  return Has(kLineRightToLeftParagraph)
             ? BlankEnds{left - GetLeftWhitespaceGlyphCountAndWidth().second, right}
             : BlankEnds{left, right - GetRightWhitespaceGlyphCountAndWidth().second};
}

double TLine::GetHangingWidth() const {
  const double whitespace = Has(kLineRightToLeftParagraph) ? GetLeftWhitespaceGlyphCountAndWidth().second
                                                           : GetRightWhitespaceGlyphCountAndWidth().second;
  return GetLeftHangingWidth() + GetRightHangersGlyphCountAndWidth(nullptr).second - whitespace;
}

double TLine::GetHangingWidthAtStart() const {
  return Has(kLineRightToLeftParagraph) ? GetRightHangersGlyphCountAndWidth(nullptr).second
                                        : GetLeftHangingWidth();
}
