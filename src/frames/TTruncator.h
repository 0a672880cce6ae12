// Truncates a line at its start, middle or end, with a token for the text that is dropped.
//
// Nothing is laid out again: runs are copied, whole or in part, and keep their order. A cut falls between
// glyph clusters, and no white space is left beside it.
#pragma once

#include "frames/TruncationToken.h"

class TTruncator {
 public:
  TTruncator(const QLLine& source, TLine& result);  // the result is empty, and over the same text

  void Truncate(double width, QLLineTruncationType type, const QLLine* token,
                const TLine::TokenHandler& handler);
  // The text before the range, as much of it as fits, and an ellipsis. The range reaches to the line's end.
  void AppendToken(PLRange range, double width);

 private:
  struct SourceRun {
    const QLRun* object;
    PLIndex place;  // among the runs of the line, from the left
  };
  // Copies of runs, whole or in part, in logical order.
  struct Text {
    struct Part {
      TPLRef<QLRun> object;
      PLIndex place;  // of its source
    };
    TInlineVector<Part, 4> parts;
    double width = 0;  // without white space at the line's end, which has its own room

    bool IsEmpty() const { return parts.empty(); }
  };
  struct Pieces {
    Text beginning, end;
    PLRange dropped;  // between them
    uint8_t level;    // the bidi level of the token
  };

  void TruncateWithToken(double width, QLLineTruncationType type, const TLine& token);
  void TruncateWithTokenHandler(double width, QLLineTruncationType type, const TLine::TokenHandler& handler,
                                PLRange wanted = {});

  // --- What stays
  enum class RoomOfEnd { Half, AllThatIsLeft };  // when the middle goes
  Pieces DropAll() const;
  Pieces Keep(QLLineTruncationType type, PLRange wanted, double room, RoomOfEnd roomOfEnd,
              bool hasToken) const;
  void KeepBeginning(Pieces& pieces, PLIndex limit, double room, bool goesOn) const;
  void KeepEnd(Pieces& pieces, PLIndex limit, double room) const;
  void CollapseTrailingSpace(Text& end) const;
  PLIndex EndBeforeSpace(PLIndex end) const;
  PLIndex StartAfterSpace(PLIndex start) const;
  Text CopyText(PLIndex start, PLIndex end) const;
  void ClosePlatter(Text& text, Text::Part& part, bool isAtStart) const;

  // --- The text, by its characters
  PLRange ClusterAt(PLIndex index) const;
  bool IsBlank(PLRange cluster) const;
  const TRun& RunAt(PLIndex index) const;
  uint8_t LevelBetween(PLRange dropped) const;

  // --- The truncation token
  RunSequence CreateToken(PLRange& dropped, const TLine::TokenHandler& handler) const;
  void AppendTokenIfItFits(double width, const TLine::TokenHandler& handler);
  void Append(Pieces pieces, RunSequence token);

  const QLLine& fSource;
  const PLRange fRange;
  const TRun::Whitespace fTrailingSpace;
  TLine& fResult;
  TInlineVector<SourceRun, 30> fRuns;  // in logical order
};
