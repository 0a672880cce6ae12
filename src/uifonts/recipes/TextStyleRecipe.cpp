// The font of a text style: one component, with the size, leading and tracking of the size category.
#include "faces/FontTraits.h"
#include "uifonts/recipes/Recipes.h"
#include "uifonts/recipes/TrimSets.h"
#include "uifonts/styles/UsageSpecs.h"

namespace {

// What a text style is set in.
struct StyleDesign {
  // Points to one of the constant tables. Its address also tells whether this is the default
  // design, see WriteTextStyleSplice.
  const TFontTable* table;
  SystemFamily family = SystemFamily::Default;
  const PLString* design;
  // Without the axis, the splice gets no variation info.
  bool hasOpticalSizeAxis = true;
};

// The rounded designs go on from here with fonts of their own.
StyleDesign DesignOfStyle(const SpliceRequest& request) {
  const PLString* design = request.wishes.design;
  const SystemFamily family = FamilyOfUIDesign(design);
  // On this platform the compact design stands in for the default and the rounded one; other
  // designs that were asked for go through the switch.
  if (request.platform == kQLFontTextStylePlatformTouchStrip &&
      (!design || family == SystemFamily::Rounded)) {
    return {&kFont2XCompact, SystemFamily::Compact, kQLFontUIFontDesignCompact};
  }
  switch (family) {
    case SystemFamily::Monospaced:
      return {&kFontMono, family, design, false};
    case SystemFamily::Serif:
      return {&kFontSerif, family, design};
    case SystemFamily::Compact:
      return {&kFont2XCompact, family, design};
    case SystemFamily::Core:
      return {&kFont2XPro, SystemFamily::Compact, design};
    default:
      // Rounded wishes end up here too and keep their design name, while the family stays Default.
      // The condensed table is not kFont2XPro, so a style with this trait ignores the wished width
      // and gets no trim key.
      return {.table = request.font.variant & kQLTraitCondensed ? &kFontInfoSemiCondensed : &kFont2XPro,
              .design = design ? design : kQLFontUIFontDesignDefault};
  }
}

TLocalTrait FontIndexOfStyle(const SpliceRequest& request, const THIUsageSpec& spec) {
  // The bolder step comes first and the least weight after it, so a light style is raised only if
  // it is still too light.
  TLocalTrait index = WithLeastWeight(LegibleIndex(spec.fontIndex, request));
  if (const PLNumber* weight = request.wishes.weight) {
    // A wished weight replaces that of the style altogether. It is fitted to a standard weight,
    // the lower neighbour, and made bolder for users who want that, but the least weight of the
    // language isn't applied to it.
    index = LegibleIndex({StandardWeightsAround(weight->real()).lower, index.slant}, request);
  }
  // The modifier can only add italics; without it the slant of the style remains.
  if (request.wishes.modifier & kQLTraitItalic) index.slant = TSlant::Italic;
  return index;
}

SpliceWriter ComponentOfStyle(const SpliceRequest& request, const THIUsageSpec& spec, const TFontInfo& font) {
  const SystemFontWishes& wishes = request.wishes;
  // The category is made valid for use as an index, while the component below records it as
  // requested.
  const THIUsageSpec::Row& row = spec.rows[ValidSizeCategory(request.sizeCategory)];
  const TLeading modified = LeadingOfTraits(wishes.modifier);
  SpliceWriter component =
      OpticalComponent{.font = font,
                       .opticalSize = row.size,
                       .type = spec.type,
                       .variableSize = wishes.variableSize,
                       .lineHeight = row.leading + ExtraLeading(modified),
                       .leading = modified != TLeading::Standard ? modified : spec.leading}
          .write();
  // The first that is present wins: override, wished ratio, then the ratio of the style for the
  // language. A given 0 still counts as present, so it leaves the key out and doesn't fall back to
  // the style.
  const PLNumber* given = wishes.lineSpacingOverride ? wishes.lineSpacingOverride : wishes.lineHeightRatio;
  if (const double ratio = given ? given->real() : spec.lineSpacingRatio(wishes.language)) {
    component.setNumber(kFOComponentLineSpacingOverrideRatio, ratio);
  }
  if (row.tracking != 0) component.setNumber(kFOTrackingAmount, row.tracking);
  component.setInteger(kFOSizeCategoryKey, request.sizeCategory);
  return component;
}

}  // namespace

SpliceWriter WriteTextStyleSplice(const SpliceRequest& request) {
  const SystemFontWishes& wishes = request.wishes;
  const THIUsageSpec spec = *FindTextStyle(request.font.stashIndex(), request.platform);
  const TLocalTrait index = FontIndexOfStyle(request, spec);
  // Names and metrics show the weight of the style, or the wished one. Without a wish, bolder text
  // therefore changes the font that is used but not the weight that is reported.
  const TLocalTrait nominal{wishes.weight ? index.weight : spec.weight, index.slant};
  StyleDesign design = DesignOfStyle(request);

  SpliceWriter splice;
  splice.addNames(FamilyName(design.family), makeStyleName(nominal), &request.font.name)
      .setMetrics(MetricsOf(nominal, spec.leading).set(kFOWidthKey, wishes.width))
      .set(kQLFontUIFontDesignTrait, PLStringImmutableCopy(design.design))
      .set(kFOWeightKey, wishes.weight)
      .mark(kFOIsTextStyleKey);
  AddLegibility(splice, request);
  if (request.platform != kQLFontTextStylePlatformDefault)
    splice.setInteger(kFOPlatformKey, request.platform);

  // Only the default design comes in several widths, and only it is trimmed for the user's
  // language.
  const bool isDefaultTable = design.table == &kFont2XPro;
  TFontInfo font = isDefaultTable ? ZRFontForWidth(index, wishes.width) : (*design.table)[index];
  // Asks the wish again because DesignOfStyle doesn't report the rounded families. Their fonts are
  // indexed by weight alone and have no optical size axis, so they also skip the variation info.
  if (const SystemFamily asked = FamilyOfUIDesign(wishes.design);
      asked == SystemFamily::Rounded || asked == SystemFamily::CompactRounded) {
    font = (asked == SystemFamily::Rounded ? kFontProRounded : kFontCompactRounded)[{index.weight}];
    design.family = asked;
    design.hasOpticalSizeAxis = false;
  }
  // Has to wait until the font is settled, but must precede the component and the variation info,
  // which both use the name with its grade.
  font.postScriptName = NameWithGrade(font.postScriptName, request.grade);

  SpliceWriter component = ComponentOfStyle(request, spec, font);
  if (isDefaultTable) component.set(kFOUnicodeCharSetTrimKey, GetLocalizedTrimSetKey(wishes.language).key);
  if (design.hasOpticalSizeAxis) splice.addVariationInfo(font.postScriptName);
  // Uses the family as changed for rounded designs, whereas the names above were written with the
  // one before.
  splice.set(kFOLanguagePropertiesCacheKey, FamilyName(design.family))
      .mark(kFOHasVariationsKey)
      .set(kFOHasOpticalSizeAxisKey, PLBooleanOf(design.hasOpticalSizeAxis))
      .addComponent(component);
  return splice;
}
