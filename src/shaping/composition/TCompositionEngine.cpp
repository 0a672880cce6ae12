#include "shaping/composition/TCompositionEngine.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/TCharStreamIterator.h"
#include "faces/TBaseFont.h"
#include "platform/plinth/PLLineEnds.h"
#include "platform/plinth/PLUnicode.h"
#include "shaping/TLayoutTables.h"
#include "shaping/composition/CJKCompositionRules.h"
#include "shaping/otl/GlyphLookups.h"
#include "text/CJKCompositionEngine.h"
#include "text/ImageBounds.h"
#include "text/glue/TRunGlue.h"

namespace {

using Rules = CJKCompositionRules;

constexpr double kHair = 1.0 / 24;  // of an em

bool IsComposed(const TRun& run) {
  return run.attributes.GetCompositionLanguage() > QLCompositionLanguage::Off;
}

bool IsSkipped(char32_t character) {
  return U_GET_GC_MASK(UChar32(character)) & (U_GC_ME_MASK | U_GC_CF_MASK) && character != kZWJ;
}

Rules::CharacterClass ClassIn(const TRun& run, char32_t character, QLCompositionLanguage language) {
  const bool isUpright =
      run.attributes.verticalForms || run.attributes.Has(TAttributes::kHorizontalInVertical);
  return Rules::GetCharacterClass(character, language, isUpright);
}

// --- Half-width forms

// Quotes count whatever the user's language makes of them.
bool HasHalfWidth(char32_t character, Rules::CharacterClass ofClass) {
  return ofClass <= Rules::kStop || character == 0x2018 || character == 0x2019 || character == 0x201C ||
         character == 0x201D;
}

using Signs = TInlineVector<PLIndex, 30>;  // glyphs

bool SubstituteHalfWidths(TRunGlue& glyphs, const Signs& signs) {
  const OTL::GSUB& gsub = TLayoutTables::Of(glyphs.Font()).GSUBFor(0, 0);
  if (!gsub) return false;
  OTL::GlyphLookups plan;
  OTL::GlyphLookups::Spans spans;
  for (const PLIndex sign : signs) spans.push_back({{sign, 1}});
  plan.SetLookupsInSpans(gsub.GetSingleSubstLookups({{Tag("hwid"), 1}, {Tag("HOPE"), 1}}), spans);
  SyncState sync;
  glyphs.DetermineCoverage({});
  gsub.ApplyLookups(glyphs, glyphs.Direction(), plan, sync);
  glyphs.ForgetCoverage();
  return sync.changed;
}

// By how much a sign gets narrower, and how far its ink moves in it, in points along the line.
struct Cut {
  double width;
  double moved;
};

std::optional<Cut> CutByFont(TRunGlue& glyphs, const OTL::GPOS& gpos, const OTL::PlannedLookups& lookups,
                             PLIndex sign) {
  size_t axisCount = 0;
  const int16_t* const coordinates = glyphs.Font().GetVariationValues(&axisCount);
  const double scale = glyphs.GetLineScale().x;
  const auto cut = gpos.GetSinglePosAdjustments(lookups, glyphs.GetGlyphID(sign), {coordinates, axisCount});
  const Cut found = glyphs.IsVertical() ? Cut{cut.yAdvance * scale, -cut.yPlacement * scale}
                                        : Cut{cut.xAdvance * scale, cut.xPlacement * scale};
  return found.width != 0 ? std::optional(found) : std::nullopt;
}

// The blank side goes, or the half of each side where the ink is in the middle.
Cut CutByInk(const TRun& run, PLIndex sign) {
  const double half = run.Font().GetSize() / 2;
  const double left = GetOpticalBoundsAdjustment(LeftOrRight::Left, run, sign);
  const double right = GetOpticalBoundsAdjustment(LeftOrRight::Right, run, sign);
  const bool isInMiddle = std::abs(left - right) < half / 2;
  return {-half, isInMiddle ? -half / 2 : left > right ? -half : 0};
}

// Fonts without 'hwid' glyphs may have half-width metrics ('halt', 'vhal'). Others have signs that fill a
// square. The space after a punctuation mark must not come on top of its blank half.
bool CutToHalfWidths(TRunGlue& glyphs, const Signs& signs) {
  const TFont& font = glyphs.Font();
  const TRun& run = glyphs.Line().RunAt(glyphs.FirstRun());
  const OTL::GPOS& gpos = TLayoutTables::Of(font).GPOSFor(0, 0);
  const uint32_t feature = glyphs.IsVertical() ? Tag("vhal") : Tag("halt");
  const OTL::PlannedLookups lookups = gpos ? gpos.GetLookups({{feature, 1}}) : OTL::PlannedLookups();
  bool changed = false;
  for (const PLIndex sign : signs) {
    const DRSize advance = glyphs.GetAdvance(sign);
    if (advance.width < 0.75 * font.GetSize()) continue;  // it is narrow already
    const auto ofFont = lookups.empty() ? std::nullopt : CutByFont(glyphs, gpos, lookups, sign);
    const Cut cut = ofFont ? *ofFont : CutByInk(run, sign);
    const DRPoint origin = glyphs.GetOrigin(sign);
    glyphs.SetAdvance(sign, {advance.width + cut.width, advance.height});
    glyphs.SetOrigin(sign, {origin.x + cut.moved, origin.y});
    glyphs.OrGlyphProps(sign, kGlyphSpacedForCJK);  // its width is its own from now on
    changed = true;
  }
  return changed;
}

// The view shows one run. The line remembers how wide its last punctuation mark was, for when more text
// follows it.
bool UseHalfWidths(TRunGlue& glyphs, const TCharStream& text) {
  TRun& run = glyphs.Line().RunAt(glyphs.FirstRun());
  if (!IsComposed(run) || !run.Font().GetBaseFont()) return false;
  const QLCompositionLanguage language = run.attributes.GetCompositionLanguage();
  TCharStreamIterator characters(text);
  Signs signs;
  for (PLIndex i = 0; i < run.GlyphCount(); ++i) {
    PLIndex index = glyphs.GetStringIndex(i);
    const char32_t character = characters.GetFullChar(index);
    if (HasHalfWidth(character, ClassIn(run, character, language))) signs.push_back(i);
  }
  if (signs.empty()) return false;
  const PLIndex last = run.GlyphCount() - 1;
  const double lastWidth = glyphs.GetAdvance(last).width;
  const bool isSubstituted = SubstituteHalfWidths(glyphs, signs), isCut = CutToHalfWidths(glyphs, signs);
  const bool endsLine = run.stringRange.end() == glyphs.Line().StringRange().end();
  if (endsLine && glyphs.GetAdvance(last).width != lastWidth)
    run.storageRange.SetOriginalFinalAdvanceWidth(lastWidth);
  return isSubstituted || isCut;
}

// --- Space

// Where a character is found in the line.
struct Place {
  PLIndex character;
  PLIndex run;
  PLIndex glyphsBefore;  // in the runs before it
};

using RunStarts = TInlineVector<Place, 3>;
RunStarts RunsInTextOrder(const TLine& line) {
  RunStarts runs;
  PLIndex glyphsBefore = 0;
  for (PLIndex i = 0; i < line.RunCount(); glyphsBefore += line.RunAt(i++).GlyphCount())
    runs.push_back({line.RunAt(i).stringRange.location, i, glyphsBefore});
  if (line.Has(TLine::kLineVisualOrder))
    std::ranges::stable_sort(runs.begin(), runs.end(), {}, &Place::character);
  return runs;
}

// Signs in text without rules have their whole width, and meet others as letters do.
Rules::CharacterClass ClassBeside(const TRun& run, char32_t character) {
  if (IsComposed(run)) return ClassIn(run, character, run.attributes.GetCompositionLanguage());
  const Rules::CharacterClass ofClass = ClassIn(run, character, QLCompositionLanguage::Japanese);
  return ofClass < Rules::kNarrow ? Rules::kNotAdjusted : ofClass;
}

struct Character {
  Place place;
  PLIndex end;
  char32_t code;
  Rules::CharacterClass ofClass;
};

// Text without rules keeps the spacing that it has.
Rules::Spacing SpacingBetween(const TLine& line, const Character& first, const Character& second) {
  const TRun &before = line.RunAt(first.place.run), &after = line.RunAt(second.place.run);
  const bool firstTakesPart = IsComposed(before), secondTakesPart = IsComposed(after);
  if (!firstTakesPart && !secondTakesPart) return {};
  const TAttributes& attributes = secondTakesPart ? after.attributes : before.attributes;
  Rules::Spacing spacing = Rules::GetCharacterSpacing(attributes.GetCompositionLanguage(), first.code,
                                                      first.ofClass, second.code, second.ofClass);
  if (!firstTakesPart) {
    spacing.firstSpace = 0;
    spacing.trimFirst = spacing.tightenFirst = false;
  }
  if (!secondTakesPart) {
    spacing.secondSpace = 0;
    spacing.trimSecond = spacing.tightenSecond = false;
  }
  return spacing;
}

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
  if (space.isAtLineEnd) {
    glyphs.SetInterGlyphsExtraSpace(glyph, blank + amount);
  } else if (space.side == Side::After) {
    glyphs.AddNeighbourSpace(glyph, {0, amount - blank});
  } else {
    glyphs.AddNeighbourSpace(glyph, {amount - blank, 0});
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
  view.defersAdvances.reset();  // the other glyphs are kerned already
  for (PLIndex i = 0; i < line.RunCount(); ++i) {
    view.SetRunRange({i, 1});
    changed |= UseHalfWidths(view, text);
  }

  LineSpacer spacer(line, text);
  TCharStreamIterator characters(text);
  const RunStarts runs = RunsInTextOrder(line);
  const auto read = [&](Place place) {
    PLIndex last = place.character;
    const char32_t code = characters.GetFullChar(last);
    return Character{place, last + 1, code, ClassBeside(line.RunAt(place.run), code)};
  };
  Character previous = read(runs[0]);
  PLIndex next = previous.end;
  // Punctuation at the end of a line may stand closer to the margin.
  const auto endLine = [&] {
    const TRun& last = line.RunAt(previous.place.run);
    bool isAngleBracket = false;
    if (!IsComposed(last) || line.Has(TLine::kLineBidi) ||
        !Rules::ShouldGlyphImageRightFlush(last.attributes.GetCompositionLanguage(),
                                           last.attributes.verticalForms, previous.code, &isAngleBracket))
      return;
    spacer.AddAfter(previous.place, {Side::After, 0, true, true, isAngleBracket});
    changed = true;
  };
  for (const auto& [start, i, glyphsBefore] : runs) {
    const TRun& run = line.RunAt(i);
    for (next = std::max(next, start); next < run.stringRange.end();) {
      const Character character = read({next, i, glyphsBefore});
      next = character.end;
      if (IsSkipped(character.code)) continue;
      if (PLEndsLine(character.code)) {
        endLine();
      } else if (const auto spacing = SpacingBetween(line, previous, character); spacing.IsApplied()) {
        spacer.Add(previous.place, character.place, spacing);
        changed = true;
      }
      previous = character;
      // Of text without rules only the ends meet other text.
      if (!IsComposed(run)) next = std::max(next, run.stringRange.end() - 1);
    }
  }
  endLine();
  return changed;
}
