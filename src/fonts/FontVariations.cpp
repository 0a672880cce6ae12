/*
 * Works out which coordinates a variable font stands at and which face suits a system UI font at a
 * given size, and answers public questions about axes and variations. DerivedOpticalFont prepares
 * the descriptor for a new size: it first swaps in the face for that size and then puts back what
 * the font was asked for. Each step builds on the descriptor left by the one before, so the swap
 * has to come first. Coordinates are worked out on demand and kept in the font.
 */
#include "fonts/FontVariations.h"

#include <quillet/QLFont.h>

#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/features/MasterFeatureMap.h"
#include "fonts/TFont.h"

// The pointer leads into a vector that the font keeps, so the caller must not free it or use it
// after the font. The count must not be null: it is always written, with 0 when there are no
// values.
const int16_t* TFont::GetVariationValues(size_t* count) const {
  const auto* values = fVariationValues.get([this]() -> std::unique_ptr<std::vector<int16_t>> {
    // Fonts without axes leave here, before a parser font is needed.
    if (!fBaseFont || !fBaseFont->CopyVariationAxes()) return nullptr;
    auto coordinates = FRFontGetVariationValues(DRFontGetParserFont(fBaseFont->GetInitializedGraphicsFont()));
    return coordinates.empty() ? nullptr : std::make_unique<std::vector<int16_t>>(std::move(coordinates));
  });
  *count = values ? values->size() : 0;
  return values ? values->data() : nullptr;
}

bool TFont::HasDerivedOpticalSize() const {
  if (fDescriptor && fDescriptor->object.Options() & kDescriptorOpticalSizeChosen) return true;
  return fBaseFont && fBaseFont->HasDerivedOpticalSize();
}

TPLRef<QLFontDescriptor> DerivedOpticalFontDescriptor(const QLFontDescriptor* descriptor,
                                                      const TBaseFont* baseFont, double size) {
  if (!descriptor || !baseFont || !baseFont->IsOpticalFont()) return nullptr;
  if (const auto component = CopyOpticalSizeComponent(baseFont, size))
    return TPLBase_NEW<QLFontDescriptor>(component.get(), uint32_t(kDescriptorSystemUI));
  // Both stay unset unless GetOpticalPointSizes succeeds, so they may be read only behind its
  // result in the same condition.
  double lower, upper;
  // An upper limit of 0 means none. With limits of 20 and 0, a size of 34 fits and the result is
  // null; with 9 and 19, a size of 24 doesn't fit and a matching descriptor is made.
  if (baseFont->GetOpticalPointSizes(&lower, &upper) && size >= lower && (upper == 0 || size <= upper))
    return nullptr;
  return descriptor->object.CreateMatchingDescriptor(nullptr, size, kDescriptorSystemUI);
}

namespace {

TPLRef<QLFontDescriptor> WithAttribute(const QLFontDescriptor* descriptor, const PLString* key,
                                       PLTypeRef value) {
  const auto attributes = PLDictionary::Make({{key, value}});
  return PLMake<QLFontDescriptor>(descriptor->object, attributes.get());
}

}  // namespace

// The descriptor is both input and output. True means only that there was one, not that it was
// changed; the options are touched only when something is carried over.
bool TFont::DerivedOpticalFont(TPLRef<QLFontDescriptor>& descriptor, double size, uint32_t& options) const {
  if (!descriptor) return false;
  // The next line takes the base font from the descriptor, so it has to be set up by now. If there
  // is none, the descriptor stays as it is.
  descriptor->object.InitBaseFont(kDescriptorOpticalSizeChosen);
  if (auto derived = DerivedOpticalFontDescriptor(descriptor, descriptor->object.GetBaseFont(), size))
    descriptor = std::move(derived);

  // Read after the swap above, since the new descriptor may lack the settings that the old one
  // had. Settings already in the descriptor win over those in the extras. The pointer belongs to
  // this descriptor and must not be used once it is replaced.
  const PLDictionary* attributes = descriptor->object.GetAttributes(false);
  const auto* asked = fExtras ? fExtras->value(kQLFontOriginalFeatureSettingsAttribute) : nullptr;
  if (asked && !(attributes && attributes->value<PLArray>(kQLFontFeatureSettingsAttribute)))
    descriptor = WithAttribute(descriptor, kQLFontFeatureSettingsAttribute, asked);

  if (ShouldPropagateFeatureSetting(fFeatureSettings, kStylisticSetType, kTextSpacingSelector)) {
    // From here on the extras hold something that was not in the request, so the flag that would
    // say otherwise is cleared.
    options = (options & ~kFontExtrasNotFromRequest) | kFontPropagatesTextSpacing;
    const auto type = PLNumber::Make(int32_t(kStylisticSetType));
    const auto selector = PLNumber::Make(int32_t(kTextSpacingSelector));
    descriptor = PLMake<QLFontDescriptor>(descriptor->object, type.get(), selector.get());
  }

  const auto* timeout = fExtras ? fExtras->value<PLNumber>(kQLFontEmojiMLUpscalingTimeoutAttribute) : nullptr;
  if (timeout) {
    options &= ~kFontExtrasNotFromRequest;
    descriptor = WithAttribute(descriptor, kQLFontEmojiMLUpscalingTimeoutAttribute, timeout);
  }
  return true;
}

// --- Public functions

PLArrayRef QLFontCopyVariationAxes(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CopyVariationAxesExternal().detach() : nullptr;
}

PLArrayRef QLFontCopyVariationAxesInternal(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CopyVariationAxes().detach() : nullptr;
}

PLDictionaryRef QLFontCopyVariation(QLFontRef font) {
  const TBaseFont* face = BaseFontOf(font);
  return face ? face->CopyVariation().detach() : nullptr;
}

bool QLFontHasDerivedOpticalSize(QLFontRef font) { return font && font->object.HasDerivedOpticalSize(); }
