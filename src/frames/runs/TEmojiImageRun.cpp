#include "frames/runs/TEmojiImageRun.h"

#include "fonts/drawing/ArtworkPlacement.h"
#include "fonts/images/TDRImageData.h"
#include "text/Ranges.h"

TEmojiImageRun::TEmojiImageRun(const TRun& run) : TRun(run), fProvider(attributes.GetEmojiImageProvider()) {
  const QLFont* const emoji = EmojiFontForFont(attributes.FontObject());
  attributes.ReplaceFont(emoji && Font().IsVertical() ? TPLRef<QLFont>(TAttributes::VerticalCopyOf(emoji))
                                                      : PLShare(emoji));
  const uint16_t space = Font().GetBaseFont()->GetCachedSpaceAndJoinerGlyphs().space;
  DRSize advance{Font().GetSize(), 0};  // of an image without an emoji font
  if (emoji)
    Font().GetUnsummedAdvancesForGlyphs(&space, &advance.width, AdvanceStride::Sizes, 1,
                                        kQLFontOrientationHorizontal);
  for (PLIndex i = 0; i < GlyphCount(); ++i) {
    storageRange.SetGlyphID(i, space);
    storageRange.SetAdvance(i, {advance.width, 0});
  }
}

// The positions of the run hold the vertical translation of the space already.
std::optional<DRSize> TEmojiImageRun::VerticalShift() const {
  if (!Font().IsVertical()) return DRSize();
  constexpr char16_t kSnowman = 0x2603;
  const TBaseFont& face = *Font().GetBaseFont();
  uint16_t glyphs[] = {0, face.GetCachedSpaceAndJoinerGlyphs().space};
  face.GetGlyphsForCharacters(&kSnowman, glyphs, 1);
  DRSize translations[2];
  if (!glyphs[0] || !Font().GetUnscaledVerticalTranslationsForGlyphs(glyphs, translations, 2)) return {};
  const auto& [emoji, space] = translations;
  return DRSize{emoji.width - space.width, emoji.height - space.height};
}

void TEmojiImageRun::DrawGlyphs(DRContext* context, PLRange range) const {
  range = PLRangeIntersection(range, {0, GlyphCount()});
  if (range.length <= 0) return;
  const double up = DRContextHasFlippedText(context) ? -1 : 1;
  const DRAffineTransform toTextSpace = DRAffineTransformInvert(DRContextGetTextMatrix(context));
  DRPoint pen = DRContextGetTextPosition(context);
  const auto advanceBy = [&](DRSize advance) { pen = {pen.x + advance.width, pen.y + up * advance.height}; };
  advanceBy(InitialAdvance());
  TInlineVector<DRPoint, 30> places;
  for (PLIndex i = 0; i < GlyphCount(); ++i) {
    places.push_back(DRTransformed({pen.x, pen.y + up * attributes.BaselineOffset()}, toTextSpace));
    advanceBy(storageRange.AdvanceAt(i));
  }
  DrawGlyphsAtPositions(context, range, places.data(), {.drawsBackground = false});
  DRContextSetTextPosition(context, pen.x, pen.y);
}

void TEmojiImageRun::DrawGlyphsAtPositions(DRContext* context, PLRange range, const DRPoint* positions,
                                           const DrawGlyphsAtPositionsConfiguration& configuration) const {
  range = PLRangeIntersection(range, {0, GlyphCount()});
  if (range.length <= 0) return;
  const bool isKnockedOut = DRContextGetFillColorAsColor(context)->alpha == 0;
  if (configuration.drawsBackground) DrawBackground(context, range, configuration.attributes);
  const auto shift = VerticalShift();
  if (!shift) return;

  const bool isSaved =
      (configuration.attributes ? *configuration.attributes : attributes).SetContextAttributes(context);
  Font().SetInContext(context);
  const TDRImageData image(attributes.FontObject(), fProvider, GetContentsScale(context));
  const ArtworkPlacement placement(
      context, {.run = {.textMatrix = attributes.textMatrix.value_or(DRAffineTransformIdentity)}});
  // The text of a document has an object replacement character for each image.
  const PLIndex first = 0;
  const DRTextRecord replacement{u"\uFFFC", first, &first, {&first, 1}};
  for (PLIndex i = range.location; i < range.end(); ++i) {
    if (storageRange.IsDeleted(i)) continue;
    const DRPoint position{positions[i].x + shift->width, positions[i].y + shift->height};
    if (!isKnockedOut) placement.DrawImage(context, image, position);
    const uint16_t glyph = storageRange.GlyphAt(i);
    DRContextShowGlyphsAtPositionsWithString(context, &glyph, &position, 1, replacement);
  }
  if (isSaved) DRContextRestoreGState(context);
}

DRRect TEmojiImageRun::GetImageBounds(DRContext* context, PLRange range, double& x, double& y) const {
  range = PLRangeIntersection(range, {0, GlyphCount()});
  DRRect bounds = DRRectNull;
  if (range.length <= 0) return bounds;
  const TDRImageData image(attributes.FontObject(), fProvider, context ? GetContentsScale(context) : 1);
  DRRect box = image.RectAt({});
  if (Font().IsVertical()) {
    const uint16_t space = Font().GetBaseFont()->GetCachedSpaceAndJoinerGlyphs().space;
    DRSize translation;
    Font().GetUnscaledVerticalTranslationsForGlyphs(&space, &translation, 1);
    const DRSize shift = VerticalShift().value_or(DRSize());
    constexpr DRAffineTransform kQuarterTurn{0, 1, -1, 0, 0, 0};
    box = DRRectApplyAffineTransform(
        DRRectOffset(box, translation.width + shift.width, translation.height + shift.height), kQuarterTurn);
  }
  for (PLIndex i = 0; i < range.end(); ++i) {
    if (i >= range.location && !storageRange.IsDeleted(i))
      bounds = DRRectUnion(bounds, DRRectOffset(box, x, y + attributes.BaselineOffset()));
    x += storageRange.AdvanceAt(i).width;
    y += storageRange.AdvanceAt(i).height;
  }
  return bounds;
}
