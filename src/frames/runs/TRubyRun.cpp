#include "frames/runs/TRubyRun.h"

#include <quillet/QLStringAttributes.h>

#include <algorithm>

#include "core/Containers.h"
#include "text/Ranges.h"

TRubyRun::TRubyRun(const TRun& run, bool isInVerticalLine)
    : TSpecialWidthRun(run),
      fAnnotation(TRubyAnnotation::Of(attributes.ParsedDictionary()->value(kQLRubyAnnotationAttributeName))),
      fCreationRange(stringRange),
      fIsInVerticalLine(isInVerticalLine) {
  MakeLines(stringRange.length);
}

TRubyRun::TRubyRun(const TRubyRun& other, PLRange range, SubrangingStyle style)
    : TSpecialWidthRun(other, range, style),
      fAnnotation(other.fAnnotation),
      fCreationRange(other.fCreationRange),
      fIsInVerticalLine(other.fIsInVerticalLine),
      fBaseAscent(other.fBaseAscent),
      fBaseDescent(other.fBaseDescent),
      fRunsBefore(other.fRunsBefore),
      fShowsRuby(other.fShowsRuby),
      fIsSized(other.fIsSized),
      fSizedEnds(other.fSizedEnds),
      fBaseEnd(other.fBaseEnd),
      fBaseInitialAdvance(other.fBaseInitialAdvance) {
  if (range == other.stringRange) fLines = other.fLines;
}

void TRubyRun::MakeLines(PLIndex baseLength) {
  const auto style = TRubyAnnotationLine::StyleFor(fAnnotation, *this, baseLength, fIsInVerticalLine);
  fLines = {};
  for (size_t i = 0; i < fLines.size(); ++i)
    fLines[i].InitWithAnnotation(fAnnotation, QLRubyPosition(i), style);
}

// --- Bases of several runs

const TRubyAnnotation* TRubyRun::AnnotationToSize(const TRun& run) {
  const auto* const ruby =
      run.attributes.Has(TAttributes::kHasRuby) ? dynamic_cast<const TRubyRun*>(&run) : nullptr;
  return ruby && !ruby->fIsSized ? &ruby->fAnnotation : nullptr;
}

// The ruby takes its style from the first run in the order of the text; in a column from the first upright
// one.
void TRubyRun::ShareRuby(Base base) {
  TRubyRun& leader = **std::ranges::min_element(base, {}, [](const TRubyRun* run) {
    return std::pair(!run->attributes.verticalForms, run->stringRange.location);
  });
  PLRange present = leader.stringRange, whole = leader.fCreationRange;
  double ascent = 0, descent = 0;
  for (const TRubyRun* run : base) {
    present = PLRangeUnion(present, run->stringRange);
    whole = PLRangeUnion(whole, run->fCreationRange);
    if (run->attributes.verticalForms != leader.attributes.verticalForms) continue;
    const LetterHeights letters = HeightsOfBase(*run);
    ascent = std::max(ascent, letters.ascent);
    descent = std::max(descent, letters.descent);
  }
  if (present.location > whole.location || present.end() < whole.end()) {
    leader.fLines = {};
  } else if (!leader.IsIndivisible() || leader.fAnnotation.scaleToFit) {
    leader.MakeLines(whole.length);
  }
  for (TRubyRun* run : base) {
    run->fLines = leader.fLines;
    run->fBaseAscent = ascent;
    run->fBaseDescent = descent;
    run->fShowsRuby = run == base.back();
  }
  base.back()->fRunsBefore = PLIndex(base.size()) - 1;
}

double TRubyRun::WidthOf(Base base) {
  double width = 0;
  for (const TRubyRun* run : base) width += run->Width();
  return width;
}

// --- Heights. Ruby beside a character reaches beyond it by less than a sign, unless it is no reading.

LetterHeights TRubyRun::BaseHeights() const {
  const LetterHeights own = HeightsOfBase(*this);
  return {std::max(own.ascent, fBaseAscent), std::max(own.descent, fBaseDescent)};
}

double TRubyRun::GetAscent() const {
  using enum QLRubyPosition;
  const TRubyAnnotationLine& beside = LineAt(InterCharacter);
  const double ofBase = BaseHeights().ascent;
  double ascent = ofBase + LineAt(Before).Height();
  if (beside.isVertical) ascent += beside.Height() * (beside.toneLine ? 2 : 1);
  if (!attributes.verticalForms)
    ascent = std::max(ascent, ofBase + std::min(-beside.offset, beside.Height()));
  return std::max({TRun::GetAscent(), ascent, LineAt(Inline).ascent});
}

double TRubyRun::GetDescent() const {
  using enum QLRubyPosition;
  const TRubyAnnotationLine& beside = LineAt(InterCharacter);
  const LetterHeights ofBase = BaseHeights();
  const double bottom = attributes.verticalForms ? 0
                                                 : std::min(beside.offset + beside.width - ofBase.ascent,
                                                            ofBase.descent + beside.Height());
  return std::max(
      {TRun::GetDescent(), ofBase.descent + LineAt(After).Height(), LineAt(Inline).descent, bottom});
}

// --- Width

void TRubyRun::UpdateCachedMetrics() {
  const auto continues = [&](const TRun* run) { return run && AnnotationToSize(*run) == &fAnnotation; };
  if (!fIsSized && !continues(previous) && !continues(next)) UpdateWidth(nullptr, 0, 0);
}

double TRubyRun::UpdateWidth(TLine* inLine, PLIndex runIndex, double) {
  if (fIsSized) return 0;
  if (!inLine) return Size(std::array{this}, {});
  // The run whose turn comes last does it for all: by then the line shares none of them with other lines.
  const PLIndex next = runIndex + (inLine->Has(TLine::kLineRightToLeftParagraph) ? -1 : 1);
  if (next >= 0 && next < inLine->RunCount() && AnnotationToSize(inLine->RunAt(next)) == &fAnnotation)
    return 0;
  const PLRange runs = AdjacentRuns(*inLine, runIndex, AnnotationToSize);
  TInlineVector<TRubyRun*, 30> members;
  for (PLIndex i = runs.location; i < runs.end(); ++i)
    members.push_back(&static_cast<TRubyRun&>(inLine->RunAt(i)));
  const Base base(members.data(), members.size());
  if (base.size() > 1) ShareRuby(base);
  return base.back()->Size(base, SurroundingsOf(*inLine, runs));
}

// Of the base that this run ends. Ruby that needs more room than the base has waits until its neighbours are
// known.
double TRubyRun::Size(Base base, std::optional<Surroundings> surroundings) {
  using enum QLRubyPosition;
  const double baseWidth = WidthOf(base);
  const double rubyWidth = std::max({LineAt(Before).width, LineAt(After).width,
                                     attributes.verticalForms ? LineAt(InterCharacter).width : 0});
  const double room = std::max(baseWidth, rubyWidth);
  double start = 0;
  double unused = 0;  // counts in the width of the line, though no glyph moves for it
  if (rubyWidth + 2 * SpaceBesideRuby() > baseWidth) {
    if (!surroundings) return 0;
    if (fAnnotation.alignment == QLRubyAlignment::Unmoved) {
      unused = room - baseWidth;
    } else {
      start = MakeRoom(base, rubyWidth - baseWidth, *surroundings);
    }
  }
  for (const auto position : {Before, After})
    LineAt(position).UpdateWidth(fAnnotation.alignment, start, room);

  fBaseEnd = WidthOf(base);
  const double column = PlaceInterCharacterLine(start, room);
  LineAt(Inline).offset = fBaseEnd + column;
  if (const double following = column + LineAt(Inline).width; following > 0)
    AddSpaceAfterGlyph(*this, GlyphCount() - 1, following);
  fSizedEnds = GetEnds(*base.front(), WidthOf(base.first(base.size() - 1)));
  for (TRubyRun* run : base) run->fIsSized = true;
  return WidthOf(base) + unused - baseWidth;
}

TRubyRun::Ends TRubyRun::GetEnds(const TRun& first, double origin) const {
  const double lastAdvance = GlyphCount() > 0 ? storageRange.AdvanceWidthAt(GlyphCount() - 1) : 0;
  return {first.InitialAdvance().width, origin + Width() - lastAdvance, origin};
}

std::optional<TRubyRun::Ends> TRubyRun::GetEndsInLine() const {
  if (!fIsSized || (fRunsBefore > 0 && !line)) return fSizedEnds;
  if (fRunsBefore == 0) return GetEnds(*this, 0);
  PLIndex index = 0;
  while (index < line->RunCount() && &line->RunAt(index) != this) ++index;
  if (index < fRunsBefore) return {};
  double origin = 0;
  for (PLIndex i = index - fRunsBefore; i < index; ++i) {
    const auto* const run = dynamic_cast<const TRubyRun*>(&line->RunAt(i));
    if (!run || &run->fAnnotation != &fAnnotation || !run->IsIndivisible()) return {};
    origin += run->Width();
  }
  return GetEnds(line->RunAt(index - fRunsBefore), origin);
}

// The room for ruby is no white space, which would hang over the margin of a right-to-left line.
std::pair<PLIndex, double> TRubyRun::GetLeftWhitespaceGlyphCountAndWidth() const {
  return IsIndivisible() ? std::pair<PLIndex, double>() : TRun::GetLeftWhitespaceGlyphCountAndWidth();
}

// Words of ruby keep half of a word space on each side, so that they don't read as one.
double TRubyRun::SpaceBesideRuby() const {
  const bool hasWords = std::ranges::any_of(fLines, &TRubyAnnotationLine::hasWords);
  return hasWords ? Font().GetSize() / 16 : 0;
}

// White space at the line's end may hang over the margin, where ruby must not follow. Of a narrow stretch
// between two rubies each may cover a half.
TRubyRun::Surroundings TRubyRun::SurroundingsOf(const TLine& inLine, PLRange runs) const {
  const PLIndex endOfText = inLine.StringRange().end() - inLine.GetTrailingWhitespace().characters;
  const auto over = [&](PLIndex neighbour, PLIndex step, QLRubyOverhang side) {
    const auto isInLine = [&] { return neighbour >= 0 && neighbour < inLine.RunCount(); };
    const bool isAllowed = (fAnnotation.overhang == QLRubyOverhang::Auto || fAnnotation.overhang == side) &&
                           isInLine() && inLine.RunAt(neighbour).stringRange.location < endOfText;
    const double size = Font().GetSize(), most = isAllowed ? size / 4 : 0;
    for (double width = 0; isInLine() && width < size; neighbour += step) {
      const TRun& run = inLine.RunAt(neighbour);
      if (!run.AcceptsOverhang()) return std::min(most, width / 2 - SpaceBesideRuby());
      width += run.Width();
    }
    return most;
  };
  const PLRange base =
      PLRangeUnion(inLine.RunAt(runs.location).stringRange, inLine.RunAt(runs.end() - 1).stringRange);
  TCharStream::Buffer buffer;
  const char16_t* const characters = inLine.Stream()->LazyCopyChars(base, buffer);
  return {over(runs.location - 1, -1, QLRubyOverhang::Start), over(runs.end(), 1, QLRubyOverhang::End),
          characters && HasWords({characters, size_t(base.length)})};
}

// What ruby is wider than the base, less its overhang, becomes space around and between the glyphs. Answers
// where the wider of both begins.
double TRubyRun::MakeRoom(Base base, double excess, const Surroundings& allowed) const {
  const double atStart = excess * PartAtStart(fAnnotation.alignment), atEnd = excess - atStart;
  double start = std::max(atStart - allowed.start, 0.0), end = std::max(atEnd - allowed.end, 0.0);
  const double startOfWider = start - std::max(atStart, 0.0);
  if (IsDistributed(fAnnotation.alignment, allowed.isAroundWords)) {
    const double space = start + end;
    PLIndex count = 0;
    for (const TRubyRun* run : base)
      count += run->attributes.Has(TAttributes::kHorizontalInVertical) ? 1 : CountGraphemes(*run);
    const bool hasEnds = fAnnotation.alignment != QLRubyAlignment::DistributeLetter && count > 0;
    const double ends = hasEnds ? space / double(count) : 0;
    // Base and ruby are flush on a side where the ruby can't overhang, if it can on the other.
    start = (allowed.start <= 0) == (allowed.end <= 0) ? ends / 2 : allowed.start <= 0 ? 0 : ends;
    end = ends - start;
    if (count >= 2) {
      SpreadGraphemes(base, (space - ends) / double(count - 1));
    } else {
      start += (space - ends) / 2;
      end += (space - ends) / 2;
    }
  }
  base.front()->fBaseInitialAdvance = start;
  base.front()->AdvanceInitialAdvance({start, 0});
  AddSpaceAfterGlyph(*base.back(), base.back()->GlyphCount() - 1, end);
  return startOfWider;
}

// Marks stay with their base: they follow it, and stand before it in right-to-left runs.
void TRubyRun::SpreadGraphemes(Base base, double gap) {
  TRubyRun* before = nullptr;
  for (TRubyRun* run : base) {
    PLIndex last = -1;
    for (PLIndex glyph = 0; glyph < run->GlyphCount(); ++glyph) {
      if (!BeginsGrapheme(*run, glyph)) continue;
      if (last < 0) {
        if (before) AddSpaceAfterGlyph(*before, before->GlyphCount() - 1, gap);
      } else if (!run->attributes.Has(TAttributes::kHorizontalInVertical)) {
        AddSpaceAfterGlyph(*run, run->IsRightToLeft() ? last : glyph - 1, gap);
      }
      last = glyph;
    }
    if (before || last >= 0) before = run;
  }
}

// Answers the room that it takes in the line. Beside horizontal text three signs are higher than their
// character, and reach beyond it on both sides.
double TRubyRun::PlaceInterCharacterLine(double start, double room) {
  TRubyAnnotationLine& ruby = LineAt(QLRubyPosition::InterCharacter);
  if (!ruby.line) return 0;
  if (fAnnotation.alignment != QLRubyAlignment::Unmoved) {
    const double part = PartAtStart(fAnnotation.alignment);
    const LetterHeights ofBase = BaseHeights();
    ruby.offset = attributes.verticalForms ? start + (room - ruby.width) * part
                                           : (ofBase.ascent + ofBase.descent - ruby.width) * part;
  }
  // In the middle, but no lower than the upper corner of the last sign.
  const double tone = std::min(ruby.width / 2, ruby.width - ruby.Height());
  if (ruby.toneLine) ruby.toneOffset = ruby.offset + tone - ruby.toneLine->object.Width() / 2;
  return attributes.verticalForms ? 0 : ruby.Height() * (ruby.toneLine ? 2 : 1);
}

// --- Line breaks

bool TRubyRun::IsIndivisible() const {
  return std::any_of(fLines.begin(), fLines.end(),
                     [](const TRubyAnnotationLine& ruby) { return ruby.line != nullptr; });
}

Break TRubyRun::FindBreak(PLIndex start, double width, const TCharStream& stream,
                          TabMeasurementBehavior tabs) const {
  Break found = TRun::FindBreak(start, width, stream, tabs);
  const bool isCut = start + found.count < stringRange.end() && !(found.flags & kBreakRequired);
  if (isCut && start == stringRange.location && IsIndivisible()) found = {};
  if (!fIsSized) found.flags |= kBreakSpecialWidths;
  return found;
}

// --- Description

TPLRef<PLDictionary> TRubyRun::CopyDescriptionDictionary(uint32_t options) const {
  const auto number = [](double value) { return TPLNumber(float(value)); };
  const PLString* const names[] = {PLSTR("before"), PLSTR("after"), PLSTR("interCharacter"), PLSTR("inline")};
  const TPLMutableDictionary lines;
  for (size_t i = 0; i < fLines.size(); ++i) {
    const TRubyAnnotationLine& ruby = fLines[i];
    if (!ruby.line) continue;
    lines->set(names[i],
               PLDictionary::Make({{PLSTR("ascent"), number(ruby.ascent)},
                                   {PLSTR("descent"), number(ruby.descent)},
                                   {PLSTR("leading"), number(ruby.leading)},
                                   {PLSTR("width"), number(ruby.width)},
                                   {PLSTR("initialOffset"), number(ruby.offset)},
                                   {PLSTR("line"), ruby.line->object.CopyDescriptionDictionary(options)}}));
  }
  const auto advance =
      PLDictionary::Make({{PLSTR("width"), number(fBaseInitialAdvance)}, {PLSTR("height"), number(0)}});
  const TPLMutableDictionary description(TRun::CopyDescriptionDictionary(options).get());
  description->set(PLSTR("rubyAnnotations"),
                   PLDictionary::Make({{PLSTR("baseInitialAdvance"), advance}, {PLSTR("lines"), lines}}));
  description->set(PLSTR("baseAscent"), number(TRun::GetAscent()));
  description->set(PLSTR("baseDescent"), number(TRun::GetDescent()));
  return description;
}
