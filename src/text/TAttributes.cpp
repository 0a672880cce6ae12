#include "text/TAttributes.h"

#include <atomic>
#include <cmath>
#include <mutex>
#include <utility>

#include "core/Generations.h"
#include "core/ThreadSettings.h"
#include "discovery/TDescriptorSource.h"
#include "fonts/images/ImageProviders.h"
#include "platform/faceledger/FaceLedger.h"
#include "text/AttributeHandlers.h"
#include "text/CJKCompositionEngine.h"
#include "text/StringAttributes.h"
#include "text/TTextTab.h"

namespace {

struct Defaults {
  TPLRef<QLFont> font;
  TPLRef<PLDictionary> attributes;
};

// An installed font stays the default one as long as the process. Where there is none, programs may register
// others and unregister them again.
Defaults CurrentDefaults() {
  static constinit std::atomic<const Defaults*> installed{nullptr};
  if (const Defaults* const known = installed.load(std::memory_order_acquire)) return *known;

  static constinit std::mutex lock;
  static constinit uint32_t generationOfLast = 0;
  static auto& last = *new Defaults;
  const uint32_t generation = TGenerationSeed::Current();
  {
    const std::lock_guard guard(lock);
    if (last.font && generationOfLast == generation) return last;
  }
  auto font = TDescriptorSource().CreateDefaultUserFont();
  if (!font) font = PLAdopt(QLFontCreateWithName(nullptr, 0, nullptr));
  Defaults made{font, PLDictionary::Make({{kQLFontAttributeName, font.get()}})};
  const TBaseFont* const face = font ? font->object.GetBaseFont() : nullptr;
  if (face && XTGetScopeForFont(face->CopyFontURL()) & kXTScopeUser) {
    installed.store(new Defaults(made), std::memory_order_release);
    return made;
  }
  const std::lock_guard guard(lock);
  std::swap(last, made);
  generationOfLast = generation;
  return last;
}

TPLRef<QLFont> DefaultFont() { return CurrentDefaults().font; }

}  // namespace

// --- Making sets

TAttributes::TAttributes(const PLDictionary* dictionary, const TCharStream* stream, PLRange range,
                         bool clientGlyphs) {
  if (dictionary) {
    Parse(*dictionary, stream, range);
  } else {
    Defaults defaults = CurrentDefaults();
    fDictionary = std::move(defaults.attributes);
    fFont = std::move(defaults.font);
  }
  compositionLanguage = GetCompositionLanguage();
  if (clientGlyphs) SetRareAttributes(kBuiltForClientGlyphs);
  CheckComposition();
}

TAttributes::TAttributes(const TAttributes& other, const QLFont* font) : TAttributes(other) {
  if (!font) return;
  fFont.Retain(font);
  fontSubstituted = true;
  SetBaselineShift(0);
  presence &= uint16_t(~(kSystemUIFont | kSystemUIFontForShaping));
  AttributeHandlerContext context{*this};
  if (fontAttributesPending) ApplyFontAttributeHandlers(*fDictionary, context);
  FinishFont(context, false, other.verticalForms);
  CheckComposition();
}

TAttributes::TAttributes(const TAttributes& other, const PLDictionary* overrides) : TAttributes(other) {
  if (overrides) ApplyOverrides(overrides);
}

void TAttributes::Parse(const PLDictionary& dictionary, const TCharStream* stream, PLRange range) {
  AttributeHandlerContext context{*this, stream, range};
  ApplyAttributeHandlers(dictionary, context);
  fontAttributesPending = !context.fontEdits.empty() || context.ligatures;
  if (context.font) {
    fDictionary.Retain(&dictionary);
    fFont.Retain(context.font);
  } else {
    const auto completed = PLMake<PLMutableDictionary>(&dictionary);
    fFont = DefaultFont();
    completed->set(kQLFontAttributeName, fFont);
    fDictionary = completed;
  }
  FinishFont(context, !context.font, false);
}

void TAttributes::CheckComposition() {
  if (compositionLanguage > QLCompositionLanguage::Off &&
      CJKCompositionEngine::IsEnabled(compositionLanguage, *this)) {
    presence |= kChangesSpacing;
  } else {
    compositionLanguage = QLCompositionLanguage::Off;
  }
}

// --- What clients see

const PLDictionary* TAttributes::GetDictionary() const {
  if (!fontSubstituted && !HasMovedBaseline() && !(presence & (kHorizontalInVertical | kSecondaryTextScale)))
    return fDictionary;
  return fReportedDictionary.get([this] {
    const auto reported = PLMake<PLMutableDictionary>(fDictionary.get());
    // The font of a space that was made as wide as a figure would squeeze text that takes over the
    // attributes.
    if (fontSubstituted && (!fFont->object.HasFixedAdvance() || OriginalFont()->object.HasFixedAdvance()))
      reported->set(kQLFontAttributeName, fFont);
    if (HasMovedBaseline()) reported->set(kQLBaselineOffsetAttributeName, PLNumber::Make(BaselineOffset()));
    if (Has(kHorizontalInVertical)) {
      reported->remove(kQLTrackingAttributeName);
    } else if (Has(kSecondaryTextScale) && rareData && rareData->hasTracking) {
      reported->set(kQLTrackingAttributeName, PLNumber::Make(rareData->tracking));
    }
    return TPLRef<PLDictionary>(reported);
  });
}

TPLRef<PLString> TAttributes::DebugDescription() const { return PLAdopt(PLCopyDescription(GetDictionary())); }

TPLRef<QLFont> TAttributes::OriginalFont() const {
  PLTypeRef value = fDictionary->value(kKXOriginalFontAttributeName);
  if (!value) value = fontSubstituted ? fDictionary->value(kQLFontAttributeName) : fFont.get();
  const QLFont* const given = _QLFontEnsureFontRef(value);
  auto font = given ? PLShare(given) : DefaultFont();
  return verticalForms ? VerticalCopyOf(font) : font;
}

TPLRef<QLFont> TAttributes::PrimaryFont() const {
  return rareData && rareData->primaryFont ? rareData->primaryFont : fFont;
}

double TAttributes::GetOriginalValueOf(const PLString* key) const {
  return NumberOf(fDictionary->value(key)).value_or(0);
}

// --- What layout asks

bool TAttributes::GetKernSetting(double* amount, bool* isTracking) const {
  const bool hasTracking = rareData && rareData->hasTracking;
  const bool hasKern = rareData && rareData->hasKern;
  if (isTracking) *isTracking = hasTracking;
  *amount = hasTracking ? rareData->tracking : hasKern ? rareData->kern : 0;
  return !(hasKern && rareData->kern == 0) && !HasRare(kFontKerningOff) && !Has(kHasRunDelegate);
}

QLCompositionLanguage TAttributes::GetCompositionLanguage() const {
  if (compositionLanguage != QLCompositionLanguage::Unset) return compositionLanguage;
  const auto ofStyle =
      paragraphStyle ? paragraphStyle->GetCompositionLanguage() : QLCompositionLanguage::Unset;
  if (ofStyle != QLCompositionLanguage::Unset || !Has(kSystemUIFont)) return ofStyle;
  return QLParagraphStyleGetCompositionLanguageForLanguage(language);
}

ScriptAndLangSys TAttributes::GetScriptAndLangSys() const {
  if (language) return ScriptAndLangSysFromCanonicalLanguage(language);
  return Has(kSystemUIFontForShaping) ? ScriptAndLangSysForPreferredLanguage() : ScriptAndLangSys();
}

std::optional<uint32_t> TAttributes::GetRenderingStyle() const {
  if (!Has(kHasRenderingStyle)) return {};
  constexpr uint32_t kUnfittedFractions = 5;
  const auto style = PLIntegerOfText(fDictionary->value(kQLRenderingStyleAttributeName));
  return style ? uint32_t(*style) : kUnfittedFractions;
}

const PLObject* TAttributes::GetEmojiImageProvider() const {
  PLTypeRef provider = fDictionary->value(kQLEmojiImageProviderAttributeName);
  return PLObjectOf(IsImageProvider(provider) ? provider
                                              : fDictionary->value(kQLAdaptiveImageProviderAttributeName));
}

// --- Tab stops

bool TAttributes::GetTabStopsPresent() const {
  if (HasRare(kClientGlyphs)) return false;
  return !paragraphStyle || paragraphStyle->GetTabStops() || paragraphStyle->GetDefaultTabInterval() != 0;
}

// A pen that stands on a stop goes on to the next.
static double NextStop(double location, double interval) {
  constexpr double kTolerance = 0x1p-23;
  return (floor((location + kTolerance) / interval) + 1) * interval;
}

// Text without a paragraph style has a stop every 28 points, as far as the default style has them.
static bool GetDefaultTabStop(double location, TTextTab* tab) {
  constexpr double kInterval = 28, kLast = 12 * kInterval;
  *tab = {NextStop(location, kInterval), QLTextAlignment::Natural};
  return tab->location <= kLast;
}

bool TAttributes::GetTabStopForLocation(double location, TTextTab* tab) const {
  if (HasRare(kClientGlyphs)) return false;
  if (!paragraphStyle) return GetDefaultTabStop(location, tab);

  double last = 0;
  const double epsilon = LineBreakEpsilon();
  const PLArray* stops = paragraphStyle->GetTabStops();
  for (PLIndex i = 0; stops && i < stops->count(); ++i) {
    tab->SetTabRef(stops->at(i));
    if (stops == TNativeParagraphStyle::DefaultTabStops()) tab->alignment = QLTextAlignment::Natural;
    if (tab->location - location > epsilon) return true;
    last = tab->location;
  }
  const double interval = paragraphStyle->GetDefaultTabInterval();
  if (!(interval > 0)) return false;
  *tab = {last + NextStop(location - last, interval), QLTextAlignment::Natural};
  return true;
}
