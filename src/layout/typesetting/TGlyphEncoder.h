// Encoding: maps text with one set of attributes to runs of nominal glyphs, with font fallback.
//
// One encoder serves one layout. Its storage has a slot for each unit of the text, at the unit's index; once
// runs are in the line, slots that have no glyph of their own leave it.
#pragma once

#include <optional>
#include <set>
#include <tuple>

#include "core/TCharStreamIterator.h"
#include "fonts/fallback/TFontCascade.h"
#include "text/TLine.h"

class TGlyphEncoder {
 public:
  // Whether fallback fonts are used for characters that the font lacks.
  enum class Fallbacks : uint32_t { Allowed = 0, None = 1 };

  TGlyphEncoder(_QLNativeGlyphStorage& storage, const TCharStream& text, TLine& line)
      : fStorage(storage), fText(text), fCharacters(text), fLine(line) {}

  // Adds runs for the range to the line, which has those for all text before it. Returns EncodingFlags.
  uint32_t EncodeChars(PLRange range, const TAttributes& attributes, Fallbacks fallbacks);

 private:
  using DeletionList = TInlineVector<PLIndex, 30>;

  // What font fallback shares over all the runs that it makes of one.
  struct Search {
    const Fallbacks fallbacks;
    const TPLRef<PLString> language;
    const QLFont* const font;             // that the text is in
    const PLIndex firstRun;               // in the line
    std::optional<TFontCascade> cascade;  // made when the first character is missing
    DeletionList deleted;                 // slots of low surrogates
  };
  // How far missing characters are widened to their cluster before they are encoded.
  enum class ClusterMatching : uint32_t { None = 0, Whole = 1, First = 2, Everything = 3 };
  struct Piece;
  struct Gap;

  uint32_t EncodePlain(TPLRef<QLRun> run, Fallbacks fallbacks);
  uint32_t EncodeUnicode(TPLRef<QLRun> run, Fallbacks fallbacks);
  void DeleteSlots(DeletionList& slots, PLIndex start);
  void RemeasureRuns(PLIndex firstRun, uint32_t style);
  void SetStringIndices(PLRange range);

  // --- Text that has other glyphs than its characters' (ImposedGlyphs.cpp)
  bool EncodeImposedGlyph(const TPLRef<QLRun>& run, uint32_t& flags);
  bool EncodeGlyphInfo(const TPLRef<QLRun>& run, uint32_t& flags);
  bool EncodePlaceholder(const TPLRef<QLRun>& run);
  uint32_t EncodeEmojiImages(const TPLRef<QLRun>& run);

  // --- Font fallback (GlyphEncoderGaps.cpp)
  // The cascade's font is the one that fallbacks are sought for.
  uint32_t RunUnicodeEncoderRecursively(unsigned depth, TPLRef<QLRun> run, const QLFont* cascadeFont,
                                        Search& search, ClusterMatching matching, bool presentationAware);
  uint32_t EncodeWithOwnFont(Piece& piece, PLRange cluster);
  bool CanFallBack(const Piece& piece, PLRange cluster) const;
  uint32_t FallBack(Piece& piece, PLRange cluster);
  Gap FindGap(Piece& piece, PLRange cluster);
  PLRange WidenGap(const TRun& run, PLRange missing, PLRange firstCluster, PLRange cluster,
                   PLRange limit) const;
  PLIndex StartOfWord(PLRange range);  // behind the signs that it begins with
  PLRange FindUnknownCharacters(const Gap& gap, TFontCascade& cascade, const TFont& lacking) const;
  QLEmojiPolicy PolicyOf(PLRange cluster, QLEmojiPolicy otherwise) const;
  PLRange FindEmojiGroup(const Gap& gap, QLEmojiPolicy& policy) const;
  const QLFont* CopyAsWideAs(const QLFont* font, char16_t model, const TFont& own);
  uint32_t EncodeWithFont(const Piece& piece, PLRange range, const QLFont* font, const QLFont* cascadeFont,
                          ClusterMatching matching, bool presentationAware);
  TPLRef<QLRun> CreateRun(PLRange range, const TAttributes& attributes, const QLFont* font);
  void AppendRunClone(const Search& search, const QLRun* run, PLRange range);
  void AppendRun(const Search& search, TPLRef<QLRun> run);
  PLRange GetClusterRange(ClusterMatching matching, PLRange unmapped, PLRange limit) const;
  PLRange ClusterAt(PLIndex index) const {
    if (!fCluster.contains(index))
      fCluster = fText.GetClusterRangeAtIndex(index, PLStringCharacterClusterType::ComposedCharacter);
    return fCluster;
  }

  _QLNativeGlyphStorage& fStorage;
  const TCharStream& fText;
  mutable PLRange fCluster;  // the last one that was looked for: each gap asks for it several times
  TCharStreamIterator fCharacters;
  TLine& fLine;
  // The last one that was made for spaces: tables have thousands of them.
  struct {
    TPLRef<QLFont> source;
    double width = 0;
    TPLRef<QLFont> copy;
  } fSpaceFont;
  // Characters (start and length) for which a fallback for a font (its hash) was sought already, with or
  // without regard to emoji presentation.
  std::set<std::tuple<PLIndex, PLIndex, uint64_t, bool>> fTried;
};
