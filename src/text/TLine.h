// A line: runs in visual order, linked among themselves in logical order.
#pragma once

#include <quillet/QLLine.h>

#include <memory>
#include <optional>
#include <vector>

#include "core/TCharStream.h"
#include "core/TInlineVector.h"
#include "text/TRun.h"

class TBidiLevelsProvider;
class TDecoratorObserver;
struct TLineDrawContext;
using QLLine = struct __QLLine;

class TLine {
 public:
  enum Flags : uint32_t {
    // Those of the low half are what a filled line must be finished for.
    kLineBidi = 0x1,
    kLineTabs = 0x2,
    kLineBrokenRuns = 0x4,
    kLineRightToLeftParagraph = 0x8,
    kLineSpecialWidths = 0x10,
    kLineRuby = 0x20,
    kLineNeedsFinishing = 0x3F,

    kLineMovable = 0x10000,  // assignment takes the runs over in place of copying them
    kLineTransformed = 0x20000,
    kLineTracking = 0x40000,
    kLineDeletedGlyphs = 0x80000,
    kLineScriptMetrics = 0x100000,
    kLineGlyphFixups = 0x200000,
    kLineOutOfStringOrder = 0x400000,
    kLineVisualOrder = 0x800000,
    kLineVertical = 0x1000000,
    kLineComposition = 0x2000000,
    kLineBackgrounds = 0x4000000,
    kLineIntegerMetrics = 0x80000000,

    kLineKeptFlags = kLineRightToLeftParagraph | kLineMovable | kLineGlyphFixups | kLineOutOfStringOrder |
                     kLineVisualOrder | kLineVertical,
  };
  using TokenHandler = QLLineTruncationTokenHandler;
  struct TruncationInfo {
    double width;
    QLLineTruncationType type;
    TPLRef<QLLine> token;  // null when a handler makes it
    TokenHandler tokenHandler;
  };
  struct JustificationInfo {
    double factor;
    double width;
    uint64_t options;
  };
  struct CaretInfo {
    double offset;
    PLIndex character;
    bool isLeadingEdge;
    bool isRightEdge;
  };

  explicit TLine(std::shared_ptr<const TCharStream> stream);
  explicit TLine(const PLArray* runs);
  TLine(const TLine&) = delete;
  TLine& operator=(const TLine& other);  // copies the runs (LineCopying.cpp)
  TLine& operator=(TLine&& other);       // takes them over from a movable line
  virtual ~TLine();

  void ClearLine();
  void ResetLine(const TCharStream& stream);  // (typesetting/LineReset.cpp)

  // --- The run list
  PLIndex RunCount() const { return PLIndex(fRuns.size()); }
  QLRun* RunObjectAt(PLIndex index) const { return fRuns[size_t(index)]; }
  TRun& RunAt(PLIndex index) const { return fRuns[size_t(index)]->run(); }
  TRun* FirstRun() const { return fFirstRun; }  // in string order
  TRun* LastRun() const { return fLastRun; }
  void SetRunArray(const PLArray* runs);
  void AppendRun(TPLRef<QLRun> run);
  void InsertRun(PLIndex index, QLRun* run);
  QLRun* InsertPartialRun(PLIndex index, const QLRun* run, PLRange range);
  void InsertLastRun(PLIndex index, TPLRef<QLRun> run);
  void ReplaceRun(PLIndex index, TPLRef<QLRun> run);
  void ReplaceRun(PLIndex index, TLine&& runs);
  void SimpleRunDelete(PLIndex index);
  void DeleteRun(PLIndex index);
  void DeleteInvisibleRuns(const TRun& kept);  // those whose glyphs are all deleted, but for one
  void DetachRun(PLIndex index);               // its glyphs become its own
  void DetachRuns();
  bool SplitRun(PLIndex index, PLIndex characters, TRun::SubrangingStyle style);
  bool AbsorbRunFollowing(PLIndex index);
  bool AttachToPreviousRun(PLIndex index, PLIndex characters);

  // --- Order and bidi levels
  void LinkRuns();
  void LinkRunsWithOrder(TInlineVector<PLIndex, 30>& order);
  void LinkRunsAsIn(const TLine& source);  // which they were taken from, in its order
  PLIndex SetLevelRange(PLRange range, uint8_t level, TRun::SubrangingStyle style);
  void ReverseRuns(PLRange runs);
  void RotateRuns(PLIndex first, PLIndex middle, PLIndex last);  // brings those from `middle` on to the front
  int SeparateCharWithGlyphIndex(PLIndex* runIndex, PLIndex glyph);  // the number of runs added

  // --- Looking up
  PLIndex FindRunWithCharIndex(PLIndex character) const;
  const TAttributes* GetAttributesAtCharIndex(PLIndex character) const;
  PLRange GetIndivisibleRange(PLIndex character) const;  // of its ruby base, else its own
  PLIndex GetNonDeletedGlyphCount() const;
  const PLArray* GetRunPLArray() const;
  const TCharStream* Stream() const { return fStream.get(); }
  const std::shared_ptr<const TCharStream>& SharedStream() const { return fStream; }
  PLRange StringRange() const { return fStringRange; }
  void SetStringRange(PLRange range) { fStringRange = range; }
  double Width() const { return fWidth; }
  double Ascent() const { return fAscent; }
  double Descent() const { return fDescent; }
  double Leading() const { return fRuns.empty() ? 0 : fLeading; }
  void SetHeights(double ascent, double descent) {  // as the style of the paragraph wants them
    fAscent = ascent;
    fDescent = descent;
  }
  struct BackgroundHeights {
    double ascent, descent;
  };
  // Those of the frame's lines meet, though their heights are rounded.
  void SetBackgroundHeights(BackgroundHeights heights) { fBackgroundHeights = heights; }
  BackgroundHeights GetBackgroundHeights() const {
    return fBackgroundHeights.value_or(BackgroundHeights{fAscent, fDescent});
  }
  void CopyHeights(const TLine& source) {
    SetHeights(source.fAscent, source.fDescent);
    fBackgroundHeights = source.fBackgroundHeights;
  }
  PLIndex GlyphCount() const { return fGlyphCount; }
  uint32_t LineFlags() const { return fFlags; }
  bool Has(Flags flag) const { return fFlags & flag; }
  void SetFlag(Flags flag, bool on = true) { fFlags = on ? fFlags | flag : fFlags & ~flag; }
  std::optional<double> FillOffset() const { return fFillOffset; }
  const TruncationInfo* GetTruncationInfo() const { return fTruncationInfo.get(); }
  void SetTruncationInfo(double width, QLLineTruncationType type, const QLLine* token, TokenHandler handler);

  const std::optional<JustificationInfo>& GetJustificationInfo() const { return fJustificationInfo; }
  void SetJustificationInfo(const JustificationInfo& info) { fJustificationInfo = info; }

  bool operator==(const TLine& other) const;
  TPLRef<DRPath> CopyPath() const;
  TPLRef<PLString> DebugDescription() const;
  TPLRef<PLDictionary> CopyDescriptionDictionary(uint32_t options) const;

  // --- Deleting across runs
  void DeleteChars(PLIndex count, const PLIndex* characters);
  void DeleteGlyphs(PLIndex firstRun, PLIndex count, const PLIndex* glyphs);

  // --- Keeping up with the runs (LineMetrics.cpp)
  void InsertedGlyphs(PLIndex count) { fGlyphCount += count; }
  void UpdateCachedMetricsForRun(TRun& run);
  void SyncWithRuns();

  // --- Copying (LineCopying.cpp) and finishing (typesetting/)
  void CopyStringRange(const TLine& source, PLRange range);
  double UpdateWidth(double offset);
  void DoGlyphFixups();

  // How much of the line from the start on fits (typesetting/WidthSearch.cpp).
  Break FindWidthOverflow(PLIndex start, double width, TabMeasurementBehavior tabs,
                          const BreakAcceptance& accepts = {}) const;

  // --- Drawing, at the text position of the context (drawing/)
  void DrawGlyphs(DRContext* context) const;  // with the backgrounds
  // All backgrounds come before the text: a glyph may reach over that of its neighbour.
  void DrawBackgrounds(DRContext* context) const;
  void DrawForeground(DRContext* context) const;
  // With other attributes for parts of the text. With an observer, only that hears of the decorations.
  void DrawGlyphsWithAttributeOverrides(const TLineDrawContext& drawing,
                                        const QLAttributeOverrides& overrides,
                                        const TDecoratorObserver* observer) const;

  // --- Geometry (geometry/). The line begins at 0; what hangs over its margin lies left of that.
  DRRect GetBounds(uint64_t options) const;                         // of QLLineBoundsOptions
  DRRect GetImageBounds(DRContext* context, PLRange glyphs) const;  // the context may be null
  double GetPenOffsetForFlush(double factor, double width) const;
  double GetWidthOfRuns(PLIndex count) const;  // of the first ones from the left
  void CachePositions() const;

  // --- Hanging punctuation, and white space at the ends (LineHangers.cpp, Whitespace.cpp)
  // The options may be null: then each paragraph has its own.
  std::pair<PLIndex, double> GetLeftHangersGlyphCountAndWidth(const uint64_t* options) const;
  std::pair<PLIndex, double> GetRightHangersGlyphCountAndWidth(const uint64_t* options) const;
  std::pair<PLIndex, double> GetLeftPartialHangingGlyphCountAndWidth(const uint64_t* options) const;
  std::pair<PLIndex, double> GetRightPartialHangingGlyphCountAndWidth(const uint64_t* options) const;
  double GetLeftHangingWidth() const { return GetLeftHangersGlyphCountAndWidth(nullptr).second; }
  // What hangs of that without ink: the blank sides of CJK punctuation, and tracking.
  struct BlankEnds {
    double left, right;
  };
  BlankEnds GetBlankEnds() const;
  double GetHangingWidth() const;         // at both ends, without white space
  double GetHangingWidthAtStart() const;  // of the text
  std::pair<PLIndex, double> GetLeftWhitespaceGlyphCountAndWidth() const;
  std::pair<PLIndex, double> GetRightWhitespaceGlyphCountAndWidth() const;
  TRun::Whitespace GetTrailingWhitespace() const;
  void SetTrailingWhitespaceLevel(uint8_t level);  // and its place, when the line has its visual order
  std::pair<PLRange, double> GetVisibleGlyphRangeAndWidth() const;  // without white space at the end
  PLRange GetUnanchoredGlyphRange(PLRange glyphs) const;            // those that no tab holds in place

  // --- Clusters and carets (GlyphClusters.cpp, CaretList.cpp, CaretOffsets.cpp, CaretPaths.cpp)
  // The glyph cluster of one character, and all characters that they stand for.
  struct Cluster {
    PLRange characters;
    PLRange glyphs;  // of the line, from the left
    double width;
    bool isRightToLeft;
  };
  Cluster GetClusterRange(const TCharStream& text, PLIndex character,
                          PLStringCharacterClusterType type) const;
  Cluster GetClusterRange(const TCharStream& text, PLIndex run, PLIndex glyphsBefore, PLIndex character,
                          PLStringCharacterClusterType type) const;
  const std::vector<CaretInfo>& GetCarets() const;  // from the left, two by two
  struct Offsets {
    double primary;
    double secondary;  // another one at a bidi boundary
  };
  Offsets CharIndexToOffsets(PLIndex character) const;
  PLIndex PositionToCharIndex(DRPoint position) const;
  TPLRef<DRPath> CopyCaretPath(PLIndex character) const;
  TPLRef<DRPath> CopyHighlightPath(PLRange characters) const;

  // --- Uncombined marks (UncombinedMarks.cpp)
  PLRange GetNextUncombinedCharRange(PLIndex from, bool* hasBase, int* direction) const;
  bool GetMappedCharsInRange(PLRange range, TInlineVector<PLIndex, 30>& characters) const;

 protected:
  friend class TTypesetter;

  std::shared_ptr<const TCharStream> fStream;
  std::shared_ptr<TBidiLevelsProvider> fGivenLevels;  // of all the text, when the client gave some
  TInlineVector<TPLRef<QLRun>, 3> fRuns;
  PLRange fStringRange;
  TRun* fFirstRun = nullptr;
  TRun* fLastRun = nullptr;
  double fWidth = 0;
  double fAscent = 0;
  double fDescent = 0;
  double fLeading;  // the lowest double while no run was counted
  mutable std::atomic<PLIndex> fRunHint{0};
  PLIndex fGlyphCount = 0;
  uint32_t fFlags = kLineMovable;
  TPublished<TPLRef<PLArray>> fRunArray;
  std::optional<BackgroundHeights> fBackgroundHeights;
  std::optional<double> fFillOffset;
  std::unique_ptr<TruncationInfo> fTruncationInfo;
  std::optional<JustificationInfo> fJustificationInfo;
  TPublished<std::unique_ptr<std::vector<CaretInfo>>> fCarets;

 private:
  void DrawTransformedGlyphs(DRContext* context) const;

  void Hold(QLRun& run);
  void Release(QLRun& run);
  bool IsLinked() const { return fFirstRun; }
  void TieBefore(const TRun& run, TRun* other);
  void TieBehind(const TRun& run, TRun* other);
  void Unlink(QLRun& run);
  void LinkLastRun(TRun& run);
  void LinkRunBefore(TRun& run, TRun& next);
  void LinkInPlaceOf(TRun& old, TRun& first, TRun& last);
  TRun* Neighbour(const TRun& run, int direction) const;
  bool BequeathCharacters(TRun& run);
  TRun::Whitespace GetWhitespaceAtEndOfText() const;
  bool Holds(PLIndex index, PLIndex character) const;
  PLIndex SearchRunWithCharIndex(PLIndex character, PLIndex hint) const;
  void SetLevel(PLIndex index, uint8_t level, TRun::SubrangingStyle style);
  void CopyMeasures(const TLine& source);
  void CopyRuns(const TLine& source, PLRange range);
  void RemoveSpaceAtEnds();
  PLRange FindRunsNear(PLRange characters) const;
  void CopyRunsInTheirOrder(const TLine& source);
  bool LinkRunsByText();
};

template <>
struct TPLTraits<TLine> {
  static constexpr PLType kType{"QLLine"};
  static constexpr TPLForwards kForwards{.equality = true, .hash = false, .description = true};
};
struct __QLLine final : TPLBase<TLine> {
  using TPLBase::TPLBase;
};
