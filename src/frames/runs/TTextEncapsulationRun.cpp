#include "frames/runs/TTextEncapsulationRun.h"

#include <quillet/QLStringAttributes.h>

#include <algorithm>

#include "frames/MaskedPaths.h"
#include "platform/tracery/DRContext.h"
#include "platform/tracery/DRPathOperations.h"

// The platter is made anew: the copy may be justified or cut.
TTextEncapsulationRun::TTextEncapsulationRun(const TTextEncapsulationRun& other)
    : TSpecialWidthRun(other),
      fGroup(other.fGroup),
      fNeedsWidthUpdate(other.fNeedsWidthUpdate),
      fHasLeadingPad(other.fHasLeadingPad),
      fHasTrailingPad(other.fHasTrailingPad) {}

// Text of a finished line is encoded again, which takes the pads out of its advances.
TTextEncapsulationRun::TTextEncapsulationRun(const TTextEncapsulationRun& other, PLRange range,
                                             SubrangingStyle style)
    : TSpecialWidthRun(other, range, style), fHasTrailingPad(other.fHasTrailingPad) {
  if (other.fNeedsWidthUpdate) return;
  glyphOrder = GlyphOrder::Broken;
  if (!rareData) return;
  rareData->initialAdvance = {};
  rareData->stretchFactors.clear();
}

// --- Layout

// Bidi reordering may put a line end apart from the text before it, where its platter would be an empty one.
static bool IsLineEnd(const TRun& run) {
  for (PLIndex i = 0; i < run.GlyphCount(); ++i)
    if (!(run.storageRange.PropsAt(i) & kGlyphLineBreak)) return false;
  return run.GlyphCount() > 0;
}

// Null for runs of other kinds, which may have the attribute too.
static const PLObject* EncapsulationOf(const TRun& run) {
  const bool isOnPlatter = dynamic_cast<const TTextEncapsulationRun*>(&run) && !IsLineEnd(run);
  return isOnPlatter ? run.attributes.rareData->encapsulation : nullptr;
}

void TTextEncapsulationRun::MakeGroup(TLine& inLine, PLIndex runIndex) {
  const PLRange runs = AdjacentRuns(inLine, runIndex, EncapsulationOf);
  const auto member = [&](PLIndex index) -> auto& {
    return static_cast<TTextEncapsulationRun&>(inLine.RunAt(index));
  };
  double width = 0;
  DRRect ink;
  for (PLIndex i = runs.location; i < runs.end(); ++i) {
    const TRun& run = member(i);
    double x = 0, y = -run.attributes.BaselineOffset();
    ink = DRRectUnion(ink, run.TRun::GetImageBounds(nullptr, {0, run.GlyphCount()}, x, y));
    width += run.Width();
  }

  // Text is centred by its capitals, but by its ink where that leaves the font's ascent and descent. In a
  // column all of it stands in the middle.
  const TextEncapsulationData& data = Data();
  const bool isInColumn = inLine.Has(TLine::kLineVertical) || attributes.verticalForms;
  const double ratio = Font().GetSize() / data.baseFontSize, capHeight = CapHeight();
  const auto original = attributes.OriginalFont();
  const bool isTall = !isInColumn && (ink.origin.y < -ratio * original->object.GetDescent() ||
                                      ink.origin.y + ink.size.height > ratio * original->object.GetAscent());

  constexpr double kRoomForCorners[] = {0, 0.0625, 0.25};  // by shape, in cap heights
  const double outline = data.GetOutlineWidth();
  const double pad =
      outline + std::max(capHeight * kRoomForCorners[data.shape] + (data.GetPlatterHeight() - capHeight) / 2,
                         (data.minimumWidth - width - outline) / 2);
  width += member(runs.end() - 1).fHasTrailingPad ? pad : 2 * pad;
  const auto group = std::make_shared<const RunGroup>(
      RunGroup{.runs = runs,
               .middle = isInColumn ? 0 : data.baseCapHeight / 2,
               .middleOfInk = isTall ? std::optional(ink.origin.y + ink.size.height / 2) : std::nullopt,
               .pad = pad,
               .width = width});
  for (PLIndex i = runs.location; i < runs.end(); ++i) member(i).fGroup = group;
}

double TTextEncapsulationRun::CapHeight() const {
  return Font().GetSize() / Data().baseFontSize * Data().baseCapHeight;
}

double TTextEncapsulationRun::UpdateWidth(TLine* inLine, PLIndex runIndex, double) {
  if (!inLine) return 0;
  if (IsLineEnd(*this)) {
    attributes.presence &= ~TAttributes::kHasEncapsulation;  // so that it hangs
    fNeedsWidthUpdate = false;
    return 0;
  }
  if (!fGroup || !fGroup->runs.contains(runIndex)) MakeGroup(*inLine, runIndex);
  const double middleOfText = fGroup->middleOfInk.value_or(attributes.verticalForms ? 0 : CapHeight() / 2);
  const double baseline =
      attributes.GetOriginalValueOf(kQLBaselineOffsetAttributeName) + fGroup->middle - middleOfText;
  attributes.SetBaselineShift(baseline - attributes.OwnBaselineOffset());
  const double width = Width();
  if (runIndex == fGroup->runs.location && !std::exchange(fHasLeadingPad, true))
    AdvanceInitialAdvance({fGroup->pad, 0});
  if (runIndex == fGroup->runs.end() - 1 && !std::exchange(fHasTrailingPad, true)) {
    PLIndex last = GlyphCount() - 1;  // that has to fit: a line end always does
    while (last > 0 && storageRange.PropsAt(last) & kGlyphLineBreak) --last;
    AddSpaceAfterGlyph(*this, last, fGroup->pad);
  }
  fNeedsWidthUpdate = false;
  return Width() - width;
}

void TTextEncapsulationRun::ClosePlatter(Side side, bool isCut) {
  bool& hasPad = side == Side::Left ? fHasLeadingPad : fHasTrailingPad;
  if (!fGroup || (std::exchange(hasPad, true) && !isCut)) return;
  storageRange.DetachStorageIfShared();
  if (side == Side::Left) {
    AdvanceInitialAdvance({fGroup->pad, 0});
  } else {
    AddSpaceAfterGlyph(*this, GlyphCount() - 1, fGroup->pad);
  }
}

// --- The platter

// All of the group, as they stand in the line now: truncation may have taken some. None when the line is
// gone.
TInlineVector<const TTextEncapsulationRun*, 30> TTextEncapsulationRun::RunsOnPlatter() const {
  TInlineVector<const TTextEncapsulationRun*, 30> runs;
  for (PLIndex i = 0; line && i < line->RunCount(); ++i) {
    const auto* const run = dynamic_cast<const TTextEncapsulationRun*>(&line->RunAt(i));
    if (run && run->fGroup == fGroup) {
      runs.push_back(run);
    } else if (std::find(runs.begin(), runs.end(), this) != runs.end()) {
      break;
    } else {
      runs.clear();
    }
  }
  return runs;
}

TPLRef<DRPath> TTextEncapsulationRun::CopyPlatterPath() const {
  const TextEncapsulationData& data = Data();
  const auto runs = RunsOnPlatter();
  if (runs.empty() ? !fHasLeadingPad : runs[0] != this) return nullptr;
  double width = runs.empty() ? fGroup->width : 0;
  for (const TRun* run : runs) width += run->Width();

  constexpr double kCornerRadius[] = {0, 0.25, 0.5};  // by shape, in platter heights
  const double height = data.GetPlatterHeight(), outline = data.GetOutlineWidth();
  const DRRect rect{{outline, fGroup->middle - height / 2}, {width - 2 * outline, height}};
  const auto shape =
      PLAdopt(data.shape == kQLTextEncapsulationShapeRectangle
                  ? DRPathCreateWithRect(rect, nullptr)
                  : DRPathCreateWithRoundedRect(rect, height * kCornerRadius[data.shape], nullptr));
  if (data.IsFilled()) return shape;
  constexpr double kMiterLimit = 10;
  const auto stroke = DRPathStroked(shape, outline, DRLineJoin::Miter, kMiterLimit);
  if (attributes.verticalForms) return stroke;

  // The outline leaves a gap around glyphs that reach into it.
  const auto glyphs = PLMake<DRPath>();
  for (const auto* run : runs) run->AddGlyphs(Origin(), *glyphs);
  if (DRPathIsEmpty(glyphs)) return stroke;
  const DRRect room = DRRectInset(stroke->bounds(), 1.5 * outline, 1.5 * outline), ink = glyphs->bounds();
  if (DRRectContainsPoint(room, ink.origin) &&
      DRRectContainsPoint(room, {ink.origin.x + ink.size.width, ink.origin.y + ink.size.height}))
    return stroke;
  return CreateMaskedPath(stroke, glyphs, outline, nullptr, true);
}

void TTextEncapsulationRun::AddGlyphs(DRPoint origin, DRPath& glyphs) const {
  const DRAffineTransform toLine = attributes.textMatrix.value_or(DRAffineTransformIdentity);
  glyphs.add(*CopyPath(), DRAffineTransformConcat(toLine, {1, 0, 0, 1, -origin.x, -origin.y}));
}

const DRPath* TTextEncapsulationRun::Platter() const {
  return fGroup ? fPlatter.get([this] { return CopyPlatterPath(); }) : nullptr;
}

const DRPath* TTextEncapsulationRun::PlatterWithoutText() const {
  return fPlatterWithoutText.get([this] {
    const auto glyphs = PLMake<DRPath>();
    for (const auto* run : RunsOnPlatter())
      if (run->IsKnockedOut()) run->AddGlyphs(Origin(), *glyphs);
    return DRPathIsEmpty(glyphs) ? TPLRef<DRPath>(PLShare(Platter())) : DRPathSubtracted(Platter(), glyphs);
  });
}

TPLRef<DRPath> TTextEncapsulationRun::CopyEncapsulationPath() const {
  if (!Platter()) return nullptr;
  const DRAffineTransform toLine{1, 0, 0, 1, Origin().x, Origin().y};
  return PLAdopt(DRPathCreateCopyByTransformingPath(Platter(), &toLine));
}

DRRect TTextEncapsulationRun::GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const {
  const DRPoint origin{x - InitialAdvance().width, y - InitialAdvance().height};
  const DRRect ink = TRun::GetImageBounds(context, range, x, y);
  if (DRRectIsNull(ink) || !Platter()) return ink;
  const DRRect platter = DRRectOffset(Platter()->bounds(), origin.x, origin.y);
  return DRRectIsEmpty(ink) ? platter : DRRectUnion(ink, platter);
}

// --- Drawing

// Glyphs in the colour of their platter would not show, so they are holes in it. Pictures have no outline.
bool TTextEncapsulationRun::IsKnockedOut() const {
  const PLTypeRef text = attributes.foregroundColor, platter = Data().enclosureColor.get();
  return fGroup && Data().IsFilled() && (!text || !platter || PLEqual(text, platter)) &&
         !DRPathIsEmpty(CopyPath());
}

void TTextEncapsulationRun::DrawGlyphsAtPositions(
    DRContext* context, PLRange range, const DRPoint* positions,
    const DrawGlyphsAtPositionsConfiguration& configuration) const {
  if (range.length <= 0) return;
  if (configuration.drawsBackground) DrawBackground(context, range, configuration.attributes);
  // Once for a run that is drawn in parts: it would cover the parts before.
  if (range.location == 0 && Platter()) {
    DRContextSaveGState(context);
    DRContextConcatCTM(context,
                       DRAffineTransformTranslate(GetTextMatrixOfLine(context), Origin().x, Origin().y));
    // Parts of the text may have colours of their own, which are not that of the platter.
    const bool isWhole = range.length == GlyphCount();
    const TAttributes& text = configuration.attributes && isWhole ? *configuration.attributes : attributes;
    const PLTypeRef color = Data().enclosureColor.get();
    if (color || !(text.drawing & TAttributes::kForegroundFromContext))
      TAttributes::SetFillColor(context, color ? color : text.foregroundColor.get());
    DRContextFillPath(context, PlatterWithoutText());
    DRContextRestoreGState(context);
  }
  DRContextSaveGState(context);
  DRContextSetShouldSubpixelQuantizeFonts(context, false);
  if (IsKnockedOut()) DRContextSetAlpha(context, 0);  // a document still has the text
  TRun::DrawGlyphsAtPositions(context, range, positions,
                              {.drawsBackground = false, .attributes = configuration.attributes});
  DRContextRestoreGState(context);
}

DRPathRef QLRunCopyEncapsulationPath(QLRunRef run) {
  return run ? run->run().CopyEncapsulationPath().detach() : nullptr;
}
