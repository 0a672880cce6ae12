#include "shaping/composition/TCompositionEngine.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "core/TCharStreamIterator.h"
#include "fonts/face/TBaseFont.h"
#include "layout/geometry/ImageBounds.h"
#include "shaping/TLayoutTables.h"
#include "shaping/TRunGlue.h"
#include "shaping/composition/CJKCompositionEngine.h"
#include "shaping/composition/CJKCompositionRules.h"
#include "shaping/otl/GlyphLookups.h"

namespace {

using Rules = CJKCompositionRules;

constexpr double kHair = 1.0 / 24;  // of an em

bool IsComposed(const TRun& run) {
  return run.attributes.GetCompositionLanguage() > QLCompositionLanguage::None;
}

bool IsSkipped(char32_t character) {
  constexpr char32_t kJoiner = 0x200D;
  return U_GET_GC_MASK(UChar32(character)) & (U_GC_ME_MASK | U_GC_CF_MASK) && character != kJoiner;
}

// --- Forms of half the width

bool HasHalfWidth(char32_t character, QLCompositionLanguage language) {
  switch (CJKCompositionEngine::GetCharacterClass(character)) {
    case CJKCompositionEngine::kFullwidthMark:
      return language == QLCompositionLanguage::Japanese;
    case CJKCompositionEngine::kNarrow:
    case CJKCompositionEngine::kSpace:
    case CJKCompositionEngine::kNotAdjusted:
    case CJKCompositionEngine::kWide:
      // Quotes count whatever the user's language makes of them.
      return character == 0x2018 || character == 0x2019 || character == 0x201C || character == 0x201D;
    default:
      return true;
  }
}

// The view shows one run. The line remembers how wide its last sign was, for when more text follows it.
bool SubstituteHalfWidths(TRunGlue& glyphs, const TCharStream& text) {
  TRun& run = glyphs.Line().RunAt(glyphs.FirstRun());
  if (!IsComposed(run) || run.GlyphCount() == 0 || !run.Font().GetBaseFont()) return false;
  const OTL::GSUB& gsub = TLayoutTables::Of(run.Font()).GSUBFor(0, 0);
  if (!gsub) return false;
  const OTL::PlannedLookups lookups = gsub.GetSingleSubstLookups({{Tag("hwid"), 1}, {Tag("HOPE"), 1}});
  if (lookups.empty()) return false;

  TCharStreamIterator characters(text);
  OTL::GlyphLookups plan;
  const QLCompositionLanguage language = run.attributes.GetCompositionLanguage();
  const PLIndex last = run.GlyphCount() - 1;
  for (PLIndex i = 0; i <= last; ++i) {
    PLIndex index = glyphs.GetStringIndex(i);
    if (!HasHalfWidth(characters.GetFullChar(index), language)) continue;
    for (const OTL::PlannedLookup& lookup : lookups) plan.SetLookupInRange<true>(lookup, {i, 1});
  }
  const uint16_t lastGlyph = glyphs.GetGlyphID(last);
  const double lastWidth = glyphs.GetAdvance(last).width;
  SyncState sync;
  glyphs.DetermineCoverage({});
  gsub.ApplyLookups(glyphs, glyphs.Direction(), plan, sync);
  glyphs.ForgetCoverage();
  glyphs.UpdateAdvancesIfNeeded();
  const bool endsLine = run.stringRange.end() == glyphs.Line().StringRange().end();
  if (endsLine && glyphs.GetGlyphID(last) != lastGlyph)
    run.storageRange.SetOriginalFinalAdvanceWidth(lastWidth);
  return sync.changed;
}

// --- Space

// Where a character is found in the line.
struct Place {
  PLIndex character;
  PLIndex run;
  PLIndex glyphsBefore;  // in the runs before it
};

enum class Side { After, Before };
struct Space {
  Side side;
  double ems;
  bool trims;
  bool isAtLineEnd = false;
  bool isAngleBracket = false;
};

void CJKAddSpace(TRun& run, PLIndex glyph, const Space& space) {
  if (run.attributes.Has(TAttributes::kHorizontalInVertical)) return;
  TStorageRange& glyphs = run.storageRange;
  const double size = run.Font().GetSize(), amount = space.ems * size;
  double blank = 0;
  if (space.trims)
    blank = GetOpticalBoundsAdjustment(space.side == Side::After ? LeftOrRight::Right : LeftOrRight::Left,
                                       run, glyph);
  if (space.trims && space.isAtLineEnd && !space.isAngleBracket) blank -= size * kHair;
  const DRSize advance = glyphs.AdvanceAt(glyph);
  glyphs.SetAdvance(glyph, {advance.width + amount - (space.isAtLineEnd ? 0 : blank), advance.height});
  if (space.side == Side::After) {
    glyphs.SetInterGlyphsExtraSpace(glyph, space.isAtLineEnd ? blank + amount : amount);
  } else {
    const DRPoint origin = glyphs.OriginAt(glyph);
    glyphs.SetOrigin(glyph, {origin.x + amount - blank, origin.y});
  }
  glyphs.SetProps(glyph, glyphs.PropsAt(glyph) | kGlyphSpacedForCJK);
}

class LineSpacer {
 public:
  LineSpacer(TLine& line, const TCharStream& text) : fLine(line), fText(text) {}

  void Add(Place first, Place second, const Rules::Spacing& spacing) {
    if (fLine.Has(TLine::kLineBidi)) return AddAmongDirections(first, second, spacing);
    AddAfter(first,
             {Side::After, spacing.firstSpace - (spacing.tightenFirst ? kHair : 0), spacing.trimFirst});
    if (spacing.secondSpace == 0 && !spacing.trimSecond && !spacing.tightenSecond) return;
    const auto [glyphs, before] = GlyphsOf(second);
    for (PLIndex i = glyphs.location; i < glyphs.end(); ++i) {
      if (AddToGlyph(
              second.run, i - before,
              {Side::Before, spacing.secondSpace - (spacing.tightenSecond ? kHair : 0), spacing.trimSecond}))
        return;
    }
  }
  void AddAfter(Place first, const Space& space) {
    if (space.ems == 0 && !space.trims) return;
    const auto [glyphs, before] = GlyphsOf(first);
    for (PLIndex i = glyphs.end() - 1; i >= glyphs.location; --i)
      if (AddToGlyph(first.run, i - before, space)) return;
  }

 private:
  std::pair<PLRange, PLIndex> GlyphsOf(Place place) const {
    const auto type = PLStringCharacterClusterType::ComposedCharacter;
    return {fLine.GetClusterRange(fText, place.run, place.glyphsBefore, place.character, type).glyphs,
            place.glyphsBefore};
  }
  // The glyph counts from the given run on and may stand in one behind it. False for a deleted one.
  bool AddToGlyph(PLIndex run, PLIndex glyph, const Space& space) {
    while (run < fLine.RunCount() && glyph >= fLine.RunAt(run).GlyphCount())
      glyph -= fLine.RunAt(run++).GlyphCount();
    if (run == fLine.RunCount() || glyph < 0 || fLine.RunAt(run).storageRange.IsDeleted(glyph)) return false;
    CJKAddSpace(fLine.RunAt(run), glyph, space);
    return true;
  }
  // Which sides meet is only known within one direction, so nothing is trimmed.
  void AddAmongDirections(Place first, Place second, const Rules::Spacing& spacing) {
    TRun& run = fLine.RunAt(first.run);
    TRun& next = fLine.RunAt(second.run);
    if (run.storageRange.Level() != next.storageRange.Level()) return;
    const auto add = [](TRun& to, PLIndex character, Side side, double ems) {
      const PLIndex glyph = to.GetGlyphIndexForCharIndex<false>(character);
      if (ems != 0 && glyph >= 0 && glyph < to.GlyphCount()) CJKAddSpace(to, glyph, {side, ems, false});
    };
    add(run, first.character, Side::After, spacing.firstSpace);
    add(next, second.character, Side::Before, spacing.secondSpace);
  }

  TLine& fLine;
  const TCharStream& fText;
};

}  // namespace

bool TCompositionEngine::AdjustSpacing(TLine& line, const TCharStream& text) {
  if (!line.Has(TLine::kLineComposition) || line.StringRange().length == 0 || line.RunCount() == 0)
    return false;
  if (!CJKCompositionEngine::IsEnabled()) return false;
  bool changed = false;
  TRunGlue view(line);
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    view.SetRunRange({i, 1});
    changed |= SubstituteHalfWidths(view, text);
  }

  LineSpacer spacer(line, text);
  TCharStreamIterator characters(text);
  Place previous{-1, 0, 0};
  char32_t previousCharacter = 0;
  Rules::CharacterClass previousClass = Rules::kUnknown;
  PLIndex glyphsBefore = 0;
  for (PLIndex i = 0; i < line.RunCount(); glyphsBefore += line.RunAt(i++).GlyphCount()) {
    const TRun& run = line.RunAt(i);
    const QLCompositionLanguage language = run.attributes.GetCompositionLanguage();
    // Of text without such rules only the last character has a neighbour that has them.
    PLIndex index = IsComposed(run) ? run.stringRange.location
                                    : std::max(run.stringRange.end() - 1, run.stringRange.location);
    for (; index < run.stringRange.end(); ++index) {
      const Place place{index, i, glyphsBefore};
      const char32_t character = characters.GetFullChar(index);
      Rules::CharacterClass ofClass = Rules::kUnknown;
      if (IsComposed(run)) {
        if (IsSkipped(character)) continue;
        ofClass = Rules::GetCharacterClass(character, language);
        if (previous.character >= 0) {
          if (previousClass == Rules::kUnknown)
            previousClass = Rules::GetCharacterClass(previousCharacter, language);
          const Rules::Spacing spacing =
              Rules::GetCharacterSpacing(language, previousCharacter, previousClass, character, ofClass);
          if (spacing.IsApplied()) {
            spacer.Add(previous, place, spacing);
            changed = true;
          }
        }
      }
      previous = place;
      previousCharacter = character;
      previousClass = ofClass;
    }
  }

  // A sign at the end of a line may stand closer to the margin.
  const TRun& last = line.RunAt(previous.run);
  bool isAngleBracket = false;
  if (previous.character >= 0 && IsComposed(last) &&
      Rules::ShouldGlyphImageRightFlush(last.attributes.GetCompositionLanguage(), previousCharacter,
                                        &isAngleBracket)) {
    spacer.AddAfter(previous, {Side::After, 0, true, true, isAngleBracket});
    changed = true;
  }
  return changed;
}
