// The glyph cluster of a character: its grapheme cluster, widened by ligatures and by reordered glyphs.
#include <algorithm>
#include <optional>
#include <tuple>

#include "core/TCharStreamIterator.h"
#include "platform/system/Program.h"
#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

// A few stretches of characters, in their order and with something between them.
class CoveredCharacters {
 public:
  void Add(PLRange range) {
    auto first = std::lower_bound(fRanges.begin(), fRanges.end(), range.location,
                                  [](PLRange r, PLIndex location) { return r.end() < location; });
    auto last = first;
    while (last != fRanges.end() && last->location <= range.end()) range = PLRangeUnion(range, *last++);
    fRanges.insert(fRanges.erase(first, last), range);
  }
  bool Covers(PLRange range) const {
    return std::any_of(fRanges.begin(), fRanges.end(),
                       [=](PLRange r) { return r.location <= range.location && r.end() >= range.end(); });
  }

 private:
  TInlineVector<PLRange, 4> fRanges;
};

class ClusterSearch {
 public:
  ClusterSearch(const TLine& line, const TCharStream& text, PLStringCharacterClusterType type)
      : fLine(line), fText(text), fUnits(text), fType(type) {}

  // From the first character of the cluster: its glyph comes first, wherever shaping put those of the others.
  TLine::Cluster Find(PLIndex run, PLIndex glyphsBefore, PLIndex character) {
    const PLRange wanted = ClusterAt(character);  // none for a hyphen behind the line's text
    for (PLIndex start = wanted.length ? wanted.location : character;; start = fFound.characters.location) {
      const PLIndex first = start == character ? run : fLine.FindRunWithCharIndex(start);
      PLIndex glyphsBeforeFirst = glyphsBefore;
      for (PLIndex i = first; i < run; ++i) glyphsBeforeFirst -= fLine.RunAt(i).GlyphCount();
      for (PLIndex i = run; i < first; ++i) glyphsBeforeFirst += fLine.RunAt(i).GlyphCount();
      FindBackFrom(first, glyphsBeforeFirst, start);
      // What follows is gone through only once: a cluster may be as long as the line.
      if (fFound.characters.location >= start) Complete();
      if (fFound.characters.location < start) continue;
      if (!fFound.characters.contains(character)) break;
      return fFound;
    }
    FindBackFrom(run, glyphsBefore, character);
    Complete();
    return fFound;
  }

 private:
  struct Place {
    PLIndex run;
    PLIndex glyph;
  };

  PLRange ClusterAt(PLIndex character) {
    if (!fLastCluster.contains(character)) {
      fLastCluster = PLRangeIntersection(fText.GetClusterRangeAtIndex(character, fType), fLine.StringRange());
    }
    return fLastCluster;
  }

  void FindBackFrom(PLIndex run, PLIndex glyphsBefore, PLIndex character) {
    const TRun& first = fLine.RunAt(run);
    fFound = {{character, 1}, {glyphsBefore, 0}, 0, first.IsRightToLeft()};
    fStart = fLast = {run, 0};
    if (first.GlyphCount() == 0) return;
    fWanted = ClusterAt(character);
    fStart.glyph = fLast.glyph = first.GetGlyphIndexForCharIndex<true>(character);
    // A character without a glyph of its own goes with the nearest one.
    const PLRange ofGlyph = CharactersOf(fStart);
    const PLRange characters = ofGlyph.length ? PLRangeUnion(ofGlyph, {character, 1}) : PLRange{character, 1};
    if (fWanted.length == 0) fWanted = characters;
    WantAllOf(characters);
    fFound = {characters, {glyphsBefore + fStart.glyph, 1}, GetStartWidth(), first.IsRightToLeft()};
    fCovered = {};
    fCovered.Add(characters);

    ExtendBackward();
  }
  void Complete() {
    if (RunOf(fStart).GlyphCount() == 0) return;
    ExtendForward();
    CorrectWidth();
  }

  const TRun& RunOf(Place place) const { return fLine.RunAt(place.run); }
  uint32_t PropsOf(Place place) const { return RunOf(place).storageRange.PropsAt(place.glyph); }
  double AdvanceOf(Place place) const { return RunOf(place).storageRange.AdvanceWidthAt(place.glyph); }
  double ExtraSpaceOf(Place place) const {
    return RunOf(place).storageRange.GetInterGlyphsExtraSpace(place.glyph);
  }
  bool IsDeletedMark(Place place) const {
    constexpr uint32_t kDeletedMark = kGlyphDeleted | kGlyphFormerMark;
    return (PropsOf(place) & kDeletedMark) == kDeletedMark;
  }

  PLRange CharactersOf(Place place) {
    const TStorageRange& glyphs = RunOf(place).storageRange;
    PLIndex index = glyphs.StringIndexAt(place.glyph);
    PLRange characters{index, glyphs.AttachmentCountAt(place.glyph) + 1};
    if (characters.length == 1) fUnits.GetFullChar(index, &characters);
    return PLRangeIntersection(characters, fLine.StringRange());
  }

  // To the glyph of earlier or later text, as long as text in the same direction goes on. Where shaping has
  // reordered runs, that is all text at the same level.
  bool Step(Place& place, int direction) const {
    const int step = fFound.isRightToLeft ? -direction : direction;
    place.glyph += step;
    if (place.glyph >= 0 && place.glyph < RunOf(place).GlyphCount()) return true;
    const TRun& from = RunOf(place);
    place.run += step;
    if (place.run < 0 || place.run >= fLine.RunCount()) return false;
    const TRun& to = RunOf(place);
    place.glyph = step > 0 ? 0 : to.GlyphCount() - 1;
    const bool isReordered =
        fLine.Has(TLine::kLineOutOfStringOrder) && to.storageRange.Level() == from.storageRange.Level();
    const bool isNext = isReordered || (direction < 0 ? from.previous == &to : to.previous == &from);
    return isNext && to.GlyphCount() > 0 && to.IsRightToLeft() == fFound.isRightToLeft;
  }

  // A glyph may stand for characters of two clusters, as in ligatures.
  void WantAllOf(PLRange characters) {
    if (characters.location >= fWanted.location && characters.end() <= fWanted.end()) return;
    const PLRange clusters = fText.GetClusterRangeForRange(characters, fType);
    fWanted = PLRangeUnion(fWanted, PLRangeIntersection(clusters, fLine.StringRange()));
  }

  void Include(Place place, PLRange characters, int direction) {
    fCovered.Add(characters);
    fFound.characters = PLRangeUnion(fFound.characters, characters);
    fFound.width += AdvanceOf(place);
    ++fFound.glyphs.length;
    if ((direction < 0) != fFound.isRightToLeft) --fFound.glyphs.location;
  }

  // Earlier clusters stay out, unless a mark was deleted here whose base they are.
  void ExtendBackward() {
    bool lacksBase = IsDeletedMark(fStart);
    PLIndex reach = RunOf(fStart).stringRange.location;
    for (Place place = fStart; Step(place, -1);) {
      reach = std::min(reach, RunOf(place).stringRange.location);
      const PLRange characters = CharactersOf(place);
      if (characters.length == 0) break;
      bool isBase = false;
      if (!PLRangesOverlap(characters, fWanted)) {
        const PLRange cluster = fText.GetClusterRangeForRange(characters, fType);
        isBase = cluster.end() <= fWanted.location;
        if (isBase && !(lacksBase && cluster.end() == fWanted.location)) break;
      }
      WantAllOf(characters);
      lacksBase = isBase && IsDeletedMark(place);
      Include(place, characters, -1);
    }
    // Characters in the other direction are out of reach: no later glyph will stand for them.
    if (fWanted.location < reach && reach < fWanted.end()) fWanted = {reach, fWanted.end() - reach};
  }

  // Later clusters are taken in as long as some of the wanted characters have no glyph yet. None of them
  // stays when there is no such glyph further on.
  void ExtendForward() {
    std::optional<std::pair<TLine::Cluster, Place>> own;
    for (Place place = fStart; Step(place, 1);) {
      const PLRange characters = CharactersOf(place);
      if (characters.length == 0) break;
      if (PropsOf(place) & kGlyphDeleted) {
        fWanted = PLRangeUnion(fWanted, characters);
      } else {
        if (!PLRangesOverlap(characters, fWanted)) {
          const PLRange cluster = fText.GetClusterRangeForRange(characters, fType);
          if (!PLRangesOverlap(cluster, fWanted)) {
            if (fCovered.Covers(fWanted)) break;
            if (!own) own.emplace(fFound, fLast);
          }
        }
        WantAllOf(characters);
        fLast = place;
      }
      Include(place, characters, 1);
    }
    if (own && !fCovered.Covers(fWanted)) std::tie(fFound, fLast) = *own;
  }

  // --- The width is that of the cluster by itself, without kerning to the next one or added space.

  double GetStartWidth() const {
    const bool keepsSpace = PropsOf(fStart) & (kGlyphTab | kGlyphSpacedForCJK);
    return AdvanceOf(fStart) - (keepsSpace ? 0 : ExtraSpaceOf(fStart));
  }

  void CorrectWidth() {
    constexpr uint32_t kWithOwnWidth = kGlyphTab | kGlyphLineBreak | kGlyphDeleted | kGlyphCombiningMark |
                                       kGlyphFormerMark | kGlyphSpacedForCJK;
    const TRun& run = RunOf(fLast);
    // As at the end of a justified line.
    const bool isCollapsed = (PropsOf(fLast) & kGlyphWhitespace) && AdvanceOf(fLast) == 0;
    if (!run.attributes.Has(TAttributes::kHasRunDelegate) && !(PropsOf(fLast) & kWithOwnWidth) &&
        !isCollapsed) {
      double kern;
      if (BeginsCluster(fLast) && !run.Font().GetFeatureSettings().GetSettings()) {
        fFound.width += NominalAdvanceOf(fLast) - (AdvanceOf(fLast) - ExtraSpaceOf(fLast));
      } else if (run.attributes.GetKernSetting(&kern) && kern != 0) {
        // Joined letters grow by kashidas, or not at all.
        const double added = AdvanceOf(fLast) - NominalAdvanceOf(fLast);
        fFound.width -= std::clamp(added, std::min(kern, 0.0), std::max(kern, 0.0));
        if (!(fFound.width >= 0)) fFound.width = 0;
      }
    }
    if (fLast.glyph != run.GlyphCount() - 1) return;
    const auto original = run.storageRange.GetOriginalFinalAdvanceWidth();
    if (original && FeatureEnabled("FullWidthFinalCJKPunctuation")) fFound.width = *original;
  }

  bool BeginsCluster(Place place) {
    constexpr auto kComposed = PLStringCharacterClusterType::ComposedCharacter;
    const PLIndex index = RunOf(place).storageRange.StringIndexAt(place.glyph);
    if (fType == kComposed) return ClusterAt(index).location == index;
    const PLRange cluster = fText.GetClusterRangeAtIndex(index, kComposed);
    return PLRangeIntersection(cluster, fLine.StringRange()).location == index;
  }

  double NominalAdvanceOf(Place place) const {
    const TRun& run = RunOf(place);
    const uint16_t glyph = run.storageRange.GlyphAt(place.glyph);
    const auto orientation =
        PropsOf(place) & kGlyphHorizontalAdvance ? kQLFontOrientationHorizontal : kQLFontOrientationDefault;
    double advance = 0;
    run.Font().GetUnsummedAdvancesForGlyphs(&glyph, &advance, AdvanceStride::Widths, 1, orientation,
                                            run.attributes.GetRenderingStyle());
    return advance;
  }

  const TLine& fLine;
  const TCharStream& fText;
  TCharStreamIterator fUnits;
  const PLStringCharacterClusterType fType;

  PLRange fLastCluster;        // of the text, within the line
  PLRange fWanted;             // characters that belong together
  CoveredCharacters fCovered;  // those of them, and others, that have glyphs in the cluster
  Place fStart;
  Place fLast;  // of the visible glyphs
  TLine::Cluster fFound;
};

}  // namespace

TLine::Cluster TLine::GetClusterRange(const TCharStream& text, PLIndex character,
                                      PLStringCharacterClusterType type) const {
  const PLIndex run = FindRunWithCharIndex(character);
  if (run >= RunCount()) return {{character, 1}, {}, 0, false};
  PLIndex glyphsBefore = 0;
  for (PLIndex i = 0; i < run; ++i) glyphsBefore += RunAt(i).GlyphCount();
  return GetClusterRange(text, run, glyphsBefore, character, type);
}

TLine::Cluster TLine::GetClusterRange(const TCharStream& text, PLIndex run, PLIndex glyphsBefore,
                                      PLIndex character, PLStringCharacterClusterType type) const {
  return ClusterSearch(*this, text, type).Find(run, glyphsBefore, character);
}
