/*
 * Builds a font in place from a matched descriptor and the request that led to it. The face, size
 * and matrix are settled first, because the later steps read the descriptor and the face from the
 * font. Then come the extras, which are what was asked for beside the face, and the flags, which
 * replace the whole flag word. The last step suits the optical size and adds text spacing if the
 * flags call for it. All steps write to the one font they share, so their order matters.
 */
#include "fonts/FontMaker.h"

#include <cstring>

#include "core/ThreadSettings.h"
#include "core/locale/Languages.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontTraits.h"
#include "faces/features/FeatureConversion.h"
#include "faces/features/MasterFeatureMap.h"

namespace {

const PLDictionary* AttributesOf(const QLFontDescriptor* descriptor) {
  return descriptor ? descriptor->object.GetAttributes(false) : nullptr;
}

// A missing descriptor, missing attributes and a missing key all give null, and so does a value of
// another type than T. Callers can therefore pass a request that is null.
template <class T = PLObject>
const T* AttributeOf(const QLFontDescriptor* descriptor, const PLString* key) {
  const PLDictionary* attributes = AttributesOf(descriptor);
  if (!attributes) return nullptr;
  if constexpr (std::is_same_v<T, PLObject>) {
    return PLObjectOf(attributes->value(key));
  } else {
    return attributes->value<T>(key);
  }
}

}  // namespace

void FontMaker::Make(TPLRef<QLFontDescriptor> match, double size, const DRAffineTransform* matrix,
                     const QLFontDescriptor* requested) {
  // The order is fixed: SetExtras compares the request with the descriptor and asks the face, and
  // Finish acts on a flag that SetFlags sets.
  SetFace(std::move(match), size, matrix, requested);
  SetExtras(requested);
  SetFlags(0, requested);
  Finish(requested);
}

// --- The face, its size and its matrix

void FontMaker::SetFace(TPLRef<QLFontDescriptor> match, double size, const DRAffineTransform* matrix,
                        const QLFontDescriptor* requested) {
  fFont.fDescriptor =
      match ? std::move(match) : TDescriptorSource().CreateDefaultDescriptor(UIFontFlag::Document);
  SetSize(size, requested);
  SetMatrix(matrix, requested);
  SetBaseFont();
}

void FontMaker::SetSize(double size, const QLFontDescriptor* requested) {
  // Written this way round so that NaN is caught along with zero and negative sizes. A size of 0
  // with 14 in the request gives 14; without a positive size there, the one of the thread is
  // taken.
  if (!(size > 0)) {
    const auto* number = AttributeOf<PLNumber>(requested, kQLFontSizeAttribute);
    size = number && number->real() > 0 ? number->real() : PerThreadSize();
  }
  fFont.fSize = size;
}

namespace {

// The matrix in an attribute: four numbers, as floats or as doubles. What follows them does not count.
DRAffineTransform MatrixInData(std::span<const std::byte> bytes) {
  double values[4] = {1, 0, 0, 1};
  float floats[4];
  // Told apart by length alone: 32 bytes or more are read as doubles, 16 to 24 as floats, and any
  // other length leaves the identity. The bytes are copied because they need not be aligned for
  // either type.
  if (bytes.size() >= sizeof values) {
    std::memcpy(values, bytes.data(), sizeof values);
  } else if (bytes.size() >= sizeof floats && bytes.size() <= 24) {
    std::memcpy(floats, bytes.data(), sizeof floats);
    std::copy(std::begin(floats), std::end(floats), values);
  }
  return {values[0], values[1], values[2], values[3], 0, 0};
}

}  // namespace

void FontMaker::SetMatrix(const DRAffineTransform* matrix, const QLFontDescriptor* requested) {
  if (matrix) {
    fFont.fMatrix = {matrix->a, matrix->b, matrix->c, matrix->d, 0, 0};
  } else if (const auto* data = AttributeOf<PLData>(requested, kQLFontMatrixAttribute)) {
    const DRAffineTransform wanted = MatrixInData(data->bytes());
    // An identity in the request leaves the font without a matrix, whereas one passed by the
    // caller is stored even if it is the identity. The translation is dropped either way.
    if (wanted != DRAffineTransformIdentity) fFont.fMatrix = wanted;
  }
}

// Without a font that matches, the default one takes its place; the descriptor stays.
void FontMaker::SetBaseFont() {
  const QLFontDescriptor* match = fFont.fDescriptor;
  if (!match) return;
  const TBaseFont* face = match->object.GetBaseFont();
  // Declared out here to keep the default descriptor, and with it the face, alive until the font
  // retains the face below.
  TPLRef<QLFontDescriptor> standIn;
  if (!face) {
    const auto ui = match->object.IsSystemUIFont() ? UIFontFlag::UserInterface : UIFontFlag::Document;
    standIn = TDescriptorSource().CreateDefaultDescriptor(ui);
    face = BaseFontOf(standIn);
  }
  fFont.fBaseFont.Retain(face);
}

// --- What is asked for beside the face

namespace {

// Copies attributes whose values are of the right type.
class ExtrasCopier {
 public:
  // Both dictionaries are borrowed, so a copier must not outlive them. The source may be null;
  // then nothing is copied.
  ExtrasCopier(const PLDictionary* source, PLMutableDictionary& extras) : fSource(source), fExtras(extras) {}

  template <class T>
  bool Copy(const PLString* key) const {
    const T* value = fSource ? fSource->value<T>(key) : nullptr;
    if (value) fExtras.set(key, value);
    return value;
  }
  // A number is taken as it is. Otherwise only the words for automatic and none pass; any other
  // counts as no optical size at all.
  bool CopyOpticalSize() const {
    if (Copy<PLNumber>(kQLFontOpticalSizeAttribute)) return true;
    const auto* word = fSource ? fSource->value<PLString>(kQLFontOpticalSizeAttribute) : nullptr;
    if (OpticalSizeWordOf(word) == OpticalSizeWord::Other) return false;
    fExtras.set(kQLFontOpticalSizeAttribute, word);
    return true;
  }

 private:
  const PLDictionary* fSource;
  PLMutableDictionary& fExtras;
};

// One element of another kind spoils the whole list; an empty list passes.
bool HoldsOnlyDescriptors(const PLArray& list) {
  for (PLTypeRef element : list) {
    if (!PLCast<QLFontDescriptor>(element)) return false;
  }
  return true;
}

}  // namespace

void FontMaker::SetExtras(const QLFontDescriptor* source, const PLArray* featureSettings) {
  // Extras marked as not from the request are kept as they are, unless feature settings are given
  // explicitly.
  if (!source || (!featureSettings && fFont.fFlags & kFontExtrasNotFromRequest)) return;
  auto extras = PLMake<PLMutableDictionary>();
  const PLDictionary* asked = AttributesOf(source);
  const ExtrasCopier ofSource(asked, *extras), ofMatch(AttributesOf(fFont.fDescriptor), *extras);

  const bool hasOpticalSize = ofSource.CopyOpticalSize();
  CopyFeatureSettings(asked, featureSettings, *extras);
  // The match has the first say on fixed advance and timeout. Those of the source are tried below
  // only if it has none.
  fFont.fHasFixedAdvance = ofMatch.Copy<PLNumber>(kQLFontFixedAdvanceAttribute);
  const bool hasTimeout = ofMatch.Copy<PLNumber>(kQLFontEmojiMLUpscalingTimeoutAttribute);

  // If the source is the match itself, the font reaches the rest through its descriptor, and
  // copying it would only double it.
  if (fFont.fDescriptor != source) {
    const auto* list = asked ? asked->value<PLArray>(kQLFontCascadeListAttribute) : nullptr;
    const auto* listOfMatch = AttributeOf<PLArray>(fFont.fDescriptor, kQLFontCascadeListAttribute);
    // A cascade list equal to that of the match is no wish of its own, so it is left out.
    if (list && HoldsOnlyDescriptors(*list) && !PLEqual(list, listOfMatch))
      extras->set(kQLFontCascadeListAttribute, list);
    ofSource.Copy<PLNumber>(kQLFontBaselineAdjustAttribute);
    if (!fFont.fHasFixedAdvance)
      fFont.fHasFixedAdvance = ofSource.Copy<PLNumber>(kQLFontFixedAdvanceAttribute);
    // A track is taken over only where there is an optical size to go with it, asked for or
    // inherent in the face.
    if (hasOpticalSize || (fFont.fBaseFont && fFont.fBaseFont->IsOpticalFont()))
      ofSource.Copy<PLNumber>(kQLFontTrackAttribute);
    ofSource.Copy<PLNumber>(kQLFontUnscaledTrackingAttribute);
    ofSource.Copy<PLNumber>(kQLFontPaletteAttribute);
    ofSource.Copy<PLDictionary>(kQLFontPaletteColorsAttribute);
    ofSource.Copy<PLString>(kQLFontDescriptorLanguageAttribute);
    ofSource.Copy<PLDictionary>(kQLFontVariationAttribute);
    if (!hasTimeout) ofSource.Copy<PLNumber>(kQLFontEmojiMLUpscalingTimeoutAttribute);
  }
  // With nothing collected, the extras that the font had before stay in place.
  if (extras->count()) fFont.fExtras = std::move(extras);
}

void FontMaker::CopyFeatureSettings(const PLDictionary* source, const PLArray* given,
                                    PLMutableDictionary& extras) {
  const auto* asked = source ? source->value(kQLFontFeatureSettingsAttribute) : nullptr;
  const PLDictionary* splice = fFont.fBaseFont ? fFont.fBaseFont->GetSplicedDict() : nullptr;
  // Given settings replace those of the source and also keep out the ones spliced into the face.
  // Without them, the face's are appended after those asked for.
  const auto settings = PLMake<PLMutableArray>(CreateFeatureSettingsByConverting(given ? given : asked));
  if (!given && splice) settings->append(splice->value<PLArray>(kQLFontFeatureSettingsAttribute));
  if (!settings->count()) return;
  fFont.UpdateFeatureSettings(extras, settings);
  fFont.fFlags &= ~kFontExtrasNotFromRequest;
  if (given || !fFont.IsSystemUIFontAndForShaping()) return;

  // Its fallback fonts get those that are not specific to it too.
  auto general = PLMake<PLMutableArray>();
  for (PLTypeRef setting : *settings) {
    // Each general setting goes in once: from {g, s, g}, where s is specific to the font, only {g}
    // is left.
    if (!IsFontSpecificFeatureSetting(PLCast<PLDictionary>(setting)) && !general->contains(setting))
      general->append(setting);
  }
  if (general->count()) extras.set(kQLFontOriginalFeatureSettingsAttribute, general);
}

namespace {

bool IsChinese(const PLString* language) {
  if (!language) return false;
  const auto normalized =
      LanguageIdentifierByNormalizing(language, LanguageIdentifierNormalizationUsage::Fonts);
  // Normalizing first lets different spellings of a language pass alike. The hyphen counts:
  // "zh-Hant" is accepted, a bare "zh" is not.
  return normalized && normalized->view().starts_with(u"zh-");
}

bool HasVerticalTrait(const QLFontDescriptor* requested) {
  return GetSymbolicTraitsFromTraits(AttributeOf<PLDictionary>(requested, kQLFontTraitsAttribute)) &
         kQLTraitVertical;
}

}  // namespace

void FontMaker::SetFlags(uint32_t options, const QLFontDescriptor* requested) {
  const auto numberOf = [&](const PLString* key) { return AttributeOf<PLNumber>(requested, key); };

  // An orientation in the request outranks the vertical trait, which is looked at only without
  // one. Horizontal even clears a vertical flag from the options, while an unknown value leaves
  // them as they came.
  if (const auto* orientation = numberOf(kQLFontOrientationAttribute)) {
    if (int32_t(orientation->integer()) == kQLFontOrientationHorizontal) options &= ~kFontVertical;
    if (int32_t(orientation->integer()) == kQLFontOrientationVertical) options |= kFontVertical;
  } else if (HasVerticalTrait(requested)) {
    options |= kFontVertical;
  }
  // Compared with the constant itself, so a missing attribute or a number 0 does not turn the
  // images off.
  if (AttributeOf(requested, kQLFontCacheGlyphImagesAttribute) == kPLBooleanFalse)
    options |= kFontKeepsNoGlyphImages;
  if (PLIntegerOfText(AttributeOf(requested, kQLFontDisableColorBitmapSizeModificationAttribute)).value_or(0))
    options |= kFontKeepsColorBitmapSize;
  const TFontFeatureSettingList settings(
      CreateFeatureSettingsByConverting(AttributeOf(requested, kQLFontFeatureSettingsAttribute)));
  if (fFont.ShouldPropagateFeatureSetting(settings, kStylisticSetType, kTextSpacingSelector))
    options |= kFontPropagatesTextSpacing;
  if (IsChinese(AttributeOf<PLString>(requested, kQLFontDescriptorLanguageAttribute)))
    options |= kFontRequestIsChinese;
  const auto* fallbacks = numberOf(kQLFontFallbackOptionAttribute);
  const uint32_t fallbackOption = fallbacks ? uint32_t(fallbacks->integer()) : kQLFallbackToAllFonts;
  // The shift binds before the mask, so an option too large for its field is cut off and cannot
  // spill into other flags. The assignment discards all earlier flags; what must survive has to be
  // in the options.
  fFont.fFlags = options | (fallbackOption << kFontFallbackOptionShift & kFontFallbackOptionMask);
}

void FontMaker::Finish(const QLFontDescriptor* requested) {
  SuitOpticalSize(requested);
  // Comes last, so that the spacing is added to the extras as the optical size has left them.
  if (fFont.fFlags & kFontPropagatesTextSpacing) PropagateTextSpacing();
}

void FontMaker::PropagateTextSpacing() {
  // Settings and extras are both changed as copies and then put in place, so whoever shares the
  // old ones sees no change.
  auto settings = PLMake<PLMutableArray>(fFont.fFeatureSettings.GetSettings());
  settings->append(QLFeatureSetting::MakeVXT(kStylisticSetType, kTextSpacingSelector).get());
  auto extras = PLMake<PLMutableDictionary>(fFont.fExtras);
  fFont.UpdateFeatureSettings(*extras, settings);
  fFont.fExtras = std::move(extras);
  fFont.fFlags &= ~kFontExtrasNotFromRequest;
}
