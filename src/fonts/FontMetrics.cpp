// The line metrics of a font: those of its face, scaled to the font's size and through its matrix.
#include <quillet/QLFont.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/ThreadSettings.h"
#include "faces/FontAttributes.h"
#include "faces/KnownFonts.h"
#include "faces/tables/TVXTTrakTable.h"
#include "fonts/TFont.h"
#include "fonts/UsualUnderline.h"
#include "platform/facereader/OS2.h"

namespace {

// The lowest finite number: it asks the tracking table for its tightest track, and publicly stands
// for a font that has no floor.
constexpr double kTightest = std::numeric_limits<double>::lowest();

// The height of the point (0, y) after the matrix. The part that x would add is left out because x
// is 0.
double Across(const DRAffineTransform& matrix, double y) { return matrix.d * y + matrix.ty; }

}  // namespace

// --- From font units to points

double EmojiEnlargement(double size) {
  // Grows to 4 points at size 16 and shrinks again to nothing at 24. Both formulas give 4 at 16,
  // so there is no jump; size 20 gets 2.
  if (size <= 16) return size * 0.25;
  return size < 24 ? (24 - size) * 0.5 : 0;
}

// Measures the space glyph in place of the emoji: 2560 units at 2048 per em make 1.25. The result
// is never below 1, so dividing by it cannot enlarge a narrow font further, and 1 also serves if
// there is no space glyph or advance.
double EmojiWidthInEms(const TBaseFont& face) {
  const uint16_t space = face.GetCachedSpaceAndJoinerGlyphs().space;
  DRSize advance;
  if (!space || !face.GetUnscaledAdvances(&space, &advance.width, AdvanceStride::Sizes, 1)) return 1;
  return std::max(advance.width / DRFontGetUnitsPerEm(face.GetInitializedGraphicsFont()), 1.0);
}

// Other fonts, and those told to keep their bitmap size, get the plain size. At size 16 an emoji
// one em wide gets 20, while one of 1.25 em gets 20 / 1.25 = 16 and thus ends at 16.0001.
double TFont::GetEffectiveSize() const {
  if (!fBaseFont->IsKestrelColorEmoji() || fFlags & kFontKeepsColorBitmapSize) return fSize;
  // The enlargement is meant for emoji that are one em wide: wider ones get only what they lack of it.
  const double enlarged = (fSize + EmojiEnlargement(fSize)) / EmojiWidthInEms(*fBaseFont);
  // Some change there must be: it tells elsewhere that emoji stand lower than letters.
  return enlarged > fSize ? enlarged : fSize + 0.0001;
}

DRAffineTransform TFont::GetEffectiveMatrix() const {
  const DRAffineTransform* ofFace = fBaseFont->GetFontMatrix();
  // The face's own matrix applies first and the font's to its result; the order matters as soon as
  // one of them slants or turns.
  if (ofFace && fMatrix) return DRAffineTransformConcat(*ofFace, *fMatrix);
  return ofFace ? *ofFace : fMatrix.value_or(DRAffineTransformIdentity);
}

// Points per font unit: a size of 12 with 1000 units per em gives 0.012.
double TFont::GetScaleFactor() const { return GetEffectiveSize() / InitStrikeMetrics().unitsPerEm; }

DRAffineTransform TFont::GetScaledMatrix() const {
  const double scale = GetScaleFactor();
  // The scale comes second, so it also applies to a translation in the matrix, which is in font
  // units too.
  return DRAffineTransformConcat(GetEffectiveMatrix(), {scale, 0, 0, scale, 0, 0});
}

// --- Lines

const StrikeMetrics& TFont::InitStrikeMetrics() const {
  // Computed at the first use, for the font's own orientation, and then kept. GetStrikeMetrics
  // must not call GetScaleFactor or GetScaledMatrix, since both come back here.
  return *fStrikeMetrics.get(
      [this] { return std::make_unique<StrikeMetrics>(GetStrikeMetrics(IsVertical())); });
}

StrikeMetrics TFont::GetStrikeMetrics(bool vertical) const {
  const DRAffineTransform matrix = GetEffectiveMatrix();
  // The interface variant of the emoji font is measured at its plain size, without the
  // enlargement. An identity matrix is passed as null.
  return fBaseFont->GetStrikeMetrics(fBaseFont->IsKestrelColorEmojiUI() ? fSize : GetEffectiveSize(),
                                     matrix == DRAffineTransformIdentity ? nullptr : &matrix, vertical);
}

void TFont::GetDefaultMetrics(double& ascent, double& descent, double& leading) const {
  const StrikeMetrics& metrics = InitStrikeMetrics();
  ascent = metrics.ascent;
  descent = metrics.descent;
  leading = metrics.leading;
  // The addition is a share of the whole height and goes to the ascent alone. With 9 above and 3
  // below, an adjustment of 0.1 adds 1.2.
  if (metrics.forceAscenderDelta && !IsVertical())
    ascent += (ascent + descent) * DefaultLineHeightAdjustment();
}

std::pair<double, double> TFont::GetHorizontalAscentDescent() const {
  // A vertical font keeps only its vertical metrics, so the horizontal ones are worked out again
  // at each call.
  const StrikeMetrics metrics = IsVertical() ? GetStrikeMetrics(false) : InitStrikeMetrics();
  return {metrics.ascent, metrics.descent};
}

// --- The typographic and the clipping metrics of the 'OS/2' table

bool TFont::UseTypoMetrics() const {
  const OS2 os2(fBaseFont->CopyTable(Tag("OS/2")));
  // The table has to be whole before its selection bits are read; a missing or shortened one
  // counts as no.
  return os2.isWhole() && os2.selection & OS2::kUseTypoMetrics;
}

// Each result may be null if it is not wanted. On failure none of them is written, and the same
// holds for GetWinMetrics.
bool TFont::GetTypoMetrics(double* ascender, double* descender, double* lineGap) const {
  const auto metrics = FRFontGetTypoMetrics(DRFontGetParserFont(fBaseFont->GetInitializedGraphicsFont()));
  if (!metrics) return false;
  const double scale = InitStrikeMetrics().scale.y;
  if (ascender) *ascender = metrics->ascender * scale;
  if (descender) *descender = metrics->descender * scale;
  if (lineGap) *lineGap = metrics->lineGap * scale;
  return true;
}

bool TFont::GetWinMetrics(double* ascent, double* descent) const {
  const auto metrics = FRFontGetWinMetrics(DRFontGetParserFont(fBaseFont->GetInitializedGraphicsFont()));
  if (!metrics) return false;
  const double scale = InitStrikeMetrics().scale.y;
  if (ascent) *ascent = metrics->ascent * scale;
  if (descent) *descent = metrics->descent * scale;
  return true;
}

double TFont::GetWindowsDescent() const {
  // Set beforehand because GetWinMetrics leaves it alone if the face has no such metrics; then the
  // usual descent is the answer.
  double descent = InitStrikeMetrics().descent;
  GetWinMetrics(nullptr, &descent);
  return descent;
}

// --- Underline and strikethrough

std::pair<double, double> TFont::GetUnderlinePositionAndThickness() const {
  const DRAffineTransform matrix = GetScaledMatrix();
  const double position = fBaseFont->GetUnderlinePosition(matrix);
  const double thickness = fBaseFont->GetUnderlineThickness(matrix);
  if (thickness > 0) return {position, thickness};
  // The font says nothing of it, so it hangs on the room below the baseline.
  const double below = std::ceil(GetDescent() + GetLeading()) * kHeightOfDescents;
  // A position below the baseline is still believed even if the thickness is missing. Only one at
  // or above it is replaced.
  return {position < 0 ? position : below * kUnderlinePositionOfHeight, below * kUnderlineThicknessOfHeight};
}

std::pair<double, double> TFont::GetStrikethroughPositionAndThickness() const {
  const DRAffineTransform matrix = GetScaledMatrix();
  const double middle = fBaseFont->GetXHeight(matrix) * 0.5;
  // Without a usable x-height the font's own stroke is taken. If that is missing too, the middle
  // stays as it is and the thickness is that of the underline.
  if (!(middle > 0)) {
    if (const auto stroke =
            FRFontGetStrikeout(DRFontGetParserFont(fBaseFont->GetInitializedGraphicsFont()))) {
      // A matrix that mirrors makes the size negative, but a thickness must not be.
      const double thickness = std::abs(Across(matrix, stroke->size));
      // The stored position is the upper edge, so half the thickness leads to the middle: 3 with a
      // thickness of 0.5 gives 2.75.
      return {Across(matrix, stroke->position) - thickness * 0.5, thickness};
    }
  }
  return {middle, GetUnderlinePositionAndThickness().second};
}

// --- Tracking

int TFont::GetUnscaledTrackAmount() const {
  constexpr int32_t kNotComputed = INT32_MIN;
  // Relaxed order is enough, as the number stands alone and no other data hangs on it. Two threads
  // may both compute it, but they store the same result.
  const int32_t known = fUnscaledTrackAmount.load(std::memory_order_relaxed);
  if (known != kNotComputed) [[likely]]
    return known;
  int amount = 0;
  const auto asked = fExtras ? PLIntegerOf(fExtras->value(kQLFontUnscaledTrackingAttribute)) : std::nullopt;
  // Tracking in the extras wins even if it is 0; only without it is the face asked.
  if (asked) {
    amount = int(*asked);
  } else {
    const bool isHiddenTessera = fBaseFont->IsTesseraFont() && fBaseFont->IsInvisible();
    // Without an optical size the amount stays 0, except for the hidden font, which uses its plain
    // size instead.
    const double size = fOpticalSize > 0 ? fOpticalSize : isHiddenTessera ? fSize : 0;
    if (size != 0)
      amount = fBaseFont->GetUnscaledTrackAmount(fExtras, size, IsVertical(), InitStrikeMetrics().unitsPerEm);
  }
  fUnscaledTrackAmount.store(amount, std::memory_order_relaxed);
  return amount;
}

std::optional<double> TFont::GetTrackingFloor() const {
  const auto table = fBaseFont->CopyTable(Tag("trak"));
  const TVXTTrakTable trak(table.get());
  if (!trak) return {};
  const double tightest = trak.UnscaledTrackAmountForSize(fSize, IsVertical(), kTightest);
  // What remains between the present tracking and the tightest, in points. With -40 and -10 units
  // at a scale of 0.012 it is -0.36.
  return (tightest - GetUnscaledTrackAmount()) * GetScaleFactor();
}

DRPoint TFont::GetColorBitmapFontTranslate() const {
  // Equal sizes mean that nothing was enlarged. This is why GetEffectiveSize adds at least a trace
  // for emoji.
  if (GetEffectiveSize() == fSize) return {};
  const double x = GetScaleFactor() * GetUnscaledTrackAmount() * 0.4;
  // Lowers horizontal emoji by an eighth of the size and half the enlargement: at size 16 that is
  // 2 + 2 = 4 points. Vertical text is moved only along x.
  return {x, IsVertical() ? 0 : -0.125 * fSize - 0.5 * EmojiEnlargement(fSize)};
}

// --- Public functions

double QLFontGetAscent(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetAscent() : 0;
}

double QLFontGetDescent(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetDescent() : 0;
}

double QLFontGetLeading(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetLeading() : 0;
}

double QLFontGetCapHeight(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->InitStrikeMetrics().capHeight : 0;
}

double QLFontGetXHeight(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetBaseFont()->GetXHeight(own->GetScaledMatrix()) : 0;
}

uint32_t QLFontGetUnitsPerEm(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  // Not 0 as elsewhere, so that callers can divide by it even without a font.
  return own ? own->InitStrikeMetrics().unitsPerEm : 1000;
}

DRRect QLFontGetBoundingBox(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->InitStrikeMetrics().bbox : DRRectNull;
}

double QLFontGetSlantAngle(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetBaseFont()->GetSlantAngle(own->GetScaledMatrix()) : 0;
}

double QLFontGetMaximumAdvance(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetBaseFont()->GetMaxAdvance(own->GetScaledMatrix(), own->IsVertical()) : 0;
}

double QLFontGetUnderlinePosition(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetUnderlinePositionAndThickness().first : 0;
}

double QLFontGetUnderlineThickness(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetUnderlinePositionAndThickness().second : 0;
}

double QLFontGetDefaultAscent(QLFontRef font) {
  double ascent = 0, descent, leading;
  // Only the ascent is set beforehand and returned; the other two have no value if there is no
  // font.
  if (const TFont* own = FontWithFace(font)) own->GetDefaultMetrics(ascent, descent, leading);
  return ascent;
}

bool QLFontGetClippingMetrics(QLFontRef font, double* ascent, double* descent) {
  const TFont* own = FontWithFace(font);
  return own && own->GetWinMetrics(ascent, descent);
}

bool QLFontGetTypographicMetrics(QLFontRef font, double* ascender, double* descender, double* lineGap,
                                 bool* useTypoMetrics) {
  const TFont* own = FontWithFace(font);
  const bool known = own && own->GetTypoMetrics(ascender, descender, lineGap);
  // Written even on failure, then as false, while the three measures stay untouched.
  if (useTypoMetrics) *useTypoMetrics = known && own->UseTypoMetrics();
  return known;
}

bool QLFontShouldAntiAlias(QLFontRef font) {
  const auto* own = PLCast<QLFont>(font);
  // No font at all means yes, but a font without a face means no, as do sizes of 255 and more.
  if (!own) return true;
  const TBaseFont* face = own->object.GetBaseFont();
  return own->object.GetSize() < 255 && face && IsAntialiasedPostScriptName(face->GetPostScriptName());
}

double QLFontGetTrackingFloor(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  // Three answers: 0 without a font, the lowest double for a face without a 'trak' table, and else
  // the distance in points.
  return own ? own->GetTrackingFloor().value_or(kTightest) : 0;
}

bool QLFontIsVertical(QLFontRef font) { return font && font->object.IsVertical(); }

PLDictionaryRef QLFontStrikeMetricsCreateDictionaryRepresentation(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  return own ? own->GetBaseFont()->CreateStrikeMetricsDictionaryRepresentation().detach() : nullptr;
}
