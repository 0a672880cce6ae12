/*
 * Looks a text style up by its index in the system font table and builds its sizes, line heights
 * and weights for a platform. FindTextStyle copies the base style's row data, then applies the
 * condensed or touch strip values, bold, italic and leading in that order, each step working on
 * what the earlier ones left. Two weights are carried along: the nominal one in `weight`, and the
 * font's own in `fontIndex.weight`, which can differ by platform.
 */
#include "uifonts/styles/UsageSpecs.h"

#include <algorithm>
#include <span>

#include "discovery/names/SystemFontTable.h"
#include "faces/FontTraits.h"
#include "uifonts/spliced/TallLines.h"

namespace {

// How much heavier the font of an emphasized style is than that of its base.
enum class Emphasis { None, Standard, Bold, Slight, Black };

struct BaseStyle {
  QLFontUIFontType type;
  TWeight weight;
  std::array<double, 3> tallLineHeights;
  // Needs 1 to 12 rows: FindTextStyle copies them all into a fixed array and reads the last one.
  std::initializer_list<THIUsageSpec::Row> rows;  // the last one serves the larger categories too
};

struct EmphasizedStyle {
  QLFontUIFontType type;  // of the base
  Emphasis emphasis;
  TWeight weight;  // nominal
};

// The touch strip has one size for all categories, and regular weights.
struct TouchStripStyle {
  QLFontUIFontType type;
  THIUsageSpec::Row row;
};

struct CondensedStyle {
  QLFontUIFontType type;  // of the base
  TWeight weight;
};

#include "uifonts/styles/UsageSpecs.inc"

// Null if the table has no row for the type; otherwise a pointer into the table itself.
template <class Table>
const auto* RowOfType(const Table& table, QLFontUIFontType type) {
  const auto* row = std::ranges::find_if(table, [&](const auto& entry) { return entry.type == type; });
  return row != std::end(table) ? row : nullptr;
}

// The shared table goes first. A type that is not in it must be in the platform's table, as that
// result is dereferenced untested. The touch strip starts from the phone's rows.
const BaseStyle& BaseStyleOn(QLFontTextStylePlatform platform, QLFontUIFontType type) {
  if (const auto* shared = RowOfType(kTypeHierarchySpecShared, type)) return *shared;
  return platform == kQLFontTextStylePlatformDesktop ? *RowOfType(kTypeHierarchySpecHalden, type)
                                                     : *RowOfType(kTypeHierarchySpecPhonePad, type);
}

Emphasis EmphasisOn(QLFontTextStylePlatform platform, const EmphasizedStyle& style) {
  const bool isCaption = style.type == kQLUIFontCaption1 || style.type == kQLUIFontCaption2;
  switch (platform) {
    case kQLFontTextStylePlatformDesktop:
      return isCaption ? Emphasis::Slight : style.emphasis;
    case kQLFontTextStylePlatformTouchStrip: {
      const bool isSmall = isCaption || style.type == kQLUIFontSubhead || style.type == kQLUIFontFootnote ||
                           style.type == kQLUIFontCallout;
      return isSmall ? Emphasis::Bold : style.emphasis;
    }
    default:
      // The headline's font gets no heavier here, though its nominal weight still becomes the
      // emphasized one.
      return style.type == kQLUIFontHeadline ? Emphasis::None : style.emphasis;
  }
}

TWeight Emphasize(TWeight weight, Emphasis emphasis) {
  struct Step {
    Emphasis emphasis;
    TWeight from, to;
  };
  using enum TWeight;
  constexpr Step kSteps[] = {
      {Emphasis::Standard, Light, Regular}, {Emphasis::Standard, Regular, Semibold},
      {Emphasis::Standard, Medium, Bold},   {Emphasis::Standard, Semibold, Bold},
      {Emphasis::Standard, Bold, Heavy},    {Emphasis::Bold, Regular, Bold},
      {Emphasis::Bold, Medium, Bold},       {Emphasis::Bold, Bold, Heavy},
      {Emphasis::Slight, Regular, Medium},  {Emphasis::Slight, Medium, Semibold},
      {Emphasis::Black, Bold, Black},
  };
  // A pair without a step keeps its weight, as does None. From Regular, Standard gives Semibold,
  // Slight gives Medium and Bold gives Bold.
  for (const Step& step : kSteps) {
    if (step.emphasis == emphasis && step.from == weight) return step.to;
  }
  return weight;
}

}  // namespace

std::optional<THIUsageSpec> FindTextStyle(uint32_t stashIndex, QLFontTextStylePlatform platform) {
  const auto fonts = AllSystemFonts();
  if (stashIndex >= fonts.size() || fonts[stashIndex].family != SystemFamily::TextStyle) return std::nullopt;
  const SystemFont& font = fonts[stashIndex];
  // Must precede the lookups below, which would treat the default value as a phone.
  if (platform == kQLFontTextStylePlatformDefault) platform = QLFontDescriptorGetDefaultTextStylePlatform();

  const BaseStyle& base = BaseStyleOn(platform, font.baseStyle);
  THIUsageSpec spec{font.type, base.weight, TLeading::Standard, {base.weight}, {}, base.tallLineHeights};
  // With 7 rows, slots 0 to 6 are copied and 7 to 11 repeat row 6.
  std::fill(std::ranges::copy(base.rows, spec.rows.begin()).out, spec.rows.end(), base.rows.end()[-1]);

  // Condensed wins over the touch strip, so such a font keeps the base rows there.
  if (font.variant & kQLTraitCondensed) {
    spec.weight = spec.fontIndex.weight = RowOfType(kCondensedMapping, font.baseStyle)->weight;
  } else if (platform == kQLFontTextStylePlatformTouchStrip) {
    if (const auto* strip = RowOfType(kTypeHierarchySpecHaldenGlowstrip, font.baseStyle)) {
      spec.rows.fill(strip->row);
      // Only the font's weight changes; `spec.weight` stays nominal.
      spec.fontIndex.weight = TWeight::Regular;
      spec.tallLineHeights = {};
    }
  }
  if (font.variant & kQLTraitBold) {
    const EmphasizedStyle& emphasized = *RowOfType(kEmphasizedStyles, font.baseStyle);
    spec.weight = emphasized.weight;
    // Starts from the weight set above: a caption on the touch strip goes from Regular to Bold.
    spec.fontIndex.weight = Emphasize(spec.fontIndex.weight, EmphasisOn(platform, emphasized));
  }
  if (font.variant & kQLTraitItalic) spec.fontIndex.slant = TSlant::Italic;
  spec.leading = LeadingOfTraits(font.variant);
  // Comes last, so that it also reaches rows that the touch strip has put in.
  for (THIUsageSpec::Row& row : spec.rows) row.leading += ExtraLeading(spec.leading);
  return spec;
}

double THIUsageSpec::lineSpacingRatio(const PLString* language) const {
  return LanguageAwareLineSpacingOverrideRatio(tallLineHeights, rows[kDefaultSizeCategory].leading, language);
}

// Tight wins if both traits are set.
TLeading LeadingOfTraits(uint32_t symbolicTraits) {
  if (symbolicTraits & kQLTraitTightLeading) return TLeading::Short;
  return symbolicTraits & kQLTraitLooseLeading ? TLeading::Tall : TLeading::Standard;
}
