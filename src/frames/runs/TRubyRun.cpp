#include "frames/runs/TRubyRun.h"

#include <quillet/QLStringAttributes.h>

#include <algorithm>

#include "core/Containers.h"

TRubyRun::TRubyRun(const TRun& run, bool isInVerticalLine)
    : TSpecialWidthRun(run),
      fAnnotation(TRubyAnnotation::Of(attributes.ParsedDictionary()->value(kQLRubyAnnotationAttributeName))) {
  const auto style = TRubyAnnotationLine::StyleFor(fAnnotation, *this, isInVerticalLine);
  for (size_t i = 0; i < fLines.size(); ++i)
    fLines[i].InitWithAnnotation(fAnnotation, QLRubyPosition(i), style);
}

TRubyRun::TRubyRun(const TRubyRun& other, PLRange range, SubrangingStyle style)
    : TSpecialWidthRun(other, range, style),
      fAnnotation(other.fAnnotation),
      fIsSized(other.fIsSized),
      fSizedEnds(other.fSizedEnds),
      fBaseEnd(other.fBaseEnd),
      fBaseInitialAdvance(other.fBaseInitialAdvance) {
  if (range == other.stringRange) fLines = other.fLines;
}

// --- Heights

double TRubyRun::GetAscent() const {
  using enum QLRubyPosition;
  const TRubyAnnotationLine& beside = LineAt(InterCharacter);
  double ascent = TRun::GetAscent() + LineAt(Before).Height();
  if (beside.isVertical) ascent += beside.Height() * (beside.toneLine ? 2 : 1);
  return std::max(ascent, LineAt(Inline).ascent);
}

double TRubyRun::GetDescent() const {
  return std::max(TRun::GetDescent() + LineAt(QLRubyPosition::After).Height(),
                  LineAt(QLRubyPosition::Inline).descent);
}

// --- Width

double TRubyRun::UpdateWidth(TLine* inLine, PLIndex runIndex, double) {
  using enum QLRubyPosition;
  if (fIsSized) return 0;
  const double baseWidth = Width();
  const double widest = std::max({baseWidth, LineAt(Before).width, LineAt(After).width,
                                  attributes.verticalForms ? LineAt(InterCharacter).width : 0});
  Overhang allowed;
  double unused = 0;  // counts in the width of the line, though no glyph moves for it
  if (widest > baseWidth) {
    if (!inLine) return 0;
    allowed = AllowedOverhang(*inLine, runIndex);
    if (fAnnotation.alignment == QLRubyAlignment::None) {
      unused = widest - baseWidth;
    } else {
      MakeRoom(widest - baseWidth, allowed);
    }
  }
  for (const auto position : {Before, After})
    LineAt(position).UpdateWidth(fAnnotation.alignment, baseWidth, allowed.start);

  fBaseEnd = Width();
  const double column = PlaceInterCharacterLine();
  LineAt(Inline).offset = fBaseEnd + column;
  if (const double following = column + LineAt(Inline).width; following > 0)
    AddSpaceAfterGlyph(*this, GlyphCount() - 1, following);
  fSizedEnds = GetEnds();
  fIsSized = true;
  return Width() + unused - baseWidth;
}

TRubyRun::Ends TRubyRun::GetEnds() const {
  return {InitialAdvance().width,
          Width() - (GlyphCount() > 0 ? storageRange.AdvanceWidthAt(GlyphCount() - 1) : 0)};
}

// The room for ruby is no white space, which would hang over the margin of a right-to-left line.
std::pair<PLIndex, double> TRubyRun::GetLeftWhitespaceGlyphCountAndWidth() const {
  return IsIndivisible() ? std::pair<PLIndex, double>() : TRun::GetLeftWhitespaceGlyphCountAndWidth();
}

TRubyRun::Overhang TRubyRun::AllowedOverhang(const TLine& inLine, PLIndex runIndex) const {
  const auto over = [&](PLIndex neighbour, QLRubyOverhang side) {
    const bool isAllowed = (fAnnotation.overhang == QLRubyOverhang::Auto || fAnnotation.overhang == side) &&
                           neighbour >= 0 && neighbour < inLine.RunCount() &&
                           inLine.RunAt(neighbour).AcceptsOverhang();
    return isAllowed ? Font().GetSize() / 4 : 0;
  };
  return {over(runIndex - 1, QLRubyOverhang::Start), over(runIndex + 1, QLRubyOverhang::End)};
}

// What ruby is wider than the base, less its overhang, becomes space around and between the glyphs.
void TRubyRun::MakeRoom(double excess, Overhang allowed) {
  const double atStart = excess * PartAtStart(fAnnotation.alignment), atEnd = excess - atStart;
  double start = atStart - std::min(allowed.start, atStart), end = atEnd - std::min(allowed.end, atEnd);
  if (IsDistributed(fAnnotation.alignment)) {
    const double space = start + end;
    const PLIndex count = attributes.Has(TAttributes::kHorizontalInVertical) ? 1 : CountGraphemes(*this);
    const bool hasEnds = fAnnotation.alignment != QLRubyAlignment::DistributeLetter && count > 0;
    const double ends = hasEnds ? space / double(count) : 0;
    // Where ruby can't overhang, base and ruby are flush.
    start = allowed.start == 0 ? 0 : allowed.end == 0 ? ends : ends / 2;
    end = ends - start;
    if (count >= 2) {
      SpreadGraphemes((space - ends) / double(count - 1));
    } else {
      start += (space - ends) / 2;
      end += (space - ends) / 2;
    }
  }
  fBaseInitialAdvance = start;
  AdvanceInitialAdvance({start, 0});
  AddSpaceAfterGlyph(*this, GlyphCount() - 1, end);
}

// Marks stay with their base: they follow it, and stand before it in right-to-left runs.
void TRubyRun::SpreadGraphemes(double gap) {
  PLIndex previous = -1;
  for (PLIndex glyph = 0; glyph < GlyphCount(); ++glyph) {
    if (!BeginsGrapheme(*this, glyph)) continue;
    if (previous >= 0) AddSpaceAfterGlyph(*this, IsRightToLeft() ? previous : glyph - 1, gap);
    previous = glyph;
  }
}

// Answers the room that it takes in the line.
double TRubyRun::PlaceInterCharacterLine() {
  TRubyAnnotationLine& ruby = LineAt(QLRubyPosition::InterCharacter);
  if (!ruby.line) return 0;
  if (fAnnotation.alignment == QLRubyAlignment::Center) {
    double length = ruby.width;
    const TLine& text = ruby.line->object;
    if (ruby.hasLightToneFirst && text.RunCount() > 0 && text.RunAt(0).GlyphCount() > 0) {
      const double mark = text.RunAt(0).InitialAdvance().width + text.RunAt(0).storageRange.AdvanceWidthAt(0);
      length += attributes.verticalForms ? mark : -mark;
    }
    ruby.offset = std::max((TRun::GetAscent() + TRun::GetDescent() - length) / 2, 0.0);
  }
  if (ruby.toneLine) ruby.toneOffset = ruby.offset + (ruby.width - ruby.toneLine->object.Width()) / 2;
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
