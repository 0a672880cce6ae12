/*
 * Derives bolder weights and graded copies of the interface's fonts, and reads the setting for
 * dynamic text sizes.
 */
#include "uifonts/spliced/FontAccessibility.h"

#include <quillet/QLFont.h>

#include "fonts/TFont.h"
#include "platform/plinth/PLPreferences.h"

TWeight AccessibilityBoldWeight(TWeight weight) {
  using enum TWeight;
  // Indexed by the weight's position: index 3 gives Semibold, and the last three all give Black,
  // where the steps end.
  constexpr TWeight kBolder[] = {Thin, Light, Regular, Semibold, Bold, Heavy, Black, Black, Black};
  return kBolder[TLocalTrait{weight}.weightIndex()];
}

bool GetAccessibilityHaldenUseDynamicTypeForCurrentApp() {
  return PLPreferencesGetBoolean(PLSTR("UseDynamicType"));
}

double QLFontGetAccessibilityBoldWeightOfWeight(double weight) {
  // A weight between two standard ones is treated as the lower.
  return GetWeightForLocalTrait({AccessibilityBoldWeight(StandardWeightsAround(weight).lower)});
}

QLFontRef QLFontCreateCopyOfSystemUIFontWithGrade(QLFontRef font, int32_t grade) {
  // Other fonts get null, not an unchanged copy.
  if (!font || !font->object.IsSystemUIFontAndForShaping()) return nullptr;
  const auto traits = PLDictionary::Make({{kQLFontGradeTrait, PLNumber::Make(grade)}});
  const auto attributes = PLDictionary::Make({{kQLFontTraitsAttribute, traits}});
  return QLFontCreateCopyWithAttributes(font, 0, nullptr, TPLBase_NEW<QLFontDescriptor>(attributes.get()));
}
