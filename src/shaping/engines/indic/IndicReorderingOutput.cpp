/*
 * Collects the marks of one syllable and writes them to the output when the caller asks for their
 * place. The note methods take the marks from last to first and give them a kind and, for some, a
 * reorder class; finishMatras then reverses the list and finds where the syllable has to end.
 * After that the write methods pick marks by class, or by kind where there is no class. A mark
 * remembers where it was written, which keeps it from being written twice.
 */
#include "shaping/engines/indic/IndicReorderingOutput.h"

#include <algorithm>

#include "shaping/engines/indic/IndicFeatures.h"

using namespace IndicClass;

namespace {

using GlyphKind = OpenTypeReorderingOutput::Kind;

constexpr char32_t kOriyaCandrabindu = 0x0B01;

}  // namespace

void IndicReorderingOutput::noteSyllableModifier(char32_t character, PLIndex source, uint32_t charClass) {
  const bool isAbove = (charClass & kPosition) == kAbove;
  const auto reorderClass =
      character == kOriyaCandrabindu ? ReorderClass::BeforeSubscript : ReorderClass::SyllableEnd;
  fMarks.push_back({isAbove ? Kind::ModifierAbove : Kind::Other, reorderClass, character, source, charClass});
}

void IndicReorderingOutput::noteVowelModifier(char32_t character, PLIndex source, uint32_t charClass) {
  const uint32_t position = charClass & kPosition;
  const Kind kind = position == kAfter   ? Kind::AccentAfter
                    : position == kAbove ? Kind::AccentAbove
                    : position == kBelow ? Kind::AccentBelow
                                         : Kind::Other;
  fMarks.push_back({kind, ReorderClass::None, character, source, charClass});
}

bool IndicReorderingOutput::noteMatra(char32_t character, PLIndex source, uint32_t charClass) {
  switch (charClass & kCategory) {
    case kNukta:
      fMarks.push_back({Kind::Nukta, ReorderClass::None, character, source, charClass});
      return true;
    case kSignInPlace:
      fMarks.push_back({Kind::SignInPlace, ReorderClass::None, character, source, charClass});
      return true;
    case kMatra:
      break;
    default:
      return false;
  }
  const uint32_t row = SplitRowOf(charClass);
  if (row == 0) {
    saveMatra(character, source, GlyphKind::Own);
    return true;
  }
  // The last part takes over the glyph of the split matra.
  auto glyph = GlyphKind::Replaced;
  // The parts are saved backwards like other marks, and finishMatras turns them round. Of two
  // parts, the second is saved first and replaces the matra's own glyph; the first is then saved
  // as an inserted one.
  const IndicClassTable::SplitMatra& parts = fScript.SplitMatraAt(row);
  for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
    if (*part) saveMatra(*part, source, std::exchange(glyph, GlyphKind::Inserted));
  }
  return true;
}

void IndicReorderingOutput::saveMatra(char32_t character, PLIndex source, GlyphKind glyph) {
  const uint32_t charClass = fScript.getCharClass(character);
  MarkInfo mark{Kind::Other, ReorderClass::None, character, source, charClass, glyph};
  switch (charClass & kPosition) {
    case kAfter:
      mark.kind = Kind::MatraAfter;
      mark.reorderClass = fScript.rules.matraClassAfter;
      if (mark.reorderClass == ReorderClass::None) mark.reorderClass = fScript.ReorderClassOf(character);
      break;
    case kBelow:
      mark.kind = Kind::MatraBelow;
      break;
    case kAbove:
      mark.kind = Kind::MatraAbove;
      break;
    case kBefore:
      mark.kind = Kind::MatraBefore;
      break;
    default:
      break;
  }
  fMarks.push_back(mark);
}

void IndicReorderingOutput::assignReorderClasses() {
  for (MarkInfo& mark : fMarks) {
    // Until this runs, matras above and below have no class and belong to writeMabove and
    // writeMbelow. A class other than None leaves them to Write(ReorderClass).
    if (mark.kind == Kind::MatraAbove) mark.reorderClass = fScript.rules.matraClassAbove;
    if (mark.kind == Kind::MatraBelow) mark.reorderClass = fScript.rules.matraClassBelow;
  }
}

// One that occurs twice, or a matra after another one that it should precede.
size_t IndicReorderingOutput::FindMisplacedMark(size_t first, bool checksMatras) const {
  uint32_t seen = 0;
  for (size_t i = first; i < fMarks.size(); ++i) {
    const Kind kind = fMarks[i].kind;
    if (kind == Kind::Other || kind == Kind::Nukta || (IsMatra(kind) && !checksMatras)) continue;
    const uint32_t bit = uint32_t(1) << int(kind);
    // The bits of the matra kinds after this one. MatraAbove is kind 6, so bit is 64 and later is
    // 512 - 128 = 384, the bits of kinds 7 and 8. For MatraAfter, kind 8, nothing is left: 512 -
    // 512 = 0.
    const uint32_t later = IsMatra(kind) ? (uint32_t(2) << int(Kind::MatraAfter)) - 2 * bit : 0;
    if (seen & (bit | later)) return i;
    seen |= bit;
  }
  return fMarks.size();
}

// Post-base matras may be repeated: then the search begins anew at the last of them.
size_t IndicReorderingOutput::FindMisplacedMark(bool checksMatras) const {
  const auto bothStandAfter = [](const MarkInfo& mark, const MarkInfo& next) {
    return mark.kind == Kind::MatraAfter && next.kind == Kind::MatraAfter;
  };
  size_t found = FindMisplacedMark(0, checksMatras);
  while (found < fMarks.size() && fMarks[found].kind == Kind::MatraAfter) {
    for (const MarkInfo* pair = fMarks.begin() + found;
         (pair = std::adjacent_find(pair, fMarks.end(), bothStandAfter)) != fMarks.end();) {
      found = size_t(++pair - fMarks.begin());
    }
    // The new search starts at the mark found with nothing seen, so it can only find a later one
    // and the loop ends. For three post-base matras, found goes from 1 to 2, and the search from
    // there finds nothing.
    found = FindMisplacedMark(found, checksMatras);
  }
  return found;
}

PLIndex IndicReorderingOutput::CutAt(size_t mark) {
  const PLIndex source = fMarks[mark].source;
  // The parts of a split matra share their source, so they go together even if just one is
  // misplaced.
  const auto isCut = [&](const MarkInfo& other) { return other.source >= source; };
  fMarks.erase(std::remove_if(fMarks.begin(), fMarks.end(), isCut), fMarks.end());
  return source;
}

PLIndex IndicReorderingOutput::finishMatras(PLIndex end, bool checksMatras) {
  std::reverse(fMarks.begin(), fMarks.end());
  // This has to come before nuktas take over the kind of the mark before them, or a matra with its
  // nukta would count as a repeated one.
  const size_t misplaced = FindMisplacedMark(checksMatras);
  if (misplaced < fMarks.size()) return CutAt(misplaced);

  bool hasMatra = false, isClosed = false;  // by a mark that keeps its place
  for (size_t i = 0; i < fMarks.size(); ++i) {
    MarkInfo& mark = fMarks[i];
    if (mark.kind == Kind::Nukta) {
      mark.kind = i ? fMarks[i - 1].kind : Kind::Other;
      mark.reorderClass = i ? fMarks[i - 1].reorderClass : ReorderClass::None;
    }
    if (IsMatra(mark.kind) && isClosed) return CutAt(i);
    hasMatra |= IsMatra(mark.kind);
    // Only a sign behind a matra closes. With a matra at 3, such a sign at 4 and a matra at 5, the
    // syllable ends at 5.
    isClosed |= hasMatra && mark.kind == Kind::SignInPlace;
  }
  return end;
}

void IndicReorderingOutput::writeMpost() {
  using enum ReorderClass;
  for (const auto reorderClass : {BeforeSubscript, AfterSubscript, AfterPostscript}) Write(reorderClass);
}

void IndicReorderingOutput::writeVMpost() {
  Write(Kind::AccentAfter);
  Write(ReorderClass::SyllableEnd);
}

bool IndicReorderingOutput::Write(Kind kind) {
  bool found = false;
  for (MarkInfo& mark : fMarks) {
    if (mark.kind != kind || mark.reorderClass != ReorderClass::None) continue;
    Write(mark);
    // True also for a mark that had been written before.
    found = true;
  }
  return found;
}

void IndicReorderingOutput::Write(ReorderClass reorderClass) {
  for (MarkInfo& mark : fMarks)
    if (mark.reorderClass == reorderClass) Write(mark);
}

void IndicReorderingOutput::Write(MarkInfo& mark) {
  if (mark.written >= 0) return;
  mark.written = fOutput.size();
  fOutput.writeChar(mark.character, mark.source, IndicFeatures::kPostBaseFeatures, mark.charClass,
                    mark.glyph);
}

void IndicReorderingOutput::noteBaseConsonant() {
  // Has to run right before the base is written, as the output's size is taken for the base's
  // position. A nukta that took the kind of a pre-base matra gets a fixup too.
  for (const MarkInfo& mark : fMarks) {
    if (mark.kind == Kind::MatraBefore && mark.written >= 0) fFixups.add(fOutput.size(), mark.written, 1);
  }
}
