/*
 * Works out how a secondary font is scaled beside a primary one and makes the scaled font. A
 * request by string attributes is checked first, then answered from a cache or by a new recipe.
 * The recipe is interpolated from tables by the secondary font's weight, the primary font's size
 * and the ratio, and then turned into a dictionary with the font and, where known, baseline offset
 * and tracking. Only recipes without a ratio of their own and with free choice of weight are
 * cached: one slot serves a font beside itself, and each primary font keeps those of its other
 * companions.
 */
#include "uifonts/TextScale.h"

#include <quillet/QLFont.h>
#include <quillet/QLStringAttributes.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <mutex>

#include "core/Algorithms.h"
#include "discovery/MatchingRequest.h"
#include "faces/FontAttributes.h"
#include "faces/features/TFontFeatures.h"
#include "platform/substitutes/SubstitutionTable.h"
#include "uifonts/TextScaleData.h"

// --- Reading the tables

namespace {

struct ScaleRecipe {
  double ratio;  // in percent of the primary font's size
  double weight, baselineOffset, tracking;
};

ScaleRecipe Between(const ScaleRecipe& a, const ScaleRecipe& b, double t) {
  return {std::lerp(a.ratio, b.ratio, t), std::lerp(a.weight, b.weight, t),
          std::lerp(a.baselineOffset, b.baselineOffset, t), std::lerp(a.tracking, b.tracking, t)};
}

// A missing element reads as 0, so short rows are allowed.
double NumberInTuple(const PLArray* tuple, PLIndex index) {
  return tuple && index < tuple->count() ? PLDoubleOf(tuple->at(index)).value_or(0) : 0;
}

// The tuples are borrowed from the table they were found in; t is 0 at the lower one and 1 at the
// upper.
struct TuplePair {
  const PLArray *lower, *upper;
  double t;
};

// The tuples, from the start on, whose first elements lie around the value. None when the data is damaged.
std::optional<TuplePair> tuplesBracketingValue(const PLArray* tuples, PLIndex start, double value) {
  TInlineVector<double, 30> firsts;
  for (PLIndex i = start; tuples && i < tuples->count(); ++i) {
    const auto* tuple = tuples->at<PLArray>(i);
    // One malformed tuple rejects the whole list, as the positions in firsts must match those in
    // tuples.
    if (!tuple || tuple->count() < 2) return std::nullopt;
    firsts.push_back(NumberInTuple(tuple, 0));
  }
  if (firsts.empty()) return std::nullopt;
  // The indexes count from start, which is added back below. For firsts 10 and 20 a value of 15
  // gives t = 0.5. When both indexes meet the same number the gap is 0, and t is set to 0 rather
  // than dividing by it.
  const auto [lower, upper] = IndexesBracketing(firsts, value, std::numeric_limits<double>::epsilon());
  const double gap = firsts[upper] - firsts[lower];
  return TuplePair{tuples->at<PLArray>(start + lower), tuples->at<PLArray>(start + upper),
                   gap == 0 ? 0 : (value - firsts[lower]) / gap};
}

std::optional<ScaleRecipe> TextScaleRecipeForSize(const PLDictionary* entry, double size,
                                                  std::optional<double> ratio) {
  if (!entry) return std::nullopt;
  double percent = 100 * ratio.value_or(0);
  // Without a ratio, or with 0, the percentage comes from the "auto" list by size: between [10,
  // 70] and [20, 60], size 15 gives 65.
  if (percent == 0) {
    const auto sizes = tuplesBracketingValue(entry->value<PLArray>(PLSTR("auto")), 0, size);
    if (!sizes) return std::nullopt;
    percent = std::lerp(NumberInTuple(sizes->lower, 1), NumberInTuple(sizes->upper, 1), sizes->t);
  }
  const auto ofRow = [&](const PLArray* row) {
    // The table has the offset as a fraction of the primary font's size, so 0.1 at 20 points
    // becomes 2. Each row takes the percentage asked for instead of its own, so that interpolating
    // leaves it unchanged.
    return ScaleRecipe{percent, NumberInTuple(row, 1), NumberInTuple(row, 2) * size, NumberInTuple(row, 3)};
  };
  const auto ofSize = [&](const PLArray* tuple) -> std::optional<ScaleRecipe> {
    // Starts at 1 because the first element of this tuple is its size and the rows follow it.
    const auto rows = tuplesBracketingValue(tuple, 1, percent);
    return rows ? std::optional(Between(ofRow(rows->lower), ofRow(rows->upper), rows->t)) : std::nullopt;
  };
  const auto sizes = tuplesBracketingValue(entry->value<PLArray>(PLSTR("recipes")), 0, size);
  if (!sizes) return std::nullopt;
  const auto lower = ofSize(sizes->lower), upper = ofSize(sizes->upper);
  // Each size is first settled between its rows, then the two results are blended by size. If
  // either fails there is no recipe.
  return lower && upper ? std::optional(Between(*lower, *upper, sizes->t)) : std::nullopt;
}

// --- The recipe for a font

double GetRoundedWeight(const TFont& font) {
  // A variable font goes by its place on the weight axis, which can differ from the weight its
  // attributes give. With neither the weight is 0.
  if (const auto value = font.GetBaseFont()->CopyWeightAxisValue()) return std::round(value->real());
  return PLDoubleOf(font.CopyAttribute(kIDCSSWeight, kQLFontCSSWeightAttribute)).value_or(0);
}

// A font of the substitution table goes by its hidden family, whichever installed one stands for it.
TPLRef<PLString> CopyPhysicalFamilyName(const QLFont* font) {
  const auto physical = PLAdopt(QLFontCopyPhysicalFont(font));
  const TBaseFont* face = BaseFontOf(physical ? physical.get() : font);
  const PLString* name = face->GetPostScriptName();
  if (const auto substitute = name ? FindSubstituteFont(name->utf8()) : std::nullopt)
    return PLString::MakeASCII(substitute->family->name);
  return face->CopyName(kQLFontFamilyNameKey);
}

std::optional<ScaleRecipe> SecondaryScaleRecipeForFont(const QLFont* secondary, const QLFont* primary,
                                                       std::optional<double> ratio) {
  const PLArray* data = TextScaleSecondary(CopyPhysicalFamilyName(secondary));
  const auto weights = tuplesBracketingValue(data, 0, GetRoundedWeight(secondary->object));
  if (!weights) return std::nullopt;

  const PLString* key = TextScaleKeyForFamily(CopyPhysicalFamilyName(primary));
  // Each tuple is a weight with a dictionary of entries by key. The loop below moves on to further
  // keys until the lower weight has an entry. The upper weight must have one under the same key,
  // or there is no recipe; the same holds when the keys run out.
  const auto entryOf = [&](const PLArray* tuple) {
    const auto* entries = tuple->at<PLDictionary>(1);
    return entries && key ? entries->value<PLDictionary>(key) : nullptr;
  };
  while (key && !entryOf(weights->lower)) key = NextTextScaleKey(key);
  const double size = primary->object.GetSize();
  const auto lower = TextScaleRecipeForSize(entryOf(weights->lower), size, ratio);
  const auto upper = TextScaleRecipeForSize(entryOf(weights->upper), size, ratio);
  return lower && upper ? std::optional(Between(*lower, *upper, weights->t)) : std::nullopt;
}

// --- The scaled font

// Half-way between two weights the heavier one, and of equal ones the first that slants as the font does.
TPLRef<QLFontDescriptor> CopyFamilyMemberOfWeight(const TFont& font, double weightClass) {
  const auto family = font.CopyAttribute(kIDFamilyName, kQLFontFamilyNameAttribute);
  if (!family) return nullptr;
  const auto request = PLDictionary::Make({{kQLFontFamilyNameAttribute, family}});
  const auto members = TDescriptor(request).CreateMatchingDescriptors(nullptr, kQLMatchSystemUI);
  constexpr uint32_t kShape = kQLTraitItalic | kQLTraitCondensed | kQLTraitExpanded;
  const uint32_t shape = font.GetBaseFont()->GetSymbolicTraitsInternal() & kShape;

  const QLFontDescriptor* nearest = nullptr;
  std::tuple<bool, double, double> least;
  for (PLIndex i = 0; members && i < members->count(); ++i) {
    const auto* member = members->at<QLFontDescriptor>(i);
    const TBaseFont* face = BaseFontOf(member);
    const auto weight = face ? PLDoubleOf(face->CopyCSSWeight()) : std::nullopt;
    if (!weight) continue;
    // Compared from left to right: a member of the same shape beats one of another shape however
    // near its weight, then the distance counts, then the heavier wins. For an upright font and
    // 450, among upright 400 and 500 and italic 450, it is 500: both uprights are 50 away, and
    // -500 is less than -400.
    const std::tuple unlikeness((face->GetSymbolicTraitsInternal() & kShape) != shape,
                                std::abs(*weight - weightClass), -*weight);
    // Of members that are equal in all three the first stays.
    if (nearest && unlikeness >= least) continue;
    nearest = member;
    least = unlikeness;
  }
  // Shared before the array, which owns the member, goes.
  return PLShare(nearest);
}

TPLRef<QLFont> CreateCopyOfFontWithSizeAndWeightClass(const QLFont* font, double size, double weightClass,
                                                      bool ligaturesOff) {
  const TBaseFont& face = *BaseFontOf(font);
  const auto attributes = PLMake<PLMutableDictionary>();
  if (const auto settings =
          ligaturesOff ? CreateFeatureSettingsForLigatureSetting(face, LigatureSetting::Required) : nullptr)
    attributes->set(kQLFontFeatureSettingsAttribute, settings);

  TPLRef<QLFontDescriptor> source;
  if (face.CopyVariationAxes()) {
    // Starts from the font's own variation, so that its other axes keep their values. The optical
    // size is set as well, since it would otherwise stay at what the font had before scaling.
    const auto own = font->object.CopyAttribute(kIDVariation, kQLFontVariationAttribute);
    auto variation = CopyVariationWithValue(PLCast<PLDictionary>(own), &kWeightAxis, weightClass);
    if (face.CopyOpticalSizeAxis()) variation = CopyVariationWithValue(variation, &kOpticalSizeAxis, size);
    attributes->set(kQLFontVariationAttribute, variation);
    source = font->object.CopyDescriptor(false);
  } else {
    source = CopyFamilyMemberOfWeight(font->object, weightClass);
  }
  // With no font to scale from, the given one is returned as it is, at its old size.
  // CopyRecipeBeside checks for this before it caches.
  if (!source) return PLShare(font);
  const auto descriptor = PLAdopt(QLFontDescriptorCreateCopyWithAttributes(source, attributes));
  return PLAdopt(QLFontCreateWithFontDescriptor(descriptor, size, nullptr));
}

TPLRef<PLDictionary> CreateRecipeDictionary(const QLFont* secondary, const QLFont* primary,
                                            std::optional<double> ratio, bool keepsWeight) {
  auto recipe = SecondaryScaleRecipeForFont(secondary, primary, ratio);
  // Noted before the fallback below fills the recipe, as offset and tracking are handed out only
  // when they were found for this very font.
  const bool isOwn = recipe.has_value();
  // A font of which nothing is known is scaled as the font of the interface beside it would be.
  if (!isOwn && primary->object.IsSystemUIFontAndForShaping())
    recipe = SecondaryScaleRecipeForFont(primary, primary, ratio);
  if (!recipe) return nullptr;

  // A given ratio goes before the recipe's percentage: 20 points at 65 percent make 13, with a
  // ratio of 0.5 they make 10.
  const double size = primary->object.GetSize() * ratio.value_or(recipe->ratio / 100);
  const auto font = CreateCopyOfFontWithSizeAndWeightClass(
      secondary, size, keepsWeight ? GetRoundedWeight(secondary->object) : recipe->weight,
      isOwn && recipe->tracking != 0);
  if (!font) return nullptr;
  if (!isOwn || keepsWeight) return PLDictionary::Make({{kQLFontAttributeName, font}});
  return PLDictionary::Make({{kQLFontAttributeName, font},
                             {kQLBaselineOffsetAttributeName, PLNumber::Make(recipe->baselineOffset)},
                             {kQLTrackingAttributeName, PLNumber::Make(recipe->tracking)}});
}

// --- Caches

// Recipes by the descriptor of the secondary font: its family alone doesn't tell its weight.
struct ScaleRecipes final : PLTyped<ScaleRecipes> {
  static constexpr PLType kType{"ScaleRecipes"};
  // Guards byFont. Both are mutable because the primary font hands out the object as const.
  mutable std::mutex lock;
  mutable PLMutableDictionary byFont;
};

// [font, recipe] of the last font that was scaled beside itself.
constinit std::atomic<const PLArray*> sPreviousSecondaryScaleFontsAndRecipe{nullptr};

// The slot owns one reference. Detaching gives it the new entry's, and adopting takes over the old
// one's, which is released unless the caller keeps it.
TPLRef<PLArray> ExchangePreviousRecipe(TPLRef<PLArray> entry) {
  return PLAdopt(sPreviousSecondaryScaleFontsAndRecipe.exchange(entry.detach(), std::memory_order_acq_rel));
}

TPLRef<PLDictionary> CopyRecipeBesideItself(const QLFont* font) {
  // Takes the entry out while it is read, so that no other thread can release it meanwhile. A
  // thread that finds the slot empty makes the recipe anew.
  auto entry = ExchangePreviousRecipe(nullptr);
  if (!entry || !PLEqual(entry->at(0), font)) {
    const auto recipe = CreateRecipeDictionary(font, font, std::nullopt, false);
    if (!recipe) return nullptr;
    entry = PLArray::Make({font, recipe});
  }
  // The recipe is shared before the entry goes back, for from then on another thread may take and
  // release the entry.
  auto recipe = PLShare(entry->at<PLDictionary>(1));
  ExchangePreviousRecipe(std::move(entry));
  return recipe;
}

TPLRef<PLDictionary> CopyRecipeBeside(const QLFont* secondary, const QLFont* primary) {
  // The cache is made on first use and belongs to the primary font.
  const auto& recipes = *static_cast<const ScaleRecipes*>(primary->object.textScale.recipes.get(
      []() -> TPLRef<const PLObject> { return PLMake<ScaleRecipes>(); }));
  const auto key = secondary->object.CopyDescriptor(false);
  {
    const std::lock_guard lock(recipes.lock);
    if (const auto* known = recipes.byFont.value<PLDictionary>(key)) return PLShare(known);
  }
  // Made without holding the lock, so two threads may both make the same recipe. A failure isn't
  // kept and is tried again next time.
  auto recipe = CreateRecipeDictionary(secondary, primary, std::nullopt, false);
  // Two fonts that kept each other would never go.
  if (!recipe || recipe->value(kQLFontAttributeName) == secondary) return recipe;
  const std::lock_guard lock(recipes.lock);
  recipes.byFont.add(key, recipe);
  return recipe;
}

}  // namespace

void PurgePreviousSecondaryScaleRecipe() { ExchangePreviousRecipe(nullptr); }

TPLRef<PLDictionary> CopySecondaryScaleRecipeInternal(const QLFont* secondary, const QLFont* primary,
                                                      std::optional<double> ratio, bool variableFontsOnly) {
  if (!BaseFontOf(secondary) || !BaseFontOf(primary)) return nullptr;
  // Holds when only variable fonts may change their weight and this one has no axes.
  const bool keepsWeight = variableFontsOnly && !BaseFontOf(secondary)->CopyVariationAxes();
  // Neither cache has the ratio or the kept weight in its key, so such recipes must go round them.
  if (ratio || keepsWeight) return CreateRecipeDictionary(secondary, primary, ratio, keepsWeight);
  return PLEqual(secondary, primary) ? CopyRecipeBesideItself(primary) : CopyRecipeBeside(secondary, primary);
}

std::optional<double> CustomRatioFromAttributes(const PLDictionary* attributes) {
  const auto ratio = PLDoubleOfText(attributes->value(PLSTR("KXTextScaleRatio")));
  // A negative ratio becomes 0, while a missing one stays apart as nullopt.
  return ratio ? std::optional(std::max(*ratio, 0.0)) : std::nullopt;
}

bool TextScaleWeightMatchVariableOnly(const PLDictionary* attributes) {
  PLTypeRef value = attributes->value(PLSTR("KXTextScaleStaticWeightMatching"));
  // Only a value that is present and false limits matching to variable fonts; without the
  // attribute static fonts are matched too.
  return value && !PLIsTrue(value);
}

PLDictionaryRef QLFontCopyTextScaleRecipeForStringAttributes(QLFontRef font, PLDictionaryRef attributes) {
  if (!attributes || !PLEqual(attributes->value(kQLTextScaleAttributeName), kQLTextScaleSecondary))
    return nullptr;
  // The primary font comes from the attributes and must have a text style, or there is no recipe.
  // The result is detached, so the caller owns a reference and has to release it.
  const QLFont* primary = _QLFontEnsureFontRef(attributes->value(kQLFontAttributeName));
  if (!BaseFontOf(primary) || !BaseFontOf(primary)->GetTextStyle()) return nullptr;
  return CopySecondaryScaleRecipeInternal(font, primary, CustomRatioFromAttributes(attributes),
                                          TextScaleWeightMatchVariableOnly(attributes))
      .detach();
}
