/*
 * Turns a request for a system font into a descriptor, and holds the adjustments that the recipes
 * share. The kind of font picks one recipe, which writes the splice. What applies to every kind,
 * such as grade, language, line spacing and cache key, is added afterwards, so that it can depend
 * on what the recipe wrote. The finished dictionary then becomes the spliced font.
 */
#include "uifonts/recipes/Recipes.h"

#include "faces/FontTraits.h"
#include "faces/features/FeatureConversion.h"
#include "uifonts/spliced/FontAccessibility.h"
#include "uifonts/spliced/SplicedFonts.h"
#include "uifonts/spliced/TallLines.h"

TPLRef<QLFontDescriptor> MakeSpliceDescriptor(const SpliceRequest& request, PLTypeRef cacheKey) {
  const SystemFont& font = request.font;
  // Fallback fonts are sorted out first, whatever their family, as only their recipe can decline
  // to make a font.
  auto splice = font.isFallback()                        ? WriteFallbackSplice(request)
                : font.family == SystemFamily::TextStyle ? WriteTextStyleSplice(request)
                                                         : WriteDesignSplice(request);
  if (!splice) return nullptr;

  const SystemFontWishes& wishes = request.wishes;
  if (request.grade) splice->setInteger(kFOGradeKey, request.grade);
  // A recipe may have written a language of its own, which wins over the wished one.
  if (!splice->dictionary()->contains(kFOLanguageKey))
    splice->set(kFOLanguageKey, PLStringImmutableCopy(wishes.language));
  // Only one of the two is written: an override leaves the ratio without effect.
  if (wishes.lineSpacingOverride) {
    splice->set(kFOLineSpacingOverrideKey, wishes.lineSpacingOverride);
  } else {
    splice->set(kFOLanguageAwareLineHeightRatioKey, wishes.lineHeightRatio);
  }
  // The font that stands for this design has old-style figures, in which 11:01 reads as II:OI.
  if (PLEqual(splice->dictionary()->value(kQLFontUIFontDesignTrait), kQLFontUIFontDesignSerif)) {
    const auto liningFigures = CopyFeatureSettingForTag(PLSTR("lnum"), 1);
    splice->set(kQLFontFeatureSettingsAttribute, PLArray::Make({liningFigures.get()}));
  }
  splice->set(kFODescriptorSourceCacheKey, cacheKey);
  return CreateSplicedFontFromStash(splice->dictionary(), font.family == SystemFamily::SerifFallback);
}

TLocalTrait LegibleIndex(TLocalTrait index, const SpliceRequest& request) {
  // Must come before any lookup by weight, since the weight picks the font's name.
  if (request.wantsBolderText()) index.weight = AccessibilityBoldWeight(index.weight);
  return index;
}

TLocalTrait WithLeastWeight(TLocalTrait index) {
  // Weights from Regular up pass unchanged, without asking for the parameters of the language.
  if (index.weight < TWeight::Regular) {
    index.weight =
        std::max(index.weight, TLocalTrait::WeightAt(DetermineLanguageSpecificParameters().leastWeight));
  }
  return index;
}

TFontInfo ZRFontForWidth(TLocalTrait index, const PLNumber* width) {
  // The position of kFont2XPro in kFontWidths; the two must change together. The table has nine
  // entries, so a width class of 9 or more is cut to 8, the widest.
  constexpr size_t kStandardWidth = 5;
  const size_t widthClass =
      width ? std::min<size_t>(ClassOfWidth(width->real()), std::size(kFontWidths) - 1) : kStandardWidth;
  // The other widths have no italics, so an italic index would name a font that doesn't exist.
  if (widthClass != kStandardWidth) index.slant = TSlant::Upright;
  // Most entries of kFontWidths carry no metrics, so all widths report those of the standard one.
  return {kFontWidths[widthClass][index].postScriptName, kFont2XPro.metrics};
}

void AddLegibility(SpliceWriter& splice, const SpliceRequest& request) {
  splice.setInteger(kFOLegibilityWeightKey, request.legibilityWeight);
  if (request.wishes.ignoreLegibilityWeight) splice.mark(kFOIgnoreLegibilityWeightKey);
}
