// A run: glyphs with one set of attributes, as a range of a line's text and a window onto a glyph storage.
//
// Glyph indices count from the window's start, character indices are those of the line's string.
#pragma once

#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "core/TCopiedPtr.h"
#include "core/TPLBase.h"
#include "platform/plinth/PLText.h"
#include "platform/plinth/TPublished.h"
#include "text/Break.h"
#include "text/TAttributes.h"
#include "text/TStorageRange.h"

class TLine;
class TCharStream;
struct DRPath;
using QLRun = struct __QLRun;

enum class QLRubyPosition : uint8_t;

class TRun {
 public:
  // How string indices run along the glyphs.
  enum class GlyphOrder : int32_t {
    Plain = 0,
    Repeats = 1,       // a glyph may repeat the index of its neighbour
    NonMonotonic = 2,  // reordered by shaping
    Broken = 3,        // cut inside a cluster: encoded again before the line is handed out
  };
  enum ShapingBits : uint32_t {
    kHasCombiningMarks = 0x1,
    kShapedWithOpenType = 0x2,
    kShapedWithMorph = 0x4,
    kHasTiedSyllables = 0x8,  // kGlyphTiedToNext tells where they end
  };
  enum class SubrangingStyle : int32_t {
    Window = 0,           // from the first character's glyph to the last one's
    AllGlyphs = 1,        // and each neighbour whose character lies in the range
    BetweenClusters = 2,  // as Window; a cut inside a cluster breaks the run
    AllGlyphsUnchecked = 3,
  };

  // Fields that few runs have.
  struct RareData {
    DRSize initialAdvance;  // before the first glyph
    double crossStreamMinimum = 0;
    double crossStreamMaximum = 0;
    double ascent = -1;  // these three override the font's when above 0
    double descent = -1;
    double leading = -1;
    std::vector<DRSize> stretchFactors;  // a scale for each glyph, or none
    TPLRef<const PLObject> extraObject;  // the hyphen of a hyphen run
    // From here on truncation has dropped the run's text. A token stands for nothing else.
    PLIndex truncatedFrom = std::numeric_limits<PLIndex>::max();

    RareData OfGlyphs(PLRange glyphs) const;
  };

  TRun(PLRange range, _QLGlyphStorage* storage, const TAttributes& attributes);
  TRun(PLRange range, _QLGlyphStorage* storage, const TAttributes& attributes, const QLFont* font);
  TRun(_QLGlyphStorage* storage, PLRange glyphs, const TAttributes& attributes);
  TRun(const TRun& other);
  TRun(const TRun& other, PLRange range, SubrangingStyle style);
  virtual ~TRun();
  TRun& operator=(const TRun&) = delete;

  struct DrawGlyphsAtPositionsConfiguration {
    bool drawsBackground = true;
    const TAttributes* attributes = nullptr;  // null: those of the run
    const PLDictionary* overrides = nullptr;  // that made these attributes
  };

  // --- What special runs do their own way
  virtual TPLRef<PLDictionary> CopyDescriptionDictionary(uint32_t options) const;
  virtual void DrawGlyphs(DRContext* context, PLRange range) const;
  virtual TPLRef<DRPath> CopyPath() const;
  // Positions are those of all glyphs of the run, in text space.
  virtual void DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                                     const DrawGlyphsAtPositionsConfiguration& configuration) const;
  virtual Break FindBreak(PLIndex start, double width, const TCharStream& stream,
                          TabMeasurementBehavior tabs) const;
  virtual double GetAscent() const;
  virtual double GetDescent() const;
  virtual double GetLeading() const;
  virtual std::pair<PLIndex, double> GetLeftWhitespaceGlyphCountAndWidth() const;
  virtual bool CanUpdateWidth() const { return false; }
  virtual double UpdateWidth(TLine*, PLIndex /*runIndex*/, double /*position*/) { return 0; }
  virtual DRRect GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const;
  virtual void CacheGlyphPositions(double& x, double& y) const;
  virtual bool AcceptsOverhang() const { return true; }
  virtual bool IsIndivisible() const { return false; }  // lines are not to end inside it
  virtual TPLRef<DRPath> CopyEncapsulationPath() const { return nullptr; }
  virtual const struct __QLLine* CopyRubyAnnotationLineForPosition(QLRubyPosition) const { return nullptr; }
  virtual void UpdateCachedMetrics() {}

  // --- The run itself
  PLRange StringRange() const { return stringRange; }
  PLRange ShownStringRange() const;  // without what truncation has dropped
  PLIndex GlyphCount() const { return storageRange.Length(); }
  bool IsRightToLeft() const { return storageRange.IsRightToLeft(); }
  const TFont& Font() const { return attributes.Font(); }
  const TFont& FontForHeights() const;
  DRSize InitialAdvance() const { return rareData ? rareData->initialAdvance : DRSize(); }
  double Width() const { return storageRange.Width() + InitialAdvance().width; }
  RareData& EnsureRareData() { return rareData.Ensure(); }
  void NoteCrossStreamPosition(double position);
  void UpdateForOwnOrigins();  // forgets those of glyphs that it has lost
  void AdvanceInitialAdvance(DRSize by);
  void InitStretchFactors();
  PLIndex GetNonDeletedGlyphCount() const;
  bool HasOnlyDeletedGlyphs() const;
  bool operator==(const TRun& other) const;
  TPLRef<PLString> DebugDescription() const;

  // --- From characters to glyphs and back (RunCharacters.cpp, TRun.cpp)
  template <bool withDeleted>
  PLIndex GetGlyphIndexForCharIndex(PLIndex character) const;
  PLIndex FindGlyphIndex(PLIndex character, int direction) const;
  std::pair<PLIndex, PLIndex> ResolveCharIndex(PLIndex character) const;  // character, glyph
  PLIndex GetNextChar(PLIndex character, PLIndex* glyph) const;
  PLIndex GetPrevChar(PLIndex character, PLIndex* glyph) const;
  PLIndex FindNextGlyphIndex(PLIndex character, PLIndex* glyph) const;
  PLIndex FindPrevGlyphIndex(PLIndex character, PLIndex* glyph) const;
  // Whether the glyphs before a place depend on those from it on, which may be in the next run.
  bool IsUnsafeToBreakBefore(PLIndex character, PLIndex glyph) const;
  bool IsUnsafeToBreakBefore(const TRun& following) const;
  bool IsRangeMonotonic(PLRange range) const;
  bool IsReorderedAcross(
      PLIndex character) const;  // glyphs of the text before it lie among those of the rest
  PLRange NormalizeRange(PLRange range, PLIndex* length) const;
  PLIndex GetTrailingBaseChar() const;
  PLRange GetNextUnmappedCharRange(PLIndex from) const;  // length 0: none

  // --- Editing (RunEditing.cpp). Every character stays represented by exactly one glyph.
  // Deleting answers how many characters at the run's start are left for the run before it.
  PLIndex DeleteChars(PLIndex lineStart, PLIndex count, const PLIndex* characters);
  PLIndex DeleteGlyphs(PLIndex lineStart, PLIndex count, const PLIndex* glyphs);
  void IncrementAttachCountForChar(PLIndex character, PLIndex by);
  void TruncateBeginToChar(PLIndex character);
  void TruncateStorageRange(PLRange glyphs);
  // Keeps the characters of a range at one end of the run, whatever the order of the glyphs.
  void TruncateUnorderedEnd(PLRange range, bool keepsStart, const TCharStream& stream,
                            PLStringCharacterClusterType clusters);
  bool AbsorbFollowingRun(const TRun& following);
  void ReverseGlyphs();

  // --- Breaking and whitespace (typesetting/, geometry/)
  // Those at one end of the range: its start, or its end when the direction is below 0.
  PLIndex CountCharsInWidth(PLRange range, double width, int direction) const;
  std::pair<PLIndex, double> GetRightWhitespaceGlyphCountAndWidth() const;
  struct Whitespace {
    PLIndex characters = 0;
    PLIndex glyphs = 0;
    double width = 0;
  };
  Whitespace GetTrailingWhitespace() const;
  // Letters that join grow by kashidas, or not at all, and have no space behind them.
  double GetTrackingAfter(PLIndex glyph) const;
  // Glyphs that may hang over a margin, from the start on and in steps of 1 or -1 (RunHangers.cpp).
  std::pair<PLIndex, double> GetLeftHangersGlyphCountAndWidth(PLIndex start, uint64_t options,
                                                              const TCharStream& stream, int step) const;
  std::pair<PLIndex, double> GetRightHangersGlyphCountAndWidth(PLIndex start, uint64_t options,
                                                               const TCharStream& stream, int step) const;
  // How far a glyph at the margin may hang over it in part. The count is always 0.
  std::pair<PLIndex, double> GetLeftPartialHangingGlyphCountAndWidth(PLIndex glyph, uint64_t options) const;
  std::pair<PLIndex, double> GetRightPartialHangingGlyphCountAndWidth(PLIndex glyph, uint64_t options) const;

  // --- Drawing, for the special runs too (drawing/)
  void DrawGlyphsAtPositionsInternal(DRContext* context, PLRange range, const DRPoint* positions,
                                     const DrawGlyphsAtPositionsConfiguration& configuration) const;
  // The same, a quarter turn to the left and away from the line. An offset of 0 turns nothing.
  void DrawRotatedGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                                    const DrawGlyphsAtPositionsConfiguration& configuration,
                                    double offset) const;
  DRRect GetBackgroundRect(PLRange glyphs) const;  // from the run's place in the line
  // At the run's place in a line that begins at the text position.
  void DrawBackground(DRContext* context, PLRange range, const TAttributes* attributes) const;

  // --- Uncombined marks (geometry/UncombinedMarks.cpp)
  // The next ones with their base, if they have one. Length 0: there are none, and the search ended there.
  PLRange GetNextUncombinedCharRange(PLIndex from, bool* hasBase) const;
  PLIndex GetLeadingUncombinedCharCount() const;
  // The characters that have glyphs, in the order of these. False when they are too many to be looked at.
  bool AppendMappedCharsInRange(PLRange range, TInlineVector<PLIndex, 30>& characters) const;

  PLRange stringRange;
  TRun* next = nullptr;  // in string order, in the same line
  TRun* previous = nullptr;
  TAttributes attributes;
  TStorageRange storageRange;
  GlyphOrder glyphOrder = GlyphOrder::Plain;
  uint32_t shapingBits = 0;
  PLIndex keptDeletedGlyph = -1;  // a deleted glyph that counts as visible: where a tab ran over
  TLine* line = nullptr;          // null once the line is gone
  int32_t scriptCode = -1;        // as shaping decided it
  TCopiedPtr<RareData> rareData;

  // The glyphs' positions in the line, computed once by the line. What outlives the line has its text too.
  struct Positions {
    std::vector<DRPoint> points;
    DRSize offset;
    std::shared_ptr<const TCharStream> text;
  };
  TPublished<std::unique_ptr<Positions>> positions;
  // The property words of the visible glyphs, for clients that ask for them in one piece.
  TPublished<std::unique_ptr<std::vector<uint32_t>>> visibleProps;
  const Positions* GetPositions() const;  // null when the line is gone and never made them

 private:
  struct Part {
    PLRange glyphs;
    bool isBroken;
  };
  TRun(const TRun& other, PLRange range, const Part& part);
  Part GetPart(PLRange range, SubrangingStyle style) const;
  bool CanCutOff(PLRange range) const;
  bool IsCutBetweenClusters(PLRange range, PLIndex firstGlyph, PLIndex lastGlyph) const;
  TPLRef<PLString> DescriptionOfText() const;

  // Glyphs are reordered within syllables. Those of a character lie among those of the so many around it.
  static constexpr PLIndex kLongestSyllable = 32;

  bool HasGlyph(PLIndex glyph) const { return glyph >= 0 && glyph < GlyphCount(); }
  bool IsVisible(PLIndex glyph) const { return !storageRange.IsDeleted(glyph); }
  bool IsMark(PLIndex glyph) const {
    return (storageRange.PropsAt(glyph) & (kGlyphCombiningMark | kGlyphNotCombining)) == kGlyphCombiningMark;
  }
  bool IsInTextOrder() const { return glyphOrder <= GlyphOrder::Repeats; }
  PLIndex PositionOfGlyph(PLIndex glyph) const;
  uint32_t PropsOfCharacter(PLIndex character) const {
    return storageRange.PropsAt(GetGlyphIndexForCharIndex<true>(character));
  }
  PLIndex CharacterAtPosition(PLIndex position) const {
    return storageRange.StringIndexAt(PositionOfGlyph(position));
  }
  PLIndex EndOfGlyph(PLIndex glyph) const {  // behind the last character that it stands for
    return storageRange.StringIndexAt(glyph) + storageRange.AttachmentCountAt(glyph) + 1;
  }
  PLIndex FindPosition(PLIndex character) const;
  std::optional<PLIndex> FindNearbyGlyph(PLIndex character, PLIndex position) const;
  std::optional<PLIndex> FindGlyphAmong(PLRange positions, PLIndex character, int direction,
                                        bool withDeleted) const;
  PLIndex FindUnorderedGlyph(PLIndex character, int direction, bool withDeleted) const;
  std::optional<PLIndex> FindInGroup(PLIndex character, PLIndex glyph, int direction) const;

  void ExtendGlyph(PLIndex glyph, PLIndex end);
  bool StaysRepresented(PLIndex glyph, std::span<const PLIndex> deleted) const;
  PLIndex BequeathFirst(PLIndex glyph, PLIndex lineStart);
};

template <>
struct TPLTraits<TRun> {
  static constexpr PLType kType{"QLRun"};
  static constexpr TPLForwards kForwards{.equality = true, .hash = false, .description = true};
};
struct __QLRun : TPLRunHandle<__QLRun, TRun> {};
struct QLGlyphRun final : TPLRunBase<QLGlyphRun, TRun, __QLRun> {
  using TPLRunBase::TPLRunBase;
};
