// Moves the runs of one script so that their baseline meets that of the line.
#pragma once

#include "core/TCharStream.h"
#include "positioning/baselines/TBaselineInfo.h"
#include "text/TLine.h"

struct TBaselineScriptRunInfo {
  TLine& line;
  const TCharStream& text;
  PLRange characters;
  uint32_t scriptTag;
  BaselineClass defaultClass;  // on which the script stands
  const TRun& firstRun;
  TBaselineInfo font;       // the baselines of the runs' font
  TBaselineInfo reference;  // and where they should be
};

class TBaselineEngineImplementation {
 public:
  explicit TBaselineEngineImplementation(TBaselineScriptRunInfo& info) : fInfo(info) {}
  virtual ~TBaselineEngineImplementation() = default;

  virtual bool CanProcess() const = 0;
  virtual bool AlignBaselinesForRuns();  // false when another engine should try

 protected:
  // The runs of the script, split off from those around them. Whether a run was split or the function
  // answered true.
  template <class Visit>
  bool ApplyToRuns(Visit&& visit) {
    TLine& line = fInfo.line;
    bool changed = false;
    for (PLIndex start = fInfo.characters.location; start < fInfo.characters.end();) {
      PLIndex index = line.FindRunWithCharIndex(start);
      if (!line.RunAt(index).stringRange.contains(start)) break;
      if (SplitRunAt(index, start)) {
        changed = true;
        ++index;
      }
      changed |= SplitRunAt(index, fInfo.characters.end());
      TRun& run = line.RunAt(index);
      // One that could not be split goes with the text at its start.
      if (run.stringRange.location >= fInfo.characters.location) changed |= visit(run);
      start = run.stringRange.end();
    }
    return changed;
  }
  bool SplitRunAt(PLIndex index, PLIndex character);  // not where glyphs were reordered across it
  const TFont& Font() const { return fInfo.firstRun.Font(); }
  BaselineClass ExplicitClass() const;  // that the text asks for
  BaselineClass ClassOfScript() const;
  std::optional<double> ShiftFor(BaselineClass baseline) const;  // none unless font and reference have it
  bool ApplySameBaselineToAllGlyphs(BaselineClass baseline);

  TBaselineScriptRunInfo& fInfo;
};

// For fonts without a 'BASE' or 'bsln' table.
class TGenericBaselineEngine final : public TBaselineEngineImplementation {
 public:
  explicit TGenericBaselineEngine(TBaselineScriptRunInfo& info);
  bool CanProcess() const override { return true; }
};
