/*
 * Joins a set of font attributes to the face that meets them. A descriptor can start from either
 * side: made from attributes, it normally searches for its face on first need; made from a face,
 * it counts as resolved and draws its attributes from that face when they are asked for.
 * InitBaseFont runs the search and publishes the face before it sets the resolved bit, so whoever
 * sees the bit finds the face. Copies, hashes and comparisons rely on that order.
 */
#include "discovery/TDescriptor.h"

#include "core/Collections.h"
#include "core/Containers.h"
#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "faces/FontAttributes.h"
#include "faces/TInstanceFont.h"
#include "platform/plinth/PLFormat.h"

// The resolved bit is cleared whatever the caller passes, since no face is known yet and a set bit
// would stop the search.
TDescriptor::TDescriptor(const PLString* name, double size, uint32_t options)
    : fOptions(options & ~kQLDescriptorResolved) {
  auto attributes = PLMake<PLMutableDictionary>();
  if (name) {
    attributes->set(kQLFontNameAttribute, name);
    if (const PLString* style = TextStyleForUIFontName(name)) {
      attributes->set(kQLFontDescriptorTextStyleAttribute, style);
    }
  }
  // A size of zero or less is left out rather than stored, so that OpticalSizeFor goes on to its
  // later choices.
  if (size > 0) attributes->set(kQLFontSizeAttribute, PLNumber::Make(size).get());
  fAttributes.publish(std::move(attributes));
}

TDescriptor::TDescriptor(const PLDictionary* attributes, uint32_t options)
    // The font of an asset that isn't installed is nowhere to be found.
    : fOptions(options & kQLDescriptorAssetStub ? options | kQLDescriptorResolved
                                                : options & ~kQLDescriptorResolved) {
  if (attributes) fAttributes.publish(PLShare(attributes));
}

// No attributes are stored here. GetAttributes(true) makes them from the face when someone needs
// them.
TDescriptor::TDescriptor(const TBaseFont* baseFont, uint32_t options)
    : fOptions(options | kQLDescriptorResolved) {
  fBaseFont.publish(PLShare(baseFont));
}

// The new instance is held by a temporary that lives until the delegated constructor is done, and
// that constructor takes its own reference with PLShare. The two constructors below work the same
// way.
TDescriptor::TDescriptor(const TBaseFont* baseFont, const PLDictionary* variation, uint32_t options)
    : TDescriptor(PLMake<TInstanceFont>(*baseFont, variation).get(), options) {}

TDescriptor::TDescriptor(const DRFont* graphicsFont, const GraphicsVariation& variation)
    : TDescriptor(PLMake<TInstanceFont>(graphicsFont, variation).get()) {}

TDescriptor::TDescriptor(const DRFont* graphicsFont, in_memory_t)
    : TDescriptor(PLMake<TBaseFont>(graphicsFont, TBaseFont::is_unregistered_t()).get()) {}

TDescriptor::TDescriptor(const TDescriptor& source, const TBaseFont* baseFont, const PLDictionary* attributes)
    : fOptions(source.Options() | kQLDescriptorResolved), fClientObject(source.fClientObject) {
  if (attributes) fAttributes.publish(PLShare(attributes));
  fBaseFont.publish(PLShare(baseFont));
}

TDescriptor::TDescriptor(const TDescriptor& source, uint32_t extraOptions)
    : fClientObject(source.fClientObject) {
  if (auto attributes = source.CopyAttributes()) fAttributes.publish(std::move(attributes));
  fOptions = source.Options() | extraOptions;  // first, as another thread may be resolving the source
  // The copy tests its own options, not the source's once more. If the source is resolved in
  // between, the copy merely stays unresolved and searches for itself; it never claims a face it
  // didn't take.
  if (IsResolved()) fBaseFont.publish(PLShare(source.BaseFontIfKnown()));
}

// --- The face

void TDescriptor::InitBaseFont(uint32_t options, double size) const {
  if (IsResolved()) return;
  uint32_t found = kQLDescriptorResolved;
  fBaseFont.publish(FindBaseFont(options, size, found));  // "none" too, or threads would disagree
  // The release order makes the published face visible to a thread that reads the bit with
  // acquire. The other bits in found arrive in the same step, so a resolved descriptor never lacks
  // them.
  fOptions.fetch_or(found, std::memory_order_release);
}

// Changes nothing in the descriptor itself: the face is returned and the option bits go into
// found, for InitBaseFont to publish in the right order.
TPLRef<TBaseFont> TDescriptor::FindBaseFont(uint32_t options, double size, uint32_t& found) const {
  const auto match = CreateMatchingDescriptorInternal(nullptr, options);
  TPLRef<TBaseFont> font(BaseFontOf(match));
  if (!font) return nullptr;

  // Either side may show that this is a font of the user interface: the request, or the match it
  // led to. With kQLMatchOpticalSize the matched face isn't exchanged for another size, though a
  // variation or weight can still apply below.
  if (!(options & kQLMatchOpticalSize) && (IsSystemUIFont() || match->object.IsSystemUIFont())) {
    found |= match->object.Options() & kDescriptorSystemUIRequest;
    if (font->IsSpliced() && font->IsOpticalFont()) {
      if (auto component = CopyOpticalSizeComponent(font, OpticalSizeFor(size))) {
        font = std::move(component);
        // Set only when the chosen component still has an optical size axis of its own.
        if (font->CopyOpticalSizeAxis()) found |= kDescriptorOpticalSizeChosen;
      }
    }
  }
  // Without axes neither a variation nor a weight could change anything.
  if (!font->CopyVariationAxes()) return font;

  const PLDictionary* attributes = GetAttributes(false);
  if (attributes && attributes->value<PLDictionary>(kQLFontVariationAttribute)) {
    // The variation is applied through a passing descriptor that holds the face alone, so no other
    // stored attribute is handed along. That descriptor owns the instance, hence the PLShare
    // before it goes away. If no instance comes of it, the unvaried face serves.
    const TDescriptor plain(font, found);
    const auto variation =
        PLDictionary::Make({{kQLFontVariationAttribute, attributes->value(kQLFontVariationAttribute)}});
    const TDescriptor varied(plain, variation);
    const TBaseFont* instance = varied.BaseFontIfKnown();
    return instance ? PLShare(instance) : font;
  }
  // Reached only without a stored variation, so an explicit variation wins over the weight trait
  // of the match.
  if (font->IsInstance()) {
    const PLDictionary* matched = match->object.GetAttributes(false);
    const auto* traits = matched ? matched->value<PLDictionary>(kQLFontTraitsAttribute) : nullptr;
    if (const auto* weight = traits ? traits->value<PLNumber>(kQLFontWeightTrait) : nullptr) {
      // The weight is set on a copy, because the matched descriptor still holds the original face.
      // The cast depends on the IsInstance test above.
      auto instance = PLMake<TInstanceFont>(static_cast<const TInstanceFont&>(*font));
      instance->SetWeight(weight->real());
      return instance;
    }
  }
  return font;
}

// The size for which a font of the user interface chooses its face.
double TDescriptor::OpticalSizeFor(double size) const {
  constexpr double kDefault = 12;
  const PLDictionary* attributes = GetAttributes(false);
  if (!attributes) return size != 0 ? size : kDefault;
  // A stored optical size wins over all else, then come the size argument, the stored size, the
  // variation and at last 12. With a stored size of 17 and a variation of 28, an argument of 0
  // gives 17 and an argument of 20 gives 20; a stored optical size of 9 gives 9 in both cases.
  if (const auto* number = attributes->value<PLNumber>(kQLFontOpticalSizeAttribute)) return number->real();
  if (size != 0) return size;
  if (const auto* number = attributes->value<PLNumber>(kQLFontSizeAttribute)) return number->real();
  const auto* variation = attributes->value<PLDictionary>(kQLFontVariationAttribute);
  const auto* number = variation ? variation->value<PLNumber>(&kOpticalSizeAxis) : nullptr;
  return number ? number->real() : kDefault;
}

// --- Attributes

const PLDictionary* TDescriptor::GetAttributes(bool create) const {
  const PLDictionary* attributes = fAttributes.get();
  // With create false this never asks for the face. FindBaseFont and OpticalSizeFor need that, as
  // they run while the face is still being searched for.
  if (attributes || !create) return attributes;
  const TBaseFont* font = GetBaseFont();
  return font ? fAttributes.publish(font->CreateDescriptorAttributes()) : nullptr;
}

TPLRef<const PLObject> TDescriptor::CopyAttribute(unsigned long attribute, const PLString* key) const {
  const PLDictionary* attributes = GetAttributes(false);
  // A stored value answers without a search for the face, and it hides what the face would say.
  if (PLTypeRef stored = attributes ? attributes->value(key) : nullptr) return PLShare(PLObjectOf(stored));
  const TBaseFont* font = GetBaseFont();
  return font ? font->CopyAttribute(attribute) : nullptr;
}

TPLRef<const PLObject> TDescriptor::CopyAttribute(unsigned long attribute, const PLString*,
                                                  TPLRef<PLString>* language) const {
  // Stored attributes aren't consulted here: both the value and its language come from the face.
  const TBaseFont* font = GetBaseFont();
  return font ? font->CopyAttribute(attribute, language) : nullptr;
}

TPLRef<const PLObject> TDescriptor::CopyLocalizedAttribute(const PLString* key,
                                                           TPLRef<PLString>* language) const {
  const unsigned long attribute = GetFontAttributeID(key);
  const TBaseFont* font = GetBaseFont();
  // Without a face, the names can only come from what the attributes carry.
  return font ? font->CopyAttribute(attribute, language) : CopyAttributeForNonNormalized(attribute, language);
}

namespace {

// What a font is used with. A descriptor has these only when it was made with them.
bool IsInstanceAttribute(unsigned long attribute) {
  switch (attribute) {
    case kIDSize:
    case kIDOpticalSize:
    case kIDTrack:
    case kIDUnscaledTracking:
    case kIDMatrix:
    case kIDFrameworkMatrix:
    case kIDCascadeList:
    case kIDBaselineAdjust:
    case kIDFeatureSettings:
    case kIDFixedAdvance:
    case kIDOrientation:
    case kIDCacheGlyphImages:
    case kIDPalette:
    case kIDPaletteColors:
    case kIDLanguage:
    case kIDFallbackOption:
    case kIDAllowCellularDownload:
      return true;
    default:
      return false;
  }
}

}  // namespace

TPLRef<const PLObject> TDescriptor::CopyAttributeExternal(const PLString* key) const {
  const PLDictionary* attributes = GetAttributes(false);
  if (PLTypeRef stored = attributes ? attributes->value(key) : nullptr) return PLShare(PLObjectOf(stored));
  // Keys that only collections read have no number.
  const unsigned long attribute = GetFontAttributeID(key);
  // Tested before the face is asked for, which can save a search. A descriptor made without a size
  // gives null for it here, not some size taken from the face. A key without a number ends here
  // too, unless its value was stored.
  if (!attribute || IsInstanceAttribute(attribute)) return nullptr;
  const TBaseFont* font = GetBaseFont();
  return font ? font->CopyAttribute(attribute) : CopyAttributeForNonNormalized(attribute, nullptr);
}

TPLRef<const PLObject> TDescriptor::CopyAttributeForNonNormalized(unsigned long attribute,
                                                                  TPLRef<PLString>* language) const {
  // What has no face isn't downloaded, so the answer is a definite false, even when there are no
  // attributes.
  if (attribute == kIDDownloaded) return PLShare<const PLObject>(kPLBooleanFalse);
  const PLDictionary* attributes = GetAttributes(false);
  if (!attributes) return nullptr;
  const PLString* nameKey = nullptr;
  switch (attribute) {
    case kIDDesignLanguages:
      return PLShare(PLObjectOf(attributes->value(kQLFontDesignLanguagesAttribute)));
    case kIDDisplayName:
      nameKey = kQLFontDisplayNameAttribute;
      break;
    case kIDFamilyName:
      nameKey = kQLFontFamilyNameAttribute;
      break;
    case kIDStyleName:
      nameKey = kQLFontStyleNameAttribute;
      break;
    default:
      return nullptr;
  }
  // These names are nested: nameKey selects the entry for one attribute, and from that entry the
  // value for the current user is picked. The stored plain name isn't used here.
  const auto* names =
      attributes->value<PLDictionary>(PLSTR("KXQLFontLocalizedNamesForNonNormalizedAttribute"));
  return names ? CopyValueForCurrentUser(names->value<PLDictionary>(nameKey), language) : nullptr;
}

// --- Equality

namespace {

// Of the options, what makes descriptors different: not how they were searched for, nor whether they were.
constexpr uint32_t kIdentityOptions = 0x7FFCC408;

}  // namespace

uint64_t TDescriptor::Hash() const {
  constexpr uint64_t kGoldenRatio = 0x9E3779B9;
  // Zero stands for "not computed yet". Relaxed order is enough, as the number guards no other
  // data and a thread that misses it just computes it again.
  if (const uint64_t known = fHash.load(std::memory_order_relaxed)) return known;
  const TBaseFont* font = GetBaseFont();  // before the options are read: it may add to them
  const PLString* name = font ? font->GetPostScriptName() : nullptr;
  // The name of the face comes first, so descriptors of one face at different sizes share a hash
  // and only the comparison tells them apart. Attributes count only when there is no name.
  const PLTypeRef what = name ? static_cast<PLTypeRef>(name) : GetAttributes(true);
  // The added constant keeps an empty descriptor away from the zero that means unknown: with
  // nothing to hash and no identity options, a is 0x9E3779B9 and the result 0x28CD94BFDE.
  const uint64_t a = (what ? PLHash(what) : 0) + kGoldenRatio;
  const uint64_t hash = ((a >> 2) + (a << 6) + (Options() & kIdentityOptions) + kGoldenRatio) ^ a;
  fHash.store(hash, std::memory_order_relaxed);
  return hash;
}

bool TDescriptor::operator==(const TDescriptor& other) const {
  if (this == &other) return true;
  // Hash comes first for another reason than speed: it has both sides look for their faces, so the
  // known faces read below are final.
  if (Hash() != other.Hash() || (Options() ^ other.Options()) & kIdentityOptions) return false;
  const TBaseFont* font = BaseFontIfKnown();
  const TBaseFont* otherFont = other.BaseFontIfKnown();
  // Two missing faces count as equal here, and one missing face makes the descriptors different.
  if (font && otherFont ? !font->Equal(*otherFont) : font != otherFont) return false;
  // Sizes of 12 and 13 on one face get this far with equal hashes, and differ only here.
  return PLEqual(GetAttributes(true), other.GetAttributes(true));
}

TPLRef<PLString> TDescriptor::DebugDescription() const {
  // Even a description can start the search for the face, and it keeps the attributes made from
  // it.
  return PLFormat("attributes = %@>", GetAttributes(true));
}
