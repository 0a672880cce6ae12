// Creating fonts, and reading their attributes.
#include <quillet/QLFont.h>

#include "discovery/MatchingRequest.h"
#include "discovery/SystemFonts.h"
#include "discovery/TDescriptorSource.h"
#include "faces/FontAttributes.h"
#include "faces/FontURLs.h"
#include "fonts/FontMaker.h"
#include "fonts/images/TGlyphImages.h"
#include "platform/faceledger/FaceLedger.h"

uint32_t DescriptorOptionsOf(uint64_t fontOptions) {
  // These three have the same values in both.
  uint32_t options =
      fontOptions & (kQLFontOptionNoActivation | kQLFontOptionPreferSystemFonts | kQLFontOptionDisabledToo);
  if (fontOptions & kQLFontOptionSystemUICopy) options |= kQLMatchSystemUICopy;
  if (fontOptions & kQLMatchSystemUI) options |= kQLMatchSystemUI;
  return options;
}

uint32_t MatchingOptionsOf(uint64_t fontOptions) {
  return DescriptorOptionsOf(fontOptions) |
         (fontOptions & kQLFontOptionNoDownloads ? kQLMatchNoDownloads : 0u);
}

// --- Making fonts

QLFontRef QLFontCreateWithFontDescriptor(QLFontDescriptorRef descriptor, double size,
                                         const DRAffineTransform* matrix) {
  if (!descriptor) return nullptr;
  if (auto recent = size == 0 && !matrix ? CreateFontOfRecentDescriptor(descriptor->object) : nullptr)
    return recent.detach();
  auto match = descriptor->object.CreateMatchingDescriptor(nullptr, size, 0);
  if (!match) match = TDescriptorSource().CreateSubstitute(descriptor->object.GetAttributes(false));
  return TPLBase_NEW<QLFont>(match.get(), size, matrix, descriptor).detach();
}

QLFontRef QLFontCreateWithFontDescriptorAndOptions(QLFontDescriptorRef descriptor, double size,
                                                   const DRAffineTransform* matrix, uint64_t options) {
  if (!descriptor) return nullptr;
  TPLRef<QLFontDescriptor> request(descriptor);
  if (!request->object.IsSystemUIFont() && options & kQLMatchSystemUI)
    request = CopyPossibleSystemUIFontDescriptor(request, UIFontFlag::UserInterface);
  auto match = request->object.CreateMatchingDescriptor(nullptr, size, MatchingOptionsOf(options));
  if (!match) {
    if (options & kQLFontOptionNoSubstitute) return nullptr;
    match = TDescriptorSource().CreateSubstitute(request->object.GetAttributes(false));
  }
  if (!match) {
    match = TDescriptorSource().CreateDefaultDescriptor(
        request->object.IsSystemUIFont() ? UIFontFlag::UserInterface : UIFontFlag::Document);
  }
  return TPLBase_NEW<QLFont>(match.get(), size, matrix, request.get()).detach();
}

QLFontRef QLFontCreateWithName(PLStringRef name, double size, const DRAffineTransform* matrix) {
  return QLFontCreateWithNameAndOptions(name, size, matrix, 0);
}

QLFontRef QLFontCreateWithNameAndOptions(PLStringRef name, double size, const DRAffineTransform* matrix,
                                         uint64_t options) {
  if (!(options & kQLFontOptionNoSubstitute))
    return TPLBase_NEW<QLFont>(TFont::by_name_t(), name, size, matrix, options).detach();
  if (!name) return nullptr;
  const auto descriptor = TPLBase_NEW<QLFontDescriptor>(name, size, DescriptorOptionsOf(options));
  return QLFontCreateWithFontDescriptorAndOptions(descriptor, size, matrix, options);
}

QLFontRef QLFontCreateWithGraphicsFont(DRFontRef graphicsFont, double size, const DRAffineTransform* matrix,
                                       QLFontDescriptorRef attributes) {
  return TPLBase_NEW<QLFont>(graphicsFont, size, matrix, attributes).detach();
}

QLFontRef QLFontCreateWithFontToken(uint32_t token, double size, const DRAffineTransform* matrix,
                                    QLFontDescriptorRef attributes) {
  const auto url = XTCopyFontURLWithFontToken(token);
  if (!url) return nullptr;
  const auto graphicsFont = CreateFontWithFontURL(url, nullptr, nullptr);
  return QLFontCreateWithGraphicsFont(graphicsFont, size, matrix, attributes);
}

QLFontRef QLFontCreateCopyWithAttributes(QLFontRef font, double size, const DRAffineTransform* matrix,
                                         QLFontDescriptorRef attributes) {
  if (!font) return nullptr;
  if (!attributes && !matrix && size == font->object.GetSize()) return PLShare(font).detach();
  auto descriptor = font->object.CopyDescriptor(false);
  const auto added = descriptor && attributes ? attributes->object.CopyAttributes() : nullptr;
  if (added && added->count()) descriptor = TPLBase_NEW<QLFontDescriptor>(descriptor->object, added.get());
  return QLFontCreateWithFontDescriptor(descriptor, size, matrix);
}

// --- The attributes of a font

PLTypeID QLFontGetTypeID() { return QLFont::kType.identifier(); }

QLFontRef _QLFontEnsureFontRef(PLTypeRef object) { return PLCast<QLFont>(object); }

double QLFontGetSize(QLFontRef font) { return font ? font->object.GetSize() : 0; }

DRAffineTransform QLFontGetMatrix(QLFontRef font) {
  const DRAffineTransform* matrix = font ? font->object.GetMatrix() : nullptr;
  return matrix ? *matrix : DRAffineTransformIdentity;
}

QLFontDescriptorRef QLFontCopyFontDescriptor(QLFontRef font) {
  return font ? font->object.CopyDescriptor(false).detach() : nullptr;
}

PLTypeRef QLFontCopyAttribute(QLFontRef font, PLStringRef attribute) {
  return font && attribute ? font->object.CopyAttribute(GetFontAttributeID(attribute), attribute).detach()
                           : nullptr;
}

uint32_t QLFontGetDescriptorOptions(QLFontRef font) {
  const QLFontDescriptor* descriptor = font ? font->object.GetDescriptor() : nullptr;
  return descriptor ? descriptor->object.Options() : 0;
}

uint32_t QLFontGetFontToken(QLFontRef font) {
  const TFont* own = FontWithFace(font);
  const auto url = own ? own->GetBaseFont()->CopyFontURL() : nullptr;
  return url ? XTFontGetFontToken(url) : 0;
}

PLTypeRef QLFontGetClientObject(QLFontRef font) { return font ? font->object.GetClientObject() : nullptr; }

void QLFontSetClientObject(QLFontRef font, PLTypeRef object) {
  if (font) font->object.SetClientObject(PLObjectOf(object));
}

void QLFontRemoveFromCaches(QLFontRef font) {
  const TDescriptorSource source;
  if (!font) return source.PurgeFromCaches(nullptr);
  const TFont* own = FontWithFace(font);
  const auto url = own ? own->GetBaseFont()->CopyFontURL() : nullptr;
  if (!url) return;
  source.PurgeFromCaches(url);
  if (const auto* images = own->GetGlyphImages()) images->ForgetPictures();
  const PLDictionary* recipe = own->GetBaseFont()->GetSplicedDict();
  if (PLTypeRef key = recipe ? recipe->value(PLSTR("cacheKey")) : nullptr) PurgeFromSplicedFonts(key);
}
