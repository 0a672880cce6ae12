// Derives the font of a run from its attributes: features, ligatures, vertical forms.
#include <cmath>

#include "faces/FontAttributes.h"
#include "faces/features/TFontFeatures.h"
#include "fonts/FontCopies.h"
#include "text/AttributeHandlers.h"
#include "text/StringAttributes.h"
#include "uifonts/TextScale.h"

namespace {

// Rotates horizontal text to vertical.
constexpr DRAffineTransform kQuarterTurn{0, 1, -1, 0, 0, 0};

// Each entry may be off by 2^-52, the gap between 1 and the next double, so a matrix with a trace
// of rounding still counts as the identity.
bool IsIdentity(const DRAffineTransform& matrix) {
  constexpr double kEpsilon = 0x1p-52;
  for (const double difference : {matrix.a - 1, matrix.b, matrix.c, matrix.d - 1, matrix.tx, matrix.ty}) {
    // Written as a negation so that a NaN, which fails every comparison, makes the matrix count as
    // no identity.
    if (!(std::abs(difference) <= kEpsilon)) return false;
  }
  return true;
}

}  // namespace

// A null font and the font already in place are both ignored, so callers can pass on the result of
// a copy that wasn't made. fontSubstituted thus tells of a real change only.
void TAttributes::ReplaceFont(const TPLRef<QLFont>& font) {
  if (!font || font == fFont) return;
  fFont = font;
  fontSubstituted = true;
}

// Runs after the handlers have read the attributes. The order matters: the scale picks the font,
// the queued edits change it, the ligature setting is applied to what they leave, and the vertical
// copy is taken of the result. A default font skips the matrix, the scale and the system font
// marks.
void TAttributes::FinishFont(const AttributeHandlerContext& context, bool isDefault, bool isTurned) {
  bool hasScaleRecipe = false;
  if (!isDefault) {
    // The font's own matrix has just overwritten textMatrix, and with it a quarter turn made
    // before, so ApplyVerticalForms has to turn again.
    if (ApplyTextTransform(fFont)) isTurned = false;
    hasScaleRecipe = Has(kSecondaryTextScale) && ApplySecondaryTextScale();
  }
  // One of these edits can set kHorizontalInVertical, through ApplyTateChuYoko, so the test for
  // sideways digits must come after them.
  for (const auto& edit : context.fontEdits) edit(*this);
  ApplyLigatures(context.ligatures, hasScaleRecipe);
  // Digits that stand side by side are laid out as sideways text is in a vertical line, and turned together
  // when they are drawn.
  if (verticalForms && Has(kHorizontalInVertical) && !isTurned) {
    verticalForms = false;
    // std::exchange sets the flag and gives its old value: reference info that came with the
    // attributes keeps its font, and only without it does the vertical copy become the reference.
    if (!std::exchange(baseline.Ensure().hasReferenceInfo, true))
      baseline->referenceFont = VerticalCopyOf(fFont);
  }
  if (verticalForms) ApplyVerticalForms(isTurned);
  if (!isDefault) SetLayoutAttributesForFont();
}

// The answer tells whether textMatrix was overwritten. With no font, or one whose matrix is the
// identity, it keeps what it had.
bool TAttributes::ApplyTextTransform(const QLFont* font) {
  const DRAffineTransform matrix = font ? font->object.GetEffectiveMatrix() : DRAffineTransformIdentity;
  if (IsIdentity(matrix)) return false;
  textMatrix = matrix;
  return true;
}

// The answer is whether a recipe was found. FinishFont hands it to ApplyLigatures, because
// tracking that comes from a recipe must not cost the text its ligatures.
bool TAttributes::ApplySecondaryTextScale() {
  const auto requested = OriginalFont();
  if (!requested->object.GetBaseFont()->GetTextStyle()) return false;

  RareData& rare = EnsureRareData();
  // A primaryFont that is already there means an earlier pass went through here and the set now
  // has another font. The primary font is then made anew from that font in the requested size, and
  // also serves as the baseline reference.
  const bool wasScaled = rare.primaryFont;
  if (wasScaled) {
    rare.primaryFont =
        PLAdopt(QLFontCreateCopyWithAttributes(fFont, requested->object.GetSize(), nullptr, nullptr));
    baseline.Ensure().hasReferenceInfo = true;
    baseline->referenceFont = rare.primaryFont;
  } else {
    rare.primaryFont = fFont;
  }

  const auto recipe =
      CopySecondaryScaleRecipeInternal(fFont, requested, CustomRatioFromAttributes(fDictionary),
                                       TextScaleWeightMatchVariableOnly(fDictionary));
  // A later pass goes on without a recipe, to take back what an earlier recipe added. Sums start
  // from the original value, not the current one: with an own offset of 2 and a recipe of 3 the
  // offset is 5, and a pass without recipe makes it 2 again.
  if (!recipe && !wasScaled) return false;
  const auto adjusted = [&](const PLString* key, const PLString* ownKey) {
    const double own = ownKey ? GetOriginalValueOf(ownKey) : 0;
    return own + (recipe ? PLDoubleOfText(recipe->value(key)).value_or(0) : 0);
  };
  if (!verticalForms) rare.baselineOffset = adjusted(kQLBaselineOffsetAttributeName, rare.baselineOffsetKey);
  // ApplyTateChuYoko took the tracking from these digits; a second pass must not bring it back.
  if (!Has(kHorizontalInVertical)) {
    rare.tracking = adjusted(kQLTrackingAttributeName, kQLTrackingAttributeName);
    rare.hasTracking = true;
  }
  if (recipe) ReplaceFont(PLShare(recipe->value<QLFont>(kQLFontAttributeName)));
  return recipe;
}

// Letter-spaced text has no optional ligatures, unless it asks for them.
void TAttributes::ApplyLigatures(std::optional<uint8_t> level, bool hasScaleRecipe) {
  const bool isTracked = rareData && rareData->hasTracking && rareData->tracking != 0;
  // An explicit level wins over tracking. With tracking 0.5, no level and no recipe the font gets
  // required ligatures only; with tracking 0 it stays as it is.
  if (!level && isTracked && !hasScaleRecipe) level = uint8_t(LigatureSetting::Required);
  if (level && LigatureSetting(*level) != LigatureSetting::Default)
    ReplaceFont(CopyOfFontWithLigatureSetting(fFont, LigatureSetting(*level)));
}

// True only if the font really changed. Glyphs from the client or a ligature attribute of the
// text, whatever its value, rule it out.
bool TAttributes::LoseOptionalLigatures() {
  if (HasRare(kClientGlyphs) || fDictionary->value(kQLLigatureAttributeName)) return false;
  const TPLRef<QLFont> before = fFont;
  ReplaceFont(CopyOfFontWithLigatureSetting(fFont, LigatureSetting::Required));
  return fFont != before;
}

void TAttributes::ApplyVerticalForms(bool isTurned) {
  if (!isTurned) {
    DRAffineTransform matrix = textMatrix.value_or(DRAffineTransformIdentity);
    // The turn exchanges the axes, so the scales change places first: a = 2, d = 1 goes into the
    // turn as a = 1, d = 2.
    std::swap(matrix.a, matrix.d);
    textMatrix = DRAffineTransformConcat(matrix, kQuarterTurn);
  }
  // Needed for turned text too; isTurned spares only the matrix.
  ReplaceFont(VerticalCopyOf(fFont));
}

void TAttributes::SetLayoutAttributesForFont() {
  bool forShaping = false;
  if (!Font().IsSystemUIFontAndForShaping(&forShaping)) return;
  presence |= kSystemUIFont;
  if (forShaping) presence |= kSystemUIFontForShaping;
}

void TAttributes::SetVerticalFont(const QLFont* font) {
  ApplyTextTransform(font);
  DRAffineTransform matrix = textMatrix.value_or(DRAffineTransformIdentity);
  // Besides swapping the scales, this moves a slant to the other axis with its sign changed: {1,
  // 0, 0.25, 1} becomes {1, -0.25, 0, 1}. The translation stays.
  if (!IsIdentity(matrix)) matrix = {matrix.d, -matrix.c, -matrix.b, matrix.a, matrix.tx, matrix.ty};
  textMatrix = DRAffineTransformConcat(matrix, kQuarterTurn);
  ReplaceFont(PLShare(font));
  verticalForms = true;
  ApplyTateChuYoko();
}

void TAttributes::ApplyTateChuYoko() {
  constexpr uint16_t kTextSpacing = 22;  // its selectors 2 to 4: half, third and quarter widths
  const uint16_t digits = rareData ? rareData->digitCount : uint16_t(0);
  if (digits == 0) return;
  const TFontFeatures features(Font().GetBaseFont()->CopyFeatures(false));
  // Without the selector nothing changes: no mark, no other font, and the tracking remains.
  if (!features.GetFeatureSelector(kTextSpacing, digits)) return;
  // The count is itself the selector. Two digits ask for selector 2 and are marked as standing
  // side by side; a count of 1 changes the font but leaves the character on its own.
  if (digits != 1) presence |= kHorizontalInVertical;
  ReplaceFont(CreateCopyOfFontWithFeature(fFont, kTextSpacing, digits));
  rareData->hasTracking = false;
}

// The copy lives in a slot of the font it was made from, so runs with the same font share it.
TPLRef<QLFont> TAttributes::VerticalCopyOf(const QLFont* font) {
  return PLShare(font->object.copies.vertical.get([font] {
    const auto orientation = PLNumber::Make(int32_t(kQLFontOrientationVertical));
    return CreateCopyOfFontWith(font, kQLFontOrientationAttribute, orientation);
  }));
}

TPLRef<QLFont> TAttributes::CopyOfFontWithLigatureSetting(const QLFont* font, LigatureSetting setting) {
  if (setting == LigatureSetting::Default) return PLShare(font);
  const TFont::Copies& copies = font->object.copies;
  const auto& copy = setting == LigatureSetting::Required ? copies.withoutLigatures : copies.withAllLigatures;
  const QLFont* made = copy.get([=]() -> TPLRef<QLFont> {
    const auto settings = CreateFeatureSettingsForLigatureSetting(*font->object.GetBaseFont(), setting);
    return settings ? CreateCopyOfFontWith(font, kQLFontFeatureSettingsAttribute, settings) : nullptr;
  });
  // Where no settings or no copy could be made the font itself comes back. ReplaceFont then does
  // nothing, and LoseOptionalLigatures answers false.
  return PLShare(made ? made : font);
}
