/*
 * Builds fonts from a descriptor, a name, a graphics font or a platform font token, and keeps the
 * client object attached to each. Most constructors first find a descriptor and then hand it to
 * FontMaker, which fills the fields. Finding none doesn't stop construction, so such a font may be
 * left without a descriptor. The twin constructor copies the finished fields instead of going
 * through FontMaker.
 */
#include "fonts/TFont.h"

#include "discovery/MatchingRequest.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontURLs.h"
#include "faces/TDRFontCache.h"
#include "fonts/FontMaker.h"
#include "platform/faceledger/FaceLedger.h"
#include "platform/plinth/PLFormat.h"
#include "platform/plinth/PLLog.h"

TFont::TFont(const QLFontDescriptor* match, double size, const DRAffineTransform* matrix,
             const QLFontDescriptor* requested) {
  FontMaker(*this).Make(PLShare(match), size, matrix, requested);
}

// Takes the steps one by one, because the flags may say that the extras don't come from the
// request. The order matters: SetExtras reads the descriptor that SetFace leaves, and Finish comes
// last.
TFont::TFont(const QLFontDescriptor* match, double size, const DRAffineTransform* matrix, uint32_t options,
             const QLFontDescriptor* requested)
    : fFlags(options) {
  FontMaker maker(*this);
  maker.SetFace(PLShare(match), size, matrix, requested);
  if (!(options & kFontExtrasNotFromRequest)) {
    const PLDictionary* attributes = requested ? requested->object.GetAttributes(false) : nullptr;
    maker.SetExtras(fDescriptor, attributes
                                     ? attributes->value<PLArray>(kQLFontOriginalFeatureSettingsAttribute)
                                     : nullptr);
  }
  maker.SetFlags(fFlags, requested);
  maker.Finish(requested);
}

// Data computed on first use is not copied, and the twin computes its own. A new field that
// describes the font must be added here too, or twins will silently lose it.
TFont::TFont(twin_t, const TFont& font)
    : fFlags(font.fFlags),
      fDescriptor(font.fDescriptor),
      fSize(font.fSize),
      fOpticalSize(font.fOpticalSize),
      fMatrix(font.fMatrix),
      fExtras(font.fExtras),
      fFeatureSettings(font.fFeatureSettings),
      fHasFixedAdvance(font.fHasFixedAdvance),
      fBaseFont(font.fBaseFont) {}

// --- By name

namespace {

// A UI font with a face for each optical size is matched anew, for this size.
TPLRef<QLFontDescriptor> DescriptorForSize(const PLString* name, double size, uint32_t options) {
  const auto attributes = PLDictionary::Make({{kQLFontNameAttribute, name}});
  const TDescriptor request(attributes, options);
  request.InitBaseFont(options, size);
  return TPLBase_NEW<QLFontDescriptor>(request.GetBaseFont(), options | kDescriptorSystemUI);
}

TPLRef<QLFontDescriptor> DescriptorWithName(const PLString* name, double size, uint32_t options) {
  // A null or empty name gives no descriptor, and no substitute is looked for.
  if (!name || !name->length()) return nullptr;
  const TDescriptorSource source;
  auto match = source.CopyFontDescriptorPerPostScriptName(name, options);
  // Three attempts in turn: the PostScript name, a request that also finds families, and a
  // substitute.
  if (!match) {  // the name of a family
    const auto request = PLDictionary::Make({{kQLFontNameAttribute, name}});
    match = source.CopyDescriptorForRequest(request, nullptr, options);
    if (!match) match = source.CreateSubstitute(request);
  }
  // Without a positive size there is nothing to pick an optical face by, so the first match is
  // kept.
  const TBaseFont* face = match && size > 0 ? match->object.GetBaseFont() : nullptr;
  const bool hasFaceForSize = face && face->IsSpliced() && face->IsOpticalFont();
  return hasFaceForSize ? DescriptorForSize(name, size, options) : match;
}

}  // namespace

TFont::TFont(by_name_t, const PLString* name, double size, const DRAffineTransform* matrix,
             uint64_t options) {
  FontMaker(*this).Make(DescriptorWithName(name, size, MatchingOptionsOf(options) | kQLMatchNames), size,
                        matrix, nullptr);
}

// --- Of other libraries' fonts

namespace {

TPLRef<QLFontDescriptor> DescriptorOf(const DRFont* graphicsFont, const QLFontDescriptor* attributes) {
  if (!graphicsFont) return nullptr;
  const PLDictionary* asked = attributes ? attributes->object.GetAttributes(false) : nullptr;
  // The variation is passed along with the graphics font, so that the descriptor found can take
  // account of the requested axis values.
  const auto* variation = asked ? asked->value<PLDictionary>(kQLFontVariationAttribute) : nullptr;
  return TDescriptorSource().CopyDescriptor(graphicsFont, variation);
}

// Only the registry knows such fonts here.
TPLRef<QLFontDescriptor> DescriptorOf(uint32_t platformFont, const QLFontDescriptor* attributes) {
  // Goes from the token to a URL and from there to a graphics font. A token without a URL gives
  // null, and so does a URL from which no font can be made.
  const auto url = XTCopyFontURLWithFontToken(platformFont);
  return url ? DescriptorOf(CreateFontWithFontURL(url, nullptr, nullptr), attributes) : nullptr;
}

}  // namespace

TFont::TFont(const DRFont* graphicsFont, double size, const DRAffineTransform* matrix,
             const QLFontDescriptor* attributes) {
  FontMaker(*this).Make(DescriptorOf(graphicsFont, attributes), size, matrix, attributes);
}

TFont::TFont(uint32_t platformFont, double size, const DRAffineTransform* matrix,
             const QLFontDescriptor* attributes) {
  FontMaker(*this).Make(DescriptorOf(platformFont, attributes), size, matrix, attributes);
  // The failure is just logged; the object exists all the same, without a descriptor.
  if (!fDescriptor)
    PLLog(PLLogLevel::Debug, "Could not instantiate a descriptor for OrvaneFontRef %u", platformFont);
}

// Gives up the reference taken by SetClientObject. Relaxed order is enough, as no other thread may
// still use a font that is being destroyed.
TFont::~TFont() { PLRelease(fClientObject.load(std::memory_order_relaxed)); }

TPLRef<PLString> TFont::DebugDescription() const {
  return PLFormat("name = %@, size = %f, matrix = %p, descriptor = %@",
                  fBaseFont ? fBaseFont->GetPostScriptName() : nullptr, fSize,
                  static_cast<const void*>(GetMatrix()), fDescriptor.get());
}

TPLRef<QLFontDescriptor> TFont::DefaultDescriptor(UIFontFlag* ui) const {
  *ui = IsSystemUIFontAndForShaping() ? UIFontFlag::UserInterface : UIFontFlag::Document;
  // The flag is written in either case, but a descriptor is returned just for a font that has no
  // face.
  return fBaseFont ? nullptr : TDescriptorSource().CreateDefaultDescriptor(*ui);
}

void TFont::SetClientObject(const PLObject* object) const {
  // Retained before the old one is released: if the same object is set again and the font holds
  // its last reference, the other order would destroy it.
  PLRetain(object);
  // The exchange hands each old object to exactly one caller, so two threads that set objects at
  // once can't release the same one twice.
  PLRelease(fClientObject.exchange(object, std::memory_order_acq_rel));
}
