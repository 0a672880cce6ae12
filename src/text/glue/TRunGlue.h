// The glyph view: the one sequence of glyphs that the shaping and positioning engines edit in place.
//
// The glyphs are those of some runs of a line, in logical order within a direction (line mode), or those of a
// client's arrays (buffer mode). They are counted from 0. A deleted glyph keeps its slot, with the glyph ID
// 0xFFFF. A view serves one pass; it goes stale when something else replaces or reorders the runs of its
// line.
#pragma once

#include <functional>
#include <optional>
#include <unordered_map>
#include <utility>

#include "faces/tables/GlyphFilters.h"
#include "faces/tables/PresentGlyphs.h"
#include "text/TLine.h"
#include "text/glue/TGlyphAuxDataList.h"

// For glyphs of clients without positions: those that they should have, in font units.
using TGlyphDeltaList = std::unordered_map<PLIndex, DRPoint>;

class TRunGlue {
 public:
  // Opens room for as many glyphs as the range is long, before the one at its start; with a negative length
  // the client may drop as many at the end. The arrays may move. False refuses.
  using ResizeCallback = std::function<bool(PLRange change, uint16_t*& glyphs, DRSize*& advances,
                                            DRPoint*& positions, PLIndex*& stringIndices)>;
  struct Scale {
    double x = 1;
    double y = 1;
    double slant = 0;  // along the line, for each unit across it

    DRPoint operator()(DRPoint shift) const { return {shift.x * x + shift.y * slant, shift.y * y}; }
  };
  // From the given character on; its script is that of ICU.
  struct ScriptStart {
    int32_t script;
    PLIndex character;
  };
  class TGlyph;
  class ManyInsertions;
  class TGlyphInVector;  // these two in GlyphAccess.h
  class TGlyphInSingleRun;

  explicit TRunGlue(TLine& line);  // all its runs; there must be one
  // Positions and string indices may be null. The first glyph stands for the character at `firstCharacter`.
  TRunGlue(const QLFont* font, uint16_t* glyphs, DRSize* advances, PLIndex count, PLIndex firstCharacter,
           DRPoint* positions, PLIndex* stringIndices);

  bool HasLine() const { return fLine; }
  TLine& Line() const { return *fLine; }
  QLFontRef FontHandle() const { return fFontHandle; }
  const TFont& Font() const { return fFontHandle->object; }
  const TBaseFont& BaseFont() const { return *Font().GetBaseFont(); }
  PLIndex FontGlyphCount() const { return fFontGlyphCount; }
  // Of ZWJ, which stands between the letters that a contextual rule is about.
  bool IsJoiner(uint16_t glyph) const { return glyph && glyph == fJoiner; }
  int Direction() const { return fDirection; }  // 1, or -1 when the glyphs of later characters come first
  bool IsVertical() const { return fIsVertical; }
  PLIndex length() {
    if (!fLine) return fWindowEnd;
    if (fGlyphCount < 0) ComputeEndIndex();
    return fGlyphCount;
  }
  PLRange CharRange() {
    if (fCharRange.location < 0) ComputeEndIndex();
    return fCharRange;
  }

  // --- Which runs (RunRanges.cpp)
  PLIndex FirstRun() const { return fFirstRun; }
  PLIndex RunCount() const { return fRunCount; }
  void SetRunRange(PLRange runs);
  // Goes on by this many runs, to the end of the line; false when there are no more, and then all runs are
  // viewed again. On a line of one run nothing changes.
  bool NextRunRange(PLIndex runs);
  void ComputeEndIndex();
  PLIndex FocusOnIndex(PLIndex index);  // the run that holds the glyph becomes the current one
  PLIndex PhysicalRunIndexFromLogical(PLIndex run);
  // The run of the line that holds a glyph, and the glyph's index in it; -1 for no glyph of the view.
  PLIndex PhysicalRunIndexWithGlyphIndex(PLIndex index, PLIndex* local);
  TRun* EditRun(PLIndex* index);  // null for no glyph of the view; else the index becomes that in the run
  void UpdateForSplitRun(PLIndex added);

  // The glyphs around an index that lie side by side, up to those of the next run: glyphs[index] is the one
  // at the index. They move when the view is changed.
  struct Window {
    const uint16_t* glyphs;
    PLIndex start, end;
  };
  Window WindowAt(PLIndex index) {
    Slot(index);
    return {fGlyphs + fShift, fWindowStart, fWindowEnd};
  }

  // --- One glyph
  uint16_t GetGlyphID(PLIndex index) {
    const PLIndex slot = Slot(index);
    return fGlyphs[slot];
  }
  bool IsDeleted(PLIndex index) { return GetGlyphProps(index) & kGlyphDeleted; }
  // Asked for each glyph that a lookup passes over
  [[gnu::always_inline]] uint32_t GetGlyphProps(PLIndex index) {
    const PLIndex slot = Slot(index);
    return fProps.words ? fProps.words[slot] : DeletedBit(slot) ? uint32_t(kGlyphDeleted) : 0;
  }
  // Whether one of two neighbours ends the line. It looks like a space in the font, but has no neighbours.
  bool IsLineEndBetween(PLIndex first, PLIndex second) {
    return (GetGlyphProps(first) | GetGlyphProps(second)) & kGlyphLineBreak;
  }
  void SetGlyphProps(PLIndex index, uint32_t props);
  void OrGlyphProps(PLIndex index, uint32_t props);
  void ClearGlyphCombiningMark(PLIndex index);
  void ClearGlyphSafeToBreakAfter(PLIndex index);  // breaking there is not safe any more
  void ClearSafeToBreakAfter(PLRange glyphs);      // but after the last one of the text
  // A line that ends among the glyphs is shaped again, and so is the next one.
  void Tie(PLRange glyphs);
  // A lookup has matched the glyphs from one to the other as a context. Glyphs that lines break behind are
  // noted: spaces, or all of a text with tied syllables.
  void NoteContext(PLIndex from, PLIndex to) {
    if (!fLine) return;
    if (tiesContexts) Tie({std::min(from, to), std::abs(to - from) + 1});
    const PLIndex first = std::min(from, to) + (fDirection < 0), end = first + std::abs(to - from);
    const auto endsLines = [this](uint32_t props) {
      return props & kGlyphWhitespace || fRun->shapingBits & TRun::kHasTiedSyllables;
    };
    for (PLIndex i = first; (i = FindProps(i, end, endsLines)) < end; ++i)
      OrGlyphProps(i, kGlyphInContextWithNext);
  }
  DRSize GetAdvance(PLIndex index);
  void SetAdvance(PLIndex index, DRSize advance);
  DRPoint GetOrigin(PLIndex index);  // offset from the pen in a line, else the client's position
  void SetOrigin(PLIndex index, DRPoint origin);
  PLIndex GetStringIndex(PLIndex index) {  // -1 when the client gave none
    const PLIndex slot = Slot(index);
    return fStringIndices ? fStringIndices[slot] : -1;
  }
  void SetStringIndex(PLIndex index, PLIndex stringIndex);
  void SetAttachmentCount(PLIndex index, PLIndex count);
  bool KeepsOrigins() const { return fRun || fPositions; }
  // In font units, along the line and across it, with what the deltas say.
  DRSize GetUnscaledAdvance(PLIndex index);
  DRPoint GetUnscaledPosition(PLIndex index);
  void SetUnscaledPosition(PLIndex index, DRPoint position);
  // Points in a font unit, along the line and across it.
  Scale GetLineScale() const { return fIsVertical ? Scale{fScale.y, fScale.x} : fScale; }
  // Puts a mark on another glyph, as far from its position as is told in font units. Either may still be
  // moved by itself, until the marks are placed, which is once for a pass.
  void AttachMark(PLIndex mark, PLIndex to, DRPoint distance);
  PLIndex AttachmentOf(PLIndex mark) const {  // -1 for none
    return fAttachments.empty() ? -1 : fAttachments[size_t(mark)];
  }
  std::vector<PLIndex> PlaceAttachedMarks();  // what each glyph was attached to, or -1; empty without marks
  void SetGlyphID(PLIndex index, uint16_t glyph);  // measures it; 0xFFFF deletes
  void Delete(PLIndex index, uint32_t props = 0);
  GlyphEntry GetGlyphEntry(PLIndex index);
  void SetGlyphEntry(PLIndex index, const GlyphEntry& entry);

  // --- Stretches of glyphs
  // What is left when glyphs at both ends are dropped for which the predicate holds.
  template <class Predicate>
  PLRange GlyphRangeByTrimming(const Predicate& drops);
  // Narrows a client's glyphs to those of some characters. Needs string indices.
  void SetCharRange(PLRange characters);
  void ResetCharRange(PLRange characters);  // back to all glyphs, which are those of these characters
  static PLRange ActualCharRangeForStorage(const TStorageRange& glyphs);
  // The script of a client's text where the range starts, which ends before the next one then.
  int32_t NarrowToScript(PLRange& characters) const;
  bool FilterJoiners();  // what shaping left of joiners and variation selectors becomes invisible
  bool AdvanceInitialAdvance(DRSize by);
  void UpdateAdvancesIfNeeded();

  // --- Which glyphs there are, for passing over lookups quickly. The set is the caller's: it comes
  // empty, and is taken back with ForgetCoverage before it goes. Without one the filters are made.
  void DetermineCoverage(OTL::PresentGlyphs* present);
  void ForgetCoverage() {
    fCoverage = nullptr;
    fFilters = {};
  }
  bool CoveredByBitmap(TableView bitmap, PLRange runs);  // of a font's table: glyph 0 is the lowest bit
  const GlyphFilters& Filters() const { return fFilters; }
  const OTL::PresentGlyphs* Coverage() const { return fCoverage; }  // null: unknown

  // --- Inserting and reordering (GlyphInsertion.cpp, GlyphRotation.cpp, RunRanges.cpp)
  bool InsertGlyphs(PLRange range);  // empty ones; false when the client refuses
  void InsertedGlyphs(PLIndex count);
  struct Insertion {
    PLIndex at;      // beside this glyph
    PLIndex source;  // whose character and properties the new glyphs take over
    bool before = false;
    bool asKashida = false;
    bool keepsComponents = false;
    bool* isOutOfRange = nullptr;
  };
  bool DoGlyphInsertion(const uint16_t* glyphs, PLIndex count, const Insertion& insertion);
  void MoveGlyphs(PLRange glyphs, PLIndex to);  // the ranges may overlap
  // Brings those from `middle` on in front of those from `first` on.
  void Rotate(PLIndex first, PLIndex middle, PLIndex last, TGlyphAuxDataList* auxData);
  void ReorderGlyphs();  // reverses a client's glyphs, and the direction with them

  // --- Characters, for composing marks with their bases (GlyphCharacters.cpp, ComposedCharacters.cpp,
  // TRunGlue.cpp)
  void InitPropertiesFromDeletedGlyphs();
  void InitPropertiesForCombining(const TCharStream& text);
  bool HasPropertiesForCombining() const { return fHasPropertiesForCombining; }
  // Removes the glyphs of low surrogates. Null: they are looked for.
  bool FilterSurrogates(const TCharStream& text, const TInlineVector<PLIndex, 30>* secondHalves);
  // The next base with its marks, or marks without one. Only a line knows the direction.
  PLRange GetNextUncombinedCharRange(PLIndex from, bool* hasBase, int* direction);
  bool GetMappedCharsInRange(PLRange range, TInlineVector<PLIndex, 30>& characters);

  struct ComposedCharacter {
    uint16_t glyph;
    bool isMark;
    PLIndex source;  // where in the range the character, or what it is made of, stood
    PLIndex extra;   // units behind its first one
  };
  using ComposedCharacters = TInlineVector<ComposedCharacter, 30>;
  // Gives a base and its marks the glyphs of an equivalent character sequence. Whether any changed.
  bool ReplaceCharRangeWithGlyphs(PLRange range, const ComposedCharacters& characters, const QLFont* font);

  // --- What passes leave with the view
  TInlineVector<ScriptStart, 1> scriptRanges;  // of a client's text; empty: it is not divided
  TGlyphAuxDataList* auxData = nullptr;        // as long as the pass runs that has it
  TGlyphDeltaList* deltas = nullptr;           // as long as glyphs are being positioned
  uint32_t ligatureCounter = 0;                // of the last ligature; its low three bits are never 0
  // All glyphs that a substitution sees together are tied, as those of a syllable: for scripts with few
  // spaces.
  bool tiesContexts = false;
  // Whether advances wait until all glyphs are changed: then for UpdateAdvancesIfNeeded. Unset: never.
  std::optional<bool> defersAdvances;
  ResizeCallback resizeCallback;
  DRSize initialAdvance;  // before the glyphs of a client without positions; infinite: it takes none

 private:
  // The property words of a run, or a client's glyphs' own, which are made when deleted bits don't do.
  struct PropWords {
    PropWords() = default;
    PropWords(const PropWords& other) { *this = other; }
    PropWords& operator=(const PropWords& other) {
      own = other.own;
      words = other.words == other.own.data() ? own.data() : other.words;
      return *this;
    }

    uint32_t* words = nullptr;
    TInlineVector<uint32_t, 30> own;
  };

  // Where the glyph is in the arrays. In a line they are those of the current run.
  PLIndex Slot(PLIndex index) {
    if (index < fWindowStart || index >= fWindowEnd) [[unlikely]]
      SelectRunForIndex(index);
    return index + fShift;
  }
  // The first of some glyphs of a line whose properties a test accepts, or their end. Quick, as contexts may
  // have a thousand deleted glyphs in them.
  template <class Test>
  PLIndex FindProps(PLIndex index, PLIndex end, const Test& accepts) {
    while (index < end) {
      const PLIndex slot = Slot(index);  // which may go on to the next run
      const uint32_t* const props = fProps.words + slot - index;
      const PLIndex bound = std::min(end, fWindowEnd);
      while (index < bound && !accepts(props[index])) ++index;
      if (index < bound) break;
    }
    return index;
  }
  bool DeletedBit(PLIndex slot) const { return fDeletedBits[size_t(slot) / 8] >> slot % 8 & 1; }
  void SetDeletedGlyphsBit(PLIndex slot, bool isDeleted);
  void FilterJoiner(PLIndex index, uint16_t space);
  void CoverCharacter(PLIndex character);
  void SelectRunForIndex(PLIndex index);
  void SelectFirstRun();
  void EnterRun(PLIndex run, PLIndex start);
  void UpdateForCurrentRealRun();
  void InitLevelRange();
  PLRange RestOfText() const;
  void InitGroup();
  void InitOrientationAndScale();
  void InitFont(QLFontRef font);
  void InitScale();
  bool OpenSlots(PLRange slots);
  bool TakeSlotsFromGap(PLRange glyphs);
  void MoveGap(PLIndex index);
  void CloseGap();
  void SelectSideOfGap(PLIndex index);
  PLIndex GlyphCountOf(const TRun& run) const {
    return run.GlyphCount() - (&run == fGap.run ? fGap.slots.length : 0);
  }
  void RotateWithinRun(PLIndex first, PLIndex middle, PLIndex last);
  void GiveGlyphsRunsOfTheirOwn(PLRange glyphs);
  void RotateRuns(PLIndex first, PLIndex middle, PLIndex last);
  void RotateEntries(PLIndex first, PLIndex middle, PLIndex last);
  // The glyph of a character: in a run of the line, or in the view of a client's glyphs.
  struct CharacterGlyph {
    TRun* run;
    PLIndex index;
  };
  using CharacterGlyphs = TInlineVector<CharacterGlyph, 30>;
  CharacterGlyphs GlyphsOfCharacters(PLRange characters);
  bool AddGlyphs(CharacterGlyphs& slots, size_t count);
  bool ReorderCharacters(PLRange range, const ComposedCharacters& characters);
  void UpdateForRunsOfLine(PLIndex run, PLIndex added);  // the line has split the run
  void SetSource(CharacterGlyph slot, PLRange source);
  void SetComposedCharacter(CharacterGlyph slot, const ComposedCharacter& character, uint32_t props,
                            PLRange source);
  void DeleteComposedCharacter(CharacterGlyph slot, PLRange source);

  TLine* fLine = nullptr;
  PLIndex fFirstRun = 0;
  PLIndex fRunCount = 0;
  int fDirection = 1;
  PLIndex fGlyphCount = -1;       // of these runs, or of the client's arrays; -1: not counted yet
  PLRange fCharRange = {-1, 0};   // location -1: not known yet
  PLIndex fRunIndex = -1;         // of the current run, in the order of the text
  PLRange fLevelRange = {-1, 0};  // the runs that are walked from the last to the first
  TRun* fRun = nullptr;
  PLIndex fRunStart = 0;  // the view's glyphs that it has
  PLIndex fRunEnd = 0;
  // Unused slots in the storage of one run, where it got glyphs last. The window lies on one side of them.
  struct {
    bool isAllowed = false;
    TRun* run = nullptr;
    PLRange slots;
  } fGap;
  PLIndex fWindowStart = 0;  // the view's glyphs that the arrays hold
  PLIndex fWindowEnd = 0;
  PLIndex fShift = 0;  // from an index of the view to one of the arrays

  // A line's glyphs are only read here, and written through the run.
  uint16_t* fGlyphs = nullptr;
  PropWords fProps;
  PLIndex* fStringIndices = nullptr;
  DRSize* fAdvances = nullptr;  // these two in buffer mode only
  DRPoint* fPositions = nullptr;

  std::vector<PLIndex> fAttachments;  // empty, or for each glyph the one that it was put on, or -1
  OTL::PresentGlyphs* fCoverage = nullptr;
  GlyphFilters fFilters;
  TInlineVector<uint8_t, 128> fDeletedBits;
  const TRun* fDetachedRun = nullptr;  // the last one whose storage was made its own
  bool fAdvancesAreStale = false;
  bool fHasPropertiesForCombining = false;
  int fSurrogates = 0;  // 1: low surrogates were removed, -1: there are none, 0: unknown
  QLFontRef fFontHandle = nullptr;
  PLIndex fFontGlyphCount = 0;
  uint16_t fJoiner = 0;
  bool fIsVertical = false;
  Scale fScale;
};

// While one of these lives, inserted glyphs don't move all later ones of their run: its storage keeps a gap
// that follows the insertions. The runs must be reached only through the view for that time.
class TRunGlue::ManyInsertions {
 public:
  explicit ManyInsertions(TRunGlue& view)
      : fView(view), fWasAllowed(std::exchange(view.fGap.isAllowed, true)) {}
  ManyInsertions(const ManyInsertions&) = delete;
  ManyInsertions& operator=(const ManyInsertions&) = delete;
  ~ManyInsertions() {
    fView.fGap.isAllowed = fWasAllowed;
    if (fView.fGap.run) fView.CloseGap();
  }

 private:
  TRunGlue& fView;
  const bool fWasAllowed;
};

class TRunGlue::TGlyph {
 public:
  TGlyph(TRunGlue& view, PLIndex index) : fView(&view), fIndex(index) {}

  PLIndex Index() const { return fIndex; }
  void MoveBy(PLIndex step) { fIndex += step; }
  uint16_t glyphID() const { return fView->GetGlyphID(fIndex); }
  bool IsDeleted() const { return glyphID() == kNoGlyph || fView->IsDeleted(fIndex); }
  bool IsIgnorable() const { return glyphID() == 0 || IsDeleted(); }
  // In font units. The glyph moves at once in horizontal text with positions, else the deltas note it.
  void AdjustXPositionBy(double delta);
  void AdjustYPositionBy(double delta);

 private:
  TRunGlue* fView;
  PLIndex fIndex;
};

template <class Predicate>
PLRange TRunGlue::GlyphRangeByTrimming(const Predicate& drops) {
  PLIndex start = 0, end = length();
  while (start < end && drops(TGlyph(*this, start))) ++start;
  if (start == end) return {end, 0};
  while (drops(TGlyph(*this, end - 1))) --end;
  return {start, end - start};
}
