// Truncates a line at its start, middle or end, with a token for the text that is dropped.
//
// Nothing is laid out again: runs are copied, whole or in part. A cut falls between grapheme clusters, and no
// white space is left beside it.
#pragma once

#include "frames/TruncationToken.h"

class TTruncator {
 public:
  TTruncator(const QLLine& source, TLine& result);  // the result is empty, and over the same text

  void Truncate(double width, QLLineTruncationType type, const QLLine* token,
                const TLine::TokenHandler& handler);
  // The text before the range, as much of it as fits, and an ellipsis for the range, whether it fits or not.
  void AppendToken(PLRange range, double width);

 private:
  struct Pieces {
    RunSequence beginning, end;
    PLRange dropped;  // between them
    uint8_t level;    // the bidi level of the token
  };

  void TruncateWithToken(double width, QLLineTruncationType type, const TLine& token);
  void TruncateWithTokenHandler(double width, QLLineTruncationType type, const TLine::TokenHandler& handler);

  // --- What stays
  Pieces DropAll() const;
  void KeepBeginning(Pieces& pieces, PLIndex limit, double width) const;
  void KeepEnd(Pieces& pieces, PLIndex limit, double width) const;
  PLIndex EndBeforeSpace(PLIndex end) const;
  PLIndex StartAfterSpace(PLIndex start) const;
  RunSequence CopyText(PLIndex start, PLIndex end) const;

  // --- The text, by its characters
  struct Character {
    PLIndex start, end;  // of all that its glyph stands for
    bool isSpace;
  };
  std::optional<Character> GetCharacter(PLIndex index) const;
  PLRange ClusterAt(PLIndex index) const;
  const TRun& RunAt(PLIndex index) const;
  uint8_t LevelAt(PLIndex index) const { return RunAt(index).storageRange.Level(); }

  // --- The truncation token
  RunSequence CreateToken(PLRange& dropped, const TLine::TokenHandler& handler) const;
  void AppendTokenIfItFits(Pieces pieces, double width, const TLine::TokenHandler& handler);
  void Append(Pieces pieces, RunSequence token);

  const QLLine& fSource;
  const PLRange fRange;
  const double fTrailingSpace;
  TLine& fResult;
  TInlineVector<const QLRun*, 30> fRuns;  // of the source, in logical order
};
