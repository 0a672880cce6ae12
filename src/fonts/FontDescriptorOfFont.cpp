// The descriptor that makes a font again: that of its face, and what the font was asked for beside.
#include <quillet/QLFont.h>

#include <cstring>

#include "core/TInlineVector.h"
#include "discovery/TDescriptorSource.h"
#include "discovery/TSingleAttrDescriptorCache.h"
#include "faces/FontAttributes.h"
#include "fonts/FontShapingGlyphs.h"
#include "platform/bedrock/KXAffineTransform.h"
#include "platform/system/SerialQueue.h"

namespace {

// The key is only borrowed, so it has to outlive the entry, as the constant attribute names do.
// The value is held by its own reference.
struct Entry {
  const PLString* key;
  TPLRef<const PLObject> value;
};
using Entries = TInlineVector<Entry, 30>;

// The raw bytes of the whole structure, translation included. HoldsMatrix compares against this
// same layout, so the two must change together.
TPLRef<PLData> DataOf(const DRAffineTransform& matrix) {
  return PLData::Copy(std::as_bytes(std::span(&matrix, 1)));
}

// Compares bit by bit and only as far as the matrix reaches: what follows it in the data is
// ignored, and data that is too short never matches. A matrix stored as four floats therefore
// counts as different, and EntriesOf writes it anew in full.
bool HoldsMatrix(const PLData* data, const DRAffineTransform& matrix) {
  return data && data->bytes().size() >= sizeof matrix &&
         std::memcmp(data->bytes().data(), &matrix, sizeof matrix) == 0;
}

// As they were asked for: a font keeps its own from the last to the first, and one of the interface has some
// that are only for its fallback fonts.
TPLRef<const PLObject> AllFeatureSettings(const PLDictionary& extras) {
  const auto* own = extras.value<PLArray>(kQLFontFeatureSettingsAttribute);
  const auto* general = extras.value<PLArray>(kQLFontOriginalFeatureSettingsAttribute);
  // Null, not an empty array, so that AddExtras makes no entry for it.
  if (!own && !general) return nullptr;
  auto all = PLMake<PLMutableArray>(general);
  // The general settings come first, then the font's own from the last to the first, without those
  // that are general already. With own {c, b, a} and general {b} the result is {b, a, c}.
  for (PLIndex i = own ? own->count() : 0; i-- > 0;) {
    if (!general || !general->contains(own->at(i))) all->append(own->at(i));
  }
  return all;
}

void AddExtras(const PLDictionary* extras, bool forShaping, Entries& entries) {
  static constexpr const PLStringRef* kKeys[] = {&kQLFontOpticalSizeAttribute,
                                                 &kQLFontTrackAttribute,
                                                 &kQLFontUnscaledTrackingAttribute,
                                                 &kQLFontFeatureSettingsAttribute,
                                                 &kQLFontOriginalFeatureSettingsAttribute,
                                                 &kQLFontCascadeListAttribute,
                                                 &kQLFontDescriptorLanguageAttribute,
                                                 &kQLFontBaselineAdjustAttribute,
                                                 &kQLFontFixedAdvanceAttribute,
                                                 &kQLFontPaletteAttribute,
                                                 &kQLFontPaletteColorsAttribute,
                                                 &kQLFontVariationAttribute,
                                                 &kQLFontEmojiMLUpscalingTimeoutAttribute};
  if (!extras) return;
  for (const PLStringRef* key : kKeys) {
    // Outside shaping the original settings get no entry of their own, since AllFeatureSettings
    // has already merged them into the ordinary ones. For shaping both lists go in apart, just as
    // the font keeps them.
    if (*key == kQLFontOriginalFeatureSettingsAttribute && !forShaping) continue;
    const bool isForAllFonts = *key == kQLFontFeatureSettingsAttribute && !forShaping;
    auto value = isForAllFonts ? AllFeatureSettings(*extras) : PLShare(PLObjectOf(extras->value(*key)));
    if (value) entries.push_back({*key, std::move(value)});
  }
}

// What the font has and the attributes of its match lack or contradict.
Entries EntriesOf(const TFont& font, const PLDictionary& attributes, bool forShaping) {
  // At most 19 entries can come together: thirteen from the keys in AddExtras and six from the
  // conditions here. That stays within the 30 of the vector; keep it in mind when a key is added.
  Entries entries;
  const auto* size = attributes.value<PLNumber>(kQLFontSizeAttribute);
  // An exact comparison, since a nearly equal size is still another font. A match that says 12
  // gives no entry for a font of 12 points, but one for a font of 12.5.
  if (!size || size->real() != font.GetSize())
    entries.push_back({kQLFontSizeAttribute, PLNumber::Make(font.GetSize())});
  // This is the font's own matrix, not the one combined with that of the face, which CopyAttribute
  // reports. The new descriptor keeps the same face, so the face's part would otherwise count
  // twice.
  const DRAffineTransform* matrix = font.GetMatrix();
  if (matrix && !HoldsMatrix(attributes.value<PLData>(kQLFontMatrixAttribute), *matrix))
    entries.push_back({kQLFontMatrixAttribute, DataOf(*matrix)});
  AddExtras(font.GetExtras(), forShaping, entries);
  // From here on only what departs from the usual is noted, without a look at the attributes of
  // the match. A vertical font thus always gets an entry and never shares its match's descriptor.
  if (font.IsVertical())
    entries.push_back({kQLFontOrientationAttribute, PLNumber::Make(int32_t(kQLFontOrientationVertical))});
  if (font.GetFlags() & kFontKeepsNoGlyphImages)
    entries.push_back({kQLFontCacheGlyphImagesAttribute, PLShare(PLObjectOf(kPLBooleanFalse))});
  if (font.GetFlags() & kFontKeepsColorBitmapSize)
    entries.push_back(
        {kQLFontDisableColorBitmapSizeModificationAttribute, PLShare(PLObjectOf(kPLBooleanTrue))});
  if (font.GetFallbackOption() != kQLFallbackToAllFonts)
    entries.push_back({kQLFontFallbackOptionAttribute, PLNumber::Make(int64_t(font.GetFallbackOption()))});
  return entries;
}

TPLRef<PLDictionary> Merged(const Entries& entries, const PLDictionary& attributes) {
  auto merged = PLMake<PLMutableDictionary>();
  // The font's entries go in before the attributes of the match, because add leaves a key alone
  // that is already there. In the other order the font's size would lose to that of the match.
  for (const auto& [key, value] : entries) merged->add(key, value.get());
  for (const auto& [key, value, hash] : attributes.entries()) merged->add(key.get(), value.get());
  // A text style names its font itself, for each size another one.
  if (attributes.contains(kQLFontDescriptorTextStyleAttribute)) merged->remove(kQLFontNameAttribute);
  return PLDictionaryImmutableCopy(merged);
}

// Gives null for a font without a match, the match itself if the font adds nothing to it, and else
// a descriptor with the merged attributes on the same face.
TPLRef<QLFontDescriptor> CreateDescriptor(const TFont& font, bool forShaping) {
  const QLFontDescriptor* match = font.GetDescriptor();
  if (!match) return nullptr;
  auto attributes = match->object.CopyAttributes();
  if (!attributes) attributes = PLDictionary::Make({});
  const Entries entries = EntriesOf(font, *attributes, forShaping);
  if (entries.empty()) return PLShare(match);

  const auto create = [&] {
    return TPLBase_NEW<QLFontDescriptor>(match->object, font.GetBaseFont(),
                                         Merged(entries, *attributes).get());
  };
  // The cache is keyed by the match and one attribute with its value, so it serves only fonts that
  // differ in a single thing, such as the size. A font with another size and a matrix gets a new
  // descriptor, as does work on a queue marked with DoNotCacheKey.
  if (entries.size() > 1 || SerialQueue::Specific(&TDescriptorSource::DoNotCacheKey)) return create();
  const auto& [key, value] = entries[0];
  const TSingleAttrDescriptorCache cache;
  auto descriptor = cache.CopyDescriptor(match, key, value.get());
  if (!descriptor) {
    descriptor = create();
    cache.AddDescriptor(match, key, value.get(), descriptor);
  }
  return descriptor;
}

}  // namespace

// Shaping makes a difference only for the interface font, so the flag is cleared for others and
// they share one kept descriptor. It is built at the first call; each caller gets a reference to
// it.
TPLRef<QLFontDescriptor> TFont::CopyDescriptor(bool forShaping) const {
  forShaping = forShaping && IsSystemUIFontAndForShaping();
  const auto& kept = forShaping ? fCopiedShapingDescriptor : fCopiedDescriptor;
  return PLShare(kept.get([&] { return CreateDescriptor(*this, forShaping); }));
}

// Answers in two rounds: first from what the font itself stores, which works without a face, then
// from the face and the descriptor.
TPLRef<const PLObject> TFont::CopyAttribute(unsigned long attribute, const PLString* key) const {
  const auto extra = [&](const PLString* name) {
    return PLShare(PLObjectOf(fExtras ? fExtras->value(name) : nullptr));
  };
  const auto flag = [](bool value) { return PLNumber::Make(int32_t(value)); };
  switch (attribute) {
    case kIDSize:
      return PLNumber::Make(fSize);
    // What was asked for goes before what came of it: first the number or word in the extras, then
    // "auto" if the descriptor's options say that the size was chosen, and last the size in use.
    case kIDOpticalSize:
      if (auto asked = extra(kQLFontOpticalSizeAttribute)) return asked;
      if (fDescriptor && fDescriptor->object.Options() & kDescriptorOpticalSizeChosen)
        return PLShare<const PLObject>(PLSTR("auto"));
      return PLNumber::Make(fOpticalSize);
    case kIDTrack:
    case kIDCascadeList:
    case kIDBaselineAdjust:
    case kIDFeatureSettings:
    case kIDFixedAdvance:
    case kIDPalette:
    case kIDPaletteColors:
    case kIDLanguage:
    case kIDEmojiMLUpscalingTimeout:
      // Null if the font was not asked for it. The descriptor is not searched as well, unlike for
      // the attributes that reach the last default.
      return extra(key);
    case kIDOrientation:
      return PLNumber::Make(
          int32_t(IsVertical() ? kQLFontOrientationVertical : kQLFontOrientationHorizontal));
    case kIDCacheGlyphImages:
      return flag(!(fFlags & kFontKeepsNoGlyphImages));
    case kIDFallbackOption:
      return PLNumber::Make(int64_t(GetFallbackOption()));
    default:
      break;
  }
  // All that follows reads the face or builds on it, so a font without one answers null here.
  if (!fBaseFont) return nullptr;
  switch (attribute) {
    case kIDUnscaledTracking:
      return PLNumber::Make(double(GetUnscaledTrackAmount()));
    case kIDMatrix:
      return DataOf(GetEffectiveMatrix());
    case kIDFrameworkMatrix:
      return PLMake<KXAffineTransform>(GetEffectiveMatrix());
    case kIDFeatures:
      return fBaseFont->CopyFeatures(true);
    case kIDIgnoreScriptAnalysis:
      return flag(fBaseFont->GetScriptAnalysisValue() == 2);
    case kIDReferenceURL:
      return fBaseFont->CopyFontURL();
    case kIDShapingGlyphs:
      // The glyph sets are made on demand, so this has to run before the pointer is followed, here
      // and for the language systems.
      InitShapingGlyphs();
      return fShapingGlyphs.get()->sets;
    case kIDLangSysList:
      InitShapingGlyphs();
      return fShapingGlyphs.get()->languageSystems;
    default:
      return fDescriptor ? fDescriptor->object.CopyAttribute(attribute, key) : nullptr;
  }
}
