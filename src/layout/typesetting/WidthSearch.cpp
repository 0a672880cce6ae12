// How many characters of a line fit into a width, by the advances that its glyphs have.
#include <algorithm>
#include <limits>

#include "core/TCharStreamIterator.h"
#include "core/ThreadSettings.h"
#include "platform/plinth/PLLineEnds.h"
#include "text/TLine.h"

namespace {

// The glyphs of a run in logical order.
class TextOrder {
 public:
  TextOrder(const TRun& run, PLIndex character)
      : fRun(run),
        fGlyphs(run.storageRange),
        fStep(run.IsRightToLeft() ? -1 : 1),
        fIsStored(run.glyphOrder <= TRun::GlyphOrder::Repeats),
        fGlyph(run.GetGlyphIndexForCharIndex<false>(character)) {}

  bool IsStored() const { return fIsStored; }  // one beside the other
  bool HasGlyph() const { return fGlyph >= 0 && fGlyph < fGlyphs.Length(); }
  PLIndex Glyph() const { return fGlyph; }
  PLIndex Character() const { return HasGlyph() ? fGlyphs.StringIndexAt(fGlyph) : fRun.stringRange.end(); }
  PLIndex EndOfGlyph() const { return Character() + fGlyphs.AttachmentCountAt(fGlyph) + 1; }

  void Next() {
    if (fIsStored) {
      fGlyph += fStep;
    } else {
      fRun.FindNextGlyphIndex(Character(), &fGlyph);
    }
  }
  void Previous() {
    if (fIsStored) {
      fGlyph -= fStep;
    } else {
      fRun.FindPrevGlyphIndex(Character(), &fGlyph);
    }
  }
  void MoveTo(PLIndex glyph) { fGlyph = glyph; }

  // Whether it is unsafe to break before the glyph.
  bool IsInsideCluster() const {
    if (!HasGlyph()) return false;
    return (fGlyphs.PropsAt(fGlyph) & kGlyphInsertionGroup) ||
           fRun.IsUnsafeToBreakBefore(Character(), fGlyph);
  }

 private:
  const TRun& fRun;
  const TStorageRange& fGlyphs;
  const PLIndex fStep;
  const bool fIsStored;
  PLIndex fGlyph;
};

// Finds where the glyphs of a run reach a width.
class BreakSearch {
 public:
  BreakSearch(const TRun& run, const TCharStream& stream, PLIndex start, double width,
              TabMeasurementBehavior tabs)
      : fRun(run),
        fGlyphs(run.storageRange),
        fStream(stream),
        fStart(start),
        fWidth(width),
        fMeasuresTabs(tabs == TabMeasurementBehavior::Measured),
        fAt(run, start) {}

  Break Find() {
    const bool isWhole = fStart == fRun.stringRange.location;
    if (fGlyphs.IsDeleted(fAt.Glyph()) || fAt.Character() != fStart || (!isWhole && fAt.IsInsideCluster()))
      fFlags |= kBreakInCluster;
    // The first character's glyph may be a ligature that counts as a later one's.
    if (fAt.HasGlyph() && fAt.Character() < fStart && fAt.EndOfGlyph() <= fStart) fAt.Next();
    if (isWhole) {
      const double width = fGlyphs.Width() + fRun.InitialAdvance().width;
      if (width - fWidth <= fEpsilon) {
        if (!HasTabsOrLineBreaks()) return {fFlags, fRun.stringRange.length, width};
        fWidth = std::numeric_limits<double>::infinity();
      }
    }
    PLIndex end = Walk();
    if (fOverflow) {
      fAt.MoveTo(fOverflow->glyph);
      fMeasured = fOverflow->width;
      fFlags &= ~uint32_t(kBreakRequired);
      end = fAt.Character();
    }
    end = std::max(end, fStart);
    const bool isCut = end > fStart && end < fRun.stringRange.end() && !(fFlags & kBreakRequired);
    if (isCut && fAt.IsInsideCluster()) fFlags |= kBreakInCluster;
    return {fFlags, end - fStart, fMeasured};
  }

 private:
  // Where a cluster began that does not fit as a whole.
  struct Overflow {
    PLIndex glyph;
    double width;
  };

  bool HasTabsOrLineBreaks() const {
    const uint32_t* const first = fGlyphs.Storage()->_props + fGlyphs.Start();
    return std::any_of(first, first + fGlyphs.Length(),
                       [](uint32_t props) { return props & (kGlyphTab | kGlyphLineBreak); });
  }

  // Tabs that are skipped fill no line. Those of a long text would all be passed again for each of its lines.
  static constexpr int kTabsAtOnce = 1000;

  // Most text is passed here: glyphs that fit and are nothing special.
  void PassPlainGlyphs() {
    const _QLGlyphStorage& storage = *fGlyphs.Storage();
    if (storage._advances || fRun.InitialAdvance().width != 0) return;
    if (!fAt.IsStored()) return PassReorderedGlyphs();
    const double* const widths = storage._advanceWidths + fGlyphs.Start();
    const uint32_t* const props = storage._props + fGlyphs.Start();
    const PLIndex step = fRun.IsRightToLeft() ? -1 : 1, end = step > 0 ? fGlyphs.Length() : -1;
    PLIndex glyph = fAt.Glyph();
    double measured = 0;
    for (; glyph != end && !(props[glyph] & (kGlyphTab | kGlyphLineBreak)); glyph += step) {
      if (!(measured + widths[glyph] - fWidth <= fEpsilon)) break;
      measured += widths[glyph];
    }
    fMeasured = measured;
    fAt.MoveTo(glyph);
  }

  // Up to a glyph that begins a syllable, when those before it stand for all earlier characters.
  void PassReorderedGlyphs() {
    constexpr uint32_t kSpecial = kGlyphTab | kGlyphLineBreak | kGlyphInsertionGroup;
    const PLIndex step = fRun.IsRightToLeft() ? -1 : 1, end = step > 0 ? fGlyphs.Length() : -1;
    PLIndex glyph = fAt.Glyph(), passed = fStart, reached = fStart;
    double measured = 0;
    if (!fAt.HasGlyph() || fGlyphs.StringIndexAt(glyph) != fStart) return;
    const PLIndex first = step > 0 ? 0 : fGlyphs.Length() - 1;
    while (glyph != first && fGlyphs.StringIndexAt(glyph - step) > fStart) glyph -= step;
    for (;; glyph += step) {
      if (passed == reached &&
          (glyph == end || (fGlyphs.StringIndexAt(glyph) == reached && !fGlyphs.IsDeleted(glyph)))) {
        fMeasured = measured;
        fAt.MoveTo(glyph);
      }
      if (glyph == end || (fGlyphs.PropsAt(glyph) & kSpecial)) return;
      measured += fGlyphs.AdvanceWidthAt(glyph);
      if (!(measured - fWidth <= fEpsilon)) return;
      const PLIndex character = fGlyphs.StringIndexAt(glyph), length = fGlyphs.AttachmentCountAt(glyph) + 1;
      if (character < fStart) return;
      passed += length;
      reached = std::max(reached, character + length);
    }
  }

  // Answers the character after the last one that fits, but for an overflow.
  PLIndex Walk() {
    PassPlainGlyphs();
    for (; fAt.HasGlyph(); fAt.Next()) {
      const PLIndex glyph = fAt.Glyph();
      const uint32_t props = fGlyphs.PropsAt(glyph);
      if (props & (kGlyphLineBreak | kGlyphTab)) [[unlikely]] {
        if (props & kGlyphLineBreak) {
          const PLIndex end = EndOfLineBreak();
          if (fGlyphs.IsDeleted(glyph) || end <= fStart) continue;
          fFlags |= kBreakRequired;
          return end;
        }
        if (fAt.Character() < fStart) continue;
        fFlags |= kBreakTabs;
        if (!fMeasuresTabs) {
          if (++fSkippedTabs <= kTabsAtOnce) continue;
          fFlags |= kBreakMoreTabs;
          return fAt.Character();
        }
      }
      const double advance = fGlyphs.AdvanceWidthAt(glyph) + (glyph == 0 ? fRun.InitialAdvance().width : 0);
      if (fMeasured + advance - fWidth <= fEpsilon) {
        fMeasured += advance;
        fOverflow.reset();
      } else if (!IsLastOfCluster()) {
        if (!fOverflow) fOverflow = {glyph, fMeasured};
        fMeasured += advance;
      } else if (fOverflow || !PassHangingGlyphs()) {
        break;
      }
    }
    return fAt.Character();
  }

  // The glyph of a line break also stands for invisible characters beside it. Those behind it begin the next
  // line, whose search then starts at this glyph.
  PLIndex EndOfLineBreak() const {
    TCharStreamIterator text(fStream);
    for (PLIndex index = fAt.Character(); index < std::min(fAt.EndOfGlyph(), fStream.end()); ++index)
      if (PLEndsLine(text.GetChar(index)) && index >= fStart) return index + 1;
    return fAt.Character() < fStart ? fStart : fAt.EndOfGlyph();
  }

  bool IsLastOfCluster() {
    const PLIndex end = fAt.EndOfGlyph();
    if (end > fClusterEnd) {
      fClusterEnd =
          fStream.GetClusterRangeAtIndex(end - 1, PLStringCharacterClusterType::ComposedCharacter).end();
    }
    return end >= fClusterEnd;
  }

  // Punctuation may stand outside the margin, and behind it only what takes no room. Text that is embedded in
  // the other direction does not end at the margin.
  bool PassHangingGlyphs() {
    const auto& style = fRun.attributes.paragraphStyle;
    const uint64_t options = style ? style->GetLineBoundsOptions() : 0;
    if (options == 0 || fGlyphs.Level() > 1) return false;
    const PLIndex glyph = fAt.Glyph();
    const PLIndex count = fRun.IsRightToLeft()
                              ? fRun.GetLeftHangersGlyphCountAndWidth(glyph, options, fStream, -1).first
                              : fRun.GetRightHangersGlyphCountAndWidth(glyph, options, fStream, 1).first;
    if (count <= 0) return false;
    const PLIndex first = fRun.IsRightToLeft() ? glyph - count + 1 : glyph;
    fMeasured += fGlyphs.GetWidth({first, count});
    fWidth = std::max(fWidth, fMeasured);
    fAt.MoveTo(fRun.IsRightToLeft() ? first : first + count - 1);
    return true;
  }

  const TRun& fRun;
  const TStorageRange& fGlyphs;
  const TCharStream& fStream;
  const PLIndex fStart;
  double fWidth;
  const bool fMeasuresTabs;
  const double fEpsilon = LineBreakEpsilon();
  TextOrder fAt;
  uint32_t fFlags = 0;
  double fMeasured = 0;
  int fSkippedTabs = 0;
  std::optional<Overflow> fOverflow;
  PLIndex fClusterEnd = 0;
};

}  // namespace

Break TRun::FindBreak(PLIndex start, double width, const TCharStream& stream,
                      TabMeasurementBehavior tabs) const {
  return GlyphCount() > 0 ? BreakSearch(*this, stream, start, width, tabs).Find() : Break();
}

Break TLine::FindWidthOverflow(PLIndex start, double width, TabMeasurementBehavior tabs,
                               const BreakAcceptance& accepts) const {
  const PLIndex end = fStringRange.end();
  const PLIndex index = fRuns.empty() ? 0 : FindRunWithCharIndex(start);
  if (!Holds(index, start)) return {kBreakNowhere, end - start, 0};

  const TRun* run = &RunAt(index);
  Break found = run->FindBreak(start, width, *fStream, tabs);
  const auto goesOn = [&] {
    return !(found.flags & kBreakRequired) && found.count > 0 &&
           start + found.count >= run->stringRange.end();
  };
  while (start + found.count < end && goesOn()) {
    // Shaping reorders glyphs across runs, so the chain need not lead to the next character.
    const PLIndex first = start + found.count;
    if (IsLinked() && run->next && run->next->stringRange.location == first &&
        run->next->stringRange.length) {
      run = run->next;
    } else if (const PLIndex next = FindRunWithCharIndex(first); Holds(next, first)) {
      run = &RunAt(next);
    } else {
      break;
    }
    // A line that is full still has room for its end, for invisible characters and for hanging punctuation.
    const Break further = run->FindBreak(first, std::max(width - found.width, 0.0), *fStream, tabs);
    if (const uint8_t refusal = accepts && further.count > 0 ? accepts(first) : 0) {
      found.flags |= refusal;
      break;
    }
    found = {found.flags | further.flags, first + further.count - start, found.width + further.width};
  }
  if (start + found.count >= end) found.flags |= kBreakNowhere;
  return found;
}

// For lines that are put together from parts of others, where it does not matter whether clusters are cut.
PLIndex TRun::CountCharsInWidth(PLRange range, double width, int direction) const {
  const PLIndex start = std::max(range.location, stringRange.location);
  const PLIndex end = std::min(range.end(), stringRange.end());
  if (start >= end || GlyphCount() == 0) return 0;
  const double room = width + LineBreakEpsilon();
  double used = 0;
  if (direction >= 0) {
    TextOrder at(*this, start);
    for (; at.HasGlyph() && at.Character() < end; at.Next()) {
      const double advance = storageRange.AdvanceWidthAt(at.Glyph());
      if (!(used + advance - storageRange.GetInterGlyphsExtraSpace(at.Glyph()) <= room)) break;
      used += advance;
    }
    return std::clamp(at.Character(), start, end) - start;
  }
  PLIndex first = end;
  for (TextOrder at(*this, end - 1); at.HasGlyph() && first > start; at.Previous()) {
    used += storageRange.AdvanceWidthAt(at.Glyph());
    if (!(used <= room)) break;
    first = at.Character();
  }
  return first < start ? 0 : end - first;
}
