// The fonts that the system font falls back on: for other scripts, for symbols, and for what was trimmed
// from it for the user's language.
#include "discovery/FontRegistration.h"
#include "faces/KnownFonts.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLBundle.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/system/Program.h"
#include "uifonts/recipes/Recipes.h"
#include "uifonts/recipes/TrimSets.h"
#include "uifonts/spliced/SplicedFonts.h"

namespace {

SpliceWriter SpliceNamedFor(const SystemFont& font) {
  SpliceWriter splice;
  splice.addNames(FamilyName(font.family), makeStyleName(font.fontIndex), &font.name);
  return splice;
}

// Lines of Chinese and Japanese are as high as those of the system font.
SpliceWriter SystemFontMetrics(TLocalTrait index) {
  return MetricsOf(index)
      .setInteger(kFOAscenderKey, kDefaultDesignMetrics.ascender)
      .setInteger(kFODescenderKey, -kDefaultDesignMetrics.descender)
      .setNumber(kFOUnitsPerEmKey, kDefaultDesignMetrics.unitsPerEm);
}

// --- Chinese

const char* RegionCode(SystemFamily family) {
  constexpr const char* kRegions[] = {"SC", "TC", "HK", "MO"};
  return kRegions[int(family) - int(SystemFamily::SimplifiedChinese)];
}

bool UsesOpticalChineseFonts() {
  static const bool uses = FeatureEnabled("TesseraOpticalSize");
  return uses;
}

SpliceWriter CJKSymbolComponent(SystemFamily region, TWeight weight) {
  const char* word = WeightWord(std::clamp(weight, TWeight::Thin, TWeight::Heavy));
  return ComponentNamed(PLFormat(".CJKSymbolsFallback%s-%s", RegionCode(region), word))
      .set(kFOLanguagePropertiesCacheKey, PLSTR(".CJKSymbolsFallback"));
}

// A splice within the splice, with a display cut and a text cut.
SpliceWriter CreateSyntheticTesseraOpticalSplicedFont(const char* region, TWeight weight,
                                                      const SpliceWriter& metrics) {
  using enum SpliceNameID;
  const auto family = PLFormat(".Tessera UI Optical %s", region), style = makeStyleName({weight});
  const auto full = PLFormat("%@ %@", family.get(), style.get());
  SpliceWriter splice;
  splice
      .addNames(PLFormat(".TesseraUIOptical%s-%@", region, style.get()), family,
                {{TypographicFamily, family}, {Full, full}, {CompatibleFull, full}, {Style, style}})
      .setMetrics(metrics);
  for (const auto& [cut, size] : {std::pair("Display", 20.0), std::pair("Text", 0.0)}) {
    const TFontInfo font{PLFormat(".TesseraUI%s%s-%@", cut, region, style.get()), {}};
    splice.addComponent(OpticalComponent{font, size}
                            .write()
                            .set(kFOFontFamilyNameKey, PLFormat(".Tessera UI %s %s", cut, region))
                            .set(kFOUnicodeCharSetTrimKey, PLSTR("zh"))
                            .set(kFOLanguagePropertiesCacheKey, family));
  }
  const SpliceWriter text =
      SpliceWriter().addVariationInfo(PLFormat(".TesseraUIText%s-%@", region, style.get()));
  const auto* variation = text.dictionary()->value<PLDictionary>(kFOVariationsKey);
  if (variation && variation->count()) splice.mark(kFOHasVariationsKey);
  return splice;
}

SpliceWriter ChineseComponent(SystemFamily region, TWeight weight, const SpliceWriter& metrics) {
  if (UsesOpticalChineseFonts())
    return CreateSyntheticTesseraOpticalSplicedFont(RegionCode(region), weight, metrics);
  return ComponentNamed(PLFormat(".Tessera%s-%s", RegionCode(region), WeightWord(weight)))
      .set(kFOUnicodeCharSetTrimKey, PLSTR("zh"))
      .set(kFOLanguagePropertiesCacheKey, FamilyName(region));
}

// The region's own font, symbols, and then the other script.
SpliceWriter ChineseSplice(const SystemFont& font) {
  const TWeight weight = font.fontIndex.weight;
  SpliceWriter metrics = SystemFontMetrics(font.fontIndex);
  if (UsesOpticalChineseFonts()) metrics.set(kFOWeightClassKey, PLFormat("W%u", uint32_t(weight)));
  const SystemFamily other = font.family == SystemFamily::SimplifiedChinese ? SystemFamily::TraditionalChinese
                                                                            : SystemFamily::SimplifiedChinese;
  return SpliceNamedFor(font)
      .setMetrics(metrics)
      .addComponent(ChineseComponent(font.family, weight, metrics))
      .addComponent(CJKSymbolComponent(font.family, weight))
      .addComponent(ChineseComponent(other, weight, metrics));
}

// --- Other scripts

SpliceWriter JapaneseSplice(const SystemFont& font) {
  return SpliceNamedFor(font)
      .setMetrics(SystemFontMetrics(font.fontIndex).setInteger(kFOLineGapKey, 0))
      .addComponent(ComponentNamed(kFontJapanese0[font.fontIndex].postScriptName))
      .addComponent(ComponentNamed(kFontJapaneseAux[font.fontIndex].postScriptName));
}

// Where the font for a script is missing, another stands in, which may have letters of scripts that have
// fonts of their own later in the list.
const PLCharacterSet* ThaiAndSigns() {
  static const auto* const characters =
      PLCharacterSet::MakePattern(u"[[:scx=Thai:][:scx=Zyyy:][:scx=Zinh:]]").detach();
  return characters;
}

const PLCharacterSet* ArabicAndSigns() {
  static const auto* const characters =
      PLCharacterSet::MakePattern(u"[[:scx=Arab:][:scx=Zyyy:][:scx=Zinh:]]").detach();
  return characters;
}

SpliceWriter SingleFontSplice(const SystemFont& font, const TFontTable& table,
                              const PLCharacterSet* characters = nullptr) {
  SpliceWriter component = ComponentNamed(table[font.fontIndex].postScriptName);
  if (characters) component.set(kFOUnicodeCharSetKey, characters);
  return SpliceNamedFor(font).setMetrics(MetricsOf(font.fontIndex)).addComponent(component);
}

SpliceWriter ArabicSplice(const SystemFont& font) {
  const TFontInfo info = kFontZRArabic[font.fontIndex];
  return SpliceNamedFor(font)
      .setMetrics(MetricsOf(font.fontIndex))
      .addVariationInfo(info.postScriptName)
      .addComponent(OpticalComponent{info}.write().set(kFOUnicodeCharSetKey, ArabicAndSigns()))
      .mark(kFOHasVariationsKey)
      .mark(kFOHasOpticalSizeAxisKey)
      .set(kFOLanguagePropertiesCacheKey, FamilyName(font.family));
}

const TFontTable& ThaiTable() {
  static const bool isVarnel = [] {
    const PLString* key = PLSTR("QLUseVarnelSetAsCompactThaiFallback");
    const auto information = PLBundleCopyInformation(PLBundleGetMain());
    return (information && PLIsTrue(information->value(key))) || PLPreferencesGetBoolean(key);
  }();
  return isVarnel ? kFontThaiVarnel : kFontThai;
}

bool UsesAlternativeTamilFont() {
  if (!FeatureEnabled("AltIndicUIFont") || !FeatureEnabled("AltTamilUIFont")) return false;
  static const bool isRegistered = [] {
    const PLString* folder = GetSystemUIFontFolder();
    return folder && _QLFontManagerRegisterActionFontsForURL(
                         PLURL::MakeWithPath(folder->utf8() + "/MorrowTamilAlt.otf"), kXTScopeProcess,
                         FontAction::Register, nullptr);
  }();
  return isRegistered;
}

SpliceWriter IndicSplice(const SystemFont& font) {
  const auto component = [&](const TFontTable& table, const PLString* cacheKey) {
    return ComponentNamed(table[font.fontIndex].postScriptName)
        .mark(kFOHasVariationsKey)
        .set(kFOLanguagePropertiesCacheKey, cacheKey);
  };
  return SpliceNamedFor(font)
      .addComponent(component(kFontIndia, PLSTR(".Morrow India")))
      .addComponent(UsesAlternativeTamilFont() ? component(kFontTamilAlt, PLSTR(".Morrow Tamil Alt"))
                                               : component(kFontTamil, PLSTR(".Morrow Tamil")))
      .addComponent(component(kFontMalayalam, PLSTR(".Morrow Malayalam")));
}

// --- Symbols and serifs

SpliceWriter CreateSyntheticKestrelSymbolsSplicedFont(const SystemFont& font) {
  using enum SpliceNameID;
  const auto component = [](const PLString* name, std::u16string_view characters) {
    return ComponentNamed(name).set(kFOUnicodeCharSetKey, PLCharacterSet::MakePattern(characters));
  };
  const PLString* family = FamilyName(font.family);
  return SpliceWriter()
      .addNames(
          &font.name, family,
          {{TypographicFamily, family}, {Full, family}, {CompatibleFull, family}, {Style, PLSTR("Regular")}})
      .setMetrics(MetricsOf(font.fontIndex))
      .addComponent(
          component(PLSTR(".ZRSymbols-Regular"),
                    uR"([\u2139 \u2004-\u200A \u2200-\u22EE \u22F0-\u22FF \u2610-\u2612 \u27C0-\u27C4
                                   \u27C7-\u27CA \u27D0-\u27EB \u2980-\u2A0F \u2A11 \u2A16-\u2AFF \U0001F310
                                   \U0001F3A4])"))
      .addComponent(
          component(PLSTR(".ZRDingbats-Regular"),
                    uR"([\u266D-\u266F \u2701-\u2704 \u270C-\u2727 \u2729-\u274B \u274D \u274F-\u2752 \u2756
                                   \u2758-\u275E \u2761-\u2794 \u2798-\u27AF \u27B1-\u27BE])"))
      .addComponent(component(PLSTR(".ZRBraille-Regular"), uR"([\u2800-\u28FF])"));
}

// A serif text font without its Arabic.
std::optional<SpliceWriter> CreateSyntheticKestrelTimesSplicedFont(const SystemFont& font) {
  using enum SpliceNameID;
  const TFontInfo text = kFontSerifText[font.fontIndex];
  const auto all = CreateCharacterSetForFont(text.postScriptName);
  if (!all) return std::nullopt;
  const TPLMutableCharacterSet characters(all);
  characters->remove(*PLCharacterSet::MakePattern(
      uR"([\u0600-\u06FF \u0750-\u077F \u200C-\u200D \uFB50-\uFDFF \uFE70-\uFEFF])"));

  const PLString* family = FamilyName(font.family);
  const auto style = font.fontIndex == TLocalTrait{TWeight::Regular, TSlant::Italic}
                         ? PLShare(PLSTR("Italic"))
                         : makeStyleName(font.fontIndex);
  return SpliceWriter()
      .addNames(&font.name, family,
                {{TypographicFamily, family},
                 {Full, PLFormat("%@ %@", family, style.get())},
                 {CompatibleFull, family},
                 {Style, style}})
      .addComponent(ComponentNamed(text.postScriptName)
                        .set(kFOUnicodeCharSetKey, PLCharacterSetImmutableCopy(characters)));
}

// --- What was trimmed from the system font

SpliceWriter TrimSetComponent(TrimKind kind, TLocalTrait index) {
  switch (kind) {
    case kTrimHindi:
      return ComponentNamed(
          (FeatureEnabled("AltIndicUIFont") ? kFontIndia : kFontDevanagari)[index].postScriptName);
    case kTrimArabic:
      return ComponentNamed(kFontZRArabic[index].postScriptName);
    case kTrimJapanese:
      return ComponentNamed(kFontJapanese0[index].postScriptName);
    case kTrimTraditionalChinese:
      return CJKSymbolComponent(SystemFamily::TraditionalChinese, index.weight);
    case kTrimHongKongChinese:
      return CJKSymbolComponent(SystemFamily::HongKongChinese, index.weight);
    case kTrimMacaoChinese:
      return CJKSymbolComponent(SystemFamily::MacaoChinese, index.weight);
    default:
      return CJKSymbolComponent(SystemFamily::SimplifiedChinese, index.weight);
  }
}

SpliceWriter SystemFallbackSplice(const SystemFont& font, const PLString* language) {
  SpliceWriter splice = SpliceNamedFor(font).setMetrics(MetricsOf(font.fontIndex));
  if (const LocalizedTrimSet trimmed = GetLocalizedTrimCharacterSet(language); trimmed.characters) {
    splice.set(kFOLanguageKey, trimmed.language)
        .addComponent(
            TrimSetComponent(trimmed.kind, font.fontIndex).set(kFOUnicodeCharSetKey, trimmed.characters));
  }
  const auto name = kFontDefaultFallback[font.fontIndex].postScriptName;
  return splice.addVariationInfo(name).addComponent(
      ComponentNamed(name)
          .mark(kFOHasVariationsKey)
          .mark(kFOHasOpticalSizeAxisKey)
          .set(kFOLanguagePropertiesCacheKey, FamilyName(SystemFamily::Default)));
}

}  // namespace

void RegisterFontsOfRecipe(const SystemFont& font) {
  if (font.family == SystemFamily::Indic) UsesAlternativeTamilFont();
}

std::optional<SpliceWriter> WriteFallbackSplice(const SpliceRequest& request) {
  const SystemFont& font = request.font;
  switch (font.family) {
    case SystemFamily::SimplifiedChinese:
    case SystemFamily::TraditionalChinese:
    case SystemFamily::HongKongChinese:
    case SystemFamily::MacaoChinese:
      return ChineseSplice(font);
    case SystemFamily::Japanese:
      return JapaneseSplice(font);
    case SystemFamily::Korean:
      return SingleFontSplice(font, kFontKorean0);
    case SystemFamily::Arabic:
      return ArabicSplice(font);
    case SystemFamily::Thai:
      return SingleFontSplice(font, ThaiTable(), ThaiAndSigns());
    case SystemFamily::Urdu:
      return SingleFontSplice(font, kFontUrdu, ArabicAndSigns());
    case SystemFamily::Indic:
      return FeatureEnabled("AltIndicUIFont") ? std::optional(IndicSplice(font)) : std::nullopt;
    case SystemFamily::Symbols:
      return CreateSyntheticKestrelSymbolsSplicedFont(font);
    case SystemFamily::SerifFallback:
      return CreateSyntheticKestrelTimesSplicedFont(font);
    case SystemFamily::SystemFallback:
      return SystemFallbackSplice(font, request.wishes.language);
    default:
      return std::nullopt;
  }
}
