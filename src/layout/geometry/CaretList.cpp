// The caret positions of a line: at both edges of each grapheme cluster, and between the components of
// ligatures.
#include <algorithm>
#include <numeric>
#include <optional>

#include "core/TCharStreamIterator.h"
#include "platform/plinth/PLCharacterSet.h"
#include "text/LineText.h"
#include "text/Ranges.h"
#include "text/TLine.h"

namespace {

constexpr auto kCursor = PLStringCharacterClusterType::CursorMovement;

// The carets of one cluster, in visual order. The left one of a right-to-left cluster is its trailing edge.
struct CaretPair {
  TLine::CaretInfo left;
  TLine::CaretInfo right;
  PLIndex glyph;  // the first from the left

  CaretPair(PLRange characters, double leftEdge, double rightEdge, const TLine::Cluster& cluster)
      : left{leftEdge, characters.location, true, false},
        right{rightEdge, characters.end() - 1, false, true},
        glyph(cluster.glyphs.location) {
    if (!cluster.isRightToLeft) return;
    std::swap(left.character, right.character);
    std::swap(left.isLeadingEdge, right.isLeadingEdge);
  }
};

// The components of a ligature, in logical order, and the carets between them, from the left.
struct LigatureParts {
  TInlineVector<PLRange, 8> characters;
  TInlineVector<double, 8> edges;
};

// As letters of Syriac and Mongolian do.
bool JoinsSideBySide(char32_t character) {
  const int32_t type = u_getIntPropertyValue(UChar32(character), UCHAR_JOINING_TYPE);
  return type == U_JT_DUAL_JOINING || type == U_JT_LEFT_JOINING || type == U_JT_RIGHT_JOINING;
}

class CaretListMaker {
 public:
  explicit CaretListMaker(const TLine& line) : fLine(line), fUnits(*line.Stream()) { PlaceGlyphs(); }

  std::vector<TLine::CaretInfo> Make() {
    const PLIndex end = fLine.StringRange().end();
    for (PLIndex next = fLine.StringRange().location; next < end;) {
      const PLIndex run = fLine.FindRunWithCharIndex(next);
      if (run >= fLine.RunCount()) break;
      const TLine::Cluster cluster =
          fLine.GetClusterRange(*fLine.Stream(), run, fFirstGlyphs[size_t(run)], next, kCursor);
      next = cluster.characters.end();
      if (cluster.glyphs.length == 0) continue;
      if (cluster.isRightToLeft != fIsRightToLeft) FinishStretch();
      fIsRightToLeft = cluster.isRightToLeft;
      AddCluster(cluster);
    }
    FinishStretch();
    std::ranges::stable_sort(fPairs, {}, &CaretPair::glyph);
    JoinNeighbours();

    std::vector<TLine::CaretInfo> carets;
    carets.reserve(2 * fPairs.size());
    for (const CaretPair& pair : fPairs) carets.insert(carets.end(), {pair.left, pair.right});
    return carets;
  }

 private:
  void PlaceGlyphs() {
    fEdges.reserve(size_t(fLine.GlyphCount()));
    double x = -fLine.GetLeftHangingWidth();
    for (PLIndex i = 0; i < fLine.RunCount(); ++i) {
      const TRun& run = fLine.RunAt(i);
      fFirstGlyphs.push_back(PLIndex(fEdges.size()));
      x += run.InitialAdvance().width;
      for (PLIndex glyph = 0; glyph < run.GlyphCount(); ++glyph) {
        fEdges.push_back(x);
        x += run.storageRange.AdvanceWidthAt(glyph);
      }
    }
  }

  // Text in one direction goes into the list from its left.
  void FinishStretch() {
    if (fIsRightToLeft) std::reverse(fPairs.begin() + fStretch, fPairs.end());
    fStretch = PLIndex(fPairs.size());
  }

  void AddCluster(const TLine::Cluster& cluster) {
    const double left = fEdges[size_t(cluster.glyphs.location)] + ShiftOf(cluster);
    const double right = left + WidthOf(cluster);
    const auto parts = cluster.characters.length > 1 ? FindParts(cluster) : std::nullopt;
    if (!parts) {
      fPairs.emplace_back(cluster.characters, left, right, cluster);
      if (PLIndex(fPairs.size()) - fStretch > 1 && IsLetterWithoutWidth(cluster))
        ShareWidthOfPreviousLetter();
      return;
    }
    const size_t count = parts->characters.size();
    for (size_t i = 0; i < count; ++i) {
      const size_t fromLeft = cluster.isRightToLeft ? count - 1 - i : i;
      fPairs.emplace_back(parts->characters[i], fromLeft == 0 ? left : left + parts->edges[fromLeft - 1],
                          fromLeft == count - 1 ? right : left + parts->edges[fromLeft], cluster);
    }
  }

  // A space reaches to the next letter, however wide justification has made it, but for letter-spacing.
  double WidthOf(const TLine::Cluster& cluster) const {
    if (cluster.glyphs.length != 1) return cluster.width;
    const auto [run, glyph] = GlyphAt(cluster.glyphs.location);
    const bool isSpace = run->storageRange.PropsAt(glyph) & kGlyphWhitespace &&
                         !run->attributes.Has(TAttributes::kHasRunDelegate);
    if (!isSpace) return cluster.width;
    const double width = run->storageRange.AdvanceWidthAt(glyph);
    double spacing = 0;
    run->attributes.GetKernSetting(&spacing);
    return width > 0 ? std::max(width - spacing, 0.0) : 0;
  }

  // Some fonts draw lam-alef with two glyphs, and give all of its width to lam.
  bool IsLetterWithoutWidth(const TLine::Cluster& cluster) const {
    constexpr uint32_t kNoLetter = kGlyphCombiningMark | kGlyphFormerMark | kGlyphDeleted | kGlyphWhitespace;
    if (!cluster.isRightToLeft || cluster.width != 0) return false;
    const auto [run, glyph] = GlyphAt(cluster.glyphs.end() - 1);
    return !run->attributes.Has(TAttributes::kHasRunDelegate) &&
           !(run->storageRange.PropsAt(glyph) & kNoLetter);
  }
  void ShareWidthOfPreviousLetter() {
    CaretPair &previous = fPairs.end()[-2], &letter = fPairs.back();
    letter.left.offset = previous.left.offset;
    letter.right.offset = previous.left.offset = std::midpoint(previous.left.offset, previous.right.offset);
  }

  // Kerning in right-to-left text moves the letter and shortens its advance by as much.
  double ShiftOf(const TLine::Cluster& cluster) const {
    constexpr uint32_t kNoLetter = kGlyphCombiningMark | kGlyphFormerMark | kGlyphDeleted;
    for (PLIndex i = cluster.glyphs.end(); cluster.isRightToLeft && i-- > cluster.glyphs.location;) {
      const auto [run, glyph] = GlyphAt(i);
      if (!(run->storageRange.PropsAt(glyph) & kNoLetter)) return run->storageRange.OriginAt(glyph).x;
    }
    return 0;
  }

  // Nothing stands between the edges of two neighbours, so they share one, halfway. A character without
  // width stays in its place.
  void JoinNeighbours() {
    for (size_t i = 1; i < fPairs.size(); ++i) {
      const CaretPair& pair = fPairs[i];
      if (pair.left.character == pair.right.character && pair.left.offset == pair.right.offset)
        fPairs[i - 1].right.offset = pair.left.offset;
    }
    for (size_t i = 1; i < fPairs.size(); ++i) {
      double& a = fPairs[i - 1].right.offset;
      double& b = fPairs[i].left.offset;
      a = b = std::max(std::midpoint(a, b), fPairs[i - 1].left.offset);
    }
  }

  // --- Ligatures. Nothing when the glyphs don't tell their components.

  std::optional<LigatureParts> FindParts(const TLine::Cluster& cluster) {
    LigatureParts parts;
    if (!SplitCharacters(cluster.characters, parts.characters)) return {};
    bool canBeSplitEvenly = true;
    const PLIndex count = CountLetters(cluster, parts.characters, &canBeSplitEvenly);
    if (count <= 1 || count != PLIndex(parts.characters.size())) return {};
    PLRange& last = parts.characters.back();
    last.length = cluster.characters.end() - last.location;
    if (!FindEdges(cluster, count, canBeSplitEvenly, parts.edges)) return {};
    return parts;
  }

  bool SplitCharacters(PLRange characters, TInlineVector<PLRange, 8>& letters) const {
    for (PLIndex next = characters.location; next < characters.end();) {
      const PLRange letter =
          PLRangeIntersection(fLine.Stream()->GetClusterRangeAtIndex(next, kCursor), fLine.StringRange());
      if (!letter.contains(next)) return false;
      letters.push_back(letter);
      next = letter.end();
    }
    return true;
  }

  // Marks and joiners are no components of their own. Stacked components, as in Indic conjuncts, have no
  // carets between them.
  PLIndex CountLetters(const TLine::Cluster& cluster, TInlineVector<PLRange, 8>& letters,
                       bool* canBeSplitEvenly) {
    static const PLCharacterSet& marks = *PLCharacterSetGetPredefined(PLPredefinedSet::NonBase);
    static const PLCharacterSet& controls = *PLCharacterSetGetPredefined(PLPredefinedSet::ControlAndFormat);
    PLIndex count = cluster.glyphs.length;
    const TRun* checked = nullptr;
    for (PLIndex i = 0; i < cluster.glyphs.length; ++i) {
      const auto [run, glyph] =
          GlyphAt(cluster.isRightToLeft ? cluster.glyphs.end() - 1 - i : cluster.glyphs.location + i);
      if (run != checked && !run->IsRangeMonotonic(PLRangeIntersection(cluster.characters, run->stringRange)))
        return 0;
      checked = run;
      if (run->storageRange.PropsAt(glyph) & kGlyphInsertedAsKashida) {
        --count;
        continue;
      }

      PLIndex index = run->storageRange.StringIndexAt(glyph);
      PLRange range;
      const char32_t character = fUnits.GetFullChar(index, &range);
      if (marks.contains(character)) {
        --count;
      } else if (controls.contains(character)) {
        --count;
        if (!letters.empty() && letters.back() == range) letters.pop_back();
      }
      const bool mayBeStacked = (character >= 0x700 && character <= 0x1CFF) ||
                                (character >= 0x2E80 && character <= 0x2FFF) || character >= 0x3100;
      if (mayBeStacked && !JoinsSideBySide(character)) *canBeSplitEvenly = false;
      count -= run->storageRange.AttachmentCountAt(glyph);
      if (count <= 0) return 0;
    }
    return count;
  }

  bool FindEdges(const TLine::Cluster& cluster, PLIndex count, bool canBeSplitEvenly,
                 TInlineVector<double, 8>& edges) const {
    auto [run, glyph] = GlyphAt(cluster.isRightToLeft ? cluster.glyphs.end() - 1 : cluster.glyphs.location);
    while (cluster.isRightToLeft && glyph > 0 && (run->storageRange.PropsAt(glyph) & kGlyphInsertedAsKashida))
      --glyph;
    edges.resize(size_t(count - 1));
    const PLIndex known = std::min(run->Font().GetLigatureCaretPositionsForGlyph(
                                       run->storageRange.GlyphAt(glyph), edges.data(), count - 1),
                                   count - 1);
    std::sort(edges.begin(), edges.begin() + known);
    if (known == count - 1) return true;
    if (!canBeSplitEvenly) return false;
    const double first = known > 0 ? edges[size_t(known - 1)] : 0;
    const double rest = run->storageRange.AdvanceWidthAt(glyph) - first;
    for (PLIndex i = known; i < count - 1; ++i)
      edges[size_t(i)] = first + rest * double(i - known + 1) / double(count - known);
    return true;
  }

  std::pair<const TRun*, PLIndex> GlyphAt(PLIndex glyph) const {
    const auto next = std::upper_bound(fFirstGlyphs.begin(), fFirstGlyphs.end(), glyph);
    const PLIndex run = next - fFirstGlyphs.begin() - 1;
    return {&fLine.RunAt(run), glyph - fFirstGlyphs[size_t(run)]};
  }

  const TLine& fLine;
  TCharStreamIterator fUnits;
  std::vector<double> fEdges;         // the left one of each glyph
  std::vector<PLIndex> fFirstGlyphs;  // of each run
  std::vector<CaretPair> fPairs;
  PLIndex fStretch = 0;  // where the last stretch of text in one direction begins
  bool fIsRightToLeft = false;
};

}  // namespace

const std::vector<TLine::CaretInfo>& TLine::GetCarets() const {
  return *fCarets.get([this] {
    std::vector<CaretInfo> carets;
    if (fGlyphCount == 0) {
      carets = {{0, fStringRange.location, true, false}, {0, fStringRange.end() - 1, false, true}};
    } else if (HasText(*this)) {
      carets = CaretListMaker(*this).Make();
    }
    return std::make_unique<std::vector<CaretInfo>>(std::move(carets));
  });
}
