// Reshapes the edges of a line that begins or ends where it is unsafe to break, as inside a ligature.
#include "core/TCharStreamUTF16.h"
#include "layout/typesetting/ReorderedRunCuts.h"
#include "layout/typesetting/TGlyphEncoder.h"
#include "layout/typesetting/TTypesetter.h"

namespace {

// A morph table moves glyphs from one run into the next, so its runs can only be made anew together.
bool WereMorphedTogether(const TRun& first, const TRun& second) {
  const auto isMorphed = [](const TRun& run) {
    return run.shapingBits & TRun::kShapedWithMorph && !run.attributes.Has(TAttributes::kSpecialRun);
  };
  return isMorphed(first) && isMorphed(second) && first.stringRange.end() == second.stringRange.location &&
         first.storageRange.Level() == second.storageRange.Level() &&
         first.Font().Compare(second.Font(), true);
}

PLRange RunsToEncodeWith(const TLine& line, PLIndex broken) {
  PLIndex first = broken, last = broken;
  while (first > 0 && WereMorphedTogether(line.RunAt(first - 1), line.RunAt(first))) --first;
  while (last + 1 < line.RunCount() && WereMorphedTogether(line.RunAt(last), line.RunAt(last + 1))) ++last;
  return {first, last + 1 - first};
}

// The characters of some runs of the source, encoded and laid out as if there were no others.
void EncodeAgain(const TypesetterContext& context, const TLine& source, PLRange runs, TLine& line) {
  const TRun& run = source.RunAt(runs.location);
  const PLIndex start = run.stringRange.location;
  const PLRange range{start, source.RunAt(runs.end() - 1).stringRange.end() - start};
  TCharStream::Buffer buffer;
  const char16_t* const units = context.text.LazyCopyChars(range, buffer);
  if (!units || range.length == 0) return;
  const TCharStreamUTF16 text(units, range.length);
  uint32_t flags = 0;
  if (const auto storage =
          _QLNativeGlyphStorage::newWithCount(range.length, range.length + range.length / 8)) {
    TGlyphEncoder encoder(*storage, text, line);
    for (PLIndex i = runs.location; i < runs.end(); ++i) {
      const TRun& each = source.RunAt(i);
      flags |= encoder.EncodeChars({each.stringRange.location - start, each.stringRange.length},
                                   each.attributes, TGlyphEncoder::Fallbacks::None);
    }
    storage->puntStringIndices({0, range.length}, range.location);
  }
  if (line.RunCount() == 0) return;
  for (PLIndex i = 0; i < line.RunCount(); ++i) line.RunAt(i).stringRange.location += range.location;
  line.SetStringRange(range);
  line.LinkRuns();

  // The bidi level was resolved with the text around it, which decides on digits for one.
  const uint8_t level = run.storageRange.Level();
  const TypesetterContext own{.line = line,
                              .text = context.text,
                              .bidiOptions = level ? kBidiForcedLevel : kBidiOff,
                              .forcedLevel = int8_t(level)};
  TTypesetter::FinishRuns(own, line, flags);
}

void RelayoutRunUsingCallback(const TypesetterContext& context, const QLRun* run, TLine& line) {
  const auto answer =
      PLAdopt(static_cast<const PLObject*>(context.callback(run, context.text.CopyChars(), context.refCon)));
  if (const auto* const runs = PLCast<PLArray>(answer)) {
    line.SetRunArray(runs);
  } else if (const auto* const replacement = PLCast<QLRun>(answer)) {
    line.AppendRun(PLShare(replacement));
    line.SetStringRange(replacement->run().stringRange);
  }
  if (line.RunCount() == 0) return;
  line.LinkRuns();
  TTypesetter::FinishClientRuns(context, line);
}

}  // namespace

void TTypesetter::MakeLineConsistent(const TypesetterContext& context, TLine& line) {
  if (!line.Has(kLineBrokenRuns)) return;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    if (line.RunAt(i).glyphOrder != TRun::GlyphOrder::Broken) continue;
    if (!context.callback && CutReorderedRun(context.line, context.text, line.RunAt(i))) continue;
    TLine replacement(line.SharedStream());
    const PLRange runs = context.callback ? PLRange{i, 1} : RunsToEncodeWith(line, i);
    if (context.callback) {
      RelayoutRunUsingCallback(context, line.RunObjectAt(i), replacement);
    } else {
      EncodeAgain(context, line, runs, replacement);
    }
    const PLIndex count = replacement.RunCount();
    if (count == 0) continue;
    if (replacement.Has(kLineGlyphFixups)) line.SetFlag(kLineGlyphFixups);
    for (PLIndex k = runs.end() - 1; k > runs.location; --k) line.SimpleRunDelete(k);
    line.ReplaceRun(runs.location, std::move(replacement));
    i = runs.location + count - 1;
  }
  line.SyncWithRuns();
}
