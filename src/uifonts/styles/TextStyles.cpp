#include "uifonts/styles/TextStyles.h"

#include <charconv>

#include "core/Collections.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "discovery/names/SystemFontTable.h"
#include "faces/FontTraits.h"
#include "fonts/TFont.h"
#include "platform/plinth/PLFormat.h"
#include "uifonts/RecentUIFonts.h"
#include "uifonts/UIFontTypes.h"
#include "uifonts/spliced/FontAccessibility.h"

// --- Size categories and platforms

namespace {

constexpr const PLStringRef* kSizeCategories[kSizeCategoryCount] = {
    &kQLFontContentSizeCategoryXS,
    &kQLFontContentSizeCategoryS,
    &kQLFontContentSizeCategoryM,
    &kQLFontContentSizeCategoryL,
    &kQLFontContentSizeCategoryXL,
    &kQLFontContentSizeCategoryXXL,
    &kQLFontContentSizeCategoryXXXL,
    &kQLFontContentSizeCategoryAccessibilityM,
    &kQLFontContentSizeCategoryAccessibilityL,
    &kQLFontContentSizeCategoryAccessibilityXL,
    &kQLFontContentSizeCategoryAccessibilityXXL,
    &kQLFontContentSizeCategoryAccessibilityXXXL};

}  // namespace

PLIndex QLFontDescriptorGetContentSizeCategoryIndex(PLTypeRef category) {
  if (const auto* number = PLCast<PLNumber>(category)) return int32_t(number->integer());
  for (size_t index = 0; category && index < kSizeCategoryCount; ++index) {
    if (PLEqual(category, *kSizeCategories[index])) return PLIndex(index);
  }
  return kDefaultSizeCategory;
}

PLStringRef QLFontDescriptorGetContentSizeCategoryFromIndex(PLIndex index) {
  return *kSizeCategories[ValidSizeCategory(index)];
}

QLFontTextStylePlatform QLFontDescriptorGetDefaultTextStylePlatform() {
  return kQLFontTextStylePlatformDesktop;
}

QLFontTextStylePlatform TextStylePlatformOf(PLTypeRef number) {
  return QLFontTextStylePlatform(PLIntegerOf(number).value_or(kQLFontTextStylePlatformDefault));
}

int64_t EffectiveSizeCategory(int64_t index, QLFontTextStylePlatform platform) {
  const bool isDesktop =
      platform == kQLFontTextStylePlatformDesktop || platform == kQLFontTextStylePlatformDefault;
  if (!isDesktop || index == kDefaultSizeCategory) return index;
  return GetAccessibilityHaldenUseDynamicTypeForCurrentApp() ? index : int64_t(kDefaultSizeCategory);
}

// --- Styles of variable size. An instance has its size in its name: "UIQLFontTextStylePreferredSizeBold-17".

namespace {

struct VariableSizeInstance {
  const PLString* base;
  TPLRef<PLString> size;
};

bool IsVariableSizeTextStyleName(const PLString* style) {
  return PLEqual(style, kQLFontSystemPreferredSizeRegular) || PLEqual(style, kQLFontSystemPreferredSizeBold);
}

std::optional<VariableSizeInstance> VariableSizeTextStyleInstance(const PLString* style) {
  for (const PLString* base : {kQLFontSystemPreferredSizeRegular, kQLFontSystemPreferredSizeBold}) {
    if (!style || !style->view().starts_with(base->view())) continue;
    const std::u16string_view rest = style->view().substr(base->view().size());
    if (rest.empty()) return {{base, PLShare(PLSTR("12"))}};
    if (rest.size() > 1 && rest[0] == u'-') return {{base, PLString::Make(rest.substr(1))}};
  }
  return std::nullopt;
}

TPLRef<PLString> CreateVariableSizeTextStyle(const PLString* style, const PLDictionary* attributes) {
  const double size = attributes ? PLDoubleOf(attributes->value(kQLFontSizeAttribute)).value_or(0) : 0;
  if (!(size > 0)) return PLShare(style);
  char digits[32] = {};
  std::to_chars(digits, digits + sizeof digits - 1, size);
  return PLFormat("%@-%s", style, digits);
}

}  // namespace

const PLString* FindFontNameForTextStyle(const PLString* style, const PLDictionary* traits,
                                         TPLRef<PLString>* variableSize) {
  const SystemFont* font = SystemFontOfTextStyle(style);
  if (!font) {
    const auto instance = VariableSizeTextStyleInstance(style);
    if (!instance) return nullptr;
    font = SystemFontOfTextStyle(instance->base);
    if (variableSize) *variableSize = instance->size;
  }
  const uint32_t symbolic = traits ? GetSymbolicTraitsFromTraits(traits) : 0;
  return symbolic ? FindFontNameForNameAndTrait(&font->name, 0, symbolic, symbolic) : &font->name;
}

// --- Sizes

namespace {

std::optional<THIUsageSpec> UsageSpecOfFont(const PLString* fontName, QLFontTextStylePlatform platform) {
  const auto index = StashIndexForFontName(fontName);
  return index ? FindTextStyle(*index, platform) : std::nullopt;
}

size_t RowOf(int64_t category, QLFontTextStylePlatform platform) {
  return ValidSizeCategory(EffectiveSizeCategory(category, platform));
}

// The height of lines in the style's font for the language, which takes in a part of its outsets.
double MeasuredLineHeight(const PLString* style, PLTypeRef category, QLFontTextStylePlatform platform,
                          const PLString* language, double size) {
  const auto number = PLNumber::Make(int32_t(platform));
  const auto descriptor = CreateDescriptorForTextStyle(
      style, category, language, PLDictionary::Make({{kQLFontTextStylePlatformAttribute, number}}));
  const auto font = PLAdopt(QLFontCreateWithFontDescriptor(descriptor, 0, nullptr));
  return size * (QLFontGetAscent(font) + QLFontGetDescent(font) + QLFontGetLeading(font)) /
         QLFontGetSize(font);
}

double GetTextStyleSize(const PLString* style, PLTypeRef category, QLFontTextStylePlatform platform,
                        double* weight, double* leading, bool languageAware, const PLString* language) {
  const size_t row = RowOf(QLFontDescriptorGetContentSizeCategoryIndex(category), platform);
  if (const auto instance = VariableSizeTextStyleInstance(style)) {
    constexpr double kScales[kSizeCategoryCount] = {0.5, 0.7, 0.9, 1.0, 1.2, 1.3,
                                                    1.4, 1.6, 1.7, 2.0, 2.2, 2.5};
    constexpr double kDefaultSize = 12, kLineHeight = 1.2;
    const double given = PLDoubleOfText(instance->size).value_or(0);
    const double size = (given != 0 ? given : kDefaultSize) * kScales[row];
    if (leading) *leading = size * kLineHeight;
    const auto spec = UsageSpecOfFont(NameOf(SystemFontOfTextStyle(instance->base)), platform);
    if (weight && spec) *weight = GetWeightForLocalTrait(spec->fontIndex);
    return size;
  }

  const auto spec = UsageSpecOfFont(NameOf(SystemFontOfTextStyle(style)), platform);
  if (!spec) return 0;
  const double size = spec->rows[row].size;
  if (weight) *weight = GetWeightForLocalTrait(spec->fontIndex);
  if (!leading) return size;
  const double ratio = languageAware ? spec->lineSpacingRatio(language) : 0;
  *leading = ratio > 0 && ratio <= 1 ? MeasuredLineHeight(style, category, platform, language, size)
                                     : spec->rows[row].leading * (ratio != 0 ? ratio : 1);
  return size;
}

}  // namespace

double MapTextStyleSizeCategory(const PLString* fontName, int64_t category,
                                QLFontTextStylePlatform platform) {
  const auto spec = UsageSpecOfFont(fontName, platform);
  return spec ? spec->rows[RowOf(category, platform)].size : 0;
}

// --- Descriptors

TPLRef<QLFontDescriptor> CreateDescriptorForTextStyle(const PLString* style, PLTypeRef category,
                                                      const PLString* language,
                                                      const PLDictionary* attributes) {
  const auto instance = VariableSizeTextStyleInstance(style);
  const QLFontUIFontType type = MapTextStyleValue(instance ? instance->base : style);
  const auto info = DescriptorInfoForUIType(type);
  if (!info) return nullptr;
  const auto platform =
      TextStylePlatformOf(attributes ? attributes->value(kQLFontTextStylePlatformAttribute) : nullptr);
  const int64_t index =
      EffectiveSizeCategory(QLFontDescriptorGetContentSizeCategoryIndex(category), platform);

  const auto* traits = attributes ? attributes->value<PLDictionary>(kQLFontTraitsAttribute) : nullptr;
  const bool isCondensed =
      traits && traits->count() == 1 && GetSymbolicTraitsFromTraits(traits) & kQLTraitCondensed;
  const double size =
      instance ? GetTextStyleSize(style, category, platform, nullptr, nullptr, false, nullptr)
               : MapTextStyleSizeCategory(
                     isCondensed ? FindFontNameForTextStyle(style, traits, nullptr) : info->name.get(), index,
                     platform);

  const bool hasMore = language || attributes;
  const auto request = PLMake<PLMutableDictionary>();
  request->set(kQLFontNameAttribute, info->name);
  request->set(kQLFontSizeAttribute, PLNumber::Make(size == 0 && hasMore ? info->size : size));
  if (language) request->set(kQLFontDescriptorLanguageAttribute, language);
  if (!hasMore || type != kQLUIFontDocument) {
    request->set(kQLFontDescriptorTextStyleAttribute,
                 IsVariableSizeTextStyleName(style)
                     ? CreateVariableSizeTextStyle(style, attributes)
                     : PLShare(style ? style : kQLFontDescriptorTextStyleRegular));
    request->set(kQLFontSizeCategoryAttribute, PLNumber::Make(uint32_t(index)));
    if (attributes) SetValuesToDictionaryFromDictionary(*request, attributes);
  }
  return TPLBase_NEW<QLFontDescriptor>(request.get(), info->options);
}

// --- Public functions

QLFontDescriptorRef QLFontDescriptorCreateWithTextStyle(PLStringRef style, PLTypeRef category,
                                                        PLStringRef language) {
  if (!QLFontDescriptorCanCreateWithTextStyle(style) || IsVariableSizeTextStyleName(style))
    return CreateDescriptorForTextStyle(style, category, language, nullptr).detach();
  const auto make = [](const UIFontRequest& request) {
    return CreateDescriptorForTextStyle(request.style, PLNumber::Make(request.sizeCategory), request.language,
                                        nullptr);
  };
  const UIFontRequest request{
      .style = PLStringImmutableCopy(style),
      .sizeCategory = EffectiveSizeCategory(QLFontDescriptorGetContentSizeCategoryIndex(category),
                                            kQLFontTextStylePlatformDefault),
      .language = PLStringImmutableCopy(language)};
  return CreateRecentUIFontDescriptor(request, make).detach();
}

QLFontDescriptorRef QLFontDescriptorCreateWithTextStyleAndAttributes(PLStringRef style, PLTypeRef category,
                                                                     PLDictionaryRef attributes) {
  return CreateDescriptorForTextStyle(style, category, nullptr, attributes).detach();
}

bool QLFontDescriptorCanCreateWithTextStyle(PLStringRef style) {
  const SystemFont* font = SystemFontOfTextStyle(style);
  return font && font->family == SystemFamily::TextStyle;
}

PLStringRef QLFontDescriptorGetTextStyleWithSymbolicTraits(PLStringRef style, uint32_t traits) {
  const SystemFont* variant =
      SystemFontNamed(FindFontNameForNameAndTrait(NameOf(SystemFontOfTextStyle(style)), 0, traits, traits));
  return variant && variant->type != kQLUIFontNone ? &variant->textStyle : nullptr;
}

double QLFontDescriptorGetTextStyleSize(PLStringRef style, PLTypeRef category,
                                        QLFontTextStylePlatform platform, double* weight, double* leading) {
  return GetTextStyleSize(style, category, platform, weight, leading, false, nullptr);
}

double QLFontDescriptorGetLanguageAwareTextStyleSize(PLStringRef style, PLTypeRef category,
                                                     QLFontTextStylePlatform platform, double* weight,
                                                     double* leading, PLStringRef language) {
  return GetTextStyleSize(style, category, platform, weight, leading, true, language);
}

PLStringRef QLFontGetTextStyle(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->GetTextStyle() : nullptr;
}

bool QLFontIsTextStyleFont(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face && face->IsTextStyleFont();
}

void QLFontSetAltTextStyleSpec(PLTypeRef) {}
