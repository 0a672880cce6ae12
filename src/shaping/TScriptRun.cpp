/*
 * Divides characters into stretches of one script and lists a line's stretches with their OpenType
 * tags. NextRun prefers the script that shaping noted in the runs, and otherwise reads the text,
 * keeping a stack of open brackets so that a closing one gets its partner's script.
 * GetScriptRunsForLine gathers similar runs into groups, iterates over each and hands the last
 * script on as the fallback for the next. The last script and the brackets outlive a NextRun call,
 * so a later stretch depends on those before it.
 */
#include "shaping/TScriptRun.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "core/locale/Scripts.h"
#include "text/Ranges.h"

namespace {

constexpr bool IsReal(int32_t script) { return script != USCRIPT_COMMON && script != USCRIPT_INHERITED; }

}  // namespace

// Compares the original fonts, not Font(), so runs of one group can still differ in Font().
// GetScriptRunsForLine cuts its entries there.
bool TRunComparator::RunsSimilar(const TRun& a, const TRun& b) const {
  return a.storageRange.Level() == b.storageRange.Level() && a.scriptCode == b.scriptCode &&
         a.attributes.OriginalFont()->object.Compare(b.attributes.OriginalFont()->object, false);
}

void TScriptRun::Finish(PLIndex start, PLIndex end, int32_t script) {
  fCurrent = {start, end - start};
  fScriptTag = ScriptTagForScriptCode(script);
  // A script whose tag is 'DFLT' is not remembered: Common characters behind it still take the
  // last script that has a tag of its own.
  if (fScriptTag != Tag("DFLT")) fLastScript = script;
}

// What shaping found out about whole runs.
bool TScriptRun::TakeKnownRuns(PLIndex start) {
  const TRun* run = &fLine.RunAt(fLine.FindRunWithCharIndex(start));
  const int32_t script = run->scriptCode;
  if (script == USCRIPT_INVALID_CODE) return false;
  while (run->next && run->stringRange.end() < fEnd && run->next->scriptCode == script) run = run->next;
  // Takes at least one character, so that the next call moves on. The clamp needs start < fEnd,
  // which NextRun has checked.
  Finish(start, std::clamp(run->stringRange.end(), start + 1, fEnd), script);
  return true;
}

// Paired brackets have the script of what stands before the opening one.
int32_t TScriptRun::ScriptOf(char32_t character, std::optional<int32_t> fallback) {
  const auto code = UChar32(character);
  if (u_getIntPropertyValue(code, UCHAR_BIDI_PAIRED_BRACKET_TYPE) == U_BPT_CLOSE) {
    // Brackets left open inside the pair are dropped: in "([)" the ")" removes "[" and finds "(".
    // Without any partner the stack ends up empty and the character's own script counts. The
    // partner itself stays until PassBracket removes it, because NextRun may break at this
    // character and read it again.
    const auto partner = char32_t(u_getBidiPairedBracket(code));
    while (!fBrackets.empty() && fBrackets.back().character != partner) CloseBracket();
    if (!fBrackets.empty()) return fBrackets.back().script;
  }
  UErrorCode status = U_ZERO_ERROR;
  const int32_t script = uscript_getScript(code, &status);
  return IsReal(script) ? script : fallback.value_or(script);
}

void TScriptRun::PassBracket(char32_t character, int32_t script) {
  const int32_t type = u_getIntPropertyValue(UChar32(character), UCHAR_BIDI_PAIRED_BRACKET_TYPE);
  if (type == U_BPT_OPEN) {
    fBrackets.push_back({character, script});
    // Pending brackets are the topmost ones on the stack, so a count is enough to find them again.
    if (!IsReal(script)) ++fPendingBrackets;
  } else if (type == U_BPT_CLOSE && !fBrackets.empty()) {
    CloseBracket();
  }
}

void TScriptRun::CloseBracket() {
  fBrackets.pop_back();
  if (fPendingBrackets > 0) --fPendingBrackets;
}

bool TScriptRun::NextRun(std::optional<int32_t> fallback) {
  const PLIndex start = fCurrent.end();
  if (start >= fEnd) return false;
  if (TakeKnownRuns(start)) return true;

  int32_t script = USCRIPT_COMMON;
  fPendingBrackets = 0;
  PLIndex index = start;
  while (index < fEnd) {
    PLIndex next = index;
    const char32_t character = fText.GetFullChar(next);
    // Common characters go on with the run, once that has a script.
    const int32_t found = ScriptOf(character, IsReal(script) ? script : fLastScript ? fLastScript : fallback);
    if (IsReal(found) && IsReal(script) && found != script &&
        !uscript_hasScript(UChar32(character), UScriptCode(script))) {
      break;
    }
    // The first real script also goes to the brackets opened before it. In "(a) б" the "(" is
    // pushed as Common, "a" makes it Latin, ")" and the space follow, and "б" ends the stretch at
    // 4.
    if (IsReal(found) && !IsReal(script)) {
      script = found;
      for (; fPendingBrackets > 0; --fPendingBrackets)
        fBrackets[fBrackets.size() - fPendingBrackets].script = script;
    }
    PassBracket(character, script);
    index = next + 1;
  }
  Finish(start, std::max(index, start + 1), script);
  return true;
}

// Looks at 4, 8, 16 and so on characters, from the start each time, until a script turns up or the
// run is exhausted. With 10 characters and the first letter at index 5, the second round finds it.
std::optional<int32_t> TScriptRun::FirstScriptOf(const TLine& line, const TCharStream& text,
                                                 const TRun& run) {
  constexpr PLIndex kStep = 4;
  const auto [start, length] = run.stringRange;
  for (PLIndex count = kStep;; count *= kStep) {
    TScriptRun scripts(line, text, {start, std::min(count, length)});
    if (!scripts.NextRun({})) return {};
    if (scripts.LastScript() || count >= length) return scripts.LastScript();
  }
}

TScriptRunInfos TScriptRun::GetScriptRunsForLine(const TLine& line, const TCharStream& text,
                                                 const TRunComparator& comparator) {
  TScriptRunInfos infos;
  std::optional<int32_t> lastScript;
  // Keeps the entries sorted by location, since the runs of a line need not come in the order of
  // the text.
  const auto add = [&](PLIndex start, PLIndex end, uint32_t tag) {
    const auto place = std::partition_point(infos.begin(), infos.end(), [=](const TScriptRunInfo& info) {
      return info.characters.location < start;
    });
    if (end > start) infos.insert(place, TScriptRunInfo{{start, end - start}, tag});
  };
  for (PLIndex first = 0; first < line.RunCount();) {
    PLRange characters = line.RunAt(first).stringRange;
    PLIndex next = first + 1;
    for (; next < line.RunCount() && comparator.RunsSimilar(line.RunAt(first), line.RunAt(next)); ++next)
      characters = PLRangeUnion(characters, line.RunAt(next).stringRange);
    first = next;

    TScriptRun scripts(line, text, characters);
    while (scripts.NextRun(lastScript)) {
      const auto [range, tag] = scripts.Current();
      PLIndex start = range.location;
      const TRun* run = &line.RunAt(line.FindRunWithCharIndex(start));
      // Cuts the stretch where neighbouring runs differ in font: characters 0 to 10 with such a
      // border at 6 give 0 to 6 and 6 to 10, both with the same tag.
      for (; run->next && run->stringRange.end() < range.end(); run = run->next) {
        if (run->Font().Compare(run->next->Font(), false)) continue;
        add(start, run->stringRange.end(), tag);
        start = run->stringRange.end();
      }
      add(start, range.end(), tag);
    }
    lastScript = scripts.LastScript();
  }
  return infos;
}
