#include "uifonts/spliced/TallLines.h"

#include <quillet/QLFont.h>

#include <algorithm>

#include "core/locale/Languages.h"
#include "core/locale/Scripts.h"
#include "core/locale/TLocaleValue.h"
#include "core/locale/TallScripts.h"
#include "discovery/TDescriptorSource.h"
#include "fonts/TFont.h"
#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/plinth/PLUnicode.h"
#include "platform/system/Program.h"
#include "uifonts/spliced/LanguageAwareOutsets.h"
#include "uifonts/spliced/TComponentFont.h"

// --- Settings and languages

double GetLanguageAwareAdjustRatio() {
  static const double ratio = [] {
    const auto chosen = PLDoubleOf(PLPreferencesCopyValue(PLSTR("KXLanguageAwareAdjustmentRatio")));
    return chosen ? *chosen > 0 ? std::min(*chosen, 1.0) : 0.0 : 0.33;
  }();
  return ratio;
}

double LanguageAwareLineSpacingOverrideRatio(const std::array<double, 3>& tallLineHeights,
                                             double defaultLeading, const PLString* language) {
  static const bool adjustsLineSpacing =
      PLIntegerOfText(PLPreferencesCopyValue(PLSTR("KXLanguageAwareLineSpacingAdjustmentsON"))) != 0;
  uint32_t group =
      language ? GetExuberatedGroupForLanguage(language) : ExuberatedGroupForTallPseudolanguageIfEnabled();
  if (!language && group == 0) group = _ExuberatedGroupForPreferredLanguages().group;
  if (group == 0) return 0;
  constexpr uint32_t kFirstWithHeight = 2;
  const double height =
      adjustsLineSpacing && group >= kFirstWithHeight ? tallLineHeights[group - kFirstWithHeight] : 0;
  if (height == 0 || !(defaultLeading > 0)) return GetLanguageAwareAdjustRatio();
  // Styles with much leading are as high as the language needs.
  return height > defaultLeading ? height / defaultLeading : 0;
}

namespace {

struct LeastWeight {
  std::u16string_view language;
  uint32_t weight;
  bool isIndic;  // the other Indic font has thin weights that are legible
};
constexpr LeastWeight kLeastWeights[] = {
    {u"bn", 3, true}, {u"bo", 3, false}, {u"gu", 3, true}, {u"hi", 2, true}, {u"km", 3, false},
    {u"kn", 3, true}, {u"ml", 3, true},  {u"or", 3, true}, {u"pa", 3, true}, {u"si", 3, true},
    {u"ta", 3, true}, {u"te", 3, true},  {u"th", 2, false}};

}  // namespace

LanguageSpecificParameters DetermineLanguageSpecificParameters() {
  static auto& known = *new TLocaleValue<LanguageSpecificParameters>;
  return known.Get([](LanguageSpecificParameters& parameters) {
    const auto language = CopyPreferredLanguageCode();
    if (!language) return;
    const std::u16string_view code = language->view();
    const auto least = std::ranges::find(kLeastWeights, code, &LeastWeight::language);
    const bool hasLeast =
        least != std::end(kLeastWeights) && !(least->isIndic && FeatureEnabled("AltIndicUIFont"));
    parameters = {code == u"zh" || code == u"ja" || code == u"ko", hasLeast ? least->weight : 0};
  });
}

// --- The lines of a component

bool TComponentFont::HasFixedLineHeight() const {
  return fSplice.Number(kFOLineSpacingOverrideKey).value_or(0) > 0;
}

bool TComponentFont::HasExuberatedLineHeight() const {
  if (!IsTextStyleFont() || Has(kSpliceOverridesLineSpacing)) return false;
  if (!Has(kSpliceHasLanguage)) return CurrentLocaleIsExuberated();
  return GetExuberatedGroupForLanguage(fSplice.Value<PLString>(kFOLanguageKey)) != 0;
}

void TComponentFont::AdjustLineMetrics(bool vertical, StrikeMetrics& metrics, double size) const {
  if (!vertical && size != 0 && fSplice.Number(kFOLineSpacingOverrideKey)) {
    ApplyFixedLineHeight(metrics, size);
  } else if (!vertical && HasExuberatedLineHeight()) {
    ApplyTallLineHeight(metrics);
  } else {
    ApplyMetricOverrides(vertical, metrics);
  }
}

namespace {

void AddOutsets(StrikeMetrics& metrics, const LanguageAwareOutsets& outsets, double part) {
  metrics.ascent += outsets.top * part * metrics.unitsPerEm;
  metrics.descent += outsets.bottom * part * metrics.unitsPerEm;
}

// Ascent and descent keep their proportion.
void SetHeight(StrikeMetrics& metrics, double height) {
  const double scale = height / (metrics.ascent + metrics.descent);
  metrics.ascent *= scale;
  metrics.descent *= scale;
}

}  // namespace

void TComponentFont::ApplyFixedLineHeight(StrikeMetrics& metrics, double size) const {
  const auto outsets = GetLanguageAwareOutsets(*this, fSplice.Value<PLString>(kFOLanguageKey));
  const double natural = metrics.ascent + metrics.descent + metrics.leading;
  const bool overridesLeading = fOwn.leadingOverride != 0 && fOwn.opticalSize != 0;
  const double leading = overridesLeading ? InUnitsOfFile(fOwn.leadingOverride) : metrics.leading;
  if (!HasFixedLineHeight() || !outsets || !(metrics.ascent + metrics.descent > 0) ||
      !(natural > std::max(leading, 0.0)))
    return;
  SetHeight(metrics, natural - leading);
  AddOutsets(metrics, *outsets, GetLanguageAwareAdjustRatio());
  const double scale = *fSplice.Number(kFOLineSpacingOverrideKey) * metrics.unitsPerEm / size / natural;
  SetHeight(metrics, scale * (natural - leading));
  metrics.leading = scale * leading;
}

// A ratio up to 1 is the part of the outsets that the line takes in; a larger one multiplies its height.
void TComponentFont::ApplyTallLineHeight(StrikeMetrics& metrics) const {
  const double ratio =
      fSplice.Number(kFOLanguageAwareLineHeightRatioKey).value_or(fOwn.lineSpacingOverrideRatio);
  const auto outsets = GetLanguageAwareOutsets(*this, fSplice.Value<PLString>(kFOLanguageKey));
  const double height = metrics.ascent + metrics.descent;
  if (!(ratio > 0) || !outsets || !(height > 0)) return;
  AddOutsets(metrics, *outsets, ratio > 1 ? GetLanguageAwareAdjustRatio() : ratio);
  const double leading = InUnitsOfFile(fOwn.leadingOverride);
  if (ratio > 1) SetHeight(metrics, ratio * (height + leading) - leading);
}

void TComponentFont::ApplyMetricOverrides(bool vertical, StrikeMetrics& metrics) const {
  const double unitsPerEm = std::trunc(fSplice.Metric(kFOUnitsPerEmKey).value_or(0));
  const double scale = unitsPerEm > 0 ? metrics.unitsPerEm / unitsPerEm : 1;
  const auto apply = [&](double& value, const PLString* key) {
    if (const auto own = fSplice.Metric(key)) value = *own * scale;
  };
  apply(metrics.ascent, vertical ? PLSTR("vertTypoAscender") : kFOAscenderKey);
  apply(metrics.descent, vertical ? PLSTR("vertTypoDescender") : kFODescenderKey);
  apply(metrics.leading, vertical ? PLSTR("vertTypoLineGap") : kFOLineGapKey);
}

// --- Public functions

bool QLFontHasExuberatedLineHeight(QLFontRef font) {
  if (!font) return CurrentLocaleIsExuberated();
  const TBaseFont* face = BaseFontOf(font);
  return face && face->HasExuberatedLineHeight();
}

PLCharacterSetRef QLFontCopySystemUIFontExcessiveLineHeightCharacterSet() {
  static const PLCharacterSet* const characters =
      TDescriptorSource::CopyPredefinedCharacterSet(PLSTR("QLFontUIFontExuberatedCharacterSet"), true)
          .detach();
  return PLShare(characters).detach();
}

PLStringRef QLFontCopyTallestTextStyleLanguageForString(PLStringRef string) {
  const auto tall = PLAdopt(QLFontCopySystemUIFontExcessiveLineHeightCharacterSet());
  if (!string || !tall) return nullptr;
  TInlineVector<int32_t, 30> scripts;
  for (size_t i = 0; i < string->view().size();) {
    const char32_t character = PLNextCodePoint(string->view(), i);
    const int32_t script = tall->contains(character) ? ScriptCodeForLongCharacter(character) : USCRIPT_COMMON;
    if (script != USCRIPT_COMMON && std::ranges::find(scripts, script) == scripts.end())
      scripts.push_back(script);
  }

  const bool prefersUrdu = _ExuberatedGroupForPreferredLanguages().prefersUrdu;
  const auto languages = PLMake<PLMutableArray>();
  for (const int32_t script : scripts) {
    const auto language =
        script == USCRIPT_LATIN
            ? PLShare(PLSTR("vi"))
            : LanguageIdentifierByNormalizing(PLFormat("und-%s", uscript_getShortName(UScriptCode(script))),
                                              LanguageIdentifierNormalizationUsage::Fonts);
    if (language)
      languages->append(prefersUrdu && PLEqual(language, PLSTR("ar")) ? PLSTR("ur") : language.get());
  }
  return _LargestExuberatedGroupForLanguages(languages, !prefersUrdu).language.detach();
}
