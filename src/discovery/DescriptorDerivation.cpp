// Descriptors made from other descriptors: with more attributes, at other axis values, with other traits.
// A copy keeps the face of its source for as long as the new attributes can't mean another one.
#include <algorithm>
#include <cmath>

#include "core/Collections.h"
#include "discovery/DescriptorFilter.h"
#include "discovery/FaceVariants.h"
#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontTraits.h"
#include "faces/FontVariation.h"
#include "faces/TInstanceFont.h"
#include "faces/features/QLFeatureSetting.h"
#include "platform/faceledger/FaceLedger.h"

namespace {

// False for null, so callers may pass a font that isn't known yet.
bool IsOfInterface(const TBaseFont* font) {
  return font && (font->IsTextStyleFont() || font->GetDesignUITrait());
}

// Fonts from data, or from files that nobody registered, are known to their user alone.
bool CanBeFound(const TBaseFont& font) {
  // One reason is enough. The scope of the file is asked for last, when the font itself gives no
  // answer.
  return font.IsRegistered() || font.IsSystemUI() || IsOfInterface(&font) ||
         XTGetScopeForFont(font.CopyFileURL());
}

}  // namespace

// The state of a copy while it is made. The public constructors change a draft and hand it to the
// private one, so the new descriptor is published complete. Bind and Unbind change the face and
// the resolved bit together: a bit without a face, or a face without the bit, would mislead
// whoever reads the options.
struct TDescriptor::Draft {
  explicit Draft(const TDescriptor& source)
      : attributes(source.GetAttributes(true)),
        sourceOptions(source.Options()),
        options(sourceOptions & ~kQLDescriptorResolved),
        hadVariation(attributes->contains(kQLFontVariationAttribute)) {
    const TBaseFont* font = isSourceResolved() ? source.BaseFontIfKnown() : nullptr;
    // A face starts out bound if it is registered, or if no search could find it again. One that
    // is not registered but can be found, such as a system font, is left to be looked up from the
    // attributes.
    if (font && (font->IsRegistered() || !CanBeFound(*font))) Bind(PLShare(font));
  }

  // As the source was when the copy began: another thread may be resolving it.
  bool isSourceResolved() const { return sourceOptions & kQLDescriptorResolved; }
  bool isBound() const { return options & kQLDescriptorResolved; }
  void Bind(TPLRef<TBaseFont> font) {
    baseFont = std::move(font);
    options |= kQLDescriptorResolved;
  }
  void Unbind() {
    baseFont = nullptr;
    options &= ~kQLDescriptorResolved;
  }

  bool MakeRoomForNames(const TDescriptor& source, const PLDictionary& added);
  bool IsNarrowedBy(const PLDictionary& added) const;
  void AddFeatureSettings(PLTypeRef settings);
  void AddTraits(const TDescriptor& source, PLTypeRef value);
  void AddVariation(const TDescriptor& source, const PLDictionary* variation);
  void MergeVariationWithBase(const TBaseFont* font, const PLDictionary* variation);
  TPLRef<TBaseFont> CreateInstance(const TBaseFont& font, const PLArray* axes, bool forOpticalSize) const;

  // The order of declaration matters: options is computed from sourceOptions, and hadVariation
  // from attributes. The face comes last, but before the body of the constructor, which may bind
  // it.
  TPLMutableDictionary attributes;
  const uint32_t sourceOptions;
  uint32_t options;
  const bool hadVariation;
  TPLRef<TBaseFont> baseFont;
};

// The client object is passed on to the copy. Without a bound face nothing is published for it,
// and the resolved bit is off too.
TDescriptor::TDescriptor(const TDescriptor& source, Draft draft)
    : fOptions(draft.options), fClientObject(source.fClientObject) {
  fAttributes.publish(std::move(draft.attributes));
  if (draft.baseFont) fBaseFont.publish(std::move(draft.baseFont));
}

// --- With more attributes

namespace {

bool HasAny(const PLDictionary* dictionary, std::initializer_list<const PLString*> keys) {
  return std::any_of(keys.begin(), keys.end(),
                     [&](const PLString* key) { return dictionary->contains(key); });
}

// Whether all that is new says how the font is used, and nothing which one it is.
bool SelectsNoFont(const PLDictionary* attributes) {
  // Also true for an empty dictionary, so adding nothing keeps the face.
  return std::all_of(attributes->entries().begin(), attributes->entries().end(), [](const auto& entry) {
    return PLEqual(entry.key, kQLFontFeatureSettingsAttribute) || PLEqual(entry.key, kQLFontSizeAttribute) ||
           PLEqual(entry.key, kQLFontOpticalSizeAttribute);
  });
}

// The first test wins over the others: for a font that no search can find, a new search could only
// lose it. With no font at all, only the attributes can ask for a search.
bool MeansAnotherFace(const TBaseFont* font, const PLDictionary* attributes) {
  if (font && !CanBeFound(*font)) return false;
  const auto* traits = attributes->value<PLDictionary>(kQLFontTraitsAttribute);
  if (traits && (IsOfInterface(font) || HasAny(traits, {kQLFontGradeTrait, kQLFontUIFontDesignTrait})))
    return true;
  if (HasAny(attributes, {kQLFontLanguageAwareLineHeightRatioAttribute, kQLFontLineSpacingOverrideAttribute,
                          kQLFontLegibilityWeightAttribute, kQLFontIgnoreLegibilityWeightAttribute}))
    return true;
  // A face with optical sizes depends on the size, so a new size may call for another face.
  return font && font->IsOpticalFont() &&
         HasAny(attributes, {kQLFontSizeAttribute, kQLFontOpticalSizeAttribute});
}

}  // namespace

TDescriptor::TDescriptor(const TDescriptor& source, const PLDictionary* attributes)
    : TDescriptor(source, [&] {
        Draft draft(source);
        // Null attributes give a plain copy, which keeps its face only as far as the draft did.
        if (!attributes) return draft;
        if (draft.isSourceResolved()) {
          // Binds also a face that the draft left to be looked up, since size and features alone
          // can't lead to another.
          if (SelectsNoFont(attributes)) draft.Bind(PLShare(source.BaseFontIfKnown()));
          draft.options |= kDescriptorCopiedWithAttributes;
        }
        // The order counts. MakeRoomForNames also removes attributes, and must run whatever the
        // others say; IsNarrowedBy then looks at what is left, and is passed over when new names
        // have already called for a search.
        const bool isSearchedAnew =
            draft.MakeRoomForNames(source, *attributes) || draft.IsNarrowedBy(*attributes) ||
            (draft.isBound() && MeansAnotherFace(source.BaseFontIfKnown(), attributes));
        if (isSearchedAnew) draft.Unbind();

        // Runs after the old names were removed; the other way round, the new ones would be
        // removed with them. Feature settings are added to those already there, other values
        // replace theirs.
        for (const auto& [key, value, hash] : attributes->entries()) {
          if (PLEqual(key, kQLFontFeatureSettingsAttribute)) {
            draft.AddFeatureSettings(value);
          } else {
            draft.attributes->set(key, value);
          }
        }
        // If the face is searched anew, the values set by the loop are left for that search.
        // Otherwise they are applied to the present face at once.
        const auto* variation = attributes->value<PLDictionary>(kQLFontVariationAttribute);
        if (variation && !isSearchedAnew) draft.AddVariation(source, variation);
        if (PLTypeRef traits = attributes->value(kQLFontTraitsAttribute)) draft.AddTraits(source, traits);
        return draft;
      }()) {}

// No font would have a new name and the old ones too. False when the source's own face has the new name.
bool TDescriptor::Draft::MakeRoomForNames(const TDescriptor& source, const PLDictionary& added) {
  auto names = PLMake<PLMutableDictionary>();
  const auto add = [&](const PLString* key, const PLString* name) {
    if (name) names->set(key, name);
  };
  const auto* family = added.value<PLString>(kQLFontFamilyNameAttribute);
  add(kQLFontFamilyNameAttribute, family);
  add(kQLFontDisplayNameAttribute, added.value<PLString>(kQLFontDisplayNameAttribute));
  add(kQLFontPostScriptNameAttribute, TDescriptorSource::GetPostScriptNameAndAttribute(&added).first);
  if (!names->count()) return false;
  const TBaseFont* font = source.GetBaseFont();
  // An attribute such as the family name that the source's face has anyway doesn't cost it its
  // face. GetBaseFont may have to resolve the source first.
  if (font && MeetsRequest(*font, *names)) return false;

  // These would hold the search to the old face, against the new name.
  for (const PLString* key :
       {kQLFontNameAttribute, kQLFontPostScriptNameAttribute, kQLFontDisplayNameAttribute,
        kQLFontURLAttribute, kQLFontVariationAttribute, kQLFontDescriptorTextStyleAttribute})
    attributes->remove(key);
  // With a new family the old style name stays: from the bold of one family, asking for another
  // family looks for its bold. With a full or PostScript name, both would contradict it.
  if (!family) {
    attributes->remove(kQLFontFamilyNameAttribute);
    attributes->remove(kQLFontStyleNameAttribute);
  }
  return true;
}

// Whether the face was found by other attributes than its name, and there are more of them now.
bool TDescriptor::Draft::IsNarrowedBy(const PLDictionary& added) const {
  // Adding to a name doesn't narrow anything, nor does it for a bound face that can't be found.
  // Otherwise one attribute that takes part in matching is enough for a new search.
  return !HasAny(attributes, {kQLFontNameAttribute, kQLFontPostScriptNameAttribute}) &&
         !(baseFont && !CanBeFound(*baseFont)) && CopyMandatoryMatchableRequest(&added, nullptr)->count();
}

// Old settings come first and the added ones follow: [a] and [b] give [a, b]. A value that isn't
// an array removes the attribute, old settings included.
void TDescriptor::Draft::AddFeatureSettings(PLTypeRef settings) {
  const auto* added = PLCast<PLArray>(settings);
  if (!added) {
    attributes->remove(kQLFontFeatureSettingsAttribute);
    return;
  }
  const TPLMutableArray all(attributes->value<PLArray>(kQLFontFeatureSettingsAttribute));
  all->append(added);
  attributes->set(kQLFontFeatureSettingsAttribute, all.get());
}

// The loop of the constructor has already stored the new value, so returning early without a font
// leaves the traits as they were passed in.
void TDescriptor::Draft::AddTraits(const TDescriptor& source, PLTypeRef value) {
  const auto* traits = PLCast<PLDictionary>(value);
  if (!traits) {
    attributes->remove(kQLFontTraitsAttribute);
    return;
  }
  const TBaseFont* font = source.GetBaseFont();
  if (!font) return;
  // Fonts of the interface keep the traits they had beside the new ones. If the source has a
  // weight and a width and only a weight is added, the width stays.
  if (IsOfInterface(font)) {
    const auto* old = source.GetAttributes(true)->value<PLDictionary>(kQLFontTraitsAttribute);
    if (old && old->count()) {
      const TPLMutableDictionary merged(old);
      SetValuesToDictionaryFromDictionary(*merged, traits);
      attributes->set(kQLFontTraitsAttribute, merged.get());
    }
  }
  if (const uint32_t symbolic = GetSymbolicTraitsFromTraits(traits)) {
    SystemUIFontAttributesForSymbolicTraits(*attributes, symbolic, symbolic, source);
  }
}

// --- At other axis values

void TDescriptor::Draft::AddVariation(const TDescriptor& source, const PLDictionary* variation) {
  const TBaseFont* font = source.GetBaseFont();
  if (!font) return;
  // GetBaseFont may have resolved the source after the draft was begun, and set options with it.
  // They are taken over here, except for the resolved bit, which is left to Bind.
  if (!isSourceResolved()) options |= source.Options() & ~kQLDescriptorResolved;
  MergeVariationWithBase(font, variation);
}

void TDescriptor::Draft::MergeVariationWithBase(const TBaseFont* font, const PLDictionary* variation) {
  // A font without axes leaves the draft as it is, with the face it has or none.
  const auto axes = font ? font->CopyVariationAxes() : nullptr;
  if (!axes) return;
  const auto current = font->CopyVariation();

  // An instance for an optical size is kept as one, unless another size is asked for.
  const PLNumber* size = OpticalSizeIn(variation);
  const PLNumber* currentSize = OpticalSizeIn(current);
  if (size && !PLEqual(size, currentSize)) options &= ~kDescriptorOpticalSizeChosen;
  const bool isForOpticalSize = options & kDescriptorOpticalSizeChosen;
  bool keepsSize = false;
  // Sizes closer than 0.0001 count as the same. For a font now at 12, asking for 12.00005 keeps
  // its size and asking for 14 does not; asking for no size keeps it too.
  if (font->HasDerivedOpticalSize() && (!current || !size || currentSize)) {
    keepsSize = !size || (currentSize && std::abs(size->real() - currentSize->real()) < 0.0001);
  }
  // A font of the interface stays one also where its face has no axis for sizes.
  keepsSize |= GetTenuousComponentFont(font) && !font->CopyOpticalSizeAxis();
  const bool forOpticalSize = keepsSize || isForOpticalSize;
  if (!forOpticalSize && current) {
    // The name is that of the current instance, so the next search has to go by the file.
    const auto valid = CreateValidVariation(axes, variation);
    const auto url = valid && !PLEqual(valid, current) ? font->CopyAttribute(kQLFontURLAttribute) : nullptr;
    if (url) {
      attributes->remove(kQLFontNameAttribute);
      attributes->set(kQLFontURLAttribute, url.get());
    }
  }

  if (current) {
    // New values are laid over the current ones, so that a copy at weight 700 that is given a
    // width keeps its weight. If either side is empty, the new values are taken alone.
    const auto merged = current->count() && variation->count()
                            ? CreateMergedVariation(axes, current, variation)
                            : PLShare(variation);
    // Values count as a change only if they still differ from the current ones once they are made
    // valid for the axes. Asking for weight 700 from an instance already there shares its face
    // instead of making another.
    const bool changes = variation->count() && !PLEqual(variation, current) &&
                         !PLEqual(CreateValidVariation(axes, merged), current);
    if (!changes) {
      // Without it, attributes that name the face alone would lead back to that, and a font would choose an
      // optical size by itself.
      if (hadVariation || (size && !forOpticalSize)) {
        attributes->set(kQLFontVariationAttribute, merged.get());
      } else {
        attributes->remove(kQLFontVariationAttribute);
      }
      return Bind(PLShare(font));
    }
    // Has to be set before the instance is made, since CreateInstance reads the values from the
    // attributes and not from an argument.
    attributes->set(kQLFontVariationAttribute, merged.get());
  }

  Bind(CreateInstance(*font, axes, forOpticalSize));
  const auto* kept = attributes->value<PLDictionary>(kQLFontVariationAttribute);
  if (keepsSize && !size && OpticalSizeIn(kept)) {  // it was chosen for the size, and each copy has its own
    const TPLMutableDictionary withoutSize(kept);
    withoutSize->remove(&kOpticalSizeAxis);
    attributes->set(kQLFontVariationAttribute, withoutSize.get());
    // The old pointer is to the dictionary just replaced. The last test below needs the new one:
    // if the size was the only value, nothing is left and the attribute goes away.
    kept = withoutSize.get();
  }
  // Holds only for an instance whose option says that its optical size was chosen, and not for one
  // that merely keeps its size. Its text style or its name already says which instance it is.
  const bool namesInstance = forOpticalSize && !keepsSize &&
                             (attributes->contains(kQLFontDescriptorTextStyleAttribute) ||
                              IsNamedInstance(font->CopyGraphicsFont()));
  if (namesInstance || (kept && !kept->count())) attributes->remove(kQLFontVariationAttribute);
}

TPLRef<TBaseFont> TDescriptor::Draft::CreateInstance(const TBaseFont& font, const PLArray* axes,
                                                     bool forOpticalSize) const {
  const auto valid = CreateValidVariation(axes, attributes->value(kQLFontVariationAttribute));
  // Other instances are built from the graphics font, with defaults filled in for axes that have
  // no value. Those for an optical size are built from the face itself, so they go on from what it
  // is.
  if (!forOpticalSize) {
    const auto graphicsFont = font.CopyGraphicsFont();
    const auto values =
        VariationsForGraphicsFontByAddingVariation(graphicsFont, AddDefaultsToVariation(axes, valid));
    return PLMake<TInstanceFont>(graphicsFont.get(), values, TBaseFont::is_unregistered_t());
  }
  if (const TBaseFont* component = GetTenuousComponentFont(&font)) {
    return CreateTenuousComponentFont(*component, valid);
  }
  return PLMake<TInstanceFont>(font, TInstanceFont::is_validated_t(), valid.get());
}

TDescriptor::TDescriptor(const TDescriptor& source, const PLNumber* axis, double value, uint32_t extraOptions)
    : TDescriptor(source, [&] {
        // Comes before the draft, which reads the source's options once: a source resolved only
        // later would count as unresolved in it.
        const TBaseFont* font = source.GetBaseFont();
        Draft draft(source);
        // Set before merging, because the merge looks at the options to see whether the optical
        // size was chosen.
        draft.options |= extraOptions;
        const auto variation = CopyVariationWithValue(nullptr, axis, value);
        // The single value replaces the old variation here, but the merge brings back the face's
        // current values for the other axes. Without a font or axes, the attribute stays for a
        // later search.
        draft.attributes->set(kQLFontVariationAttribute, variation.get());
        draft.MergeVariationWithBase(font, variation);
        return draft;
      }()) {}

// --- With a feature

TDescriptor::TDescriptor(const TDescriptor& source, const PLNumber* featureType,
                         const PLNumber* featureSelector)
    : TDescriptor(source, [&] {
        Draft draft(source);
        // A type and selector that make no setting give a plain copy.
        if (const auto setting = QLFeatureSetting::Make(featureType, featureSelector)) {
          draft.AddFeatureSettings(PLArray::Make({setting.get()}));
        }
        return draft;
      }()) {}

// --- With other traits

TPLRef<QLFontDescriptor> TDescriptor::CreateCopyWithSymbolicTraits(const QLFontDescriptor& source,
                                                                   uint32_t traits, uint32_t mask) {
  // How the font is used: no face of a family stands for these.
  constexpr uint32_t kUses = kQLTraitVertical | kQLTraitForInterface;
  const TDescriptor& descriptor = source.object;
  const TBaseFont* font = descriptor.GetBaseFont();
  if (!font) return nullptr;
  const uint32_t uses = traits & mask & kUses;
  // Unlike uses, this keeps traits outside the mask too.
  uint32_t base = traits & ~kUses;
  const auto traitsOf = [](uint32_t symbolic) {
    return PLDictionary::Make({{kQLFontSymbolicTrait, PLNumber::Make(symbolic).get()}});
  };
  // No trait of a face is to change, so the face stays and only the attribute is new. With a mask
  // of vertical alone, and traits of vertical and one other, both are written to the attribute.
  if (!(mask & ~kUses)) {
    const TPLMutableDictionary attributes(descriptor.GetAttributes(true));
    attributes->set(kQLFontTraitsAttribute, traitsOf(uses | base).get());
    return TPLBase_NEW<QLFontDescriptor>(descriptor, font, attributes.get());
  }

  // The traits are passed by pointer, so what is written for a vertical variant further down is
  // their value after this call.
  auto variant = CreateVariantWithSymbolicTraits(*font, &base, mask & ~kUses, &source);
  if (!variant) return nullptr;
  const PLDictionary* attributes = descriptor.GetAttributes(true);
  const bool hasOnlyName = attributes->count() == 1 && attributes->contains(kQLFontNameAttribute);
  // An unregistered source with more than a name has attributes that the variant doesn't know of.
  // They are carried over; in other cases the variant is returned as it is, unless it is to be
  // vertical.
  const bool rebuild = !variant->object.IsSystemUIFont() && !hasOnlyName && !font->IsRegistered();
  if (!(uses & kQLTraitVertical) && (!rebuild || variant.get() == &source)) return variant;

  const TPLMutableDictionary merged(attributes);
  // These lead to the source's face, and would take the variant back there.
  merged->remove(kQLFontURLAttribute);
  merged->remove(kQLFontVariationAttribute);
  // The variant's attributes go over the source's, so its own names win. The vertical trait is
  // written after them, or the variant's traits would replace it.
  SetValuesToDictionaryFromDictionary(*merged, variant->object.GetAttributes(true));
  if (uses & kQLTraitVertical) merged->set(kQLFontTraitsAttribute, traitsOf(uses | base).get());
  // A system font is given attributes and options without a face, the others are tied to the face
  // of the variant.
  if (variant->object.IsSystemUIFont()) {
    return TPLBase_NEW<QLFontDescriptor>(merged.get(), descriptor.Options());
  }
  return TPLBase_NEW<QLFontDescriptor>(descriptor, variant->object.GetBaseFont(), merged.get());
}

// --- The face of a graphics font or a font file

TPLRef<TBaseFont> TDescriptor::CreateBaseFont(const DRFont* graphicsFont, bool unregistered) {
  if (!graphicsFont) return nullptr;
  // The tag picks the constructor for fonts that are not registered. A null font gives null before
  // either is reached.
  if (unregistered) return PLMake<TBaseFont>(graphicsFont, TBaseFont::is_unregistered_t());
  return PLMake<TBaseFont>(graphicsFont);
}

TPLRef<TBaseFont> TDescriptor::CreateBaseFont(const PLURL* url, bool unregistered, const PLString* path,
                                              const PLString* postScriptName) {
  // The path plays no part for an unregistered font, which is made from its URL and PostScript
  // name.
  if (unregistered) return PLMake<TBaseFont>(url, postScriptName, TBaseFont::is_unregistered_t());
  return PLMake<TBaseFont>(url, path, postScriptName);
}
