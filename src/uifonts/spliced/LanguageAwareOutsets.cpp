/*
 * Works out how much room glyphs of tall scripts need around a line and gives it to callers in the
 * font's own size. A font is reduced to its face, a spliced face to its primary component, and the
 * face's name and the language then choose one of two fixed sets of outsets. What a component's
 * taller lines already cover is taken off before scaling. The last function goes the other way and
 * stretches a plain line height by the same share of the outsets.
 */
#include "uifonts/spliced/LanguageAwareOutsets.h"

#include <quillet/QLFont.h>

#include "core/locale/Languages.h"
#include "core/locale/TallScripts.h"
#include "fonts/TFont.h"
#include "platform/substitutes/SubstitutionTable.h"
#include "uifonts/spliced/TSplicedFont.h"
#include "uifonts/spliced/TallLines.h"

namespace {

// The fonts of the substitution table share their fallback fonts, and so their outsets. Those for Urdu are
// what the lines of Noto Nastaliq Urdu, 1.904 and 0.596 em, have beyond the default design's.
constexpr LanguageAwareOutsets kOutsets{
    .left = 0.193035, .top = 0.249452, .right = 0.124001, .bottom = 0.354925};
// Only top and bottom differ from the general outsets. The top is 1.904 less the default design's
// 0.966797 em, the bottom 0.596 less 0.210937 em.
constexpr LanguageAwareOutsets kUrduOutsets{
    .left = 0.193035, .top = 0.937203, .right = 0.124001, .bottom = 0.385063};

const LanguageAwareOutsets& OutsetsOfSystemFont(const PLString* language) {
  constexpr uint32_t kTallestGroup = 4;
  // A given language is normalized first, so that variants of its identifier can match. Without
  // one, the group of the user's preferred languages decides.
  const bool isUrdu =
      language
          ? PLEqual(LanguageIdentifierByNormalizing(language, LanguageIdentifierNormalizationUsage::Fonts),
                    PLSTR("ur"))
          : _ExuberatedGroupForPreferredLanguages().group == kTallestGroup;
  return isUrdu ? kUrduOutsets : kOutsets;
}

}  // namespace

// Other fonts count as the system font does for the user's language.
std::optional<LanguageAwareOutsets> GetLanguageAwareOutsets(const TBaseFont& face, const PLString* language) {
  const PLString* const name = face.GetPostScriptName();
  if (name && FindSubstituteFont(name->utf8())) return OutsetsOfSystemFont(language);
  return face.CreateTraitsValues() ? std::optional(OutsetsOfSystemFont(nullptr)) : std::nullopt;
}

namespace {

// Tall lines have taken in a part of them.
std::optional<LanguageAwareOutsets> OutsetsOfLine(const TBaseFont& face, const PLString* language) {
  // A spliced face has no outsets of its own; its primary component answers for it.
  if (face.IsSpliced()) return OutsetsOfLine(static_cast<const TSplicedFont&>(face).Primary(), language);
  auto outsets = GetLanguageAwareOutsets(face, language);
  const TComponentFont* const component = TComponentFont::Of(&face);
  if (!outsets || !component || !component->HasExuberatedLineHeight()) return outsets;
  // The component's own ratio goes before the general one.
  const double ratio = PLDoubleOf(component->GetComponentAttribute(kFOLanguageAwareLineHeightRatioKey))
                           .value_or(GetLanguageAwareAdjustRatio());
  // With a ratio of 0.5 a top of 0.249452 em falls to 0.124726. Left and right stay, since a
  // taller line adds no room at the sides.
  outsets->top -= ratio * outsets->top;
  outsets->bottom -= ratio * outsets->bottom;
  return outsets;
}

}  // namespace

bool QLFontGetLanguageAwareOutsetsForLanguage(QLFontRef font, double* left, double* top, double* right,
                                              double* bottom, PLStringRef language) {
  const TFont* const own = FontWithFace(font);
  const auto outsets =
      own && !own->IsVertical() ? OutsetsOfLine(*own->GetBaseFont(), language) : std::nullopt;
  // Without outsets, as for a null or vertical font, the caller's variables are left untouched.
  if (!outsets) return false;
  const double size = own->GetSize();
  // Ems become units of the font's size: at size 12 a top of 0.249452 gives 2.993424. Each pointer
  // may be null.
  if (left) *left = outsets->left * size;
  if (top) *top = outsets->top * size;
  if (right) *right = outsets->right * size;
  if (bottom) *bottom = outsets->bottom * size;
  return true;
}

bool QLFontGetLanguageAwareOutsets(QLFontRef font, double* left, double* top, double* right, double* bottom) {
  return QLFontGetLanguageAwareOutsetsForLanguage(font, left, top, right, bottom, nullptr);
}

double QLFontGetExuberatedLineHeightForLineHeight(double lineHeight) {
  if (!CurrentLocaleIsExuberated()) return lineHeight;
  const LanguageAwareOutsets& outsets = OutsetsOfSystemFont(nullptr);
  const ReportedMetrics& metrics = kDefaultDesignMetrics;
  const double plain = metrics.ascender - metrics.descender;
  // The outsets are in ems and the metrics in font units, hence the factor unitsPerEm. If this
  // comes to a quarter of the plain height, a line height of 20 becomes 25.
  const double more = (outsets.top + outsets.bottom) * GetLanguageAwareAdjustRatio() * metrics.unitsPerEm;
  return lineHeight * (plain + more) / plain;
}
