// The typesetter: lays a whole text out as one paragraph line. Lines that are handed out are copies of parts
// of it.
#pragma once

#include <quillet/QLTypesetter.h>

#include <memory>

#include "layout/typesetting/TBidiLevelsProvider.h"
#include "text/TLine.h"

class TGlyphEncoder;
class TRunGlue;

enum BidiOptions : uint32_t { kBidiOff = 0x1, kBidiForcedLevel = 0x2 };

// What the steps after encoding know of the text that a line belongs to.
struct TypesetterContext {
  const TLine& line;  // the whole text, or the part of it that there is
  const TCharStream& text;
  QLRunReplacementCallback callback = nullptr;  // of a client that makes its runs itself
  void* refCon = nullptr;
  // Keeps the provider, when there is one. Null for a finished line, whose runs have their levels.
  std::shared_ptr<TBidiLevelsProvider>* levelsSlot = nullptr;
  uint32_t bidiOptions = 0;
  int8_t forcedLevel = 0;
  bool layoutSkipped = false;
  PLIndex* tabOverflow = nullptr;  // takes the index of a tab without a stop
};

class TTypesetter : public TLine {
 public:
  // Over runs that are encoded already.
  TTypesetter(const PLArray* runs, const PLString* string, QLRunReplacementCallback callback, void* refCon,
              const PLDictionary* options);

  TypesetterContext GetContext(PLIndex* tabOverflow = nullptr) const;
  bool IsLayoutSkipped() const { return fLayoutSkipped; }  // the text was too long

  // --- Filling lines, with or without a range of the text (LineFilling.cpp)
  void FillLine(TLine& line, double width, double offset);  // moves all runs out: the last thing to do
  void FillLine(TLine& line, PLRange range, double width, double offset) const;
  static void FillLine(const TypesetterContext& context, TLine& line, PLRange range, double width,
                       double offset);
  static void FinishLineFill(const TypesetterContext& context, TLine& line, double width, double offset);
  static void ReorderRunsIfNecessary(const TypesetterContext& context, TLine& line);
  static void MakeLineConsistent(const TypesetterContext& context, TLine& line);  // BrokenRuns.cpp

  // --- Breaking (SuggestedBreaks.cpp). Counts begin at the start. Without a function that accepts runs, a
  // break comes after one character at least.
  Break SuggestLineBreak(PLIndex start, double width, double offset,
                         const BreakAcceptance& accepts = {}) const;
  Break SuggestClusterBreak(PLIndex start, double width, double offset,
                            const BreakAcceptance& accepts = {}) const;
  // In a finished line. A tab without a stop ends the line before it, and goes to the index if there is one.
  static Break SuggestLineBreak(const TLine& line, PLIndex start, double width, double offset,
                                PLIndex* tabOverflow = nullptr);
  static Break SuggestClusterBreak(const TLine& line, PLIndex start, double width, double offset,
                                   PLIndex* tabOverflow = nullptr);
  static PLIndex GetTabOverflowIndex(const TLine& line, PLIndex start, double offset);  // -1: none

  // Where the line is full, regardless of break opportunities (GraphicalBreak.cpp). Glyphs may change where
  // a cluster is cut. To measure them takes time, and no use when the line will end before.
  enum class CutClusters { Measured, Estimated };
  static Break FindGraphicalBreak(const TypesetterContext& context, PLIndex start, double width,
                                  double offset, const BreakAcceptance& accepts,
                                  CutClusters cuts = CutClusters::Measured);

  // --- Bidi, shaping and positioning (LayoutPasses.cpp)
  static void FinishRuns(const TypesetterContext& context, TLine& line, uint32_t encodingFlags);
  static void FinishClientRuns(const TypesetterContext& context, TLine& line);
  static bool FinishEncoding(const TypesetterContext& context, TRunGlue& glyphs, uint32_t& encodingFlags);
  static void FinishLayout(const TypesetterContext& context, TRunGlue& glyphs, uint32_t encodingFlags,
                           bool changed);
  static bool ApplyVerticalLayout(TLine& line, const TCharStream& text);  // VerticalOrientation.cpp
  static void MeasureUpright(TRun& run);
  static bool DoAttachments(const TypesetterContext& context, TRunGlue& glyphs, uint32_t& encodingFlags,
                            bool& changed);  // AttachmentCheck.cpp

  // BidiLevelsProviders.cpp
  static std::shared_ptr<TBidiLevelsProvider> GetLevelsProvider(const TypesetterContext& context);

  static bool CanLayout(bool allowsUnbounded, PLIndex length);

 protected:
  TTypesetter(std::shared_ptr<const TCharStream> text, const PLDictionary* options);
  TTypesetter(std::shared_ptr<const TCharStream> text,
              const TLine& source);  // with the options that this had

  // Gives the encoder the whole text to encode, and lays out what comes of it.
  template <class Encode>
  void LayOut(const Encode& encode);

 private:
  void UnpackOptions(const PLDictionary* options);
  bool CanLayout();
  void FitFallbackHeights();  // FallbackHeights.cpp

  QLRunReplacementCallback fCallback = nullptr;
  void* fRefCon = nullptr;
  mutable std::shared_ptr<TBidiLevelsProvider> fLevels;  // made when they are first needed
  bool fAllowsUnbounded = false;
  bool fLayoutSkipped = false;
  uint32_t fBidiOptions = 0;
};

class TTypesetterAttrString final : public TTypesetter {
 public:
  // Text that belongs to other text leaves the attributes cache to that.
  explicit TTypesetterAttrString(const PLAttributedString* string, const PLDictionary* options = nullptr,
                                 bool keepsCache = false);
  // The text of the line with other attributes, and all else as it was laid out there.
  TTypesetterAttrString(const PLAttributedString* string, const TLine& source);

 private:
  void LayOutText(bool keepsCache);
};

class TTypesetterString final : public TTypesetter {
 public:
  TTypesetterString(const PLString* string, const PLDictionary* attributes,
                    const PLDictionary* options = nullptr);
};

class TTypesetterUniChar final : public TTypesetter {
 public:
  TTypesetterUniChar(QLCharacterProvider provider, QLCharacterRelease release, void* refCon,
                     const PLDictionary* options = nullptr);
};

// A line for a client: its runs know it, and glyphs that don't show are gone as far as they can be.
TPLRef<QLLine> ExternalizeLine(TPLRef<QLLine> line);
void DoGlyphFixupsCheck(TLine& line);

template <>
struct TPLTraits<TTypesetter> {
  static constexpr PLType kType{"QLTypesetter"};
  static constexpr TPLForwards kForwards{};
};
// One public type over all kinds of typesetters.
struct __QLTypesetter : TPLForwarding<__QLTypesetter, TTypesetter> {
  const TTypesetter& object;

  const TTypesetter& embedded() const { return object; }

 protected:
  explicit __QLTypesetter(const TTypesetter& typesetter) : object(typesetter) {}
};
template <class T>
struct QLTypesetterOf final : __QLTypesetter {
  T typesetter;

  template <class... Arguments>
  explicit QLTypesetterOf(Arguments&&... arguments)
      : __QLTypesetter(typesetter), typesetter(std::forward<Arguments>(arguments)...) {}
};
