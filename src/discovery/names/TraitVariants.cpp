// The bold, italic, condensed, tightly and loosely led variants of system fonts, by their hidden names.
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"
#include "faces/FontTraits.h"

namespace {

constexpr uint32_t kBoldItalic = kQLTraitBold | kQLTraitItalic;
constexpr uint32_t kLeadingTraits = kQLTraitTightLeading | kQLTraitLooseLeading;

// Tells which traits a font already has, so that those outside the caller's mask survive a change.
// Where the family is listed, the table row decides and the caller's value is ignored; the other
// families rely on what the caller gave.
uint32_t CurrentTraits(const SystemFont& font, uint32_t given) {
  switch (font.family) {
    case SystemFamily::TextStyle: {
      // Their emphasis is a step from bold to black, which does not count as the bold trait.
      const bool isExtraLarge =
          font.baseStyle == kQLUIFontExtraLargeTitle || font.baseStyle == kQLUIFontExtraLargeTitle2;
      return isExtraLarge ? font.variant & ~kQLTraitBold : font.variant;
    }
    case SystemFamily::Default:
    case SystemFamily::Core:
    case SystemFamily::Rounded:
    case SystemFamily::CompactRounded:
    case SystemFamily::Condensed:
    case SystemFamily::CoreCondensed:
      // Bold begins at semibold: a heavy italic of the Core family gives italic and bold.
      return (font.fontIndex.isItalic() ? kQLTraitItalic : 0u) |
             (font.fontIndex.weight >= TWeight::Semibold ? kQLTraitBold : 0u) |
             (font.width() < 0 ? kQLTraitCondensed : 0u);
    default:
      return given;
  }
}

// --- Text styles

const SystemFont* StyleVariant(QLFontUIFontType base, uint32_t traits) {
  // The variant must match exactly. A row that is both tight and bold is not found by asking for
  // bold alone.
  for (const SystemFont& font : AllSystemFonts()) {
    if (font.baseStyle == base && font.variant == traits) return &font;
  }
  return nullptr;
}

// Few styles have all twelve variants. What a style lacks is left out.
const SystemFont* NearestStyleVariant(const SystemFont& font, uint32_t traits) {
  // Settles the leading first, then bold and italic on top of it, and keeps a bit only if the
  // table has a row for it. The condensed bit is ignored here, since FindFontNameForNameAndTrait
  // handles it beforehand. The result is null only if nothing is kept and the style has no plain
  // row.
  const auto has = [&](uint32_t variant) { return StyleVariant(font.baseStyle, variant) != nullptr; };
  uint32_t leading = 0;
  for (const uint32_t bit : {kQLTraitTightLeading, kQLTraitLooseLeading})
    leading |= traits & bit && has(bit) ? bit : 0;
  // Both bits meet when, say, a loosely led font is asked for tight leading with a mask that
  // leaves the loose bit alone. They cancel out to the standard leading.
  if (leading == kLeadingTraits) leading = 0;

  uint32_t face = 0;
  // Each bit is tried alone with the chosen leading, so both may pass although no row has them
  // together. Then an italic font stays italic and any other becomes bold.
  for (const uint32_t bit : {kQLTraitBold, kQLTraitItalic})
    face |= traits & bit && has(leading | bit) ? bit : 0;
  if (face == kBoldItalic && !has(leading | face))
    face = font.variant & kQLTraitItalic ? kQLTraitItalic : kQLTraitBold;
  return StyleVariant(font.baseStyle, leading | face);
}

// --- Designs

struct WantedFace {
  explicit WantedFace(uint32_t traits)
      : isBold(traits & kQLTraitBold),
        isCondensed(traits & kQLTraitCondensed),
        slant(traits & kQLTraitItalic ? TSlant::Italic : TSlant::Upright),
        regularOrBold(isBold ? TWeight::Bold : TWeight::Regular) {}

  // Members are initialized in the order of declaration, and regularOrBold reads isBold, so isBold
  // has to stay ahead of it.
  const bool isBold, isCondensed;
  const TSlant slant;
  const TWeight regularOrBold;
};

bool IsRegularOrBold(const SystemFont& font) {
  return font.fontIndex.weight == TWeight::Regular || font.fontIndex.weight == TWeight::Bold;
}

// Weights below semibold stay whatever is asked for; heavier ones are the bold of the regular weight.
const SystemFont* VariantAtSameWidth(const SystemFont& font, const WantedFace& wanted) {
  // With bold wanted, Regular becomes Bold while Light and Heavy stay. Without it, Bold and Heavy
  // become Regular and Light stays.
  TWeight weight = font.fontIndex.weight;
  if (IsRegularOrBold(font)) {
    weight = wanted.regularOrBold;
  } else if (weight >= TWeight::Semibold && !wanted.isBold) {
    weight = TWeight::Regular;
  }
  // The default design has two sets of bold fonts. Only a font that is already a system bold one
  // stays in its set; a regular one that turns bold becomes an emphasized one, which SystemFontIn
  // would skip.
  const bool isBoldByName = font.type == kQLUIFontSystemBold || font.type == kQLUIFontSystemBoldItalic;
  if (font.family == SystemFamily::Default && weight == TWeight::Bold && !isBoldByName) {
    return SystemFontOfType(wanted.slant == TSlant::Italic ? kQLUIFontSystemEmphasizedItalic
                                                           : kQLUIFontSystemEmphasized);
  }
  return SystemFontIn(font.family, {weight, wanted.slant});
}

// Between a family and its condensed one, which has no italics.
const SystemFont* UprightVariantIn(SystemFamily family, const SystemFont& font, const WantedFace& wanted) {
  // The slant is left out of the braces and so is upright. Weights other than regular and bold
  // carry over: Light stays Light even if bold is wanted.
  return SystemFontIn(family, {IsRegularOrBold(font) ? wanted.regularOrBold : font.fontIndex.weight});
}

const SystemFont* DesignVariant(const SystemFont& font, const WantedFace& wanted) {
  using enum SystemFamily;
  const bool isItalic = font.fontIndex.isItalic();
  switch (font.family) {
    case Default:
      if (font.isAlwaysLight()) return &font;
      if (!wanted.isCondensed) return VariantAtSameWidth(font, wanted);
      // The Compact family stands in where the condensed one has no match. The weight shrinks to
      // regular or bold on the way: a light italic becomes a regular italic of Compact.
      if (isItalic || font.type == kQLUIFontSystemEmphasized)
        return SystemFontIn(Compact, {wanted.regularOrBold, wanted.slant});
      return UprightVariantIn(Condensed, font, wanted);
    case Core:
      if (!wanted.isCondensed) return VariantAtSameWidth(font, wanted);
      // An italic of Core goes to Condensed, not CoreCondensed, and loses its slant and its exact
      // weight.
      return isItalic ? SystemFontIn(Condensed, {wanted.regularOrBold})
                      : UprightVariantIn(CoreCondensed, font, wanted);
    case Compact:
      return isItalic && !IsRegularOrBold(font) ? &font : VariantAtSameWidth(font, wanted);
    case Rounded:
    case CompactRounded:
      // Bold is semibold here. Heavy stays if bold is wanted and becomes Regular if not; Light
      // stays unless bold is wanted, which makes it Semibold. Italic and condensed change nothing.
      if (wanted.isBold == (font.fontIndex.weight >= TWeight::Semibold)) return &font;
      return SystemFontIn(font.family, {wanted.isBold ? TWeight::Semibold : TWeight::Regular});
    case Condensed:
      // CurrentTraits reports these fonts as condensed, so they leave for the wider family only if
      // the mask covers that trait and the request lacks it.
      return UprightVariantIn(wanted.isCondensed ? Condensed : Default, font, wanted);
    case CoreCondensed:
      return UprightVariantIn(wanted.isCondensed ? CoreCondensed : Core, font, wanted);
    default:
      return &font;
  }
}

// Of the serif and the monospaced design, whose bold is semibold.
const SystemFont* VariantByMask(const SystemFont& font, uint32_t requested, uint32_t mask) {
  // Changes only what the mask names. Asking for bold lifts Light to Semibold but keeps Black;
  // taking bold away lowers Black to Regular but keeps Light.
  const WantedFace wanted(requested);
  TLocalTrait index = font.fontIndex;
  if (mask & kQLTraitItalic) index.slant = wanted.slant;
  if (mask & kQLTraitBold) {
    index.weight =
        wanted.isBold ? std::max(index.weight, TWeight::Semibold) : std::min(index.weight, TWeight::Regular);
  }
  return SystemFontIn(font.family, index);
}

}  // namespace

// Finds the row for the name, merges the request with the traits it has, and lets the family
// decide how to search. The result points into the font table, so callers don't own it. Unknown
// names and fallback fonts give null, as does a search that finds no row.
const PLString* FindFontNameForNameAndTrait(const PLString* name, uint32_t current, uint32_t requested,
                                            uint32_t mask) {
  const SystemFont* font = SystemFontNamed(name);
  if (!font || font->isFallback()) return nullptr;
  // Masked bits come from the request, the others from the font. An italic font asked for bold
  // with a mask of bold alone ends up bold and italic.
  const uint32_t traits = (requested & mask) | (CurrentTraits(*font, current) & ~mask);
  switch (font->family) {
    case SystemFamily::TextStyle:
      // A condensed style is a dead end: it answers with itself whatever is asked for.
      if (font->variant & kQLTraitCondensed) return &font->name;
      // Only the plain variant leads to the condensed one. From other variants, or if the style
      // has no condensed row, the search goes on without that trait.
      if (requested & kQLTraitCondensed && !font->variant) {
        if (const SystemFont* condensed = StyleVariant(font->baseStyle, kQLTraitCondensed))
          return &condensed->name;
      }
      return NameOf(NearestStyleVariant(*font, traits));
    case SystemFamily::Serif:
    case SystemFamily::Monospaced:
      return NameOf(VariantByMask(*font, requested, mask));
    default:
      return NameOf(DesignVariant(*font, WantedFace(traits)));
  }
}
