// Reshapes the edges of a line that begins or ends where it is unsafe to break, as inside a ligature.
#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "core/TCharStreamUTF16.h"
#include "layout/typesetting/ReorderedRunCuts.h"
#include "layout/typesetting/TGlyphEncoder.h"
#include "layout/typesetting/TRunReorder.h"
#include "layout/typesetting/TTypesetter.h"
#include "text/Ranges.h"

namespace {

// Such runs can only be made anew together. A morph table moves glyphs from one run into the next, and
// OpenType rules see a word as a whole: a vowel sign in a colour of its own must not lose its letter.
bool WereShapedTogether(const TRun& first, const TRun& second, const TCharStream& text) {
  const auto isHyphen = [](const TRun& run) { return run.rareData && run.rareData->extraObject; };
  if (isHyphen(first) || isHyphen(second) || first.storageRange.Level() != second.storageRange.Level() ||
      first.attributes.Has(TAttributes::kSpecialRun) || second.attributes.Has(TAttributes::kSpecialRun) ||
      !first.Font().Compare(second.Font(), true))
    return false;
  const uint32_t shaping = first.shapingBits & second.shapingBits;
  if (shaping & TRun::kShapedWithMorph) return first.stringRange.end() == second.stringRange.location;
  // The runs of a syllable may have changed places.
  const PLIndex border = std::max(first.stringRange.location, second.stringRange.location);
  return shaping & TRun::kShapedWithOpenType && first.scriptCode == second.scriptCode &&
         TCharStreamIterator(text).GetChar(border - 1) != ' ';
}

// Empty when they leave a gap or share some.
PLRange CharactersOfRuns(const TLine& line, PLRange runs) {
  PLRange all = line.RunAt(runs.location).stringRange;
  PLIndex count = 0;
  for (PLIndex i = runs.location; i < runs.end(); ++i) {
    all = PLRangeUnion(all, line.RunAt(i).stringRange);
    count += line.RunAt(i).stringRange.length;
  }
  return count == all.length ? all : PLRange();
}

PLRange RunsToEncodeWith(const TLine& line, PLIndex broken, const TCharStream& text) {
  const auto joinsNext = [&](PLIndex run) {
    return WereShapedTogether(line.RunAt(run), line.RunAt(run + 1), text);
  };
  PLIndex first = broken, last = broken;
  while (first > 0 && joinsNext(first - 1)) --first;
  while (last + 1 < line.RunCount() && joinsNext(last)) ++last;
  const PLRange runs{first, last + 1 - first};
  return CharactersOfRuns(line, runs).length > 0 ? runs : PLRange{broken, 1};
}

// The characters of some runs of the source, encoded and laid out as if there were no others.
void EncodeAgain(const TypesetterContext& context, const TLine& source, PLRange runs, TLine& line) {
  const PLRange range = CharactersOfRuns(source, runs);
  TInlineVector<const TRun*, 30> inTextOrder;
  for (PLIndex i = runs.location; i < runs.end(); ++i) inTextOrder.push_back(&source.RunAt(i));
  std::ranges::sort(inTextOrder, {}, [](const TRun* run) { return run->stringRange.location; });
  TCharStream::Buffer buffer;
  const char16_t* const units = context.text.LazyCopyChars(range, buffer);
  if (!units || range.length == 0) return;
  const TCharStreamUTF16 text(units, range.length);
  uint32_t flags = 0;
  if (const auto storage =
          _QLNativeGlyphStorage::newWithCount(range.length, range.length + range.length / 8)) {
    TGlyphEncoder encoder(*storage, text, line);
    for (const TRun* run : inTextOrder) {
      flags |= encoder.EncodeChars({run->stringRange.location - range.location, run->stringRange.length},
                                   run->attributes, TGlyphEncoder::Fallbacks::None);
    }
    storage->puntStringIndices({0, range.length}, range.location);
  }
  if (line.RunCount() == 0) return;
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    line.RunAt(i).stringRange.location += range.location;
    if (line.RunAt(i).attributes.verticalForms) TTypesetter::MeasureUpright(line.RunAt(i));
  }
  line.SetStringRange(range);
  line.SetFlag(TLine::kLineVertical, source.Has(TLine::kLineVertical));  // which baselines go by
  line.LinkRuns();

  // The bidi level was resolved with the text around it, which decides on digits for one.
  const uint8_t level = inTextOrder[0]->storageRange.Level();
  const TypesetterContext own{.line = line,
                              .text = context.text,
                              .bidiOptions = level ? kBidiForcedLevel : kBidiOff,
                              .forcedLevel = int8_t(level)};
  TTypesetter::FinishRuns(own, line, flags);
}

// They were composed by themselves, without the characters on either side.
void KeepSpaceAtEnds(const TLine& line, PLRange runs, TLine& replacement) {
  const auto spaceAt = [&](PLIndex run) { return line.RunAt(run).storageRange.GetSpaceAtEnds(); };
  replacement.RunAt(0).storageRange.AddSpaceAtEnds({spaceAt(runs.location).before, 0});
  replacement.RunAt(replacement.RunCount() - 1)
      .storageRange.AddSpaceAtEnds({0, spaceAt(runs.end() - 1).after});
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
    TLine replacement(line.SharedStream());
    PLRange runs{i, 1};
    if (context.callback) RelayoutRunUsingCallback(context, line.RunObjectAt(i), replacement);
    if (replacement.RunCount() == 0) {
      if (CutReorderedRun(context.line, context.text, line.RunAt(i))) continue;
      runs = RunsToEncodeWith(line, i, context.text);
      EncodeAgain(context, line, runs, replacement);
    }
    const PLIndex count = replacement.RunCount();
    if (count == 0) continue;
    if (line.Has(kLineComposition)) KeepSpaceAtEnds(line, runs, replacement);
    for (const auto flag : {kLineGlyphFixups, kLineOutOfStringOrder})
      if (replacement.Has(flag)) line.SetFlag(flag);
    if (line.Has(kLineVisualOrder)) TRunReorder::ReorderRuns(replacement);
    for (PLIndex k = runs.end() - 1; k > runs.location; --k) line.SimpleRunDelete(k);
    line.ReplaceRun(runs.location, std::move(replacement));
    i = runs.location + count - 1;
  }
  line.SyncWithRuns();
}
