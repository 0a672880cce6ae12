/*
 * Sets up and tears down a line of runs, finds the run that holds a character, and compares or
 * describes the line by going through its runs. The runs belong to the line between Hold and
 * Release, so both the destructor and ClearLine release them before the list goes. Look-ups by
 * character start from a shared hint, fRunHint, and fall back to a search when the runs near it
 * don't match. Results for the whole line, such as its path, descriptions and equality, are put
 * together from those of its runs.
 */
#include "text/TLine.h"

#include <algorithm>
#include <limits>

#include "core/Containers.h"
#include "core/TCharStreamPLString.h"
#include "platform/tracery/DRColor.h"
#include "platform/tracery/DRPath.h"

namespace {

// The first run that has a line, or else positions with a text, decides; objects that aren't runs
// are skipped. When none decides, an empty stream stands in, so the line still has one to read
// from.
std::shared_ptr<const TCharStream> StreamOfRuns(const PLArray* runs) {
  for (const PLTypeRef object : *runs) {
    const auto* const run = PLCast<QLRun>(object);
    if (!run) continue;
    if (run->run().line) return run->run().line->SharedStream();
    if (const TRun::Positions* places = run->run().positions.get(); places && places->text)
      return places->text;
  }
  return std::make_shared<TCharStreamPLString>(PLSTR(""), nullptr);
}

}  // namespace

// The lowest double marks that no leading was counted yet. Leading() gives 0 in place of it while
// there are no runs.
TLine::TLine(std::shared_ptr<const TCharStream> stream)
    : fStream(std::move(stream)), fLeading(std::numeric_limits<double>::lowest()) {}

TLine::TLine(const PLArray* runs) : TLine(StreamOfRuns(runs)) { SetRunArray(runs); }

// Runs that a client still holds keep their glyphs' positions.
TLine::~TLine() {
  // The array must go before the retain counts are read: references it has to the runs would make
  // them look held by a client.
  fRunArray.reset();
  const auto isHeldElsewhere = [this](QLRun* run) {
    // The line's own list accounts for one reference, so a count of 2 or more means another
    // holder. Runs that now belong to another line don't matter here.
    return run->run().line == this && PLGetRetainCount(run) > 1;
  };
  // This has to come before the runs are released, while they still belong to the line.
  if (fStream && std::any_of(fRuns.begin(), fRuns.end(), isHeldElsewhere)) CachePositions();
  for (QLRun* run : fRuns) Release(*run);
}

// The stream and the string range stay as they were. The flags become 0, so even kLineMovable,
// which a new line begins with, is gone afterwards.
void TLine::ClearLine() {
  for (QLRun* run : fRuns) Release(*run);
  fRuns.clear();
  fFirstRun = fLastRun = nullptr;
  fWidth = fAscent = fDescent = 0;
  fLeading = std::numeric_limits<double>::lowest();
  fRunHint = 0;
  fGlyphCount = 0;
  fFlags = 0;
}

void TLine::SetTruncationInfo(double width, QLLineTruncationType type, const QLLine* token,
                              TokenHandler handler) {
  fTruncationInfo = std::make_unique<TruncationInfo>(width, type, PLShare(token), std::move(handler));
}

// --- Looking up

bool TLine::Holds(PLIndex index, PLIndex character) const {
  // Indices out of range are simply not a match, so callers may try hint + 1 or hint - distance
  // without checking them.
  return index >= 0 && index < RunCount() && RunAt(index).stringRange.contains(character);
}

// Text is mostly read from one end to the other, so the run that was found last is looked at first.
PLIndex TLine::FindRunWithCharIndex(PLIndex character) const {
  // With one run the result is 0 whether or not it holds the character. With more, a caller must
  // expect a run that doesn't hold it, or RunCount().
  const PLIndex count = RunCount();
  if (count == 1) return 0;
  // Relaxed order is enough, because the hint is a mere guess that Holds checks before it is used.
  PLIndex hint = fRunHint.load(std::memory_order_relaxed);
  // The hint may be left from a longer list: 7 with 4 runs left becomes 2.
  if (hint >= count) hint = count / 2;
  PLIndex found;
  if (Holds(0, character)) {
    found = 0;
  } else if (Holds(hint, character)) {
    found = hint;
  } else if (Holds(hint + 1, character)) {
    found = hint + 1;
  } else {
    found = SearchRunWithCharIndex(character, hint);
    // A miss leaves the hint where it was.
    if (!Holds(found, character)) return found;
  }
  fRunHint.store(found, std::memory_order_relaxed);
  return found;
}

// The run that begins first when none holds the character; the number of runs when the line has ended before.
PLIndex TLine::SearchRunWithCharIndex(PLIndex character, PLIndex hint) const {
  const PLIndex count = RunCount();
  // Long lists are mostly those of whole paragraphs, in the order of the text. In others this may miss.
  if (count > 100 && !Has(kLineOutOfStringOrder)) {
    // The last run that begins at or before the character is the one candidate. With starts 0, 5,
    // 9 and character 6, the partition point is 2 and the candidate 1. A character before the
    // first start gives -1, which Holds turns down.
    const auto after = std::partition_point(fRuns.begin(), fRuns.end(), [=](const QLRun* run) {
      return run->run().stringRange.location <= character;
    });
    if (const PLIndex index = after - fRuns.begin() - 1; Holds(index, character)) return index;
  }
  // Goes outwards on both sides of the hint, which the caller has tried already. A distance of
  // count - 1 is enough to reach both ends from wherever the hint is.
  for (PLIndex distance = 1; distance < count; ++distance) {
    if (Holds(hint - distance, character)) return hint - distance;
    if (Holds(hint + distance, character)) return hint + distance;
  }
  // Runs that begin at or after the end of the string range don't count. With starts 10 and 4 and
  // an end of 15, the result is index 1.
  PLIndex first = count, start = fStringRange.end();
  for (PLIndex index = 0; index < count; ++index) {
    if (RunAt(index).stringRange.location >= start) continue;
    first = index;
    start = RunAt(index).stringRange.location;
  }
  return first;
}

const TAttributes* TLine::GetAttributesAtCharIndex(PLIndex character) const {
  const PLIndex index = fRuns.empty() ? 0 : FindRunWithCharIndex(character);
  return index < RunCount() ? &RunAt(index).attributes : nullptr;
}

// Without the flag the stored count is right as it is, and the walk over the runs is spared.
PLIndex TLine::GetNonDeletedGlyphCount() const {
  if (!Has(kLineDeletedGlyphs)) return fGlyphCount;
  PLIndex count = 0;
  for (const QLRun* run : fRuns) count += run->run().GetNonDeletedGlyphCount();
  return count;
}

const PLArray* TLine::GetRunPLArray() const {
  return fRunArray.get([this] { return PLArray::Make(std::vector<PLTypeRef>(fRuns.begin(), fRuns.end())); });
}

// --- As a whole

bool TLine::operator==(const TLine& other) const {
  // The form of std::equal with both ends also fails when the numbers of runs differ.
  return fStringRange == other.fStringRange && fGlyphCount == other.fGlyphCount &&
         std::equal(fRuns.begin(), fRuns.end(), other.fRuns.begin(), other.fRuns.end(),
                    [](const QLRun* a, const QLRun* b) { return a->run() == b->run(); });
}

TPLRef<DRPath> TLine::CopyPath() const {
  const auto path = PLMake<DRPath>();
  for (const QLRun* run : fRuns) path->add(*run->run().CopyPath());
  return path;
}

TPLRef<PLString> TLine::DebugDescription() const {
  const auto text =
      PLMake<PLMutableString>(PLFormat("run count = %ld, string range = (%ld, %ld), width = %g, A/D/L = "
                                       "%g/%g/%g, glyph count = %ld, runs = (\n",
                                       RunCount(), fStringRange.location, fStringRange.length, fWidth,
                                       fAscent, fDescent, fLeading, GetNonDeletedGlyphCount())
                                  ->view());
  for (const QLRun* run : fRuns) text->append(PLFormat("\n%@\n\n", run)->view());
  text->appendASCII(")\n");
  return text;
}

// numGlyphs is the stored count, while DebugDescription leaves deleted glyphs out. The leading
// comes from Leading(), so an empty line gives 0 here.
TPLRef<PLDictionary> TLine::CopyDescriptionDictionary(uint32_t options) const {
  TPLMutableArray runs;
  for (const QLRun* run : fRuns) runs->append(run->run().CopyDescriptionDictionary(options).get());
  TPLMutableDictionary description;
  description->set(PLSTR("numRuns"), PLNumber::Make(int64_t(RunCount())).get());
  description->set(PLSTR("numGlyphs"), PLNumber::Make(int64_t(fGlyphCount)).get());
  description->set(PLSTR("runs"), runs.get());
  if (options & kQLDescriptionMetrics) {
    const auto metrics = PLDictionary::Make({{PLSTR("ascent"), PLNumber::Make(fAscent).get()},
                                             {PLSTR("descent"), PLNumber::Make(fDescent).get()},
                                             {PLSTR("leading"), PLNumber::Make(Leading()).get()},
                                             {PLSTR("width"), PLNumber::Make(fWidth).get()}});
    description->set(PLSTR("lineMetrics"), metrics.get());
  }
  return description;
}
