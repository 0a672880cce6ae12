#include "uifonts/spliced/FontAccessibility.h"

#include <quillet/QLFont.h>

#include "core/Algorithms.h"
#include "fonts/sized/TFont.h"
#include "platform/plinth/PLPreferences.h"
#include "platform/substitutes/SubstitutionTable.h"

namespace {

constexpr uint32_t kWeightCount = std::size(kQLFontDefaultWeights), kStyleCount = 2 * kWeightCount;

}  // namespace

uint32_t AccessibilityBoldStyleIndex(uint32_t style) {
  constexpr uint32_t kBolder[kWeightCount] = {1, 2, 3, 5, 6, 7, 8, 8, 8};
  if (style >= kStyleCount) return style;
  return style - style % kWeightCount + kBolder[style % kWeightCount];
}

uint32_t StandardWeightIndex(double weight) {
  constexpr double kSameWeight = 0.001;
  return IndexesBracketing(kQLFontDefaultWeights, weight, kSameWeight).first;
}

double StandardWeightOfStyleIndex(uint32_t style) {
  return style < kStyleCount ? kQLFontDefaultWeights[style % kWeightCount] : kQLFontWeightRegular;
}

bool GetAccessibilityHaldenUseDynamicTypeForCurrentApp() {
  return PLPreferencesGetBoolean(PLSTR("UseDynamicType"));
}

double QLFontGetAccessibilityBoldWeightOfWeight(double weight) {
  return StandardWeightOfStyleIndex(AccessibilityBoldStyleIndex(StandardWeightIndex(weight)));
}

QLFontRef QLFontCreateCopyOfSystemUIFontWithGrade(QLFontRef font, int32_t grade) {
  if (!font || !font->object.IsSystemUIFontAndForShaping()) return nullptr;
  const auto traits = PLDictionary::Make({{kQLFontGradeTrait, PLNumber::Make(grade)}});
  const auto attributes = PLDictionary::Make({{kQLFontTraitsAttribute, traits}});
  return QLFontCreateCopyWithAttributes(font, 0, nullptr, TPLBase_NEW<QLFontDescriptor>(attributes.get()));
}
