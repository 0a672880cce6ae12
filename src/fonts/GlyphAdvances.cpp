// The advances and vertical origins of a font's glyphs, in points.
#include "fonts/GlyphAdvances.h"

#include <quillet/QLFont.h>

#include <algorithm>
#include <cmath>

#include "faces/FontAttributes.h"
#include "faces/TBMPDataCache.h"
#include "fonts/TASCIIDataCache.h"
#include "platform/plinth/PLUnicode.h"

namespace {

// Changes the advances of those glyphs that have one: marks stay without.
template <class Change>
void ChangeAdvances(double* advances, AdvanceStride stride, long count, const Change& change) {
  // The stride counts doubles. For Sizes it steps from width to width and leaves the heights
  // between them alone.
  const long step = long(stride);
  // The loop ends only when it meets the end exactly, so a negative count would never stop it. The
  // public functions refuse such counts.
  for (double* const end = advances + count * step; advances != end; advances += step) {
    if (*advances != 0) *advances = change(*advances);
  }
}

double SumOf(const double* advances, AdvanceStride stride, long count) {
  double sum = 0;
  for (long i = 0; i < count; ++i) sum += advances[i * long(stride)];
  return sum;
}

// Vertical advances, in font units.
bool GetUnscaledHeights(const DRFont* font, const uint16_t* glyphs, double* advances, AdvanceStride stride,
                        long count) {
  // The heights arrive as 32-bit integers and the caller wants doubles, perhaps with gaps between
  // them, so they can't be written straight into the advances.
  auto heights = TInlineVector<int32_t, 30>(size_t(count));
  if (!DRFontGetGlyphVerticalAdvances(font, glyphs, count, heights.data())) return false;
  for (long i = 0; i < count; ++i) {
    advances[i * long(stride)] = heights[size_t(i)];
    // The caller's array consists of whole sizes here. Without this, the second half of each would
    // stay unset.
    if (stride == AdvanceStride::Sizes) advances[i * long(stride) + 1] = 0;
  }
  return true;
}

// Through a matrix that maps ems to points, fitted to pixels as the style asks.
bool GetGlyphAdvancesForStyle(const DRFont* font, const DRAffineTransform* matrix, uint32_t style,
                              const uint16_t* glyphs, long count, double* advances, AdvanceStride stride) {
  // With this stride the doubles are the fields of an array of DRSize, which can be filled
  // directly. For plain widths the sizes go into a temporary array first, and only the widths are
  // copied.
  if (stride == AdvanceStride::Sizes)
    return DRFontGetGlyphAdvancesForStyle(font, matrix, style, glyphs, count,
                                          reinterpret_cast<DRSize*>(advances));
  auto sizes = TInlineVector<DRSize, 30>(size_t(count));
  if (!DRFontGetGlyphAdvancesForStyle(font, matrix, style, glyphs, count, sizes.data())) return false;
  std::transform(sizes.begin(), sizes.end(), advances, [](const DRSize& size) { return size.width; });
  return true;
}

void ApplyFixedAdvances(const PLDictionary& extras, bool toWholePoints, long count, double* advances,
                        AdvanceStride stride) {
  // A missing attribute counts as 0. When rounding is asked for, 7.5 becomes 8.
  const double asked = PLDoubleOf(extras.value(kQLFontFixedAdvanceAttribute)).value_or(0);
  const double advance = toWholePoints ? std::round(asked) : asked;
  // The old value is ignored, but ChangeAdvances still skips the zeros, so a mark doesn't take up
  // a cell of its own.
  ChangeAdvances(advances, stride, count, [=](double) { return advance; });
}

}  // namespace

// The font must have a face, which is used here without a test. The public functions see to it by
// going through FontWithFace. A false result comes from the face and is passed on.
bool GetUnscaledAdvances(const TFont& font, const uint16_t* glyphs, double* advances, AdvanceStride stride,
                         long count, QLFontOrientation orientation) {
  const TBaseFont& face = *font.GetBaseFont();
  return font.IsVertical(orientation)
             ? GetUnscaledHeights(face.GetInitializedGraphicsFont(), glyphs, advances, stride, count)
             : face.GetUnscaledAdvances(glyphs, advances, stride, count);
}

// False when the face can't tell; what stands in the advances then means nothing.
bool TFont::ComputeAdvances(const uint16_t* glyphs, double* advances, AdvanceStride stride, long count,
                            QLFontOrientation orientation, uint32_t style) const {
  const bool vertical = IsVertical(orientation);
  // Horizontal text in a style that isn't ideal is measured by the graphics library, which returns
  // finished advances. All other text starts from font units and is scaled further down.
  if (!vertical && !(style & kQLRenderingStyleIdeal)) {
    const double size = GetEffectiveSize();
    const DRAffineTransform m = GetEffectiveMatrix();
    // Only the horizontal part of the matrix matters along the line, so b is 0 and d is the plain
    // size. At size 12 with an identity matrix this is {12, 0, 0, 12, 0, 0}.
    const DRAffineTransform alongLine{m.a * size, 0, m.c * size, size, m.tx, m.ty};
    return GetGlyphAdvancesForStyle(fBaseFont->GetInitializedGraphicsFont(), &alongLine, style, glyphs, count,
                                    advances, stride);
  }
  if (!GetUnscaledAdvances(*this, glyphs, advances, stride, count, orientation)) return false;

  // Whole points keep emoji sharp. In text that small, the program's own unit is larger than a point.
  constexpr double kSmallestInPoints = 5;
  // Below 5 points, emoji are treated like other glyphs. Rounding to whole points would then
  // distort the advances too much once the program scales them up.
  const bool isEmoji = fBaseFont->IsKestrelColorEmoji() && GetSize() >= kSmallestInPoints;
  const bool toWholePoints = !(style & kQLRenderingStyleFractional);
  if (fHasFixedAdvance) {
    // A fixed advance is already in points, so it replaces the values without track or scale. For
    // emoji it is rounded even in the fractional style.
    ApplyFixedAdvances(*fExtras, isEmoji || toWholePoints, count, advances, stride);
    return true;
  }
  const double track = GetUnscaledTrackAmount(), scale = GetScaledMatrix().a;
  // The track is in font units, so it is added before scaling, and rounding comes last. With an
  // advance of 1000, a track of 24 and a scale of 0.012, the result is 12.288, rounded to 12.
  // Vertical text is rounded only for emoji.
  if (isEmoji || (toWholePoints && !vertical)) {
    // Rounds each glyph by itself, so that every glyph starts on a whole point if the line does.
    ChangeAdvances(advances, stride, count, [=](double a) { return std::round((a + track) * scale); });
  } else if (track != 0 || scale != 1) {
    ChangeAdvances(advances, stride, count, [=](double a) { return (a + track) * scale; });
  }
  return true;
}

void TFont::GetUnsummedAdvancesForGlyphs(const uint16_t* glyphs, double* advances, AdvanceStride stride,
                                         long count, QLFontOrientation orientation,
                                         std::optional<uint32_t> style) const {
  // A missing style becomes the default one here, so ComputeAdvances always gets a definite value.
  ComputeAdvances(glyphs, advances, stride, count, orientation, style.value_or(kQLRenderingStyleDefault));
}

double TFont::GetAdvancesForGlyphs(const uint16_t* glyphs, double* advances, AdvanceStride stride, long count,
                                   QLFontOrientation orientation, std::optional<uint32_t> style,
                                   const DRAffineTransform* matrix) const {
  // After a failure the values must not be summed, so the total is 0.
  if (!ComputeAdvances(glyphs, advances, stride, count, orientation,
                       style.value_or(kQLRenderingStyleDefault)))
    return 0;
  // Applied after any rounding, so the results may be fractions again: 13 times 1.5 is 19.5. Only
  // the matrix's a counts, because an advance runs along the line; its other fields have no
  // effect.
  if (matrix) ChangeAdvances(advances, stride, count, [&](double a) { return a * matrix->a; });
  return SumOf(advances, stride, count);
}

const TASCIIDataCache& TFont::InitASCIIDataCache() const {
  // Built on the first call and kept in the font. The reference is good only as long as the font.
  return *fASCIIDataCache.get([this] { return std::make_unique<TASCIIDataCache>(*this); });
}

// --- From the vertical origin to the horizontal one

bool TFont::GetVerticalTranslationsForGlyphs(const uint16_t* glyphs, DRSize* translations, long count) const {
  if (!DRFontGetGlyphVerticalOffsets(fBaseFont->GetInitializedGraphicsFont(), glyphs, count, translations))
    return false;
  const DRAffineTransform matrix = GetScaledMatrix();
  // The offsets are changed in place, and only after the library has filled them all.
  for (long i = 0; i < count; ++i) translations[i] = DRSizeApplyAffineTransform(translations[i], matrix);
  return true;
}

// Scaled, in fact, but not through the matrix.
bool TFont::GetUnscaledVerticalTranslationsForGlyphs(const uint16_t* glyphs, DRSize* translations,
                                                     long count) const {
  if (!DRFontGetGlyphVerticalOffsets(fBaseFont->GetInitializedGraphicsFont(), glyphs, count, translations))
    return false;
  // One factor for both directions, so a slant or stretch in the font's matrix doesn't show in
  // these translations.
  const double scale = GetScaleFactor();
  for (long i = 0; i < count; ++i)
    translations[i] = {translations[i].width * scale, translations[i].height * scale};
  return true;
}

// --- Glyph IDs and names

long TFont::GetGlyphCount() const { return fBaseFont->GetGlyphCount(); }

uint16_t TFont::GetGlyphWithName(const PLString* name) const {
  return DRFontGetGlyphWithGlyphName(fBaseFont->CopyGraphicsFont(), name);
}

TPLRef<PLString> TFont::CopyNameForGlyph(uint16_t glyph) const {
  return DRFontCopyGlyphNameForGlyph(fBaseFont->CopyGraphicsFont(), glyph);
}

// --- Public functions

double QLFontGetAdvancesForGlyphs(QLFontRef font, QLFontOrientation orientation, const uint16_t* glyphs,
                                  DRSize* advances, PLIndex count) {
  return QLFontGetTransformedAdvancesForGlyphsAndStyle(font, orientation, kQLRenderingStyleDefault, nullptr,
                                                       glyphs, advances, count);
}

double QLFontGetTransformedAdvancesForGlyphsAndStyle(QLFontRef font, QLFontOrientation orientation,
                                                     uint32_t style, const DRAffineTransform* matrix,
                                                     const uint16_t* glyphs, DRSize* advances,
                                                     PLIndex count) {
  const TFont* own = FontWithFace(font);
  // The count has to be tested before the conversion to size_t below, which would turn a negative
  // one into a huge length.
  if (!own || !glyphs || count <= 0) return 0;
  // The advances are optional. A caller who wants only the sum passes null, and the widths go into
  // a temporary array without room for heights.
  if (advances)
    return own->GetAdvancesForGlyphs(glyphs, &advances->width, AdvanceStride::Sizes, count, orientation,
                                     style, matrix);
  auto widths = TInlineVector<double, 30>(size_t(count));
  return own->GetAdvancesForGlyphs(glyphs, widths.data(), AdvanceStride::Widths, count, orientation, style,
                                   matrix);
}

void QLFontGetUnsummedAdvancesForGlyphsAndStyle(QLFontRef font, QLFontOrientation orientation, uint32_t style,
                                                const uint16_t* glyphs, DRSize* advances, PLIndex count) {
  const TFont* own = FontWithFace(font);
  // Unlike in the function that sums, the advances are required: without them there would be no
  // result at all.
  if (!own || !glyphs || !advances || count <= 0) return;
  own->GetUnsummedAdvancesForGlyphs(glyphs, &advances->width, AdvanceStride::Sizes, count, orientation,
                                    style);
}

bool QLFontGetLatin1GlyphsAndAdvanceWidths(QLFontRef font, const uint16_t** glyphs, const double** advances) {
  const TFont* own = FontWithFace(font);
  if (!own || !glyphs || !advances) return false;
  // The caller gets pointers into this cache, not copies. They must not be freed and are valid
  // only while the font lives. When the function returns false, neither pointer has been written.
  const TASCIIDataCache& cache = own->InitASCIIDataCache();
  *glyphs = cache.Glyphs().data();
  *advances = cache.Advances().data();
  return true;
}

// Both arrays need room for one entry per character of the range. They are filled in the order of
// the characters.
bool QLFontGetGlyphsAndAdvancesForCharacterRange(QLFontRef font, uint16_t* glyphs, DRSize* advances,
                                                 PLRange characters) {
  const TFont* own = FontWithFace(font);
  if (!own || !glyphs || !advances || !characters.isWithin(kPLCharacterCount)) return false;
  const TBaseFont& face = *own->GetBaseFont();
  // The cache of the face has plain widths.
  const bool isSpecial = own->IsVertical() || own->HasFixedAdvance() || face.IsKestrelColorEmoji();
  // Short of the cache there are two reasons to take the general way: the font needs more than
  // plain widths, or the range ends within Latin-1. The letters A to Z end at 0x5B and go this
  // way; a range from 0x400 to 0x500 uses the cache unless the font is special.
  if (isSpecial || characters.end() <= 0x100) {
    face.GetGlyphsForCharacterRange(characters, glyphs);
    own->GetUnsummedAdvancesForGlyphs(glyphs, &advances->width, AdvanceStride::Sizes, characters.length,
                                      kQLFontOrientationDefault);
    return true;
  }
  // Fetched once, since they are the same for each character. The cache belongs to the face and
  // knows neither the size nor the track of this font.
  const double track = own->GetUnscaledTrackAmount(), scale = own->GetScaledMatrix().a;
  // One iterator serves the whole range, so the face's cache is acquired once and not for each
  // character.
  TBMPDataCache::Iterator cache(face.AcquireBMPDataCache());
  for (PLIndex i = 0; i < characters.length; ++i) {
    const CachedCharacter character = cache.GetDataForCharacter(char32_t(characters.location + i));
    glyphs[i] = character.glyph;
    // A width of 0 stays 0, as in ChangeAdvances: otherwise the track would give marks an advance.
    advances[i] = {character.advance != 0 ? (character.advance + track) * scale : 0, 0};
  }
  return true;
}

void QLFontGetVerticalTranslationsForGlyphs(QLFontRef font, const uint16_t* glyphs, DRSize* translations,
                                            PLIndex count) {
  const TFont* own = FontWithFace(font);
  // If any of these tests fails, the translations keep what they held before.
  if (own && glyphs && translations && count > 0)
    own->GetVerticalTranslationsForGlyphs(glyphs, translations, count);
}

PLIndex QLFontGetGlyphCount(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetGlyphCount() : 0;
}

uint16_t QLFontGetGlyphWithName(QLFontRef font, PLStringRef name) {
  const TFont* own = FontWithFace(font);
  // 0 is also the glyph that OpenType fonts show for missing characters, so it doesn't tell an
  // unusable font or a null name from that glyph.
  return own && name ? own->GetGlyphWithName(name) : 0;
}

PLStringRef QLFontCopyNameForGlyph(QLFontRef font, uint16_t glyph) {
  const TFont* own = FontWithFace(font);
  // The caller owns the name and has to release it; without a face the result is null.
  return own ? own->CopyNameForGlyph(glyph).detach() : nullptr;
}
